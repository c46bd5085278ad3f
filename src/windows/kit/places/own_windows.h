// The program's own windows that stay open beside each other: preview, palette, panels, job list,
// light table. They behave like the windows of one application.
#pragma once

#include <vector>

#include "platform/window.h"

namespace qm {

struct OwnWindowTraits {
    // Never comes to lie over the others when all are brought to the top.
    bool isBehind = false;
    // A small window beside the preview. It has no keys of its own but the one that closes it
    // (`FindKeyWindow`).
    bool hasMainKeys = false;
};
// Whoever opens such a window adds it; a destroyed one is forgotten by itself.
void AddOwnWindow(HWND window, OwnWindowTraits traits = {});
bool IsBehindOwnWindows(HWND window);
bool HasMainKeys(HWND window);
std::vector<HWND> CollectOwnWindows();

// Those of them that were hidden for a while. The main window has the keyboard then, since a key
// in the palette would change settings.
void ShowOwnWindowsAgain(const std::vector<HWND>& windows);

// Paints them now, after work that left them waiting.
void UpdateOwnWindows();
bool IsActiveWindowOwn();
// When a person comes back from another program: all of them stand above its windows again.
void BringOwnWindowsToTop();

}  // namespace qm
