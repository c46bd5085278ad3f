#include "engine/base/geometry/line_segments.h"

#include <cmath>
#include <cstddef>

namespace qm {
namespace {

int64_t Distance(const POINT& a, const POINT& b) {
    return std::llround(std::hypot(double{1} * a.x - b.x, double{1} * a.y - b.y));
}

bool AreNearlyTheSame(const LineSegment& a, const LineSegment& b) {
    if (std::abs(a.angle - b.angle) >= 0.01 || std::abs(a.distance - b.distance) >= 2) return false;
    return Distance(a.from, b.from) + Distance(a.to, b.to) <
           Distance(a.from, a.to) + Distance(b.from, b.to);
}

}  // namespace

void MergeNearDuplicateLines(std::vector<LineSegment>& segments) {
    for (size_t i = 0; i < segments.size();) {
        bool isRemoved = false;
        for (size_t k = i + 1; k < segments.size() && !isRemoved;) {
            if (!AreNearlyTheSame(segments[i], segments[k])) {
                ++k;
                continue;
            }
            isRemoved = segments[i].weight < segments[k].weight;
            segments.erase(segments.begin() + static_cast<std::ptrdiff_t>(isRemoved ? i : k));
        }
        if (!isRemoved) ++i;
    }
}

}  // namespace qm
