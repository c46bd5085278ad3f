// Places the items of the light table for the present size of its window: side pages and magnifier
// at the left, tools and pictures at the right.
#pragma once

#include "platform/window.h"

namespace qm {

// The two places for pictures, one above the other.
struct PicturePlaces {
    bool hasUpper = true;
    bool hasLower = true;
    double split = 0.5;  // the upper one's share of the height
    // The large preview stands in one of them.
    enum class Preview { kNowhere, kAbove, kBelow } preview = Preview::kNowhere;
};
void RelayoutLightTable(HWND window, const PicturePlaces& places);
// In which everything has room.
SIZE GetLightTableMinimumSize(HWND window);

}  // namespace qm
