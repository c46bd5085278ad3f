// A TIFF structure as it stands in a file: its directories, and the values of their entries, read
// when they are asked for. The TIFF reader, the tag queries and the tag directory build on it. The
// structure may lie inside another file, such as the Exif block of a JPEG picture.
#pragma once

#include <bit>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/formats/byte_source.h"
#include "engine/formats/tiff_types.h"

namespace qm {

struct IfdEntry {
    uint16_t tag = 0;
    uint16_t type = 0;
    uint32_t count = 0;
    uint32_t value = 0;    // the field as a number: the value itself or its offset
    int64_t position = 0;  // of the 12 bytes, from the header

    int64_t ByteSize() const { return int64_t{TiffTypeSize(type)} * count; }
    bool IsInline() const { return ByteSize() <= 4; }
    int64_t ValuePosition() const { return IsInline() ? position + 8 : value; }
};

struct Ifd {
    std::vector<IfdEntry> entries;
    int64_t position = 0;
    int64_t next = 0;  // position of the next directory of the chain; 0 at its end

    const IfdEntry* Find(uint16_t tag) const;
};

class TiffFile {
 public:
    static constexpr int kMaxChain = 64;

    // `base` is the place of the header. Nothing when there is none.
    static std::optional<TiffFile> Open(std::shared_ptr<const ByteSource> source, int64_t base = 0);

    // One for large files, whose directories are built otherwise.
    bool IsBig() const { return m_isBig; }
    std::endian Order() const { return m_order; }
    int64_t Base() const { return m_base; }
    int64_t FirstIfd() const { return m_firstIfd; }
    const ByteSource& Source() const { return *m_source; }

    // Nothing when the directory lies outside the file.
    std::optional<Ifd> ReadIfd(int64_t position) const;

    // The value in little-endian order; empty when it isn't all there.
    std::vector<uint8_t> ReadEntryValue(const IfdEntry& entry) const;
    // BYTE, SHORT and LONG values, at most `maxCount` of them. Empty for other types.
    std::vector<uint32_t> ReadNumbers(const IfdEntry& entry, uint32_t maxCount = UINT32_MAX) const;
    // The first of them.
    std::optional<uint32_t> ReadNumber(const Ifd& ifd, uint16_t tag) const;

 private:
    TiffFile() = default;

    std::shared_ptr<const ByteSource> m_source;
    int64_t m_base = 0;
    int64_t m_firstIfd = 0;
    std::endian m_order = std::endian::little;
    bool m_isBig = false;
};

// Reverses the bytes of each value; the halves of rationals are values of their own.
void SwapTiffValues(std::span<uint8_t> data, uint16_t type);

}  // namespace qm
