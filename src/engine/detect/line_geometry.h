// Lines through straight pieces of edges, as the searches for frames on film compare them.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/base/geometry/line_segments.h"

namespace qm {

// Lengths on film are known in millimetres.
constexpr double kMillimetresPerInch = 25.4;
// Where no length is given, sides of frames are longer than this, in pixels.
constexpr double kShortestFreeSide = 50;

// Halves are raised; what is negative is cut off towards 0.
int32_t RoundToPixel(double value);

// Steep pieces begin at their lower end. Flat ones begin at their left end, or at their right end
// from an angle of a quarter turn on.
bool IsSteep(double angle);
// Where two lines cross; nothing for parallel ones.
std::optional<POINT> IntersectLines(const LineSegment& a, const LineSegment& b);
double ParallelLineDistance(const LineSegment& a, const LineSegment& b);
// Gives the piece another angle, about the middle of its ends.
void TurnSegment(LineSegment& segment, double angle);
// The order of lists of pieces: by angle, then by distance.
bool ComesBefore(const LineSegment& a, const LineSegment& b);
// To the last bit, which tells where a copied piece comes from.
bool AreSameLine(const LineSegment& a, const LineSegment& b);

}  // namespace qm
