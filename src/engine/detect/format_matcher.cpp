/*
 * Pairs parallel line pieces, assembles frames from the pairs and thins these out by the fit of
 * their corners, the tones inside them, their place in the picture and their overlap. A line is
 * the angle of its normal and its distance from the origin, x * cos + y * sin = distance, so edges
 * are moved by changing the distance, and corners are worked out anew as crossings. The order of
 * the steps matters: the choice of the best frames looks lines up by their exact values, which the
 * later steps change.
 */
#include "engine/detect/format_matcher.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <map>
#include <numbers>
#include <optional>
#include <utility>

#include "engine/detect/frame_assembly.h"

namespace qm {
namespace {

constexpr double kPi = std::numbers::pi;

// Calls `visit` for the pixels of a line between two points, the second one left out, from the
// smaller coordinate on. `trim` pixels stay away at each end.
template <class Visitor>
void WalkLine(const Rows<const uint8_t>& grey, const LineSegment& line,
              const std::optional<POINT>& from, const std::optional<POINT>& to, int32_t trim,
              Visitor visit) {
    // Parallel lines have no crossing, so an end can be missing; nothing is visited then.
    if (!from || !to) return;
    const auto [left, right] = std::minmax(from->x, to->x);
    const auto [top, bottom] = std::minmax(from->y, to->y);
    const double cosine = std::cos(line.angle);
    const double sine = std::sin(line.angle);
    // Steps along the longer extent, so that the line has no holes, and solves the line's equation
    // for the other coordinate. With angle 0 and distance 50, from (50, 10) to (50, 90), it visits
    // column 50 in rows 10 to 89, or 14 to 85 with a trim of 4.
    const bool stepsDown = right - left < bottom - top && cosine != 0;
    // Reached with a sine of 0 when both ends of an upright line fall together; the division below
    // would fail.
    if (!stepsDown && sine == 0) return;
    const int32_t size = stepsDown ? grey.count : grey.width;
    const int32_t first = std::max((stepsDown ? top : left) + trim, 0);
    const int32_t last = std::min((stepsDown ? bottom : right) - trim, size);
    for (int32_t i = first; i < last; ++i) {
        const double other =
            stepsDown ? (line.distance - i * sine) / cosine : (line.distance - i * cosine) / sine;
        // Written as a negation so that NaN is skipped too. Values between -1 and 0 are let
        // through, since the cast cuts them to 0.
        if (!(other > -1 && other < (stepsDown ? grey.width : grey.count))) continue;
        const auto k = static_cast<int32_t>(other);
        visit(stepsDown ? grey.At(k, i) : grey.At(i, k));
    }
}

// Each piece keeps only the frame that fits its corners best.
void KeepBestFramePerSegment(std::vector<FrameCandidate>& frames,
                             std::span<const LineSegment> segments) {
    using Line = std::pair<double, double>;  // angle and distance
    // For each line, the index of the frame with the smallest gaps. Keys match by exact value, so
    // this must run before `MakeFrameLinesParallel` turns the lines.
    std::map<Line, size_t> best;
    for (size_t i = 0; i < frames.size(); ++i) {
        const FrameCandidate& frame = frames[i];
        for (const LineSegment* edge : {&frame.left, &frame.right, &frame.bottom, &frame.top}) {
            const auto [place, isNew] = best.try_emplace({edge->angle, edge->distance}, i);
            // At equal gaps the earlier frame stays.
            if (!isNew && frame.GapSum() < frames[place->second].GapSum()) place->second = i;
        }
    }
    std::vector<bool> isKept(frames.size());
    // Being the best on one active line is enough. Of two frames that share a left edge, with gaps
    // of 3 and 7, the second survives if it is the best on another of its edges.
    for (const LineSegment& segment : segments) {
        const auto found = best.find({segment.angle, segment.distance});
        if (segment.isActive && found != best.end()) isKept[found->second] = true;
    }
    // `i` ties each frame to its flag, which relies on the predicate being called once for each
    // frame from front to back.
    size_t i = 0;
    std::erase_if(frames, [&](const FrameCandidate&) { return !isKept[i++]; });
}

// Gives opposite edges their mean angle: 0.02 and 0 both become 0.01. The two pairs are treated
// apart, so the corners needn't become right angles. Moving edges inwards and measuring between
// them later counts on parallel lines.
void MakeFrameLinesParallel(FrameCandidate& frame) {
    const auto align = [](LineSegment& a, LineSegment& b) {
        const double mean = (a.angle + b.angle) / 2;
        TurnSegment(a, mean);
        TurnSegment(b, mean);
    };
    align(frame.left, frame.right);
    align(frame.bottom, frame.top);
}

// Moves two opposite edges towards each other.
void MoveInwards(LineSegment& a, LineSegment& b, double inset) {
    // The edge with the smaller distance moves up, whichever is passed first: 100 and 500 with an
    // inset of 20 become 120 and 480.
    const double step = a.distance < b.distance ? inset : -inset;
    a.distance += step;
    b.distance -= step;
}

// A picture has hardly any white just inside its edges; the bare light between pictures has.
bool CheckInsetBorders(const Rows<const uint8_t>& grey, const FrameCandidate& frame) {
    constexpr int kWhite = 240;
    constexpr int kTooMany = 5;
    FrameCandidate inner = frame;
    // A twentieth of the frame's extent on each side: 20 pixels for edges 400 apart.
    MoveInwards(inner.left, inner.right, std::abs(frame.left.distance - frame.right.distance) / 20);
    MoveInwards(inner.top, inner.bottom, std::abs(frame.bottom.distance - frame.top.distance) / 20);
    int white = 0;
    const auto count = [&](const LineSegment& edge, const LineSegment& a, const LineSegment& b) {
        WalkLine(grey, edge, IntersectLines(edge, a), IntersectLines(edge, b), 0,
                 [&](uint8_t tone) { white += tone > kWhite; });
    };
    count(inner.bottom, inner.left, inner.right);
    count(inner.top, inner.left, inner.right);
    count(inner.left, inner.bottom, inner.top);
    count(inner.right, inner.bottom, inner.top);
    // The limit holds for all four lines together, whatever the size of the frame: four white
    // pixels pass, five don't.
    return white < kTooMany;
}

// A missing crossing counts as outside.
bool IsInside(const std::optional<POINT>& point, const Rows<const uint8_t>& picture) {
    return point && point->x >= 0 && point->y >= 0 && point->x < picture.width &&
           point->y < picture.count;
}

// All four corners must exist and lie on the picture, so a frame with an edge pair that doesn't
// meet is dropped here.
bool LiesInside(const FrameCandidate& frame, const Rows<const uint8_t>& picture) {
    return IsInside(IntersectLines(frame.left, frame.bottom), picture) &&
           IsInside(IntersectLines(frame.right, frame.top), picture) &&
           IsInside(IntersectLines(frame.right, frame.bottom), picture) &&
           IsInside(IntersectLines(frame.left, frame.top), picture);
}

// A square of 5 cm is the mount of a slide: its window takes its place. Whether the window lies or
// stands shows in the tones where only one of both would be.
void ConvertSlideMounts(const Rows<const uint8_t>& grey, std::vector<FrameCandidate>& frames,
                        double dpi, double tolerance) {
    const double millimetre = dpi / kMillimetresPerInch;
    const double mountSide = 50 * millimetre;
    const double longSide = 35 * millimetre;
    const double shortSide = 23 * millimetre;
    // Places the probes between the window's two possible borders. In a mount of 50 mm a side of
    // 35 mm starts 7.5 mm from the edge and one of 23 mm starts 13.5 mm from it; the probes run
    // 10.125 mm in. The upright ones thus pass through a lying window and miss a standing one, and
    // the level ones do the reverse.
    const double probeInset = 0.75 * (mountSide - shortSide) / 2;
    std::vector<FrameCandidate> windows;
    std::vector<FrameCandidate> others;
    for (const FrameCandidate& mount : frames) {
        const double width = ParallelLineDistance(mount.right, mount.left);
        const double height = ParallelLineDistance(mount.bottom, mount.top);
        // Both sides must come close to 50 mm; other frames pass through unchanged.
        if (std::abs(width - mountSide) >= tolerance || std::abs(height - mountSide) >= tolerance) {
            others.push_back(mount);
            continue;
        }
        FrameCandidate probe = mount;
        MoveInwards(probe.left, probe.right, probeInset);
        MoveInwards(probe.top, probe.bottom, probeInset);
        const auto sum = [&](const LineSegment& line, const LineSegment& a, const LineSegment& b) {
            constexpr int32_t kTrim = 4;
            double total = 0;
            // The probes reach from edge to edge of the mount, not of the window, so both pairs
            // have about the same length and their sums can be compared. The trim keeps them off
            // the mount's own border.
            WalkLine(grey, line, IntersectLines(line, a), IntersectLines(line, b), kTrim,
                     [&](uint8_t tone) { total += tone; });
            return total;
        };
        const double flat =
            sum(probe.bottom, mount.left, mount.right) + sum(probe.top, mount.left, mount.right);
        const double steep =
            sum(probe.left, mount.bottom, mount.top) + sum(probe.right, mount.bottom, mount.top);
        // The window lets more light through than the mount, so the brighter pair is the one that
        // crosses it. Equal sums count as standing.
        const bool isLying = steep > flat;
        FrameCandidate window = mount;
        // Starts from the measured size, so the window is centred and has its exact size even if
        // the mount is a little off: at 254 dpi a width of 505 pixels loses 77.5 on each side and
        // leaves 350.
        MoveInwards(window.left, window.right, (width - (isLying ? longSide : shortSide)) / 2);
        MoveInwards(window.top, window.bottom, (height - (isLying ? shortSide : longSide)) / 2);
        windows.push_back(window);
    }
    // The last window stands first.
    frames.assign(windows.rbegin(), windows.rend());
    frames.insert(frames.end(), others.begin(), others.end());
}

// Turns about the picture's origin and cuts the result to whole pixels: (100, 0) by a quarter turn
// becomes (0, 100).
POINT RotatePointByAngle(const POINT& point, double angle) {
    const double cosine = std::cos(angle);
    const double sine = std::sin(angle);
    return {static_cast<int32_t>(point.x * cosine - point.y * sine),
            static_cast<int32_t>(point.x * sine + point.y * cosine)};
}

// One side of a frame with its two corners. It points to the line inside the frame, so the frame
// must outlive it.
struct Edge {
    const LineSegment* line;
    std::optional<POINT> from;
    std::optional<POINT> to;
};

std::array<Edge, 4> GetEdges(const FrameCandidate& frame) {
    const auto leftBottom = IntersectLines(frame.left, frame.bottom);
    const auto leftTop = IntersectLines(frame.left, frame.top);
    const auto rightBottom = IntersectLines(frame.right, frame.bottom);
    const auto rightTop = IntersectLines(frame.right, frame.top);
    return {{{&frame.left, leftBottom, leftTop},
             {&frame.right, rightBottom, rightTop},
             {&frame.bottom, leftBottom, rightBottom},
             {&frame.top, leftTop, rightTop}}};
}

// The crossing of the endless lines must lie within the extent of both sides, ends included.
// Parallel lines and sides without both corners don't cross.
bool DoEdgesCross(const Edge& a, const Edge& b) {
    const auto crossing = IntersectLines(*a.line, *b.line);
    if (!crossing) return false;
    const auto spans = [&](const Edge& edge) {
        if (!edge.from || !edge.to) return false;
        const auto [left, right] = std::minmax(edge.from->x, edge.to->x);
        const auto [top, bottom] = std::minmax(edge.from->y, edge.to->y);
        return crossing->x >= left && crossing->x <= right && crossing->y >= top &&
               crossing->y <= bottom;
    };
    return spans(a) && spans(b);
}

// Frames may touch and reach a millimetre into each other.
bool DoFramesOverlap(const FrameCandidate& frame, const FrameCandidate& other, int32_t millimetre) {
    FrameCandidate inner = frame;
    MoveInwards(inner.left, inner.right, millimetre);
    MoveInwards(inner.top, inner.bottom, millimetre);
    // A level bottom edge has an angle of a quarter turn. Turning the points of both frames by
    // what is missing keeps their places to each other and sets this frame upright, so that two
    // opposite corners describe it as a box.
    const double turn = kPi / 2 - frame.bottom.angle;
    const auto straighten = [&](const POINT& point) {
        return std::abs(turn) > 0.01 ? RotatePointByAngle(point, turn) : point;
    };

    const auto leftBottom = IntersectLines(inner.left, inner.bottom);
    const auto rightTop = IntersectLines(inner.right, inner.top);
    const auto otherLeftBottom = IntersectLines(other.left, other.bottom);
    const auto otherRightBottom = IntersectLines(other.bottom, other.right);
    const auto otherRightTop = IntersectLines(other.right, other.top);
    const auto otherLeftTop = IntersectLines(other.top, other.left);
    if (leftBottom && rightTop && otherLeftBottom && otherRightTop) {
        const RECT box =
            GetPolygonBounds(PointList{straighten(*leftBottom), straighten(*rightTop)});
        // The centre catches a frame that surrounds this one with all its corners outside.
        const POINT centre{(otherLeftBottom->x + otherRightTop->x) / 2,
                           (otherLeftBottom->y + otherRightTop->y) / 2};
        for (const std::optional<POINT>& point : {otherLeftBottom, otherRightBottom, otherRightTop,
                                                  otherLeftTop, std::optional<POINT>(centre)}) {
            if (!point) continue;
            const POINT straight = straighten(*point);
            if (straight.x >= box.left && straight.x <= box.right && straight.y >= box.top &&
                straight.y <= box.bottom)
                return true;
        }
    }
    // Frames can also overlap like a cross, with no corner of one inside the other; then their
    // sides cross.
    const auto edges = GetEdges(inner);
    const auto otherEdges = GetEdges(other);
    return std::any_of(edges.begin(), edges.end(), [&](const Edge& a) {
        return std::any_of(otherEdges.begin(), otherEdges.end(),
                           [&](const Edge& b) { return DoEdgesCross(a, b); });
    });
}

RECT GetBounds(const FrameCandidate& frame) {
    PointList corners;
    for (const Edge& edge : GetEdges(frame))
        for (const std::optional<POINT>& corner : {edge.from, edge.to})
            if (corner) corners.push_back(*corner);
    return GetPolygonBounds(corners);
}

// Of two frames that overlap, the one with the larger gaps at its corners goes.
void RemoveOverlappingFrames(std::vector<FrameCandidate>& frames, double dpi) {
    const int32_t millimetre = RoundToPixel(dpi / kMillimetresPerInch);
    // Most frames lie far apart: that is quickly seen.
    std::vector<RECT> bounds;
    // Boxes are made once from the whole frames, before any inset, and share their index with
    // `frames`.
    for (const FrameCandidate& frame : frames) bounds.push_back(GetBounds(frame));
    const auto areFarApart = [&](const RECT& a, const RECT& b) {
        return a.right < b.left || b.right < a.left || a.bottom < b.top || b.bottom < a.top;
    };
    // Both lists must shrink together, or the boxes would belong to other frames.
    const auto remove = [&](size_t i) {
        frames.erase(frames.begin() + i);
        bounds.erase(bounds.begin() + i);
    };
    for (size_t i = 0; i < frames.size();) {
        bool isRemoved = false;
        for (size_t k = i + 1; k < frames.size() && !isRemoved;) {
            if (k == i || areFarApart(bounds[i], bounds[k]) ||
                !DoFramesOverlap(frames[i], frames[k], millimetre)) {
                ++k;
                continue;
            }
            // At equal gaps the frame at `i` goes. With gaps of 3, 5 and 2, where the first
            // overlaps both others, the second is removed, and then the first gives way to the
            // third.
            isRemoved = frames[i].GapSum() >= frames[k].GapSum();
            if (isRemoved) break;
            remove(k);
            // A frame that stays is compared with all others, also with those before it.
            if (k < i) --i;
            // Frames before `i` come up again here, which is why the loop skips `k == i` and why
            // `i` moves down when one of them was erased.
            k = 0;
        }
        if (isRemoved)
            remove(i);
        else
            ++i;
    }
}

}  // namespace

std::vector<FilmFrameQuad> MatchFramesByFormat(const Rows<const uint8_t>& grey,
                                               std::vector<LineSegment> segments,
                                               const FormatMatch& match,
                                               const FrameProgressCallback& progress) {
    std::vector<FilmFrameSize> sizes;
    // The least number of points is still open; it follows from the sizes below.
    PairSettings pairSettings{0, {}, match.tolerance, match.averagePairs};
    int32_t widest = 0;
    int32_t highest = 0;
    for (const FilmFormat& format : match.formats) {
        const auto toPixels = [&](int32_t side) {
            return RoundToPixel(side * match.dpi / kMillimetresPerInch);
        };
        const FilmFrameSize size{toPixels(format.width), toPixels(format.height)};
        sizes.push_back(size);
        widest = std::max(widest, size.width);
        highest = std::max(highest, size.height);
        // Each side length is listed once: 36 x 24 and 24 x 24 at 254 dpi give 360 and 240.
        for (const double side : {size.width, size.height})
            if (std::find(pairSettings.distances.begin(), pairSettings.distances.end(), side) ==
                pairSettings.distances.end())
                pairSettings.distances.push_back(side);
    }
    // A quarter of the smaller of the two maxima: 60 for 360 x 240 pixels. Without formats it is
    // 0.
    pairSettings.fewestPoints = static_cast<uint32_t>(std::min(widest / 4, highest / 4));

    if (sizes.empty()) {
        // Any two parallel pieces make a pair then, and any two pairs a frame: the longest pieces
        // must do.
        constexpr size_t kMostSegments = 200;
        // 200 pieces still allow 19900 pairs. The stable sort settles ties at the cut by the order
        // they came in, and the second sort puts the rest in the order of `ComesBefore` again
        // before they are paired.
        std::stable_sort(
            segments.begin(), segments.end(),
            [](const LineSegment& a, const LineSegment& b) { return a.weight > b.weight; });
        segments.resize(std::min(segments.size(), kMostSegments));
        std::sort(segments.begin(), segments.end(), ComesBefore);
    }

    // `segments` must be the same list for pairing and for the choice that follows, since frames
    // are looked up there by these lines.
    std::vector<FrameCandidate> frames = AssembleFramesFromPairs(
        FindParallelPairs(segments, pairSettings), sizes, match.tolerance, progress);
    KeepBestFramePerSegment(frames, segments);
    for (FrameCandidate& frame : frames) MakeFrameLinesParallel(frame);
    // Asks for the tones just if `verifyFrames` is set; the place in the picture is checked either
    // way.
    std::erase_if(frames, [&](const FrameCandidate& frame) {
        return (match.verifyFrames && !CheckInsetBorders(grey, frame)) || !LiesInside(frame, grey);
    });
    // With a millimetre as tolerance, squares between 48 and 52 mm are taken for mounts.
    if (match.verifyFrames) ConvertSlideMounts(grey, frames, match.dpi, 2 * match.tolerance);
    // Comes after the mounts have become windows, so that windows are compared and not the larger
    // mounts around them.
    RemoveOverlappingFrames(frames, match.dpi);
    return FramesToQuads(frames);
}

}  // namespace qm
