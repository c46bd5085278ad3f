#include "support/app_folders.h"

#include "base/folders.h"
#include "base/system_folders.h"

namespace qm {
namespace {

std::optional<std::string> CreateBelow(const std::optional<std::string>& parent,
                                       const std::string& name) {
    if (!parent || !CreateFolderPath(*parent + name)) return std::nullopt;
    return *parent + name + "/";
}

std::optional<std::string> CreateInProductFolder(const std::string& name) {
    return CreateBelow(GetProductDataFolder(), name);
}

}  // namespace

std::optional<std::string> GetMakerDataFolder() {
    return CreateBelow(GetUserDataFolder(), "Harrowdel Ravovev");
}

std::optional<std::string> GetProductDataFolder() {
    return CreateBelow(GetMakerDataFolder(), "Quillomere");
}

std::optional<std::string> CreatePrefsFolder() { return CreateInProductFolder("Prefs"); }
std::optional<std::string> CreatePreviewsFolder() { return CreateInProductFolder("Previews"); }
std::optional<std::string> CreateCameraRawFolder() { return CreateInProductFolder("CameraRAW"); }
std::optional<std::string> CreateLightTableFolder() { return CreateInProductFolder("LightTable"); }
std::optional<std::string> CreateTemplatesFolder() { return CreateInProductFolder("Templates"); }
std::optional<std::string> CreateColvaneFolder() { return CreateInProductFolder("Colvane"); }
std::optional<std::string> CreateProfilesFolder() { return CreateInProductFolder("Profiles"); }
std::optional<std::string> CreateProoftorchFolder() { return CreateInProductFolder("Prooftorch"); }

std::optional<std::string> GetAlbumBaseFolder() {
    return CreateBelow(GetPicturesFolder(), "Quillomere");
}

std::optional<std::string> CreateAlbumsFolder() {
    return CreateBelow(GetAlbumBaseFolder(), "Albums");
}

std::optional<std::string> CreateCacheFolder() {
    return CreateBelow(GetAlbumBaseFolder(), "Cache");
}

}  // namespace qm
