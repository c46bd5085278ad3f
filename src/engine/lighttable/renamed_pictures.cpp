#include "engine/lighttable/renamed_pictures.h"

#include <unistd.h>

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
#include "engine/source/rename_follower.h"
#include "platform/base/files.h"

namespace qm {
namespace {

void Forget(Album& album, const std::string& path) {
    std::erase_if(album.entries, [&](const AlbumEntry& entry) { return entry.path == path; });
}

class ChangedAlbums {
 public:
    ~ChangedAlbums() {
        for (auto& [folder, album] : m_albums) {
            if (album) album->Save();
        }
    }
    void Rename(const std::vector<RenamedFile>& files) {
        // First those that stay in their albums. All at once: they may have got each other's names.
        std::map<Album*, std::map<std::string, std::string>> namesByAlbum;
        for (const auto& [from, to] : files) {
            Album* const album = OfPicture(from);
            if (album && album == OfPicture(to)) namesByAlbum[album][from] = to;
        }
        for (const auto& [album, names] : namesByAlbum) {
            for (const auto& [from, to] : names) {
                if (!names.contains(to)) Forget(*album, to);  // it was there before and is gone
            }
            for (AlbumEntry& entry : album->entries) {
                const auto name = names.find(entry.path);
                if (name != names.end()) entry.path = name->second;
            }
        }
        for (const RenamedFile& file : files) {
            Album* const album = OfPicture(file.from);
            if (!album || album == OfPicture(file.to)) continue;
            Copy({file});
            Forget(*album, file.from);
        }
    }
    void Copy(const std::vector<RenamedFile>& files) {
        for (const auto& [from, to] : files) {
            Album* const album = OfPicture(from);
            const AlbumEntry* const entry = album ? album->Find(from) : nullptr;
            if (!entry) continue;
            AlbumEntry copy = *entry;
            copy.path = to;
            Album* const target = OfPicture(to);
            if (!target) {
                KeepTurn(to, copy.turn);
                continue;
            }
            Forget(*target, to);  // it was there before and is gone
            copy.cellRect = copy.pictureRect = {};
            target->entries.push_back(std::move(copy));
        }
    }

 private:
    // Null for a folder that is no album's.
    Album* OfPicture(const std::string& path) {
        const std::string folder = RemovePathFileName(path);
        const auto [place, isNew] = m_albums.try_emplace(folder);
        if (isNew) {
            if (const auto name = GetAlbumNameOfFolder(folder)) place->second = Album::Open(*name);
        }
        return place->second ? &*place->second : nullptr;
    }

    std::map<std::string, std::optional<Album>> m_albums;
};

// The copy of a camera raw file in the cache is named after it.
void RenameConvertedCopy(const std::string& from, const std::string& to) {
    constexpr int kCacheDepth = 2;  // the cache and its albums
    if (ImageFileKindByName(to) != FileKind::kCameraRaw) return;
    const std::optional<std::string> cache = CreateCacheFolder();
    const std::optional<std::string> name = MakeCacheFileName(to);
    if (!cache || !name) return;
    const std::string numbers = name->substr(0, name->find('_') + 1);
    const auto copy = FindFileInTree(*cache, numbers + ExtractPathFileName(from), kCacheDepth);
    if (!copy) return;
    const std::string renamed = SplitPath(*copy).folder + *name;
    if (RenameWithoutReplacing(*copy, renamed) != RenameResult::NameTaken) return;
    // Pictures of one size and time have got each other's names. The copies are made again.
    unlink(copy->c_str());
    unlink(renamed.c_str());
}

const RenameFollower kPictures([](const RenamedPaths& renamed) {
    ChangedAlbums().Rename(renamed.Files());
    RenameKeptTurns(renamed);  // also those of pictures that have left an album
    for (const auto& [from, to] : renamed.Files()) RenameConvertedCopy(from, to);
});

}  // namespace

std::vector<std::string> FollowRenamedPictures(const std::vector<RenamedFile>& files) {
    // The name that a picture has left may be the next one's by now.
    std::set<std::string> given;
    for (const RenamedFile& file : files) given.insert(file.to);
    std::vector<RenamedFile> moved, copied;
    std::vector<std::string> gone;
    for (const auto& [from, to] : files) {
        if (from == to) continue;
        const bool isCopy =
            !given.contains(from) && GetFileStatus(from) && !IsOtherSpelling(from, to);
        (isCopy ? copied : moved).push_back({from, to});
        if (!isCopy && !given.contains(from)) gone.push_back(from);
    }
    FollowRenamedFiles(moved);
    ChangedAlbums().Copy(copied);
    CopyKeptTurns(RenamedPaths(copied));
    // After all that is a person's work, since thumbnails of thousands of pictures take a minute.
    for (const auto& [from, to] : copied) CopyCachedThumbnail(from, to);
    RenameCachedThumbnails(moved);
    return gone;
}

}  // namespace qm
