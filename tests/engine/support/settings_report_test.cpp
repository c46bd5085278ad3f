/*
 * Checks the text report of the frame list and the general settings, and what becomes of an older
 * report when writing fails. The tests fill the global settings, write the file and read it back,
 * because the report takes its values from those globals and not from arguments. Labels are set
 * right-aligned in a column of 34 characters before the colon.
 */
#include "engine/support/settings_report.h"

#include <gtest/gtest.h>

#include "engine/base/files/atomic_file.h"
#include "engine/frames/frame_list.h"
#include "engine/settings/general_settings.h"
#include "support/data_home.h"
#include "support/small_files.h"

namespace qm {
namespace {

class SettingsReport : public testing::Test {
 protected:
    // The frame list and the general settings are global, so values left here would turn up in the
    // next test's report.
    ~SettingsReport() override {
        gFrameList.clear();
        WritableGeneralSettings() = {};
    }
    // Returns the whole line around the first "label:", without its line end, or "" if there is
    // none. Leading spaces in the label count, so "   Contrast" passes over a longer label that
    // ends in the same word.
    static std::string LineWith(const std::string& report, const std::string& label) {
        const size_t place = report.find(label + ":");
        if (place == report.npos) return "";
        const size_t start = report.rfind("\r\n", place) + 2;
        return report.substr(start, report.find("\r\n", place) - start);
    }
    test::DataHome m_home;
};

TEST_F(SettingsReport, WritesValuesBehindAlignedLabels) {
    gFrameList.resize(2);
    FrameSettings& frame = gFrameList.front();
    frame.rotation = 1;
    frame.toneBlocks[kRedTone].contrast = -12;
    // This turns up in the 50 % row as 128/150, with the share cut and not rounded: 150 of 255 is
    // 58.8 and is written as 58.
    frame.toneBlocks[kRedTone].outputs[3] = 150;
    frame.selectiveKind = kSixColors;
    // Each column holds six values: index 1 is the second row of the first column, index 6 the
    // first row of the second.
    frame.sixColorTable[1] = 5;
    frame.sixColorTable[6] = 7;
    WritableGeneralSettings().generalNoRealtime = 1;

    const std::string path = m_home.Folder().File("report.txt");
    ASSERT_TRUE(WriteSettingsReportFile(path));
    const auto bytes = ReadWholeFile(path);
    ASSERT_TRUE(bytes);
    const std::string report(bytes->begin(), bytes->end());
    EXPECT_EQ(LineWith(report, "Realtime Correction"),
              "               Realtime Correction:       no");
    EXPECT_EQ(LineWith(report, "Rotate"), "                            Rotate:      yes (90°)");
    EXPECT_EQ(LineWith(report, "   Contrast"),
              "                          Contrast:      -12       0       0       0");
    EXPECT_EQ(LineWith(report, "50 % (X/Y)"),
              "                        50 % (X/Y):  128/150 128/128 128/128 128/128"
              "  (  50/ 58  50/ 50  50/ 50  50/ 50  )");
    // The table stands column by column.
    EXPECT_EQ(LineWith(report, "Selective colour corr."),
              "            Selective colour corr.:        0    7    0    0    0    0");
    // The second row has no label for LineWith to find. Its 39 blanks are the 34 of the label, one
    // for the colon and four more.
    EXPECT_NE(report.find("\r\n" + std::string(39, ' ') + "    5    0    0    0    0    0\r\n"),
              report.npos);
    EXPECT_NE(report.find("    Frame (2)\r\n    ---------\r\n"), report.npos);
    // Labels are cut to the width of their column.
    EXPECT_NE(report.find("    Lightness of areas around fram: "), report.npos);
    for (size_t end = report.find('\n'); end != report.npos; end = report.find('\n', end + 1))
        ASSERT_EQ(report[end - 1], '\r');
}

TEST_F(SettingsReport, LeavesAnOldFileWholeWhenTheDiskIsFull) {
    gFrameList.resize(1);
    const std::string path = m_home.Folder().File("report.txt");
    ASSERT_TRUE(SaveFileAtomically(path, "old"));
    {
        const test::SmallFiles full(1024);
        EXPECT_FALSE(WriteSettingsReportFile(path));
    }
    // Three bytes are still "old": the failed write neither emptied the file nor left part of a
    // report in it.
    EXPECT_EQ(ReadWholeFile(path)->size(), 3U);
}

}  // namespace
}  // namespace qm
