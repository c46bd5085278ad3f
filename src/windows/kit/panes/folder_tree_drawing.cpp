// Where the rows of a folder tree stand, and how they look.
#include <algorithm>

#include "engine/base/files/file_names.h"
#include "engine/base/geometry/rects.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/kit/panes/folder_tree.h"
#include "windows/kit/panes/pane_drawing.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

// In units.
constexpr int kRowHeight = 20;
constexpr int kMargin = 5;
constexpr int kLevelIndent = 8;
constexpr int kGlyphWidth = 16;
constexpr int kIconWidth = 16;
constexpr int kGap = 5;
constexpr int kTextInset = 2;
constexpr int kLabelPoints = 9;

// Numbers of the small pictures.
constexpr int kOpenedPicture = 437, kClosedPicture = 436, kFilePicture = 61902;

// Used for measuring and for drawing alike; with different styles the label's box wouldn't fit its
// text.
FontStyle StyleOf(const FolderNode& node) {
    return {.italic = node.IsLink() || node.kind == FolderNodeKind::kFavorite};
}

int PictureOf(const FolderNode& node) {
    if (node.kind == FolderNodeKind::kSeparator) return 0;
    return node.kind == FolderNodeKind::kFile ? kFilePicture : kFolderPicture;
}

}  // namespace

int FolderTreeView::RowHeight() const { return Units(kRowHeight); }

RECT FolderTreeView::GetContentRect() const {
    RECT rect;
    GetClientRect(m_item, &rect);
    const RECT& margins = m_place.margins;
    return {rect.left + Units(margins.left), rect.top + Units(margins.top),
            rect.right - Units(margins.right), rect.bottom - Units(margins.bottom)};
}

RECT FolderTreeView::GetInnerRect() const {
    RECT rect = GetContentRect();
    MapRectBetweenWindows(m_item, m_parent, &rect);
    return rect;
}

int FolderTreeView::RowAt(POINT point) const {
    const RECT inner = GetInnerRect();
    // Checked before dividing: a point 5 pixels above the rows would otherwise give -5 / 20, which
    // is 0, and hit the first row. The right and bottom edges no longer belong to the tree.
    if (point.x < inner.left || point.x >= inner.right || point.y < inner.top ||
        point.y >= inner.bottom) {
        return -1;
    }
    // A point 50 pixels below the top, scrolled by 30 with rows 20 high, is in row 80 / 20 = 4.
    // `IsRow` then rules out the empty space below the last row.
    const int row = (point.y - inner.top + m_scroll.position) / RowHeight();
    return m_rows.IsRow(row) ? row : -1;
}

std::string FolderTreeView::LabelOf(const FolderNode& node) const {
    // With the callback, a file "Cards.abc" with 4 entries reads "Cards (4)", and with none just
    // "Cards". Folders keep their full name.
    if (!m_callbacks.countTemplateEntries || node.kind != FolderNodeKind::kFile) return node.name;
    const int count = m_callbacks.countTemplateEntries(node.path);
    const std::string name = SplitPath(node.name).name;
    return count == 0 ? name : name + " (" + std::to_string(count) + ")";
}

// Works for rows out of sight too; their `top` then lies outside the content. At one pixel per
// unit, a row of level 2 has its glyph at 21 to 37, its icon at 42 to 58 and its label from 61 on,
// all counted from the left edge of the content.
FolderTreeView::Cells FolderTreeView::CellsOf(HDC dc, int row) const {
    const FolderNode& node = m_rows[row];
    const RECT content = GetContentRect();
    const int top = content.top + row * RowHeight() - m_scroll.position;
    const int bottom = top + RowHeight();
    Cells cells;
    cells.row = {content.left, top, content.right, bottom};
    int x = content.left + Units(kMargin);
    // A plain list of folders can't be opened, so it needs no room for that.
    if (!m_place.foldersOnly || m_depthLimit) {
        x += Units(node.level * kLevelIndent);
        cells.glyph = {x, top, x + Units(kGlyphWidth), bottom};
        x = cells.glyph.right + Units(kGap);
    }
    cells.icon = {x, top, x + Units(kIconWidth), bottom};
    x = cells.icon.right + Units(kGap) - Units(kTextInset);
    // A separator has no text to measure; its label stays empty.
    if (node.kind == FolderNodeKind::kSeparator) return cells;

    const ScaledFont font(dc, kLabelPoints, StyleOf(node));
    const int width = GetTextExtent(dc, LabelOf(node)).cx + Units(2 * kTextInset);
    // Compared before the label is cut to the content's edge, since afterwards the missing part
    // couldn't be told.
    cells.isTruncated = x + width > content.right;
    cells.label = {x, top, std::min(x + width, content.right), bottom};
    return cells;
}

FolderTreeView::Cells FolderTreeView::CellsOf(int row) const {
    // Needed only to measure the text, for callers that aren't drawing.
    const HDC dc = GetDC(m_item);
    const Cells cells = CellsOf(dc, row);
    ReleaseDC(m_item, dc);
    return cells;
}

void FolderTreeView::Invalidate() const { InvalidateRect(m_item); }

void FolderTreeView::Draw(HDC dc) {
    const RECT content = GetContentRect();
    const int before = SaveDC(dc);
    // Rows at the top and bottom may be only partly in view and would otherwise be painted over
    // the margins. `RestoreDC` lifts the clipping again.
    IntersectClipRect(dc, content);
    FillRect(dc, content, GetSysColorBrush(COLOR_WINDOW));
    const int first = m_scroll.position / RowHeight();
    // The 1 is for a row cut off at the bottom: scrolled by 30, with a height of 100 and rows of
    // 20, `first` is 1 and `end` 7, so rows 1 to 6 are drawn.
    const int end = (m_scroll.position + GetRectHeight(content)) / RowHeight() + 1;
    for (int row = first; row < std::min(end, m_rows.Count()); ++row) DrawRow(dc, row);
    RestoreDC(dc, before);
}

void FolderTreeView::DrawRow(HDC dc, int row) const {
    const FolderNode& node = m_rows[row];
    const Cells cells = CellsOf(dc, row);
    if (node.kind == FolderNodeKind::kSeparator) {
        const int middle = (cells.row.top + cells.row.bottom) / 2;
        FillRect(dc, {cells.row.left, middle, cells.row.right, middle + Units(1)},
                 GetSysColorBrush(COLOR_GRAYTEXT));
        return;
    }
    // In a plain list `CellsOf` leaves the glyph empty, and nothing is drawn for it.
    if (node.IsFolder() && GetRectWidth(cells.glyph) > 0) {
        DrawPaneBitmap(dc, cells.glyph, node.isExpanded ? kOpenedPicture : kClosedPicture);
    }
    DrawPaneBitmap(dc, cells.icon, PictureOf(node));
    // Rows inside a rubber band look selected before they are. The binary search needs `m_marked`
    // in rising order.
    const bool isLit = m_rows.IsSelected(row) || std::ranges::binary_search(m_marked, row);
    if (isLit) FillRect(dc, cells.label, GetSysColorBrush(COLOR_HIGHLIGHT));
    SetTextColor(dc, GetSysColor(isLit ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    SetBkMode(dc, TRANSPARENT);
    const ScaledFont font(dc, kLabelPoints, StyleOf(node));
    RECT text = cells.label;
    text.left += Units(kTextInset);
    DrawText(dc, LabelOf(node), &text, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

HBITMAP FolderTreeView::MakeDragImage(const std::vector<int>& rows, POINT& hotSpot) const {
    constexpr size_t kMostRows = 20;  // more would hide where they are dropped
    std::vector<Cells> cells;
    for (size_t i = 0; i < std::min(rows.size(), kMostRows); ++i) cells.push_back(CellsOf(rows[i]));
    int width = 1;
    // Measured from icon to label end, without the indent, since rows of different levels stand
    // flush left in the image.
    for (const Cells& row : cells) width = std::max(width, row.label.right - row.icon.left);
    const int height = RowHeight() * static_cast<int>(cells.size());
    const HBITMAP image = CreateBitmap(width, height);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, image);
    FillRect(dc, {0, 0, width, height}, GetSysColorBrush(COLOR_HIGHLIGHT));
    SetTextColor(dc, GetSysColor(COLOR_HIGHLIGHTTEXT));
    SetBkMode(dc, TRANSPARENT);
    for (size_t i = 0; i < cells.size(); ++i) {
        const int top = static_cast<int>(i) * RowHeight();
        const FolderNode& node = m_rows[rows[i]];
        const ScaledFont font(dc, kLabelPoints, StyleOf(node));
        DrawPaneBitmap(dc, {0, top, Units(kIconWidth), top + RowHeight()}, PictureOf(node));
        // The same distance from the icon as in the tree: there the label starts `kTextInset`
        // early and the text is moved in by as much.
        RECT text{Units(kIconWidth + kGap), top, width, top + RowHeight()};
        DrawText(dc, LabelOf(node), &text,
                 DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    }
    DeleteDC(dc);
    // The cursor holds the image at the middle of the first row's icon.
    hotSpot = {Units(kIconWidth) / 2, RowHeight() / 2};
    return image;
}

// --- Scrolling ------------------------------------------------------------------------------

void FolderTreeView::RowsChanged() {
    HideLabelTip();
    OnSize();
}

void FolderTreeView::OnSize() {
    const int view = GetRectHeight(GetContentRect());
    m_scroll.line = RowHeight();
    // A page is a number of whole rows, at least one: a view of 110 pixels with rows of 20 gives
    // 100, and one of 10 gives 20.
    m_scroll.page = std::max(view / RowHeight(), 1) * RowHeight();
    // A hidden tree still updates its own steps but leaves the bar it shares with others alone.
    if (!m_isShown) return;
    ShowScrollAxis(GetDlgItem(m_parent, m_place.scrollBar), m_rows.Count() * RowHeight(), view,
                   m_scroll);
    Invalidate();
}

void FolderTreeView::ScrollTo(int position) {
    m_scroll.position = position;
    HideLabelTip();
    OnSize();
}

bool FolderTreeView::HandleScrollMessage(int code, HWND bar) {
    // A false answer tells the caller that the bar isn't this tree's.
    if (!bar || bar != GetDlgItem(m_parent, m_place.scrollBar)) return false;
    if (FollowScrollBar(bar, code, m_scroll)) {
        HideLabelTip();
        Invalidate();
    }
    return true;
}

bool FolderTreeView::TurnWheel(double notches) {
    constexpr int kRowsOfNotch = 3;
    // Positive notches lead towards the first row: one notch with rows 20 high is 60 pixels, half
    // a notch 30.
    ScrollTo(m_scroll.position - static_cast<int>(notches * kRowsOfNotch * RowHeight()));
    return true;
}

}  // namespace qm
