#include "engine/lighttable/thumbnail_worker.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <map>
#include <mutex>
#include <optional>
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
    constexpr int kRequests = 10'000;
    std::atomic<int> largest = 0, count = 0;
    std::optional<ThumbnailWorker> worker;
    worker.emplace(
        [&](const std::string& path, int, ThumbnailPass) -> LoadedThumbnail {
            std::this_thread::sleep_for(2ms);
            const int n = std::stoi(path);
            for (int old = largest; n > old && !largest.compare_exchange_weak(old, n);) continue;
            return {};
        },
        [&](const ThumbnailRequest&, const LoadedThumbnail&) {
            ++count;
            count.notify_all();
        });
    worker->Want(Requests(0, kRequests));
    count.wait(0);
    worker->Stop();
    const int done = count;
    EXPECT_LT(done, kRequests);
    EXPECT_LT(largest, done + 8);
    worker.reset();  // whose threads end with what they still have in work
    EXPECT_EQ(count, done);
}

}  // namespace
}  // namespace qm
