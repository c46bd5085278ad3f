// One layer of a frame's selective colour correction. A frame stores up to four of them, and the
// selective colour kernels apply the enabled ones in order.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace qm {

// Forms of a selective correction. A layer of any other form counts as the twelve-colour one.
enum SelectiveKind : int32_t { kSixColors = 1, kTwelveColors = 2, kNoSelectiveColors = 3 };

struct SelectiveColorLayer {
    uint8_t enabled = 0;
    std::array<uint8_t, 3> reserved1{};
    int32_t form = 0;                            // a SelectiveKind
    std::array<char, 256> maskName{};            // ends with NUL; empty: the whole image
    std::array<int16_t, 36> sixColorTable{};     // 6 colours of 6 components
    std::array<int16_t, 72> twelveColorTable{};  // 12 colour ranges of 6 components
    bool operator==(const SelectiveColorLayer&) const = default;
};

static_assert(sizeof(SelectiveColorLayer) == 480);
static_assert(offsetof(SelectiveColorLayer, form) == 4);
static_assert(offsetof(SelectiveColorLayer, maskName) == 8);
static_assert(offsetof(SelectiveColorLayer, sixColorTable) == 264);
static_assert(offsetof(SelectiveColorLayer, twelveColorTable) == 336);

}  // namespace qm
