// What the benchmarks of stages share: a picture, the loop over its rows on one thread and on all,
// and the count in megapixels a second. `CopyRows` moves the same bytes with memcpy: the yardstick
// for tables, grids and matrices.
#pragma once

#include <benchmark/benchmark.h>

#include <cstring>
#include <random>
#include <type_traits>
#include <vector>

#include "base/parallel.h"
#include "pipeline/rows.h"

namespace qm::bench {

inline constexpr int32_t kWidth = 6000;
inline constexpr int32_t kHeight = 2000;

// Smooth tones with a little grain, as in a photograph.
template <class Sample>
std::vector<Sample> MakePicture() {
    std::vector<Sample> samples(size_t{3} * kWidth * kHeight);
    std::minstd_rand random(1);
    const int shift = sizeof(Sample) == 1 ? 8 : 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const size_t tone = i * 7 % 60000 + random() % 1024;
        samples[i] = static_cast<Sample>(tone >> shift);
    }
    return samples;
}

inline void CountPixels(benchmark::State& state) {
    state.counters["MP/s"] =
        benchmark::Counter(1e-6 * kWidth * kHeight * static_cast<double>(state.iterations()),
                           benchmark::Counter::kIsRate);
}

// Runs `apply(in, out)` on parts of the picture in parallel; range(0) is the number of threads.
template <class In, class Out = In, class Apply>
void Run(benchmark::State& state, const Apply& apply) {
    const ThreadLimit limit(static_cast<int>(state.range(0)));
    std::vector<In> source = MakePicture<In>();
    std::vector<Out> output(source.size());
    const auto in = PlanarRows<const In>(source.data(), kWidth, kHeight, 3);
    const auto out = PlanarRows(output.data(), kWidth, kHeight, 3);
    for (auto _ : state) {
        ParallelRows(
            kHeight,
            [&](int64_t first, int64_t last) {
                const auto start = static_cast<int32_t>(first);
                const auto count = static_cast<int32_t>(last - first);
                apply(in.Part(start, count), out.Part(start, count));
            },
            16);
        benchmark::ClobberMemory();
    }
    CountPixels(state);
}

template <class Sample>
void CopyRows(benchmark::State& state) {
    Run<Sample>(state, [](const Rows<const Sample>& in, const Rows<Sample>& out) {
        std::memcpy(out.data, in.data, sizeof(Sample) * in.rowStep * in.count);
    });
}

}  // namespace qm::bench

#define QM_BENCH(...) BENCHMARK(__VA_ARGS__)->Arg(1)->Arg(8)->UseRealTime()
