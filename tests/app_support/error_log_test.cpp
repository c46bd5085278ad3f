/*
 * Checks the text that the error log writes to its file: the form of an entry, writing from
 * several threads, and a folder that cannot be made. The fixture points the data folder at a
 * temporary one, and the tests read the file back from there.
 */
#include "support/error_log.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <fstream>
#include <regex>
#include <sstream>
#include <thread>

#include "support/app_folders.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

class ErrorLogFile : public testing::Test {
 protected:
    ErrorLogFile() { setenv("XDG_DATA_HOME", m_folder.Path().c_str(), 1); }
    ~ErrorLogFile() override { unsetenv("XDG_DATA_HOME"); }

    std::string Text() const {
        std::ostringstream text;
        text << std::ifstream(m_folder.File("Harrowdel Ravovev/QM_ErrorLog.txt")).rdbuf();
        return text.str();
    }
    test::TempFolder m_folder;
};

// The day of the month may be padded with a space, as in " 7". Every line ends in CR LF, and the
// first and third are empty.
const std::string kEntry =
    "\r\nFailure date and time: [A-Z][a-z]{2} [A-Z][a-z]{2} [ \\d]\\d \\d\\d:\\d\\d:\\d\\d "
    "\\d{4}\r\n\r\nSharpDescreen PrevUSM failed\r\n";

TEST_F(ErrorLogFile, EntriesHaveFourLines) {
    GetErrorLog().WriteErrorLog("SharpDescreen PrevUSM failed");
    GetErrorLog().WriteErrorLog("SharpDescreen PrevUSM failed");
    // `regex_match` has to cover the whole text, so anything before, between or after the two
    // entries fails.
    EXPECT_TRUE(std::regex_match(Text(), std::regex(kEntry + kEntry))) << Text();
}

TEST_F(ErrorLogFile, EntriesOfSeveralThreadsStayWhole) {
    {
        // The threads join when this block ends, so the file is read after the last write.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i) {
            threads.emplace_back([] {
                for (int n = 0; n < 50; ++n) {
                    GetErrorLog().WriteErrorLog("SharpDescreen PrevUSM failed");
                }
            });
        }
    }
    const std::string text = Text();
    const std::regex entry(kEntry);
    const auto first = std::sregex_iterator(text.begin(), text.end(), entry);
    // 8 threads with 50 entries each; entries mixed into each other would not match and lower the
    // count.
    EXPECT_EQ(std::distance(first, std::sregex_iterator()), 400);
}

TEST_F(ErrorLogFile, FailuresToWriteAreSilent) {
    // Nothing can be created below a device file, not even by root.
    setenv("XDG_DATA_HOME", "/dev/null/nowhere", 1);
    EXPECT_EQ(GetMakerDataFolder(), std::nullopt);
    GetErrorLog().WriteErrorLog("lost");
}

}  // namespace
}  // namespace qm
