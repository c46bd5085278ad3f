#include "windows/kit/dialogs/tab_pages.h"

#include <algorithm>
#include <string>

#include "engine/base/geometry/rects.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "windows/kit/places/window_places.h"

namespace qm {

int CountTabs(HWND window, int tabs) {
    return static_cast<int>(SendDlgItemMessage(window, tabs, TCM_GETITEMCOUNT));
}

void AddTab(HWND window, int tabs, std::string_view text) {
    SendDlgItemMessage(window, tabs, TCM_INSERTITEM,
                       static_cast<uintptr_t>(CountTabs(window, tabs)), std::string(text).c_str());
}

void RemoveTab(HWND window, int tabs, int tab) {
    SendDlgItemMessage(window, tabs, TCM_DELETEITEM, static_cast<uintptr_t>(tab));
}

int SelectedTab(HWND window, int tabs) {
    return static_cast<int>(SendDlgItemMessage(window, tabs, TCM_GETCURSEL));
}

void SelectTab(HWND window, int tabs, int tab) {
    SendDlgItemMessage(window, tabs, TCM_SETCURSEL, static_cast<uintptr_t>(tab));
}

void SetNumberedTabs(HWND window, int tabs, int count, const std::string& name) {
    int shown = CountTabs(window, tabs);
    for (; shown > count; --shown) RemoveTab(window, tabs, shown - 1);
    for (; shown < count; ++shown) AddTab(window, tabs, name + std::to_string(shown + 1));
}

int GetTabsWidth(HWND window, int tabs) {
    int width = 0;
    for (int i = 0; i < CountTabs(window, tabs); ++i) {
        RECT tab{};
        SendDlgItemMessage(window, tabs, TCM_GETITEMRECT, static_cast<uintptr_t>(i), &tab);
        width += GetRectWidth(tab);
    }
    return width;
}

RECT GetPagePlace(HWND window, int tabs, RECT place) {
    SendDlgItemMessage(window, tabs, TCM_ADJUSTRECT, 0, &place);
    return place;
}

void TabPages::Attach(HWND window, int tabs, std::vector<HWND> pages) {
    constexpr int kPageMargin = 10;  // template units
    m_window = window;
    m_tabs = tabs;
    m_pages = std::move(pages);
    SIZE largest{};
    for (const HWND page : m_pages) {
        RECT rect;
        GetClientRect(page, &rect);
        largest.cx = std::max(largest.cx, rect.right);
        largest.cy = std::max(largest.cy, rect.bottom);
    }
    const int margin = UnitsToPixels(window, kPageMargin);
    RECT place, client;
    GetItemRect(window, tabs, &place);
    GetClientRect(window, &client);
    const RECT inside = GetPagePlace(window, tabs, place);
    const int wider = std::max(0, largest.cx + 2 * margin - GetRectWidth(inside));
    const int higher = std::max(0, largest.cy + 2 * margin - GetRectHeight(inside));
    // The row below keeps its distance, and what stands at its right end stays there.
    for (const HWND control : ChildWindows(window)) {
        RECT rect;
        const int id = GetDlgCtrlID(control);
        if (GetParent(control) != window || std::ranges::count(m_pages, control) ||
            !GetItemRect(window, id, &rect) || rect.top < place.bottom)
            continue;
        const int shift = (rect.left + rect.right) / 2 > client.right / 2 ? wider : 0;
        MoveItemToRect(
            window, id,
            {rect.left + shift, rect.top + higher, rect.right + shift, rect.bottom + higher});
    }
    ResizeItem(window, tabs, GetRectWidth(place) + wider, GetRectHeight(place) + higher);
    ResizeWindow(window, client.right + wider, client.bottom + higher);
    const int left = inside.left + margin, top = inside.top + margin;
    for (const HWND page : m_pages) {
        MoveWindowToRect(page, {left, top, left + largest.cx, top + largest.cy});
    }
}

void TabPages::Select(size_t page) {
    SelectTab(m_window, m_tabs, static_cast<int>(page));
    for (size_t i = 0; i < m_pages.size(); ++i)
        ShowWindow(m_pages[i], i == page ? SW_SHOW : SW_HIDE);
}

size_t TabPages::Current() const { return static_cast<size_t>(SelectedTab(m_window, m_tabs)); }

}  // namespace qm
