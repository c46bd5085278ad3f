// The cache of converted camera raw files: one copy for each source file, named after its size and
// time of change, at most as large as the preferences allow. Copies of pictures in albums lie in a
// sub-folder of the album's name.
#pragma once

#include <cstdint>
#include <string>

namespace qm {

enum class CacheResult {
    NotCached = 0,
    Found = 1,
    RoomMade = 2,  // the caller writes the copy to the path
    NoRoom = 3
};

struct CacheAnswer {
    CacheResult result = CacheResult::NotCached;
    std::string path;
};

enum class CacheRequest { LookUp, MakeRoom, MakeRoomByDeleting };
// `extraBytes` are needed beside the copy itself.
CacheAnswer CacheSourceFile(const std::string& sourcePath, CacheRequest request,
                            int64_t extraBytes = 0);
inline bool IsFileInCache(const std::string& sourcePath) {
    return CacheSourceFile(sourcePath, CacheRequest::LookUp).result == CacheResult::Found;
}
void DeleteCachedCopy(const std::string& sourcePath);

// Both ask the user first. Without an album name only the copies outside albums go.
void EmptyCache();
void EmptyCacheFolder(const std::string& albumName);

// Sees to it that `needed` more bytes fit below the limit and on the disk. Deletes the oldest files
// when it may, but none when that couldn't help.
bool MakeCacheRoom(const std::string& cacheFolder, int64_t needed, int64_t limit, bool mayDelete);

}  // namespace qm
