// The bytes of a raw file as loaders read them. Behind the end come zeros, and how far a loader
// read there is known afterwards: that tells a file that was cut off from a whole one.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>

#include "engine/base/bytes/byte_fields.h"

namespace qm {

class RawData {
 public:
    RawData(std::span<const uint8_t> bytes, std::endian order) : m_bytes(bytes), m_order(order) {}

    std::span<const uint8_t> Bytes() const { return m_bytes; }
    int64_t Size() const { return static_cast<int64_t>(m_bytes.size()); }
    int64_t Position() const { return m_position; }
    void Seek(int64_t position) { m_position = std::max<int64_t>(position, 0); }
    void Skip(int64_t count) { Seek(m_position + count); }
    std::endian Order() const { return m_order; }
    void SetOrder(std::endian order) { m_order = order; }

    void Read(std::span<uint8_t> out) {
        const int64_t wanted = static_cast<int64_t>(out.size());
        const int64_t count = std::clamp<int64_t>(Size() - m_position, 0, wanted);
        if (count > 0) {
            std::memcpy(out.data(), m_bytes.data() + m_position, static_cast<size_t>(count));
        }
        std::fill(out.begin() + count, out.end(), uint8_t{0});
        m_position += wanted;
        NoteRead(m_position);
    }
    uint8_t ReadByte() { return ReadNumber<uint8_t>(m_order); }
    uint16_t ReadWord() { return ReadNumber<uint16_t>(m_order); }
    uint32_t ReadLong() { return ReadNumber<uint32_t>(m_order); }
    void ReadWords(std::span<uint16_t> out) { ReadWords(out, m_order); }
    void ReadWords(std::span<uint16_t> out, std::endian order) {
        Read({reinterpret_cast<uint8_t*>(out.data()), out.size_bytes()});
        if (order == std::endian::native) return;
        for (uint16_t& word : out) word = SwapBytes(word);
    }

    // For readers that take bytes on their own account: where they stopped.
    void NoteRead(int64_t end) { m_furthest = std::max(m_furthest, end); }
    void NoteMissing(int64_t count) {
        if (count > 0) NoteRead(Size() + count);
    }
    // How many bytes were missing.
    int64_t Missing() const { return std::max<int64_t>(m_furthest - Size(), 0); }

 private:
    template <class T>
    T ReadNumber(std::endian order) {
        std::array<uint8_t, sizeof(T)> bytes;
        Read(bytes);
        return *ReadField<T>(bytes, 0, order);
    }

    std::span<const uint8_t> m_bytes;
    std::endian m_order;
    int64_t m_position = 0;
    int64_t m_furthest = 0;
};

// Takes bits from bytes, the highest first. With `kStuffed` the data are those of a JPEG stream: a
// 0 follows each byte 255, and any other byte there is a marker, where the data end. Behind the end
// come zeros.
template <bool kStuffed>
class BitReader {
 public:
    explicit BitReader(std::span<const uint8_t> bytes, int64_t position = 0)
        : m_bytes(bytes), m_position(static_cast<size_t>(std::max<int64_t>(position, 0))) {}

    // `count` is at most 32 for both.
    uint32_t Peek(int count) {
        if (m_count < count) Refill();
        return count == 0 ? 0 : static_cast<uint32_t>(m_buffer << (64 - m_count) >> (64 - count));
    }
    void Skip(int count) {
        if (m_count < count) Refill();
        m_count -= count;
    }
    uint32_t Read(int count) {
        const uint32_t bits = Peek(count);
        m_count -= count;
        return bits;
    }

    // The next bit, counted from the start of the bytes. Not for stuffed data.
    int64_t BitPosition() const {
        return (static_cast<int64_t>(m_position) + m_added) * 8 - m_count;
    }
    // Whole bytes that were taken although the data had ended.
    int64_t Missing() const { return std::max<int64_t>(m_added - m_count / 8, 0); }
    // Goes on behind the next restart marker of a JPEG stream; false when there is none.
    bool Restart() {
        while (m_position + 1 < m_bytes.size()) {
            const bool found =
                m_bytes[m_position] == 0xFF && (m_bytes[m_position + 1] & 0xF8) == 0xD0;
            m_position += found ? 2 : 1;
            if (!found) continue;
            m_missingBefore += Missing();
            m_buffer = 0;
            m_count = 0;
            m_added = 0;
            return true;
        }
        return false;
    }
    int64_t MissingInAll() const { return m_missingBefore + Missing(); }

 private:
    void Refill() {
        while (m_count <= 56) {
            uint8_t byte = 0;
            if (m_position >= m_bytes.size()) {
                ++m_added;
            } else {
                byte = m_bytes[m_position];
                if (kStuffed && byte == 0xFF) {
                    if (m_position + 1 < m_bytes.size() && m_bytes[m_position + 1] == 0) {
                        m_position += 2;
                    } else {
                        byte = 0;
                        ++m_added;
                    }
                } else {
                    ++m_position;
                }
            }
            m_buffer = m_buffer << 8 | byte;
            m_count += 8;
        }
    }

    std::span<const uint8_t> m_bytes;
    size_t m_position;
    uint64_t m_buffer = 0;
    int m_count = 0;
    int64_t m_added = 0;  // zeros put into the buffer behind the end
    int64_t m_missingBefore = 0;
};

}  // namespace qm
