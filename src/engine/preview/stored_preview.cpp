#include "engine/preview/stored_preview.h"

#include <unistd.h>

#include <array>
#include <ctime>
#include <string>
#include <vector>

#include "engine/base/files/app_folders.h"
#include "engine/color/pixel_layout.h"
#include "engine/settings/device_file_names.h"
#include "engine/source/current_image.h"
#include "engine/source/preview_files.h"
#include "engine/source/source_list.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// Year, month, day, hour, minute and second (UTC) of a file's last change.
using FileTimeStamp = std::array<int16_t, 6>;

constexpr int32_t kLargestSide = 32767;  // 16 bits in the file

// In front of 16-bit samples: planar rows of red, green, blue.
struct PreviewCacheHeader {
    int16_t zeros[2] = {};
    int32_t version = 1;
    int16_t channels = 3;
    int16_t bits = 16;
    int32_t width = 0;
    int32_t height = 0;
    int32_t isUndeveloped = 0;  // 1: colours as the sensor of a camera saw them
    DoubleRect area;
    DoubleRect zoomedArea;  // the same; this one counts
    FileTimeStamp stamp{};
    int32_t reserved100 = 0;
};
static_assert(sizeof(PreviewCacheHeader) == 104);
static_assert(offsetof(PreviewCacheHeader, area) == 24 &&
              offsetof(PreviewCacheHeader, stamp) == 88);

// In front of 8-bit pixels: blue, green, red, 0. In zoom files a DoubleRect comes before it.
struct PreviewFileHeader {
    int16_t height = 0;
    int16_t width = 0;
    FileTimeStamp stamp{};
};
static_assert(sizeof(PreviewFileHeader) == 16);

std::optional<FileTimeStamp> MakeTimeStamp(int64_t nanoseconds) {
    constexpr int64_t kSecond = 1'000'000'000;
    const time_t seconds = nanoseconds / kSecond - (nanoseconds % kSecond < 0 ? 1 : 0);
    tm time{};
    if (!gmtime_r(&seconds, &time)) return std::nullopt;
    return FileTimeStamp{
        static_cast<int16_t>(time.tm_year + 1900), static_cast<int16_t>(time.tm_mon + 1),
        static_cast<int16_t>(time.tm_mday),        static_cast<int16_t>(time.tm_hour),
        static_cast<int16_t>(time.tm_min),         static_cast<int16_t>(time.tm_sec)};
}

// Empty for pictures that aren't listed but only borrowed: nobody would delete their previews.
std::string FindPath(PreviewFile file) {
    const std::optional<std::string> folder = CreatePreviewsFolder();
    if (!folder || !IsCurrentImageListed()) return {};
    const auto makeName = file == PreviewFile::kZoom ? GetZoomTempFileName : GetPreviewTempFileName;
    return *folder + makeName(GetCurrentDeviceName(), CurrentFileNameMode());
}

struct Header {
    bool isDeep = false;
    int32_t width = 0;
    int32_t height = 0;
    DoubleRect area;
    FileTimeStamp stamp{};
};

template <class Record>
bool ReadRecord(const FileHandle& file, Record& record) {
    return ReadFileBytes(file, &record, sizeof(Record));
}

std::optional<Header> ReadForm(const FileHandle& file, PreviewFile kind) {
    if (gCurrentImage.isDeep) {
        PreviewCacheHeader deep;
        if (!ReadRecord(file, deep) || deep.zeros[0] != 0 || deep.zeros[1] != 0 ||
            deep.version != 1 || deep.channels != 3 || deep.bits != 16 ||
            deep.isUndeveloped != int32_t{gCurrentImage.isRawCameraKnown}) {
            return std::nullopt;
        }
        return Header{true, deep.width, deep.height, deep.zoomedArea, deep.stamp};
    }
    DoubleRect area{0, 0, gCurrentImage.width, gCurrentImage.height};
    PreviewFileHeader pixels;
    if (kind == PreviewFile::kZoom && !ReadRecord(file, area)) return std::nullopt;
    if (!ReadRecord(file, pixels)) return std::nullopt;
    return Header{false, pixels.width, pixels.height, area, pixels.stamp};
}

bool IsInsideImage(const DoubleRect& area) {
    constexpr double kSlack = 1e-6;
    return area.x >= 0 && area.y >= 0 && area.width > 0 && area.height > 0 &&
           area.x + area.width <= gCurrentImage.width + kSlack &&
           area.y + area.height <= gCurrentImage.height + kSlack;
}

// The file stands at the first row afterwards.
std::optional<Header> ReadPreviewFileHeader(const FileHandle& file, PreviewFile kind) {
    const std::optional<FileStatus> status = GetFileStatus(file);
    const std::optional<Header> header = ReadForm(file, kind);
    if (!status || !header || header->stamp != MakeTimeStamp(status->modified)) return std::nullopt;
    if (header->width < 1 || header->height < 1 || header->width > kLargestSide ||
        header->height > kLargestSide || !IsInsideImage(header->area)) {
        return std::nullopt;
    }
    const int64_t start = lseek(file.Descriptor(), 0, SEEK_CUR);
    const int64_t bytes = int64_t{header->width} * header->height * (header->isDeep ? 6 : 4);
    // The time of the picture's file is that of this one, too, since the header knows only the
    // second. Its size stands behind the pixels.
    FileMark picture{0, status->modified};
    const bool isOfThisFile =
        start >= 0 && ReadFileAt(file, &picture.size, sizeof(picture.size), start + bytes) &&
        picture == GetFileMark(gCurrentImage.path);
    return isOfThisFile ? header : std::nullopt;
}

bool WriteDeep(const FileHandle& file, const PreviewPicture& picture, const FileTimeStamp& stamp) {
    PreviewCacheHeader header;
    header.width = picture.Width();
    header.height = picture.Height();
    header.isUndeveloped = gCurrentImage.isRawCameraKnown;
    header.area = header.zoomedArea = picture.area;
    header.stamp = stamp;
    return WriteFileBytes(file, &header, sizeof(header)) &&
           WriteFileBytes(file, picture.rows.Data(), picture.rows.RowBytes() * picture.Height());
}

Rows<uint8_t> PixelRows(std::vector<uint8_t>& pixels, int32_t width, int32_t height) {
    return {pixels.data() + 2, width, height, 3, ptrdiff_t{4} * width, 4, -1};
}

bool WritePixels(const FileHandle& file, const PreviewPicture& picture, const FileTimeStamp& stamp,
                 PreviewFile kind) {
    const PreviewFileHeader header{static_cast<int16_t>(picture.Height()),
                                   static_cast<int16_t>(picture.Width()), stamp};
    std::vector<uint8_t> pixels(size_t{4} * picture.Width() * picture.Height());
    PackPreviewRows(picture.rows.As<uint8_t>(),
                    PixelRows(pixels, picture.Width(), picture.Height()));
    return (kind != PreviewFile::kZoom ||
            WriteFileBytes(file, &picture.area, sizeof(picture.area))) &&
           WriteFileBytes(file, &header, sizeof(header)) &&
           WriteFileBytes(file, pixels.data(), pixels.size());
}

}  // namespace

bool SavePreviewToTempFile(PreviewFile kind, const PreviewPicture& picture) {
    const std::string path = FindPath(kind);
    // The file may have changed since it was opened.
    const std::optional<FileTimeStamp> stamp = MakeTimeStamp(gCurrentImage.file.modified);
    if (path.empty() || !picture) return false;
    const FileHandle file = OpenFileExclusively(path, FileAccess::CreateEmpty);
    if (!file) return false;
    const bool fits = picture.Width() <= kLargestSide && picture.Height() <= kLargestSide;
    const bool isWritten = stamp && fits &&
                           (picture.IsDeep() ? WriteDeep(file, picture, *stamp)
                                             : WritePixels(file, picture, *stamp, kind)) &&
                           WriteFileBytes(file, &gCurrentImage.file.size, sizeof(int64_t)) &&
                           SetFileModifiedTime(path, gCurrentImage.file.modified);
    if (!isWritten) unlink(path.c_str());
    return isWritten;
}

std::optional<PreviewPicture> LoadPreviewFromTempFile(PreviewFile kind) {
    const FileHandle file = OpenFileExclusively(FindPath(kind), FileAccess::Read);
    if (!file) return std::nullopt;
    const std::optional<Header> header = ReadPreviewFileHeader(file, kind);
    if (!header) return std::nullopt;

    PreviewPicture picture;
    picture.area = header->area;
    picture.rows.Reset(header->width, header->height, 3, header->isDeep ? 2 : 1);
    if (header->isDeep) {
        const size_t bytes = picture.rows.RowBytes() * header->height;
        if (!ReadFileBytes(file, picture.rows.Data(), bytes)) return std::nullopt;
        return picture;
    }
    std::vector<uint8_t> pixels(size_t{4} * header->width * header->height);
    if (!ReadFileBytes(file, pixels.data(), pixels.size())) return std::nullopt;
    CopyChannels<uint8_t>(PixelRows(pixels, header->width, header->height),
                          picture.rows.As<uint8_t>());
    return picture;
}

}  // namespace qm
