// Finds what lies on a uniform background: a picture becomes a map of the cells that differ from
// the background, the map's regions become outlines, and each outline the smallest rectangle around
// it. The frame detector makes its first candidates this way.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/geometry/polygon_kit.h"
#include "engine/image/rows.h"

namespace qm {

// One byte for each cell, 1 where it is set.
struct RegionMap {
    RegionMap() = default;
    RegionMap(int32_t columns, int32_t rows)
        : width(columns), height(rows), cells(size_t{1} * columns * rows) {}

    uint8_t* Row(int32_t y) { return cells.data() + ptrdiff_t{y} * width; }
    const uint8_t* Row(int32_t y) const { return cells.data() + ptrdiff_t{y} * width; }

    int32_t width = 0;
    int32_t height = 0;
    std::vector<uint8_t> cells;
};

// Which tones never differ from the background.
enum class IgnoredTones { kNone, kBright, kDark, kBoth };

// Sets the cells that lie more than `threshold` from the background, after the tones are stretched
// to the whole range and averaged over squares of `radius`. The background is the most frequent
// tone along the picture's edge.
RegionMap BuildBinaryMap(const Rows<const uint8_t>& picture, int radius, IgnoredTones ignored,
                         int threshold);
// Sets every cell with a set one in the square around it. Cells within `radius` of the map's edge
// stay clear.
RegionMap DilateRegionMask(const RegionMap& map, int radius);
// Leaves a band inside the edge of each region, from `inner` up to `outer` cells away from it.
RegionMap ExtractEdgeBand(const RegionMap& map, int inner, int outer);
// The convex hulls of the closed outlines in the map, which is used up by the search. Regions
// inside one that was found before count as part of it.
std::vector<PointList> FindRegionOutlines(RegionMap& map);

// How `FindCandidateOutlines` tells what lies on the background.
enum class MapKind {
    kReflective,       // prints on a lid
    kLargeReflective,  // the same, without smoothing
    kTransparent,      // film and mounts: regions are taken a little larger than their edge
    kInsideRegion,     // prints within a region that was found before: taken a little smaller
};
struct MapSettings {
    MapKind kind = MapKind::kReflective;
    IgnoredTones ignored = IgnoredTones::kNone;
    int threshold = 25;  // for the reflective kinds; the others have their own
};
// One rectangle for each region, in pixels of the picture. Rectangles can reach outside it, and an
// outline without an area gives an empty list.
QuadList FindCandidateOutlines(const Rows<const uint8_t>& picture, const MapSettings& settings);

}  // namespace qm
