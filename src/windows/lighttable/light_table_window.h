// The window behind `light_table.h`, for the files of this room.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/lighttable/thumbnail_cache.h"
#include "engine/lighttable/thumbnail_worker.h"
#include "windows/kit/dialog_panel.h"
#include "windows/kit/folder_tree_pane.h"
#include "windows/kit/window_tasks.h"
#include "windows/lighttable/light_table_layout.h"
#include "windows/lighttable/magnifier_pane.h"
#include "windows/lighttable/overview_pane.h"

namespace qm {

class LightTableWindow : public DialogPanelBase {
 public:
    LightTableWindow();
    ~LightTableWindow() override;

    // In place of the program's other windows.
    bool ShowTable();
    bool HideTable();
    void FileSaved(const std::string& path);

 private:
    bool OnInitDialog() override;
    void PlaceWindow() override;
    bool OnCommand(int control, int notification) override;
    bool OnNotify(int control, NMHDR* header) override;
    bool OnScroll(int control, int code) override;
    bool OnTimer(uintptr_t id) override;
    bool OnDestroy() override;
    bool OnInput(const MSG& message) override;
    intptr_t OnMessage(unsigned message, uintptr_t wParam, intptr_t lParam) override;

    void CreatePanes();
    void CreateFolderTree();
    void ShowFolder(const std::string& folder);
    void LayOut();
    void RefreshTools();
    bool HandleKey(const MSG& message);

    // Thumbnails
    void AskForThumbnails();
    void ShowThumbnailProgress();

    // Menus
    void ChooseThumbnailSize();
    void ChooseSorting();
    void ShowOverviewMenu(POINT screenPoint);

    void OpenOnMainWindow(const PictureItem& picture);

    std::shared_ptr<WindowTasks> m_tasks;
    std::unique_ptr<OverviewPane> m_overview;
    std::unique_ptr<MagnifierPane> m_magnifier;
    std::unique_ptr<FolderTreePane> m_treePane;
    std::unique_ptr<FolderTreeView> m_folders;
    std::unique_ptr<ThumbnailWorker> m_thumbnails;
    std::optional<ThumbnailCacheSession> m_folderCache;  // of the overview's folder
    PicturePlaces m_places{.hasLower = false};
    bool m_willAsk = false;  // for thumbnails, once for all changes of the moment
    int m_missing = 0;       // thumbnails, at most since there was none missing
    std::vector<HWND> m_hiddenWindows;
};

}  // namespace qm
