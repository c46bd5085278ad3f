// The folders that a person keeps at hand in the folder trees. They live in the application's store
// as records "LTFa": the path with a closing NUL, under a short name that people can read. They
// follow folders that the program renames.
#pragma once

#include <string>
#include <vector>

#include "engine/settings/resource_file.h"

namespace qm {

inline constexpr FourCharCode kFavoriteFolderType = MakeFourCharCode("LTFa");
inline constexpr int32_t kFirstFavoriteId = 128;

struct FavoriteFolder {
    std::string path;
    std::string name;
    int32_t id = 0;  // of its record
};
// In the order in which they were added. Records that hold no path are left out.
std::vector<FavoriteFolder> ListFavoriteFolders(const ResourceFile& store);
// A folder that is one already stays as it is. False when it can't be stored.
bool AddFavoriteFolder(ResourceFile& store, const std::string& path);

}  // namespace qm
