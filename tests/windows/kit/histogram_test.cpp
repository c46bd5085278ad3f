/*
 * Draws histograms into a small picture and checks them pixel by pixel. A test fills the counts,
 * sets the options, calls DrawHistogram() and reads columns back with At() and HeightAt(). The
 * options point to the fixture's own counts, so a changed count shows with the next drawing.
 */
#include "windows/kit/controls/histogram.h"

#include <gtest/gtest.h>

#include "platform/dialog.h"
#include "platform/test.h"

namespace qm {
namespace {

// A picture with one pixel for each level and 100 rows, inside a line.
class Histogram : public testing::Test {
 protected:
    Histogram() {
        static const int kTemplate =
            test::AddTemplate("dialog 90901 \"Histogram\"\n  picture 10 258x102\n");
        m_dialog = CreateDialogParam(kTemplate, nullptr, nullptr);
        ShowWindow(m_dialog, SW_SHOW);
        m_look.view = {HistogramDisplayMode::kNormal, 90, false};
        m_look.counts = &m_counts;
    }
    ~Histogram() override { DestroyWindow(m_dialog); }

    // Skips the line around the picture: 258 x 102 pixels leave 256 levels and 100 rows, with row
    // 0 at the top and row 99 at the bottom.
    COLORREF At(int level, int row) const {
        return test::PixelOf(GetDlgItem(m_dialog, 10), {level + 1, row + 1});
    }
    // Rows from the bottom up that aren't background.
    int HeightAt(int level) const {
        int height = 0;
        while (height < 100 && At(level, 99 - height) != RGB(249, 249, 249)) ++height;
        return height;
    }
    void SetAll(int channel, int count) { m_counts.counts[size_t(channel)].fill(count); }

    HWND m_dialog;
    LevelHistograms m_counts;
    HistogramDrawOptions m_look;
};

TEST_F(Histogram, ScalesByTheSixthLargestLevel) {
    SetAll(0, 1000);
    // Five peaks leave 1000 as the sixth largest count. Against a top of 1200 the peaks are cut
    // off at 100 rows, 1000 reaches 83, and a count of 1, less than a tenth of a row, is raised to
    // one row.
    for (size_t level = 0; level < 5; ++level) m_counts.counts[0][level] = 5000;
    m_counts.counts[0][50] = 0;
    m_counts.counts[0][60] = 1;
    EXPECT_TRUE(DrawHistogram(m_dialog, 10, m_look).empty());
    EXPECT_EQ(HeightAt(2), 100);
    // 0.05 * 5000 + 0.95 * 1000 = 1200 stands for the top.
    EXPECT_NEAR(HeightAt(100), 83, 1);
    EXPECT_EQ(HeightAt(50), 0);
    EXPECT_EQ(HeightAt(60), 1) << "a level that occurs is seen";
    m_look.showsLevels = false;
    DrawHistogram(m_dialog, 10, m_look);
    // With showsLevels off the axis runs the other way, so the gap at level 50 is found at column
    // 205.
    EXPECT_EQ(HeightAt(255 - 50), 0);
}

TEST_F(Histogram, BandsHaveMarksToTakeHoldOf) {
    for (int channel = 1; channel < 4; ++channel) SetAll(channel, 100 * channel);
    // One bit for each channel: 14 is 2 + 4 + 8, channels 1 to 3. With three marks each they give
    // nine places, and level 100 lies at x = 101 because of the line.
    m_look.channels = 14;
    m_look.view.mode = HistogramDisplayMode::kBands;
    m_look.marksLevels = m_look.marksMiddle = true;
    m_look.marks[1] = {100, 200, 0};
    const std::vector<HistogramMark> marks = DrawHistogram(m_dialog, 10, m_look);
    ASSERT_EQ(marks.size(), 9U);
    EXPECT_EQ(marks[0].channel, 1);
    EXPECT_EQ(marks[0].mark, ChannelMark::kShadow);
    EXPECT_LE(marks[0].place.left, 101);
    EXPECT_GT(marks[0].place.right, 101);
    EXPECT_GE(marks[0].place.top, 66) << "red is the lowest band";
    EXPECT_LT(marks[8].place.bottom, 36);
    EXPECT_EQ(At(230, 99), RGB(0xEE, 0, 0));
    EXPECT_EQ(At(230, 32), RGB(0, 0, 0xBB));

    m_look.channels = 2;
    EXPECT_TRUE(DrawHistogram(m_dialog, 10, m_look).empty()) << "a single band is no band";
}

TEST_F(Histogram, OverlayShowsWhatChannelsHaveInCommon) {
    SetAll(1, 100);
    SetAll(2, 50);
    m_look.channels = 6;
    m_look.view.mode = HistogramDisplayMode::kOverlay;
    DrawHistogram(m_dialog, 10, m_look);
    // Both channels share one scale: 100 fills the height and 50 half of it. The bottom row
    // belongs to both and is grey, while row 20, 80 rows up, is reached by channel 1 alone.
    EXPECT_EQ(At(128, 99), RGB(64, 64, 64));
    EXPECT_EQ(At(128, 20), RGB(0xEE, 0, 0));
}

}  // namespace
}  // namespace qm
