#include "engine/lighttable/thumbnail_database.h"

#include <sqlite3.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <bit>
#include <filesystem>
#include <map>
#include <string_view>

#include "engine/base/bytes/byte_fields.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

constexpr std::string_view kFileName = ".QMthumbs(1).thdb";
constexpr std::string_view kFileBegin = "SQLite format 3";
constexpr size_t kOwnerAt = 68;
constexpr int32_t kOwner = 0x514D5448;  // tells our files from others of the name
constexpr int kLargestRow = 4 << 20;    // bytes
constexpr int kPatience = 200;          // milliseconds

constexpr const char* kTable =
    "CREATE TABLE IF NOT EXISTS ThumbnailCache(version INTEGER, fileName TEXT PRIMARY KEY, "
    "fileTime TEXT, fileSizeHigh INTEGER, fileSizeLow INTEGER, thumbWidth INTEGER, "
    "thumbHeight INTEGER, orientation INTEGER, thumbData BLOB)";
constexpr const char* kColumns =
    "SELECT version, fileName, fileTime, fileSizeHigh, fileSizeLow, thumbWidth, thumbHeight, "
    "orientation, thumbData FROM ThumbnailCache WHERE fileName = ?1";

std::mutex gDatabasesLock;
std::map<std::string, std::weak_ptr<ThumbnailDatabase>> gDatabases;

class Statement {
 public:
    Statement(sqlite3* database, const char* sql) {
        result = sqlite3_prepare_v2(database, sql, -1, &m_statement, nullptr);
    }
    ~Statement() { sqlite3_finalize(m_statement); }
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;

    void Bind(int place, int64_t value) { sqlite3_bind_int64(m_statement, place, value); }
    void Bind(int place, const std::string& text) {
        sqlite3_bind_text(m_statement, place, text.data(), static_cast<int>(text.size()),
                          SQLITE_STATIC);
    }
    void Bind(int place, const std::vector<uint8_t>& bytes) {
        sqlite3_bind_blob(m_statement, place, bytes.data(), static_cast<int>(bytes.size()),
                          SQLITE_STATIC);
    }
    // Whether there is a row to read.
    bool Step() {
        if (result != SQLITE_OK && result != SQLITE_ROW) return false;
        result = sqlite3_step(m_statement);
        return result == SQLITE_ROW;
    }
    int64_t Number(int column) { return sqlite3_column_int64(m_statement, column); }
    std::string_view Bytes(int column) {
        const void* bytes = sqlite3_column_blob(m_statement, column);
        const int size = sqlite3_column_bytes(m_statement, column);
        return bytes ? std::string_view(static_cast<const char*>(bytes), size_t(size)) : "";
    }

    int result;

 private:
    sqlite3_stmt* m_statement = nullptr;
};

bool IsOurs(const std::string& path) {
    std::array<uint8_t, 100> head{};
    const FileHandle file = OpenFile(path, FileAccess::Read);
    if (!ReadFileBytes(file, head.data(), head.size())) return false;
    return std::equal(kFileBegin.begin(), kFileBegin.end(), head.begin()) &&
           ReadField<int32_t>(head, kOwnerAt, std::endian::big) == kOwner;
}

// Our databases never have another file beside them. What lies there in a folder from elsewhere was
// prepared: the library would take it for the rest of a broken change, and delete any file that it
// names. So it gets no file but the database.
const char* OneFileOnly() {
    static const sqlite3_vfs system = *sqlite3_vfs_find(nullptr);
    static sqlite3_vfs files = [] {
        sqlite3_vfs layer = system;
        layer.zName = "one file only";
        layer.xOpen = [](sqlite3_vfs* self, const char* path, sqlite3_file* file, int flags,
                         int* given) {
            file->pMethods = nullptr;
            return flags & SQLITE_OPEN_MAIN_DB ? system.xOpen(self, path, file, flags, given)
                                               : SQLITE_CANTOPEN;
        };
        layer.xAccess = [](sqlite3_vfs*, const char*, int, int* isThere) {
            *isThere = 0;
            return SQLITE_OK;
        };
        layer.xDelete = [](sqlite3_vfs*, const char*, int) { return SQLITE_OK; };
        return layer;
    }();
    static const int registered = sqlite3_vfs_register(&files, 0);
    return registered == SQLITE_OK ? files.zName : "";
}

std::string PathIn(const std::string& folder) {
    // The library refuses every link on the way to the file.
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(folder, error);
    return error ? std::string() : (real / kFileName).string();
}

}  // namespace

std::shared_ptr<ThumbnailDatabase> ThumbnailDatabase::Open(const std::string& folder,
                                                           IfMissing ifMissing) {
    const std::string path = PathIn(folder);
    if (path.empty()) return nullptr;
    const std::scoped_lock lock(gDatabasesLock);
    std::weak_ptr<ThumbnailDatabase>& known = gDatabases[path];
    if (const auto open = known.lock(); open && open->IsOpen()) return open;
    std::shared_ptr<ThumbnailDatabase> database(new ThumbnailDatabase(path));
    if (IsOnRemovableVolume(folder) || !database->OpenFile(ifMissing == kMakeIt)) {
        gDatabases.erase(path);
        return nullptr;
    }
    known = database;
    return database;
}

void ThumbnailDatabase::Delete(const std::string& folder) {
    const std::string path = PathIn(folder);
    const std::scoped_lock lock(gDatabasesLock);
    const auto known = gDatabases.find(path);
    if (known != gDatabases.end()) {
        if (const auto open = known->second.lock()) open->Close();
        gDatabases.erase(known);
    }
    if (IsOurs(path)) unlink(path.c_str());
}

bool ThumbnailDatabase::OpenFile(bool makesNew) {
    const std::scoped_lock lock(m_lock);
    const std::optional<FileStatus> status = GetFileStatus(m_path);
    if (status ? !status->isRegularFile || status->isLink : !makesNew) return false;
    // An empty file is one that was never finished.
    if (status && status->size > 0 && !IsOurs(m_path)) return false;
    const int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOFOLLOW | SQLITE_OPEN_FULLMUTEX |
                      (makesNew ? SQLITE_OPEN_CREATE : 0);
    const int result = sqlite3_open_v2(m_path.c_str(), &m_database, flags, OneFileOnly());
    if (Check(result) && Prepare(!status || status->size == 0)) return true;
    sqlite3_close_v2(m_database);
    m_database = nullptr;
    return false;
}

bool ThumbnailDatabase::Prepare(bool isNew) {
    sqlite3_busy_timeout(m_database, kPatience);
    sqlite3_limit(m_database, SQLITE_LIMIT_LENGTH, kLargestRow);
    for (const int setting : {SQLITE_DBCONFIG_TRUSTED_SCHEMA, SQLITE_DBCONFIG_ENABLE_TRIGGER,
                              SQLITE_DBCONFIG_ENABLE_VIEW}) {
        sqlite3_db_config(m_database, setting, 0, nullptr);
    }
    sqlite3_db_config(m_database, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
    // A foreign file may have a table of another kind, which runs much more of the library.
    sqlite3_drop_modules(m_database, nullptr);
    // What gets lost in a crash is made again; no other file may stand beside the person's.
    const std::string owner = "PRAGMA application_id = " + std::to_string(kOwner);
    // About as large as a thumbnail: on network disks each page is a request of its own.
    return (!isNew || Run("PRAGMA page_size = 32768")) && Run("PRAGMA journal_mode = MEMORY") &&
           Run("PRAGMA synchronous = OFF") && (!isNew || (Run(owner.c_str()) && Run(kTable))) &&
           Check(Statement(m_database, kColumns).result);
}

bool ThumbnailDatabase::IsOpen() {
    const std::scoped_lock lock(m_lock);
    return m_database != nullptr;
}

void ThumbnailDatabase::Close() {
    const std::scoped_lock lock(m_lock);
    sqlite3_close_v2(m_database);
    m_database = nullptr;
}

bool ThumbnailDatabase::Run(const char* sql) {
    Statement statement(m_database, sql);
    while (statement.Step()) {
    }
    return Check(statement.result);
}

bool ThumbnailDatabase::Check(int result) {
    const bool isDamaged = result == SQLITE_CORRUPT || result == SQLITE_NOTADB;
    if (isDamaged && m_database && IsOurs(m_path)) {
        sqlite3_close_v2(m_database);
        m_database = nullptr;
        unlink(m_path.c_str());
    }
    return result == SQLITE_OK || result == SQLITE_DONE || result == SQLITE_ROW;
}

std::optional<ThumbnailCacheRow> ThumbnailDatabase::Find(const std::string& fileName) {
    const std::scoped_lock lock(m_lock);
    if (!m_database) return std::nullopt;
    Statement statement(m_database, kColumns);
    statement.Bind(1, fileName);
    if (!statement.Step()) {
        Check(statement.result);
        return std::nullopt;
    }
    ThumbnailCacheRow row;
    row.version = static_cast<int>(statement.Number(0));
    row.fileName = fileName;
    row.fileTime = statement.Bytes(2);
    row.fileSize = (statement.Number(3) & 0x7FFFFFFF) << 32 | (statement.Number(4) & 0xFFFFFFFF);
    row.width = static_cast<int>(statement.Number(5));
    row.height = static_cast<int>(statement.Number(6));
    row.orientation = static_cast<int>(statement.Number(7));
    const std::string_view jpeg = statement.Bytes(8);
    row.jpeg.assign(jpeg.begin(), jpeg.end());
    return row;
}

std::vector<std::string> ThumbnailDatabase::ListNames() {
    const std::scoped_lock lock(m_lock);
    std::vector<std::string> names;
    if (!m_database) return names;
    Statement statement(m_database, "SELECT fileName FROM ThumbnailCache");
    while (statement.Step()) names.emplace_back(statement.Bytes(0));
    Check(statement.result);
    return names;
}

void ThumbnailDatabase::Put(const ThumbnailCacheRow& row) {
    const std::scoped_lock lock(m_lock);
    if (!m_database) return;
    Statement statement(m_database,
                        "INSERT OR REPLACE INTO ThumbnailCache(version, fileName, fileTime, "
                        "fileSizeHigh, fileSizeLow, thumbWidth, thumbHeight, orientation, "
                        "thumbData) VALUES(?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9)");
    statement.Bind(1, int64_t{row.version});
    statement.Bind(2, row.fileName);
    statement.Bind(3, row.fileTime);
    statement.Bind(4, row.fileSize >> 32);
    statement.Bind(5, row.fileSize & 0xFFFFFFFF);
    statement.Bind(6, int64_t{row.width});
    statement.Bind(7, int64_t{row.height});
    statement.Bind(8, int64_t{row.orientation});
    statement.Bind(9, row.jpeg);
    statement.Step();
    Check(statement.result);
}

void ThumbnailDatabase::Remove(const std::vector<std::string>& fileNames) {
    const std::scoped_lock lock(m_lock);
    if (!m_database || !Run("BEGIN")) return;
    for (const std::string& name : fileNames) {
        Statement statement(m_database, "DELETE FROM ThumbnailCache WHERE fileName = ?1");
        statement.Bind(1, name);
        statement.Step();
    }
    Run("COMMIT");
}

void ThumbnailDatabase::Rename(const std::vector<RenamedFile>& fileNames) {
    const std::scoped_lock lock(m_lock);
    if (!m_database || !Run("BEGIN")) return;
    const auto rename = [&](const std::string& from, const std::string& to) {
        Statement statement(
            m_database, "UPDATE OR REPLACE ThumbnailCache SET fileName = ?2 WHERE fileName = ?1");
        statement.Bind(1, from);
        statement.Bind(2, to);
        statement.Step();
    };
    // They may have got each other's names. No file has one with "/".
    for (const auto& [from, to] : fileNames) rename(from, "/" + to);
    for (const auto& [from, to] : fileNames) rename("/" + to, to);
    Run("COMMIT");
}

}  // namespace qm
