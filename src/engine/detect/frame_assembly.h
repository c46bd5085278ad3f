// Puts frames together from straight pieces of edges: two parallel pieces make a pair, two pairs at
// a right angle a frame. The matchers for film use it.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/detect/film_frame_quad.h"
#include "engine/detect/line_geometry.h"
#include "engine/detect/segment_tracing.h"

namespace qm {

struct SegmentPair {
    LineSegment first;
    LineSegment second;
    bool isFilled = false;  // made up to fill a gap between frames
};
struct PairSettings {
    uint32_t fewestPoints = 0;      // of a piece; others become inactive
    std::vector<double> distances;  // between the pieces; without any all above 50 pixels count
    double tolerance = 0;           // strict
    bool makeParallel = false;
};
std::vector<SegmentPair> FindParallelPairs(std::vector<LineSegment>& segments,
                                           const PairSettings& settings);

// Its edges are copies, which the pair search may have turned by half a turn.
struct FrameCandidate {
    LineSegment left;
    LineSegment right;
    LineSegment bottom;
    LineSegment top;
    // Between the ends that meet at the corners: left bottom, right bottom, right top, left top.
    std::array<int32_t, 4> cornerGaps{};
    int32_t confidence = kCertainFrame;

    int64_t GapSum() const;
};
// Width and height in pixels, also the other way round.
struct FilmFrameSize {
    int32_t width = 0;
    int32_t height = 0;
};
// For each pair the frame with the smallest gaps at its corners. Without sizes any will do.
// `progress` ends the work early.
std::vector<FrameCandidate> AssembleFramesFromPairs(const std::vector<SegmentPair>& pairs,
                                                    std::span<const FilmFrameSize> sizes,
                                                    double tolerance,
                                                    const FrameProgressCallback& progress);

std::vector<FilmFrameQuad> FramesToQuads(std::span<const FrameCandidate> frames);

}  // namespace qm
