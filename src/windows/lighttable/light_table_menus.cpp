// The menus of the light table.

#include "dialogs/light_table.h"
#include "engine/base/files/file_names.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/picture_folder.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "platform/services.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/lighttable/light_table_printing.h"
#include "windows/lighttable/light_table_window.h"
#include "windows/lighttable/picture_sources.h"

namespace qm {
using namespace dialogs::light_table;
namespace {

// As `FileOrder`.
constexpr int kOrderTexts[] = {7110, 7111, 7112, 7120};
constexpr int kOverviewOrderTexts[] = {7022, 7023, 7024, 7060};
constexpr int kAlbumOrderTexts[] = {7025, 7026, 7027, 7061};

// Of the menus that a right click opens.
constexpr int kDeleteAllOfAlbumText = 7106, kDeleteSelectedOfAlbumText = 7107;
constexpr int kDeleteMarkedText = 7116, kSelectAllOfAlbumText = 7119, kSelectTurnedText = 7121;
constexpr int kSnapText = 7113, kRefreshText = 7123, kRenameText = 7124;
constexpr int kDeleteAllText = 7150, kDeleteSelectedText = 7151, kDeleteUnreadableText = 7152;
constexpr int kSelectAllText = 7153;

bool IsKnown(const PictureItem& picture) { return !picture.IsPending() || picture.HasImage(); }
// "Select all" means those that nobody has seen yet, too.
bool IsSelectedAndKnown(const PictureItem& picture) {
    return picture.IsSelected() && IsKnown(picture);
}
bool IsMarkedByPerson(const PictureItem& picture) { return picture.mark == kMarkedByPerson; }
bool IsTurned(const PictureItem& picture) { return picture.GetTurn().has_value(); }

}  // namespace

void LightTableWindow::ShowThumbnailSizeMenu() {
    enum Command { kOverviewSizes = 10501, kAlbumSizes = 10506, kMagnifierModes = 10511 };
    constexpr int kSizes = 4, kFirstOverviewText = 7009, kFirstAlbumText = 7013;
    constexpr int kModeTexts[] = {7021, 7029, 7030, 7031};
    PopupMenu menu;
    const auto addSizes = [&](int command, int text, const PictureView& view) {
        for (int size = 0; size < kSizes; ++size) {
            menu.Add(
                command + size, text + size,
                {.isEnabled = !IsReplaced(view), .isChecked = view.Look().sizeClass == size + 1});
        }
        menu.AddLine();
    };
    addSizes(kOverviewSizes, kFirstOverviewText, *m_overview);
    addSizes(kAlbumSizes, kFirstAlbumText, *m_grid);
    int mode = static_cast<int>(MagnifierMode::kHalf);
    for (const int text : kModeTexts) {
        menu.Add(kMagnifierModes + mode, text, {.isChecked = int(m_magnifier->GetMode()) == mode});
        ++mode;
    }
    const int chosen = menu.ChooseBelow(m_window, kThumbnailSizeTool);
    if (chosen >= kMagnifierModes) {
        m_magnifier->SetMode(static_cast<MagnifierMode>(chosen - kMagnifierModes));
    } else if (chosen >= kAlbumSizes) {
        m_grid->SetSizeClass(chosen - kAlbumSizes + 1);
        m_album->Edited();
    } else if (chosen >= kOverviewSizes) {
        m_overview->SetSizeClass(chosen - kOverviewSizes + 1);
    }
}

void LightTableWindow::ShowSortMenu() {
    enum Command { kOverviewOrders = 10511, kAlbumOrders = 10516, kSnap = 10520 };
    constexpr int kSnapAlbumText = 7028;
    PopupMenu menu;
    int command = kOverviewOrders;
    for (const int text : kOverviewOrderTexts) {
        const auto order = static_cast<FileOrder>(command - kOverviewOrders);
        menu.Add(
            command++, text,
            {.isEnabled = !IsReplaced(*m_overview), .isChecked = m_overview->GetOrder() == order});
    }
    menu.AddLine();
    command = kAlbumOrders;
    const PopupMenu::State ofAlbum{.isEnabled = !IsReplaced(*m_grid)};
    for (const int text : kAlbumOrderTexts) menu.Add(command++, text, ofAlbum);
    menu.Add(kSnap, kSnapAlbumText, ofAlbum);
    const int chosen = menu.ChooseBelow(m_window, kSortTool);
    if (chosen == kSnap) {
        m_grid->SnapAllToGrid();
    } else if (chosen >= kAlbumOrders) {
        m_grid->SortAndArrange(static_cast<FileOrder>(chosen - kAlbumOrders));
    } else if (chosen) {
        m_overview->SetOrder(static_cast<FileOrder>(chosen - kOverviewOrders));
    }
}

void LightTableWindow::ShowPrintMenu() {
    enum Command { kSheetOfOverview = 10541, kSheetOfAlbum = 10542, kPageLayout = 10544 };
    constexpr int kSheetOfOverviewText = 7117, kSheetOfAlbumText = 7118, kPageLayoutText = 62328;
    const LightTablePrinting& printing = GetLightTablePrinting();
    const bool canPrint = printing.printContactSheet != nullptr;
    PopupMenu menu;
    menu.Add(kSheetOfOverview, kSheetOfOverviewText,
             {.isEnabled = canPrint && IsOverviewShown() && m_overview->Count() > 0});
    menu.Add(kSheetOfAlbum, kSheetOfAlbumText,
             {.isEnabled = canPrint && IsAlbumShown() && m_grid->Count() > 0});
    menu.AddLine();
    menu.Add(kPageLayout, kPageLayoutText, {.isEnabled = printing.runPageLayout != nullptr});
    const int chosen = menu.ChooseBelow(m_window, kPrintTool);
    if (!chosen) return;
    m_thumbnails->Stop();
    if (chosen == kPageLayout) {
        // The other windows stay hidden.
        m_album->Save();
        ShowWindow(m_window, SW_HIDE);
        printing.runPageLayout();
        ShowWindow(m_window, SW_SHOW);
        KeepWindowAbove(GetJobWindow(), m_window);  // some desktops forget it with a hidden window
    } else {
        constexpr size_t kAllOfAlbum = 0, kAllOfOverview = 2;
        // Other programs may have changed pictures out of view.
        m_overview->LoadFolder();
        FollowAlbumFolder(true);
        printing.printContactSheet(
            GetPictureSources()[chosen == kSheetOfAlbum ? kAllOfAlbum : kAllOfOverview].pictures);
    }
    StartThumbnailReading();
}

void LightTableWindow::ShowCardMenu() {
    enum Command { kExport = 1, kImport = 2 };
    constexpr int kExportText = 7211, kImportText = 7210;
    PopupMenu menu;
    // What is still on its way would be missing from the copy.
    const bool isComplete =
        !m_importer && m_album->IsOpen() && !m_copies->IsCopyingTo(m_album->Name());
    menu.Add(kExport, kExportText, {.isEnabled = m_grid->Count() > 0 && isComplete});
    menu.Add(kImport, kImportText, {.isEnabled = !m_importer});
    const int chosen = menu.ChooseBelow(m_window, kCardTool);
    if (chosen == kExport) ExportCurrentAlbum();
    if (chosen == kImport) ImportFromCard(false);
}

void LightTableWindow::ShowDeleteMenu() {
    enum Command {
        kOverviewAll = 10531,
        kOverviewSelected,
        kOverviewUnreadable,
        kAlbumAll = 10535,
        kAlbumSelected,
        kAlbumMarked,
        kCacheOfOverview = 10539,
        kCacheOfAlbum,
        kWholeCache
    };
    constexpr int kFirstText = 7160;
    PopupMenu menu;
    int text = kFirstText;
    const auto add = [&](int command, bool isEnabled, std::string_view key = {}) {
        menu.Add(command, text++, {.isEnabled = isEnabled, .key = key});
    };
    add(kOverviewAll, IsOverviewShown() && m_overview->Count() > 0);
    add(kOverviewSelected, m_overview->FirstSelected() >= 0);
    add(kOverviewUnreadable,
        IsOverviewShown() && m_overview->CountWhere(&PictureItem::IsUnreadable) > 0);
    menu.AddLine();
    add(kAlbumAll, IsAlbumShown() && m_grid->Count() > 0);
    add(kAlbumSelected, m_grid->FirstSelected() >= 0, "Del");
    add(kAlbumMarked, IsAlbumShown() && m_grid->CountWhere(IsMarkedByPerson) > 0);
    menu.AddLine();
    add(kCacheOfOverview, true);
    add(kCacheOfAlbum, m_album->IsOpen());
    add(kWholeCache, true);
    switch (menu.ChooseBelow(m_window, kDeleteTool)) {
        case kOverviewAll:
            return DeleteOverviewPictures(IsKnown);
        case kOverviewSelected:
            return DeleteOverviewPictures(IsSelectedAndKnown);
        case kOverviewUnreadable:
            return DeleteOverviewPictures(&PictureItem::IsUnreadable);
        case kAlbumAll:
            return DeleteAlbumPictures(IsKnown);
        case kAlbumSelected:
            return DeleteAlbumPictures(&PictureItem::IsSelected);
        case kAlbumMarked:
            return DeleteAlbumPictures(IsMarkedByPerson);
        case kCacheOfOverview:
            EmptyCacheFolder("");
            break;
        case kCacheOfAlbum:
            EmptyCacheFolder(m_album->Name());
            break;
        case kWholeCache:
            EmptyCache();
            break;
        default:
            return;
    }
    RefreshCacheFlags();
    m_converter->FilesChanged();
}

void LightTableWindow::ShowOverviewMenu(POINT screenPoint) {
    enum Command {
        kSelectAll = 10521,
        kDeleteAll = 10523,
        kDeleteSelected,
        kDeleteUnreadable,
        kFirstOrder = 10527,
        kRefresh = 10532,
        kRename = 10534
    };
    const bool hasPictures = m_overview->Count() > 0;
    const bool hasSelection = m_overview->FirstSelected() >= 0;
    PopupMenu menu;
    int command = kFirstOrder;
    for (const int text : kOrderTexts) {
        const auto order = static_cast<FileOrder>(command - kFirstOrder);
        menu.Add(command++, text,
                 {.isEnabled = hasPictures, .isChecked = m_overview->GetOrder() == order});
    }
    menu.AddLine();
    menu.Add(kSelectAll, kSelectAllText, {.isEnabled = hasPictures});
    menu.AddLine();
    menu.Add(kDeleteAll, kDeleteAllText, {.isEnabled = hasPictures});
    menu.Add(kDeleteSelected, kDeleteSelectedText, {.isEnabled = hasSelection});
    menu.Add(kDeleteUnreadable, kDeleteUnreadableText,
             {.isEnabled = m_overview->CountWhere(&PictureItem::IsUnreadable) > 0});
    menu.AddLine();
    menu.Add(kRefresh, kRefreshText, {.isEnabled = hasPictures});
    menu.AddLine();
    menu.Add(kRename, kRenameText, {.isEnabled = hasSelection});
    switch (const int chosen = menu.Choose(m_window, screenPoint)) {
        case 0:
            return;
        case kSelectAll:
            return m_overview->SelectAll();
        case kDeleteAll:
            return DeleteOverviewPictures(IsKnown);
        case kDeleteSelected:
            return DeleteOverviewPictures(IsSelectedAndKnown);
        case kDeleteUnreadable:
            return DeleteOverviewPictures(&PictureItem::IsUnreadable);
        case kRefresh:
            return RefreshThumbnails(*m_overview, m_overview->GetFolder());
        case kRename:
            return MoveAndRenameSelected(*m_overview);
        default:
            m_overview->SetOrder(static_cast<FileOrder>(chosen - kFirstOrder));
    }
}

void LightTableWindow::ShowAlbumMenu(POINT screenPoint) {
    enum Command {
        kFirstOrder = 10491,
        kSnap = 10495,
        kSelectAll = 10497,
        kDeleteAll = 10499,
        kDeleteSelected,
        kDeleteMarked,
        kSelectTurned,
        kRefresh = 10504,
        kRename = 10506
    };
    const bool hasPictures = m_grid->Count() > 0;
    const bool hasSelection = m_grid->FirstSelected() >= 0;
    PopupMenu menu;
    int command = kFirstOrder;
    for (const int text : kOrderTexts) menu.Add(command++, text, {.isEnabled = hasPictures});
    menu.Add(kSnap, kSnapText, {.isEnabled = hasPictures});
    menu.AddLine();
    menu.Add(kSelectAll, kSelectAllOfAlbumText, {.isEnabled = hasPictures});
    menu.Add(kSelectTurned, kSelectTurnedText, {.isEnabled = m_grid->CountWhere(IsTurned) > 0});
    menu.AddLine();
    menu.Add(kDeleteAll, kDeleteAllOfAlbumText, {.isEnabled = hasPictures});
    menu.Add(kDeleteSelected, kDeleteSelectedOfAlbumText, {.isEnabled = hasSelection});
    menu.Add(kDeleteMarked, kDeleteMarkedText,
             {.isEnabled = m_grid->CountWhere(IsMarkedByPerson) > 0});
    menu.AddLine();
    menu.Add(kRefresh, kRefreshText, {.isEnabled = hasPictures});
    menu.AddLine();
    menu.Add(kRename, kRenameText, {.isEnabled = hasSelection});
    switch (const int chosen = menu.Choose(m_window, screenPoint)) {
        case 0:
            return;
        case kSnap:
            return m_grid->SnapAllToGrid();
        case kSelectAll:
            return m_grid->SelectAll();
        case kSelectTurned:
            return m_grid->SelectHere(IsTurned);
        case kDeleteAll:
            return DeleteAlbumPictures(IsKnown);
        case kDeleteSelected:
            return DeleteAlbumPictures(&PictureItem::IsSelected);
        case kDeleteMarked:
            return DeleteAlbumPictures(IsMarkedByPerson);
        case kRefresh:
            if (m_album->IsOpen())
                RefreshThumbnails(*m_grid, RemovePathFileName(m_album->Folder()));
            return;
        case kRename:
            return MoveAndRenameSelected(*m_grid);
        default:
            m_grid->SortAndArrange(static_cast<FileOrder>(chosen - kFirstOrder));
    }
}

// From the files, as if they had never been shown.
void LightTableWindow::RefreshThumbnails(PictureView& view, const std::string& folder) {
    m_thumbnails->Stop();
    DeleteThumbnailCacheFile(folder);
    if (&view == m_grid.get() && m_album->IsOpen()) {
        LoadAlbum(m_album->Name());
    } else {
        m_overview->LoadFolderFromTop();
    }
    view.ForgetThumbnails();
}

}  // namespace qm
