// How the light table is arranged: as it was left, and as its presets say.
#include <algorithm>

#include "engine/base/alerts.h"
#include "engine/base/geometry/rects.h"
#include "engine/lighttable/albums.h"
#include "engine/settings/album_folders.h"
#include "platform/resources.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/presets/name_prompt.h"
#include "windows/lighttable/light_table_items.h"
#include "windows/lighttable/light_table_window.h"

namespace qm {
namespace {}  // namespace

LightTableLayout LightTableWindow::GetLayout() const {
    const int unit = GetWindowScale(m_window);
    RECT window;
    GetClientRect(m_window, &window);
    LightTableLayout layout;
    layout.windowWidth = window.right / unit;
    layout.windowHeight = window.bottom / unit;
    layout.overviewFolder = m_overview->GetFolder();
    layout.overviewSizeClass = m_overview->Look().sizeClass;
    layout.overviewSortOrder = static_cast<int32_t>(m_overview->GetOrder());
    layout.splitRatio = static_cast<float>(m_places.split);
    layout.gridSizeClass = m_grid->Look().sizeClass;
    layout.infoPaneMode = static_cast<int32_t>(m_magnifier->GetMode());
    layout.albumName = GetCurrentAlbumName();
    layout.overviewShown = m_places.hasUpper;
    layout.gridShown = m_places.hasLower;
    layout.pictureChoice = m_pictureChoice;
    layout.sidePage = m_sidePage;
    layout.viewMode = m_viewMode;
    layout.previewBackground = m_previewBackground;
    layout.previewBackgroundColor = m_ownBackground;
    layout.fullScreenSize = m_fullScreenSize;
    layout.overviewScrollV = m_overview->GetScrollPos(true) / unit;
    layout.gridScrollV = m_grid->GetScrollPos(true) / unit;
    layout.gridScrollH = m_grid->GetScrollPos(false) / unit;
    layout.maximized = IsZoomed(m_window);
    return layout;
}

// Once, when the window opens.
void LightTableWindow::ApplyLayout(const LightTableLayout& layout) {
    ArrangeAs(layout);
    m_pictureChoice = layout.pictureChoice;
    m_overview->SetOrder(static_cast<FileOrder>(std::clamp(layout.overviewSortOrder, 0, 3)));
    m_folders->SetRootPath(layout.overviewFolder);
    m_folders->SetCurrentFolderPath(layout.overviewFolder, true);
    m_folders->Rebuild();
    const std::string& album = EnsureCurrentAlbum();
    m_albums->SetRootPath(CreateAlbumsFolder().value_or(""));
    m_albums->SetCurrentFolderPath(GetFolderOfAlbum(album).value_or("/"), false);
    m_albums->Rebuild();
    FillPresetList();
    SelectSidePage(layout.sidePage);
    MakeAlbumCurrent(album, true);
}

// What presets change too.
void LightTableWindow::ArrangeAs(const LightTableLayout& layout) {
    m_places = {layout.overviewShown, layout.gridShown, layout.splitRatio};
    if (!m_places.hasUpper && !m_places.hasLower) m_places.hasUpper = true;
    m_previewBackground = layout.previewBackground;
    m_ownBackground = layout.previewBackgroundColor;
    m_fullScreenSize = layout.fullScreenSize;
    SetViewMode(layout.viewMode);
    m_overview->SetSizeClass(layout.overviewSizeClass);
    m_grid->SetSizeClass(layout.gridSizeClass);
    m_magnifier->SetMode(static_cast<MagnifierMode>(std::clamp(layout.infoPaneMode, 5, 8)));
}

// Nothing writes such steps yet, but stores may hold one.
void LightTableWindow::UndoAction() {
    enum Action { kNothing = 1, kPlaces = 6, kPictures = 7, kViewMode = 15, kBackground = 16 };
    const LightTableUndo undo = ReadLightTableUndo();
    switch (undo.action) {
        case kNothing:
            return;
        case kPlaces:
        case kPictures:
            if (!m_album) return;
            m_grid->ShowEntries(m_album->Name(), undo.entries);
            MakeAlbumCurrent(m_album->Name(), true);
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

// --- Presets --------------------------------------------------------------------------------

void LightTableWindow::FillPresetList() {
    m_presets = ListLayoutPresets();
    ClearLines(m_window, kPresetList);
    m_presetLooks.assign(m_presets.size(), {});
    for (size_t n = 0; n < m_presets.size(); ++n) {
        if (m_presets[n].IsBuiltIn()) m_presetLooks[n].flags = kItemItalic;
        AddLine(m_window, kPresetList, m_presets[n].name);
        SetLineLook(m_window, kPresetList, static_cast<int>(n), &m_presetLooks[n]);
    }
}

void LightTableWindow::SelectMatchingPreset() {
    if (m_presets.empty() || IsKeyDown(VK_LBUTTON)) return;
    const int chosen = SelectedLine(m_window, kPresetList).value_or(-1);
    const auto match =
        static_cast<int>(FindMatchingPreset(m_presets, GetLayout(), static_cast<size_t>(chosen)));
    if (chosen != match) SelectLine(m_window, kPresetList, match);
}

void LightTableWindow::ApplySelectedPreset() {
    const std::optional<int> chosen = SelectedLine(m_window, kPresetList);
    if (!chosen || *chosen >= static_cast<int>(m_presets.size())) return;
    const LayoutPreset& preset = m_presets[*chosen];
    ArrangeAs(preset.IsBuiltIn()
                  ? WithBuiltInLayout(GetLayout(), static_cast<BuiltInLayout>(*chosen + 1))
                  : WithLayoutPreset(GetLayout(), preset.layout));
}

void LightTableWindow::SavePreset() {
    constexpr int kEnterName = 7051, kReplace = 501;
    const std::optional<std::string> name =
        PromptForName(m_window, ProposePresetName(), kEnterName);
    if (!name) return;
    if (HasLayoutPreset(*name) && !Confirm(kReplace)) return;
    SaveLayoutPreset(*name, GetLayout());
    FillPresetList();
    SelectMatchingPreset();
}

void LightTableWindow::DeleteSelectedPreset() {
    constexpr int kQuestion = 7052;
    const std::optional<int> chosen = SelectedLine(m_window, kPresetList);
    if (!chosen || *chosen >= static_cast<int>(m_presets.size())) return;
    const LayoutPreset& preset = m_presets[*chosen];
    if (preset.IsBuiltIn() || !Confirm(kQuestion)) return;
    DeleteLayoutPreset(preset.id);
    FillPresetList();
    SelectMatchingPreset();
}

}  // namespace qm
