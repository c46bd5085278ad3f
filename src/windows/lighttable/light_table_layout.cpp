// How the light table is arranged: as it was left, and as its presets say.
#include <algorithm>
#include <cmath>

#include "dialogs/light_table.h"
#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/lighttable/albums.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/source_session.h"
#include "platform/base/string_table.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/places/control_places.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {
using namespace dialogs::light_table;
namespace {

// After a memory card was pulled out, its folder is gone, and those of pictures opened from it.
std::string FindFolderToShow(const std::string& last) {
    // The program's sample lies among its data, where people have no pictures.
    const std::string& picture = gCurrentImage.path;
    const bool isOwnPicture = !picture.empty() && picture != GetSampleImagePath();
    for (const std::string& folder : {last, isOwnPicture ? RemovePathFileName(picture) : ""})
        if (folder != "/" && IsFolder(folder)) return folder;
    return RemovePathFileName(GetPicturesFolder().value_or("/"));
}

}  // namespace

LightTableLayout LightTableWindow::GetLayout() const {
    constexpr int kMany = 1000;
    const int pixels = UnitsToPixels(m_window, kMany);
    const auto units = [&](int length) {
        return static_cast<int>(std::lround(double{kMany} * length / pixels));
    };
    LightTableLayout layout;
    layout.windowWidth = units(m_normalSize.right);
    layout.windowHeight = units(m_normalSize.bottom);
    layout.overviewFolder = m_overview->GetFolder();
    layout.overviewSizeClass = m_overview->Look().sizeClass;
    layout.overviewSortOrder = static_cast<int32_t>(m_overview->GetOrder());
    layout.splitRatio = static_cast<float>(m_places.split);
    layout.gridSizeClass = m_grid->Look().sizeClass;
    layout.infoPaneMode = static_cast<int32_t>(m_magnifier->GetMode());
    layout.albumName = GetCurrentAlbumName();
    layout.overviewShown = m_places.hasOverview;
    layout.gridShown = m_places.hasAlbum;
    layout.pictureChoice = m_pictureChoice;
    layout.sidePage = m_sidePage;
    layout.viewMode = m_viewMode;
    layout.previewBackground = m_previewBackground;
    layout.previewBackgroundColor = m_ownBackground;
    layout.fullScreenSize = m_fullScreenSize;
    layout.overviewScrollV = units(m_overview->GetScrollPos(kVertical));
    layout.gridScrollV = units(m_grid->GetScrollPos(kVertical));
    layout.gridScrollH = units(m_grid->GetScrollPos(kHorizontal));
    layout.maximized = IsZoomed(m_window);
    return layout;
}

void LightTableWindow::RestoreLastLayout(const std::optional<LightTableLayout>& last) {
    if (AreAlbumsGone()) {
        constexpr int kAlbumsGoneText = 62644;
        ShowWarning(LoadString(kAlbumsGoneText) + "\n\n" +
                    CreateAlbumsFolder().value_or(LoadText(gGeneralSettings.specialAlbumFolder)));
    }
    LightTableLayout layout = last.value_or(LightTableLayout());
    layout.overviewFolder = FindFolderToShow(layout.overviewFolder);
    ApplyLayout(layout);
    // Another folder may have other pictures of the same names.
    if (last && last->overviewFolder == layout.overviewFolder) {
        m_overview->SelectNames(ReadOverviewSelection());
        m_overview->SetScrollPos(kVertical, UnitsToPixels(m_window, last->overviewScrollV));
    }
    if (last) {
        m_grid->SetScrollPos(kVertical, UnitsToPixels(m_window, last->gridScrollV));
        m_grid->SetScrollPos(kHorizontal, UnitsToPixels(m_window, last->gridScrollH));
        m_grid->ShowAnyPicture();
    }
}

// Once, when the window opens.
void LightTableWindow::ApplyLayout(const LightTableLayout& layout) {
    ArrangeAs(layout);
    m_pictureChoice = layout.pictureChoice;
    m_overview->SetOrder(static_cast<FileOrder>(std::clamp(layout.overviewSortOrder, 0, 3)));
    m_folderTree->SetRootPath(layout.overviewFolder);
    m_folderTree->ChooseFolderPath(layout.overviewFolder);
    m_folderTree->Rebuild();
    const std::string& album = EnsureCurrentAlbum();
    m_albumTree->SetRootPath(CreateAlbumsFolder().value_or(""));
    m_albumTree->SetCurrentFolderPath(GetFolderOfAlbum(album).value_or("/"));
    m_albumTree->Rebuild();
    SelectSidePage(layout.sidePage);
    LoadAlbum(album);
    SetViewMode(layout.viewMode);  // the other folder and album have ended it
}

// What presets change too.
void LightTableWindow::ArrangeAs(const LightTableLayout& layout) {
    m_places = {layout.overviewShown, layout.gridShown, layout.splitRatio};
    if (!m_places.hasOverview && !m_places.hasAlbum) m_places.hasOverview = true;
    m_previewBackground = layout.previewBackground;
    m_ownBackground = layout.previewBackgroundColor;
    m_fullScreenSize = layout.fullScreenSize;
    SetViewMode(layout.viewMode);
    m_overview->SetSizeClass(layout.overviewSizeClass);
    m_grid->SetSizeClass(layout.gridSizeClass);
    m_magnifier->SetMode(static_cast<MagnifierMode>(std::clamp(layout.infoPaneMode, 5, 8)));
}

void LightTableWindow::SelectSidePage(SidePage page) {
    m_sidePage = page;
    SelectTab(m_window, kSideTabs, static_cast<int>(page) - 1);
    const auto show = [&](std::initializer_list<int> items, bool isShown) {
        for (const int item : items) {
            ShowItemUnlessOffscreen(m_window, item, isShown);
        }
    };
    const bool isPresets = page == SidePage::kPresets;
    show({kFolderCombo}, page == SidePage::kNavigator);
    show({kNewAlbum, kDeleteAlbum}, page == SidePage::kAlbums);
    show({kPresetList, kSavePreset, kDeletePreset}, isPresets);
    show({kFolderTree, kFolderTreeBar}, !isPresets);
    FolderTreeView* const tree = page == SidePage::kAlbums ? m_albumTree.get() : m_folderTree.get();
    tree->Reload();  // other programs change folders too
    m_treePane->ShowTree(tree);
    if (isPresets) m_presets->SelectMatching();
}

void LightTableWindow::UndoAction() {
    if (m_grid->UndoArranging()) return;
    // Nothing writes such steps yet, but stores may hold one.
    enum Action { kNothing = 1, kPlaces = 6, kPictures = 7, kViewMode = 15, kBackground = 16 };
    const LightTableUndo undo = ReadLightTableUndo();
    switch (undo.action) {
        case kNothing:
            return;
        case kPlaces:
        case kPictures:
            if (!m_album->IsOpen()) return;
            m_grid->ShowEntries(m_album->Name(), undo.entries);
            LoadAlbum(m_album->Name());
            break;
        case kViewMode:
            SetViewMode(undo.viewMode);
            break;
        case kBackground:
            m_previewBackground = undo.previewBackground;
            m_ownBackground = undo.previewBackgroundColor;
            m_preview->SetBackground(PreviewColor());
            break;
        default:
            if (!undo.layout) return;
            SetCurrentAlbumName(undo.layout->albumName);
            ApplyLayout(*undo.layout);
    }
    TurnLightTableUndo();
}

}  // namespace qm
