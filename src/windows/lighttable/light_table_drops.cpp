// Drag and drop on the light table: pictures into albums, folders and the trash.
#include <algorithm>
#include <chrono>
#include <utility>

#include "dialogs/light_table.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/folder_rows.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/notices/trash.h"
#include "windows/kit/places/window_places.h"
#include "windows/lighttable/delete_pictures.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {
using namespace dialogs::light_table;
namespace {

constexpr unsigned kDragInterval = 50;  // ms

std::vector<ListedPicture> PicturesOf(const Drop& drop) {
    if (drop.Has(kPictureListFormat)) {
        return ReadPictureList(drop.data(kPictureListFormat))
            .value_or(std::vector<ListedPicture>());
    }
    std::vector<ListedPicture> pictures;
    for (const std::string& file : drop.Files()) pictures.push_back({.path = file});
    return pictures;
}

std::vector<std::string> PathsOf(const std::vector<ListedPicture>& pictures) {
    std::vector<std::string> paths;
    for (const ListedPicture& picture : pictures) paths.push_back(picture.path);
    return paths;
}

}  // namespace

// --- Dragging -------------------------------------------------------------------------------

void LightTableWindow::StartDragOut(DragSource source, const std::vector<ListedPicture>& pictures,
                                    HBITMAP image, POINT hotSpot) {
    // Other programs take the files.
    const TransferData data{{std::string(kPictureListFormat), WritePictureList(pictures)},
                            FilesTransfer(PathsOf(pictures))};
    m_dragSource = source;
    SetTimer(m_window, kDragTimer, kDragInterval);
    DoDragDrop(m_window, data, DROPEFFECT_COPY | DROPEFFECT_MOVE, image, hotSpot);
    KillTimer(m_window, kDragTimer);
    m_dragSource = DragSource::kOutside;
    MarkDropTarget({});
}

// Near its edges the album moves under the cursor, after a moment and faster towards the edge.
void LightTableWindow::AutoScrollPane() {
    constexpr int kBand = 20, kPatience = 10;  // units; ticks
    POINT point = GetCursorPos();
    const bool isInside = m_places.hasAlbum && IsPointInItem(m_window, kAlbum, point);
    ScreenToClient(m_window, &point);
    const RECT view = m_grid->GetInnerRect();
    const int band = UnitsToPixels(m_window, kBand);
    const auto step = [band](int at, int from, int to) {
        if (at < from || at >= to) return 0;
        if (at - from < band) return at - from - band;
        return to - at <= band ? band - (to - at) : 0;
    };
    const int down = isInside ? step(point.y, view.top, view.bottom) : 0;
    const int right = isInside ? step(point.x, view.left, view.right) : 0;
    m_ticksAtEdge = down || right ? m_ticksAtEdge + 1 : 0;
    if (m_ticksAtEdge <= kPatience) return;
    if (down) m_grid->SetScrollPos(kVertical, m_grid->GetScrollPos(kVertical) + down);
    if (right) m_grid->SetScrollPos(kHorizontal, m_grid->GetScrollPos(kHorizontal) + right);
}

// --- Dropping -------------------------------------------------------------------------------

void LightTableWindow::AcceptDrops() {
    RegisterDragDrop(m_window, {.over =
                                    [this](const Drop& drop) {
                                        const DropPlan plan = PlanDrop(drop);
                                        MarkDropTarget(plan);
                                        return plan.effect;
                                    },
                                .leave = [this] { MarkDropTarget({}); },
                                .drop = [this](const Drop& drop) { return TakeDrop(drop); }});
}

LightTableWindow::DropPlan LightTableWindow::PlanDrop(const Drop& drop) const {
    if (!drop.Has(kPictureListFormat) && !drop.Has(kFilesFormat)) return {};
    const DragSource source = m_dragSource;
    const bool isWholeAlbum = source == DragSource::kAlbums;
    POINT onScreen = drop.point;
    ClientToScreen(m_window, &onScreen);
    const auto isOver = [&](int item) {
        return IsWindowVisible(GetDlgItem(m_window, item)) &&
               IsPointInItem(m_window, item, onScreen);
    };
    if (isOver(kAlbum)) {
        if (!m_album->IsOpen() || isWholeAlbum) return {};
        if (source == DragSource::kAlbum) return {DropTarget::kPlaceInAlbum, DROPEFFECT_MOVE};
        return {DropTarget::kPlaceInAlbum, DROPEFFECT_COPY};
    }
    if (isOver(kShowAlbumTool)) {
        if (source == DragSource::kAlbum || isWholeAlbum) return {};
        return {DropTarget::kShownAlbum, DROPEFFECT_COPY};
    }
    if (isOver(kDeleteTool)) {
        if (source == DragSource::kOutside) return {};
        return {DropTarget::kTrash, DROPEFFECT_MOVE};
    }
    if (isOver(kFolderTree) && m_sidePage == SidePage::kAlbums) {
        const auto place = m_albumTree->DropTargetAt(drop.point);
        if (!place || isWholeAlbum) return {};
        return {DropTarget::kAlbumInTree, DROPEFFECT_COPY, place->folder, place->mark};
    }
    if (isOver(kFolderTree) || isOver(kFolderCombo)) {
        return PlanDropOnFolders(drop, isOver(kFolderTree));
    }
    return {};
}

LightTableWindow::DropPlan LightTableWindow::PlanDropOnFolders(const Drop& drop,
                                                               bool isOnTree) const {
    if (m_dragSource == DragSource::kOutside) {
        // A folder is shown, files don't move by mistake.
        const std::vector<std::string> files = drop.Files();
        if (files.size() != 1 || !IsFolder(files.front())) return {};
        return {DropTarget::kNavigator, DROPEFFECT_COPY};
    }
    const bool arePictures =
        m_dragSource == DragSource::kOverview || m_dragSource == DragSource::kAlbum;
    if (!arePictures || !isOnTree) return {};
    const unsigned effect = drop.keys & MK_SHIFT ? DROPEFFECT_MOVE : DROPEFFECT_COPY;
    const auto place = m_folderTree->DropTargetAt(drop.point);
    const std::string folder = place ? place->folder : m_folderTree->GetRootPath();
    const std::string own = m_dragSource == DragSource::kOverview
                                ? m_overview->GetFolder()
                                : NormalizePath(m_album->Folder());
    // Who lets them go where they are wants no copies, unless the key for it is held.
    if (NormalizePath(folder) == own && !(drop.keys & MK_CONTROL)) return {};
    return {DropTarget::kFolderInTree, effect, folder, place ? place->mark : RECT()};
}

// A frame around the folder or album that would take the pictures.
void LightTableWindow::MarkDropTarget(const DropPlan& plan) const {
    const HWND tree = m_treePane->Item();
    ClearOverlay(tree);
    if (GetRectWidth(plan.mark) <= 0) return;
    const HDC dc = GetOverlayDC(tree);
    RECT frame = plan.mark;
    for (int line = 0; line < 2 * GetWindowScale(m_window); ++line) {
        FrameRect(dc, frame, GetSysColorBrush(COLOR_HIGHLIGHT));
        ShrinkRect(frame, 1, 1);
    }
    ReleaseDC(tree, dc);
}

unsigned LightTableWindow::TakeDrop(const Drop& drop) {
    const DropPlan plan = PlanDrop(drop);
    MarkDropTarget({});
    if (plan.effect == DROPEFFECT_NONE) return DROPEFFECT_NONE;
    const std::vector<ListedPicture> pictures = PicturesOf(drop);
    if (pictures.empty()) {
        Tasks()->Post(ShowNothingDropped);
        return DROPEFFECT_NONE;
    }
    SetMarking(false);
    // The drag ends before questions are asked and files are copied.
    Tasks()->Post([this, plan, source = m_dragSource, pictures, point = drop.point] {
        CarryOut(plan, source, pictures, point);
    });
    return plan.effect;
}

void LightTableWindow::CarryOut(const DropPlan& plan, DragSource source,
                                const std::vector<ListedPicture>& pictures, POINT point) {
    switch (plan.target) {
        case DropTarget::kNowhere:
            return;
        case DropTarget::kPlaceInAlbum:
            if (source == DragSource::kAlbum) return MoveInAlbum(pictures, point);
            if (m_album->IsOpen()) DropOnAlbum(m_album->Name(), pictures, point);
            return;
        case DropTarget::kShownAlbum:
            if (m_album->IsOpen()) DropOnAlbum(m_album->Name(), pictures, {});
            return;
        case DropTarget::kAlbumInTree:
            return DropOnAlbum(ExtractPathFileName(plan.path), pictures, {});
        case DropTarget::kFolderInTree:
            if (plan.effect == DROPEFFECT_MOVE && !MayTakeAway(PathsOf(pictures))) return;
            m_folderTree->DropFiles(PathsOf(pictures), point, plan.effect == DROPEFFECT_MOVE);
            return;
        case DropTarget::kNavigator:
            m_folderTree->SetRootPath(pictures.front().path);
            m_folderTree->ChooseFolderPath(pictures.front().path);
            m_folderTree->Rebuild();
            return;
        case DropTarget::kTrash:
            return DropOnTrash(source, pictures);
    }
}

void LightTableWindow::MoveInAlbum(const std::vector<ListedPicture>& pictures, POINT point) {
    const POINT mouse = m_grid->ContentPoint(point);
    std::vector<AlbumGrid::Place> moved;
    for (const ListedPicture& picture : pictures) {
        moved.push_back({picture.path, {mouse.x - picture.offset.x, mouse.y - picture.offset.y}});
    }
    m_grid->MovePictures(moved);
}

// The files themselves, and the pictures directly in folders. Each file is asked only once, since
// people drop thousands.
void LightTableWindow::DropOnAlbum(const std::string& album,
                                   const std::vector<ListedPicture>& pictures,
                                   const std::optional<POINT>& point) {
    std::optional<POINT> corner;
    if (point) {
        const POINT mouse = m_grid->ContentPoint(*point);
        const int half = m_grid->Look().Pixels(ThumbnailSizeOfClass(m_grid->Look().sizeClass)) / 2;
        corner = {mouse.x - half, mouse.y - half};
    }
    // Thousands of files would hold up the window.
    ++m_dropsToAdd;
    std::erase_if(m_listings, [](const std::future<void>& listing) {
        return listing.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    const auto list = [this, tasks = Tasks(), album, pictures, corner] {
        DroppedPictures found;
        RunGuarded("DropOnAlbum", [&] { found = ListDropped(pictures); });
        tasks->Post([this, album, found = std::move(found), corner] {
            --m_dropsToAdd;
            AddDropped(album, found, corner);
        });
    };
    m_listings.push_back(std::async(std::launch::async, list));
}

void LightTableWindow::AddDropped(const std::string& album, const DroppedPictures& pictures,
                                  const std::optional<POINT>& corner) {
    const std::string folder = GetFolderOfAlbum(album).value_or("");
    std::vector<PictureItem> added;
    added.reserve(pictures.taken.size());
    for (const DroppedPicture& dropped : pictures.taken) {
        // What lies in the album already needn't be copied.
        if (SplitPath(dropped.listed.path).folder == folder) continue;
        const int n = m_overview->FindPath(dropped.listed.path);
        PictureItem& picture = added.emplace_back(n >= 0 ? (*m_overview)[n] : PictureItem());
        picture.path = dropped.file;
        picture.comment = dropped.comment;
        picture.cardFile = dropped.cardFile;
        if (dropped.listed.turn) picture.SetWaitingTurn(WaitingTurn{*dropped.listed.turn});
        picture.SetSelectable(true);
        picture.SetSelected(true);
    }
    if (!added.empty()) AddToAlbum(album, std::move(added), corner);
    ShowLeftOut(pictures.leftOut);
}

void LightTableWindow::DropOnTrash(DragSource source, const std::vector<ListedPicture>& pictures) {
    const std::vector<std::string> paths = PathsOf(pictures);
    const auto isDropped = [&](const PictureItem& picture) {
        return std::ranges::find(paths, picture.path) != paths.end();
    };
    if (source == DragSource::kAlbum) {
        DeleteAlbumPictures(isDropped);
    } else if (source == DragSource::kAlbums) {
        DeleteCurrentAlbum();
    } else if (source == DragSource::kFolders && IsFolder(paths.front())) {
        const SeenFiles seen(paths);
        if (paths.size() != 1 || !MayTakeAway(paths) || !AskToDeleteFolder(m_window, paths.front()))
            return;
        const std::optional<std::string> next = m_folderTree->RemoveFolder(paths.front(), seen);
        if (next && !next->empty()) m_folderTree->ChooseFolderPath(*next);
    } else {
        DeleteFiles(paths);
    }
}

}  // namespace qm
