#include "windows/lighttable/light_table_window.h"

#include <algorithm>
#include <set>
#include <utility>

#include "dialogs/light_table.h"
#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/formats/file_kinds.h"
#include "engine/lighttable/albums.h"
#include "engine/session/host_identity.h"
#include "engine/settings/album_folders.h"
#include "engine/source/current_image.h"
#include "engine/source/source_session.h"
#include "platform/base/volumes.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/dialog_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/lighttable/exif_dialog.h"
#include "windows/lighttable/picture_sources.h"

namespace qm {
using namespace dialogs::light_table;
namespace {

constexpr int kTicksBetweenLooks = 5;  // a second
constexpr int kTicksUntilMounted = 8;
// Beside the progress bar.
constexpr int kReadingOverviewText = 7002, kReadingAlbumText = 7003;
constexpr int kReadingPreviewText = 7046, kCopyingText = 7004;

void TellStillCopying() {
    constexpr int kStillCopyingText = 7038;
    ShowWarning(kStillCopyingText);
}

// Files that can't be turned without loss have another text, and so have pictures that no double
// click opens. Pictures of the album have none, since it would cover their names while people look
// for what they have just dropped.
int FindHelpVariant(int control, const PictureView& overview, const PictureView& album) {
    constexpr int kOnlyJpeg = 20000, kOpensNone = 20001, kNone = 0;
    if (control == kOverview && IsHostLightTableLauncher()) return kOpensNone;
    POINT mouse = GetCursorPos();
    ScreenToClient(album.GetParentWindow(), &mouse);
    if (control == kAlbum && album.PictureAt(mouse) >= 0) return kNone;
    const bool turns = control == kRotateTool || control == kFlipTool;
    return turns && overview.FirstSelected() >= 0 && !overview.AreSelectedJpeg() ? kOnlyJpeg
                                                                                 : control;
}

}  // namespace

LightTableWindow::LightTableWindow() : DialogPanelBase(nullptr, kDialog) {}

LightTableWindow::~LightTableWindow() { Close(); }

// --- Coming and going -----------------------------------------------------------------------

bool LightTableWindow::ShowTable() {
    if (!Open()) return false;
    if (!IsNewsInHelpLine()) SetHelpLine("");  // older ones are none any more
    for (const HWND window : CollectOwnWindows()) {
        const bool stays = window == m_window || window == GetJobWindow();
        if (stays || !IsWindowVisible(window)) continue;
        m_hiddenWindows.push_back(window);
        ShowWindow(window, SW_HIDE);
    }
    SetForegroundWindow(m_window);
    KeepWindowAbove(GetJobWindow(), m_window);  // pictures are dragged from here into jobs
    RefreshJobButtons();
    ShowCurrentAlbum();
    RefreshCacheFlags();
    FollowSelection();
    StartThumbnailReading();
    m_converter->FilesChanged();
    return true;
}

bool LightTableWindow::HideTable() {
    if (!CanHide()) {
        TellStillCopying();
        return false;
    }
    m_album->SaveSoon();                 // a slow disk would keep the person from the main window
    WriteLightTableLayout(GetLayout());  // the program may stop before it is shown again
    m_search = nullptr;
    m_preview->StopReading();
    ShowOwnWindowsAgain(std::exchange(m_hiddenWindows, {}));
    KeepWindowAbove(GetJobWindow(), GetMainWindow());
    RefreshJobButtons();
    ShowWindow(m_window, SW_HIDE);
    SetHelpLine("");  // it spoke of what was under the mouse here
    m_thumbnails->Stop();
    return true;
}

// In a session that began here the preview of its picture isn't read yet.
void LightTableWindow::BackToMain() {
    if (IsHostLightTableLauncher()) {
        OnCommand(kQuitProgramCommand, BN_CLICKED);
    } else if (HideTable()) {
        PostCommand(GetMainWindow(), kReadPreviewCommand);
    }
}

bool LightTableWindow::OnInitDialog() {
    constexpr int kPageTexts[] = {7032, 7033, 7059};
    AddOwnWindow(m_window);
    AddSessionWindow(this);
    for (const int text : kPageTexts) AddTab(m_window, kSideTabs, LoadString(text));
    CreateLargeViews();
    CreatePictureViews();
    ConnectPictureViews();
    CreateTrees();
    m_presets = std::make_unique<LayoutPresets>(
        m_window, LayoutPresets::Events{
                      .present = [this] { return GetLayout(); },
                      .arrange = [this](const LightTableLayout& layout) { ArrangeAs(layout); }});
    AcceptDrops();
    if (IsHostLightTableLauncher()) DestroyWindow(GetDlgItem(m_window, kBackToMainTool));
    SetHelpVariant(kDialog,
                   [this](int control) { return FindHelpVariant(control, *m_overview, *m_grid); });
    return false;
}

void LightTableWindow::CreateLargeViews() {
    m_magnifier = std::make_unique<MagnifierPane>(
        m_window, kMagnifier, Tasks(),
        [this](const std::string& text) { SetItemText(m_window, kPictureSizeText, text); });
    m_preview = std::make_unique<PreviewPane>(
        m_window, kPreviewPane, Tasks(), *m_magnifier, [this](const std::string& path) {
            // It was converted for that.
            if (ImageFileKindByName(path) == FileKind::kCameraRaw) FileConverted(path);
        });
    m_preview->Hide();
}

void LightTableWindow::CreatePictureViews() {
    m_overview = std::make_unique<OverviewPane>(
        m_window, kOverview, [this](const std::string& folder) { return ReadTurns(folder); });
    m_overview->SetScrollBarIds(kOverviewBar);
    m_grid = std::make_unique<AlbumGrid>(
        m_window, kAlbum,
        AlbumGrid::Edits{.edited = [this] { m_album->Edited(); },
                         .renamed = [this](const std::string& path,
                                           const std::string& name) { RenamePicture(path, name); },
                         .statusClicked = [this] { m_converter->StartOrStop(); }});
    m_grid->SetScrollBarIds(kAlbumBar, kAlbumSideBar);
    m_splitter = std::make_unique<SplitterBar>(m_window, kSplitter, [this](int top) {
        RECT upper, lower;
        GetItemRect(m_window, kOverview, &upper);
        GetItemRect(m_window, kAlbumSideBar, &lower);
        m_places.split = std::clamp(double(top - upper.top) / (lower.bottom - upper.top), 0.0, 1.0);
        LayOut();
    });
    m_album = std::make_unique<ShownAlbum>(*m_grid);
    m_copies = std::make_unique<AlbumCopies>(
        Tasks(), AlbumCopies::Events{
                     .copied = [this](const CopiedPicture& copied) { return TakeCopied(copied); },
                     .ended =
                         [this](const std::string& album, const std::vector<std::string>& failed) {
                             CopyingEnded(album, failed);
                         }});
    m_converter = std::make_unique<AlbumConverter>(
        *m_album, *m_grid, Tasks(), [this](const std::string& path) { FileConverted(path); });
    m_thumbnails = std::make_unique<ThumbnailWorker>(
        FetchThumbnail,
        [this, tasks = Tasks()](const ThumbnailRequest& request, LoadedThumbnail loaded) {
            tasks->Post([this, request, loaded = std::move(loaded)] {
                for (PictureView* const view : Views()) view->TakeThumbnail(request, loaded);
            });
        });
}

void LightTableWindow::ConnectPictureViews() {
    PictureViewCallbacks callbacks{
        .changed = [this] { FollowSelection(); },
        .hovered = [this](const PictureItem* picture,
                          POINT point) { m_magnifier->ShowPicture(picture, point); },
        .clicked =
            [this](const PictureItem&) {
                if (IsKeyDown(VK_SPACE))
                    ShowSelectedFullScreen(static_cast<FullScreenSize>(m_fullScreenSize));
            },
        .opened = [this](const PictureItem& picture) { OpenOnMainWindow(picture); },
        .thumbnailsWanted = [this] { StartThumbnailReading(); },
    };
    callbacks.fileChanged = [this](const std::string& path) { FileChanged(path); };
    callbacks.selecting = [this] { m_grid->DeselectAll(); };
    callbacks.menuWanted = [this](POINT point) { ShowOverviewMenu(point); };
    callbacks.dragged = [this](const auto& pictures, HBITMAP image, POINT hotSpot) {
        StartDragOut(DragSource::kOverview, pictures, image, hotSpot);
    };
    m_overview->SetCallbacks(callbacks);
    callbacks.selecting = [this] { m_overview->DeselectAll(); };
    callbacks.menuWanted = [this](POINT point) { ShowAlbumMenu(point); };
    callbacks.dragged = [this](const auto& pictures, HBITMAP image, POINT hotSpot) {
        StartDragOut(DragSource::kAlbum, pictures, image, hotSpot);
    };
    m_grid->SetCallbacks(callbacks);
}

void LightTableWindow::CreateTrees() {
    constexpr int kInset = 2;
    m_treePane = std::make_unique<FolderTreePane>(m_window, kFolderTree);
    m_treePane->SetScrollBarIds(kFolderTreeBar);
    FolderTreePlace place{.parent = m_window,
                          .item = kFolderTree,
                          .scrollBar = kFolderTreeBar,
                          .combo = kFolderCombo,
                          .margins = {kInset, kInset, kInset, kInset}};
    m_folderTree = std::make_unique<FolderTreeView>(place);
    m_folderTree->SetCallbacks({
        .folderChanged = [this](const std::string& folder) { ShowFolder(folder); },
        .folderRenamed =
            [this](const std::string& from, const std::string& to) {
                FollowRenamedFiles({{from, to}});
                if (IsPathInside(m_overview->GetFolder(), from)) {
                    Tasks()->Post([this] { ShowFolder(m_folderTree->GetCurrentFolderPath()); });
                }
            },
        .fileArrived =
            [this](const DroppedFiles::Arrived& file, bool) {
                m_movedToFolder.push_back({file.from, file.to});
                if (m_movedToFolder.size() > 1) return;
                Tasks()->Post([this] { FilesMoved(std::exchange(m_movedToFolder, {})); });
            },
        .drag =
            [this](const FolderDrag& drag) {
                StartDragOut(DragSource::kFolders, drag.pictures, drag.image, drag.hotSpot);
            },
        .mayRename = [this](const std::string& folder) { return MayTakeAway({folder}); },
    });
    place.combo = 0;
    place.foldersOnly = true;
    m_albumTree = std::make_unique<FolderTreeView>(place);
    m_albumTree->SetCallbacks({
        .folderChanged =
            [this](const std::string& folder) { ShowAlbum(ExtractPathFileName(folder)); },
        .folderRenamed = [this](const std::string& from,
                                const std::string& to) { AlbumRenamed(from, to); },
        .drag =
            [this](const FolderDrag& drag) {
                StartDragOut(DragSource::kAlbums, drag.pictures, drag.image, drag.hotSpot);
            },
        .mayRename = [this](const std::string& folder) { return MayTakeAway({folder}); },
        .acceptsName = [](const std::string& name) { return IsAlbumName(name); },
    });
}

void LightTableWindow::PlaceWindow() {
    RECT place = GetRoomForWindows(GetMainWindow());
    const std::optional<LightTableLayout> last = ReadLightTableLayout();
    if (last && last->windowWidth > 0) {
        place.right =
            std::min(place.right, place.left + UnitsToPixels(m_window, last->windowWidth));
        place.bottom =
            std::min(place.bottom, place.top + UnitsToPixels(m_window, last->windowHeight));
    }
    MoveWindowToRect(m_window, place);
    GetClientRect(m_window, &m_normalSize);
    if (IsDialogPlaceKnown(DialogPlace::kLightTable)) {
        RestoreDialogPosition(m_window, DialogPlace::kLightTable);
    } else {
        GiveDialogPlace(m_window, DialogPlace::kLightTable, {place.left, place.top});
    }
    RestoreLastLayout(last);
    // The first layout of the dialog has set limits of its own.
    SetSizeLimits(m_window, GetLightTableMinimumSize(m_window), {});
    SetFocus(IsOverviewShown() ? m_overview->Item() : m_grid->Item());  // for the arrows
    if (last && last->maximized) ShowWindow(m_window, SW_SHOWMAXIMIZED);
}

bool LightTableWindow::OnDestroy() {
    RemoveSessionWindow(this);
    m_importer = nullptr;
    m_listings.clear();  // waits for them
    Tasks()->Run();      // what was dropped last goes on being copied the next time
    m_copies->StopAll();
    m_copies->UpdateHiddenAlbums();
    m_album->Save();
    constexpr int kAlbumNotSavedText = 62641;
    if (m_album->HasUnsavedChanges())
        ShowError(TextWithWriteObstacle(kAlbumNotSavedText, m_album->Folder()));
    WriteLightTableLayout(GetLayout());
    // Another memory card will have other pictures of these names.
    std::vector<std::string> selected = IsOnRemovableVolume(m_overview->GetFolder())
                                            ? std::vector<std::string>()
                                            : m_overview->SelectedPaths();
    for (std::string& path : selected) path = ExtractPathFileName(path);
    SaveOverviewSelection(selected);
    SetHelpVariant(kDialog, {});
    Tasks()->Close();
    RevokeDragDrop(m_window);
    m_thumbnails = nullptr;
    m_treePane = nullptr;
    m_folderTree = nullptr;
    m_albumTree = nullptr;
    m_splitter = nullptr;
    m_search = nullptr;
    m_preview = nullptr;
    m_magnifier = nullptr;
    m_presets = nullptr;
    m_converter = nullptr;
    m_copies = nullptr;
    m_album = nullptr;
    m_grid = nullptr;
    m_overview = nullptr;
    return true;
}

// --- What it hears of -----------------------------------------------------------------------

bool LightTableWindow::OnCommand(int control, int notification) {
    switch (control) {
        case IDCANCEL:
        case kQuitProgramCommand:
            // People empty a card once the program has ended.
            if (!CanHide()) {
                TellStillCopying();
                return true;
            }
            PostCommand(GetMainWindow(), kQuitProgramCommand);
            return true;
        case kCloseCommand:
        case kBackToMainTool:
            BackToMain();
            return true;
        case kUndoCommand:
            UndoAction();
            return true;
        case kSelectAllCommand:
            SelectAllPictures();
            return true;
        case kCancelImport:
            if (m_importer) m_importer->Cancel();
            return true;
        case kCardTool:
            ShowCardMenu();
            return true;
        case kShowOverviewTool:
        case kShowAlbumTool:
            SwitchPictureView(control == kShowOverviewTool);
            return true;
        case kPrintTool:
            ShowPrintMenu();
            return true;
        case kPreviewModeTool:
            ShowPreviewModeMenu();
            return true;
        case kSearchTool:
            OpenSearch();
            return true;
        case kThumbnailSizeTool:
            ShowThumbnailSizeMenu();
            return true;
        case kSortTool:
            ShowSortMenu();
            return true;
        case kMarkTool:
            SetMarking(!m_grid->IsMarking());
            return true;
        case kRotateTool:
            TurnSelected({.rotation = IsKeyDown(VK_SHIFT) ? 3 : 1});
            return true;
        case kFlipTool: {
            // The button is split from its top left to its bottom right corner.
            RECT button;
            GetItemWindowRect(m_window, kFlipTool, &button);
            const POINT mouse = GetCursorPos();
            const bool isUpper = mouse.y - button.top < mouse.x - button.left;
            TurnSelected({.mirrorH = isUpper, .mirrorV = !isUpper});
            return true;
        }
        case kPictureInfoTool:
            RunExifDialog(m_window, ActiveView().SelectedPaths());
            return true;
        case kDeleteTool:
            ShowDeleteMenu();
            return true;
        case kFolderCombo:
            if (notification == CBN_DROPDOWN) m_folderTree->FillCombo();
            if (notification == CBN_SELCHANGE) m_folderTree->OnComboSelect();
            return true;
        case kNewAlbum:
            MakeNewAlbum();
            return true;
        case kDeleteAlbum:
            DeleteCurrentAlbum();
            return true;
        default:
            return m_presets->HandleCommand(control, notification);
    }
}

bool LightTableWindow::OnTabChosen(int, int tab) {
    SelectSidePage(static_cast<SidePage>(tab + 1));
    return true;
}

bool LightTableWindow::OnScroll(int control, int code) {
    const HWND bar = GetDlgItem(m_window, control);
    return m_overview->HandleScrollMessage(code, bar) || m_grid->HandleScrollMessage(code, bar) ||
           m_treePane->HandleScrollMessage(code, bar);
}

bool LightTableWindow::OnKey(const KeyInput& key) {
    if (!key.isPressed || key.keys & MK_ALT) return false;
    const bool isControl = key.keys & MK_CONTROL;
    // Trees, lists and fields move by themselves.
    const bool isOverPictures = key.control == m_overview->Item() ||
                                key.control == m_grid->Item() || key.control == m_window;
    switch (key.key) {
        case VK_ESCAPE:
            m_preview->StopReading();
            StopCopying();
            return true;
        case VK_SPACE:  // with a click it fills the screen
            return isOverPictures;
        case 'F':
            if (!isControl || !(key.keys & MK_SHIFT)) return false;
            ShowSelectedFullScreen(static_cast<FullScreenSize>(m_fullScreenSize));
            return true;
        case VK_BACK:
        case VK_DELETE:
            if (key.key == VK_BACK && !isControl) return false;
            // Who has just chosen a folder, a file or a preset doesn't mean the album's pictures.
            for (const int list : {kFolderTree, kFolderCombo, kPresetList})
                if (key.control == GetDlgItem(m_window, list)) return true;
            DeleteAlbumPictures(&PictureItem::IsSelected);
            return true;
        case 'I':
            if (isControl) PostCommand(m_window, kPictureInfoTool);
            return isControl;
        case VK_LEFT:
            return isOverPictures && MoveSelection(Direction::kLeft);
        case VK_UP:
            return isOverPictures && MoveSelection(Direction::kUp);
        case VK_RIGHT:
            return isOverPictures && MoveSelection(Direction::kRight);
        case VK_DOWN:
            return isOverPictures && MoveSelection(Direction::kDown);
        default:
            return false;
    }
}

bool LightTableWindow::OnTimer(uintptr_t id) {
    if (id == kDragTimer) {
        AutoScrollPane();
        return true;
    }
    ShowProgress();
    if (IsWindowVisible(m_window)) m_treePane->FollowFolders();
    if (--m_ticksToLook <= 0) {
        m_ticksToLook = kTicksBetweenLooks;
        OfferNewCards();
        if (IsWindowVisible(m_window) && !IsKeyDown(VK_LBUTTON)) {
            m_overview->FollowFolder();
            FollowAlbumFolder();
        }
    }
    // Not under a picture that is dragged over its folders.
    if (m_ticksToDrives > 0 && !IsKeyDown(VK_LBUTTON) && --m_ticksToDrives == 0)
        m_folderTree->Reload();
    m_copies->UpdateHiddenAlbums();
    m_album->SaveIfDue();
    if (m_sidePage == SidePage::kPresets) m_presets->SelectMatching();
    return true;
}

bool LightTableWindow::OnWindowPosChanged(const WINDOWPOS& place) {
    RememberDialogPlace(DialogPlace::kLightTable, place);
    return true;
}

void LightTableWindow::OnSizingEnded() {
    if (!IsZoomed(m_window)) GetClientRect(m_window, &m_normalSize);
}

void LightTableWindow::OnSized(int) {
    if (m_treePane && !IsIconic(m_window)) LayOut();
}

void LightTableWindow::OnDesktopChanged(DesktopChange change) {
    if (change == DesktopChange::kVolumes) m_ticksToDrives = kTicksUntilMounted;
}

bool LightTableWindow::OnMeasureItem(MEASUREITEMSTRUCT& item) { return MeasureIconListItem(&item); }

bool LightTableWindow::OnDrawItem(const DRAWITEMSTRUCT& item) { return DrawIconListItem(item); }

// The albums may be kept elsewhere now.
void LightTableWindow::SettingsChanged() {
    const std::optional<std::string> folder = CreateAlbumsFolder();
    if (folder && NormalizePath(*folder) != NormalizePath(m_albumTree->GetRootPath()))
        ReloadAlbums();
}

void LightTableWindow::PicturesSaved(const std::vector<std::string>& paths) {
    for (const std::string& path : paths) {
        if (IsInAlbum(path)) FileChanged(path);
    }
    std::set<std::string> folders;
    for (const std::string& path : paths) {
        if (folders.insert(RemovePathFileName(path)).second) m_folderTree->RefreshFolderOf(path);
    }
    if (folders.contains(m_overview->GetFolder())) m_overview->LoadFolder();
    if (m_album->IsOpen() && folders.contains(RemovePathFileName(m_album->Folder()))) {
        LoadAlbum(m_album->Name());
    }
}

// --- The views of pictures ------------------------------------------------------------------

void LightTableWindow::SwitchPictureView(bool isOverview) {
    bool& isShown = isOverview ? m_places.hasOverview : m_places.hasAlbum;
    bool& other = isOverview ? m_places.hasAlbum : m_places.hasOverview;
    isShown = !isShown;
    other |= !isShown;  // one of them is always there
    ShowPictureViews();
}

void LightTableWindow::ShowPictureViews() {
    using Preview = PicturePlaces::Preview;
    m_places.preview = m_places.hasOverview && !IsOverviewShown() ? Preview::kInOverview
                       : m_places.hasAlbum && !IsAlbumShown()     ? Preview::kInAlbum
                                                                  : Preview::kNowhere;
    IsOverviewShown() ? m_overview->Show() : m_overview->Hide();
    IsAlbumShown() ? m_grid->Show() : m_grid->Hide();
    m_places.preview != Preview::kNowhere ? m_preview->Show() : m_preview->Hide();
    ShowWindow(m_splitter->Item(),
               m_places.hasOverview && m_places.hasAlbum ? SW_SHOWNOACTIVATE : SW_HIDE);
    LayOut();
    FollowSelection();
}

void LightTableWindow::Uncover(const PictureView& view) {
    if (IsReplaced(view)) SetViewMode(LightTableViewMode::kNormal);
}

void LightTableWindow::LayOut() {
    RelayoutLightTable(m_window, m_places);
    m_treePane->UpdateScrollBars();
}

bool LightTableWindow::IsOverviewShown() const {
    return m_places.hasOverview && m_viewMode != LightTableViewMode::kPreviewInOverview;
}

bool LightTableWindow::IsAlbumShown() const {
    return m_places.hasAlbum && m_viewMode != LightTableViewMode::kPreviewInAlbum;
}

bool LightTableWindow::IsReplaced(const PictureView& view) const {
    return m_viewMode == (&view == m_grid.get() ? LightTableViewMode::kPreviewInAlbum
                                                : LightTableViewMode::kPreviewInOverview);
}

PictureView& LightTableWindow::ActiveView() const {
    if (m_overview->FirstSelected() >= 0) return *m_overview;
    return *m_grid;
}

bool LightTableWindow::MoveSelection(Direction direction) {
    return (IsOverviewShown() && m_overview->MoveSelection(direction)) ||
           (IsAlbumShown() && m_grid->MoveSelection(direction));
}

// Only one view has a selection, a hidden one has none, and behind the large preview only the
// picture that it shows is selected. So no tool works on what nobody sees or has forgotten.
void LightTableWindow::FollowSelection() {
    if (!m_grid || !m_thumbnails) return;  // still at the beginning
    if (!m_places.hasOverview) m_overview->DeselectAll();
    if (!m_places.hasAlbum || m_overview->FirstSelected() >= 0) m_grid->DeselectAll();
    PictureView& view = ActiveView();
    const bool isLarge = m_viewMode != LightTableViewMode::kNormal;
    int shown = isLarge ? view.FindPath(m_preview->Path()) : -1;
    if (shown < 0 || !view[shown].IsSelected()) shown = view.FirstSelected();
    if (IsReplaced(view)) view.SelectOnly(shown);
    if (IsWindowVisible(m_window))
        m_preview->ShowPicture(isLarge && shown >= 0 ? &view[shown] : nullptr);
    RefreshTools();
}

void LightTableWindow::SelectNothing() {
    for (PictureView* const view : Views()) view->DeselectAll();
    FollowSelection();
}

// People don't mean what they had selected before when they mark pictures and press Delete.
void LightTableWindow::SetMarking(bool isOn) {
    if (m_grid->IsMarking() == isOn) return;
    m_grid->SetMarking(isOn);
    SelectNothing();
}

// Where the person is at work.
void LightTableWindow::SelectAllPictures() {
    const bool isAtAlbum = m_overview->FirstSelected() < 0 &&
                           (m_grid->FirstSelected() >= 0 || GetFocus() == m_grid->Item());
    if (IsAlbumShown() && (isAtAlbum || !IsOverviewShown())) {
        m_grid->SelectAll();
    } else if (IsOverviewShown()) {
        m_overview->SelectAll();
    }
}

void LightTableWindow::RefreshTools() {
    const bool hasAlbumSelection = m_grid->FirstSelected() >= 0;
    const bool canTurn = hasAlbumSelection || m_overview->AreSelectedJpeg();
    EnableItem(m_window, kRotateTool, canTurn);
    EnableItem(m_window, kFlipTool, canTurn);
    EnableItem(m_window, kMarkTool, m_grid->Count() > 0 && IsAlbumShown());
    EnableItem(m_window, kPictureInfoTool, hasAlbumSelection || m_overview->FirstSelected() >= 0);
    SetItemCheck(m_window, kShowOverviewTool, m_places.hasOverview);
    SetItemCheck(m_window, kShowAlbumTool, m_places.hasAlbum);
    SetItemCheck(m_window, kPreviewModeTool, m_viewMode != LightTableViewMode::kNormal);
    SetItemCheck(m_window, kMarkTool, m_grid->IsMarking());
}

// --- Thumbnails and progress ----------------------------------------------------------------

void LightTableWindow::ShowFolder(const std::string& folder) {
    m_folderCache.reset();
    const std::string before = m_overview->GetFolder();
    m_overview->SetFolder(folder);
    if (m_overview->GetFolder() != before) Uncover(*m_overview);
    // Others get no file of ours by being looked at.
    if (m_overview->Count() > 0) m_folderCache.emplace(folder == "/" ? folder : folder + "/");
}

void LightTableWindow::StartThumbnailReading() {
    if (std::exchange(m_willAsk, true)) return;
    Tasks()->Post([this] {
        m_willAsk = false;
        if (!IsWindowVisible(m_window) || m_isRenaming) return;
        // What a person has collected comes first.
        std::vector<ThumbnailRequest> requests = m_grid->MissingThumbnails();
        std::vector<ThumbnailRequest> others = m_overview->MissingThumbnails();
        std::ranges::move(others, std::back_inserter(requests));
        m_thumbnails->Want(std::move(requests));
    });
}

// Copying hides the reading of thumbnails.
LightTableWindow::WaitedFor LightTableWindow::FindWaitedFor() {
    constexpr int kWhole = 100;
    const int ofAlbum = m_grid->CountMissing();
    const int missing = ofAlbum + m_overview->CountMissing();
    // After the quick pass comes the other one.
    if (missing > 0 && !m_thumbnails->IsBusy()) StartThumbnailReading();
    m_missing = missing == 0 ? 0 : std::max(m_missing, missing);

    if (m_importProgress.total > 0) {
        return {kCopyingText, m_importProgress.done, m_importProgress.total};
    }
    if (m_album->IsOpen()) {
        const CopyProgressReport copying = m_copies->Progress(m_album->Name());
        if (copying.total > 0) return {kCopyingText, copying.done, copying.total};
    }
    if (const int percent = m_preview->GetPercent(); percent >= 0) {
        return {kReadingPreviewText, percent, kWhole};
    }
    return {ofAlbum > 0 ? kReadingAlbumText : kReadingOverviewText, m_missing - missing, m_missing};
}

void LightTableWindow::ShowProgress() {
    const WaitedFor now = FindWaitedFor();
    if (now.text == kCopyingText) SetHelpLine("");  // ends the news
    SetItemTextIfChanged(m_window, kStatusText,
                         now.total > 0 ? LoadString(now.text) : LatestNews());
    ShowItemUnlessOffscreen(m_window, kStatusProgress, now.total > 0);
    if (now.total == 0) return;
    qm::ShowProgress(m_window, kStatusProgress, static_cast<int>(now.done * 100 / now.total));
}

// --- Other windows --------------------------------------------------------------------------

void LightTableWindow::OpenOnMainWindow(const PictureItem& picture) {
    if (picture.waitsForCopy || IsHostLightTableLauncher()) return;
    const std::string path = ResolveShellLink(picture.path).value_or(picture.path);
    if (AreSameFile(path, gCurrentImage.path)) return BackToMain();
    if (HideTable() && OpenPicture(path) == SwitchResult::kFailed) ShowTable();
}

void LightTableWindow::OpenSearch() {
    m_album->Save();  // comments are found in its file
    if (!m_search) {
        m_search = std::make_unique<SearchDialog>(
            m_window,
            [this](const std::vector<ListedPicture>& pictures, HBITMAP image) {
                StartDragOut(DragSource::kFolders, pictures, image, {});
            },
            // Afterwards, since the dialog goes with the light table.
            [this](const std::string& path) {
                Tasks()->Post([this, path] { OpenOnMainWindow(FindPictureForPath(path)); });
            });
    }
    m_search->Open();
    const bool isNavigator = m_sidePage == SidePage::kNavigator || !m_album->IsOpen();
    m_search->SetFolder(isNavigator ? m_overview->GetFolder() : m_album->Folder());
}

}  // namespace qm
