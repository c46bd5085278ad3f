#include "engine/formats/tiff_lzw.h"

#include <algorithm>
#include <cstring>

#include "engine/base/bytes/byte_fields.h"

namespace qm {

constexpr int kClearCode = 256;
constexpr int kEndCode = 257;
constexpr int kFirstFreeCode = 258;
constexpr int kFirstWidth = 9;
constexpr int kLastWidth = 12;
constexpr size_t kInputSize = 65536;

TiffLzwDecoder::TiffLzwDecoder(std::shared_ptr<const ByteSource> source, int64_t position,
                               int64_t size)
    : m_source(std::move(source)),
      m_position(position),
      m_end(position + size),
      m_nextCode(kFirstFreeCode),
      m_codeWidth(kFirstWidth) {
    for (int code = 0; code < 256; ++code) {
        const auto byte = static_cast<uint8_t>(code);
        m_strings[byte] = {0, 1, byte, byte};
    }
}

bool TiffLzwDecoder::FillInput() {
    const int64_t wanted = std::min<int64_t>(kInputSize, m_end - m_position);
    if (wanted <= 0) return false;
    m_input.resize(wanted);
    m_input.resize(m_source->ReadAt(m_position, m_input));
    m_position += wanted;
    m_inputAt = 0;
    return !m_input.empty();
}

inline int TiffLzwDecoder::ReadCode() {
    while (m_bitCount < m_codeWidth) {
        if (m_input.size() - m_inputAt >= 4) {
            uint32_t four;
            std::memcpy(&four, &m_input[m_inputAt], 4);
            if constexpr (std::endian::native == std::endian::little) four = SwapBytes(four);
            m_bits = m_bits << 32 | four;
            m_bitCount += 32;
            m_inputAt += 4;
        } else {
            if (m_inputAt == m_input.size() && !FillInput()) return kEndCode;
            m_bits = m_bits << 8 | m_input[m_inputAt++];
            m_bitCount += 8;
        }
    }
    m_bitCount -= m_codeWidth;
    return static_cast<int>(m_bits >> m_bitCount & ((1u << m_codeWidth) - 1));
}

// The next code that stands for a string; kEndCode also where the data is damaged.
inline int TiffLzwDecoder::NextString() {
    int code = ReadCode();
    while (code == kClearCode) {
        m_nextCode = kFirstFreeCode;
        m_codeWidth = kFirstWidth;
        m_previous = -1;
        code = ReadCode();
    }
    if (code == kEndCode) return kEndCode;
    if (m_previous >= 0 && m_nextCode < kMaxCodes) {
        if (code > m_nextCode) return kEndCode;
        // A code that is only being made now stands for the previous string and its first byte.
        const String& previous = m_strings[m_previous];
        const uint8_t last = code == m_nextCode ? previous.first : m_strings[code].first;
        m_strings[m_nextCode] = {static_cast<uint16_t>(m_previous),
                                 static_cast<uint16_t>(previous.length + 1), previous.first, last};
        ++m_nextCode;
        // The width grows one code earlier than needed: a habit of the format.
        if (m_nextCode == (1 << m_codeWidth) - 1 && m_codeWidth < kLastWidth) ++m_codeWidth;
    } else if (code >= m_nextCode) {
        return kEndCode;
    }
    m_previous = code;
    return code;
}

// Writes the string of a code so that it ends at `end`.
inline void TiffLzwDecoder::Spell(int code, uint8_t* end) const {
    const String* string = &m_strings[code];
    for (size_t left = string->length; left > 0; --left) {
        *--end = string->last;
        string = &m_strings[string->prefix];
    }
}

size_t TiffLzwDecoder::Read(std::span<uint8_t> bytes) {
    size_t done = std::min(bytes.size(), m_rest.size() - m_restAt);
    std::copy_n(m_rest.begin() + m_restAt, done, bytes.begin());
    m_restAt += done;
    while (done < bytes.size()) {
        const int code = NextString();
        if (code == kEndCode) break;
        const size_t length = m_strings[code].length;
        if (length <= bytes.size() - done) {
            Spell(code, &bytes[done] + length);
            done += length;
        } else {
            m_rest.resize(length);
            Spell(code, m_rest.data() + length);
            m_restAt = bytes.size() - done;
            std::copy_n(m_rest.begin(), m_restAt, bytes.begin() + done);
            done = bytes.size();
        }
    }
    return done;
}

}  // namespace qm
