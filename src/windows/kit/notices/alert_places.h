// Gives the program's alerts their shape: a picture at the left, texts beside it, a box to tick,
// and the buttons below. Everything is as large as its text needs.
#pragma once

#include <vector>

#include "platform/window.h"

namespace qm {

// Ids of the items; 0 or an item without text, picture or buttons to press takes no room.
struct AlertItems {
    int picture = 0;
    std::vector<int> texts;  // below one another
    int checkBox = 0;
    std::vector<int> buttons;  // side by side at the right edge
    // Of the texts, in units of templates.
    int smallestWidth = 250;
    int largestWidth = 600;
};
// Call it when all texts stand in their items; the items that aren't needed are hidden by it.
void PlaceAlertItems(HWND dialog, const AlertItems& items);

}  // namespace qm
