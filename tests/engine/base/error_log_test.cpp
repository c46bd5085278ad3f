/*
 * Writes to the error log through the global logger and reads the file back to see that it holds
 * whole entries and nothing else. Every test logs into the fixture's data folder. As the entries
 * have a fixed size, the text can be cut into equal pieces and each piece checked, which also
 * shows whether threads have mixed their output.
 */
#include "engine/base/error_log.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <time.h>

#include <fstream>
#include <sstream>
#include <thread>
#include <vector>

#include "engine/base/files/app_folders.h"
#include "support/data_home.h"

namespace qm {
namespace {

class ErrorLogFile : public testing::Test {
 protected:
    std::string Text() const {
        std::ostringstream text;
        // If the file can't be opened nothing is inserted, and the empty text counts as 0 entries.
        text << std::ifstream(m_home.Folder().File("Harrowdel Ravovev/QM_ErrorLog.txt")).rdbuf();
        return text.str();
    }
    test::DataHome m_home;
};

constexpr size_t kTimeSize = 24;  // Thu Sep  8 14:05:09 2011
const std::string kBeforeTime = "\r\nFailure date and time: ";
const std::string kAfterTime = "\r\n\r\nSharpDescreen PrevUSM failed\r\n";

// The number of whole entries of which the text consists; -1 when anything else is in it.
int CountEntries(const std::string& text) {
    // 25 + 24 + 34 = 83 bytes, so two entries make 166. This works only because the day of the
    // month is padded to two places.
    const size_t size = kBeforeTime.size() + kTimeSize + kAfterTime.size();
    for (size_t start = 0; start < text.size(); start += size) {
        const std::string entry = text.substr(start, size);
        // The size check catches a cut-off entry at the end, where substr returns less than was
        // asked for.
        if (entry.size() != size || !entry.starts_with(kBeforeTime) ||
            !entry.ends_with(kAfterTime)) {
            return -1;
        }
        const std::string time = entry.substr(kBeforeTime.size(), kTimeSize);
        tm parsed;
        const char* end = strptime(time.c_str(), "%a %b %e %H:%M:%S %Y", &parsed);
        // Null means the time didn't match the format; a character left at the end means that
        // something follows it.
        if (!end || *end) return -1;
    }
    return static_cast<int>(text.size() / size);
}

TEST_F(ErrorLogFile, EntriesHaveFourLines) {
    GetErrorLog().WriteErrorLog("SharpDescreen PrevUSM failed");
    EXPECT_EQ(CountEntries(Text()), 1) << Text();
    GetErrorLog().WriteErrorLog("SharpDescreen PrevUSM failed");
    EXPECT_EQ(CountEntries(Text()), 2) << Text();
}

TEST_F(ErrorLogFile, EntriesOfSeveralThreadsStayWhole) {
    {
        // The inner block ends the life of the threads, and a jthread joins when destroyed, so all
        // 8 * 50 = 400 entries are written before the file is read.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i) {
            threads.emplace_back([] {
                for (int n = 0; n < 50; ++n) {
                    GetErrorLog().WriteErrorLog("SharpDescreen PrevUSM failed");
                }
            });
        }
    }
    EXPECT_EQ(CountEntries(Text()), 400);
}

TEST_F(ErrorLogFile, FailuresToWriteAreSilent) {
    // /dev/null is no folder, so nothing can be created below it, whatever rights the tests run
    // with.
    setenv("XDG_DATA_HOME", "/dev/null/nowhere", 1);
    EXPECT_EQ(GetMakerDataFolder(), std::nullopt);
    // There is nothing to compare: the call only has to return without a crash or an exception.
    GetErrorLog().WriteErrorLog("lost");
}

}  // namespace
}  // namespace qm
