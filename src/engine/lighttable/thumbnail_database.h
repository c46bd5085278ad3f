// The database file of one folder's thumbnails: rows by file name, and nothing else. Everything but
// `thumbnail_cache.cpp` uses `thumbnail_cache.h`.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/file_moves.h"

struct sqlite3;

namespace qm {

struct ThumbnailCacheRow {
    int version = 0;
    std::string fileName;
    std::string fileTime;  // UTC: year, month, day, hour, minute, second without signs between
    int64_t fileSize = 0;
    int width = 0;
    int height = 0;
    int orientation = 1;  // as the tag of TIFF and Exif
    std::vector<uint8_t> jpeg;
};

class ThumbnailDatabase {
 public:
    // One for all who work with the folder (which ends with "/") at a time. Null where there is
    // none or none may be: on removable disks, read-only, in use elsewhere, not ours.
    enum IfMissing { kLeaveIt, kMakeIt };
    static std::shared_ptr<ThumbnailDatabase> Open(const std::string& folder,
                                                   IfMissing ifMissing = kLeaveIt);
    // Closes it for everybody.
    static void Delete(const std::string& folder);
    ~ThumbnailDatabase() { Close(); }

    std::optional<ThumbnailCacheRow> Find(const std::string& fileName);
    std::vector<std::string> ListNames();
    void Put(const ThumbnailCacheRow& row);
    void Remove(const std::vector<std::string>& fileNames);
    void Rename(const std::vector<RenamedFile>& fileNames);

 private:
    explicit ThumbnailDatabase(std::string path) : m_path(std::move(path)) {}
    bool OpenFile(bool makesNew);
    bool Prepare(bool isNew);
    bool IsOpen();
    void Close();
    bool Run(const char* sql);
    // Takes part in every step: a damaged file is deleted, so that the next one is sound.
    bool Check(int result);

    std::string m_path;
    std::mutex m_lock;
    sqlite3* m_database = nullptr;
};

}  // namespace qm
