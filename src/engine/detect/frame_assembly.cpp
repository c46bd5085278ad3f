#include "engine/detect/frame_assembly.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>
#include <optional>
#include <set>

namespace qm {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kOneDegree = kPi / 180;

int32_t RoundedPointDistance(const POINT& a, const POINT& b) {
    const auto dx = static_cast<float>(a.x - b.x);
    const auto dy = static_cast<float>(a.y - b.y);
    return static_cast<int32_t>(std::sqrt(dx * dx + dy * dy) + 0.5f);
}

// The edges of a frame that is being put together.
struct Edges {
    const LineSegment* left = nullptr;
    const LineSegment* right = nullptr;
    const LineSegment* bottom = nullptr;
    const LineSegment* top = nullptr;
    bool AreComplete() const { return left && right && bottom && top; }
};

// Puts the pieces of a pair where they belong and leaves the other two edges alone.
void ClassifyPairLines(const SegmentPair& pair, Edges& edges) {
    const LineSegment& first = pair.first;
    const LineSegment& second = pair.second;
    if (!IsSteep(first.angle)) {
        const bool isFirstBottom = first.distance > second.distance;
        edges.bottom = isFirstBottom ? &first : &second;
        edges.top = isFirstBottom ? &second : &first;
        return;
    }
    const bool haveOppositeSigns = first.distance * second.distance < 0;
    const bool leanAlike = (first.angle > kPi / 2) == (second.angle > kPi / 2);
    const bool isFirstRight = haveOppositeSigns && leanAlike
                                  ? first.distance < second.distance
                                  : std::abs(first.distance) > std::abs(second.distance);
    edges.right = isFirstRight ? &first : &second;
    edges.left = isFirstRight ? &second : &first;
}

bool ArePerpendicular(const SegmentPair& a, const SegmentPair& b) {
    const auto isQuarterTurn = [](double from, double to) {
        return std::abs(from + kPi / 2 - to) < kOneDegree;
    };
    return isQuarterTurn(a.first.angle, b.first.angle) ||
           isQuarterTurn(b.first.angle, a.first.angle) ||
           isQuarterTurn(a.second.angle, b.first.angle) ||
           isQuarterTurn(b.second.angle, a.first.angle);
}

// Flat pieces begin at their left end, or at their right end from an angle of a quarter turn on.
bool BeginsLeft(const Edges& edges) { return edges.bottom->angle < kPi / 2; }

std::array<int32_t, 4> MeasureCornerGaps(const Edges& edges) {
    const bool beginsLeft = BeginsLeft(edges);
    const auto leftEnd = [&](const LineSegment& s) { return beginsLeft ? s.from : s.to; };
    const auto rightEnd = [&](const LineSegment& s) { return beginsLeft ? s.to : s.from; };
    return {RoundedPointDistance(edges.left->from, leftEnd(*edges.bottom)),
            RoundedPointDistance(rightEnd(*edges.bottom), edges.right->from),
            RoundedPointDistance(edges.right->to, rightEnd(*edges.top)),
            RoundedPointDistance(leftEnd(*edges.top), edges.left->to)};
}

// False when a piece runs on too far beyond a corner to be the edge of this frame.
bool CheckCornerOvershoot(const Edges& edges) {
    const bool beginsLeft = BeginsLeft(edges);
    const auto fits = [&](const LineSegment& piece, bool isFlat, const POINT& corner,
                          const POINT& end) {
        const bool risesInX = isFlat == beginsLeft;
        const auto [left, right] =
            risesInX ? std::pair(piece.from.x, piece.to.x) : std::pair(piece.to.x, piece.from.x);
        if (corner.y < piece.to.y || corner.y > piece.from.y || corner.x < left || corner.x > right)
            return true;
        return RoundedPointDistance(corner, end) <=
               0.25 * RoundedPointDistance(piece.from, piece.to);
    };
    for (const bool isLeft : {true, false})
        for (const bool isBottom : {true, false}) {
            const LineSegment& side = isLeft ? *edges.left : *edges.right;
            const LineSegment& flat = isBottom ? *edges.bottom : *edges.top;
            const auto corner = IntersectLines(side, flat);
            if (!corner) continue;
            if (!fits(flat, true, *corner, isLeft == beginsLeft ? flat.from : flat.to) ||
                !fits(side, false, *corner, isBottom ? side.from : side.to))
                return false;
        }
    return true;
}

bool FitsSize(const Edges& edges, std::span<const FilmFrameSize> sizes, double tolerance) {
    if (sizes.empty()) return true;
    const double width = ParallelLineDistance(*edges.right, *edges.left);
    const double height = ParallelLineDistance(*edges.bottom, *edges.top);
    const auto isNear = [&](double length, int32_t wanted) {
        // A side without a length fits any that a frame can have.
        return wanted == 0 ? length > kShortestFreeSide : std::abs(length - wanted) < tolerance;
    };
    return std::any_of(sizes.begin(), sizes.end(), [&](const FilmFrameSize& size) {
        return (isNear(width, size.width) && isNear(height, size.height)) ||
               (isNear(width, size.height) && isNear(height, size.width));
    });
}

// Pairs that hold the same two lines the other way round say nothing new.
void RemoveMirroredPairs(std::vector<SegmentPair>& pairs) {
    using Lines = std::array<double, 4>;
    const auto linesOf = [](const LineSegment& a, const LineSegment& b) {
        return Lines{a.angle, a.distance, b.angle, b.distance};
    };
    std::map<Lines, int> unmirrored;
    std::erase_if(pairs, [&](const SegmentPair& pair) {
        const auto other = unmirrored.find(linesOf(pair.second, pair.first));
        if (other == unmirrored.end() || other->second == 0) {
            ++unmirrored[linesOf(pair.first, pair.second)];
            return false;
        }
        --other->second;
        return true;
    });
}

// Pairs by the angle of their first line, so that not every pair is compared with every other.
class PairsByAngle {
 public:
    explicit PairsByAngle(const std::vector<SegmentPair>& pairs) {
        for (size_t i = 0; i < pairs.size(); ++i)
            m_places[DegreeOf(pairs[i].first.angle)].push_back(i);
    }
    // The places of all pairs at a right angle to this one, and of some others, in their order.
    std::vector<size_t> FindPerpendicular(const SegmentPair& pair) const {
        std::set<size_t> degrees;
        for (const double angle : {pair.first.angle, pair.second.angle})
            for (const double turn : {-kPi / 2, kPi / 2})
                // The lines of the other pair may differ by a degree, too.
                for (int margin = -2; margin <= 2; ++margin)
                    degrees.insert(DegreeOf(angle + turn + margin * kOneDegree));
        std::vector<size_t> places;
        for (const size_t degree : degrees)
            places.insert(places.end(), m_places[degree].begin(), m_places[degree].end());
        std::ranges::sort(places);
        return places;
    }

 private:
    static size_t DegreeOf(double angle) {
        return static_cast<size_t>(std::clamp(angle / kOneDegree + 180, 0.0, 359.0));
    }
    std::array<std::vector<size_t>, 360> m_places;
};

}  // namespace

std::vector<SegmentPair> FindParallelPairs(std::vector<LineSegment>& segments,
                                           const PairSettings& settings) {
    const auto fits = [&](double distance) {
        if (settings.distances.empty()) return distance > kShortestFreeSide;
        return std::any_of(settings.distances.begin(), settings.distances.end(), [&](double d) {
            return d == 0 ? distance > kShortestFreeSide
                          : std::abs(distance - d) < settings.tolerance;
        });
    };
    std::vector<SegmentPair> pairs;
    for (size_t i = 0; i < segments.size(); ++i) {
        if (segments[i].weight < settings.fewestPoints) {
            segments[i].isActive = false;
            continue;
        }
        for (size_t k = i + 1; k < segments.size(); ++k) {
            const double turn = std::abs(segments[i].angle - segments[k].angle);
            if (std::min(turn, std::abs(turn - kPi)) >= kOneDegree) continue;
            if (segments[k].weight < settings.fewestPoints) {
                segments[k].isActive = false;
                continue;
            }
            if (!fits(ParallelLineDistance(segments[i], segments[k]))) continue;
            SegmentPair pair{segments[i], segments[k]};
            const auto turnTowards = [](LineSegment& piece, const LineSegment& other) {
                if (piece.angle - other.angle <= kPi / 2) return;
                piece.angle -= kPi;
                piece.distance = -piece.distance;
            };
            turnTowards(pair.first, pair.second);
            turnTowards(pair.second, pair.first);
            if (settings.makeParallel) {
                const double mean = (pair.first.angle + pair.second.angle) / 2;
                TurnSegment(pair.first, mean);
                TurnSegment(pair.second, mean);
            }
            pairs.push_back(pair);
        }
    }
    RemoveMirroredPairs(pairs);
    return pairs;
}

int64_t FrameCandidate::GapSum() const {
    return std::accumulate(cornerGaps.begin(), cornerGaps.end(), int64_t{0});
}

std::vector<FrameCandidate> AssembleFramesFromPairs(const std::vector<SegmentPair>& pairs,
                                                    std::span<const FilmFrameSize> sizes,
                                                    double tolerance,
                                                    const FrameProgressCallback& progress) {
    constexpr size_t kPairsPerStep = 64;
    const PairsByAngle byAngle(pairs);
    std::vector<bool> isGone(pairs.size());  // pairs that belong to no frame
    size_t first = 0;                        // of those that remain: it is never a partner

    std::vector<FrameCandidate> frames;
    std::set<std::array<double, 8>> known;
    for (size_t i = 0; i < pairs.size(); ++i) {
        if (progress && i % kPairsPerStep == 0 && progress(1)) break;
        Edges edges;
        ClassifyPairLines(pairs[i], edges);
        std::optional<FrameCandidate> best;
        for (const size_t partner : byAngle.FindPerpendicular(pairs[i])) {
            if (isGone[partner] || partner == first || !ArePerpendicular(pairs[i], pairs[partner]))
                continue;
            // Near an eighth of a turn a partner can take the place of the pair itself.
            ClassifyPairLines(pairs[partner], edges);
            if (!edges.AreComplete() || !FitsSize(edges, sizes, tolerance)) continue;
            const FrameCandidate frame{*edges.left, *edges.right, *edges.bottom, *edges.top,
                                       MeasureCornerGaps(edges)};
            if ((best && frame.GapSum() >= best->GapSum()) || !CheckCornerOvershoot(edges))
                continue;
            best = frame;
        }
        if (!best) {
            isGone[i] = true;
            while (first < pairs.size() && isGone[first]) ++first;
            continue;
        }
        // Both of its pairs may find the same frame.
        const auto& [left, right, bottom, top, gaps, confidence] = *best;
        if (known
                .insert({left.angle, left.distance, right.angle, right.distance, bottom.angle,
                         bottom.distance, top.angle, top.distance})
                .second)
            frames.push_back(*best);
    }
    return frames;
}

std::vector<FilmFrameQuad> FramesToQuads(std::span<const FrameCandidate> frames) {
    std::vector<FilmFrameQuad> quads;
    for (const FrameCandidate& frame : frames) {
        const auto leftBottom = IntersectLines(frame.left, frame.bottom);
        const auto rightBottom = IntersectLines(frame.bottom, frame.right);
        const auto leftTop = IntersectLines(frame.top, frame.left);
        const auto rightTop = IntersectLines(frame.right, frame.top);
        if (leftBottom && rightBottom && leftTop && rightTop)
            quads.push_back({{*leftBottom, *rightBottom, *leftTop, *rightTop}, frame.confidence});
    }
    return quads;
}

}  // namespace qm
