#include "windows/kit/places/own_windows.h"

#include <algorithm>
#include <iterator>

namespace qm {
namespace {

std::vector<HWND> gOwnWindows;
std::vector<HWND> gBehind;  // those of them that others may lie over

}  // namespace

void AddOwnWindow(HWND window, bool behind) {
    if (std::find(gOwnWindows.begin(), gOwnWindows.end(), window) != gOwnWindows.end()) return;
    // Never before its owner: some desktops keep a window above that only if it was shown first.
    const auto owner = std::find(gOwnWindows.begin(), gOwnWindows.end(), GetParent(window));
    const auto first = owner == gOwnWindows.end() ? gOwnWindows.begin() : std::next(owner);
    gOwnWindows.insert(behind ? first : gOwnWindows.end(), window);
    std::erase_if(gBehind, [](HWND old) { return !IsWindow(old); });
    if (behind) gBehind.push_back(window);
}

bool IsBehindOwnWindows(HWND window) {
    return std::find(gBehind.begin(), gBehind.end(), window) != gBehind.end();
}

std::vector<HWND> CollectOwnWindows() {
    std::erase_if(gOwnWindows, [](HWND window) { return !IsWindow(window); });
    return gOwnWindows;
}

void UpdateOwnWindows() {
    for (HWND window : CollectOwnWindows()) UpdateWindow(window);
}

bool IsActiveWindowOwn() {
    const std::vector<HWND> windows = CollectOwnWindows();
    return std::find(windows.begin(), windows.end(), GetActiveWindow()) != windows.end();
}

void BringOwnWindowsToTop() {
    const HWND active = GetActiveWindow();
    if (!active) return;  // a dialog of the desktop, which they must not cover
    for (HWND window : CollectOwnWindows()) {
        if (IsWindowVisible(window) && !IsIconic(window)) BringWindowToTop(window);
    }
    BringWindowToTop(active);  // it may be a dialog over them
}

}  // namespace qm
