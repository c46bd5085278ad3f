#include "engine/lighttable/renamed_pictures.h"

#include <map>
#include <optional>
#include <set>
#include <string>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/name_spelling.h"
#include "engine/formats/file_kinds.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/kept_turns.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "engine/settings/album_folders.h"
#include "engine/source/current_image.h"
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

// The copy of a camera raw file in the cache is named after it.
void RenameConvertedCopy(const std::string& from, const std::string& to) {
    constexpr int kCacheDepth = 2;  // the cache and its albums
    if (ImageFileKindByName(to) != FileKind::kCameraRaw) return;
    const std::optional<std::string> cache = CreateCacheFolder();
    const std::optional<std::string> name = MakeCacheFileName(to);
    if (!cache || !name) return;
    const std::string numbers = name->substr(0, name->size() - ExtractPathFileName(to).size());
    const auto copy = FindFileInTree(*cache, numbers + ExtractPathFileName(from), kCacheDepth);
    if (copy) RenameWithoutReplacing(*copy, SplitPath(*copy).folder + *name);
}

}  // namespace

void FollowRenamedPictures(const std::vector<RenamedFile>& files) {
    // The name that a picture has left may be the next one's by now.
    std::set<std::string> given;
    for (const RenamedFile& file : files) given.insert(file.to);
    std::vector<RenamedFile> moved, copied;
    std::optional<ChangedAlbums> albums(std::in_place);
    for (const auto& [from, to] : files) {
        if (from == to) continue;
        const bool isCopy =
            !given.contains(from) && GetFileStatus(from) && !IsOtherSpelling(from, to);
        (isCopy ? copied : moved).push_back({from, to});
        Album* const old = albums->OfPicture(from);
        const AlbumEntry* const entry = old ? old->Find(from) : nullptr;
        if (!entry) continue;
        AlbumEntry movedEntry = *entry;
        movedEntry.path = to;
        Album* const target = albums->OfPicture(to);
        const auto forget = [](Album& album, const std::string& path) {
            std::erase_if(album.entries,
                          [&](const AlbumEntry& other) { return other.path == path; });
        };
        if (target) forget(*target, to);  // a file that was there before and is gone
        if (target == old && !isCopy) {
            *old->Find(from) = std::move(movedEntry);
            continue;
        }
        if (!isCopy) forget(*old, from);
        if (!target) {
            KeepTurn(to, movedEntry.turn);
            continue;
        }
        movedEntry.cellRect = movedEntry.pictureRect = {};
        target->entries.push_back(std::move(movedEntry));
    }
    albums.reset();  // saves them
    for (const auto& [from, to] : moved) RenameConvertedCopy(from, to);
    FollowWithKeptTurns(files);
    FollowRenamedFiles(moved);
    // After all that is a person's work, since thumbnails of thousands of pictures take a minute.
    for (const auto& [from, to] : copied) CopyCachedThumbnail(from, to);
    RenameCachedThumbnails(moved);
}

}  // namespace qm
