#include "engine/lighttable/thumbnail_cache.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <map>
#include <set>
#include <span>
#include <system_error>
#include <utility>

#include "engine/base/files/file_names.h"
#include "engine/base/files/seen_files.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/orientation_tag.h"
#include "engine/lighttable/thumbnail_database.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr int kVersion = 5;
constexpr int kQuickSide = 128;
constexpr int kFullSide = 512;

std::string FormatFileTime(int64_t nanoseconds) {
    const time_t seconds = nanoseconds / 1'000'000'000;
    tm time{};
    gmtime_r(&seconds, &time);
    char text[64];
    std::snprintf(text, sizeof text, "%04d%02d%02d%02d%02d%02d", time.tm_year + 1900,
                  time.tm_mon + 1, time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec);
    return text;
}

// Some disks keep local time, so that all their files move by an hour twice a year.
bool IsSameTimeButHour(const std::string& a, const std::string& b) {
    constexpr size_t kHour = 8, kMinute = 10;
    return a.size() == b.size() && a.compare(0, kHour, b, 0, kHour) == 0 &&
           a.compare(kMinute, std::string::npos, b, kMinute) == 0;
}

bool IsOfThisFile(const ThumbnailCacheRow& row, const FileStatus& file) {
    return IsSameTimeButHour(row.fileTime, FormatFileTime(file.modified)) &&
           row.fileSize == file.size && row.version == kVersion;
}

int OrientationTagOf(Orientation upright) {
    for (int tag = 1; tag <= 8; ++tag) {
        if (ReduceOrientation(OrientationFromTag(tag)) == upright) return tag;
    }
    return 1;
}

std::vector<uint8_t> EncodeThumbnailJpeg(const PackedDib& picture) {
    const int width = GetDibWidth(picture), height = GetDibHeight(picture);
    std::vector<uint8_t> stream;
    JpegEncodeOptions options;
    options.width = width;
    options.height = height;
    const auto encoder =
        StartJpegEncoder<uint8_t>(options, [&stream](std::span<const uint8_t> bytes) {
            stream.insert(stream.end(), bytes.begin(), bytes.end());
            return true;
        });
    if (!encoder) return {};
    const Rows<uint8_t> rows = GetDibRows(picture);
    std::vector<uint8_t> line(static_cast<size_t>(width) * 3);
    for (int y = 0; y < height; ++y) {
        for (int channel = 0; channel < 3; ++channel) {
            const uint8_t* in = rows.Row(y, channel);
            for (size_t i = static_cast<size_t>(channel); i < line.size(); i += 3) {
                line[i] = *in;
                in += rows.pixelStep;
            }
        }
        if (!encoder->WriteRow(line)) return {};
    }
    if (!encoder->Finish()) return {};
    return stream;
}

PackedDib DecodeThumbnailJpeg(std::vector<uint8_t> jpeg, int side) {
    ImageError result = kNoImageError;
    const auto decoder = OpenJpegDecoder<uint8_t>(MakeMemorySource(std::move(jpeg)), 0,
                                                  {.targetSize = side, .alwaysRgb = true}, result);
    if (!decoder || std::max(decoder->Width(), decoder->Height()) > 2 * kFullSide) return {};
    PackedDib picture = CreateDib({decoder->Width(), decoder->Height()});
    if (!picture) return {};
    std::vector<uint8_t> line(static_cast<size_t>(decoder->Width()) * 3);
    for (int y = 0; y < decoder->Height(); ++y) {
        if (decoder->ReadRow(line) != kNoImageError) return {};
        ConvertRgbToDibPixels(line.data(), GetDibBits(picture) + y * GetDibRowBytes(picture),
                              decoder->Width());
    }
    return picture;
}

// Never enlarges.
PackedDib FitInto(PackedDib picture, int side) {
    if (!picture || std::max(GetDibWidth(picture), GetDibHeight(picture)) <= side) return picture;
    RECT fitted = GetDibRect(picture);
    FitRectInside(fitted, {0, 0, side, side});
    PackedDib small = CreateDib({std::max(fitted.right, 1), std::max(fitted.bottom, 1)});
    if (small) StretchDibIntoDib(picture, GetDibRect(picture), small, GetDibRect(small));
    return small;
}

void PurgeThumbnailCache(ThumbnailDatabase& database, const std::string& folder) {
    std::vector<std::string> names = database.ListNames();
    if (names.empty()) return;
    // `ListFolder` asks about each file: half a minute for thousands on some network disks, and
    // whoever goes on to the next folder waits for it.
    std::set<std::string> present;
    std::error_code error;
    std::filesystem::directory_iterator file(folder, error);
    for (; !error && file != std::filesystem::directory_iterator(); file.increment(error)) {
        present.insert(file->path().filename().string());
    }
    if (error) return;
    std::erase_if(names, [&](const std::string& name) { return present.contains(name); });
    if (!names.empty()) database.Remove(names);
}

LoadedThumbnail ToLoaded(FileThumbnail file, int side) {
    file.picture = FitInto(std::move(file.picture), side);
    return MakeLoaded(std::move(file));
}

void StoreThumbnail(const std::string& path, const FileThumbnail& thumbnail) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    // Who makes a link to a private picture in a shared folder would find it in the database there.
    if (!status || !thumbnail.picture || !FollowOwnLinks(path)) return;
    ThumbnailCacheRow row;
    row.version = kVersion;
    row.fileName = ExtractPathFileName(path);
    row.fileTime = FormatFileTime(status->modified);
    row.fileSize = status->size;
    row.width = GetDibWidth(thumbnail.picture);
    row.height = GetDibHeight(thumbnail.picture);
    row.orientation = OrientationTagOf(thumbnail.upright);
    row.jpeg = EncodeThumbnailJpeg(thumbnail.picture);
    if (row.jpeg.empty()) return;
    const auto database =
        ThumbnailDatabase::Open(SplitPath(path).folder, ThumbnailDatabase::kMakeIt);
    if (database) database->Put(row);
}

}  // namespace

ThumbnailCacheSession::ThumbnailCacheSession(const std::string& folder)
    : m_database(ThumbnailDatabase::Open(folder, ThumbnailDatabase::kMakeIt)) {
    if (!m_database) return;
    m_purging = std::thread([this, folder] {
        RunGuarded("ThumbnailCache", [&] { PurgeThumbnailCache(*m_database, folder); });
    });
}

ThumbnailCacheSession::~ThumbnailCacheSession() {
    if (m_purging.joinable()) m_purging.join();
}

LoadedThumbnail FetchThumbnail(const std::string& path, int side, ThumbnailPass pass) {
    if (FileThumbnail kept = LookUpThumbnail(path, side, kFullSide); kept.isReadable) {
        LoadedThumbnail loaded = ToLoaded(std::move(kept), side);
        loaded.isFinal = true;
        return loaded;
    }
    if (pass == ThumbnailPass::kQuick) {
        FileThumbnail quick = GetThumbnailForFile(path, {kQuickSide, kQuickSide}, true);
        if (!quick.isReadable || quick.picture) return ToLoaded(std::move(quick), side);
        // Without a small picture in the file it has to be read whole, and once is enough.
    }
    const auto read = [&] { return GetThumbnailForFile(path, {kFullSide, kFullSide}); };
    const FileMark before = GetFileMark(path);
    FileThumbnail full = read();
    // Turned or written anew meanwhile, it isn't what the cache would say of the file.
    const bool isSame = GetFileMark(path) == before;
    if (!isSame) full = read();
    if (isSame && full.picture) StoreThumbnail(path, full);
    LoadedThumbnail loaded = ToLoaded(std::move(full), side);
    loaded.isFinal = true;
    return loaded;
}

FileThumbnail LookUpThumbnail(const std::string& path, int side, int smallest) {
    const PathPieces pieces = SplitPath(path);
    const std::string name = ExtractPathFileName(path);
    const auto database = ThumbnailDatabase::Open(pieces.folder);
    if (!database) return {};
    std::optional<ThumbnailCacheRow> row = database->Find(name);
    if (!row) return {};
    const std::optional<FileStatus> status = GetFileStatus(path);
    const bool isValid =
        status && std::max(row->width, row->height) >= smallest && IsOfThisFile(*row, *status);
    FileThumbnail thumbnail;
    if (isValid) thumbnail.picture = FitInto(DecodeThumbnailJpeg(std::move(row->jpeg), side), side);
    if (!thumbnail.picture) {
        database->Remove({name});
        return {};
    }
    thumbnail.isReadable = true;
    thumbnail.upright = ReduceOrientation(OrientationFromTag(row->orientation));
    return thumbnail;
}

void CopyCachedThumbnail(const std::string& source, const std::string& target) {
    const auto from = ThumbnailDatabase::Open(SplitPath(source).folder);
    std::optional<ThumbnailCacheRow> row =
        from ? from->Find(ExtractPathFileName(source)) : std::optional<ThumbnailCacheRow>();
    const std::optional<FileStatus> original = GetFileStatus(source),
                                    status = GetFileStatus(target);
    if (!row || !original || !status || !IsOfThisFile(*row, *original)) return;
    row->fileName = ExtractPathFileName(target);
    row->fileTime = FormatFileTime(status->modified);
    row->fileSize = status->size;
    const auto to = ThumbnailDatabase::Open(SplitPath(target).folder, ThumbnailDatabase::kMakeIt);
    if (to) to->Put(*row);
}

void RenameCachedThumbnails(const std::vector<RenamedFile>& files) {
    std::vector<std::string> gone;
    std::map<std::string, std::vector<RenamedFile>> namesByFolder;
    for (const auto& [from, to] : files) {
        const std::string folder = SplitPath(from).folder;
        if (folder == SplitPath(to).folder) {
            namesByFolder[folder].push_back({ExtractPathFileName(from), ExtractPathFileName(to)});
        } else {
            gone.push_back(from);
        }
    }
    RemoveCachedThumbnails(gone);
    for (const auto& [folder, names] : namesByFolder) {
        const auto database = ThumbnailDatabase::Open(folder);
        if (database) database->Rename(names);
    }
}

void RemoveCachedThumbnails(const std::vector<std::string>& paths) {
    std::map<std::string, std::vector<std::string>> namesByFolder;
    for (const std::string& path : paths) {
        namesByFolder[SplitPath(path).folder].push_back(ExtractPathFileName(path));
    }
    for (const auto& [folder, names] : namesByFolder) {
        const auto database = ThumbnailDatabase::Open(folder);
        if (database) database->Remove(names);
    }
}

void DeleteThumbnailCacheFile(const std::string& folder) { ThumbnailDatabase::Delete(folder); }

}  // namespace qm
