#include "windows/lighttable/album_grid.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/geometry/rects.h"
#include "platform/base/files.h"
#include "platform/resources.h"
#include "windows/kit/panes/pane_drawing.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
namespace {

constexpr int kHeaderHeight = 28;  // units
constexpr int kStatusLeft = 12;
constexpr int kButtonSize = 18;

// So that `SortFileList` orders them as it orders the overview.
struct SortedPicture {
    ListedFile file;
    size_t place;
};

}  // namespace

AlbumGrid::AlbumGrid(HWND parent, int item, Edits edits)
    : PictureView(parent, item, PaneKind::kAlbumGrid, {.sizeClass = 3, .hasCommentLine = true}),
      m_edits(std::move(edits)) {}

// --- The album ------------------------------------------------------------------------------

void AlbumGrid::ShowEntries(const std::string& album, const std::vector<AlbumEntry>& entries) {
    if (std::exchange(m_album, album) != album) m_placesBefore.clear();
    std::unordered_map<std::string, const PictureItem*> old;
    for (const PictureItem& picture : Pictures()) old.emplace(picture.path, &picture);
    std::vector<PictureItem> pictures;
    std::vector<size_t> withoutPlace;
    pictures.reserve(entries.size());
    for (const AlbumEntry& entry : entries) {
        PictureItem picture = MakePictureItem(entry, Look());
        if (GetRectWidth(entry.cellRect) <= 0) withoutPlace.push_back(pictures.size());
        PlacePicture(picture, {picture.cellRect.left, picture.cellRect.top});
        if (const auto found = old.find(entry.path); found != old.end()) {
            picture.SetThumbnail(found->second->GetThumbnail(), found->second->HasImage());
            picture.SetPending(found->second->IsPending());
            picture.hasConvertedCopy = found->second->hasConvertedCopy;
            if (const auto& upright = found->second->GetUpright()) picture.SetUpright(*upright);
        }
        pictures.push_back(std::move(picture));
    }
    std::vector<RECT> cells;
    for (size_t n = 0; n < pictures.size(); ++n) {
        const bool hasPlace = !std::ranges::binary_search(withoutPlace, n);
        cells.push_back(hasPlace ? pictures[n].cellRect : RECT());
    }
    for (const size_t n : withoutPlace) {
        PlacePicture(pictures[n], FindFreePosition(cells, Grid()));
        cells[n] = pictures[n].cellRect;
    }
    SetPictures(std::move(pictures));
    ShowAnyPicture();
    InvalidateRect(Item());  // the name too
}

std::vector<AlbumEntry> AlbumGrid::GetEntries() const {
    std::vector<AlbumEntry> entries;
    entries.reserve(Pictures().size());
    for (const PictureItem& picture : Pictures()) {
        entries.push_back(MakeAlbumEntry(picture, Look().scale));
    }
    return entries;
}

void AlbumGrid::FileChanged(const std::string& path) {
    const int n = FindPath(path);
    if (n < 0) return;
    Change(n, [](PictureItem& picture) {
        picture.SetPending(true);
        picture.hasConvertedCopy = false;
    });
    if (Callbacks().fileChanged) Callbacks().fileChanged(path);
}

void AlbumGrid::SetStatus(const Status& status) {
    if (m_status == status) return;
    m_status = status;
    InvalidateRect(Item());
}

// --- Places ---------------------------------------------------------------------------------

POINT AlbumGrid::FreeCorner(const PictureItem& picture, std::optional<POINT> corner,
                            const std::vector<RECT>& others) const {
    const int gap = Grid().gap;
    if (!corner) return MoveApart(others, FindFreePosition(others, Grid()), gap);
    const int dx = picture.pictureRect.left - picture.cellRect.left;
    const int dy = picture.pictureRect.top - picture.cellRect.top;
    return MoveApart(others, {std::max(corner->x - dx, gap), std::max(corner->y - dy, gap)}, gap);
}

void AlbumGrid::AddPictures(const std::vector<PictureItem>& pictures, std::optional<POINT> corner) {
    std::vector<RECT> others = Cells();
    std::unordered_set<std::string> known;
    for (const PictureItem& picture : Pictures()) known.insert(picture.path);
    std::vector<PictureItem>& all = MutablePictures();
    for (const PictureItem& added : pictures) {
        if (!known.insert(added.path).second) continue;  // dropped before
        PictureItem& picture = all.emplace_back(added);
        PlacePicture(picture, {});
        const POINT place = FreeCorner(picture, corner, others);
        PlacePicture(picture, place);
        // Free places only move on: what ends above one is in nobody's way any more.
        if (!corner) std::erase_if(others, [&](const RECT& cell) { return cell.bottom < place.y; });
        others.push_back(picture.cellRect);
        corner.reset();
    }
    PicturesChanged();
}

void AlbumGrid::MovePictures(const std::vector<Place>& moved) {
    m_placesBefore = GetPlaces();
    for (const Place& place : moved) {
        const int n = FindPath(place.path);
        if (n < 0) continue;
        std::vector<RECT> others = Cells();
        others[n] = {};
        PictureItem& picture = MutablePictures()[n];
        PlacePicture(picture, FreeCorner(picture, place.corner, others));
    }
    PicturesChanged();
    m_edits.edited();
}

std::vector<AlbumGrid::Place> AlbumGrid::GetPlaces() const {
    std::vector<Place> places;
    for (const PictureItem& picture : Pictures())
        places.push_back({picture.path, {picture.cellRect.left, picture.cellRect.top}});
    return places;
}

bool AlbumGrid::UndoArranging() {
    if (m_placesBefore.empty()) return false;
    const std::vector<Place> before = std::exchange(m_placesBefore, GetPlaces());
    std::unordered_map<std::string, const PictureItem*> present;
    for (const PictureItem& picture : Pictures()) present.emplace(picture.path, &picture);
    std::vector<PictureItem> arranged;
    std::vector<RECT> cells;
    const auto place = [&](const PictureItem& picture, POINT corner) {
        PlacePicture(arranged.emplace_back(picture), corner);
        cells.push_back(arranged.back().cellRect);
    };
    for (const Place& old : before) {
        const auto picture = present.find(old.path);
        if (picture == present.end()) continue;
        place(*picture->second, old.corner);
        present.erase(picture);
    }
    // What has been added since.
    for (const PictureItem& picture : Pictures()) {
        if (present.contains(picture.path)) place(picture, FindFreePosition(cells, Grid()));
    }
    SetPictures(std::move(arranged));
    m_edits.edited();
    return true;
}

void AlbumGrid::SortAndArrange(FileOrder order) {
    m_placesBefore = GetPlaces();
    std::vector<ListedFile> files;
    std::unordered_multimap<std::string, size_t> places;
    for (size_t n = 0; n < Pictures().size(); ++n) {
        const std::string& path = Pictures()[n].path;
        files.push_back({path, GetFileMark(path)});
        places.emplace(path, n);
    }
    SortFileList(files, order);
    std::vector<PictureItem> sorted;
    sorted.reserve(files.size());
    const CellGrid grid = Grid();
    for (const ListedFile& file : files) {
        const auto place = places.find(file.name);
        sorted.push_back(std::move(MutablePictures()[place->second]));
        places.erase(place);
        PlacePicture(sorted.back(), grid.PlaceOf(sorted.size() - 1));
    }
    SetPictures(std::move(sorted));
    m_edits.edited();
}

void AlbumGrid::SnapAllToGrid() {
    m_placesBefore = GetPlaces();
    const std::vector<POINT> corners = SnapToGrid(Cells(), Grid());
    for (size_t n = 0; n < corners.size(); ++n) PlacePicture(MutablePictures()[n], corners[n]);
    PicturesChanged();
    m_edits.edited();
}

// Pictures keep their places among each other.
void AlbumGrid::SetSizeClass(int sizeClass) {
    const int gap = Grid().gap;
    const double factor = (ThumbnailSizeOfClass(sizeClass) * Look().scale + gap) /
                          (ThumbnailSizeOfClass(Look().sizeClass) * Look().scale + gap);
    PictureView::SetSizeClass(sizeClass);
    const auto moved = [&](int corner) { return gap + static_cast<int>((corner - gap) * factor); };
    for (PictureItem& picture : MutablePictures())
        PlacePicture(picture, {moved(picture.cellRect.left), moved(picture.cellRect.top)});
    for (Place& place : m_placesBefore)
        place.corner = {moved(place.corner.x), moved(place.corner.y)};
    PicturesChanged();
}

int AlbumGrid::BringToFront(int n) {
    std::vector<PictureItem>& pictures = MutablePictures();
    std::rotate(pictures.begin() + n, pictures.begin() + n + 1, pictures.end());
    PicturesChanged();
    return Count() - 1;
}

// --- The line above the pictures ------------------------------------------------------------

int AlbumGrid::GetHeaderHeight() const { return UnitsToPixels(Item(), kHeaderHeight); }

RECT AlbumGrid::GetInnerRect() const {
    RECT inner = PictureView::GetInnerRect();
    inner.top = std::min(inner.top + GetHeaderHeight(), inner.bottom);
    return inner;
}

RECT AlbumGrid::StatusButton() const {
    const RECT content = GetContentRect();
    const int size = UnitsToPixels(Item(), kButtonSize),
              left = content.left + UnitsToPixels(Item(), kStatusLeft);
    const int top = content.top - GetHeaderHeight() + (GetHeaderHeight() - size) / 2;
    return {left, top, left + size, top + size};
}

void AlbumGrid::DrawBorder(HDC dc) {
    constexpr int kTitlePoints = 10, kStatusPoints = 8, kGap = 5;
    PictureView::DrawBorder(dc);
    const RECT content = GetContentRect();
    RECT header{content.left, content.top - GetHeaderHeight(), content.right, content.top};
    FillRect(dc, header, GetSysColorBrush(COLOR_WINDOW));
    SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
    SetBkMode(dc, TRANSPARENT);
    RECT status = header;
    status.left = StatusButton().left;
    if (m_status.buttonPicture) {
        RECT button = StatusButton();
        DrawPushButton(dc, button);
        DrawPaneBitmap(dc, button, m_status.buttonPicture);
        status.left = button.right + UnitsToPixels(Item(), kGap);
    }
    {
        const ScaledFont font(dc, kStatusPoints);
        DrawText(dc, m_status.text, &status, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
        header.left = status.left + GetTextExtent(dc, m_status.text).cx;
    }
    const ScaledFont font(dc, kTitlePoints, {.bold = true});
    const int there = CountWhere([](const PictureItem& picture) { return !picture.waitsForCopy; });
    const std::string title = m_album + " [" + std::to_string(there) + "]";
    // In the middle of the pane, unless the line beside it is long.
    const int width = GetTextExtent(dc, title).cx;
    const int middle = (content.left + content.right - width) / 2;
    header.left = std::max(header.left + UnitsToPixels(Item(), kGap), middle);
    DrawText(dc, title, &header, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    const int inset = UnitsToPixels(Item(), kStatusLeft), line = content.top - Scale();
    FillRect(dc, {content.left + inset, line, content.right - inset, content.top},
             GetSysColorBrush(COLOR_BTNSHADOW));
}

// What an empty album is for.
void AlbumGrid::DrawContent(HDC dc) {
    constexpr int kDropHere = 62327;
    PictureView::DrawContent(dc);
    if (Count() == 0 && !m_album.empty()) DrawPaneHint(dc, GetContentRect(), LoadString(kDropHere));
}

// --- Mouse ----------------------------------------------------------------------------------

std::optional<RECT> AlbumGrid::LabelAt(int n, POINT inParent, bool ofName) const {
    const RECT& cell = (*this)[n].cellRect;
    const RECT label = ofName ? NameLineRect(cell, Look()) : CommentLineRect(cell, Look());
    if (!IsPointInRect(ToContent(inParent), label)) return {};
    return label;
}

bool AlbumGrid::OnSetCursor(POINT point) {
    constexpr int kMarkingCursor = 456;
    const int n = PictureAt(point);
    if (n < 0) return false;
    if (LabelAt(n, point, true) || LabelAt(n, point, false)) {
        SetCursor(LoadCursor(IDC_IBEAM));
    } else if (m_isMarking) {
        SetCursor(LoadCursor(kMarkingCursor));
    } else {
        return false;
    }
    return true;
}

bool AlbumGrid::OnLButtonDown(POINT point, bool isDoubleClick) {
    POINT onItem = point;
    MapWindowPoints(GetParentWindow(), Item(), &onItem, 1);
    if (m_status.buttonPicture && IsPointInRect(onItem, StatusButton())) {
        m_edits.statusClicked();
        return true;
    }
    if (!IsPointInRect(point, GetInnerRect())) return true;
    const int n = PictureAt(point);
    if (n >= 0 && EditLabel(n, point)) return true;
    if (!m_isMarking) return PictureView::OnLButtonDown(point, isDoubleClick);
    if (n >= 0) {
        if (Callbacks().selecting) Callbacks().selecting();
        DeselectAll();  // a right click has selected one
        Change(n, [](PictureItem& picture) {
            picture.mark = picture.mark == kMarkedByPerson ? 0 : kMarkedByPerson;
        });
        m_edits.edited();
        NotifyChanged();
    }
    return true;
}

bool AlbumGrid::EditLabel(int n, POINT inParent) {
    const bool ofName = LabelAt(n, inParent, true).has_value();
    const std::optional<RECT> label = LabelAt(n, inParent, ofName);
    if (!label) return false;
    RECT place = FromContent(*label);
    if (!ofName) {  // comments may have several lines
        ShrinkRect(place, -GetRectWidth(place) / 2, -GetRectHeight(place));
    }
    MapRectBetweenWindows(Item(), nullptr, &place);
    const std::string path = (*this)[n].path;
    const std::string old = ofName ? SplitPath(path).name : (*this)[n].comment;
    const std::optional<std::string> text =
        RunInlineEditBox(GetParentWindow(), place, old, !ofName);
    if (!text || *text == old) return true;
    if (ofName) {
        m_edits.renamed(path, *text);
    } else if (const int now = FindPath(path); now >= 0) {
        Change(now, [&](PictureItem& picture) { picture.comment = *text; });
        m_edits.edited();
    }
    return true;
}

}  // namespace qm
