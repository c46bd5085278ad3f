// Rows of 10,000 pixels and selection masks, against copying such a row: looking a mask up must
// cost little more than the copy, however detailed the mask is.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/selective/layer_mask.h"
#include "platform/base/region.h"

namespace qm {
namespace {

constexpr int32_t kWidth = 10000;
constexpr int32_t kHeight = 7000;

// A mask drawn by hand on a preview of 1000 x 700 pixels and scaled to the image.
Region DrawnMask() {
    std::vector<POINT> outline;
    for (int i = 0; i < 400; ++i) {
        const double angle = i * 0.0157;
        const double radius = 300 + 25 * std::sin(angle * 23) + 10 * std::sin(angle * 61);
        outline.push_back({500 + int32_t(radius * 1.4 * std::cos(angle)),
                           350 + int32_t(radius * std::sin(angle))});
    }
    Region region = Region::FromPolygon(outline, Region::FillRule::kWinding);
    region.Scale(10, 10);
    return region;
}

void CopyRow(benchmark::State& state) {
    const std::vector<uint8_t> in(size_t{3} * kWidth, 77);
    std::vector<uint8_t> out(in.size());
    for (auto _ : state) {
        std::copy(in.begin(), in.end(), out.begin());
        benchmark::DoNotOptimize(out.data());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(CopyRow);

// The argument is the width of the soft edge.
void MaskRow(benchmark::State& state) {
    LayerMask mask;
    mask.region = std::make_shared<const Region>(DrawnMask());
    mask.feather = int32_t(state.range(0));
    std::vector<uint8_t> coverage(kWidth);
    int32_t y = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(mask.FillCoverage({0, y}, coverage));
        benchmark::ClobberMemory();
        y = (y + 1) % kHeight;
    }
}
BENCHMARK(MaskRow)->Arg(0)->Arg(10)->Arg(100)->Arg(500);

}  // namespace
}  // namespace qm
