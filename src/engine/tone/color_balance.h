// The colour balance of a frame: three amounts, cyan to red, magenta to green and yellow to blue,
// that raise or lower points of its colour curves. The frame remembers by how much, so that they
// can be found and taken back later. The dialog for the global colour correction edits it.
#pragma once

#include <array>
#include <cstdint>

#include "engine/base/geometry/double_rect.h"

namespace qm {

struct FrameSettings;

// By coverage with ink, so quarter tones are the light ones.
enum ToneRange : uint8_t {
    kQuarterTones = 1,
    kHalfTones = 2,
    kThreeQuarterTones = 4,
    kAllTones = 7
};
enum class BalanceStrength { kFull, kHalf, kQuarter };
struct BalanceReach {
    uint8_t ranges = kAllTones;  // those that an amount moves
    BalanceStrength strength = BalanceStrength::kFull;
    bool operator==(const BalanceReach&) const = default;
};

inline constexpr int kMostBalance = 50;  // to both sides
// Of red, green and blue.
using BalanceAmounts = std::array<int, 3>;

// Finds the curves as they were without any balance. Call it once before the operations below, and
// `EndColorBalance` when the frame is to keep what they did.
void BeginColorBalance(FrameSettings& frame);
void EndColorBalance(FrameSettings& frame, uint8_t ranges);
// The ranges that were chosen for the frame.
uint8_t GetBalancedRanges(const FrameSettings& frame);

// Moves the points of the reached ranges; those of others stay. `color` is 0 to 2.
void SetColorBalance(FrameSettings& frame, int color, int amount, const BalanceReach& reach);
// The amount that the first reached range has, as far as it can be set.
int GetColorBalance(const FrameSettings& frame, int color, const BalanceReach& reach);
// Gives all reached ranges what the first of them has.
void ShareColorBalance(FrameSettings& frame, uint8_t ranges);
void ResetColorBalance(FrameSettings& frame);

// --- The colour circle ----------------------------------------------------------------------

// Red lies to the right, green below on the left. Coordinates are fractions of the radius.
BalanceAmounts ColorBalanceFromCircle(DoublePoint place);
DoublePoint PlaceOfBalance(const BalanceAmounts& amounts);
// One step towards the colour that lies outside the circle.
BalanceAmounts NudgeColorBalance(DoublePoint place, BalanceAmounts amounts);

}  // namespace qm
