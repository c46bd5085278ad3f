// Kills a writing process at random moments: whoever opens the store then must find the state
// before or after the step that was under way, never anything in between.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <random>
#include <thread>
#include <vector>

#include "engine/settings/resource_file.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr FourCharCode kType = 0x74736554;

// Step n replaces a counter and a block whose size and content follow from n, and adds or removes
// a third record.
bool WriteStep(ResourceFile& file, uint32_t n) {
    ResourceBatch batch(file);
    const std::vector<uint8_t> block(n * 977 % 20000, static_cast<uint8_t>(n));
    return AddResource(file, kType, 1, RecordBytes(n), "counter") &&
           AddResource(file, kType, 2, block, "block") &&
           (n % 2 ? AddResource(file, kType, 3, {}, "odd") : RemoveResource(file, kType, 3)) &&
           batch.Commit();
}

void ExpectStep(const ResourceFile& file, uint32_t n) {
    const auto block = ViewResource(file, kType, 2);
    ASSERT_TRUE(block);
    EXPECT_EQ(block->size(), n * 977 % 20000);
    for (const uint8_t byte : *block) ASSERT_EQ(byte, static_cast<uint8_t>(n));
    EXPECT_EQ(GetResourceName(file, kType, 3).has_value(), n % 2 == 1);
}

TEST(ResourceFileCrash, LeavesTheOldOrTheNewState) {
    const test::TempFolder folder;
    const std::string path = folder.File("test.prf");
    uint32_t done = 0;
    std::vector<std::chrono::duration<double>> times;
    {
        ResourceFile file;
        ASSERT_TRUE(file.Open(path));
        while (done < 20) {
            const auto start = std::chrono::steady_clock::now();
            ASSERT_TRUE(WriteStep(file, ++done));
            times.push_back(std::chrono::steady_clock::now() - start);
        }
    }
    // Long enough for several steps, however slow the disk is. The first one, and those that had to
    // wait for other programs, take much longer than usual.
    std::ranges::sort(times);
    const auto longest = 4 * times[times.size() / 2];
    std::mt19937 random(7);
    int interrupted = 0;
    constexpr int kKills = 300;
    for (int i = 0; i < kKills; ++i) {
        int reports[2];
        ASSERT_EQ(pipe(reports), 0);
        const pid_t writer = fork();
        if (writer == 0) {
            ResourceFile file;
            if (!file.Open(path)) _exit(1);
            // The first report says that it is at work.
            if (write(reports[1], &done, sizeof(done)) != sizeof(done)) _exit(1);
            for (uint32_t n = done + 1;; ++n) {
                if (!WriteStep(file, n) || write(reports[1], &n, sizeof(n)) != sizeof(n)) _exit(1);
            }
        }
        close(reports[1]);
        // On a busy machine the writer would mostly be killed before it has begun. Every other one
        // also gets through a step, so that the store goes on changing.
        uint32_t reported = done;
        for (int k = 0; k <= i % 2; ++k) {
            if (read(reports[0], &reported, sizeof(reported)) == sizeof(reported)) done = reported;
        }
        std::this_thread::sleep_for(longest * (random() % 1000 / 1000.0));
        kill(writer, SIGKILL);
        int status = 0;
        waitpid(writer, &status, 0);
        ASSERT_TRUE(WIFSIGNALED(status)) << "the writer failed by itself";
        while (read(reports[0], &reported, sizeof(reported)) == sizeof(reported)) done = reported;
        close(reports[0]);

        ResourceFile file;
        ASSERT_TRUE(file.Open(path));
        uint32_t found = 0;
        ASSERT_TRUE(ReadResourceRecord(file, kType, 1, found));
        ASSERT_TRUE(found == done || found == done + 1) << found << " after " << done;
        ExpectStep(file, found);
        interrupted += found == done + 1;
        done = found;
    }
    std::printf("%d kills, %u steps written, %d killed between writing and reporting\n", kKills,
                done, interrupted);
    EXPECT_GT(done, kKills / 2u);
    EXPECT_FALSE(std::filesystem::exists(path + ".damaged"));
}

}  // namespace
}  // namespace qm
