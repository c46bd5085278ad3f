// What the light table keeps in the application's store: how its window was left, the person's
// layout presets, the selection of the overview, and a few answers that were given for good.
// Records hold fields of fixed places; whatever comes from a file is brought into its range here.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/lighttable/album_file.h"
#include "engine/settings/resource_file.h"

namespace qm {

enum class LightTableViewMode { kNormal = 1, kPreviewInOverview = 2, kPreviewInAlbum = 3 };
enum class SidePage { kNavigator = 1, kAlbums = 2, kPresets = 3 };

// Lengths are in units of templates.
struct LightTableLayout {
    int32_t windowWidth = 0;
    int32_t windowHeight = 0;
    std::string overviewFolder;
    int32_t overviewSizeClass = 2;  // see `ThumbnailSizeOfClass`
    int32_t overviewSortOrder = 0;  // as `FileOrder`
    float splitRatio = 0.5f;
    int32_t gridSizeClass = 3;
    int32_t infoPaneMode = 7;  // 5 to 8
    std::string albumName;
    bool overviewShown = true;
    bool gridShown = true;
    PictureChoice pictureChoice = PictureChoice::kAll;
    SidePage sidePage = SidePage::kNavigator;
    LightTableViewMode viewMode = LightTableViewMode::kNormal;
    int32_t previewBackground = 1;  // 1 white, 2 black, 3 middle grey, 4 of the person's choice
    COLORREF previewBackgroundColor = 0;
    int32_t fullScreenSize = 2;  // 1: 512 x 512, 2: fits the screen, 3: full size
    int32_t overviewScrollV = 0;
    int32_t gridScrollV = 0;
    int32_t gridScrollH = 0;
    bool maximized = false;

    bool operator==(const LightTableLayout&) const = default;
};

inline constexpr size_t kLightTableLayoutSize = 400;

// As the window was left. Nothing before its first time.
std::optional<LightTableLayout> ReadLightTableLayout();
bool WriteLightTableLayout(const LightTableLayout& layout);

// --- Presets --------------------------------------------------------------------------------

// The six at the head of the list; `kCustom` stands for "none of these" and does nothing.
enum class BuiltInLayout {
    kOverview = 1,
    kAlbum = 2,
    kBoth = 3,
    kPreviewInAlbum = 4,
    kPreviewInOverview = 5,
    kCustom = 6
};
inline constexpr int kBuiltInLayouts = 6;
// The given layout with what the preset changes.
LightTableLayout WithBuiltInLayout(LightTableLayout layout, BuiltInLayout preset);

struct LayoutPreset {
    std::string name;
    int32_t id = 0;  // of the record; 0: built in
    LightTableLayout layout;
    bool IsBuiltIn() const { return id == 0; }
};
// The built-in ones in their order, then the person's by name.
std::vector<LayoutPreset> ListLayoutPresets();
// "Untitled-" and the first free number.
std::string ProposePresetName();
bool HasLayoutPreset(const std::string& name);
// In place of one that has the name.
bool SaveLayoutPreset(const std::string& name, const LightTableLayout& layout);
bool DeleteLayoutPreset(int32_t id);
// The position of the preset that describes the layout; that of `kCustom` when none does. Where
// several of the person's own do, the chosen one is taken.
size_t FindMatchingPreset(const std::vector<LayoutPreset>& presets, const LightTableLayout& now,
                          size_t chosen);
// The given layout with what the person's preset changes.
LightTableLayout WithLayoutPreset(LightTableLayout layout, const LightTableLayout& preset);

// --- Other records --------------------------------------------------------------------------

// File names without folder.
void SaveOverviewSelection(const std::vector<std::string>& fileNames);
std::vector<std::string> ReadOverviewSelection();

bool IsLosslessTurnNoticeHidden();
void HideLosslessTurnNotice();

// Whether pictures that are saved go to the current album too.
bool ReadSaveToAlbumFlag();
void WriteSaveToAlbumFlag(bool isOn);

// Whether the import is offered when a memory card is put in.
bool IsImportOffered();
void SetImportOffered(bool isOffered);

// The folder or file of the last export or loading.
std::string ReadLastExportPath();
void WriteLastExportPath(const std::string& path);

// The step that Ctrl+Z takes back. Nothing writes such records today; they may come with a store.
struct LightTableUndo {
    int32_t action = 1;  // 1: none
    LightTableViewMode viewMode = LightTableViewMode::kNormal;
    int32_t previewBackground = 1;
    COLORREF previewBackgroundColor = 0;
    std::optional<LightTableLayout> layout;  // before the step
    std::vector<AlbumEntry> entries;
};
LightTableUndo ReadLightTableUndo();
// What is undone now is done again the next time.
void TurnLightTableUndo();

}  // namespace qm
