#include "engine/lighttable/renamed_pictures.h"

#include <map>
#include <optional>
#include <string>

#include "engine/base/file_names.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "engine/settings/album_folders.h"
#include "platform/base/files.h"

namespace qm {
namespace {

class ChangedAlbums {
 public:
    ~ChangedAlbums() {
        for (auto& [folder, album] : m_albums) {
            if (album) album->Save();
        }
    }
    // Null for a folder that is no album's.
    Album* OfPicture(const std::string& path) {
        const std::string folder = RemovePathFileName(path);
        const auto [place, isNew] = m_albums.try_emplace(folder);
        if (isNew) {
            if (const auto name = GetAlbumNameOfFolder(folder)) place->second = Album::Open(*name);
        }
        return place->second ? &*place->second : nullptr;
    }

 private:
    std::map<std::string, std::optional<Album>> m_albums;
};

}  // namespace

void FollowRenamedPictures(const std::vector<RenamedFile>& files) {
    ChangedAlbums albums;
    for (const auto& [from, to] : files) {
        if (from == to) continue;
        const bool isCopy = GetFileStatus(from).has_value();
        if (isCopy) {
            CopyCachedThumbnail(from, to);
        } else {
            RenameCachedThumbnail(from, to);
        }
        Album* const old = albums.OfPicture(from);
        AlbumEntry* const entry = old ? old->Find(from) : nullptr;
        if (!entry) continue;
        AlbumEntry moved = *entry;
        moved.path = to;
        Album* const target = albums.OfPicture(to);
        if (target == old && !isCopy) {
            *entry = std::move(moved);
            continue;
        }
        if (!isCopy) old->entries.erase(old->entries.begin() + (entry - old->entries.data()));
        if (!target) continue;
        moved.cellRect = moved.pictureRect = {};
        target->entries.push_back(std::move(moved));
    }
}

}  // namespace qm
