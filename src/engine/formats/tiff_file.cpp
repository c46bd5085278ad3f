#include "engine/formats/tiff_file.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"

namespace qm {

constexpr size_t kEntrySize = 12;

const IfdEntry* Ifd::Find(uint16_t tag) const {
    const auto found = std::find_if(entries.begin(), entries.end(),
                                    [=](const IfdEntry& entry) { return entry.tag == tag; });
    return found == entries.end() ? nullptr : &*found;
}

std::optional<TiffFile> TiffFile::Open(std::shared_ptr<const ByteSource> source, int64_t base) {
    if (!source) return std::nullopt;
    const std::vector<uint8_t> header = source->ReadBlock(base, 8);
    if (header.empty() || header[0] != header[1] || (header[0] != 'I' && header[0] != 'M'))
        return std::nullopt;
    TiffFile file;
    file.m_source = std::move(source);
    file.m_base = base;
    file.m_order = header[0] == 'I' ? std::endian::little : std::endian::big;
    constexpr uint16_t kBigVersion = 43;
    file.m_isBig = ReadField<uint16_t>(header, 2, file.m_order) == kBigVersion;
    file.m_firstIfd = *ReadField<uint32_t>(header, 4, file.m_order);
    return file;
}

std::optional<Ifd> TiffFile::ReadIfd(int64_t position) const {
    const std::vector<uint8_t> countField = m_source->ReadBlock(m_base + position, 2);
    if (position <= 0 || countField.empty()) return std::nullopt;
    const size_t count = *ReadField<uint16_t>(countField, 0, m_order);
    // Exif blocks often lack the field for the next directory at their very end.
    std::vector<uint8_t> bytes(count * kEntrySize + 4);
    const size_t got = m_source->ReadAt(m_base + position + 2, bytes);
    if (got < count * kEntrySize) return std::nullopt;

    Ifd ifd;
    ifd.position = position;
    ifd.entries.resize(count);
    FieldReader reader(bytes, m_order);
    for (IfdEntry& entry : ifd.entries) {
        entry.position = position + 2 + static_cast<int64_t>(reader.Position());
        entry.tag = reader.Read<uint16_t>();
        entry.type = reader.Read<uint16_t>();
        entry.count = reader.Read<uint32_t>();
        entry.value = reader.Read<uint32_t>();
    }
    if (got == bytes.size()) ifd.next = reader.Read<uint32_t>();
    return ifd;
}

std::vector<uint8_t> TiffFile::ReadEntryValue(const IfdEntry& entry) const {
    std::vector<uint8_t> data =
        m_source->ReadBlock(m_base + entry.ValuePosition(), entry.ByteSize());
    if (m_order == std::endian::big) SwapTiffValues(data, entry.type);
    return data;
}

std::vector<uint32_t> TiffFile::ReadNumbers(const IfdEntry& entry, uint32_t maxCount) const {
    if (entry.type != kTiffByte && entry.type != kTiffShort && entry.type != kTiffLong) return {};
    const uint32_t count = std::min(entry.count, maxCount);
    const uint32_t unit = TiffTypeSize(entry.type);
    const std::vector<uint8_t> data =
        m_source->ReadBlock(m_base + entry.ValuePosition(), int64_t{unit} * count);
    if (data.empty()) return {};
    std::vector<uint32_t> numbers(count);
    FieldReader reader(data, m_order);
    for (uint32_t& number : numbers) {
        number = unit == 1   ? reader.Read<uint8_t>()
                 : unit == 2 ? reader.Read<uint16_t>()
                             : reader.Read<uint32_t>();
    }
    return numbers;
}

std::optional<uint32_t> TiffFile::ReadNumber(const Ifd& ifd, uint16_t tag) const {
    const IfdEntry* entry = ifd.Find(tag);
    if (!entry) return std::nullopt;
    const std::vector<uint32_t> numbers = ReadNumbers(*entry, 1);
    if (numbers.empty()) return std::nullopt;
    return numbers[0];
}

void SwapTiffValues(std::span<uint8_t> data, uint16_t type) {
    const size_t unit = type == kTiffRational || type == kTiffSRational ? 4 : TiffTypeSize(type);
    if (unit < 2) return;
    for (size_t i = 0; i + unit <= data.size(); i += unit)
        std::reverse(data.begin() + i, data.begin() + i + unit);
}

}  // namespace qm
