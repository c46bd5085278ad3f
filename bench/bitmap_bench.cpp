// Scaling packed bitmaps, in megapixels of the source a second.
#include <benchmark/benchmark.h>

#include "engine/base/threads/parallel.h"
#include "engine/image/packed_bitmap.h"

namespace qm {
namespace {

// Arguments: threads and width of the result.
void Stretch(benchmark::State& state) {
    const ThreadLimit limit(int(state.range(0)));
    PackedDib source = CreateDib({3000, 2000});
    FillDibGradient(source, RGB(0, 100, 200), RGB(255, 0, 20));
    const int32_t width = int32_t(state.range(1));
    PackedDib result = CreateDib({width, width * 2 / 3});
    for (auto _ : state) {
        StretchDibIntoDib(source, GetDibRect(source), result, GetDibRect(result));
    }
    state.counters["MP/s"] =
        benchmark::Counter(6.0 * double(state.iterations()), benchmark::Counter::kIsRate);
}
BENCHMARK(Stretch)->ArgsProduct({{1, 8}, {200, 1200, 3600}})->UseRealTime();

}  // namespace
}  // namespace qm
