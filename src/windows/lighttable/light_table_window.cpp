#include "windows/lighttable/light_table_window.h"

#include <algorithm>
#include <utility>

#include "engine/base/file_names.h"
#include "engine/base/rects.h"
#include "engine/base/system_folders.h"
#include "engine/source/current_image.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/dialog_items.h"
#include "windows/kit/main_window.h"
#include "windows/kit/own_windows.h"
#include "windows/kit/window_places.h"
#include "windows/lighttable/exif_dialog.h"
#include "windows/lighttable/light_table_items.h"

namespace qm {

LightTableWindow::LightTableWindow() : DialogPanelBase(nullptr, kLightTableDialog, false) {}

LightTableWindow::~LightTableWindow() { Close(); }

// --- The window -----------------------------------------------------------------------------

bool LightTableWindow::ShowTable() {
    if (!Open()) return false;
    for (const HWND window : OwnWindows()) {
        if (window == m_window || !IsWindowVisible(window)) continue;
        m_hiddenWindows.push_back(window);
        ShowWindow(window, SW_HIDE);
    }
    SetForegroundWindow(m_window);
    AskForThumbnails();
    return true;
}

bool LightTableWindow::HideTable() {
    for (const HWND window : std::exchange(m_hiddenWindows, {})) ShowWindow(window, SW_SHOW);
    ShowWindow(m_window, SW_HIDE);
    m_thumbnails->Stop();
    return true;
}

bool LightTableWindow::OnInitDialog() {
    constexpr int kNavigatorText = 7032;
    AddOwnWindow(m_window);
    m_tasks = std::make_shared<WindowTasks>(m_window);
    SendDlgItemMessage(m_window, kSideTabs, TCM_INSERTITEM, 0, LoadString(kNavigatorText).c_str());
    CreatePanes();
    CreateFolderTree();
    return false;
}

void LightTableWindow::PlaceWindow() {
    SetSizeLimits(m_window, GetSmallestLightTable(m_window), {});
    constexpr int kTitleBar = 36, kEdge = 6;  // of the desktop's frame around it
    MONITORINFO monitor;
    GetMonitorInfo(MonitorFromWindow(GetMainWindow()), &monitor);
    RECT place = monitor.rcWork;
    ShrinkRect(place, UnitsToPixels(m_window, kEdge), UnitsToPixels(m_window, kEdge));
    place.top += UnitsToPixels(m_window, kTitleBar - kEdge);
    MoveItemToRect(m_window, 0, place);
    LayOut();
}

void LightTableWindow::CreatePanes() {
    m_magnifier = std::make_unique<MagnifierPane>(
        m_window, kMagnifier, m_tasks,
        [this](const std::string& text) { SetItemText(m_window, kPictureSizeText, text); });
    m_overview = std::make_unique<OverviewPane>(m_window, kOverview);
    m_overview->SetScrollBarIds(kOverviewBar);
    m_overview->SetCallbacks({
        .changed = [this] { RefreshTools(); },
        .hovered = [this](const PictureItem* picture,
                          POINT point) { m_magnifier->ShowPicture(picture, point); },
        .opened = [this](const PictureItem& picture) { OpenOnMainWindow(picture); },
        .menuWanted = [this](POINT point) { ShowOverviewMenu(point); },
        .thumbnailsWanted = [this] { AskForThumbnails(); },
    });
    m_thumbnails = std::make_unique<ThumbnailWorker>(
        LoadCachedThumbnail,
        [this, tasks = m_tasks](const ThumbnailRequest& request, LoadedThumbnail loaded) {
            tasks->Post([this, request, loaded = std::move(loaded)] {
                m_overview->TakeThumbnail(request, loaded);
            });
        });
}

void LightTableWindow::CreateFolderTree() {
    constexpr int kInset = 2;
    m_treePane = std::make_unique<FolderTreePane>(m_window, kFolderTree);
    m_treePane->SetScrollBarIds(kFolderTreeBar);
    m_folders = std::make_unique<FolderTreeView>(
        FolderTreePlace{.parent = m_window,
                        .item = kFolderTree,
                        .scrollBar = kFolderTreeBar,
                        .combo = kFolderCombo,
                        .margins = {kInset, kInset, kInset, kInset}});
    m_folders->SetCallbacks({
        .folderChanged = [this](const std::string& folder) { ShowFolder(folder); },
        .fileArrived = [this](const DroppedFiles::Arrived& file, bool) { FileSaved(file.to); },
    });
    m_treePane->ShowTree(m_folders.get());
    const std::string& open = gCurrentImage.path;
    const std::string folder =
        open.empty() ? GetPicturesFolder().value_or("/") : RemovePathFileName(open);
    m_folders->SetRootPath(folder);
    m_folders->SetCurrentFolderPath(folder, true);
    m_folders->Rebuild();
}

void LightTableWindow::ShowFolder(const std::string& folder) {
    m_folderCache.emplace(folder == "/" ? folder : folder + "/");
    m_overview->SetFolder(folder);
}

bool LightTableWindow::OnDestroy() {
    m_tasks->Close();
    m_thumbnails = nullptr;
    m_treePane = nullptr;
    m_folders = nullptr;
    m_magnifier = nullptr;
    m_overview = nullptr;
    return true;
}

void LightTableWindow::LayOut() {
    LayoutLightTable(m_window, m_places);
    m_treePane->UpdateScrollBars(false);
}

void LightTableWindow::FileSaved(const std::string& path) {
    if (RemovePathFileName(path) == m_overview->GetFolder()) m_overview->LoadFolder(false);
    m_folders->RefreshFolderOf(path);
}

// --- Messages -------------------------------------------------------------------------------

bool LightTableWindow::OnCommand(int control, int notification) {
    switch (control) {
        case IDCANCEL:
        case kQuitProgramCommand:
            PostMessage(GetMainWindow(), WM_COMMAND, kQuitProgramCommand);
            return true;
        case kCloseCommand:
        case kBackToMainTool:
            HideTable();
            return true;
        case kSelectAllCommand:
            m_overview->SelectAll();
            return true;
        case kThumbnailSizeTool:
            ChooseThumbnailSize();
            return true;
        case kSortTool:
            ChooseSorting();
            return true;
        case kPictureInfoTool:
            RunExifDialog(m_window, m_overview->SelectedPaths());
            return true;
        case kFolderCombo:
            if (notification == CBN_SELCHANGE) m_folders->OnComboSelect();
            return true;
        default:
            return false;
    }
}

bool LightTableWindow::OnNotify(int, NMHDR*) { return false; }

bool LightTableWindow::OnScroll(int control, int code) {
    const HWND bar = GetDlgItem(m_window, control);
    return m_overview->HandleScrollMessage(code, bar) ||
           m_treePane->HandleScrollMessage(code, bar);
}

bool LightTableWindow::OnTimer(uintptr_t) {
    ShowThumbnailProgress();
    return true;
}

intptr_t LightTableWindow::OnMessage(unsigned message, uintptr_t, intptr_t lParam) {
    switch (message) {
        case WindowTasks::kMessage:
            m_tasks->Run();
            return true;
        case WM_SIZE:
            if (m_treePane && !IsIconic(m_window)) LayOut();
            return true;
        case WM_MEASUREITEM:
            return MeasureIconListItem(reinterpret_cast<MEASUREITEMSTRUCT*>(lParam));
        case WM_DRAWITEM:
            return m_folders->DrawComboItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
        default:
            return 0;
    }
}

bool LightTableWindow::OnInput(const MSG& message) {
    return message.message == WM_KEYDOWN && HandleKey(message);
}

bool LightTableWindow::HandleKey(const MSG& message) {
    const bool isControl = message.keys & MK_CONTROL;
    // Trees, lists and fields move by themselves.
    const bool isOverPictures = message.hwnd == m_overview->Item() || message.hwnd == m_window;
    switch (message.wParam) {
        case VK_ESCAPE:
            return true;
        case 'I':
            if (isControl) PostMessage(m_window, WM_COMMAND, kPictureInfoTool);
            return isControl;
        case VK_LEFT:
            return isOverPictures && m_overview->MoveSelection(Direction::kLeft);
        case VK_UP:
            return isOverPictures && m_overview->MoveSelection(Direction::kUp);
        case VK_RIGHT:
            return isOverPictures && m_overview->MoveSelection(Direction::kRight);
        case VK_DOWN:
            return isOverPictures && m_overview->MoveSelection(Direction::kDown);
        default:
            return false;
    }
}

void LightTableWindow::RefreshTools() {
    EnableItem(m_window, kPictureInfoTool, m_overview->FirstSelected() >= 0);
}

// --- Thumbnails -----------------------------------------------------------------------------

void LightTableWindow::AskForThumbnails() {
    if (std::exchange(m_willAsk, true)) return;
    m_tasks->Post([this] {
        m_willAsk = false;
        if (IsWindowVisible(m_window)) m_thumbnails->Want(m_overview->MissingThumbnails());
    });
}

void LightTableWindow::ShowThumbnailProgress() {
    constexpr int kReadingOverview = 7002;
    const int missing = static_cast<int>(m_overview->MissingThumbnails().size());
    // After the quick pass comes the other one.
    if (missing > 0 && !m_thumbnails->IsBusy()) AskForThumbnails();
    m_missing = missing == 0 ? 0 : std::max(m_missing, missing);
    SetItemTextIfChanged(m_window, kStatusText, missing ? LoadString(kReadingOverview) : "");
    ShowWindow(GetDlgItem(m_window, kStatusProgress), missing ? SW_SHOWNOACTIVATE : SW_HIDE);
    SendDlgItemMessage(m_window, kStatusProgress, PBM_SETRANGE32, 0,
                       static_cast<intptr_t>(std::max(m_missing, 1)));
    SendDlgItemMessage(m_window, kStatusProgress, PBM_SETPOS,
                       static_cast<uintptr_t>(m_missing - missing));
}

// --- Opening --------------------------------------------------------------------------------

void LightTableWindow::OpenOnMainWindow(const PictureItem& picture) {
    const std::string path = ResolveShellLink(picture.path).value_or(picture.path);
    if (!HideTable() || path == gCurrentImage.path) return;
    if (OpenPicture(path, picture.GetOrientation()) == SwitchResult::kFailed) ShowTable();
}

}  // namespace qm
