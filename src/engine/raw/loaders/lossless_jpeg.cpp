#include "engine/raw/loaders/lossless_jpeg.h"

#include <algorithm>
#include <functional>

namespace qm {
namespace {

constexpr int kMostComponents = 6;
constexpr uint32_t kDngVersion11 = 0x01010000;

// Copies bytes of the stream from a place behind its start; false when it ends before.
using ReadAt = std::function<bool(int64_t offset, std::span<uint8_t> bytes)>;

void ReadTables(std::span<const uint8_t> segment, LosslessJpegHeader& header) {
    while (segment.size() > 17 && segment[0] < header.tables.size()) {
        size_t count = 0;
        for (const uint8_t number : segment.subspan(1, 16)) count += number;
        count = std::min(count, segment.size() - 17);
        header.tables[segment[0]] =
            HuffmanCode::FromCounts(segment.subspan(1, 16), segment.subspan(17, count));
        segment = segment.subspan(17 + count);
    }
}

std::optional<LosslessJpegHeader> ReadHeader(const ReadAt& read, uint32_t dngVersion,
                                             bool withTables) {
    LosslessJpegHeader header;
    std::array<uint8_t, 4> mark;
    if (!read(0, std::span(mark).first(2)) || mark[1] != 0xD8) return std::nullopt;
    std::vector<uint8_t> data;
    for (int64_t position = 2; read(position, mark);) {
        const int marker = mark[0] << 8 | mark[1];
        const int length = (mark[2] << 8 | mark[3]) - 2;
        if (marker <= 0xFF00 || length < 0) return std::nullopt;
        position += 4;
        const bool isFrame = marker == 0xFFC3 || marker == 0xFFC0;
        const bool isScan = marker == 0xFFDA;
        if (isFrame || isScan || marker == 0xFFDD || (marker == 0xFFC4 && withTables)) {
            data.assign(std::max(length, 9), 0);
            if (!read(position, std::span(data).first(length))) {
                return std::nullopt;
            }
        }
        position += length;
        if (isFrame) {
            if (marker == 0xFFC3) header.srawExtra = ((data[7] >> 4) * (data[7] & 15) - 1) & 3;
            header.bits = data[0];
            header.high = data[1] << 8 | data[2];
            header.wide = data[3] << 8 | data[4];
            header.components = data[5] + header.srawExtra;
            // Some cameras state one byte too few here.
            if (length == 9 && dngVersion == 0) ++position;
        } else if (marker == 0xFFC4 && withTables) {
            ReadTables(std::span(data).first(length), header);
        } else if (marker == 0xFFDD) {
            header.restartInterval = data[0] << 8 | data[1];
        } else if (isScan) {
            const size_t components = data[0];
            if (3 + 2 * components >= data.size()) return std::nullopt;
            for (size_t i = 0; i < std::min(components, header.tableOf.size()); ++i) {
                header.tableOf[i] = data[2 + 2 * i] >> 4 & 3;
            }
            header.predictor = data[1 + 2 * components];
            header.bits -= data[3 + 2 * components] & 15;
            header.dataStart = position;
            const bool isSound = header.bits >= 2 && header.bits <= 16 && header.high > 0 &&
                                 header.wide > 0 && header.components > 0 &&
                                 header.components <= kMostComponents;
            return isSound ? std::optional(std::move(header)) : std::nullopt;
        }
    }
    return std::nullopt;
}

}  // namespace

std::optional<LosslessJpegHeader> ReadJpegHeader(ByteStream& stream, int64_t position,
                                                 uint32_t dngVersion) {
    const int64_t size = stream.GetSize();
    const ReadAt read = [&](int64_t offset, std::span<uint8_t> bytes) {
        const int64_t count = static_cast<int64_t>(bytes.size());
        if (position < 0 || position + offset + count > size) return false;
        stream.Seek(position + offset, SeekFrom::Start);
        return stream.Read(bytes.data(), count) == count;
    };
    return ReadHeader(read, dngVersion, false);
}

LosslessJpegDecoder::LosslessJpegDecoder(std::span<const uint8_t> bytes, int64_t position,
                                         uint32_t dngVersion)
    : m_bits(bytes), m_hasLongDifferences(dngVersion != 0 && dngVersion < kDngVersion11) {
    if (position < 0 || position >= static_cast<int64_t>(bytes.size())) return;
    const std::span<const uint8_t> stream = bytes.subspan(position);
    const ReadAt read = [&](int64_t offset, std::span<uint8_t> out) {
        if (offset + static_cast<int64_t>(out.size()) > static_cast<int64_t>(stream.size())) {
            return false;
        }
        std::ranges::copy(stream.subspan(offset, out.size()), out.begin());
        return true;
    };
    m_header = ReadHeader(read, dngVersion, true);
    if (!m_header) return;
    if (m_header->srawExtra != 0) m_header->wide /= 2;  // cells instead of pixels
    for (size_t i = 0; i < m_tables.size(); ++i) {
        // Brightness samples of a cell share the first table, its two colours the second.
        const size_t extra = static_cast<size_t>(m_header->srawExtra);
        const size_t own = m_header->tableOf[i];
        m_tables[i] = &m_header->tables[extra == 0 ? own : i <= extra ? 0 : 1];
    }
    for (std::vector<uint16_t>& row : m_rows) {
        row.resize(static_cast<size_t>(m_header->wide) * static_cast<size_t>(m_header->components));
    }
    m_bits = BitReader<true>(stream, m_header->dataStart);
}

int32_t LosslessJpegDecoder::DecodeDifference(const HuffmanCode& table) {
    const int length = table.Decode(m_bits) & 31;
    if (length >= 16 && !m_hasLongDifferences) return -32768;
    return ReadDifference(m_bits, std::min(length, 16));
}

std::span<const uint16_t> LosslessJpegDecoder::DecodeRow() {
    const LosslessJpegHeader& header = *m_header;
    const int64_t pixels = int64_t{header.wide} * m_row;
    if (m_row == 0 || (header.restartInterval > 0 && pixels % header.restartInterval == 0)) {
        m_firstColumn.fill(1 << (header.bits - 1));
        if (m_row > 0 && !m_bits.Restart()) return {};
    }
    std::vector<uint16_t>& row = m_rows[m_row & 1];
    const std::vector<uint16_t>& above = m_rows[(m_row + 1) & 1];
    const size_t components = static_cast<size_t>(header.components);
    if (header.srawExtra != 0) {
        // The brightness samples of a cell follow each other, over cells and across the row.
        const size_t shared = static_cast<size_t>(header.srawExtra);
        int32_t last = 0;
        for (size_t s = 0; s < row.size(); ++s) {
            const size_t c = s % components;
            const int32_t difference = DecodeDifference(*m_tables[c]);
            int32_t left;
            if (c <= shared && s > 0) {
                left = last;
            } else if (s >= components) {
                left = row[s - components];
            } else {
                left = m_firstColumn[c];
                m_firstColumn[c] += difference;
            }
            row[s] = static_cast<uint16_t>(Foretell(left, above, s) + difference);
            if (c <= shared) last = row[s];
        }
    } else {
        for (size_t c = 0; c < components; ++c) {
            const int32_t difference = DecodeDifference(*m_tables[c]);
            row[c] = static_cast<uint16_t>(m_firstColumn[c] + difference);
            m_firstColumn[c] += difference;
        }
        if (header.predictor == 1 || m_row == 0) {
            for (size_t s = components, c = 0; s < row.size(); ++s) {
                row[s] =
                    static_cast<uint16_t>(row[s - components] + DecodeDifference(*m_tables[c]));
                if (++c == components) c = 0;
            }
        } else {
            for (size_t s = components, c = 0; s < row.size(); ++s) {
                const int32_t difference = DecodeDifference(*m_tables[c]);
                row[s] =
                    static_cast<uint16_t>(Foretell(row[s - components], above, s) + difference);
                if (++c == components) c = 0;
            }
        }
    }
    ++m_row;
    if (m_bits.MissingInAll() > 0) return {};
    return row;
}

// What the neighbours of sample `s` let expect, by the formula that the file names.
int32_t LosslessJpegDecoder::Foretell(int32_t left, std::span<const uint16_t> above,
                                      size_t s) const {
    const size_t components = static_cast<size_t>(m_header->components);
    if (m_row == 0 || s < components) return left;
    const int32_t up = above[s], upLeft = above[s - components];
    switch (m_header->predictor) {
        case 1:
            return left;
        case 2:
            return up;
        case 3:
            return upLeft;
        case 4:
            return left + up - upLeft;
        case 5:
            return left + ((up - upLeft) >> 1);
        case 6:
            return up + ((left - upLeft) >> 1);
        case 7:
            return (left + up) >> 1;
    }
    return 0;
}

}  // namespace qm
