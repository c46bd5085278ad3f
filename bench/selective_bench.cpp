// Selective colour and the conversion to grey in megapixels a second, on one thread and on all.
#include "row_bench.h"
#include "selective/apply_corrections.h"
#include "selective/color_grid.h"
#include "selective/grey_conversion.h"

namespace qm::bench {
namespace {

// A third of all cells changes something.
template <size_t Size>
std::array<int16_t, Size> MakeTable() {
    std::array<int16_t, Size> table{};
    for (size_t i = 0; i < Size; i += 3) table[i] = static_cast<int16_t>(i % 50 - 20);
    return table;
}

template <class Sample>
void SixColors(benchmark::State& state) {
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

template <class Sample>
void Grid(benchmark::State& state) {
    const ColorGrid<Sample> grid = MakeIdentityGrid<Sample>();
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        ApplyColorGrid(grid, in, out);
    });
}

template <class Sample>
void Grey(benchmark::State& state) {
    GreyConversionSettings settings;
    settings.mode = static_cast<int32_t>(state.range(1));
    settings.sixColorTable = MakeTable<36>();
    const GreyConversion conversion(settings);
    Run<Sample>(state, [&](const Rows<const Sample>& in, const Rows<Sample>& out) {
        conversion.Apply(in, out);
    });
}

QM_BENCH(SixColors<uint8_t>);
QM_BENCH(SixColors<uint16_t>);
QM_BENCH(TwelveRanges<uint8_t>);
QM_BENCH(TwelveRanges<uint16_t>);
QM_BENCH(Grid<uint8_t>);
QM_BENCH(Grid<uint16_t>);
BENCHMARK(Grey<uint8_t>)->ArgsProduct({{1, 8}, {kWeightedGrey, kSixColorGrey}})->UseRealTime();
BENCHMARK(Grey<uint16_t>)->ArgsProduct({{1, 8}, {kWeightedGrey, kSixColorGrey}})->UseRealTime();

}  // namespace
}  // namespace qm::bench
