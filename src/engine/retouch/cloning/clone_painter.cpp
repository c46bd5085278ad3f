#include "engine/retouch/cloning/clone_painter.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>
#include <type_traits>

#include "engine/base/geometry/rects.h"

namespace qm {
namespace {

constexpr int kFullShift = 14;
constexpr int32_t kFull = 1 << kFullShift;

RECT Intersect(RECT rect, const RECT& bounds) {
    ClipRect(rect, bounds);
    return rect;
}

RECT Moved(const RECT& rect, POINT way) {
    return {rect.left + way.x, rect.top + way.y, rect.right + way.x, rect.bottom + way.y};
}

RECT PatchAt(POINT corner, int32_t width, int32_t height) {
    return {corner.x, corner.y, corner.x + width, corner.y + height};
}

int64_t AreaOf(const RECT& rect) { return int64_t{GetRectWidth(rect)} * GetRectHeight(rect); }

// Damaged records hold any numbers, and none. Every fourth unit lies on half a pixel at 300 pixels
// an inch: such places go up wherever the frame lies, also when the last bits of a sum miss the
// half, so that previews and files have them on the same pixel.
int32_t RoundInside(double value, double smallest, double largest) {
    constexpr double kHalf = 0.5 + 1e-6;
    if (!(value > smallest)) value = smallest;
    return static_cast<int32_t>(std::floor(std::min(value, largest) + kHalf));
}

// Far outside every picture, and still far from the end of the numbers.
int32_t ToPlace(double value) {
    constexpr double kFarthest = 1 << 28;
    return RoundInside(value, -kFarthest, kFarthest);
}

int32_t ToLength(double value, int32_t largest) { return RoundInside(value, 1, largest); }

// In 1/16384, for each value of a mask.
const std::array<int32_t, 256>& Opacities() {
    static const auto kOpacities = [] {
        std::array<int32_t, 256> opacities;
        for (int32_t i = 0; i < 256; ++i) opacities[i] = (i * kFull + 127) / 255;
        return opacities;
    }();
    return kOpacities;
}

// Row by row from the top left, because a patch may lie over its new place.
template <class Sample>
void Blend(const ClonePiece<Sample>& from, const ClonePiece<Sample>& to, const RECT& part,
           POINT way, const CloneStamp& stamp, const BrushMask& mask) {
    using Wide = std::conditional_t<sizeof(Sample) == 1, int32_t, int64_t>;
    constexpr Wide kTop = std::numeric_limits<Sample>::max();
    const std::array<int32_t, 256>& opacities = Opacities();
    const int shift = mask.Shift();
    const int32_t firstColumn = part.left - stamp.target.x;
    for (int32_t y = part.top; y < part.bottom; ++y) {
        const uint8_t* const strengths = mask.Row(y - stamp.target.y);
        for (int32_t plane = 0; plane < to.rows.planes; ++plane) {
            const Wide offset = Wide{stamp.offsets[plane]} * (kTop / 255);
            const Sample* const source =
                &from.rows.At(part.left + way.x - from.corner.x, y + way.y - from.corner.y, plane);
            Sample* const target = &to.rows.At(part.left - to.corner.x, y - to.corner.y, plane);
            for (int32_t x = 0; x < part.right - part.left; ++x) {
                const Wide opacity = opacities[strengths[(firstColumn + x) >> shift]];
                const Wide mixed =
                    (opacity * (source[x] + offset) + (kFull - opacity) * target[x]) >> kFullShift;
                target[x] = static_cast<Sample>(std::clamp<Wide>(mixed, 0, kTop));
            }
        }
    }
}

// The piece that has the whole patch, else the one that has most of it.
template <class Sample>
const ClonePiece<Sample>& FindSource(std::span<const ClonePiece<Sample>> pieces,
                                     const RECT& patch) {
    const ClonePiece<Sample>* best = &pieces.front();
    int64_t most = -1;
    for (const ClonePiece<Sample>& piece : pieces) {
        const RECT common = Intersect(patch, piece.Place());
        const int64_t area = IsRectEmpty(common) ? 0 : AreaOf(common);
        if (area <= most) continue;
        most = area;
        best = &piece;
    }
    return *best;
}

// The part of a stamp's target that lies in the frame, as its source does.
RECT ClipClonePatch(const RECT& frame, const CloneStamp& stamp, int32_t width, int32_t height) {
    const POINT way{stamp.source.x - stamp.target.x, stamp.source.y - stamp.target.y};
    const RECT target = Intersect(PatchAt(stamp.target, width, height), frame);
    return Intersect(target, Moved(frame, {-way.x, -way.y}));
}

CloneStamp ToPixels(const ClonePlace& place, const CloneStamp& stamp) {
    return {place.ToPixel(stamp.target), place.ToPixel(stamp.source), stamp.offsets};
}

}  // namespace

// --- Places -----------------------------------------------------------------------------------

POINT ClonePlace::ToPixel(POINT units) const {
    return {ToPlace(corner.x + units.x * scaleX), ToPlace(corner.y + units.y * scaleY)};
}

POINT ClonePlace::ToUnits(POINT pixel) const {
    return {ToPlace((pixel.x - corner.x) / scaleX), ToPlace((pixel.y - corner.y) / scaleY)};
}

CloneBrush ClonePlace::ToPixels(const CloneBrush& brush) const {
    constexpr int32_t kLargest = 1 << 17;
    CloneBrush pixels = brush;
    pixels.width = brush.width < 1 ? 0 : ToLength(brush.width * scaleX, kLargest);
    pixels.height = brush.height < 1 ? 0 : ToLength(brush.height * scaleY, kLargest);
    return pixels;
}

CloneBrush ClonePlace::ToUnits(const CloneBrush& brush) const {
    CloneBrush units = brush;
    units.width = ToLength(brush.width / scaleX, kLargestCloneBrush);
    units.height = ToLength(brush.height / scaleY, kLargestCloneBrush);
    return units;
}

ClonePlace PlaceCloning(const DoubleRect& frame, const DoubleRect& shown, SIZE size) {
    const double perInchX = shown.width > 0 ? size.cx / shown.width : 1;
    const double perInchY = shown.height > 0 ? size.cy / shown.height : 1;
    // In its file the frame begins with a whole pixel.
    const POINT corner{ToPlace((frame.x - shown.x) * perInchX),
                       ToPlace((frame.y - shown.y) * perInchY)};
    return {{double(corner.x), double(corner.y)},
            perInchX / kCloneUnitsPerInch,
            perInchY / kCloneUnitsPerInch,
            {corner.x, corner.y, ToPlace(corner.x + frame.width * perInchX),
             ToPlace(corner.y + frame.height * perInchY)}};
}

// --- Painting ---------------------------------------------------------------------------------

template <class Sample>
bool BlendClonePatch(std::span<const ClonePiece<Sample>> pieces, const RECT& frame,
                     const CloneStamp& stamp, const BrushMask& mask) {
    const POINT way{stamp.source.x - stamp.target.x, stamp.source.y - stamp.target.y};
    const RECT target = ClipClonePatch(frame, stamp, mask.Width(), mask.Height());
    if (IsRectEmpty(target)) return false;
    bool isPainted = false;
    for (const ClonePiece<Sample>& piece : pieces) {
        RECT part = Intersect(target, piece.Place());
        if (IsRectEmpty(part)) continue;
        const RECT wanted = Moved(part, way);
        const ClonePiece<Sample>& source = FindSource(pieces, wanted);
        part = Intersect(part, Moved(source.Place(), {-way.x, -way.y}));
        if (IsRectEmpty(part)) continue;
        Blend(source, piece, part, way, stamp, mask);
        isPainted = true;
    }
    return isPainted;
}

template <class Sample>
bool PaintStrokes(std::span<const ClonePiece<Sample>> pieces, const ClonePlace& place,
                  std::span<const CloneStroke> strokes, const CloneProgress& progress) {
    constexpr int64_t kPixelsTogether = 20'000'000;  // between two questions
    BrushMask mask;
    std::optional<CloneBrush> maskBrush;
    int64_t pixels = 0;
    for (size_t i = 0; i < strokes.size(); ++i) {
        const CloneStroke& stroke = strokes[i];
        const CloneBrush brush = place.ToPixels(stroke.brush);
        if (brush.width < 1 || brush.height < 1) continue;
        if (brush != maskBrush) {
            mask = BrushMask(brush);
            maskBrush = brush;
        }
        for (size_t k = 0; k < stroke.stamps.size(); ++k) {
            BlendClonePatch<Sample>(pieces, place.frame, ToPixels(place, stroke.stamps[k]), mask);
            pixels += int64_t{brush.width} * brush.height;
            if (!progress || pixels < kPixelsTogether) continue;
            pixels = 0;
            const double done = double(k) / double(stroke.stamps.size());
            if (progress((double(i) + done) / double(strokes.size()))) return false;
        }
    }
    return !progress || !progress(1);
}

std::vector<RECT> FindOutsideSources(const ClonePlace& place, std::span<const CloneStroke> strokes,
                                     const RECT& view) {
    constexpr size_t kMostAreas = 4;
    constexpr int64_t kMostPixels = 40'000'000;
    std::vector<RECT> areas;
    const auto isThere = [&](const RECT& rect) {
        return IsRectInside(rect, view) || std::ranges::any_of(areas, [&](const RECT& area) {
                   return IsRectInside(rect, area);
               });
    };
    const auto isShown = [&](const RECT& rect) {
        return !IsRectEmpty(Intersect(rect, view)) ||
               std::ranges::any_of(
                   areas, [&](const RECT& area) { return !IsRectEmpty(Intersect(rect, area)); });
    };
    const auto add = [&](const RECT& rect) {
        // To the area that grows least by it, unless a new one has fewer pixels.
        RECT* best = nullptr;
        int64_t least = AreaOf(rect) + AreaOf(view) / 4;
        for (RECT& area : areas) {
            const int64_t growth = AreaOf(JoinRects(area, rect)) - AreaOf(area);
            if (growth >= least && (best || areas.size() < kMostAreas)) continue;
            least = growth;
            best = &area;
        }
        int64_t pixels = best ? least : AreaOf(rect);
        for (const RECT& area : areas) pixels += AreaOf(area);
        if (pixels > kMostPixels) return;
        if (best) {
            *best = JoinRects(*best, rect);
        } else {
            areas.push_back(rect);
        }
    };
    // From the last stamp back, so that sources of sources are found too.
    for (size_t i = strokes.size(); i-- > 0;) {
        const CloneBrush brush = place.ToPixels(strokes[i].brush);
        for (size_t k = strokes[i].stamps.size(); k-- > 0;) {
            const CloneStamp stamp = ToPixels(place, strokes[i].stamps[k]);
            const RECT target = ClipClonePatch(place.frame, stamp, brush.width, brush.height);
            if (IsRectEmpty(target) || !isShown(target)) continue;
            const RECT source =
                Moved(target, {stamp.source.x - stamp.target.x, stamp.source.y - stamp.target.y});
            if (!isThere(source)) add(source);
        }
    }
    return areas;
}

// --- What a new stamp fits itself to ----------------------------------------------------------

std::array<int16_t, 3> ComputeAutoColorOffsets(const ClonePiece<uint8_t>& picture,
                                               const RECT& frame, const CloneStamp& stamp,
                                               SIZE size) {
    const RECT bounds = Intersect(frame, picture.Place());
    const RECT target = ClipClonePatch(bounds, stamp, size.cx, size.cy);
    std::array<int16_t, 3> offsets{};
    if (IsRectEmpty(target)) return offsets;
    const POINT way{stamp.source.x - stamp.target.x, stamp.source.y - stamp.target.y};
    for (int32_t plane = 0; plane < picture.rows.planes; ++plane) {
        int64_t sum = 0;
        for (int32_t y = target.top; y < target.bottom; ++y) {
            for (int32_t x = target.left; x < target.right; ++x) {
                const int32_t column = x - picture.corner.x;
                const int32_t row = y - picture.corner.y;
                sum += picture.rows.At(column, row, plane) -
                       picture.rows.At(column + way.x, row + way.y, plane);
            }
        }
        offsets[plane] = static_cast<int16_t>(sum / AreaOf(target));
    }
    if (picture.rows.planes == 1) offsets[1] = offsets[2] = offsets[0];
    return offsets;
}

POINT FindBestSourcePatch(const ClonePiece<uint8_t>& picture, const RECT& frame,
                          const CloneStamp& stamp, SIZE size) {
    constexpr int32_t kLargestPatch = 254;
    constexpr int32_t kStep = 3;  // between candidates, and between the pixels that are compared
    constexpr int32_t kBorder = 20;
    if (size.cx > kLargestPatch || size.cy > kLargestPatch) return stamp.source;
    const RECT bounds = Intersect(frame, picture.Place());
    if (!IsRectInside(PatchAt(stamp.target, size.cx, size.cy), bounds)) return stamp.source;

    const auto difference = [&](POINT candidate, int32_t x, int32_t y) {
        const auto at = [&](POINT corner, int32_t plane) {
            return int32_t{picture.rows.At(corner.x + x - picture.corner.x,
                                           corner.y + y - picture.corner.y, plane)};
        };
        const int32_t first = at(candidate, 0) - at(stamp.target, 0);
        int32_t sum = first * first;
        for (int32_t plane = 1; plane < picture.rows.planes; ++plane) {
            sum += std::abs(at(candidate, plane) - at(stamp.target, plane));
        }
        return sum;
    };
    const int32_t borderX = std::min(kBorder, size.cx);
    const int32_t borderY = std::min(kBorder, size.cy);
    const RECT bands[] = {{0, 0, size.cx, borderY},
                          {0, size.cy - borderY, size.cx, size.cy},
                          {0, 0, borderX, size.cy},
                          {size.cx - borderX, 0, size.cx, size.cy}};
    const auto rate = [&](POINT candidate) {
        int64_t sum = 0;
        for (const RECT& band : bands) {
            for (int32_t y = band.top; y < band.bottom; y += kStep) {
                for (int32_t x = band.left; x < band.right; x += kStep) {
                    sum += difference(candidate, x, y);
                }
            }
        }
        return sum;
    };

    POINT best = stamp.source;
    int64_t lowest = std::numeric_limits<int64_t>::max();
    const int32_t right = std::min(stamp.source.x + size.cx, bounds.right - size.cx);
    const int32_t bottom = std::min(stamp.source.y + size.cy, bounds.bottom - size.cy);
    for (int32_t y = std::max(stamp.source.y - size.cy, bounds.top); y < bottom; y += kStep) {
        for (int32_t x = std::max(stamp.source.x - size.cx, bounds.left); x < right; x += kStep) {
            const bool isAtTarget = std::abs(x - stamp.target.x) <= size.cx / 2 &&
                                    std::abs(y - stamp.target.y) <= size.cy / 2;
            if (isAtTarget) continue;
            const int64_t rating = rate({x, y});
            if (rating >= lowest) continue;
            lowest = rating;
            best = {x, y};
        }
    }
    return best;
}

template bool BlendClonePatch(std::span<const ClonePiece<uint8_t>>, const RECT&, const CloneStamp&,
                              const BrushMask&);
template bool BlendClonePatch(std::span<const ClonePiece<uint16_t>>, const RECT&, const CloneStamp&,
                              const BrushMask&);
template bool PaintStrokes(std::span<const ClonePiece<uint8_t>>, const ClonePlace&,
                           std::span<const CloneStroke>, const CloneProgress&);
template bool PaintStrokes(std::span<const ClonePiece<uint16_t>>, const ClonePlace&,
                           std::span<const CloneStroke>, const CloneProgress&);

}  // namespace qm
