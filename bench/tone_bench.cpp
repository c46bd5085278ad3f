// The tone and colour stages in megapixels a second, on one thread and on all. `CopyRows` moves the
// same bytes with memcpy: the yardstick for tables, grids and matrices.
#include <benchmark/benchmark.h>

#include <cstring>
#include <random>
#include <vector>

#include "base/parallel.h"
#include "tone/color_matrix.h"

namespace qm {
namespace {

constexpr int32_t kWidth = 6000;
constexpr int32_t kHeight = 2000;

// Smooth tones with a little grain, as in a photograph.
template <class Sample>
std::vector<Sample> MakePicture() {
    std::vector<Sample> samples(size_t{3} * kWidth * kHeight);
    std::minstd_rand random(1);
    const int shift = sizeof(Sample) == 1 ? 8 : 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const size_t tone = i * 10 % 60000 + random() % 1024;
        samples[i] = static_cast<Sample>(tone >> shift);
    }
    return samples;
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
    state.counters["MP/s"] =
        benchmark::Counter(1e-6 * kWidth * kHeight * static_cast<double>(state.iterations()),
                           benchmark::Counter::kIsRate);
}

template <class Sample>
void CopyRows(benchmark::State& state) {
    Run<Sample>(state, [](const Rows<const Sample>& in, const Rows<Sample>& out) {
        std::memcpy(out.data, in.data, sizeof(Sample) * in.rowStep * in.count);
    });
}

template <class Sample>
void SaturationMatrix(benchmark::State& state) {
    const Matrix3x3 matrix = BuildSaturationMatrix(1.3);
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        ApplyColorMatrix(matrix, in, out);
    });
}

void RgbToLab(benchmark::State& state) {
    const ColorMatrix matrix(
        {{{0.6097f, 0.3111f, 0.0195f}, {0.2053f, 0.6257f, 0.0609f}, {0.1492f, 0.0632f, 0.7446f}}},
        65535, 100);
    std::vector<float> work;
    Run<float>(state, [&](const Rows<const float>& in, const Rows<float>& out) {
        matrix.ConvertRgbToLab(in, out);
    });
}

#define QM_BENCH(...) BENCHMARK(__VA_ARGS__)->Arg(1)->Arg(8)->UseRealTime()
QM_BENCH(CopyRows<uint8_t>);
QM_BENCH(CopyRows<uint16_t>);
QM_BENCH(SaturationMatrix<uint8_t>);
QM_BENCH(SaturationMatrix<uint16_t>);
QM_BENCH(RgbToLab);

}  // namespace
}  // namespace qm
