#include "engine/detect/strip_matcher.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>

#include "engine/detect/frame_assembly.h"

namespace qm {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kOneDegree = kPi / 180;
constexpr double kBlankDeviation = 5;  // of grey tones; pictures have more
constexpr int32_t kFrameGap = 6;       // pixels

double Distance(const SegmentPair& pair) {
    return std::abs(pair.first.distance - pair.second.distance);
}
// Of the two lines of a pair, that with the smaller distance and the other; of equals the second
// comes first.
const LineSegment& Lower(const SegmentPair& pair) {
    return pair.first.distance < pair.second.distance ? pair.first : pair.second;
}
const LineSegment& Upper(const SegmentPair& pair) {
    return pair.first.distance > pair.second.distance ? pair.first : pair.second;
}

// Pieces that stand nearly upright, as vertical lines; pieces of one line become one.
std::vector<LineSegment> GroupVerticalSegments(const std::vector<LineSegment>& segments,
                                               int32_t tolerance) {
    std::vector<LineSegment> lines;
    for (const LineSegment& segment : segments) {
        const double tilt = std::min(segment.angle, kPi - segment.angle);
        if (tilt >= kOneDegree) continue;
        const double x = std::abs(segment.distance - segment.distance / 100 * (tilt * 180 / kPi));
        const auto same = std::find_if(lines.begin(), lines.end(), [&](const LineSegment& line) {
            return std::abs(line.distance - x) < tolerance / 2.0;
        });
        if (same == lines.end()) {
            lines.push_back({x, 0, segment.from, segment.to, segment.weight});
            continue;
        }
        const auto [top, bottom] =
            std::minmax({same->from.y, same->to.y, segment.from.y, segment.to.y});
        same->from.y = bottom;
        same->to.y = top;
        same->weight += segment.weight;
    }
    return lines;
}

// Of two strips that share a line, the one whose breadth is nearer to the film's stays.
void ResolveSharedLinePairs(std::vector<SegmentPair>& strips, double breadth) {
    const auto shareLine = [](const SegmentPair& a, const SegmentPair& b) {
        return AreSameLine(a.first, b.first) || AreSameLine(a.first, b.second) ||
               AreSameLine(a.second, b.first) || AreSameLine(a.second, b.second);
    };
    const auto error = [&](const SegmentPair& strip) {
        return std::abs(Distance(strip) - breadth);
    };
    for (size_t i = 0; i < strips.size();) {
        bool isRemoved = false;
        for (size_t k = 0; k < strips.size() && !isRemoved;) {
            if (k == i || !shareLine(strips[i], strips[k])) {
                ++k;
                continue;
            }
            isRemoved = error(strips[k]) <= error(strips[i]);
            if (isRemoved) break;
            strips.erase(strips.begin() + k);
            if (k < i) --i;
        }
        if (isRemoved)
            strips.erase(strips.begin() + i);
        else
            ++i;
    }
}

// Lines across a strip from the flat pieces that span it.
std::vector<LineSegment> CollectCrossSegments(const SegmentPair& strip,
                                              const std::vector<LineSegment>& segments) {
    const double left = Lower(strip).distance;
    const double right = Upper(strip).distance;
    const double overhang = (right - left) / 5;
    std::vector<LineSegment> lines;
    for (const LineSegment& segment : segments) {
        if (std::abs(segment.angle - kPi / 2) > 2 * kOneDegree) continue;
        const auto [first, last] = std::minmax(segment.from.x, segment.to.x);
        if (first < left - overhang || first > right || last > right + overhang || last < left)
            continue;
        const double y = (double(segment.from.y) + segment.to.y) / 2;
        lines.push_back(
            {y, kPi / 2, {last, RoundToPixel(y)}, {first, RoundToPixel(y)}, segment.weight});
    }
    return lines;
}

// The columns of a strip that certainly show its pictures.
struct Columns {
    int32_t first = 0;
    int32_t count = 0;
};
Columns GetColumns(const SegmentPair& strip) {
    constexpr int32_t kMargin = 2;
    return {RoundToPixel(Lower(strip).distance) + kMargin,
            RoundToPixel(Distance(strip)) - 2 * kMargin};
}

// How much the tones of a part of the strip differ: their standard deviation. What lies outside the
// picture doesn't count; nothing differs where there are fewer than two pixels.
double MeasureDeviation(const Rows<const uint8_t>& grey, const Columns& columns, int32_t top,
                        int32_t rows) {
    const int32_t left = std::max(columns.first, 0);
    const int32_t right = std::min(columns.first + columns.count, grey.width);
    const int32_t bottom = std::min(top + rows, grey.count);
    int64_t count = 0;
    int64_t sum = 0;
    int64_t squares = 0;
    for (int32_t y = std::max(top, 0); y < bottom; ++y)
        for (int32_t x = left; x < right; ++x) {
            const int64_t tone = grey.At(x, y);
            ++count;
            sum += tone;
            squares += tone * tone;
        }
    if (count < 2) return 0;
    const double variance = double(squares) - double(sum) * double(sum) / double(count);
    return std::sqrt(std::max(variance, 0.0) / double(count - 1));
}

// Drops the first and the last line across the strip when there is only blank film between it and
// its neighbour. Answers where the first picture begins.
double TrimUniformEndLines(const Rows<const uint8_t>& grey, const SegmentPair& strip,
                           std::vector<LineSegment>& lines) {
    constexpr int32_t kMostRows = 50000;
    if (lines.empty()) return 0;
    std::vector<double> places;
    for (const LineSegment& line : lines) places.push_back(line.distance);
    std::sort(places.begin(), places.end());
    const double first = places.front();
    const double last = places.back();
    const double second = *std::find_if(places.begin(), places.end() - 1,
                                        [&](double place) { return place > first; });
    const double lastButOne = *std::find_if(places.rbegin(), places.rend() - 1,
                                            [&](double place) { return place < last; });

    const auto isBlank = [&](double from, double to, int32_t margin) {
        const int32_t rows = RoundToPixel(to - from) - 5;
        return rows > 0 && rows <= kMostRows &&
               MeasureDeviation(grey, GetColumns(strip), RoundToPixel(from) + margin, rows) <
                   kBlankDeviation;
    };
    const auto drop = [&](double place) {
        const auto line = std::find_if(lines.begin(), lines.end(),
                                       [&](const LineSegment& l) { return l.distance == place; });
        if (line != lines.end()) lines.erase(line);
    };
    if (isBlank(lastButOne, last, 3)) drop(last);
    if (!isBlank(first, second, 2)) return first;
    drop(first);
    return second;
}

// Goes down the strip from frame to frame and takes the pair of lines nearest to where each should
// begin.
std::vector<SegmentPair> SelectFrameSequence(const std::vector<SegmentPair>& pairs, double top,
                                             int32_t height, int32_t frameLength,
                                             int32_t tolerance) {
    const auto error = [&](const SegmentPair& pair) {
        return std::abs(Distance(pair) - frameLength);
    };
    std::vector<SegmentPair> frames;
    double place = top;
    while (place + frameLength < height) {
        const SegmentPair* chosen = nullptr;
        double nearest = 0;
        for (const SegmentPair& pair : pairs) {
            const double distance = std::abs(Lower(pair).distance - place);
            if (distance < 0.4 * frameLength && (!chosen || distance < nearest)) {
                nearest = distance;
                chosen = &pair;
            }
            if (chosen && distance < tolerance && error(pair) < error(*chosen)) chosen = &pair;
        }
        if (chosen && place - kFrameGap <= Lower(*chosen).distance) {
            frames.push_back(*chosen);
            place = Lower(*chosen).distance;
        }
        place += frameLength + kFrameGap;
    }
    return frames;
}

// Puts frames between two others that lie too far apart, as long as the film there isn't blank.
void FillMissingFrames(const Rows<const uint8_t>& grey, const SegmentPair& strip,
                       int32_t frameLength, int32_t tolerance, std::vector<SegmentPair>& frames) {
    const Columns columns = GetColumns(strip);
    for (size_t i = 0; i + 1 < frames.size(); ++i) {
        const LineSegment bottom = Upper(frames[i]);
        const LineSegment nextTop = Lower(frames[i + 1]);
        const double gap = nextTop.distance - bottom.distance;
        if (gap <= frameLength) continue;
        const auto firstRow = static_cast<int32_t>(bottom.distance + tolerance);
        if (MeasureDeviation(grey, columns, firstRow, frameLength - tolerance) <= kBlankDeviation)
            continue;
        SegmentPair filled{bottom, nextTop, true};
        if (gap >= frameLength + 2 * tolerance)
            filled.second = {bottom.distance + frameLength,
                             kPi / 2,
                             {columns.first + columns.count, firstRow},
                             {columns.first, firstRow},
                             static_cast<uint32_t>(std::max(columns.count, 0))};
        frames.insert(frames.begin() + i + 1, filled);
    }
}

}  // namespace

std::vector<FilmFrameQuad> MatchFrames35mmStrip(const Rows<const uint8_t>& grey,
                                                const std::vector<LineSegment>& segments,
                                                double dpi, int32_t tolerance) {
    const int32_t breadth = RoundToPixel(dpi * 23 / kMillimetresPerInch);
    const int32_t frameLength = RoundToPixel(dpi * 35 / kMillimetresPerInch);
    std::vector<LineSegment> sides = GroupVerticalSegments(segments, tolerance);
    std::vector<SegmentPair> strips = FindParallelPairs(
        sides, {static_cast<uint32_t>(grey.count / 3), {double(breadth)}, double(tolerance), true});
    ResolveSharedLinePairs(strips, breadth);

    std::vector<FrameCandidate> found;
    for (const SegmentPair& strip : strips) {
        std::vector<LineSegment> lines = CollectCrossSegments(strip, segments);
        const double top = TrimUniformEndLines(grey, strip, lines);
        const std::vector<SegmentPair> pairs =
            FindParallelPairs(lines, {0, {double(frameLength)}, double(tolerance), true});
        std::vector<SegmentPair> frames =
            SelectFrameSequence(pairs, top, grey.count, frameLength, tolerance);
        FillMissingFrames(grey, strip, frameLength, tolerance, frames);
        for (const SegmentPair& frame : frames)
            found.push_back({Lower(strip),
                             Upper(strip),
                             Upper(frame),
                             Lower(frame),
                             {},
                             frame.isFilled ? kGuessedFrame : kCertainFrame});
    }
    return FramesToQuads(found);
}

}  // namespace qm
