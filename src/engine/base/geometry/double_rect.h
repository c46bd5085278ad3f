// Points and rectangles of doubles, in which frames keep their place on the image (inches from its
// top-left corner). Stored inside frame records, so their layout is fixed.
#pragma once

namespace qm {

struct DoublePoint {
    double x = 0;
    double y = 0;
    bool operator==(const DoublePoint&) const = default;
};
static_assert(sizeof(DoublePoint) == 16);

struct DoubleRect {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;
    bool operator==(const DoubleRect&) const = default;
};
static_assert(sizeof(DoubleRect) == 32);

}  // namespace qm
