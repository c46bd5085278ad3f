#include "windows/kit/places/control_places.h"

#include <algorithm>
#include <limits>

#include "engine/base/geometry/rects.h"
#include "platform/dialog.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

// Far beyond every screen, so that the place tells what is hidden.
constexpr int kOffscreen = 16000;
constexpr int kHiddenRow = 10000;

RECT PlaceInParent(HWND control) {
    RECT rect;
    if (!GetWindowRect(control, &rect)) return {};
    MapRectBetweenWindows(nullptr, GetParent(control), &rect);
    return rect;
}

// The window's own controls, without what stands in pages inside it.
std::vector<HWND> VisibleChildren(HWND window) {
    std::vector<HWND> children = ChildWindows(window);
    std::erase_if(children, [window](HWND child) {
        return GetParent(child) != window || IsItemOffscreen(child);
    });
    return children;
}

void MoveTo(HWND control, const RECT& rect) {
    MoveWindow(control, rect.left, rect.top, GetRectWidth(rect), GetRectHeight(rect));
}

void MoveUp(HWND control, int distance) {
    RECT rect = PlaceInParent(control);
    rect.top -= distance;
    rect.bottom -= distance;
    MoveTo(control, rect);
}

void MoveRight(HWND control, int distance) {
    RECT rect = PlaceInParent(control);
    rect.left += distance;
    rect.right += distance;
    MoveTo(control, rect);
}

bool IsHidden(const LayoutEntry& entry) { return entry.current.left >= kHiddenRow; }

void CloseGapBelowItemBy(HWND window, int item, int distance) {
    const HWND control = GetDlgItem(window, item);
    if (!control) return;
    const int top = PlaceInParent(control).top;
    for (HWND child : VisibleChildren(window)) {
        if (PlaceInParent(child).top > top) MoveUp(child, distance);
    }
}

bool ShowHiddenItem(HWND control) {
    const bool wasHidden = IsItemOffscreen(control);
    if (wasHidden) MoveRight(control, -kOffscreen);
    ShowWindow(control, SW_SHOW);
    return !wasHidden;
}

}  // namespace

bool HideItemOffscreen(HWND control) {
    const bool wasHidden = IsItemOffscreen(control);
    if (!wasHidden) MoveRight(control, kOffscreen);
    ShowWindow(control, SW_HIDE);
    return wasHidden;
}

bool IsItemOffscreen(HWND control) { return PlaceInParent(control).left >= kOffscreen; }

void ShowItemUnlessOffscreen(HWND window, int item, bool show) {
    const HWND control = GetDlgItem(window, item);
    if (PlaceInParent(control).left >= kHiddenRow) return;
    ShowWindow(control, show ? SW_SHOW : SW_HIDE);
}

void CloseGapBelowItem(HWND window, int item) {
    const int top = PlaceInParent(GetDlgItem(window, item)).top;
    int distance = std::numeric_limits<int>::max();
    for (HWND child : VisibleChildren(window)) {
        const int below = PlaceInParent(child).top - top;
        if (below > 0) distance = std::min(distance, below);
    }
    if (distance != std::numeric_limits<int>::max()) CloseGapBelowItemBy(window, item, distance);
}

void FitWindowToChildren(HWND window, int margin, Fit fit) {
    int right = 0, bottom = 0;
    for (HWND child : VisibleChildren(window)) {
        const RECT rect = PlaceInParent(child);
        if (GetRectWidth(rect) <= 0 || GetRectHeight(rect) <= 0) continue;
        right = std::max(right, rect.right);
        bottom = std::max(bottom, rect.bottom);
    }
    RECT client;
    if (right == 0 || bottom == 0 || !GetClientRect(window, &client)) return;
    ResizeWindow(window, fit == Fit::kHeight ? client.right : right + margin, bottom + margin);
}

void FitDialogHeight(HWND dialog) {
    constexpr int kMargin = 10;  // template units
    FitWindowToChildren(dialog, UnitsToPixels(dialog, kMargin), Fit::kHeight);
}

LayoutTable::LayoutTable(std::initializer_list<int> ids)
    : LayoutTable(std::span<const int>(ids.begin(), ids.size())) {}

LayoutTable::LayoutTable(std::span<const int> ids) {
    for (int id : ids) {
        if (id > 0) m_entries.push_back({id});
    }
}

LayoutTable LayoutTable::OfVisibleChildren(HWND window) {
    std::vector<int> ids;
    for (HWND child : VisibleChildren(window)) ids.push_back(GetDlgCtrlID(child));
    LayoutTable table(ids);
    table.CollectControlRects(window);
    return table;
}

RECT LayoutTable::CollectControlRects(HWND window) {
    RECT all;
    for (LayoutEntry& entry : m_entries) {
        if (GetItemRect(window, entry.id, &entry.designed)) all = JoinRects(all, entry.designed);
    }
    Reset();
    return all;
}

void LayoutTable::Reset() {
    for (LayoutEntry& entry : m_entries) entry.current = entry.designed;
}

void LayoutTable::Apply(HWND window) const {
    for (const LayoutEntry& entry : m_entries) {
        const HWND control = GetDlgItem(window, entry.id);
        if (!control) continue;
        if (IsHidden(entry)) {
            if (!IsItemOffscreen(control)) HideItemOffscreen(control);
            continue;
        }
        if (IsItemOffscreen(control)) ShowHiddenItem(control);
        if (PlaceInParent(control) != entry.current) MoveTo(control, entry.current);
    }
}

LayoutEntry* LayoutTable::FindEntry(int id) {
    const auto found =
        std::find_if(m_entries.begin(), m_entries.end(),
                     [id](const LayoutEntry& entry) { return id > 0 && entry.id == id; });
    return found == m_entries.end() ? nullptr : &*found;
}

const LayoutEntry* LayoutTable::Find(int id) const {
    return const_cast<LayoutTable*>(this)->FindEntry(id);
}

RECT LayoutTable::GetRect(int id) const {
    const LayoutEntry* entry = Find(id);
    return entry ? entry->current : RECT{};
}

void LayoutTable::SetRect(int id, const RECT& rect) {
    if (LayoutEntry* entry = FindEntry(id)) entry->current = rect;
}

void LayoutTable::AdjustRect(int id, int left, int top, int right, int bottom) {
    LayoutEntry* entry = FindEntry(id);
    if (!entry) return;
    RECT& rect = entry->current;
    rect = {rect.left + left, rect.top + top, rect.right + right, rect.bottom + bottom};
    rect.right = std::max(rect.right, rect.left);
    rect.bottom = std::max(rect.bottom, rect.top);
}

void LayoutTable::MarkHidden(int id) {
    LayoutEntry* entry = FindEntry(id);
    if (!entry || IsHidden(*entry)) return;
    entry->current.left += kHiddenRow;
    entry->current.right += kHiddenRow;
}

int LayoutTable::PullUp(int id, int distance) {
    const LayoutEntry* row = Find(id);
    if (!row) return 0;
    std::vector<LayoutEntry*> below;
    int nearest = std::numeric_limits<int>::max();
    for (LayoutEntry& entry : m_entries) {
        if (IsHidden(entry) || entry.current.top <= row->current.top) continue;
        below.push_back(&entry);
        nearest = std::min(nearest, entry.current.top - row->current.top);
    }
    if (below.empty()) return 0;
    if (distance == 0) distance = nearest;
    for (LayoutEntry* entry : below) {
        entry->current.top -= distance;
        entry->current.bottom -= distance;
    }
    return distance;
}

void LayoutTable::HideRow(std::initializer_list<int> row) {
    HideRow(std::span(row.begin(), row.size()));
}

void LayoutTable::HideRow(std::span<const int> row) {
    for (const int id : row) MarkHidden(id);
    PullUp(row.front());
}

SIZE LayoutTable::GetExtent(int marginX, int marginY, std::span<const int> excluded) const {
    SIZE extent;
    for (const LayoutEntry& entry : m_entries) {
        if (IsHidden(entry) ||
            std::find(excluded.begin(), excluded.end(), entry.id) != excluded.end()) {
            continue;
        }
        extent.cx = std::max(extent.cx, entry.current.right);
        extent.cy = std::max(extent.cy, entry.current.bottom);
    }
    return {extent.cx + marginX, extent.cy + marginY};
}

}  // namespace qm
