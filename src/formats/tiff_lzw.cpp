/*
 * Turns a stream of LZW codes back into bytes, on demand. Read copies from the current string and
 * calls NextString when that is used up; NextString takes a code from NextCode, adds a table entry
 * and spells the string out. Input, bit buffer, table and undelivered bytes all survive between
 * calls, so a Read may end in the middle of a string.
 */
#include "formats/tiff_lzw.h"

#include <algorithm>
#include <cstring>

namespace qm {

constexpr int kClearCode = 256;
constexpr int kEndCode = 257;
constexpr int kFirstFreeCode = 258;
constexpr size_t kInputSize = 65536;

TiffLzwDecoder::TiffLzwDecoder(std::shared_ptr<const ByteSource> source, int64_t position,
                               int64_t size)
    : m_source(std::move(source)), m_position(position), m_end(position + size) {
    // The single-byte strings are set once; Reset doesn't touch them, as new entries start at 258.
    for (int code = 0; code < 256; ++code) {
        const auto index = static_cast<size_t>(code);
        m_length[index] = 1;
        m_first[index] = m_last[index] = static_cast<uint8_t>(code);
    }
    Reset();
}

// The bit buffer stays, since the codes after a clear code follow without a gap. Old table entries
// needn't be erased: `m_nextCode` bounds the valid ones.
void TiffLzwDecoder::Reset() {
    m_nextCode = kFirstFreeCode;
    m_codeWidth = 9;
    m_previous = -1;
}

bool TiffLzwDecoder::FillInput() {
    const int64_t wanted = std::min<int64_t>(kInputSize, m_end - m_position);
    if (wanted <= 0) return false;
    m_input.resize(static_cast<size_t>(wanted));
    m_input.resize(m_source->ReadAt(m_position, m_input));
    m_position += wanted;
    m_inputAt = 0;
    return !m_input.empty();
}

int TiffLzwDecoder::NextCode() {
    while (m_bitCount < m_codeWidth) {
        if (m_inputAt >= m_input.size() && !FillInput()) return kEndCode;
        m_bits = m_bits << 8 | m_input[m_inputAt++];
        m_bitCount += 8;
    }
    // Codes come highest bit first. From the bytes 0x80 0x00 at 9 bits, 7 bits remain and 0x8000
    // >> 7 gives 256, the clear code.
    m_bitCount -= m_codeWidth;
    return static_cast<int>(m_bits >> m_bitCount & ((1u << m_codeWidth) - 1));
}

// Decodes the next code into `m_string`. False at the end and for codes that can't be.
bool TiffLzwDecoder::NextString() {
    int code = NextCode();
    while (code == kClearCode) {
        Reset();
        code = NextCode();
    }
    if (code == kEndCode || code > m_nextCode || (code == m_nextCode && m_previous < 0))
        return false;
    if (m_previous >= 0 && m_nextCode < kMaxCodes) {
        // A code that is only being made now stands for the previous string and its first byte.
        const auto previous = static_cast<size_t>(m_previous);
        const auto next = static_cast<size_t>(m_nextCode);
        m_prefix[next] = static_cast<uint16_t>(previous);
        m_length[next] = static_cast<uint16_t>(m_length[previous] + 1);
        m_first[next] = m_first[previous];
        // If 65 is followed by 258 while 258 is the next free code, the new entry has length 2 and
        // both bytes are 65.
        m_last[next] = code == m_nextCode ? m_first[previous] : m_first[static_cast<size_t>(code)];
        // At 511 the width becomes 10, in time for the next code.
        ++m_nextCode;
        // The width grows one code earlier than needed: a habit of the format.
        if (m_nextCode == (1 << m_codeWidth) - 1 && m_codeWidth < 12) ++m_codeWidth;
    } else if (code >= m_nextCode) {
        return false;
    }
    m_previous = code;
    m_stringAt = 0;
    m_stringSize = m_length[static_cast<size_t>(code)];
    // Prefixes lead from the last byte to the first, so the string is filled from its end; the
    // length stops the walk.
    for (size_t at = m_stringSize, part = static_cast<size_t>(code); at > 0; part = m_prefix[part])
        m_string[--at] = m_last[part];
    return true;
}

size_t TiffLzwDecoder::Read(std::span<uint8_t> bytes) {
    size_t done = 0;
    while (done < bytes.size()) {
        if (m_stringAt == m_stringSize && !NextString()) break;
        const size_t count = std::min(bytes.size() - done, m_stringSize - m_stringAt);
        std::memcpy(&bytes[done], &m_string[m_stringAt], count);
        m_stringAt += count;
        done += count;
    }
    return done;
}

}  // namespace qm
