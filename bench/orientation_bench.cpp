// Mirroring, turning and straightening finished rows, in megapixels a second.
#include <benchmark/benchmark.h>

#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/image/oriented_rows.h"
#include "engine/image/rotated_rows.h"

namespace qm {
namespace {

// Times turning, mirroring and straightening a block of 6000 x 1000 pixels with three channels.
// Measure does the common part: it limits the threads to the first argument, makes a source and a
// result buffer, calls the given work in each pass and reports the rate. The benchmarks supply
// only the work and decide how the buffers are laid out as rows.
constexpr int32_t kWidth = 6000;
constexpr int32_t kCount = 1000;

template <class Sample, class Work>
void Measure(benchmark::State& state, const Work& work) {
    const ThreadLimit limit(int(state.range(0)));
    // Both buffers are filled before the loop, so the first pass doesn't pay for memory touched
    // for the first time.
    std::vector<Sample> source(size_t{3} * kWidth * kCount, 100);
    std::vector<Sample> result(source.size());
    for (auto _ : state) work(source.data(), result.data());
    // A pass is 6 megapixels, so 50 passes in 2 s give 150 MP/s.
    state.counters["MP/s"] = benchmark::Counter(1e-6 * kWidth * kCount * double(state.iterations()),
                                                benchmark::Counter::kIsRate);
}

template <class Sample>
void TurnQuarter(benchmark::State& state) {
    const bool isPlanar = state.range(1);
    Measure<Sample>(state, [&](Sample* source, Sample* result) {
        // Lays planar or interleaved rows over the same memory; both need three samples a pixel.
        const auto view = [&](Sample* data, int32_t width, int32_t count) {
            return isPlanar ? PlanarRows(data, width, count, 3)
                            : InterleavedRows(data, width, count, 3);
        };
        // Width and count change places in the result: 6000 x 1000 becomes 1000 x 6000, which is
        // the same number of samples and so fits the buffer.
        TransformImageRows<Sample>(view(source, kWidth, kCount), view(result, kCount, kWidth),
                                   {false, false, true});
    });
}
// Four runs for each sample type. The lists follow the order of range(0) and range(1), and so do
// the names.
BENCHMARK(TurnQuarter<uint8_t>)
    ->ArgNames({"threads", "planar"})
    ->ArgsProduct({{1, 8}, {0, 1}})
    ->UseRealTime();
BENCHMARK(TurnQuarter<uint16_t>)
    ->ArgNames({"threads", "planar"})
    ->ArgsProduct({{1, 8}, {0, 1}})
    ->UseRealTime();

void MirrorInPlace(benchmark::State& state) {
    // The result buffer isn't used. Each pass mirrors what the last one left, which is the same
    // amount of work.
    Measure<uint8_t>(state, [](uint8_t* source, uint8_t*) {
        MirrorImageRows(InterleavedRows(source, kWidth, kCount, 3));
    });
}
BENCHMARK(MirrorInPlace)->Arg(1)->Arg(8)->UseRealTime();

template <class Sample>
void Straighten(benchmark::State& state) {
    Measure<Sample>(state, [](Sample* source, Sample* result) {
        // The first pair is the middle of the source, 3000 and 500. The rectangle passed below
        // covers the whole result, so each of its pixels is computed.
        const RotatedTile tile{{kWidth / 2, kCount / 2}, {}, {}, {}, 0.05F};
        RotateRowsAnyAngle<Sample>(PlanarRows(source, kWidth, kCount, 3),
                                   PlanarRows(result, kWidth, kCount, 3), tile,
                                   {0, 0, kWidth, kCount});
    });
}
BENCHMARK(Straighten<uint8_t>)->Arg(1)->Arg(8)->UseRealTime();
BENCHMARK(Straighten<uint16_t>)->Arg(1)->Arg(8)->UseRealTime();

}  // namespace
}  // namespace qm
