#include "lighttable/album_folders.h"

namespace qm {

// The light table doesn't exist yet, so there are no albums.
std::optional<std::string> GetAlbumNameOfFolder(const std::string&) { return std::nullopt; }

}  // namespace qm
