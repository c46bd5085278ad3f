/*
 * Builds the paths of the program's folders and creates them on the way, each below its parent.
 * Every path ends with a slash, so that a name can be appended directly. A failure anywhere in the
 * chain comes out as an empty optional. Functions named `Get` create folders too.
 */
#include "support/app_folders.h"

#include "base/folders.h"
#include "base/system_folders.h"
#include "base/text_cut.h"
#include "settings/general_settings.h"
#include "support/folder_look.h"

namespace qm {
namespace {

// `parent` must end with a slash, as the name is joined to it without one. A missing parent is
// passed on, so callers can nest these calls and check only the last result.
std::optional<std::string> CreateBelow(const std::optional<std::string>& parent,
                                       const std::string& name) {
    if (!parent || !CreateFolderPath(*parent + name)) return std::nullopt;
    return *parent + name + "/";
}

std::optional<std::string> CreateInProductFolder(const std::string& name) {
    return CreateBelow(GetProductDataFolder(), name);
}

struct Look {
    int iconGroupId;
    const char* iconName;
    int infoTipId;
};

std::optional<std::string> CreateWithLook(const std::string& name, const Look& look) {
    const std::optional<std::string> product = GetProductDataFolder();
    // Has to be asked before the folder is created, since afterwards it exists in either case. A
    // folder that was there already keeps its look.
    const bool isNew = product && !IsFolder(*product + name);
    const std::optional<std::string> folder = CreateBelow(product, name);
    if (folder && isNew) {
        CustomizeFolder(*folder, look.iconGroupId, look.iconName, look.infoTipId);
    }
    return folder;
}

}  // namespace

std::optional<std::string> GetMakerDataFolder() {
    return CreateBelow(GetUserDataFolder(), "Harrowdel Ravovev");
}

std::optional<std::string> GetProductDataFolder() {
    return CreateBelow(GetMakerDataFolder(), "Quillomere");
}

std::optional<std::string> CreatePrefsFolder() {
    return CreateWithLook("Prefs", {4, "PrefsFolder", 525});
}
std::optional<std::string> CreatePreviewsFolder() {
    return CreateWithLook("Previews", {5, "PreviewFolder", 526});
}
std::optional<std::string> CreateCameraRawFolder() { return CreateInProductFolder("CameraRAW"); }
std::optional<std::string> CreateLightTableFolder() { return CreateInProductFolder("LightTable"); }
std::optional<std::string> CreateTemplatesFolder() { return CreateInProductFolder("Templates"); }
std::optional<std::string> CreateColvaneFolder() { return CreateInProductFolder("Colvane"); }
std::optional<std::string> CreateProfilesFolder() { return CreateInProductFolder("Profiles"); }
std::optional<std::string> CreateProoftorchFolder() { return CreateInProductFolder("Prooftorch"); }

std::optional<std::string> GetAlbumBaseFolder() {
    const std::string chosen = LoadText(gGeneralSettings.specialAlbumFolder);
    // An empty or relative choice falls back to the pictures folder. An absolute one such as
    // `/Photos` becomes `/Photos/` before the product's folder is put below it.
    if (!chosen.starts_with('/')) return CreateBelow(GetPicturesFolder(), "Quillomere");
    return CreateBelow(chosen.ends_with('/') ? chosen : chosen + "/", "Quillomere");
}

// Albums and cache share one base, so another choice of album folder moves the place of both.
std::optional<std::string> CreateAlbumsFolder() {
    return CreateBelow(GetAlbumBaseFolder(), "Albums");
}

std::optional<std::string> CreateCacheFolder() {
    return CreateBelow(GetAlbumBaseFolder(), "Cache");
}

}  // namespace qm
