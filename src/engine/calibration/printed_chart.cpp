#include "engine/calibration/printed_chart.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/base/geometry/double_quad.h"
#include "engine/color/icm_transform.h"

namespace qm {
namespace {

constexpr double kLargestVariance = 0.001;  // inside a patch, and of what was measured
constexpr int kMarkers = 4;                 // dark patches, and as many light ones

using Color = std::array<double, 3>;  // 0 ... 1

bool IsDarkPatch(const Color& color) {
    return std::ranges::all_of(color, [](double value) { return value > 0 && value <= 0.1; });
}
bool IsLightPatch(const Color& color) {
    return std::ranges::all_of(color, [](double value) { return value >= 0.7; });
}

// The cell of a patch when the chart lies upright (0) or was turned by so many quarters.
int PatchCellIndex(int patch, const PrintedChart& chart, int quarters) {
    const int row = patch / chart.columns;
    const int column = patch % chart.columns;
    switch (quarters) {
        case 0:
            return row * chart.columns + column;
        case 1:
            return column * chart.rows + (chart.rows - 1 - row);
        case 2:
            return (chart.rows - 1 - row) * chart.columns + (chart.columns - 1 - column);
        default:
            return (chart.columns - 1 - column) * chart.rows + row;
    }
}

bool HasMarkers(const std::vector<Color>& cells, const PrintedChart& chart, int quarters) {
    if (chart.columns < 2 * kMarkers) return false;
    for (int patch = 0; patch < 2 * kMarkers; ++patch) {
        const Color& cell = cells[PatchCellIndex(patch, chart, quarters)];
        if (!(patch < kMarkers ? IsDarkPatch(cell) : IsLightPatch(cell))) return false;
    }
    return true;
}

// The largest part around the middle of a cell that has one colour. Black when there is none.
std::optional<Color> MeasureCell(const RegionBuffer16& picture, const QuadTransform& chart,
                                 const DoubleRect& cell, const DoublePoint& inset) {
    constexpr double kLargestInset = 0.4;
    constexpr int kSteps = 10;
    for (int step = kSteps; step >= 1; --step) {
        const double size = static_cast<double>(step) / kSteps;
        const double x = size * inset.x + (1 - size) * kLargestInset;
        const double y = size * inset.y + (1 - size) * kLargestInset;
        DoubleQuad area = QuadFromRect({cell.x + x * cell.width, cell.y + y * cell.height,
                                        (1 - 2 * x) * cell.width, (1 - 2 * y) * cell.height});
        MapPointsThroughQuad(chart, area);
        const auto measured = picture.MeasureQuad(area);
        if (!measured) return std::nullopt;
        if (std::ranges::all_of(measured->variances,
                                [](double variance) { return variance <= kLargestVariance; }))
            return Color{measured->means[0], measured->means[1], measured->means[2]};
    }
    return Color{};
}

}  // namespace

std::vector<std::array<float, 3>> MeasurePatchLabValues(const RegionBuffer16& picture,
                                                        const PrintedChart& chart, double gamma,
                                                        const IcmTransform& toLab) {
    const int64_t cellCount = int64_t{chart.columns} * chart.rows;
    constexpr int64_t kMostCells = 1 << 20;
    if (!picture.IsValid() || picture.Channels() != 3 || chart.columns < 1 || chart.rows < 1 ||
        chart.patches < 1 || chart.patches > cellCount || cellCount > kMostCells)
        return {};
    const DoubleQuad upright = QuadFromRect(chart.frame);
    const auto quad = TransformQuad(RotateQuad(upright, -chart.angle, QuadCentroid(upright)));
    if (!quad) return {};

    // The larger number of patches stands along the longer side.
    const bool isTurned = (chart.frame.width < chart.frame.height) != (chart.columns < chart.rows);
    const int across = isTurned ? chart.rows : chart.columns;
    const int down = isTurned ? chart.columns : chart.rows;
    std::vector<Color> cells;
    int failures = 0;
    for (int row = 0; row < down; ++row) {
        for (int column = 0; column < across; ++column) {
            const DoubleRect cell{static_cast<double>(column) / across,
                                  static_cast<double>(row) / down, 1.0 / across, 1.0 / down};
            const auto color = MeasureCell(picture, *quad, cell, chart.inset);
            if (!color) return {};
            if (*color == Color{}) ++failures;
            cells.push_back(*color);
        }
    }
    if (failures > chart.patches / 10) return {};

    const bool isSquare = chart.columns == chart.rows;
    std::optional<int> quarters;
    for (int candidate = 0; candidate < 4 && !quarters; ++candidate) {
        const bool fits = isSquare || (candidate % 2 != 0) == isTurned;
        if (fits && HasMarkers(cells, chart, candidate)) quarters = candidate;
    }
    if (!quarters) return {};

    std::vector<uint16_t> samples;
    for (int patch = 0; patch < chart.patches; ++patch) {
        for (const double value : cells[PatchCellIndex(patch, chart, *quarters)])
            samples.push_back(static_cast<uint16_t>(std::pow(value, gamma) * 65535 + 0.5));
    }
    std::vector<uint16_t> lab(samples.size());
    if (!toLab.TranslateIcmBits<uint16_t, uint16_t>(
            InterleavedRows<const uint16_t>(samples.data(), chart.patches, 1, 3),
            InterleavedRows(lab.data(), chart.patches, 1, 3)))
        return {};
    std::vector<std::array<float, 3>> values;
    for (size_t i = 0; i < lab.size(); i += 3) {
        const bool isBlack = samples[i] == 0 && samples[i + 1] == 0 && samples[i + 2] == 0;
        values.push_back(isBlack
                             ? std::array<float, 3>{}
                             : std::array<float, 3>{static_cast<float>(lab[i]) / 652.8f,
                                                    static_cast<float>(lab[i + 1]) / 256 - 128,
                                                    static_cast<float>(lab[i + 2]) / 256 - 128});
    }
    return values;
}

}  // namespace qm
