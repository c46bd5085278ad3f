// Fields of a block of bytes in either byte order, never past its end. Readers of picture files,
// stored records and messages use this in place of casts and pointer arithmetic.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <type_traits>
#include <vector>

namespace qm {

template <class T>
concept FieldValue = std::is_arithmetic_v<T> || std::is_enum_v<T>;

template <FieldValue T>
T SwapBytes(T value) {
    auto* bytes = reinterpret_cast<unsigned char*>(&value);
    std::reverse(bytes, bytes + sizeof(T));
    return value;
}

// The field at `offset`, or nothing when the block doesn't hold all of it.
template <FieldValue T>
std::optional<T> ReadField(std::span<const uint8_t> block, size_t offset,
                           std::endian order = std::endian::little) {
    if (offset > block.size() || block.size() - offset < sizeof(T)) return std::nullopt;
    T value;
    std::memcpy(&value, block.data() + offset, sizeof(T));
    return order == std::endian::native ? value : SwapBytes(value);
}

// False, and nothing written, when the field doesn't fit into the block.
template <FieldValue T>
bool WriteField(std::span<uint8_t> block, size_t offset, T value,
                std::endian order = std::endian::little) {
    if (offset > block.size() || block.size() - offset < sizeof(T)) return false;
    if (order != std::endian::native) value = SwapBytes(value);
    std::memcpy(block.data() + offset, &value, sizeof(T));
    return true;
}

template <FieldValue T>
void AppendField(std::vector<uint8_t>& block, T value, std::endian order = std::endian::little) {
    block.resize(block.size() + sizeof(T));
    WriteField(std::span(block), block.size() - sizeof(T), value, order);
}

inline void AppendBytes(std::vector<uint8_t>& block, std::span<const uint8_t> bytes) {
    block.insert(block.end(), bytes.begin(), bytes.end());
}

// Reads one field after the other. Past the end every read gives 0 or nothing and `Failed` stays
// true, so that a reader can take a whole header and ask once.
class FieldReader {
 public:
    explicit FieldReader(std::span<const uint8_t> block, std::endian order = std::endian::little)
        : m_block(block), m_order(order) {}

    template <FieldValue T>
    T Read() {
        const std::optional<T> value = ReadField<T>(m_block, m_position, m_order);
        if (!value) {
            m_failed = true;
            return T{};
        }
        m_position += sizeof(T);
        return *value;
    }
    std::span<const uint8_t> ReadBytes(size_t count) {
        if (count > Left()) {
            m_failed = true;
            return {};
        }
        m_position += count;
        return m_block.subspan(m_position - count, count);
    }
    void Skip(size_t count) { ReadBytes(count); }
    void Seek(size_t position) {
        if (position > m_block.size()) m_failed = true;
        m_position = std::min(position, m_block.size());
    }

    size_t Position() const { return m_position; }
    size_t Left() const { return m_block.size() - m_position; }
    bool Failed() const { return m_failed; }

 private:
    std::span<const uint8_t> m_block;
    std::endian m_order;
    size_t m_position = 0;
    bool m_failed = false;
};

// The bytes of a stored record, and a record from bytes of exactly its size.
template <class Record>
std::span<const uint8_t> RecordBytes(const Record& record) {
    static_assert(std::is_trivially_copyable_v<Record>);
    return {reinterpret_cast<const uint8_t*>(&record), sizeof(Record)};
}
template <class Record>
bool RecordFromBytes(std::span<const uint8_t> bytes, Record& record) {
    static_assert(std::is_trivially_copyable_v<Record>);
    if (bytes.size() != sizeof(Record)) return false;
    std::memcpy(&record, bytes.data(), sizeof(Record));
    return true;
}

}  // namespace qm
