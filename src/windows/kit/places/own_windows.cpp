#include "windows/kit/places/own_windows.h"

#include <algorithm>
#include <iterator>

namespace qm {
namespace {

struct OwnWindow {
    HWND window;
    OwnWindowTraits traits;
};
std::vector<OwnWindow> gOwnWindows;

const OwnWindow* FindOwn(HWND window) {
    const auto found = std::ranges::find(gOwnWindows, window, &OwnWindow::window);
    return found == gOwnWindows.end() ? nullptr : &*found;
}

}  // namespace

void AddOwnWindow(HWND window, OwnWindowTraits traits) {
    if (FindOwn(window)) return;
    // Never before its owner: some desktops keep a window above that only if it was shown first.
    const auto owner = std::ranges::find(gOwnWindows, GetParent(window), &OwnWindow::window);
    const auto first = owner == gOwnWindows.end() ? gOwnWindows.begin() : std::next(owner);
    gOwnWindows.insert(traits.isBehind ? first : gOwnWindows.end(), {window, traits});
}

bool IsBehindOwnWindows(HWND window) {
    const OwnWindow* const own = FindOwn(window);
    return own && own->traits.isBehind;
}

bool HasMainKeys(HWND window) {
    const OwnWindow* const own = FindOwn(window);
    return own && own->traits.hasMainKeys;
}

std::vector<HWND> CollectOwnWindows() {
    std::erase_if(gOwnWindows, [](const OwnWindow& own) { return !IsWindow(own.window); });
    std::vector<HWND> windows;
    for (const OwnWindow& own : gOwnWindows) windows.push_back(own.window);
    return windows;
}

void ShowOwnWindowsAgain(const std::vector<HWND>& windows) {
    // It stands before those that it owns.
    for (const HWND window : windows)
        ShowWindow(window, window == windows.front() ? SW_SHOW : SW_SHOWNOACTIVATE);
}

void UpdateOwnWindows() {
    for (HWND window : CollectOwnWindows()) UpdateWindow(window);
}

bool IsActiveWindowOwn() {
    const HWND active = GetActiveWindow();
    return IsWindow(active) && FindOwn(active);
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
