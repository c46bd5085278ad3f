#include "engine/lighttable/favorite_folders.h"

#include <algorithm>

#include "engine/lighttable/folder_rows.h"

namespace qm {
namespace {

constexpr size_t kLongestName = 63;
constexpr int32_t kEndOfIds = 65535;

}  // namespace

std::vector<FavoriteFolder> ListFavoriteFolders(const ResourceFile& store) {
    std::vector<FavoriteFolder> favorites;
    for (int i = 1; i <= CountResources(store, kFavoriteFolderType); ++i) {
        const auto id = GetResourceIdByIndex(store, kFavoriteFolderType, i);
        const auto data = id ? ViewResource(store, kFavoriteFolderType, *id) : std::nullopt;
        if (!data || data->size() < 2 || data->front() != '/') continue;
        if (std::ranges::find(*data, 0) != data->end() - 1) continue;
        const std::string path(data->begin(), data->end() - 1);
        favorites.push_back({NormalizePath(path),
                             GetResourceName(store, kFavoriteFolderType, *id).value_or("???")});
    }
    return favorites;
}

bool AddFavoriteFolder(ResourceFile& store, const std::string& path) {
    const std::vector<FavoriteFolder> known = ListFavoriteFolders(store);
    if (std::ranges::find(known, path, &FavoriteFolder::path) != known.end()) return true;
    const std::string name = GetShortDisplayPath(path, kLongestName);
    const auto id = FindFreeResourceId(store, kFavoriteFolderType, kFirstFavoriteId, kEndOfIds);
    const std::span bytes(reinterpret_cast<const uint8_t*>(path.c_str()), path.size() + 1);
    return id && !name.empty() && AddResource(store, kFavoriteFolderType, *id, bytes, name);
}

}  // namespace qm
