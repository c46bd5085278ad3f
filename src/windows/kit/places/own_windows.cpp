#include "windows/kit/places/own_windows.h"

#include <algorithm>
#include <utility>

namespace qm {
namespace {

std::vector<HWND> gOwnWindows;
std::vector<HWND> gBehind;  // those of them that others may lie over
int gDisableCount = 0;
std::vector<HWND> gHeldBack;  // by that

// Counts nested dialogs: the windows are held back from the first `false` to the last `true`. A
// `true` too many does nothing.
void EnableOwnWindows(bool enable) {
    if (enable && gDisableCount == 0) return;
    const bool changes = enable ? --gDisableCount == 0 : gDisableCount++ == 0;
    if (!changes) return;
    if (enable) {
        for (HWND window : std::exchange(gHeldBack, {})) EnableWindow(window, true);
        return;
    }
    // What something else holds back stays so afterwards.
    for (HWND window : CollectOwnWindows()) {
        if (!IsWindowEnabled(window)) continue;
        EnableWindow(window, false);
        gHeldBack.push_back(window);
    }
}

}  // namespace

void AddOwnWindow(HWND window, bool behind) {
    if (std::find(gOwnWindows.begin(), gOwnWindows.end(), window) != gOwnWindows.end()) return;
    gOwnWindows.insert(behind ? gOwnWindows.begin() : gOwnWindows.end(), window);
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

HeldBackWindows::HeldBackWindows(HWND owner) : m_owner(GetTopWindow(owner)) {
    EnableOwnWindows(false);
    m_ownerWasEnabled = IsWindowEnabled(m_owner);
    if (m_ownerWasEnabled) EnableWindow(m_owner, false);
}

HeldBackWindows::~HeldBackWindows() {
    if (m_ownerWasEnabled) EnableWindow(m_owner, true);
    EnableOwnWindows(true);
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
