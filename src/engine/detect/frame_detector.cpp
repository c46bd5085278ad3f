#include "engine/detect/frame_detector.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/detect/region_map.h"
#include "engine/detect/region_rotation.h"
#include "engine/detect/strip_frames.h"
#include "engine/detect/target_rectangle.h"
#include "engine/detect/tone_measures.h"

namespace qm {
namespace {

// Pixels per cm, which may differ across and down.
struct Scale {
    double x = 1;
    double y = 1;
};

struct SizeCm {
    double width = 0;
    double height = 0;
    double Area() const { return width * height; }
};

// Of the side from the first corner to the second and of the one that follows.
SizeCm MeasureQuad(const PointList& quad, const Scale& scale) {
    return {DistanceTo(quad[0], quad[1]) / scale.x, DistanceTo(quad[1], quad[2]) / scale.y};
}

int32_t ToPixels(double cm, double pixelsPerCm) { return static_cast<int32_t>(cm * pixelsPerCm); }

// How a search tells originals from what they lie on.
struct SearchSettings {
    MapSettings map;
    // Tones that say nothing inside an original that was found.
    IgnoredTones ignored = IgnoredTones::kNone;
};

SearchSettings GetSettings(FrameSearch search) {
    constexpr IgnoredTones kBright = IgnoredTones::kBright;
    switch (search) {
        case FrameSearch::kLargeReflective:
            return {{MapKind::kLargeReflective}};
        case FrameSearch::kReflectiveTarget:
            return {{MapKind::kReflective, IgnoredTones::kNone, 50}};
        case FrameSearch::kTransparent:
        case FrameSearch::kTransparentRectangle:
        case FrameSearch::kTransparentTarget:
            return {{MapKind::kTransparent, kBright}, kBright};
        case FrameSearch::kInverted:
            return {{MapKind::kTransparent, IgnoredTones::kDark}, IgnoredTones::kDark};
        case FrameSearch::kAnyTone:
            return {{MapKind::kTransparent, IgnoredTones::kBoth}, IgnoredTones::kBoth};
        default:
            return {};
    }
}

bool IsTargetSearch(FrameSearch search) {
    return search == FrameSearch::kReflectiveTarget || search == FrameSearch::kTransparentTarget;
}

bool IsEdgeSearch(FrameSearch search) {
    return search == FrameSearch::kReflectiveTargetEdges ||
           search == FrameSearch::kTransparentTargetEdges;
}

bool IsRectangleSearch(FrameSearch search) {
    return search == FrameSearch::kReflectiveRectangle ||
           search == FrameSearch::kTransparentRectangle || IsEdgeSearch(search);
}

// A target that fills the whole picture shows its grey surround along the edge.
bool HasMidGreyBorder(const Rows<const uint8_t>& picture) {
    constexpr int32_t kBorder = 5;
    std::array<ToneHistogram, 3> histograms{};
    int64_t samples = 0;
    for (int32_t y = 1; y < picture.count - 1; ++y) {
        const bool isBorderRow = y < kBorder || y >= picture.count - kBorder;
        for (int32_t x = 1; x < picture.width - 1; ++x) {
            if (!isBorderRow && x >= kBorder && x < picture.width - kBorder)
                x = picture.width - kBorder;  // the inner columns don't count
            ++samples;
            for (int plane = 0; plane < 3; ++plane) {
                int sum = 0;
                for (int dy = -1; dy <= 1; ++dy)
                    for (int dx = -1; dx <= 1; ++dx) sum += picture.At(x + dx, y + dy, plane);
                ++histograms[plane][(sum + 4) / 9];
            }
        }
    }
    if (samples == 0) return false;
    const auto isMidGrey = [](double tone) { return tone >= 100 && tone <= 200; };
    const auto hasGreyMean = [&](const ToneHistogram& histogram) {
        double sum = 0;
        for (size_t i = 0; i < 256; ++i) sum += double(i) * double(histogram[i]);
        return isMidGrey(sum / double(samples));
    };
    const auto hasGreyPeak = [&](const ToneHistogram& histogram) {
        const auto peak = std::max_element(histogram.begin(), histogram.end());
        return isMidGrey(double(peak - histogram.begin()));
    };
    return std::all_of(histograms.begin(), histograms.end(), hasGreyMean) ||
           std::all_of(histograms.begin(), histograms.end(), hasGreyPeak);
}

// The background is as dark (or, inverted, as bright) as the mask of a holder, so that neither
// black nor white belongs to a picture.
bool TestBorderLevel(const Rows<const uint8_t>& picture, FrameSearch search) {
    if (search != FrameSearch::kTransparent && search != FrameSearch::kInverted) return false;
    constexpr int32_t kBorder = 5;
    ToneHistogram histogram{};
    const auto count = [&](int32_t x, int32_t y) { ++histogram[Luma(picture, x, y)]; };
    const int32_t rows = std::min(kBorder, picture.count);
    for (int32_t y = 0; y < rows; ++y) {
        for (int32_t i = 0; i < std::min(kBorder, picture.width); ++i) {
            count(i, y);
            count(picture.width - 1 - i, y);
        }
        for (int32_t x = 6; x < picture.width - 6; ++x) {
            count(x, y);
            count(x, picture.count - 1 - y);
        }
    }
    const int level = FindStrongestTone(histogram);
    return search == FrameSearch::kTransparent ? level < 25 : level > 230;
}

// What an original of a certain size must be.
struct OriginalKind {
    enum Form { kMounts, kStrip, kVerticalStrip, kOther };
    Form form = kOther;
    SizeCm frame;  // of a window or a picture on film
    SizeCm mount;
    long columns = 1;  // of mounts that lie side by side
    long rows = 1;
};

// Slides in mounts of 5 x 5 cm, also several that touch.
bool FitSlideGrid(const SizeCm& size) {
    const int width = static_cast<int>(size.width + 0.5);
    const int height = static_cast<int>(size.height + 0.5);
    return width > 4 && height > 4 && width % 5 == 0 && height % 5 == 0;
}

bool IsMediumFormatFrame(const SizeCm& size) {
    return size.width > 7.6 && size.width < 9.6 && size.height > 6.0 && size.height < 7.5;
}

bool Is35mmStrip(double length, double breadth) {
    return breadth > 1.5 && breadth < 3.6 && length > 3.6 && length > 2 * breadth;
}

bool IsMediumFormatStrip(double length, double breadth) {
    return breadth > 5.8 && breadth < 6.2 && 2 * breadth < length;
}

OriginalKind ClassifyOriginal(const SizeCm& size) {
    if (FitSlideGrid(size))
        return {OriginalKind::kMounts,
                {3.5, 2.3},
                {5, 5},
                std::lround(size.width / 5),
                std::lround(size.height / 5)};
    if (IsMediumFormatFrame(size)) return {OriginalKind::kMounts, {6.8, 5.05}, size};
    if (Is35mmStrip(size.width, size.height)) return {OriginalKind::kStrip, {3.6, 2.4}};
    if (Is35mmStrip(size.height, size.width)) return {OriginalKind::kVerticalStrip, {2.4, 3.6}};
    if (IsMediumFormatStrip(size.width, size.height)) return {OriginalKind::kStrip, {4.2, 5.8}};
    if (IsMediumFormatStrip(size.height, size.width))
        return {OriginalKind::kVerticalStrip, {5.8, 4.2}};
    return {};
}

bool IsStrip(const SizeCm& size) {
    const OriginalKind::Form form = ClassifyOriginal(size).form;
    return form == OriginalKind::kStrip || form == OriginalKind::kVerticalStrip;
}

// An original that was found on a scan, and the way between it and its upright pieces.
class UprightOriginal {
 public:
    UprightOriginal(const Rows<const uint8_t>& picture, const PointList& original,
                    OrientedRectangle rectangle)
        : m_picture(picture),
          m_corners(std::move(rectangle.upright)),
          m_angle(rectangle.angle),
          m_centre(GetPolygonCentroid(original)) {}

    // Axis-parallel, from the left top corner on.
    const PointList& Corners() const { return m_corners; }
    RowBlock CutOut(const RECT& area) const {
        return RotateRegionBilinear(m_picture, area, m_centre, m_angle);
    }
    // From a piece that was cut out at `corner` back to the scan.
    PointList ToPicture(PointList quad, const POINT& corner) const {
        for (POINT& point : quad) point = {point.x + corner.x, point.y + corner.y};
        return RotatePolygon(quad, -m_angle, m_centre);
    }

 private:
    const Rows<const uint8_t>& m_picture;
    PointList m_corners;
    float m_angle;
    POINT m_centre;
};

QuadList FindMountWindows(const UprightOriginal& original, const PointList& candidate,
                          const OriginalKind& kind, const Scale& scale, IgnoredTones ignored) {
    constexpr double kMargin = 0.3;  // cm of each mount that aren't searched
    const POINT corner = original.Corners()[0];
    const double mountWidth = kind.mount.width * scale.x;
    const double mountHeight = kind.mount.height * scale.y;
    const int32_t marginX = ToPixels(kMargin, scale.x);
    const int32_t marginY = ToPixels(kMargin, scale.y);
    const SIZE window{ToPixels(kind.frame.width, scale.x), ToPixels(kind.frame.height, scale.y)};

    QuadList windows;
    for (long column = 0; column < kind.columns; ++column)
        for (long row = 0; row < kind.rows; ++row) {
            const RECT area{
                corner.x + static_cast<int32_t>(mountWidth * double(column)) + marginX,
                corner.y + static_cast<int32_t>(mountHeight * double(row)) + marginY,
                corner.x + static_cast<int32_t>(mountWidth * double(column + 1)) - marginX,
                corner.y + static_cast<int32_t>(mountHeight * double(row + 1)) - marginY};
            if (IsRectEmpty(area)) continue;
            if (ignored != IgnoredTones::kBright && ignored != IgnoredTones::kDark) continue;
            RowBlock mount = original.CutOut(area);
            PointList quad = FindWindowInMount(
                mount.As<uint8_t>(), window,
                ignored == IgnoredTones::kBright ? MountTone::kDark : MountTone::kBright);
            if (!quad.empty())
                windows.push_back(original.ToPicture(std::move(quad), {area.left, area.top}));
        }
    // With more than one window missing they aren't mounts: the candidate, which is larger, then
    // wins over the windows inside it.
    const auto mounts = static_cast<size_t>(kind.columns * kind.rows);
    if (windows.size() + 1 < mounts || windows.size() > mounts || windows.empty())
        windows.push_back(candidate);
    return windows;
}

QuadList FindStripFrames(const UprightOriginal& original, const OriginalKind& kind,
                         const Scale& scale, bool isNegative) {
    // The strip becomes as broad as its pictures, about its middle.
    const bool isVertical = kind.form == OriginalKind::kVerticalStrip;
    RECT area = GetPolygonBounds(original.Corners());
    if (isVertical) {
        const int32_t middle = (area.left + area.right) / 2;
        const int32_t half = ToPixels(kind.frame.width / 2, scale.x);
        area.left = std::max(middle - half, 0);
        area.right = middle + half;
    } else {
        const int32_t middle = (area.top + area.bottom) / 2;
        const int32_t half = ToPixels(kind.frame.height / 2, scale.y);
        area.top = std::max(middle - half, 0);
        area.bottom = middle + half;
    }
    if (IsRectEmpty(area)) return {};
    const RowBlock strip = original.CutOut(area);
    const SIZE frame{ToPixels(kind.frame.width, scale.x), ToPixels(kind.frame.height, scale.y)};
    QuadList frames = FindFramesInStrip(strip.As<uint8_t>(), frame, isVertical, isNegative);
    for (PointList& quad : frames)
        quad = original.ToPicture(std::move(quad), {area.left, area.top});
    return frames;
}

// Prints that lie so close together that they look like one.
QuadList FindSeparatePrints(const UprightOriginal& original, const SizeCm& size, const Scale& scale,
                            IgnoredTones ignored) {
    PointList inner = original.Corners();
    InflateQuad(inner, -ToPixels(0.1, scale.x));
    const RECT area = GetPolygonBounds(inner);
    if (IsRectEmpty(area)) return {};
    const RowBlock region = original.CutOut(area);
    QuadList prints;
    double sum = 0;
    for (PointList& quad :
         FindCandidateOutlines(region.As<uint8_t>(), {MapKind::kInsideRegion, ignored})) {
        if (quad.size() != 4) continue;
        const double found =
            DistanceTo(quad[0], quad[1]) * DistanceTo(quad[1], quad[2]) / (scale.x * scale.y);
        if (found <= 3.0) continue;
        sum += found;
        prints.push_back(original.ToPicture(std::move(quad), {area.left, area.top}));
    }
    if (sum <= 0.8 * size.Area()) prints.clear();
    return prints;
}

// `FindOrientedRectangle` takes the angle from the side that lies, where a pixel means much if it
// is short. Frames along a standing strip need that of the long side.
void StraightenByLongSide(OrientedRectangle& rectangle, const PointList& original) {
    const PointList& upright = rectangle.upright;
    const double dx = double(upright[2].x) - upright[1].x;
    const double dy = double(upright[2].y) - upright[1].y;
    if (dy <= DistanceTo(upright[0], upright[1])) return;
    const auto rest = static_cast<float>(std::atan(dx / dy));
    rectangle.upright = RotatePolygon(upright, rest, GetPolygonCentroid(original));
    rectangle.angle += rest;
}

// Looks for pictures inside an original. Empty when it is best taken as it is.
QuadList RefineCandidateToQuads(const PointList& candidate, const Rows<const uint8_t>& picture,
                                const Scale& scale, IgnoredTones ignored) {
    auto rectangle = FindOrientedRectangle(candidate);
    if (!rectangle) return {};
    StraightenByLongSide(*rectangle, candidate);
    const SizeCm size = MeasureQuad(rectangle->upright, scale);
    const OriginalKind kind = ClassifyOriginal(size);
    const UprightOriginal original(picture, candidate, std::move(*rectangle));
    if (kind.form == OriginalKind::kMounts)
        return FindMountWindows(original, candidate, kind, scale, ignored);
    if (kind.form != OriginalKind::kOther)
        return FindStripFrames(original, kind, scale, ignored == IgnoredTones::kDark);
    if (size.width <= 1.5 || size.height <= 1.5) return {};
    // A holder's window may be wider than the film, and show light on both sides of it.
    QuadList parts;
    for (PointList& part : FindSeparatePrints(original, size, scale, ignored)) {
        QuadList frames;
        if (IsStrip(MeasureQuad(part, scale)))
            frames = RefineCandidateToQuads(part, picture, scale, ignored);
        if (frames.empty()) frames.push_back(std::move(part));
        std::ranges::move(frames, std::back_inserter(parts));
    }
    return parts;
}

QuadList FindOriginals(const Rows<const uint8_t>& picture, const Scale& scale, FrameSearch search) {
    SearchSettings settings = GetSettings(search);
    if (TestBorderLevel(picture, search)) settings.map.ignored = IgnoredTones::kBoth;
    QuadList originals;
    for (PointList& candidate : FindCandidateOutlines(picture, settings.map)) {
        if (settings.map.kind == MapKind::kTransparent) {
            QuadList parts = RefineCandidateToQuads(candidate, picture, scale, settings.ignored);
            if (!parts.empty()) {
                std::move(parts.begin(), parts.end(), std::back_inserter(originals));
                continue;
            }
        } else if (settings.map.kind == MapKind::kReflective) {
            InflateQuad(candidate, -ToPixels(0.1, scale.x));
        }
        originals.push_back(std::move(candidate));
    }
    return originals;
}

// What remains is large enough and no part of something larger.
QuadList FilterQuads(const QuadList& found, const Scale& scale, FrameSearch search) {
    QuadList result;
    for (const PointList& quad : found) {
        if (quad.size() != 4) continue;
        const SizeCm size = MeasureQuad(quad, scale);
        if (search == FrameSearch::kLargeReflective && (size.width < 12 || size.height < 12))
            continue;
        if (size.Area() < 3.6 || size.width < 1.5 || size.height < 1.5) continue;
        const bool isPart = std::any_of(found.begin(), found.end(), [&](const PointList& other) {
            return other.size() == 4 && &other != &quad &&
                   MeasureQuad(other, scale).Area() > size.Area() &&
                   IsPolygonInsidePolygon(quad, other);
        });
        if (!isPart) result.push_back(quad);
    }
    return result;
}

}  // namespace

QuadList DetectFramesAndTargets(const Rows<const uint8_t>& picture, double widthCm, double heightCm,
                                FrameSearch search, const QuadList& given,
                                const WorkingSpace& space) {
    const int32_t width = picture.width;
    const int32_t height = picture.count;
    const QuadList whole{MakeQuadFromRect({0, 0, width - 1, height - 1})};
    const auto isSize = [](double cm) { return std::isfinite(cm) && cm > 0; };
    if (width < 1 || height < 1 || !isSize(widthCm) || !isSize(heightCm)) return whole;
    const Scale scale{width / widthCm, height / heightCm};

    QuadList found;
    if (IsTargetSearch(search) && HasMidGreyBorder(picture)) {
        found = {MakeQuadFromRect({0, 0, width, height})};
    } else {
        found = IsEdgeSearch(search) ? given : FindOriginals(picture, scale, search);
        if (IsTargetSearch(search) || IsRectangleSearch(search)) {
            const PointList* largest = nullptr;
            for (const PointList& quad : found)
                if (quad.size() == 4 && MeasureQuad(quad, scale).Area() >
                                            (largest ? MeasureQuad(*largest, scale).Area() : 0))
                    largest = &quad;
            if (largest) {
                PointList chosen = *largest;
                if (IsRectangleSearch(search)) {
                    PointList edges = FindRectanglesInImage(
                        picture, chosen, scale.x, scale.y,
                        search == FrameSearch::kReflectiveTargetEdges ? TargetSurround::kNarrow
                                                                      : TargetSurround::kMeasured,
                        space);
                    if (!edges.empty()) chosen = std::move(edges);
                }
                found = {std::move(chosen)};
            }
        }
    }
    QuadList result = FilterQuads(found, scale, search);
    return result.empty() ? whole : result;
}

}  // namespace qm
