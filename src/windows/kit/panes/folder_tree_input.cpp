// Mouse and keys in a folder tree.
#include <algorithm>
#include <chrono>
#include <cstdlib>

#include "engine/base/geometry/rects.h"
#include "platform/transfer.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/panes/folder_tree.h"

namespace qm {
// --- Clicks ---------------------------------------------------------------------------------

bool FolderTreeView::OnLButtonDown(POINT point, bool isDoubleClick) {
    if (!IsPointInRect(point, GetInnerRect())) return false;
    SetFocus(m_item);
    HideLabelTip();
    POINT onItem = point;
    MapWindowPoints(m_parent, m_item, &onItem, 1);
    const int row = RowAt(point);
    const Cells cells = row >= 0 ? CellsOf(row) : Cells();
    const bool isOnName = IsPointInRect(onItem, cells.icon) || IsPointInRect(onItem, cells.label);
    if (row >= 0 && m_rows[row].IsFolder() && IsPointInRect(onItem, cells.glyph)) {
        ToggleExpand(row);
    } else if (row >= 0 && m_rows[row].kind == FolderNodeKind::kSeparator) {
        m_lastClick = {-1000, -1000};
    } else if (isOnName) {
        const bool isSecond = IsDoubleClick(point, isDoubleClick || RepeatsLastClick(point));
        m_lastClick = isSecond ? POINT{-1000, -1000} : point;
        m_lastClickTime = std::chrono::steady_clock::now();
        const bool opens = m_rows[row].kind != FolderNodeKind::kFile;
        if (!isSecond) {
            SelectNode(row);
        } else if (opens && m_place.foldersOnly) {
            RenameNode(row);
        } else if (opens) {
            OpenNode(row);
        }
    } else if (m_choosesOne) {
        DeselectAll();
    } else if (!m_place.foldersOnly) {
        RubberBandSelect(point, IsKeyDown(VK_SHIFT));
    }
    if (m_rows.Selected().empty() && m_callbacks.nothingSelected) m_callbacks.nothingSelected();
    return true;
}

// Some desktops give people less time than this, and a drag that didn't begin takes the second
// click of a double click away.
bool FolderTreeView::RepeatsLastClick(POINT point) const {
    constexpr int kDistance = 5;
    constexpr std::chrono::milliseconds kTime(250);
    return std::abs(point.x - m_lastClick.x) <= Units(kDistance) &&
           std::abs(point.y - m_lastClick.y) <= Units(kDistance) &&
           std::chrono::steady_clock::now() - m_lastClickTime < kTime;
}

void FolderTreeView::SelectByMouse(int row, bool shift, bool ctrl) {
    if (shift && !m_place.foldersOnly) {
        const int anchor = m_rows.Selected().empty() ? 0 : m_rows.Selected().front();
        m_rows.SelectRange(anchor, row);
    } else if (ctrl && !m_place.foldersOnly) {
        m_rows.Select(row, !m_rows.IsSelected(row));
    } else if (!m_rows.IsSelected(row)) {
        m_rows.SelectOnly(row);
    }
}

void FolderTreeView::SelectNode(int row) {
    const bool shift = !m_choosesOne && IsKeyDown(VK_SHIFT);
    const bool ctrl = !m_choosesOne && IsKeyDown(VK_CONTROL);
    const FolderNode node = m_rows[row];
    SelectByMouse(row, shift, ctrl);
    m_anchor = row;
    Invalidate();
    if (node.kind != FolderNodeKind::kFile) ChooseFolderPath(node.FolderPath());
    if ((!m_choosesOne && StartDrag()) || shift || ctrl) return;
    // The owner may have changed the rows meanwhile.
    if (!m_rows.IsRow(row) || m_rows[row].path != node.path) row = m_rows.FindPath(node.path);
    m_rows.SelectOnly(row);
    Invalidate();
    if (node.IsFolder() && m_callbacks.folderClicked) m_callbacks.folderClicked();
    if (!node.IsFolder() && m_callbacks.fileClicked) m_callbacks.fileClicked(node.path);
}

bool FolderTreeView::RubberBandSelect(POINT start, bool additive) {
    if (!additive) DeselectAll();
    MapWindowPoints(m_parent, m_item, &start, 1);
    const RECT content = GetContentRect();
    FollowDrag(m_item, start, [&](POINT now) {
        RECT band{std::min(start.x, now.x), std::min(start.y, now.y), std::max(start.x, now.x) + 1,
                  std::max(start.y, now.y) + 1};
        ClipRect(band, content);
        std::vector<int> marked;
        const int end = (m_scroll.position + GetRectHeight(content)) / RowHeight() + 1;
        for (int row = m_scroll.position / RowHeight(); row < std::min(end, m_rows.Count());
             ++row) {
            const Cells cells = CellsOf(row);
            const bool isRow = m_rows[row].kind != FolderNodeKind::kSeparator;
            if (isRow && (DoRectsMeet(cells.icon, band) || DoRectsMeet(cells.label, band)))
                marked.push_back(row);
        }
        if (marked != m_marked) {
            m_marked = std::move(marked);
            Invalidate();
        }
        ClearOverlay(m_item);
        const HDC dc = GetOverlayDC(m_item);
        FrameRect(dc, band, GetSysColorBrush(COLOR_HIGHLIGHT));
        ReleaseDC(m_item, dc);
    });
    ClearOverlay(m_item);
    for (const int row : m_marked) m_rows.Select(row);
    const bool hasSelected = !m_marked.empty();
    m_marked.clear();
    Invalidate();
    return hasSelected;
}

// --- Drags ----------------------------------------------------------------------------------

bool FolderTreeView::StartDrag() {
    constexpr int kOffset = 10;  // of each further picture from the one before, in units
    const bool takesFiles = m_rows.CountSelected(FolderNodeKind::kFile) > 0;
    if (!takesFiles && m_rows.CountSelected(FolderNodeKind::kFolder) != 1) return false;
    if (!DragDetect(m_item, GetCursorPos())) return false;
    const FolderNodeKind kind = takesFiles ? FolderNodeKind::kFile : FolderNodeKind::kFolder;
    FolderDrag drag;
    std::vector<int> rows;
    for (const int row : m_rows.Selected()) {
        if (m_rows[row].kind != kind) continue;
        const int offset = -static_cast<int>(rows.size()) * Units(kOffset);
        drag.pictures.push_back({.path = m_rows[row].path, .offset = {offset, offset}});
        rows.push_back(row);
    }
    drag.image = MakeDragImage(rows, drag.hotSpot);
    drag.window = m_item;
    drag.isFolder = !takesFiles;
    if (m_callbacks.drag) {
        m_callbacks.drag(drag);
    } else {
        DragPictures(m_item, drag.pictures, DROPEFFECT_COPY | DROPEFFECT_MOVE, drag.image,
                     drag.hotSpot);
    }
    DeleteObject(drag.image);
    return true;
}

unsigned DragPictures(HWND window, const std::vector<ListedPicture>& pictures, unsigned allowed,
                      HBITMAP image, POINT hotSpot) {
    return DoDragDrop(window, {{std::string(kPictureListFormat), WritePictureList(pictures)}},
                      allowed, image, hotSpot);
}

std::optional<FolderTreeView::DropPlace> FolderTreeView::DropTargetAt(POINT point) const {
    int row = RowAt(point);
    if (row < 0 || m_rows[row].kind == FolderNodeKind::kSeparator) return {};
    if (m_rows[row].kind == FolderNodeKind::kFile) {
        row = m_rows.ParentOf(row);
        if (row < 0) return {};
    }
    const RECT content = GetContentRect();
    const RECT mark = CellsOf(row).row;
    const bool isSeen = mark.top >= content.top && mark.bottom <= content.bottom;
    return DropPlace{m_rows[row].FolderPath(), isSeen ? mark : RECT()};
}

std::optional<std::string> FolderTreeView::GetPathAt(POINT point) const {
    const int row = RowAt(point);
    if (row < 0 || m_rows[row].path.empty()) return {};
    return m_rows[row].path;
}

// --- Tooltip --------------------------------------------------------------------------------

bool FolderTreeView::OnMouseMove(POINT point) {
    constexpr int kLongestLine = 500;
    const int row = RowAt(point);
    const Cells cells = row >= 0 ? CellsOf(row) : Cells();
    POINT onItem = point;
    MapWindowPoints(m_parent, m_item, &onItem, 1);
    if (!cells.isTruncated || !IsPointInRect(onItem, cells.label)) {
        HideLabelTip();
    } else if (row != m_tipRow) {
        m_tipRow = row;
        POINT place{cells.label.left, cells.label.top};
        ClientToScreen(m_item, &place);
        ShowTip(m_item, place, LabelOf(m_rows[row]), Units(kLongestLine));
    }
    return IsPointInRect(point, GetInnerRect());
}

void FolderTreeView::HideLabelTip() {
    if (m_tipRow >= 0) HideTip();
    m_tipRow = -1;
}

// --- Keys -----------------------------------------------------------------------------------

bool FolderTreeView::OnKeyDown(int key) {
    const std::vector<int>& selected = m_rows.Selected();
    if (m_rows.Count() == 0 || m_choosesOne) return false;
    if (key == VK_UP || key == VK_DOWN) {
        return MoveSelection(key == VK_DOWN, IsKeyDown(VK_SHIFT) && !m_place.foldersOnly);
    }
    if (selected.size() != 1) return false;
    const int row = selected.front();
    const FolderNode& node = m_rows[row];
    if (key == VK_RIGHT && node.IsFolder() && !node.isExpanded) {
        ToggleExpand(row);
        return true;
    }
    if (key != VK_LEFT) return false;
    if (node.isExpanded) {
        ToggleExpand(row);
        return true;
    }
    const int parent = m_rows.ParentOf(row);
    if (parent < 0) return false;
    m_rows.SelectOnly(parent);
    m_anchor = parent;
    KeepVisible(parent);
    return true;
}

bool FolderTreeView::MoveSelection(bool down, bool shift) {
    const std::vector<int>& selected = m_rows.Selected();
    const auto next = [&](int row) {
        return m_rows.FindNextOfKind(row, FolderNodeKind::kFolder, FolderNodeKind::kFile, down);
    };
    int target;
    if (selected.empty()) {
        target = next(m_scroll.position / RowHeight());
    } else if (shift && selected.size() > 1 &&
               m_anchor == (down ? selected.front() : selected.back())) {
        // Back towards where the selection began.
        m_rows.Select(m_anchor, false);
        target = down ? selected.front() : selected.back();
    } else {
        target = next(down ? selected.back() + 1 : selected.front() - 1);
    }
    if (target < 0) return false;
    if (!shift) m_rows.DeselectAll();
    m_rows.Select(target);
    m_anchor = target;
    KeepVisible(target);
    return true;
}

void FolderTreeView::KeepVisible(int row) {
    const int view = GetRectHeight(GetContentRect()) / RowHeight();  // whole rows
    const int top = row * RowHeight();
    if (top < m_scroll.position || top + RowHeight() > m_scroll.position + view * RowHeight()) {
        ScrollTo(std::max(row - (view - 1) / 2, 0) * RowHeight());
    }
    Invalidate();
}

}  // namespace qm
