// Which folders are albums of the light table. The file cache and the naming of output files treat
// pictures in albums in a way of their own.
#pragma once

#include <optional>
#include <string>

namespace qm {

// The album's name, when the folder (without a closing "/") belongs to one.
std::optional<std::string> GetAlbumNameOfFolder(const std::string& folder);

}  // namespace qm
