/*
 * Checks how ParallelRows hands out rows: the ranges must cover the rows exactly once and not be
 * shorter than asked, an exception thrown in a range must reach the caller, and a ThreadLimit of 1
 * must keep the calls in the calling thread. The callbacks may run at the same time, so what they
 * write is atomic.
 */
#include "engine/base/threads/parallel.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <stdexcept>
#include <thread>
#include <vector>

namespace qm {
namespace {

TEST(ParallelRows, VisitsEachRowOnceInRangesOfTheWantedSize) {
    for (const int64_t count : {0, 1, 2, 7, 16, 1000, 70000}) {
        for (const int64_t rowsPerTask : {1, 5, 64}) {
            std::vector<std::atomic<int>> visits(count);
            std::atomic<int64_t> shortest = count;
            ParallelRows(
                count,
                [&](int64_t first, int64_t last) {
                    for (int64_t row = first; row < last; ++row) ++visits[row];
                    int64_t seen = shortest;
                    while (last - first < seen &&
                           !shortest.compare_exchange_weak(seen, last - first)) {
                    }
                },
                rowsPerTask);
            for (const auto& number : visits) ASSERT_EQ(number, 1);
            // With 7 rows and 5 per task, a split would leave a range of 3 or fewer, so one range
            // of 7 is due. Where there are fewer rows than rowsPerTask, their count is the bound.
            EXPECT_GE(shortest, std::min(count, rowsPerTask));
        }
    }
}

TEST(ParallelRows, HandsAnExceptionToTheCaller) {
    EXPECT_THROW(ParallelRows(1000,
                              [](int64_t first, int64_t last) {
                                  // Row 500 lies in a single range, so one call throws while the
                                  // others end normally.
                                  if (first <= 500 && 500 < last) throw std::runtime_error("row");
                              }),
                 std::runtime_error);
}

TEST(ThreadLimit, KeepsAllWorkInTheCallingThread) {
    const ThreadLimit one(1);
    const std::thread::id self = std::this_thread::get_id();
    std::atomic<bool> left = false;
    ParallelRows(1000, [&](int64_t, int64_t) {
        if (std::this_thread::get_id() != self) left = true;
    });
    EXPECT_FALSE(left);
}

}  // namespace
}  // namespace qm
