// Where the albums of the light table and the cache of converted files lie: below the folder that
// the person chose in the options. The file cache and the naming of output files treat pictures in
// albums in a way of their own.
#pragma once

#include <optional>
#include <string>

namespace qm {

// Each answers the path with its closing "/" and makes the folder when it is missing; nothing when
// that fails, or the folder that the person chose is gone or its disk away.
std::optional<std::string> GetAlbumBaseFolder();
std::optional<std::string> CreateAlbumsFolder();
// Camera raw pictures need it, so it is in the usual place while the chosen one is gone.
std::optional<std::string> CreateCacheFolder();

// The album's name, when the folder (without a closing "/") belongs to one.
std::optional<std::string> GetAlbumNameOfFolder(const std::string& folder);

}  // namespace qm
