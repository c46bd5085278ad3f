#include "engine/base/files/app_folders.h"

#include <sys/stat.h>

#include "engine/base/files/folder_icon.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr char kMakerFolder[] = "Harrowdel Ravovev";
constexpr char kProductFolder[] = "Quillomere";
constexpr char kFilmFolder[] = "Colvane";
constexpr int kJobsFolder = 1600;  // text

std::optional<std::string> CreateInProductFolder(const std::string& name) {
    return CreateFolderBelow(GetProductDataFolder(), name);
}

struct Look {
    int iconGroupId;
    const char* iconName;
    int infoTipId;
};

std::optional<std::string> CreateWithLook(const std::string& name, const Look& look) {
    const std::optional<std::string> product = GetProductDataFolder();
    const bool isNew = product && !IsFolder(*product + name);
    const std::optional<std::string> folder = CreateFolderBelow(product, name);
    if (folder && isNew) {
        CustomizeFolder(*folder, look.iconGroupId, look.iconName, look.infoTipId);
    }
    return folder;
}

}  // namespace

std::optional<std::string> GetMakerDataFolder() {
    const std::optional<std::string> data = GetUserDataFolder();
    const bool isNew = data && IsMissing(*data + kMakerFolder);
    const std::optional<std::string> folder = CreateFolderBelow(data, kMakerFolder);
    // Previews show private pictures, too.
    if (folder && isNew) chmod(folder->c_str(), 0700);
    return folder;
}

std::optional<std::string> GetProductDataFolder() {
    return CreateFolderBelow(GetMakerDataFolder(), kProductFolder);
}

std::optional<std::string> CreatePrefsFolder() {
    return CreateWithLook("Prefs", {4, "PrefsFolder", 525});
}
std::optional<std::string> CreatePreviewsFolder() {
    return CreateWithLook("Previews", {5, "PreviewFolder", 526});
}
std::optional<std::string> CreateJobsFolder() {
    return CreateWithLook(LoadString(kJobsFolder), {6, "JobsFolder", 527});
}
std::optional<std::string> CreateCameraRawFolder() { return CreateInProductFolder("CameraRAW"); }
std::optional<std::string> CreateLightTableFolder() { return CreateInProductFolder("LightTable"); }
std::optional<std::string> CreateTemplatesFolder() { return CreateInProductFolder("Templates"); }
std::optional<std::string> CreateColvaneFolder() { return CreateInProductFolder(kFilmFolder); }
std::optional<std::string> CreateProfilesFolder() { return CreateInProductFolder("Profiles"); }
std::optional<std::string> CreateProoftorchFolder() { return CreateInProductFolder("Prooftorch"); }

std::string PathOfColvaneFolder() {
    const std::string folder = GetUserDataFolder().value_or("");
    return folder + kMakerFolder + "/" + kProductFolder + "/" + kFilmFolder + "/";
}

}  // namespace qm
