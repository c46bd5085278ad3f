// What the benchmarks of stages share: a picture, the loop over its rows on one thread and on all,
// and the count in megapixels a second. "of copy" is the stage's rate as a share of memcpy over as
// many bytes, the yardstick for tables, grids and matrices; both take turns in one run.
//
// QM_BENCH_PICTURE=FILE measures with a photograph, QM_BENCH_ROWS=N with another height.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <random>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/reader_colors.h"
#include "engine/image/rows.h"

namespace qm::bench {

inline constexpr int32_t kWidth = 6000;
// 24 megapixels, as in the yardstick job. Of smaller pictures, server processors keep a changing
// part in their caches: the copy then gets up to a third quicker from run to run, while stages that
// compute stay as they are.
inline const int32_t kHeight = [] {
    const char* rows = std::getenv("QM_BENCH_ROWS");
    return rows != nullptr ? std::max(std::atoi(rows), 1) : 4000;
}();

// Smooth tones with a little grain.
inline std::vector<uint16_t> MakeRamps() {
    std::vector<uint16_t> samples(size_t{3} * kWidth * kHeight);
    std::minstd_rand random(1);
    for (size_t i = 0; i < samples.size(); ++i) {
        samples[i] = static_cast<uint16_t>(i * 7 % 60000 + random() % 1024);
    }
    return samples;
}

// The picture is repeated as often as it takes; the lower 8 bits are noise, as in a deep scan.
inline std::vector<uint16_t> ReadPhotograph(const char* path) {
    const auto require = [path](bool isDone) {
        if (isDone) return;
        std::fprintf(stderr, "%s can't be read\n", path);
        std::exit(1);
    };
    const auto reader = OpenImageFile(path);
    require(reader && reader->IsOpen());
    reader->SetColors(std::make_shared<ReaderColors>());
    ImageFileInfo file;
    require(reader->ReadImageInfo(&file) == kNoImageError && reader->StartRows(0) == kNoImageError);
    std::vector<uint16_t> samples;
    std::vector<uint8_t> line(kWidth);
    std::minstd_rand random(1);
    for (int32_t row = 0; row < kHeight; ++row) {
        for (int plane = 0; plane < 3; ++plane) {
            int32_t width = 0;
            require(reader->ReadRowChannel(row % file.info.height + 1, 0, plane, line, width) ==
                    kNoImageError);
            for (int32_t x = 0; x < kWidth; ++x) {
                samples.push_back(static_cast<uint16_t>(line[x % width] << 8 | random() % 256));
            }
        }
    }
    return samples;
}

// Planar rows.
template <class Sample>
std::vector<Sample> MakePicture() {
    static const std::vector<uint16_t> kTones = [] {
        const char* path = std::getenv("QM_BENCH_PICTURE");
        return path != nullptr ? ReadPhotograph(path) : MakeRamps();
    }();
    std::vector<Sample> samples(kTones.size());
    std::ranges::transform(kTones, samples.begin(), [](uint16_t tone) {
        return static_cast<Sample>(sizeof(Sample) == 1 ? tone >> 8 : tone);
    });
    return samples;
}

inline void CountPixels(benchmark::State& state) {
    state.counters["MP/s"] =
        benchmark::Counter(1e-6 * kWidth * kHeight * static_cast<double>(state.iterations()),
                           benchmark::Counter::kIsRate);
}

// The seconds that `work(first, count)` takes for all rows.
template <class Work>
double TimeRows(const Work& work) {
    const auto start = std::chrono::steady_clock::now();
    ParallelRows(
        kHeight,
        [&](int64_t first, int64_t last) {
            work(static_cast<int32_t>(first), static_cast<int32_t>(last - first));
        },
        16);
    benchmark::ClobberMemory();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

inline double FindMedian(std::vector<double> values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
}

enum class Layout { kPlanar, kInterleaved };

// Runs `apply(in, out)` on parts of the picture in parallel; range(0) is the number of threads.
template <class In, class Out = In, class Apply>
void Run(benchmark::State& state, const Apply& apply, Layout layout = Layout::kPlanar) {
    static_assert(sizeof(In) >= sizeof(Out));
    const ThreadLimit limit(static_cast<int>(state.range(0)));

    const auto makeRows = [layout](auto* samples) {
        return layout == Layout::kPlanar ? PlanarRows(samples, kWidth, kHeight, 3)
                                         : InterleavedRows(samples, kWidth, kHeight, 3);
    };
    const std::vector<In> picture = MakePicture<In>();
    std::vector<In> source(picture.size());
    const Rows<In> in = makeRows(source.data());
    const In* next = picture.data();
    for (int32_t row = 0; row < kHeight; ++row) {
        for (int plane = 0; plane < 3; ++plane) {
            for (int32_t x = 0; x < kWidth; ++x) in.At(x, row, plane) = *next++;
        }
    }
    std::vector<Out> output(source.size() * sizeof(In) / sizeof(Out));  // room for the copy
    const Rows<Out> out = makeRows(output.data());

    // What is read and written together is as much as in the stage.
    constexpr size_t kRowBytes = size_t{3} * kWidth * (sizeof(In) + sizeof(Out)) / 2;
    const auto copy = [&](int32_t first, int32_t count) {
        std::memcpy(reinterpret_cast<char*>(output.data()) + first * kRowBytes,
                    reinterpret_cast<const char*>(source.data()) + first * kRowBytes,
                    count * kRowBytes);
    };
    const auto stage = [&](int32_t first, int32_t count) {
        apply(Rows<const In>(in.Part(first, count)), out.Part(first, count));
    };
    std::vector<double> copySeconds;
    std::vector<double> stageSeconds;
    for (auto _ : state) {
        copySeconds.push_back(TimeRows(copy));
        stageSeconds.push_back(TimeRows(stage));
    }
    state.counters["MP/s"] = 1e-6 * kWidth * kHeight / FindMedian(stageSeconds);
    state.counters["of copy"] = FindMedian(copySeconds) / FindMedian(stageSeconds);
}

}  // namespace qm::bench

#define QM_BENCH(...) BENCHMARK(__VA_ARGS__)->Arg(1)->Arg(8)->UseRealTime()
