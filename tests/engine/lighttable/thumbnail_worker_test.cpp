#include "engine/lighttable/thumbnail_worker.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <map>
#include <mutex>
#include <stdexcept>
#include <thread>

namespace qm {
namespace {

using namespace std::chrono_literals;

ThumbnailRequest Request(int n) { return {.path = std::to_string(n), .firstPath = {}}; }

std::vector<ThumbnailRequest> Requests(int from, int to) {
    std::vector<ThumbnailRequest> requests;
    for (int n = from; n < to; ++n) requests.push_back(Request(n));
    return requests;
}

void WaitFor(const ThumbnailWorker& worker) {
    while (worker.IsBusy()) std::this_thread::sleep_for(1ms);
}

TEST(ThumbnailWorker, MakesEveryThumbnailOnceAlthoughWishesChange) {
    std::mutex mutex;
    std::map<std::string, int> made;
    ThumbnailWorker worker(
        [](const std::string& path, int, ThumbnailPass) -> LoadedThumbnail {
            if (path == "7") throw std::runtime_error("damaged");
            return {.picture = nullptr, .upright = {}, .hasImage = true};
        },
        [&](const ThumbnailRequest& request, const LoadedThumbnail& loaded) {
            const std::lock_guard lock(mutex);
            ++made[request.path];
            EXPECT_EQ(loaded.hasFailed, request.path == "7");
        });
    worker.Want(Requests(0, 500));
    WaitFor(worker);
    EXPECT_EQ(made.size(), 500);
    EXPECT_TRUE(std::ranges::all_of(made, [](const auto& entry) { return entry.second == 1; }));
}

TEST(ThumbnailWorker, BeginsWithWhatIsWantedMostAndStopsAtOnce) {
    std::atomic<int> largest = 0, count = 0;
    ThumbnailWorker worker(
        [&](const std::string& path, int, ThumbnailPass) -> LoadedThumbnail {
            std::this_thread::sleep_for(2ms);
            const int n = std::stoi(path);
            for (int old = largest; n > old && !largest.compare_exchange_weak(old, n);) continue;
            return {};
        },
        [&](const ThumbnailRequest&, const LoadedThumbnail&) { ++count; });
    worker.Want(Requests(0, 10'000));
    std::this_thread::sleep_for(20ms);
    worker.Stop();
    const int done = count;
    EXPECT_GT(done, 0);
    EXPECT_LT(largest, done + 8);
    std::this_thread::sleep_for(10ms);
    EXPECT_EQ(count, done);
}

}  // namespace
}  // namespace qm
