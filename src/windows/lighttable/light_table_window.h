// The window behind `light_table.h`, for the files of this room: the window itself, its menus, the
// current album, what is done with files, and what is dropped.
#pragma once

#include <array>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/batch/move_and_rename.h"
#include "engine/lighttable/card_import.h"
#include "engine/lighttable/folder_converter.h"
#include "engine/lighttable/kept_turns.h"
#include "engine/lighttable/light_table_records.h"
#include "engine/lighttable/picture_copier.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "engine/lighttable/thumbnail_worker.h"
#include "platform/transfer.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/window_tasks.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/panes/folder_tree_pane.h"
#include "windows/lighttable/album_grid.h"
#include "windows/lighttable/full_screen_view.h"
#include "windows/lighttable/light_table_places.h"
#include "windows/lighttable/magnifier_pane.h"
#include "windows/lighttable/overview_pane.h"
#include "windows/lighttable/preview_pane.h"
#include "windows/lighttable/search_dialog.h"
#include "windows/lighttable/splitter_bar.h"

namespace qm {

class LightTableWindow : public DialogPanelBase, private SessionView {
 public:
    LightTableWindow();
    ~LightTableWindow() override;

    // In place of the program's other windows.
    bool ShowTable();
    // While pictures are being copied it has to stay.
    bool CanHide() const { return m_copiers.empty() && m_dropsToAdd == 0 && !m_importer; }
    // False when that is so, which the person is told.
    bool HideTable();
    // The same, and shows the current picture there.
    void BackToMain();
    // For a picture that is opened: the turn that it was given here since it was opened last.
    std::optional<Orientation> TakeTurn(const std::string& path);
    // Views that show the folders of these files show them too.
    void PicturesSaved(const std::vector<std::string>& paths) override;
    const OverviewPane& Overview() const { return *m_overview; }
    const AlbumGrid& Grid() const { return *m_grid; }
    const std::string& NavigatorRoot() const { return m_folders->GetRootPath(); }

 private:
    // --- The window ---
    bool OnInitDialog() override;
    void PlaceWindow() override;
    bool OnCommand(int control, int notification) override;
    bool OnTabChosen(int tabs, int tab) override;
    bool OnScroll(int control, int code) override;
    bool OnTimer(uintptr_t id) override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    bool OnDestroy() override;
    bool OnKey(const KeyInput& key) override;
    void OnSized(int kind) override;
    void OnDesktopChanged(DesktopChange change) override;
    bool OnMeasureItem(MEASUREITEMSTRUCT& item) override;
    bool OnDrawItem(const DRAWITEMSTRUCT& item) override;

    void SettingsChanged() override;
    void ImageChanged() override;
    void CreatePictureViews();
    void CreateTrees();
    void SelectSidePage(SidePage page);
    void ShowPictureViews();
    void LayOut();
    bool IsOverviewShown() const;
    bool IsAlbumShown() const;
    // The large preview stands in its place.
    bool IsReplaced(const PictureView& view) const;
    void RefreshTools();
    bool MoveSelection(Direction direction);
    // The view whose pictures tools work on: the overview while something is selected there.
    PictureView& ActiveView() const;
    std::array<PictureView*, 2> Views() const { return {m_overview.get(), m_grid.get()}; }

    // What a worker reports with it comes to the member, on the window's thread.
    template <class... Values>
    auto Posting(void (LightTableWindow::*member)(Values...)) {
        return [this, tasks = Tasks(), member](std::decay_t<Values>... values) {
            tasks->Post([this, member, values...] { (this->*member)(values...); });
        };
    }

    void SelectAllPictures();
    void UndoAction();

    void ShowFolder(const std::string& folder);
    void StartThumbnailReading();
    void ShowProgress();
    void OpenOnMainWindow(const PictureItem& picture);
    void OpenSearch();

    // --- Presets (light_table_presets.cpp) ---
    LightTableLayout GetLayout() const;
    void ApplyLayout(const LightTableLayout& layout);
    void ArrangeAs(const LightTableLayout& layout);
    void FillPresetList();
    void SelectMatchingPreset();
    void ApplySelectedPreset();
    void SavePreset();
    void DeleteSelectedPreset();

    // --- Menus (light_table_menus.cpp) ---
    void ShowThumbnailSizeMenu();
    void ShowSortMenu();
    void ShowPrintMenu();
    void ShowCardMenu();
    void ShowDeleteMenu();
    void ShowOverviewMenu(POINT screenPoint);
    void ShowAlbumMenu(POINT screenPoint);
    void RefreshThumbnails(PictureView& view, const std::string& folder);

    // --- Looking closely (light_table_preview.cpp) ---
    void ShowPreviewModeMenu();
    void SetViewMode(LightTableViewMode mode);
    COLORREF PreviewColor() const;
    void ShowSelectedLarge();
    void ShowSelectedFullScreen(FullScreenSize size);

    // --- The album (light_table_album.cpp) ---
    void MakeAlbumCurrent(const std::string& name, bool again = false);
    void ReloadAlbums();
    void AlbumEdited() { m_isAlbumEdited = true; }
    void WriteCurrentAlbum();
    // The same without waiting for the disk, for changes that a person doesn't wait for.
    void StartSaving();
    // False when the album has to be saved once more, by `WriteCurrentAlbum`.
    bool FinishSaving();
    // Asks, when the album that is shown can't be saved.
    bool MayLoseChanges() const;
    void MakeNewAlbum();
    void ShowCurrentAlbum();
    void MarkShownAlbum();
    void DeleteCurrentAlbum();
    // Waiting pictures, to be copied into the album's folder.
    void AddToAlbum(const std::string& album, std::vector<PictureItem> pictures,
                    const std::optional<POINT>& corner);
    void StartCopyWorker(const std::string& album, const std::vector<PictureItem>& pictures);
    void TakeCopied(const CopiedPicture& copied);
    void TakeCopyProgress(const CopyProgressReport& progress);
    void CopyingEnded(const std::string& album, const std::vector<std::string>& failed);
    void SaveCopiedElsewhere();
    void StopCopyWorker();

    // --- Files (light_table_files.cpp) ---
    void DeleteFiles(const std::vector<std::string>& paths);
    void DeleteOverviewPictures(const std::function<bool(const PictureItem&)>& isChosen);
    void DeleteAlbumPictures(const std::function<bool(const PictureItem&)>& isChosen);
    void FilesChanged(const std::vector<std::string>& paths);
    void FilesDropped(const std::vector<RenamedFile>& files);
    void RenamePicture(const std::string& path, const std::string& name);
    void MoveAndRenameSelected(const PictureView& view);
    void RotateSelected(int quarterTurns, bool flipH, bool flipV);
    void ShowTurned(const PictureItem& turned, bool isFileTurned);
    TurnsByPath ReadTurns(const std::string& folder) const;
    bool IsInAlbum(const std::string& path) const;  // the one that is shown
    void ExportCurrentAlbum();

    // --- Memory cards (light_table_import.cpp) ---
    void ImportFromCard(bool isOffered);
    void TakeImportProgress(const ImportProgress& progress);
    void ImportEnded(const MoveAndRenameResult& result);
    void OfferNewCards();
    void RefreshCacheFlags();

    // --- Converting raw files (light_table_converter.cpp) ---
    enum class Conversion { kCounting, kRunning };
    void StartFolderConverter(bool onlyCounts);
    void ShowCacheUse();
    void ToggleConverter();
    void TakeConverterStatus(const ConverterStatus& status);
    void TakeConversion(const std::string& path, int done, int total);
    void TakeConverted(const std::string& path);

    // --- Drops (light_table_drops.cpp) ---
    enum class DragSource { kOutside, kFolders, kAlbums, kOverview, kAlbum };
    struct DropPlan {
        unsigned effect = DROPEFFECT_NONE;
        int target = 0;         // the item
        std::string path = {};  // of the folder or album under the mouse
        RECT mark = {};         // its row in the tree
    };
    void AcceptDrops();
    void StartDragOut(DragSource source, const std::vector<ListedPicture>& pictures, HBITMAP image,
                      POINT hotSpot);
    DropPlan PlanDrop(const Drop& drop) const;
    unsigned TakeDrop(const Drop& drop);
    void DropOnAlbum(const std::string& album, const std::vector<ListedPicture>& pictures,
                     const std::optional<POINT>& point);
    struct DroppedPicture {
        ListedPicture listed;
        std::string file;  // itself, where the listed one is a link
        std::string comment;
    };
    static std::vector<DroppedPicture> ListDropped(const std::vector<ListedPicture>& dropped);
    void AddDropped(const std::string& album, const std::vector<DroppedPicture>& pictures,
                    const std::optional<POINT>& corner);
    void MoveInAlbum(const std::vector<ListedPicture>& pictures, POINT point);
    void DropOnTrash(DragSource source, const std::vector<ListedPicture>& pictures);
    void MarkDropTarget(const DropPlan& plan) const;
    void AutoScrollPane();

    std::unique_ptr<OverviewPane> m_overview;
    std::unique_ptr<AlbumGrid> m_grid;
    std::unique_ptr<SplitterBar> m_splitter;
    std::unique_ptr<MagnifierPane> m_magnifier;
    std::unique_ptr<PreviewPane> m_preview;
    std::unique_ptr<SearchDialog> m_search;
    std::unique_ptr<FolderTreePane> m_treePane;
    std::unique_ptr<FolderTreeView> m_folders;
    std::unique_ptr<FolderTreeView> m_albums;
    std::unique_ptr<ThumbnailWorker> m_thumbnails;
    std::optional<ThumbnailCacheSession> m_folderCache;  // of the overview's folder
    PicturePlaces m_places;
    SidePage m_sidePage = SidePage::kNavigator;
    LightTableViewMode m_viewMode = LightTableViewMode::kNormal;
    int32_t m_previewBackground = 1;  // as stored
    COLORREF m_ownBackground = 0;
    int32_t m_fullScreenSize = 2;
    PictureChoice m_pictureChoice = PictureChoice::kAll;
    std::vector<LayoutPreset> m_presets;
    std::vector<IconListEntry> m_presetLooks;

    std::optional<Album> m_album;
    bool m_isAlbumEdited = false;
    std::future<std::optional<Album>> m_saving;
    int m_ticksToSave = 0;
    std::map<std::string, std::unique_ptr<PictureCopier>> m_copiers;  // by album
    std::future<void> m_listing;                                      // of dropped files
    int m_dropsToAdd = 0;                                             // that are listed
    std::vector<CopiedPicture> m_copiedElsewhere;                     // in albums that aren't shown
    CopyProgressReport m_copyProgress;                                // of the shown album

    std::vector<RenamedFile> m_dropped;  // on a folder, a moment ago
    bool m_willAsk = false;              // for thumbnails, once for all changes of the moment
    int m_missing = 0;                   // thumbnails, at most since there was none missing
    DragSource m_dragSource = DragSource::kOutside;
    int m_ticksAtEdge = 0;
    CardWatch m_cards;
    int m_ticksToLook = 0;    // for new cards and files
    int m_ticksToDrives = 0;  // until the folders are listed anew
    std::unique_ptr<CardImporter> m_importer;
    ImportProgress m_importProgress;
    std::unique_ptr<FolderConverter> m_converter;
    Conversion m_conversion = Conversion::kCounting;
    std::vector<HWND> m_hiddenWindows;
};

// Null while the light table was never opened.
LightTableWindow* GetLightTableWindow();

}  // namespace qm
