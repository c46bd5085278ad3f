#include "engine/lighttable/favorite_folders.h"

#include <algorithm>

#include "engine/lighttable/folder_rows.h"
#include "engine/settings/session_stores.h"
#include "engine/source/rename_follower.h"

namespace qm {
namespace {

constexpr size_t kLongestName = 63;
constexpr int32_t kEndOfIds = 65535;

bool StoreFavorite(ResourceFile& store, int32_t id, const std::string& path) {
    const std::string name = GetShortDisplayPath(path, kLongestName);
    const std::span bytes(reinterpret_cast<const uint8_t*>(path.c_str()), path.size() + 1);
    return !name.empty() && AddResource(store, kFavoriteFolderType, id, bytes, name);
}

const RenameFollower kRenamedFavorites([](const RenamedPaths& renamed) {
    for (const FavoriteFolder& favorite : ListFavoriteFolders(gPreferenceFile)) {
        const std::string path = renamed.Follow(favorite.path);
        if (path != favorite.path) StoreFavorite(gPreferenceFile, favorite.id, path);
    }
});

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
                             GetResourceName(store, kFavoriteFolderType, *id).value_or("???"),
                             *id});
    }
    return favorites;
}

bool AddFavoriteFolder(ResourceFile& store, const std::string& path) {
    const std::vector<FavoriteFolder> known = ListFavoriteFolders(store);
    if (std::ranges::find(known, path, &FavoriteFolder::path) != known.end()) return true;
    const auto id = FindFreeResourceId(store, kFavoriteFolderType, kFirstFavoriteId, kEndOfIds);
    return id && StoreFavorite(store, *id, path);
}

}  // namespace qm
