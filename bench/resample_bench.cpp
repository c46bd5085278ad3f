// Scaling a colour picture to half its size, in megapixels of the source a second.
#include <benchmark/benchmark.h>

#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/pipeline/strip_resampler.h"

namespace qm {
namespace {

// Sends a flat three-channel picture through a resampler in strips of 100 output rows, with a new
// resampler in each iteration because it counts the rows it has been given.
template <class Sample>
void Halve(benchmark::State& state) {
    const ThreadLimit limit(static_cast<int>(state.range(0)));
    const int32_t width = 6000;
    const int32_t height = 1000;
    std::vector<Sample> source(size_t{3} * width * height, 100);
    // Half the width and half the height leave a quarter of the samples: 18,000,000 become
    // 4,500,000.
    std::vector<Sample> output(source.size() / 4);
    for (auto _ : state) {
        StripResampler<Sample> resampler({3, width, height, width / 2, height / 2});
        const auto from = PlanarRows<const Sample>(source.data(), width, height, 3);
        const auto to = PlanarRows(output.data(), width / 2, height / 2, 3);
        for (int32_t row = 0; row < height / 2; row += 100) {
            const int32_t added = resampler.AddedRows();
            // Adds only what the strip needs beyond the rows added before, and does so before
            // TakeRows asks for the strip. The 500 output rows make exactly five strips; a height
            // that leaves a shorter last strip would need a smaller count there.
            resampler.AddRows(from.Part(added, resampler.SourceRowsNeeded(row + 100) - added));
            resampler.TakeRows(to.Part(row, 100));
        }
    }
    state.counters["MP/s"] =
        benchmark::Counter(1e-6 * width * height * static_cast<double>(state.iterations()),
                           benchmark::Counter::kIsRate);
}
BENCHMARK(Halve<uint8_t>)->Arg(1)->Arg(8)->UseRealTime();
BENCHMARK(Halve<uint16_t>)->Arg(1)->Arg(8)->UseRealTime();

}  // namespace
}  // namespace qm
