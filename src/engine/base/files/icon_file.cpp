#include "engine/base/files/icon_file.h"

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr size_t kHeaderSize = 6;
constexpr size_t kEntrySize = 16;
constexpr size_t kBitmapHeaderSize = 40;
constexpr size_t kImageSizeOffset = 20;  // in the bitmap header

std::optional<IconImage> ParseImage(std::span<const uint8_t> bytes) {
    if (bytes.size() < kBitmapHeaderSize) return std::nullopt;
    FieldReader reader(bytes);
    if (reader.Read<uint32_t>() != kBitmapHeaderSize) return std::nullopt;
    IconImage image;
    image.width = reader.Read<int32_t>();
    image.height = reader.Read<int32_t>() / 2;  // colour bits and mask bits
    image.planes = reader.Read<uint16_t>();
    image.bitCount = reader.Read<uint16_t>();
    if (image.width < 1 || image.width > 256 || image.height < 1 || image.height > 256) {
        return std::nullopt;
    }
    image.bytes.assign(bytes.begin(), bytes.end());
    return image;
}

}  // namespace

std::optional<IconGroup> ParseIconFile(std::span<const uint8_t> file) {
    FieldReader reader(file);
    const uint16_t reserved = reader.Read<uint16_t>();
    const uint16_t type = reader.Read<uint16_t>();
    const uint16_t count = reader.Read<uint16_t>();
    if (reserved != 0 || type != 1 || count == 0) return std::nullopt;
    IconGroup icons;
    for (int i = 0; i < count; ++i) {
        reader.Skip(8);
        const uint32_t size = reader.Read<uint32_t>();
        const uint32_t offset = reader.Read<uint32_t>();
        if (reader.Failed() || offset > file.size() || size > file.size() - offset) {
            return std::nullopt;
        }
        std::optional<IconImage> image = ParseImage(file.subspan(offset, size));
        if (!image) return std::nullopt;
        icons.push_back(std::move(*image));
    }
    return icons;
}

std::optional<IconGroup> LoadIconGroup(int id) {
    const std::optional<std::vector<uint8_t>> file =
        ReadWholeFile(ResourceFolder() + "/icons/" + std::to_string(id) + ".ico");
    return file ? ParseIconFile(*file) : std::nullopt;
}

bool WriteIconFile(const IconGroup& icons, const std::string& path) {
    std::vector<uint8_t> file;
    AppendField<uint16_t>(file, 0);
    AppendField<uint16_t>(file, 1);
    AppendField(file, static_cast<uint16_t>(icons.size()));
    size_t offset = kHeaderSize + kEntrySize * icons.size();
    for (const IconImage& image : icons) {
        const int64_t depth = int64_t{image.planes} * image.bitCount;
        AppendField(file, static_cast<uint8_t>(image.width));  // 256 is written as 0
        AppendField(file, static_cast<uint8_t>(image.height));
        AppendField(file, static_cast<uint8_t>(depth < 8 ? 1 << depth : 0));
        AppendField<uint8_t>(file, 0);
        AppendField(file, image.planes);
        AppendField(file, image.bitCount);
        AppendField(file, static_cast<uint32_t>(image.bytes.size()));
        AppendField(file, static_cast<uint32_t>(offset));
        offset += image.bytes.size();
    }
    for (const IconImage& image : icons) {
        const size_t start = file.size();
        AppendBytes(file, image.bytes);
        WriteField<uint32_t>(file, start + kImageSizeOffset, 0);
    }
    return SaveFileAtomically(path, file);
}

}  // namespace qm
