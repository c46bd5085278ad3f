#include "engine/detect/region_map.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/threads/parallel.h"
#include "engine/detect/tone_measures.h"

namespace qm {
namespace {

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

constexpr int64_t kRowsPerTask = 64;

template <class Tone>
RegionMap MakeToneMap(const Rows<const uint8_t>& picture, Tone tone) {
    RegionMap tones(picture.width, picture.count);
    ParallelRows(
        picture.count,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                uint8_t* out = tones.Row(y);
                for (int32_t x = 0; x < picture.width; ++x) out[x] = tone(x, y);
            }
        },
        kRowsPerTask);
    return tones;
}

RegionMap MakeGreyMap(const Rows<const uint8_t>& picture) {
    return MakeToneMap(picture, [&](int32_t x, int32_t y) { return Luma(picture, x, y); });
}

// The most frequent tone in a few rows and columns along the edge, `inset` cells away from it.
int FindBackground(const RegionMap& grey, int inset) {
    constexpr int kEdgeRows = 5;
    ToneHistogram histogram{};
    for (int32_t i = inset; i < std::min(inset + kEdgeRows, grey.height); ++i)
        for (int32_t x = inset; x < grey.width; ++x) {
            ++histogram[grey.Row(i)[x]];
            ++histogram[grey.Row(grey.height - 1 - i)[x]];
        }
    for (int32_t i = inset; i < std::min(inset + kEdgeRows, grey.width); ++i)
        for (int32_t y = inset; y < grey.height; ++y) {
            ++histogram[grey.Row(y)[i]];
            ++histogram[grey.Row(y)[grey.width - 1 - i]];
        }
    return FindStrongestTone(histogram);
}

struct ToneSpan {
    int lowest = 0;
    int highest = 255;
};

// What counts of a picture with these tones.
ToneSpan FindMeaningfulTones(IgnoredTones ignored, const ToneSpan& tones) {
    switch (ignored) {
        case IgnoredTones::kBright:
            return {0, 250};
        case IgnoredTones::kDark:
            return {5, 255};
        case IgnoredTones::kBoth:
            return {tones.lowest + 10, tones.highest - 10};
        default:
            return {};
    }
}

// Combines the cells of the square around every cell, first along the rows, then down the columns.
// Cells within `radius` of the edge stay clear.
template <class Operation>
RegionMap CombineSquares(const RegionMap& map, int radius, Operation combine) {
    RegionMap result(map.width, map.height);
    const int32_t width = map.width - 2 * radius;
    if (width <= 0 || map.height <= 2 * radius) return result;
    RegionMap across(width, map.height);
    ParallelRows(
        map.height,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                const uint8_t* in = map.Row(y);
                uint8_t* out = across.Row(y);
                std::copy_n(in, width, out);
                for (int i = 1; i <= 2 * radius; ++i)
                    for (int32_t x = 0; x < width; ++x) out[x] = combine(out[x], in[x + i]);
            }
        },
        kRowsPerTask);
    ParallelRows(
        map.height - 2 * radius,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                uint8_t* out = result.Row(y + radius) + radius;
                std::copy_n(across.Row(y), width, out);
                for (int i = 1; i <= 2 * radius; ++i) {
                    const uint8_t* in = across.Row(y + i);
                    for (int32_t x = 0; x < width; ++x) out[x] = combine(out[x], in[x]);
                }
            }
        },
        kRowsPerTask);
    return result;
}

constexpr uint8_t Either(uint8_t a, uint8_t b) { return a | b; }
constexpr uint8_t Both(uint8_t a, uint8_t b) { return a & b; }

int64_t SquaredDistance(const POINT& a, const POINT& b) {
    const int64_t dx = int64_t{a.x} - b.x;
    const int64_t dy = int64_t{a.y} - b.y;
    return dx * dx + dy * dy;
}

// Walks round a region from `seed` and clears the cells it walks over. Empty when the walk doesn't
// come back to its start.
PointList TraceRegionOutline(RegionMap& map, const POINT& seed) {
    constexpr POINT kClockwise[8] = {{0, -1}, {1, -1}, {1, 0},  {1, 1},
                                     {0, 1},  {-1, 1}, {-1, 0}, {-1, -1}};
    constexpr int kNear = 25;  // squared
    const size_t shortest = static_cast<size_t>((map.width + map.height) / 40);
    PointList outline;
    POINT current = seed;
    int last = 0;
    for (bool found = true; found;) {
        map.Row(current.y)[current.x] = 0;
        outline.push_back(current);
        found = false;
        for (int i = 0; i < 8 && !found; ++i) {
            const int direction = (last + 4 + i) % 8;
            const POINT next{current.x + kClockwise[direction].x,
                             current.y + kClockwise[direction].y};
            if (next.x < 0 || next.y < 0 || next.x >= map.width || next.y >= map.height) continue;
            if (map.Row(next.y)[next.x] == 0) continue;
            current = next;
            last = direction;
            found = true;
        }
        if (outline.size() > shortest && SquaredDistance(outline.front(), outline.back()) < kNear)
            break;
    }
    if (outline.size() < 2 * shortest || SquaredDistance(outline.front(), outline.back()) > kNear)
        outline.clear();
    return outline;
}

// Sets the cells that lie more than `threshold` from the background, after the tones are stretched
// to the whole range and averaged over squares of `radius`. The background is the most frequent
// tone along the picture's edge.
RegionMap BuildBinaryMap(RegionMap grey, int radius, IgnoredTones ignored, int threshold) {
    const int32_t width = grey.width;
    const int32_t height = grey.height;
    RegionMap map(width, height);
    if (width <= 2 * radius || height <= 2 * radius) return map;
    const auto [darkest, brightest] = std::minmax_element(grey.cells.begin(), grey.cells.end());
    const ToneSpan tones{*darkest, *brightest};
    const int background = FindBackground(grey, radius);
    const ToneSpan meaningful = FindMeaningfulTones(ignored, tones);
    for (uint8_t& tone : grey.cells)
        if (tone < meaningful.lowest || tone > meaningful.highest)
            tone = static_cast<uint8_t>(background);

    // Cells within `radius` of the edge are background too.
    for (int32_t y = 0; y < height; ++y) {
        const bool isEdge = y < radius || y >= height - radius;
        std::fill_n(grey.Row(y), isEdge ? width : radius, static_cast<uint8_t>(background));
        std::fill_n(grey.Row(y) + width - radius, radius, static_cast<uint8_t>(background));
    }
    const int stretch = 255 / std::max(tones.highest - tones.lowest, 1);
    const int reference = (background - tones.lowest) * stretch;
    const int area = (2 * radius + 1) * (2 * radius + 1);
    ParallelRows(
        height - 2 * radius,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first) + radius; y < last + radius; ++y)
                for (int32_t x = radius; x < width - radius; ++x) {
                    int sum = 0;
                    for (int dy = -radius; dy <= radius; ++dy)
                        for (int dx = -radius; dx <= radius; ++dx)
                            sum += grey.Row(y + dy)[x + dx] - tones.lowest;
                    map.Row(y)[x] = std::abs(sum * stretch / area - reference) > threshold;
                }
        },
        kRowsPerTask);
    return map;
}

// Film is what differs from its surroundings in at least one colour: the densest sky on a negative
// still lets red through, a holder lets nothing through.
RegionMap BuildFilmMap(const Rows<const uint8_t>& picture, IgnoredTones ignored) {
    RegionMap film(picture.width, picture.count);
    for (int plane = 0; plane < 3; ++plane) {
        const RegionMap map = BuildBinaryMap(
            MakeToneMap(picture, [&](int32_t x, int32_t y) { return picture.At(x, y, plane); }), 1,
            ignored, 25);
        for (size_t i = 0; i < film.cells.size(); ++i) film.cells[i] |= map.cells[i];
    }
    return film;
}

// Sets every cell with a set one in the square around it. Cells within `radius` of the map's edge
// stay clear.
RegionMap DilateRegionMask(const RegionMap& map, int radius) {
    return CombineSquares(map, radius, Either);
}

// Leaves a band inside the edge of each region, from `inner` up to `outer` cells away from it.
RegionMap ExtractEdgeBand(const RegionMap& map, int inner, int outer) {
    RegionMap band = CombineSquares(map, inner, Both);
    const RegionMap core = CombineSquares(map, outer, Both);
    for (size_t i = 0; i < band.cells.size(); ++i) band.cells[i] &= core.cells[i] ^ 1;
    return band;
}

// The convex hulls of the closed outlines in the map, which is used up by the search. Regions
// inside one that was found before count as part of it.
std::vector<PointList> FindRegionOutlines(RegionMap& map) {
    constexpr float kTolerance = 3;
    std::vector<PointList> hulls;
    std::vector<RECT> bounds;
    const auto isInsideHull = [&](const POINT& point) {
        for (size_t i = 0; i < hulls.size(); ++i)
            if (point.y <= bounds[i].bottom && point.x >= bounds[i].left &&
                point.x <= bounds[i].right && LocatePointInPolygon(hulls[i], point) >= 0)
                return true;
        return false;
    };
    for (int32_t y = 0; y < map.height; ++y)
        for (int32_t x = 0; x < map.width; ++x) {
            if (map.Row(y)[x] == 0) continue;
            if (isInsideHull({x, y})) {
                map.Row(y)[x] = 0;
                continue;
            }
            const PointList outline = TraceRegionOutline(map, {x, y});
            if (outline.size() < 2) continue;
            hulls.push_back(GetConvexHull(SimplifyPolyline(outline, kTolerance)));
            bounds.push_back(GetPolygonBounds(hulls.back()));
        }
    return hulls;
}

}  // namespace

QuadList FindCandidateOutlines(const Rows<const uint8_t>& picture, const MapSettings& settings) {
    RegionMap map;
    int growth = 0;  // undoes what the shaping of the map takes off the regions or adds to them
    switch (settings.kind) {
        case MapKind::kReflective:
        case MapKind::kLargeReflective:
            map =
                BuildBinaryMap(MakeGreyMap(picture), settings.kind == MapKind::kReflective ? 1 : 0,
                               settings.ignored, settings.threshold);
            map = DilateRegionMask(ExtractEdgeBand(map, 2, 3), 3);
            break;
        case MapKind::kTransparent:
            map = BuildFilmMap(picture, settings.ignored);
            map = DilateRegionMask(ExtractEdgeBand(map, 5, 6), 4);
            growth = 2;
            break;
        case MapKind::kInsideRegion:
            map =
                DilateRegionMask(BuildBinaryMap(MakeGreyMap(picture), 0, settings.ignored, 25), 4);
            growth = -2;
            break;
    }
    map = ExtractEdgeBand(map, 1, 2);

    QuadList candidates;
    for (PointList& hull : FindRegionOutlines(map)) {
        for (POINT& point : hull) ++point.x;
        candidates.push_back(FindMinimumAreaRectangle(hull));
        if (growth != 0) InflateQuad(candidates.back(), growth);
    }
    return candidates;
}

}  // namespace qm
