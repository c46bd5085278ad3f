// The window behind `light_table.h`. At its left stand the trees of folders and albums, or the
// presets, above the magnifier; at its right the overview of a folder above the pictures of an
// album, or the large preview in place of one of them. Each of these is a class of its own; the
// window connects them and does what concerns several. Its functions stand in the file that the
// heading above them names.
#pragma once

#include <array>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/batch/move_and_rename.h"
#include "engine/image/orientation.h"
#include "engine/lighttable/card_import.h"
#include "engine/lighttable/kept_turns.h"
#include "engine/lighttable/light_table_records.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "engine/lighttable/thumbnail_worker.h"
#include "platform/transfer.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/panes/folder_tree_pane.h"
#include "windows/lighttable/album_converter.h"
#include "windows/lighttable/album_copies.h"
#include "windows/lighttable/album_grid.h"
#include "windows/lighttable/dropped_pictures.h"
#include "windows/lighttable/full_screen_view.h"
#include "windows/lighttable/layout_presets.h"
#include "windows/lighttable/light_table_places.h"
#include "windows/lighttable/magnifier_pane.h"
#include "windows/lighttable/overview_pane.h"
#include "windows/lighttable/preview_pane.h"
#include "windows/lighttable/search_dialog.h"
#include "windows/lighttable/shown_album.h"
#include "windows/lighttable/splitter_bar.h"

namespace qm {

class LightTableWindow : public DialogPanelBase, private SessionView {
 public:
    LightTableWindow();
    ~LightTableWindow() override;

    // In place of the program's other windows.
    bool ShowTable();
    // While pictures are being copied it has to stay.
    bool CanHide() const { return !m_copies->IsRunning() && m_dropsToAdd == 0 && !m_importer; }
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
    const std::string& NavigatorRoot() const { return m_folderTree->GetRootPath(); }

 private:
    // --- The window (light_table_window.cpp) ---
    bool OnInitDialog() override;
    void CreateLargeViews();  // magnifier and preview
    void CreatePictureViews();
    void ConnectPictureViews();
    void CreateTrees();
    void PlaceWindow() override;
    bool OnDestroy() override;

    bool OnCommand(int control, int notification) override;
    bool OnTabChosen(int tabs, int tab) override;
    bool OnScroll(int control, int code) override;
    bool OnKey(const KeyInput& key) override;
    bool OnTimer(uintptr_t id) override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    void OnSized(int kind) override;
    void OnSizingEnded() override;
    void OnDesktopChanged(DesktopChange change) override;
    bool OnMeasureItem(MEASUREITEMSTRUCT& item) override;
    bool OnDrawItem(const DRAWITEMSTRUCT& item) override;
    void SettingsChanged() override;
    void ImageChanged() override;

    void SwitchPictureView(bool isOverview);
    void ShowPictureViews();
    // Who chooses another folder or album wants to see it, and not the large preview before it.
    void Uncover(const PictureView& view);
    void LayOut();
    bool IsOverviewShown() const;
    bool IsAlbumShown() const;
    // The large preview stands in its place.
    bool IsReplaced(const PictureView& view) const;
    // Tools work on what is selected, here. It is in sight: see `FollowSelection`.
    PictureView& ActiveView() const;
    // After each change of pictures, selection or views.
    void FollowSelection();
    void SelectNothing();
    void SetMarking(bool isOn);
    std::array<PictureView*, 2> Views() const { return {m_overview.get(), m_grid.get()}; }
    bool MoveSelection(Direction direction);
    void SelectAllPictures();
    void RefreshTools();

    void ShowFolder(const std::string& folder);
    void StartThumbnailReading();
    // What the person waits for, beside the progress bar.
    struct WaitedFor {
        int text = 0;
        int64_t done = 0;
        int64_t total = 0;  // 0: nothing
    };
    WaitedFor FindWaitedFor();
    void ShowProgress();
    void OpenOnMainWindow(const PictureItem& picture);
    void OpenSearch();

    // --- How it is arranged (light_table_layout.cpp) ---
    LightTableLayout GetLayout() const;
    void RestoreLastLayout(const std::optional<LightTableLayout>& last);
    void ApplyLayout(const LightTableLayout& layout);
    void ArrangeAs(const LightTableLayout& layout);
    void SelectSidePage(SidePage page);
    void UndoAction();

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
    void ShowSelectedFullScreen(FullScreenSize size);

    // --- Albums (light_table_album.cpp) ---
    void ShowAlbum(const std::string& name);
    void LoadAlbum(const std::string& name);  // also when it is shown already
    void FollowAlbumFolder(bool atOnce = false);
    void AskAboutReturned();
    std::vector<PictureItem> FindWaitingPictures() const;
    // Asks, when the album that is shown can't be saved.
    bool MayLoseChanges() const;
    void ShowCurrentAlbum();
    void MarkShownAlbum();
    void ReloadAlbums();
    void MakeNewAlbum();
    void AlbumRenamed(const std::string& from, const std::string& to);
    void DeleteCurrentAlbum();
    // Waiting pictures, to be copied into the album's folder.
    void AddToAlbum(const std::string& album, std::vector<PictureItem> pictures,
                    const std::optional<POINT>& corner);
    bool TakeCopied(const CopiedPicture& copied);
    void CopyingEnded(const std::string& album, const std::vector<std::string>& failed);
    void StopCopying();
    void ExportCurrentAlbum();

    // --- Files (light_table_files.cpp) ---
    // False while some of them, or what lies in them, are still to be copied, or a card is imported
    // into one of these folders. The person is told.
    bool MayTakeAway(const std::vector<std::string>& paths) const;
    // False when all of them stay.
    bool DeleteFiles(const std::vector<std::string>& paths,
                     const std::vector<std::string>& unreadable = {});
    void DeleteOverviewPictures(const std::function<bool(const PictureItem&)>& isChosen);
    void DeleteAlbumPictures(const std::function<bool(const PictureItem&)>& isChosen);
    void FileChanged(const std::string& path);
    void FilesGone(const std::vector<std::string>& paths);
    void FilesMoved(const std::vector<RenamedFile>& files);
    void RenamePicture(const std::string& path, const std::string& name);
    void MoveAndRenameSelected(PictureView& view);
    void TurnSelected(const OrientationChoice& turn);
    void ShowTurned(const PictureItem& turned, bool isFileTurned);
    TurnsByPath ReadTurns(const std::string& folder) const;
    bool IsInAlbum(const std::string& path) const;  // the one that is shown
    // Pictures show whether they have a converted copy.
    void RefreshCacheFlags();
    void FileConverted(const std::string& path);

    // --- Memory cards (light_table_import.cpp) ---
    void ImportFromCard(bool isOffered);
    void TakeImportProgress(const ImportProgress& progress);
    void ImportEnded(const ImportResult& result);
    void OfferNewCards();

    // --- Drag and drop (light_table_drops.cpp) ---
    enum class DragSource { kOutside, kFolders, kAlbums, kOverview, kAlbum };
    enum class DropTarget {
        kNowhere,
        kPlaceInAlbum,  // of the shown album
        kShownAlbum,    // its button
        kAlbumInTree,
        kFolderInTree,
        kNavigator,  // shows the dropped folder
        kTrash,
    };
    struct DropPlan {
        DropTarget target = DropTarget::kNowhere;
        unsigned effect = DROPEFFECT_NONE;
        std::string path = {};  // of the folder or album in the tree
        RECT mark = {};         // its row there
    };
    void StartDragOut(DragSource source, const std::vector<ListedPicture>& pictures, HBITMAP image,
                      POINT hotSpot);
    void AutoScrollPane();
    void AcceptDrops();
    DropPlan PlanDrop(const Drop& drop) const;
    DropPlan PlanDropOnFolders(const Drop& drop, bool isOnTree) const;
    void MarkDropTarget(const DropPlan& plan) const;
    unsigned TakeDrop(const Drop& drop);
    void CarryOut(const DropPlan& plan, DragSource source,
                  const std::vector<ListedPicture>& pictures, POINT point);
    void MoveInAlbum(const std::vector<ListedPicture>& pictures, POINT point);
    void DropOnAlbum(const std::string& album, const std::vector<ListedPicture>& pictures,
                     const std::optional<POINT>& point);
    void AddDropped(const std::string& album, const DroppedPictures& pictures,
                    const std::optional<POINT>& corner);
    void DropOnTrash(DragSource source, const std::vector<ListedPicture>& pictures);

    // --- What the window consists of ---
    std::unique_ptr<OverviewPane> m_overview;
    std::unique_ptr<AlbumGrid> m_grid;
    std::unique_ptr<SplitterBar> m_splitter;  // between these
    std::unique_ptr<MagnifierPane> m_magnifier;
    std::unique_ptr<PreviewPane> m_preview;
    std::unique_ptr<FolderTreePane> m_treePane;  // shows one of the trees
    std::unique_ptr<FolderTreeView> m_folderTree;
    std::unique_ptr<FolderTreeView> m_albumTree;
    std::unique_ptr<LayoutPresets> m_presets;
    std::unique_ptr<SearchDialog> m_search;  // null while it was never opened
    std::vector<HWND> m_hiddenWindows;       // the program's others

    // --- How it is arranged ---
    PicturePlaces m_places;
    SidePage m_sidePage = SidePage::kNavigator;
    LightTableViewMode m_viewMode = LightTableViewMode::kNormal;
    int32_t m_previewBackground = 1;  // as stored
    COLORREF m_ownBackground = 0;
    int32_t m_fullScreenSize = 2;
    RECT m_normalSize;                                    // of the window while it isn't maximised
    PictureChoice m_pictureChoice = PictureChoice::kAll;  // of the last export

    // --- Thumbnails ---
    std::unique_ptr<ThumbnailWorker> m_thumbnails;
    std::optional<ThumbnailCacheSession> m_folderCache;  // of the overview's folder
    bool m_willAsk = false;     // for thumbnails, once for all changes of the moment
    bool m_isRenaming = false;  // they wait until their files have all got their names
    int m_missing = 0;          // thumbnails, at most since there was none missing

    // --- The album, and what comes into it ---
    std::unique_ptr<ShownAlbum> m_album;
    std::unique_ptr<AlbumCopies> m_copies;
    std::unique_ptr<AlbumConverter> m_converter;
    CardWatch m_cards;
    std::unique_ptr<CardImporter> m_importer;    // null when nothing is imported
    std::string m_importSource, m_importTarget;  // folders
    bool m_importMoves = false;                  // the pictures leave the card
    ImportProgress m_importProgress;

    // --- Drag and drop ---
    DragSource m_dragSource = DragSource::kOutside;
    int m_ticksAtEdge = 0;
    std::vector<std::future<void>> m_listings;  // of dropped files, one for each drop
    int m_dropsToAdd = 0;                       // that are listed
    std::vector<RenamedFile> m_movedToFolder;   // by a drop on the tree, a moment ago

    // --- Until it looks again ---
    int m_ticksToLook = 0;    // for new cards and files
    int m_ticksToDrives = 0;  // for disks; 0: none has come or gone
};

// Null while the light table was never opened.
LightTableWindow* GetLightTableWindow();

}  // namespace qm
