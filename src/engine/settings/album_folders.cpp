#include "engine/settings/album_folders.h"

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

std::optional<std::string> GetUsualBaseFolder() {
    return CreateFolderBelow(GetPicturesFolder(), "Quillomere");
}

}  // namespace

std::optional<std::string> GetAlbumBaseFolder() {
    const std::string chosen = LoadText(gGeneralSettings.specialAlbumFolder);
    if (!chosen.starts_with('/')) return GetUsualBaseFolder();
    // The albums are still in it when it has got another name.
    if (!IsFolder(chosen)) return std::nullopt;
    return CreateFolderBelow(chosen.ends_with('/') ? chosen : chosen + "/", "Quillomere");
}

std::optional<std::string> CreateAlbumsFolder() {
    return CreateFolderBelow(GetAlbumBaseFolder(), "Albums");
}

std::optional<std::string> CreateCacheFolder() {
    // A new name each time that converted files come out otherwise. A folder of the old name may be
    // the person's own.
    const std::optional<std::string> albums = GetAlbumBaseFolder();
    return CreateFolderBelow(albums ? albums : GetUsualBaseFolder(), "Cache 2");
}

std::optional<std::string> GetAlbumNameOfFolder(const std::string& folder) {
    const std::optional<std::string> albums = CreateAlbumsFolder();
    if (!albums || !folder.starts_with(*albums)) return std::nullopt;
    const std::string name = folder.substr(albums->size());
    if (!IsPlainFileName(name) || name.starts_with('.') || !IsFolder(folder)) return std::nullopt;
    return name;
}

}  // namespace qm
