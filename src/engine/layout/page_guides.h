// Guides and the grid of the page layout: lines and dots that frames snap to. Positions are
// millimetres from the top left corner of the paper.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/base/geometry/double_rect.h"
#include "platform/base/types.h"

namespace qm {

struct PageGuide {
    bool isHorizontal = false;
    int page = 1;
    double position = 0;  // from the top edge of the paper, or from its left one
    bool operator==(const PageGuide&) const = default;
};

enum class GridSpacing { kDistance = 1, kPointsPerUnit = 2 };
enum class LayoutUnit { kMm = 1, kCm = 2, kInch = 3 };

struct GridSettings {
    bool isShown = false;
    GridSpacing mode = GridSpacing::kDistance;
    LayoutUnit unit = LayoutUnit::kCm;  // of the two spacings
    double offsetX = 0;                 // mm from the corner of the printable area
    double offsetY = 0;
    double spacingX = 1;
    double spacingY = 1;
    COLORREF color = 0;
    bool operator==(const GridSettings&) const = default;
};

double ToMm(double value, LayoutUnit unit);
double FromMm(double mm, LayoutUnit unit);

// The dots of a page, one row of positions for each axis. Empty when they would lie closer than
// `leastDistance` (the width of two pixels, for instance): such a grid is neither drawn nor
// snapped to.
struct GridLines {
    std::vector<double> x;
    std::vector<double> y;
};
GridLines GetGridLines(const GridSettings& grid, const DoubleRect& printable, double leastDistance);

// The guide within `tolerance` of a point of the page: its index. The first one counts.
std::optional<size_t> HitTestGuides(std::span<const PageGuide> guides, int page, DoublePoint point,
                                    double tolerance);

struct SnapResult {
    double dx = 0;  // how far the rectangle moves further
    double dy = 0;
    bool isSnapped = false;
};
// Guides take the edges and the middle of a rectangle, the grid its left and top edge.
SnapResult SnapToGuides(std::span<const PageGuide> guides, int page, const DoubleRect& rect,
                        double tolerance);
SnapResult SnapToGrid(const GridLines& grid, const DoubleRect& rect, double tolerance);

}  // namespace qm
