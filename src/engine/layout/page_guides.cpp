#include "engine/layout/page_guides.h"

#include <algorithm>
#include <cmath>

namespace qm {
namespace {

constexpr double kMmPerUnit[] = {1, 10, 25.4};

// Moves one edge of a rectangle onto a line when it is near enough.
bool SnapEdge(double edge, double line, double tolerance, double& move) {
    if (std::abs(edge - line) > tolerance) return false;
    move = line - edge;
    return true;
}

// Distances between the dots; 0 on an axis that has no grid.
DoublePoint GetGridSpacingMm(const GridSettings& grid) {
    const auto distance = [&](double spacing) {
        if (!(spacing > 0)) return 0.0;
        return ToMm(grid.mode == GridSpacing::kDistance ? spacing : 1 / spacing, grid.unit);
    };
    return {distance(grid.spacingX), distance(grid.spacingY)};
}

}  // namespace

double ToMm(double value, LayoutUnit unit) {
    return value * kMmPerUnit[static_cast<int>(unit) - 1];
}
double FromMm(double mm, LayoutUnit unit) { return mm / kMmPerUnit[static_cast<int>(unit) - 1]; }

GridLines GetGridLines(const GridSettings& grid, const DoubleRect& printable,
                       double leastDistance) {
    const DoublePoint spacing = GetGridSpacingMm(grid);
    const double least = std::max(leastDistance, 0.01);
    if (spacing.x < least || spacing.y < least) return {};
    const auto lines = [](double start, double offset, double length, double step) {
        std::vector<double> result;
        for (int i = 0; offset + i * step <= length; ++i)
            result.push_back(start + offset + i * step);
        return result;
    };
    return {lines(printable.x, grid.offsetX, printable.width, spacing.x),
            lines(printable.y, grid.offsetY, printable.height, spacing.y)};
}

std::optional<size_t> HitTestGuides(std::span<const PageGuide> guides, int page, DoublePoint point,
                                    double tolerance) {
    const auto guide = std::ranges::find_if(guides, [&](const PageGuide& candidate) {
        const double place = candidate.isHorizontal ? point.y : point.x;
        return candidate.page == page && std::abs(place - candidate.position) <= tolerance;
    });
    if (guide == guides.end()) return std::nullopt;
    return static_cast<size_t>(guide - guides.begin());
}

SnapResult SnapToGuides(std::span<const PageGuide> guides, int page, const DoubleRect& rect,
                        double tolerance) {
    SnapResult result;
    for (const PageGuide& guide : guides) {
        if (guide.page != page) continue;
        const double start = guide.isHorizontal ? rect.y : rect.x;
        const double length = guide.isHorizontal ? rect.height : rect.width;
        double& move = guide.isHorizontal ? result.dy : result.dx;
        for (const double edge : {start, start + length, start + length / 2}) {
            if (!SnapEdge(edge, guide.position, tolerance, move)) continue;
            result.isSnapped = true;
            break;
        }
    }
    return result;
}

SnapResult SnapToGrid(const GridLines& grid, const DoubleRect& rect, double tolerance) {
    SnapResult result;
    for (const double x : grid.x) result.isSnapped |= SnapEdge(rect.x, x, tolerance, result.dx);
    for (const double y : grid.y) result.isSnapped |= SnapEdge(rect.y, y, tolerance, result.dy);
    return result;
}

}  // namespace qm
