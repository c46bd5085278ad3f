// What the layout window keeps in the store of preferences: its settings, and the layout as it was
// left, which is there again when the window opens.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/layout/page_layout.h"
#include "engine/settings/resource_file.h"

namespace qm {

enum class ImageListKind { kFolders = 1, kAlbums, kLightTable, kTemplates, kSingleFile };

// A path that is too long for its field is stored as none, never cut.
struct LayoutPrefs {
    SizeDefaults size;
    LayoutUnit unit = LayoutUnit::kCm;  // shown: centimetres or inches
    int imageTextChoice = 2;            // 1 to 4, what image texts were applied to last
    TextStyle defaultTextStyle;
    std::string printerProfile;  // file name; empty: none
    int intent = 0;              // perceptual, relative, saturation, absolute
    std::string defaultProfile = "sRGB Color Space Profile.icm";  // of pictures without one
    RECT pageWindowRect;
    std::string documentPath;     // of the layout document in use
    FileMark documentFile;        // as it was when it was last read or written
    bool isSaved = false;         // nobody has changed the layout here since then
    std::string newPageTemplate;  // below the templates folder
    bool usesTemplateForNewPages = true;
    bool fitsTemplateToPaper = true;
    SlotFitting slotFitting;
    SIZE minimumBorder = {5, 5};  // mm between frames
    ImageListKind listKind = ImageListKind::kFolders;
    int sourceIndex = 1;  // of the light table, from 1
    std::string browserFolder;
    bool operator==(const LayoutPrefs&) const = default;
};

// `isMetric` chooses the unit of people who haven't chosen one here.
LayoutPrefs LoadLayoutPrefs(const ResourceFile& store, bool isMetric);
bool SaveLayoutPrefs(ResourceFile& store, const LayoutPrefs& prefs);
// Where documents and their PDF files lie: beside the one in use, else among the person's pictures.
std::string GetDocumentFolder(const LayoutPrefs& prefs);

constexpr FourCharCode kLayoutType = MakeFourCharCode("PDUR");
// Megabytes for a hundred frames: store it when the window closes and some seconds after a change,
// not at each one.
bool StoreLayout(ResourceFile& store, const PageLayout& layout);
// Nothing when none is stored, or one of another version of the program.
std::optional<PageLayout> LoadStoredLayout(const ResourceFile& store);
// After the program has turned the pixels of files, which stand upright by themselves now.
void FollowTurnedFiles(ResourceFile& store, const std::vector<std::string>& paths);

}  // namespace qm
