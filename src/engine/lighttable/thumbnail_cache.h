// The small pictures of a folder's files, kept in a hidden database in that folder so that large
// files needn't be read again. Nobody depends on it: where it can't be read or written (read-only
// or removable disks, another program has it) there simply is none. Any thread may call this.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "engine/base/files/file_moves.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/lighttable/picture_item.h"

namespace qm {

// Keeps the database of a folder open while its pictures are shown, and drops from it what belongs
// to files that are gone.
class ThumbnailCacheSession {
 public:
    explicit ThumbnailCacheSession(const std::string& folder);  // made when missing
    ~ThumbnailCacheSession();
    ThumbnailCacheSession(const ThumbnailCacheSession&) = delete;
    ThumbnailCacheSession& operator=(const ThumbnailCacheSession&) = delete;

 private:
    std::shared_ptr<class ThumbnailDatabase> m_database;
    std::thread m_purging;
};

// The loader of the light table: takes the picture from the cache, else from the file. The quick
// pass is content with 128 pixels; the full one makes 512 and keeps them.
LoadedThumbnail FetchThumbnail(const std::string& path, int side, ThumbnailPass pass);

// At most `side` pixels; not readable when there is no valid one of at least `smallest` pixels.
FileThumbnail LookUpThumbnail(const std::string& path, int side, int smallest);

// The names of its files begin so.
inline constexpr std::string_view kThumbnailCacheBegin = ".QMthumbs";

// For files that are copied, renamed or deleted, after that has happened.
void CopyCachedThumbnail(const std::string& source, const std::string& target);
void RenameCachedThumbnails(const std::vector<RenamedFile>& files);
void RemoveCachedThumbnails(const std::vector<std::string>& paths);
inline void RemoveCachedThumbnail(const std::string& path) { RemoveCachedThumbnails({path}); }
void DeleteThumbnailCacheFile(const std::string& folder);

}  // namespace qm
