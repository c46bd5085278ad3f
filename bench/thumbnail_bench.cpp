// Thumbnails of a folder of camera pictures: the first time, when each file has to be read, and
// from the cache. Compare with `djpeg -scale 1/8` over the same files (QM_BENCH_FOLDER), one by
// one.
#include <benchmark/benchmark.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "engine/formats/jpeg_codec.h"
#include "engine/formats/picture_folder.h"
#include "engine/lighttable/thumbnail_cache.h"

namespace qm {
namespace {

// Times the fetching of thumbnails for a whole folder with one or eight workers. Pictures finds
// the folder or makes it, and Run opens a cache session on it, loads everything once untimed and
// then times LoadAll. The two benchmarks differ only in whether the cached thumbnails are removed
// before each pass.
constexpr int kWidth = 6000, kHeight = 4000, kPictures = 16;

// Waves with some noise, which compress about like a photograph.
void WritePicture(const std::string& path) {
    std::ofstream file(path, std::ios::binary);
    const auto encoder = StartJpegEncoder<uint8_t>(
        {.width = kWidth, .height = kHeight, .quality = 90}, [&](std::span<const uint8_t> bytes) {
            file.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
            // Tells the encoder whether the bytes could be written.
            return file.good();
        });
    std::vector<uint8_t> row(size_t{kWidth} * 3);
    uint32_t noise = 1;
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth * 3; ++x) {
            noise = noise * 1664525 + 1013904223;
            // `x` counts samples, not pixels. The sum reaches 224 + 173 + 15 = 412, and the cast
            // keeps the remainder of 256, here 156: that is where one wave ends and the next
            // begins.
            row[x] = static_cast<uint8_t>(x / 80 + y / 23 + (noise >> 28));
        }
        encoder->WriteRow(row);
    }
    encoder->Finish();
}

std::vector<std::string> Pictures() {
    // The lambda runs at the first call only, so both benchmarks share one folder.
    static const std::string folder = [] {
        if (const char* given = std::getenv("QM_BENCH_FOLDER")) return std::string(given) + "/";
        const auto made = std::filesystem::temp_directory_path() / "qm_thumbnail_bench";
        std::filesystem::create_directories(made);
        for (int i = 0; i < kPictures; ++i) {
            const std::string path = made / (std::to_string(i) + ".jpg");
            // Pictures of earlier runs are kept and used again. After a change to WritePicture or
            // to the size, the folder has to be emptied by hand.
            if (!std::filesystem::exists(path)) WritePicture(path);
        }
        return made.string() + "/";
    }();
    std::vector<std::string> paths;
    for (const ListedFile& file : ListSupportedFiles(folder, 100'000)) {
        paths.push_back(folder + file.name);
    }
    return paths;
}

void LoadAll(const std::vector<std::string>& paths, int64_t threads) {
    std::atomic<size_t> next = 0;
    std::vector<std::thread> workers;
    for (int64_t i = 0; i < threads; ++i) {
        workers.emplace_back([&] {
            // The atomic counter gives each index to exactly one worker, and a worker ends at its
            // first index past the last path.
            for (size_t n = next++; n < paths.size(); n = next++) {
                FetchThumbnail(paths[n], 128, ThumbnailPass::kFull);
            }
        });
    }
    for (std::thread& worker : workers) worker.join();
}

void Run(benchmark::State& state, bool isCached) {
    const std::vector<std::string> paths = Pictures();
    // Needs at least one picture in the folder. Going by way of parent_path also drops the doubled
    // slash that a given folder ending in one gets in Pictures.
    const std::string folder = std::filesystem::path(paths.front()).parent_path().string() + "/";
    const ThumbnailCacheSession session(folder);
    // Fills the cache before the clock starts, so the first timed pass of BM_FromCache is like the
    // later ones.
    LoadAll(paths, state.range(0));
    for (auto _ : state) {
        // Inside the timed loop, so the removal counts towards the first-time figure.
        if (!isCached) RemoveCachedThumbnails(paths);
        LoadAll(paths, state.range(0));
    }
    state.SetItemsProcessed(state.iterations() * std::ssize(paths));
    DeleteThumbnailCacheFile(folder);
}

void BM_FirstTime(benchmark::State& state) { Run(state, false); }
void BM_FromCache(benchmark::State& state) { Run(state, true); }

BENCHMARK(BM_FirstTime)->Arg(1)->Arg(8)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(BM_FromCache)->Arg(1)->Arg(8)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace qm
