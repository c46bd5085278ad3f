#include "engine/formats/x3f_preview.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

constexpr int64_t kImageHeadSize = 28;
constexpr uint32_t kPlainFormat = 3;
constexpr uint32_t kCodedFormat = 11;
constexpr uint32_t kLargestSide = 10000;

struct Section {
    int64_t offset = 0;
    int64_t size = 0;
};

bool HasName(std::span<const uint8_t> bytes, size_t position, std::string_view name) {
    return bytes.size() >= position + name.size() &&
           std::equal(name.begin(), name.end(), bytes.begin() + position);
}

// The second of the pictures is the small one.
std::optional<Section> FindSmallPicture(const ByteSource& file) {
    constexpr size_t kHeadSize = 12, kEntrySize = 12;
    if (!HasName(file.ReadBlock(0, 4), 0, "FOVb")) return std::nullopt;
    const auto directory = ReadField<uint32_t>(file.ReadBlock(file.Size() - 4, 4), 0);
    if (!directory) return std::nullopt;
    const std::vector<uint8_t> head = file.ReadBlock(*directory, kHeadSize);
    if (!HasName(head, 0, "SECd")) return std::nullopt;
    const int64_t count = *ReadField<uint32_t>(head, 8);
    const std::vector<uint8_t> entries =
        file.ReadBlock(*directory + int64_t{kHeadSize}, count * int64_t{kEntrySize});
    int found = 0;
    for (size_t entry = 0; entry + kEntrySize <= entries.size(); entry += kEntrySize) {
        if (HasName(entries, entry + 8, "IMA") && ++found == 2)
            return Section{*ReadField<uint32_t>(entries, entry),
                           *ReadField<uint32_t>(entries, entry + 4)};
    }
    return std::nullopt;
}

// The value that the next bits stand for, and how many of them belong to it.
struct Code {
    uint8_t value = 0;
    uint8_t length = 0;  // 0: no value has this code
};
struct CodeTable {
    int bits = 0;  // of the longest code
    std::vector<Code> codes;
};

std::optional<CodeTable> ReadX3fHuffmanTable(std::span<const uint8_t> bytes) {
    constexpr int kLongestCode = 24;
    std::array<uint32_t, 256> entries;
    CodeTable table;
    for (size_t i = 0; i < entries.size(); ++i) {
        entries[i] = *ReadField<uint32_t>(bytes, 4 * i);
        table.bits = std::max(table.bits, static_cast<int>(entries[i] >> 27));
    }
    if (table.bits == 0 || table.bits > kLongestCode) return std::nullopt;
    table.codes.resize(size_t{1} << table.bits);
    for (size_t i = 0; i < entries.size(); ++i) {
        const int length = static_cast<int>(entries[i] >> 27);
        const size_t code = entries[i] & 0x7FFFFFF;
        if (length == 0) continue;
        if (code >> length != 0) return std::nullopt;
        const size_t cells = size_t{1} << (table.bits - length);
        std::fill_n(table.codes.begin() + code * cells, cells,
                    Code{static_cast<uint8_t>(i), static_cast<uint8_t>(length)});
    }
    return table;
}

// `row` gets the differences to the pixel before, added up.
bool DecodeRow(const CodeTable& table, std::span<const uint8_t> data, std::span<uint8_t> row) {
    size_t bit = 0;
    for (size_t i = 0; i < row.size(); ++i) {
        uint32_t word = 0;
        for (size_t byte = bit / 8; byte < bit / 8 + 4; ++byte)
            word = word << 8 | (byte < data.size() ? data[byte] : 0);
        const Code code = table.codes[word << (bit % 8) >> (32 - table.bits)];
        if (code.length == 0 || bit / 8 >= data.size()) return false;
        bit += code.length;
        row[i] = static_cast<uint8_t>(code.value + (i >= 3 ? row[i - 3] : 0));
    }
    return true;
}

void StoreRow(std::span<const uint8_t> row, const Rows<uint8_t>& out, int32_t y) {
    for (int32_t x = 0; x < out.width; ++x) {
        for (int plane = 0; plane < 3; ++plane) out.At(x, y, plane) = row[3 * x + plane];
    }
}

}  // namespace

bool DrawX3fPreview(const ByteSource& file, PackedDib& target) {
    constexpr int64_t kCodesSize = 1024;
    const std::optional<Section> section = FindSmallPicture(file);
    if (!section || section->size <= kImageHeadSize) return false;
    const std::vector<uint8_t> all = file.ReadBlock(section->offset, section->size);
    if (!HasName(all, 0, "SECi") || ReadField<uint32_t>(all, 8) != 2u) return false;
    const uint32_t format = *ReadField<uint32_t>(all, 12);
    const uint32_t columns = *ReadField<uint32_t>(all, 16), rows = *ReadField<uint32_t>(all, 20);
    const int64_t rowSize = *ReadField<uint32_t>(all, 24);
    if (columns == 0 || rows == 0 || columns > kLargestSide || rows > kLargestSide) return false;

    const auto width = static_cast<int32_t>(columns), height = static_cast<int32_t>(rows);
    const std::span<const uint8_t> data = std::span(all).subspan(size_t{kImageHeadSize});
    const auto dataSize = static_cast<int64_t>(data.size());
    const PackedDib picture = CreateDib({width, height}, 24);
    if (!picture) return false;
    const Rows<uint8_t> out = GetDibRows(picture);
    if (format == kPlainFormat) {
        if (rowSize < 3 * int64_t{width} || rowSize * height > dataSize) return false;
        for (int32_t y = 0; y < height; ++y) StoreRow(data.subspan(y * rowSize), out, y);
    } else if (format == kCodedFormat) {
        const int64_t codedSize = dataSize - kCodesSize - 4 * int64_t{height};
        if (codedSize <= 0) return false;
        const std::optional<CodeTable> table = ReadX3fHuffmanTable(data);
        if (!table) return false;
        const auto coded = data.subspan(kCodesSize, codedSize);
        const auto offsets = data.subspan(kCodesSize + codedSize);
        std::vector<uint8_t> row(3 * size_t{columns});
        for (int32_t y = 0; y < height; ++y) {
            const size_t offset = *ReadField<uint32_t>(offsets, 4 * static_cast<size_t>(y));
            if (offset >= coded.size() || !DecodeRow(*table, coded.subspan(offset), row))
                return false;
            StoreRow(row, out, y);
        }
    } else {
        return false;
    }
    StretchDibIntoDib(picture, GetDibRect(picture), target, GetDibRect(target));
    return true;
}

}  // namespace qm
