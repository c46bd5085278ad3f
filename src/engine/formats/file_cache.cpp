#include "engine/formats/file_cache.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/raw/conversion.h"
#include "engine/raw/identify.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

constexpr int kCacheDepth = 2;  // the cache and its albums
constexpr int64_t kSpareDiskSpace = 100'000'000;
constexpr int64_t kMegabyte = 1'048'576;

// Byte 9 of a copy tells whether a camera profile was used for it.
bool FitsCameraProfile(const std::string& copy, const std::string& sourcePath) {
    std::array<uint8_t, 10> header{};
    const FileHandle file = OpenFile(copy, FileAccess::Read);
    if (!ReadFileBytes(file, header.data(), header.size())) header[9] = 0;
    return (header[9] != 0) == IsConvertedWithCameraProfile(sourcePath);
}

bool IsDeletionConfirmed() { return Confirm(7039); }

struct CachedFile {
    std::string path;
    int64_t size;
    int64_t created;
};

std::vector<CachedFile> OldestFirst(const std::string& cacheFolder) {
    std::vector<CachedFile> files;
    WalkFolder(cacheFolder, kCacheDepth, [&](const std::string& folder, const FolderEntry& entry) {
        if (!entry.status.isFolder) {
            files.push_back({folder + entry.name, entry.status.size, entry.status.created});
        }
        return Walk::Continue;
    });
    std::stable_sort(files.begin(), files.end(), [](const CachedFile& a, const CachedFile& b) {
        return a.created < b.created;
    });
    return files;
}

}  // namespace

bool MakeCacheRoom(const std::string& cacheFolder, int64_t needed, int64_t limit, bool mayDelete) {
    const std::vector<CachedFile> files = OldestFirst(cacheFolder);
    int64_t total = 0;
    for (const CachedFile& file : files) total += file.size;
    const std::optional<int64_t> freeSpace = GetFreeDiskSpace(cacheFolder);
    if (!freeSpace) return false;
    int64_t left = *freeSpace - needed;
    if (total + needed < limit && left > kSpareDiskSpace) return true;
    if (!mayDelete || needed > limit || left + total < kSpareDiskSpace) return false;
    for (const CachedFile& file : files) {
        if (total + needed <= limit && left >= kSpareDiskSpace) break;
        if (unlink(file.path.c_str()) != 0) continue;
        total -= file.size;
        left += file.size;
    }
    return total + needed <= limit && left >= kSpareDiskSpace;
}

CacheAnswer CacheSourceFile(const std::string& sourcePath, CacheRequest request,
                            int64_t extraBytes) {
    const std::optional<std::string> cache = CreateCacheFolder();
    const std::optional<std::string> name = MakeCacheFileName(sourcePath);
    if (!cache || !name) return {};

    const std::optional<std::string> copy = FindFileInTree(*cache, *name, kCacheDepth);
    if (copy && (!IsCameraRawFile(sourcePath) || FitsCameraProfile(*copy, sourcePath))) {
        return {CacheResult::Found, *copy};
    }
    if (copy) unlink(copy->c_str());
    if (request == CacheRequest::LookUp) return {};

    const std::optional<int64_t> size = GetRawConversionSize(sourcePath);
    if (!size) return {};
    if (!MakeCacheRoom(*cache, *size + extraBytes, gGeneralSettings.specialMaxCacheSize * kMegabyte,
                       request == CacheRequest::MakeRoomByDeleting)) {
        return {CacheResult::NoRoom, {}};
    }
    std::string folder = *cache;
    if (const auto album = GetAlbumNameOfFolder(RemovePathFileName(sourcePath))) {
        folder += *album + "/";
        if (!CreateFolderPath(folder)) return {};
    }
    return {CacheResult::RoomMade, folder + *name};
}

void DeleteCachedCopy(const std::string& sourcePath) {
    const CacheAnswer copy = CacheSourceFile(sourcePath, CacheRequest::LookUp);
    if (copy.result == CacheResult::Found) unlink(copy.path.c_str());
}

void EmptyCache() {
    if (!IsDeletionConfirmed()) return;
    if (const std::optional<std::string> cache = CreateCacheFolder()) DeleteFolderTree(*cache);
}

void EmptyCacheFolder(const std::string& albumName) {
    if (!albumName.empty() && !IsPlainFileName(albumName)) return;
    if (!IsDeletionConfirmed()) return;
    const std::optional<std::string> cache = CreateCacheFolder();
    if (!cache) return;
    if (albumName.empty()) {
        DeleteFolderFiles(*cache);
    } else {
        DeleteFolder(*cache + albumName);
    }
}

}  // namespace qm
