/*
 * Holds the pictures of a view and does what doesn't depend on where they come from: places,
 * scrolling, drawing, selection, mouse and thumbnails. Cells are stored in content coordinates,
 * which don't change with scrolling; mouse points are converted on the way in and rectangles on
 * the way out. Two tables, for paths and for twin names, are emptied on changes and filled again
 * when needed, while two counters follow thumbnails and missing images. So a change to one picture
 * goes through Change, and a change to the list ends in PicturesChanged. The owner learns of
 * events through callbacks, any of which may be unset.
 */
#include "windows/lighttable/picture_view.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/geometry/rects.h"
#include "engine/formats/file_kinds.h"
#include "engine/lighttable/album_export.h"
#include "platform/transfer.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/panes/pane_drawing.h"
#include "windows/lighttable/picture_cells.h"

namespace qm {

PictureView::PictureView(HWND parent, int item, PaneKind kind, const CellLook& look)
    : PaneControl(parent, item, kind, PaneBorder::kRaised), m_look(look) {
    constexpr int kMany = 100;
    // Measured over 100 units to keep the fraction: if these are 125 pixels the scale is 1.25,
    // while a single unit would be rounded to a whole pixel.
    m_look.scale = UnitsToPixels(Item(), kMany) / double{kMany};
}

// --- Pictures -------------------------------------------------------------------------------

void PictureView::SetPictures(std::vector<PictureItem> pictures) {
    const bool wasHovering = m_isHovering;
    // Whoever follows the mouse was given a pointer into the old list, so the hover must end
    // before that list is replaced.
    EndHover();
    m_pictures = std::move(pictures);
    PicturesChanged();
    // The mouse may rest on a picture while its folder is read anew.
    if (wasHovering) Hover(CursorInWindow(GetParentWindow()));
}

std::vector<PictureItem>& PictureView::MutablePictures() { return m_pictures; }

void PictureView::PicturesChanged() {
    // Both tables hold positions in the list, which are wrong once pictures come, go or move. The
    // counters start again from zero, so whatever was counted before doesn't matter here.
    m_places.clear();
    m_hasTwin.clear();
    m_thumbnails = m_missing = 0;
    for (const PictureItem& picture : m_pictures) CountIn(picture, 1);
    UpdateScrollBars();
    Redraw();
    NotifyChanged();
    if (m_callbacks.thumbnailsWanted) m_callbacks.thumbnailsWanted();
}

// Called with -1 before a picture changes and with 1 afterwards, so the totals follow whatever the
// change did. A change outside such a pair leaves them wrong.
void PictureView::CountIn(const PictureItem& picture, int times) {
    if (picture.GetThumbnail()) m_thumbnails += times;
    if (picture.NeedsLoad()) m_missing += times;
}

void PictureView::NotifyChanged() const {
    if (m_callbacks.changed) m_callbacks.changed();
}

int PictureView::FindPath(const std::string& path) const {
    // An empty table means that it hasn't been filled since the last change of the list. A path
    // can stand in it more than once, and then one of its positions is returned.
    if (m_places.empty()) {
        for (int n = 0; n < Count(); ++n) m_places.emplace((*this)[n].path, n);
    }
    const auto found = m_places.find(path);
    return found == m_places.end() ? -1 : found->second;
}

void PictureView::Change(int n, const std::function<void(PictureItem&)>& change) {
    PictureItem& picture = m_pictures[n];
    // A copy, because the change may give the picture another path, and the old one is needed to
    // find its entry.
    const std::string path = picture.path;
    CountIn(picture, -1);
    change(picture);
    CountIn(picture, 1);
    if (picture.path != path) FollowPath(n, path);
    // A move to another folder under the same file name can't make or end a twin, so the table is
    // kept then.
    if (ExtractPathFileName(picture.path) != ExtractPathFileName(path)) m_hasTwin.clear();
    RedrawPicture(n);
}

// Thousands change one after the other while they are copied.
void PictureView::FollowPath(int n, const std::string& before) {
    // Corrects one entry instead of emptying the table, which the next FindPath would have to fill
    // from the whole list. An empty table needs nothing, as it will be built from the new paths.
    if (m_places.empty()) return;
    const auto [first, last] = m_places.equal_range(before);
    // Other pictures may share the old path, so the entry is chosen by its position too.
    const auto old =
        std::find_if(first, last, [&](const auto& place) { return place.second == n; });
    if (old != last) m_places.erase(old);
    m_places.emplace((*this)[n].path, n);
}

void PictureView::RemovePictures(const std::function<bool(const PictureItem&)>& isRemoved) {
    // Comes first because erasing moves the pictures that the hover's pointer leads to.
    EndHover();
    if (std::erase_if(m_pictures, isRemoved) == 0) return;
    PicturesChanged();
    ShowAnyPicture();
}

void PictureView::RedrawPicture(int n) { Redraw(FromContent((*this)[n].cellRect)); }

void PictureView::SetSizeClass(int sizeClass) {
    if (m_look.sizeClass == sizeClass) return;
    m_look.sizeClass = sizeClass;
    Arrange();
}

void PictureView::PlacePicture(PictureItem& picture, POINT corner) const {
    const SIZE cell = Grid().cell;
    picture.cellRect = {corner.x, corner.y, corner.x + cell.cx, corner.y + cell.cy};
    picture.pictureRect = PictureFromCell(picture.cellRect, m_look);
}

std::vector<RECT> PictureView::Cells() const {
    std::vector<RECT> cells;
    for (const PictureItem& picture : m_pictures) cells.push_back(picture.cellRect);
    return cells;
}

std::vector<RECT> PictureView::SelectableCells() const {
    std::vector<RECT> cells;
    // Pictures that can't be selected get an empty rectangle rather than being left out, so the
    // indices still fit the list.
    for (const PictureItem& picture : m_pictures)
        cells.push_back(picture.IsSelectable() ? picture.cellRect : RECT());
    return cells;
}

std::vector<size_t> PictureView::ReadingOrder() const { return qm::ReadingOrder(Cells()); }

// --- Places ---------------------------------------------------------------------------------

SIZE PictureView::ViewSize() const {
    const RECT content = GetContentRect();
    return {GetRectWidth(content), GetRectHeight(content)};
}

POINT PictureView::ToContent(POINT point) const {
    const RECT inner = GetInnerRect();
    // With the inner edge at 20 and the view scrolled by 300, a point at 50 in the parent lies at
    // 330 in the content.
    return {point.x - inner.left + GetScrollPos(kHorizontal),
            point.y - inner.top + GetScrollPos(kVertical)};
}

RECT PictureView::FromContent(const RECT& rect) const {
    const RECT content = GetContentRect();
    const int dx = content.left - GetScrollPos(kHorizontal),
              dy = content.top - GetScrollPos(kVertical);
    return {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

int PictureView::PictureAt(POINT inParent) const {
    if (!IsPointInRect(inParent, GetInnerRect())) return -1;
    const POINT point = ToContent(inParent);
    // Searched from the end because DrawContent paints in list order: where cells overlap, the
    // last one lies on top and gets the click.
    for (int n = Count() - 1; n >= 0; --n) {
        const PictureItem& picture = (*this)[n];
        if (!picture.waitsForCopy && IsPointInRect(point, picture.cellRect)) return n;
    }
    return -1;
}

RECT PictureView::ViewInContent() const {
    const int left = GetScrollPos(kHorizontal), top = GetScrollPos(kVertical);
    const SIZE size = ViewSize();
    return {left, top, left + size.cx, top + size.cy};
}

void PictureView::ShowPicture(int n) {
    const RECT& cell = (*this)[n].cellRect;
    const SIZE view = ViewSize();
    const int gap = Grid().gap;
    // Scrolls no further than needed and leaves a gap beside the cell. With position 300, room 400
    // and gap 10, a cell from 650 to 750 moves the view to 360 and one from 200 to 300 moves it to
    // 190. A cell that is larger than the view and begins before it is aligned at its start.
    const auto moved = [gap](int position, int room, int from, int to) {
        if (from < position) return std::max(from - gap, 0);
        return to > position + room ? std::max(to + gap - room, 0) : position;
    };
    for (const ScrollDirection direction : {kVertical, kHorizontal}) {
        if (!ScrollBar(direction)) continue;
        const int old = GetScrollPos(direction);
        const int position = direction == kVertical ? moved(old, view.cy, cell.top, cell.bottom)
                                                    : moved(old, view.cx, cell.left, cell.right);
        if (position != old) SetScrollPos(direction, position);
    }
}

void PictureView::ShowAnyPicture() {
    const RECT view = ViewInContent();
    const auto isShown = [&](const PictureItem& picture) {
        return !picture.waitsForCopy && DoRectsMeet(picture.cellRect, view);
    };
    // A view without height can't show anything, so no scrolling is tried for it.
    if (GetRectHeight(view) <= 0 || std::ranges::any_of(m_pictures, isShown)) return;
    const auto distance = [&](const PictureItem& picture) {
        const RECT& cell = picture.cellRect;
        // False sorts before true, so a waiting picture comes out nearest just when all of them
        // wait. The check below then leaves the view where it is.
        return std::pair(picture.waitsForCopy,
                         std::abs(cell.top - view.top) + std::abs(cell.left - view.left));
    };
    const auto nearest = std::ranges::min_element(m_pictures, {}, distance);
    if (nearest != m_pictures.end() && !nearest->waitsForCopy)
        ShowPicture(static_cast<int>(nearest - m_pictures.begin()));
}

// --- Scrolling ------------------------------------------------------------------------------

SIZE PictureView::GetContentSize() const {
    SIZE size;
    for (const PictureItem& picture : m_pictures) {
        size.cx = std::max(size.cx, picture.cellRect.right);
        size.cy = std::max(size.cy, picture.cellRect.bottom);
    }
    // Adds the gap behind the last cells to the right and below. An empty view gets none and so
    // has nothing to scroll.
    if (!m_pictures.empty()) size = {size.cx + Grid().gap, size.cy + Grid().gap};
    return size;
}

void PictureView::ComputeScrollSteps() {
    const SIZE pitch = Grid().Pitch(), view = ViewSize();
    const auto set = [](ScrollAxis& axis, int step, int room) {
        axis.line = step;
        // A page is a whole number of steps, so rows aren't cut differently after paging: a room
        // of 400 with a step of 150 gives 300. A view smaller than one step still moves by one.
        axis.page = std::max(room / step, 1) * step;
    };
    set(Axis(kVertical), pitch.cy, view.cy);
    set(Axis(kHorizontal), pitch.cx, view.cx);
}

void PictureView::OnScroll() {
    Redraw();
    if (m_callbacks.thumbnailsWanted) m_callbacks.thumbnailsWanted();
}

// --- Drawing --------------------------------------------------------------------------------

bool PictureView::HasTwin(size_t n) {
    // The sizes differ after the table was emptied, which is the sign to build it again. Looking
    // for twins compares the whole list, so it isn't done for each cell drawn.
    if (m_hasTwin.size() != m_pictures.size()) {
        std::vector<std::string> names;
        for (const PictureItem& picture : m_pictures)
            names.push_back(ExtractPathFileName(picture.path));
        m_hasTwin = MarkDuplicateNames(names);
    }
    return m_hasTwin[n];
}

void PictureView::DrawContent(HDC dc) {
    const ScaledFont font(dc, kCellLabelPoints);
    const RECT view = ViewInContent();
    for (size_t n = 0; n < m_pictures.size(); ++n) {
        const PictureItem& picture = m_pictures[n];
        if (picture.waitsForCopy || !DoRectsMeet(picture.cellRect, view)) continue;
        DrawPictureCell(dc, picture, m_look, FromContent(picture.cellRect), HasTwin(n));
    }
}

// --- Selection ------------------------------------------------------------------------------

void PictureView::SelectWhere(const std::function<bool(const PictureItem&)>& isSelected) {
    for (int n = 0; n < Count(); ++n) {
        PictureItem& picture = m_pictures[n];
        const bool before = picture.IsSelected();
        const bool isWanted = isSelected(picture);
        if (isWanted) picture.ExpectImage();
        picture.SetSelected(isWanted);
        // Compared with what the picture reports afterwards, so cells whose state stays the same
        // aren't painted again.
        if (picture.IsSelected() != before) RedrawPicture(n);
    }
}

void PictureView::SelectHere(const std::function<bool(const PictureItem&)>& isSelected) {
    // Told before anything changes, while NotifyChanged follows when the new selection stands.
    if (m_callbacks.selecting) m_callbacks.selecting();
    SelectWhere(isSelected);
    NotifyChanged();
}

void PictureView::SelectAll() {
    SelectHere([](const PictureItem&) { return true; });
}

void PictureView::DeselectAll() {
    // Unlike SelectAll this calls neither callback, so a caller that wants the change known must
    // tell it.
    SelectWhere([](const PictureItem&) { return false; });
}

void PictureView::SelectOnly(int n) {
    // The picture is recognized by its address, which holds because SelectWhere doesn't add or
    // move any. With -1 there is no such address, and everything is deselected.
    const PictureItem* const only = n >= 0 ? &(*this)[n] : nullptr;
    SelectWhere([only](const PictureItem& picture) { return &picture == only; });
}

int PictureView::FirstSelected() const {
    const auto found = std::ranges::find_if(m_pictures, &PictureItem::IsSelected);
    return found == m_pictures.end() ? -1 : static_cast<int>(found - m_pictures.begin());
}

int PictureView::CountWhere(const std::function<bool(const PictureItem&)>& counts) const {
    return static_cast<int>(std::ranges::count_if(m_pictures, counts));
}

int PictureView::CountSelected() const { return CountWhere(&PictureItem::IsSelected); }

std::vector<std::string> PictureView::SelectedPaths() const {
    std::vector<std::string> paths;
    for (const size_t n : ReadingOrder()) {
        if (m_pictures[n].IsSelected()) paths.push_back(m_pictures[n].path);
    }
    return paths;
}

bool PictureView::AreSelectedJpeg() const {
    const auto isOther = [](const PictureItem& picture) {
        return picture.IsSelected() && ImageFileKindByName(picture.path) != FileKind::kJpeg;
    };
    // False without a selection, which none_of alone would accept.
    return FirstSelected() >= 0 && std::ranges::none_of(m_pictures, isOther);
}

void PictureView::SelectByMouse(int hit, bool shift, bool ctrl) {
    if (shift) {
        // The range runs from the first selected picture to the one clicked. With 3 to 7 selected,
        // a click on 5 leaves 3 to 5, and a click on 1 gives 1 to 7, as the old end stays when the
        // click isn't behind the start. Without a selection the clicked picture is the whole
        // range.
        int first = FirstSelected(), last = first;
        for (int n = std::max(first, 0); n < Count(); ++n) {
            if ((*this)[n].IsSelected()) last = n;
        }
        if (first < 0) first = last = hit;
        if (hit > first) {
            last = hit;
        } else {
            first = hit;
        }
        const PictureItem* const start = m_pictures.data();
        SelectWhere([=](const PictureItem& picture) {
            // The pictures lie one behind the other in memory, so the distance from the first is
            // the index.
            return &picture - start >= first && &picture - start <= last;
        });
    } else if (ctrl) {
        Change(hit, [](PictureItem& picture) { picture.SetSelected(!picture.IsSelected()); });
    } else if ((*this)[hit].IsSelectable()) {
        // A plain click on a picture that can't be selected leaves the selection alone.
        SelectOnly(hit);
    }
}

bool PictureView::MoveSelection(Direction direction) {
    std::vector<RECT> selected = SelectableCells();
    for (int n = 0; n < Count(); ++n) {
        // Empties the cells of unselected pictures, so the search for the edge starts from the
        // selection alone.
        if (!(*this)[n].IsSelected()) selected[n] = {};
    }
    const int from = FindEdgePicture(selected, direction);
    // False says that there was no selection to move. At the edge of the list the answer is still
    // true, though nothing moves.
    if (from < 0) return false;
    int next = FindNextCell(SelectableCells(), (*this)[from].cellRect, direction);
    const bool isSideways = direction == Direction::kLeft || direction == Direction::kRight;
    // In an ordered view, left and right go on past the end of a row: from the last of four in a
    // row, index 3, the right key leads to index 4. Pictures that can't be selected are skipped,
    // and running off either end leaves -1 or the count, which is caught below.
    if (next < 0 && IsOrdered() && isSideways) {
        const int step = direction == Direction::kLeft ? -1 : 1;
        for (next = from + step; next >= 0 && next < Count() && !(*this)[next].IsSelectable();) {
            next += step;
        }
    }
    if (next < 0 || next >= Count()) return true;
    SelectOnly(next);
    ShowPicture(next);
    NotifyChanged();
    return true;
}

// --- Mouse ----------------------------------------------------------------------------------

bool PictureView::OnLButtonDown(POINT point, bool isDoubleClick) {
    if (!HitTest(point)) return false;
    SetFocus(Item());
    const bool shift = IsKeyDown(VK_SHIFT), ctrl = IsKeyDown(VK_CONTROL);
    int hit = PictureAt(point);
    if (hit < 0) {
        if (m_callbacks.selecting) m_callbacks.selecting();
        TrackRubberBand(point, shift);
        NotifyChanged();
        return true;
    }
    const bool isPlain = !shift && !ctrl;
    // A drag from a selected picture is tried before the click changes the selection, or dragging
    // several at once would shrink to the one under the hand. If the mouse is released without
    // moving, the click goes on as usual.
    if (isPlain && !isDoubleClick && (*this)[hit].IsSelected() && StartDrag(hit)) return true;
    if (m_callbacks.selecting) m_callbacks.selecting();
    SelectByMouse(hit, shift && IsOrdered(), ctrl);
    // The picture may get another index by this, so the returned one must be used from here on.
    hit = BringToFront(hit);
    NotifyChanged();
    // The picture under the hand may be another one after the calls.
    const PictureItem picture = (*this)[hit];
    if (!isPlain || !picture.IsSelected()) return true;
    if (isDoubleClick) {
        if (m_callbacks.opened) m_callbacks.opened(picture);
    } else if (!StartDrag(hit) && m_callbacks.clicked) {
        m_callbacks.clicked(picture);
    }
    return true;
}

bool PictureView::StartDrag(int held) {
    // Paints the new selection now, as DragDetect waits until the mouse moves or the button is
    // released.
    UpdateWindow(Item());
    const POINT cursor = GetCursorPos();
    if (!DragDetect(Item(), cursor)) return false;
    POINT start = cursor;
    ScreenToClient(GetParentWindow(), &start);
    start = ToContent(start);
    std::vector<ListedPicture> list;
    for (const size_t n : ReadingOrder()) {
        const PictureItem& picture = m_pictures[n];
        // What waits to be copied is still another folder's file.
        const bool isDragged = picture.IsSelected() || static_cast<int>(n) == held;
        if (picture.waitsForCopy || !isDragged) continue;
        // The offset leads from each picture's own corner to the hand: a hand at 130, 90 and a
        // corner at 100, 50 give 30, 40. For pictures right of or below the hand it is negative.
        // The item number is the index plus one.
        list.push_back(
            {.path = picture.path,
             .offset = {start.x - picture.pictureRect.left, start.y - picture.pictureRect.top},
             .turn = picture.GetTurn(),
             .item = uint64_t{n} + 1});
    }
    // The mouse has been dragged although nothing can be taken along, so the caller mustn't treat
    // it as a click.
    if (list.empty()) return true;
    const HBITMAP image =
        MakePictureDragImage((*this)[held], static_cast<int>(list.size()), m_look);
    const SIZE size = GetBitmapSize(image);
    EndHover();  // the mouse leaves without a word
    // The cursor holds the image by its middle. The image is deleted right after the call, so the
    // receiver can't keep it.
    if (m_callbacks.dragged) m_callbacks.dragged(list, image, {size.cx / 2, size.cy / 2});
    DeleteObject(image);
    return true;
}

void PictureView::TrackRubberBand(POINT start, bool additive) {
    if (!additive) DeselectAll();
    MapWindowPoints(GetParentWindow(), Item(), &start, 1);
    const RECT content = GetContentRect(), view = ViewInContent();
    // These lead from the window to the content: with the content beginning at 2 and scrolled by
    // 300, dy is 298, and a point at 52 lies at 350. They are taken once and rely on the view not
    // scrolling during the drag.
    const int dx = view.left - content.left, dy = view.top - content.top;
    FollowDrag(Item(), start, [&](POINT now) {
        // The band includes both end points, hence the 1. Without movement it is one pixel wide
        // instead of empty.
        RECT band{std::min(start.x, now.x), std::min(start.y, now.y), std::max(start.x, now.x) + 1,
                  std::max(start.y, now.y) + 1};
        ClipRect(band, content);
        const RECT covered{band.left + dx, band.top + dy, band.right + dx, band.bottom + dy};
        for (int n = 0; n < Count(); ++n) {
            PictureItem& picture = m_pictures[n];
            const bool before = picture.IsMarked();
            const bool isCovered = DoRectsMeet(picture.cellRect, covered);
            if (isCovered) picture.ExpectImage();
            // Marks stand apart from the selection while the band moves, so a picture that it
            // leaves again loses its mark without losing an earlier selection.
            picture.SetMarked(isCovered && !picture.waitsForCopy);
            if (picture.IsMarked() != before) RedrawPicture(n);
        }
        ClearOverlay(Item());
        const HDC dc = GetOverlayDC(Item());
        FrameRect(dc, band, GetSysColorBrush(COLOR_HIGHLIGHT));
        ReleaseDC(Item(), dc);
    });
    ClearOverlay(Item());
    // When the button is released, the marks become the selection. Pictures that were selected
    // before and kept by `additive` are added to, not replaced.
    for (PictureItem& picture : m_pictures) {
        if (picture.IsMarked()) picture.SetSelected(true);
        picture.SetMarked(false);
    }
}

void PictureView::Hover(POINT inParent) {
    const int n = HitTest(inParent) ? PictureAt(inParent) : -1;
    const PictureItem* const picture = n >= 0 ? &(*this)[n] : nullptr;
    const POINT point = ToContent(inParent);
    // The cell's margin and text lines don't count as the picture, so the hover ends there too.
    if (!picture || !IsPointInRect(point, picture->pictureRect)) {
        EndHover();
        return;
    }
    // The compared point is in the content, so scrolling under a resting mouse counts as a move
    // when Hover is called again.
    if (m_isHovering && point == m_hoverPoint) return;
    m_isHovering = true;
    m_hoverPoint = point;
    if (m_callbacks.hovered) {
        m_callbacks.hovered(
            picture, {point.x - picture->pictureRect.left, point.y - picture->pictureRect.top});
    }
}

void PictureView::EndHover() {
    // The flag falls before the call, so the end is reported once, even if the callback leads back
    // here.
    if (std::exchange(m_isHovering, false) && m_callbacks.hovered) m_callbacks.hovered(nullptr, {});
}

bool PictureView::OnMouseMove(POINT point) {
    Hover(point);
    return false;
}

bool PictureView::OnRButtonDown(POINT point) {
    // The menu is about the picture under the mouse, also when that can't be selected.
    if (const int hit = PictureAt(point); hit >= 0 && !(*this)[hit].IsSelected()) {
        if (m_callbacks.selecting) m_callbacks.selecting();
        // A picture that is already selected never gets here, so the menu can then be about the
        // whole selection.
        SelectOnly(hit);
        NotifyChanged();
    }
    // The menu is wanted in screen coordinates, and also where no picture was hit.
    ClientToScreen(GetParentWindow(), &point);
    if (m_callbacks.menuWanted) m_callbacks.menuWanted(point);
    return true;
}

// --- Thumbnails -----------------------------------------------------------------------------

std::vector<ThumbnailRequest> PictureView::MissingThumbnails() const {
    // Asks for the size of class 4 whatever the view's own class is, so a change of class doesn't
    // call for thumbnails of another size.
    const int side = m_look.Pixels(ThumbnailSizeOfClass(4));
    // Visible ones first, and of all pictures something before more of any.
    std::vector<ThumbnailRequest> requests[4];
    const RECT view = ViewInContent();
    for (const PictureItem& picture : m_pictures) {
        const bool isInView = DoRectsMeet(picture.cellRect, view);
        const bool wasDropped =
            picture.HasImage() && !picture.GetThumbnail() && !picture.HasLoadError();
        if (!picture.NeedsLoad() && !(isInView && wasDropped)) continue;
        // Far ones are dropped when there are thousands, which mustn't begin them anew.
        const bool hasQuick = picture.GetThumbnail() || (picture.HasImage() && !isInView);
        // The group number is 0 or 2 for in view or not, plus 1 when a quick image is there
        // already. A visible picture without a thumbnail goes to group 0, and a far one that lacks
        // its full pass to group 3.
        requests[(isInView ? 0 : 2) + hasQuick].push_back(
            picture.MakeRequest(side, hasQuick ? ThumbnailPass::kFull : ThumbnailPass::kQuick));
    }
    std::vector<ThumbnailRequest> all = std::move(requests[0]);
    // Quick passes for far pictures, group 2, come before full ones for visible pictures, group 1.
    for (const int next : {2, 1, 3}) {
        std::ranges::move(requests[next], std::back_inserter(all));
    }
    return all;
}

void PictureView::TakeThumbnail(const ThumbnailRequest& request, const LoadedThumbnail& loaded) {
    // The result may come after its picture has left the list. This call also fills the path table
    // if it was emptied, which the search in the next line relies on.
    if (FindPath(request.path) < 0) return;
    const auto [first, last] = m_places.equal_range(request.path);
    const RECT view = ViewInContent();
    // The same path may stand in several places, and each of them gets the image from one request.
    for (auto place = first; place != last; ++place) {
        PictureItem& picture = m_pictures[place->second];
        CountIn(picture, -1);
        // A picture that had been finished and then dropped is made pending again, so
        // TakeThumbnail meets the same state as at the first load.
        if (!picture.IsPending()) picture.SetPending(true);
        picture.TakeThumbnail(loaded, request.pass, {});
        // A quick image that isn't final leaves the picture pending, as its full pass is still to
        // come.
        if (loaded.isFinal || request.pass == ThumbnailPass::kFull) picture.SetPending(false);
        CountIn(picture, 1);
        if (DoRectsMeet(picture.cellRect, view)) RedrawPicture(place->second);
    }
    DropFarThumbnails();
}

// Thousands of them would fill the memory. What comes into view again is loaded again.
void PictureView::DropFarThumbnails() {
    constexpr int kMost = 4000, kKeptViews = 5;
    if (m_thumbnails <= kMost) return;
    const SIZE view = ViewSize();
    // Keeps five view heights above and five below the visible one: with a view 800 high, scrolled
    // to 10000, cells between 6000 and 14800 keep theirs. More than 4000 may remain if that many
    // lie so near.
    const int top = GetScrollPos(kVertical) - kKeptViews * view.cy;
    const int bottom = GetScrollPos(kVertical) + (kKeptViews + 1) * view.cy;
    for (PictureItem& picture : m_pictures) {
        const bool isFar = picture.cellRect.bottom < top || picture.cellRect.top > bottom;
        if (!isFar || !picture.GetThumbnail()) continue;
        picture.DeleteThumbnail();
        --m_thumbnails;
    }
}

void PictureView::ForgetThumbnails() {
    for (PictureItem& picture : m_pictures) {
        picture.DeleteThumbnail();
        // Every picture waits for its image again, while places and selection stay.
        // PicturesChanged then counts anew and asks for the thumbnails.
        picture.SetPending(true);
    }
    PicturesChanged();
}

}  // namespace qm
