// Places the items of the light table for the present size of its window: side pages and magnifier
// at the left, tools and pictures at the right.
#pragma once

#include "platform/window.h"

namespace qm {

// The overview stands above the album. One of them may be missing.
struct PicturePlaces {
    bool hasOverview = true;
    bool hasAlbum = true;
    double split = 0.5;  // the overview's share of the height
    // The large preview may stand in the place of one.
    enum class Preview { kNowhere, kInOverview, kInAlbum } preview = Preview::kNowhere;
};
void RelayoutLightTable(HWND window, const PicturePlaces& places);
// In which everything has room.
SIZE GetLightTableMinimumSize(HWND window);

}  // namespace qm
