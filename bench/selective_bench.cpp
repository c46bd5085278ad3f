// Selective colour and the conversion to grey in megapixels a second, on one thread and on all.
#include <atomic>
#include <cmath>
#include <numbers>

#include "engine/color/color_grid.h"
#include "engine/selective/apply_corrections.h"
#include "engine/selective/grey_conversion.h"
#include "platform/base/region.h"
#include "row_bench.h"

namespace qm::bench {
namespace {

// All cells change something.
template <size_t Size>
std::array<int16_t, Size> MakeTable() {
    // The values are odd numbers from -99 to 99, so none can be 0: index 0 gives -99, 1 gives 2 *
    // 37 - 99 = -25, 2 gives 49, and 3 gives 2 * 11 - 99 = -77 after the remainder.
    std::array<int16_t, Size> table{};
    for (size_t i = 0; i < Size; ++i) table[i] = static_cast<int16_t>(i * 37 % 100 * 2 - 99);
    return table;
}

template <class Sample>
void SixColors(benchmark::State& state) {
    // Built before Run, which times only the lambda; BuildTables measures the building of range
    // tables by itself.
    const SixColorTableRecord tables = BuildSixColorTables(MakeTable<36>());
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        ApplySixColorTable(tables, in, out);
    });
}

template <class Sample>
void TwelveRanges(benchmark::State& state) {
    const RangeCorrectionRecord tables = BuildSelectiveColorTables(MakeTable<72>());
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        ApplyRangeTables(tables, in, out);
    });
}

// An ellipse that touches the four sides of the picture; range(1) is the width of its soft edge.
template <class Sample>
void MaskedRanges(benchmark::State& state) {
    // One corner for each degree. With a width of 6000, 0 degrees lies at x = 6000 and 180 degrees
    // at x = 0.
    std::vector<POINT> outline;
    for (int degrees = 0; degrees < 360; ++degrees) {
        const double angle = degrees * std::numbers::pi / 180;
        outline.push_back({static_cast<int32_t>(kWidth / 2 * (1 + std::cos(angle))),
                           static_cast<int32_t>(kHeight / 2 * (1 + std::sin(angle)))});
    }
    RangeCorrectionRecord tables = BuildSelectiveColorTables(MakeTable<72>());
    // Set after the tables are built and before Run, whose threads all read this one record.
    tables.mask = {std::make_shared<Region>(Region::FromPolygon(outline)),
                   static_cast<int32_t>(state.range(1))};
    std::atomic<int32_t> rowsDone = 0;  // stands for the place, which a part of rows doesn't tell
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        // fetch_add answers the count before the addition, so parts that run at the same time get
        // different places. The counter goes on through all iterations, and the remainder brings
        // it back to the top: with 4000 rows, 4016 becomes row 16. A part's place needn't be its
        // true row, but over an iteration the whole height of the mask is visited.
        ApplyRangeTables(tables, in, out, PixelPlace{0, rowsDone.fetch_add(in.count) % kHeight});
    });
}

// Happens with every move of a slider.
void BuildTables(benchmark::State& state) {
    // The result is used nowhere else, so DoNotOptimize keeps the compiler from dropping the work.
    for (auto _ : state) benchmark::DoNotOptimize(BuildSelectiveColorTables(MakeTable<72>()));
}

template <class Sample>
ColorGrid<Sample> MakeGrid() {
    // In the identity grid each node holds its own colour. Correcting the nodes in place, as if
    // they were one row of pixels, turns it into a grid that holds the corrections.
    auto grid = MakeIdentityGrid<Sample>();
    ApplyRangeTables<Sample>(BuildSelectiveColorTables(MakeTable<72>()), grid.AsRow(),
                             grid.AsRow());
    return grid;
}

// The preview has planar rows of 8 bits.
template <class Sample, Layout RowLayout = Layout::kPlanar>
void Grid(benchmark::State& state) {
    const ColorGrid<Sample> grid = MakeGrid<Sample>();
    Run<Sample>(
        state,
        [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
            ApplyColorGrid<Sample>(grid, in, out);
        },
        RowLayout);
}

template <class Sample>
void Grey(benchmark::State& state) {
    // Both tables are filled whatever the mode, so one setup serves all the modes that range(1)
    // chooses.
    GreyConversionSettings settings;
    settings.mode = static_cast<int32_t>(state.range(1));
    settings.sixColorTable = MakeTable<36>();
    settings.twelveColorTable = MakeTable<72>();
    const GreyConversion conversion(settings);
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        conversion.Apply(in, out);
    });
}

QM_BENCH(SixColors<uint8_t>);
QM_BENCH(SixColors<uint16_t>);
QM_BENCH(TwelveRanges<uint8_t>);
QM_BENCH(TwelveRanges<uint16_t>);
// Four runs for each depth: one and eight threads, each with a hard edge (0) and a soft one (60).
BENCHMARK(MaskedRanges<uint8_t>)->ArgsProduct({{1, 8}, {0, 60}})->UseRealTime();
BENCHMARK(MaskedRanges<uint16_t>)->ArgsProduct({{1, 8}, {0, 60}})->UseRealTime();
BENCHMARK(BuildTables)->Unit(benchmark::kMicrosecond);
QM_BENCH(Grid<uint8_t>);
QM_BENCH(Grid<uint16_t>);
// The comma between the template arguments would split a macro's parameter in two; QM_BENCH takes
// it because it is variadic.
QM_BENCH(Grid<uint8_t, Layout::kInterleaved>);
// Has to stand above the two registrations: they read it while the program's globals are being
// initialised, which happens in the order of definition.
const std::vector<int64_t> kGreyModes{0, kWeightedGrey, kSixColorGrey, kTwelveColorGrey};
BENCHMARK(Grey<uint8_t>)->ArgsProduct({{1, 8}, kGreyModes})->UseRealTime();
BENCHMARK(Grey<uint16_t>)->ArgsProduct({{1, 8}, kGreyModes})->UseRealTime();

}  // namespace
}  // namespace qm::bench
