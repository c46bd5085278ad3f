/*
 * Straightens the outlined part of the picture, finds a bright and a dark marker near its corners,
 * and builds the target's quad from them. FindRectanglesInImage turns the outline so that its long
 * side lies across and works in the turned copy, where a LightnessMap measures rectangles by
 * running sums. FindBand or a fixed margin bounds the search, SearchCorner visits the four
 * corners, and ScanEdge pushes the chosen markers out to the edges. Places stay in pixels of the
 * copy until toPicture turns them back with the same centre, angle and offset.
 */
#include "engine/detect/target_rectangle.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "engine/base/geometry/rects.h"
#include "engine/color/lab_converter.h"
#include "engine/detect/region_rotation.h"
#include "engine/image/row_views.h"

namespace qm {
namespace {

constexpr float kQuarterTurn = 1.5707964f;

int32_t Share(double share, int32_t length) { return static_cast<int32_t>(share * length); }

// Lightness (L* of Lab, 0 ... 100) of the mean colour of rectangles.
class LightnessMap {
 public:
    // The sums have one more row and column than the picture, left at zero, so that rectangles at
    // the left or top edge need no special case.
    LightnessMap(const Rows<const uint8_t>& picture, const WorkingSpace& space)
        : m_lab(space, space.gamma),
          m_width(picture.width),
          m_height(picture.count),
          m_sums(size_t{1} * (picture.width + 1) * (picture.count + 1)) {
        for (int32_t y = 0; y < m_height; ++y) {
            // `row` holds the sums of this row up to x; adding the entry above gives the sum of
            // all pixels from (0, 0) to (x, y).
            Sums row{};
            for (int32_t x = 0; x < m_width; ++x)
                for (int plane = 0; plane < 3; ++plane) {
                    const auto i = static_cast<size_t>(plane);
                    row[i] += picture.At(x, y, plane);
                    m_sums[Index(x + 1, y + 1)][i] = m_sums[Index(x + 1, y)][i] + row[i];
                }
        }
    }

    int32_t Width() const { return m_width; }
    int32_t Height() const { return m_height; }
    // Nothing for a rectangle without pixels; only those inside the picture count.
    std::optional<double> Measure(RECT rect) const {
        rect = {std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, m_width),
                std::min(rect.bottom, m_height)};
        // Clipping can turn a rectangle outside the picture inside out, which counts as empty too;
        // without this the mean could divide by zero.
        if (IsRectEmpty(rect)) return {};
        const double full = 255.0 * (rect.right - rect.left) * (rect.bottom - rect.top);
        Vector3 mean;
        // The sum up to the right bottom corner, less the parts to the left and above; what lies
        // in both was taken off twice and is added again.
        for (size_t i = 0; i < 3; ++i)
            mean[i] = double(m_sums[Index(rect.right, rect.bottom)][i] -
                             m_sums[Index(rect.left, rect.bottom)][i] -
                             m_sums[Index(rect.right, rect.top)][i] +
                             m_sums[Index(rect.left, rect.top)][i]) /
                      full;
        return std::clamp(m_lab.RgbToLab(mean)[0], 0.0, 100.0);
    }

 private:
    using Sums = std::array<int64_t, 3>;
    size_t Index(int32_t x, int32_t y) const {
        return static_cast<size_t>(ptrdiff_t{y} * (m_width + 1) + x);
    }

    LabConverter m_lab;
    int32_t m_width;
    int32_t m_height;
    std::vector<Sums> m_sums;
};

struct Range {
    double low = 0;
    double high = 100;
};

// Moves the point by whole steps of `direction` while the three rows of three pixels from it on are
// as light as `range` says, at most to the picture's edge.
void ScanEdge(POINT& point, const POINT& direction, const Range& range, const LightnessMap& map) {
    // Looks at one axis only, so `direction` must have exactly one part that isn't 0; with {0, 0}
    // the loop might never end.
    const auto isAtEdge = [&] {
        return direction.x < 0   ? point.x <= 0
               : direction.x > 0 ? point.x >= map.Width() - 1
               : direction.y < 0 ? point.y <= 0
                                 : point.y >= map.Height() - 1;
    };
    while (!isAtEdge()) {
        // The step is tested before it is taken, so the point rests on the last place whose mean
        // of nine pixels fitted.
        const POINT middle{point.x + direction.x, point.y + direction.y};
        const auto lightness =
            map.Measure({middle.x - 1, middle.y - 1, middle.x + 2, middle.y + 2});
        if (!lightness || *lightness < range.low || *lightness > range.high) return;
        point = middle;
    }
}

// The first column of `first`, first + step, ... up to but not including `end` whose pixels between
// the rows `top` and `bottom` are all neither black nor white, else `otherwise`.
int32_t FindContentColumn(const Rows<const uint8_t>& picture, int32_t first, int32_t end,
                          int32_t top, int32_t bottom, int32_t otherwise) {
    const int32_t step = first < end ? 1 : -1;
    for (int32_t x = first; x != end; x += step) {
        bool isContent = true;
        for (int32_t y = top; y < bottom && isContent; ++y) {
            const int grey = (picture.At(x, y, 0) + picture.At(x, y, 1) + picture.At(x, y, 2)) / 3;
            isContent = grey > 50 && grey < 200;
        }
        if (isContent) return x;
    }
    return otherwise;
}

// The part of the picture inside which the markers are looked for; empty when too little of it has
// the tones of a target.
std::optional<RECT> FindBand(const Rows<const uint8_t>& picture, const LightnessMap& map) {
    const int32_t width = picture.width;
    const int32_t height = picture.count;
    RECT band{Share(0.2, width), Share(0.2, height), Share(0.8, width), Share(0.8, height)};
    const Rows<const uint8_t> standing = Transpose(picture);
    // Searched from the picture's edges inwards, over the middle band as it is before any side
    // moves.
    const RECT limits{
        FindContentColumn(picture, 0, band.left, band.top, band.bottom, 0),
        FindContentColumn(standing, 0, band.top, band.left, band.right, 0),
        FindContentColumn(picture, width - 1, band.right, band.top, band.bottom, width - 1),
        FindContentColumn(standing, height - 1, band.bottom, band.left, band.right, height - 1)};

    // Each side moves outwards while the row or column there has the tones of a target.
    const auto widen = [&](int32_t& side, int32_t limit, int32_t step, auto rectAt) {
        // Nothing moves when the limit already lies inside the band. A side moves before it is
        // measured, so it ends on the first row or column that fails.
        while (side != limit && (limit - side) * step > 0) {
            side += step;
            const auto lightness = map.Measure(rectAt(side));
            if (!lightness || *lightness <= 15 || *lightness >= 85) return;
        }
    };
    const auto row = [&](int32_t y) { return RECT{band.left, y, band.right, y + 1}; };
    const auto column = [&](int32_t x) { return RECT{x, band.top, x + 1, band.bottom}; };
    // Rows first: `row` and `column` read the band as it is now, so the columns are measured over
    // the height found here.
    widen(band.top, limits.top, -1, row);
    widen(band.bottom, limits.bottom, 1, row);
    if (band.bottom - band.top < height / 2) return {};
    widen(band.left, limits.left, -1, column);
    widen(band.right, limits.right, 1, column);
    if (band.right - band.left < width / 2) return {};
    return band;
}

struct Marker {
    double lightness = 0;
    POINT place;
};
// The brightest and the darkest spot near one corner of the band.
struct Corner {
    Marker brightest;
    Marker darkest;
};

// Slides a window over the corner from the outside inwards. In a band of 1000 by 600 the window
// has 21 by 13 pixels, and the search reaches 150 pixels in both directions: 15% of the long side,
// 25% of the short one.
Corner SearchCorner(const LightnessMap& map, const RECT& band, bool isRight, bool isBottom) {
    const int32_t width = band.right - band.left;
    const int32_t height = band.bottom - band.top;
    const int32_t dx = Share(0.01, width);
    const int32_t dy = Share(0.01, height);
    const bool isLandscape = width >= height;
    const int32_t reachX = Share(isLandscape ? 0.15 : 0.25, width);
    const int32_t reachY = Share(isLandscape ? 0.25 : 0.15, height);
    const int32_t stepX = isRight ? -1 : 1;
    const int32_t stepY = isBottom ? -1 : 1;
    const POINT first{isRight ? band.right - dx : band.left + dx,
                      isBottom ? band.bottom - dy : band.top + dy};
    const POINT end{isRight ? band.right - reachX : band.left + reachX,
                    isBottom ? band.bottom - reachY : band.top + reachY};

    Corner corner{{0, first}, {100, first}};
    // A little more counts only when it isn't further inside.
    const auto update = [&](Marker& marker, double lightness, double gain, const POINT& place) {
        // Inside is judged by x alone. At a left corner with 60 found at x = 40, a 65 at x = 50 is
        // passed over, while a 65 at x = 30 or a 72 at x = 50 takes its place.
        if (gain <= 0 || (gain < 10 && (place.x - marker.place.x) * stepX > 0)) return;
        marker = {lightness, place};
    };
    for (int32_t y = first.y; (end.y - y) * stepY > 0; y += stepY)
        for (int32_t x = first.x; (end.x - x) * stepX > 0; x += stepX) {
            const auto lightness = map.Measure({x - dx, y - dy, x + dx + 1, y + dy + 1});
            if (!lightness) continue;
            update(corner.brightest, *lightness, *lightness - corner.brightest.lightness, {x, y});
            update(corner.darkest, *lightness, corner.darkest.lightness - *lightness, {x, y});
        }
    return corner;
}

}  // namespace

PointList FindRectanglesInImage(const Rows<const uint8_t>& picture, PointList outline,
                                double pixelsPerCmX, double pixelsPerCmY, TargetSurround surround,
                                const WorkingSpace& space) {
    MakeClockwise(outline);
    auto oriented = FindOrientedRectangle(outline);
    if (!oriented) return {};
    PointList& upright = oriented->upright;
    float angle = oriented->angle;
    // A millimetre of the outline may still show what lies around it.
    const double shorter =
        std::min(DistanceTo(upright[0], upright[1]), DistanceTo(upright[1], upright[2]));
    // At 100 pixels per cm this takes off 10 pixels, but never more than a quarter of the shorter
    // side, so a small outline isn't used up.
    InflateQuad(upright, -static_cast<int32_t>(std::min(0.1 * pixelsPerCmX, shorter / 4)));
    const POINT centre = GetPolygonCentroid(upright);
    // Compared in centimetres since the two resolutions can differ: 600 pixels at 300 per cm are
    // shorter than 500 at 100 per cm. Angle and quad must turn together; the marker pairs below
    // rely on the long side lying across.
    if (DistanceTo(upright[0], upright[1]) / pixelsPerCmX <
        DistanceTo(upright[1], upright[2]) / pixelsPerCmY) {
        angle += kQuarterTurn;
        upright = RotatePolygon(upright, kQuarterTurn, centre);
    }
    const RECT area = GetPolygonBounds(upright);
    const RowBlock turned = RotateRegionBilinear(picture, area, centre, angle);
    const Rows<const uint8_t> target = turned.As<uint8_t>();
    // The offset goes on first, because `centre` is in pixels of the picture.
    const auto toPicture = [&](PointList quad) {
        for (POINT& point : quad) point = {point.x + area.left, point.y + area.top};
        return RotatePolygon(quad, -angle, centre);
    };
    const int32_t width = target.width;
    const int32_t height = target.count;
    const PointList whole = MakeQuadFromRect({0, 0, width - 1, height - 1});
    if (width < 3 || height < 3) return toPicture(whole);

    const LightnessMap map(target, space);
    std::optional<RECT> band =
        surround == TargetSurround::kNarrow
            ? RECT{Share(0.01, width), Share(0.01, height), Share(0.99, width), Share(0.99, height)}
            : FindBand(target, map);
    if (!band) return toPicture(whole);

    // The markers stand at both ends of one long side, the bright one opposite the dark one.
    const Corner topLeft = SearchCorner(map, *band, false, false);
    const Corner topRight = SearchCorner(map, *band, true, false);
    const Corner bottomLeft = SearchCorner(map, *band, false, true);
    const Corner bottomRight = SearchCorner(map, *band, true, true);
    const std::pair<Marker, Marker> pairs[] = {
        {topLeft.brightest, topRight.darkest},
        {topRight.brightest, topLeft.darkest},
        {bottomRight.brightest, bottomLeft.darkest},
        {bottomLeft.brightest, bottomRight.darkest},
    };
    const auto difference = [](const std::pair<Marker, Marker>& pair) {
        return pair.first.lightness - pair.second.lightness;
    };
    // Of equal differences the first pair wins. There is always an answer, even when the corners
    // hardly differ.
    const auto [brightMarker, darkMarker] = *std::max_element(
        std::begin(pairs), std::end(pairs),
        [&](const auto& a, const auto& b) { return difference(a) < difference(b); });

    // From the markers to the target's edges: outwards first, then to the nearer long side.
    const double low = darkMarker.lightness;
    const double high = brightMarker.lightness;
    // The dark marker may get a fifth of the way lighter, the bright one only a tenth darker: with
    // 20 and 90 the limits are 34 and 83.
    const Range darkTones{0, 0.8 * low + 0.2 * high};
    const Range brightTones{0.1 * low + 0.9 * high, 100};
    POINT dark = darkMarker.place;
    POINT bright = brightMarker.place;
    constexpr int32_t kInside = 3;  // away from the edge that was found first
    const bool isDarkLeft = dark.x < bright.x;
    const int32_t darkSide = isDarkLeft ? -1 : 1;
    ScanEdge(dark, {darkSide, 0}, darkTones, map);
    ScanEdge(bright, {-darkSide, 0}, brightTones, map);
    // Scanning along the edge itself would mix in pixels from beyond it, so both points step 3
    // pixels inwards for the vertical scan and return after it.
    dark.x -= darkSide * kInside;
    bright.x += darkSide * kInside;
    // The mean of both heights decides: with 600 rows, 40 and 50 lie in the upper half, as 90 <
    // 600.
    const bool isUp = dark.y + bright.y < height;
    const POINT outwards{0, isUp ? -1 : 1};
    ScanEdge(dark, outwards, darkTones, map);
    ScanEdge(bright, outwards, brightTones, map);
    dark.x += darkSide * kInside;
    bright.x -= darkSide * kInside;

    for (POINT* point : {&dark, &bright})
        *point = {std::clamp(point->x, 0, width - 1), std::clamp(point->y, 0, height - 1)};
    constexpr float kShortSide = 0.6666667f;  // of the long one
    // Both short sides must leave the found long side towards the other half of the copy, so the
    // two ends turn opposite ways, and the sign depends on where the dark marker stands. Markers
    // 300 pixels apart give short sides of 200.
    const float turn = isDarkLeft == isUp ? kQuarterTurn : -kQuarterTurn;
    return toPicture({RotatePointAbout(bright, dark, -turn, kShortSide),
                      RotatePointAbout(dark, bright, turn, kShortSide), dark, bright});
}

}  // namespace qm
