// The colours or colour ranges that a pixel takes part in. There are at most two, one on each of
// two sides, and they follow from the order of its inks (cyan, magenta, yellow); their weights
// follow from the steps between the sorted inks. Both forms of the correction kernels go by these
// tables.
#pragma once

#include <array>
#include <cstdint>

#include "engine/selective/correction_tables.h"

namespace qm {

// Says which classes belong to an order of the three inks: 1 for cyan <= magenta, 2 for magenta <=
// yellow, 4 for yellow <= cyan. Where two inks are equal, the orders on both sides of the tie give
// the same result. All three equal is 7, none true can't be.
class ClassByOrder {
 public:
    constexpr ClassByOrder(const std::array<uint32_t, 8>& classes) {
        for (int i = 0; i < 8; ++i) m_classes |= classes[i] << 4 * i;
    }
    // Shifting takes the place of a table here, because vectors of numbers can be shifted.
    constexpr int32_t operator[](int32_t order) const { return m_classes >> 4 * order & 15; }

 private:
    uint32_t m_classes = 0;
};

// The smallest ink makes a pixel red, green or blue, the largest makes it cyan, magenta or yellow.
struct SixColorClasses {
    static constexpr ClassByOrder kByLowest{{0, kRed, kGreen, kRed, kBlue, kBlue, kGreen, 0}};
    static constexpr ClassByOrder kByHighest{
        {0, kMagenta, kYellow, kYellow, kCyan, kMagenta, kCyan, 0}};
};

// The weight of a range is the pixel's chroma at the centre of the range and falls to 0 at the
// centres beside it. So a hue between two of the six colours lies in the range between them and in
// that of the nearer colour.
struct RangeClasses {
    // For hues that are nearer to the colour of the smallest or of the largest ink.
    static constexpr ClassByOrder kNearLowest{{0, 0, 4, 0, 8, 8, 4, 0}};
    static constexpr ClassByOrder kNearHighest{{0, 10, 2, 2, 6, 10, 6, 0}};
    static constexpr ClassByOrder kBetween{{0, 11, 3, 1, 7, 9, 5, 0}};

    // Is taken from every weight, so weak colours take no part.
    template <class Sample>
    static constexpr Sample kWeakest = sizeof(Sample) == 1 ? 15 : 3840;
};

}  // namespace qm
