#include "engine/settings/album_folders.h"

#include "engine/base/folders.h"
#include "engine/base/system_folders.h"
#include "engine/base/text_cut.h"
#include "engine/settings/general_settings.h"

namespace qm {

std::optional<std::string> GetAlbumBaseFolder() {
    const std::string chosen = LoadText(gGeneralSettings.specialAlbumFolder);
    if (!chosen.starts_with('/')) return CreateFolderBelow(GetPicturesFolder(), "Quillomere");
    return CreateFolderBelow(chosen.ends_with('/') ? chosen : chosen + "/", "Quillomere");
}

std::optional<std::string> CreateAlbumsFolder() {
    return CreateFolderBelow(GetAlbumBaseFolder(), "Albums");
}

std::optional<std::string> CreateCacheFolder() {
    return CreateFolderBelow(GetAlbumBaseFolder(), "Cache");
}

// The light table doesn't exist yet, so there are no albums.
std::optional<std::string> GetAlbumNameOfFolder(const std::string&) { return std::nullopt; }

}  // namespace qm
