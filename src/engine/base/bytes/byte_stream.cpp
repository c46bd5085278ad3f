#include "engine/base/bytes/byte_stream.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/text/number_text.h"
#include "platform/base/files.h"

namespace qm {
namespace {

template <class T>
T ReadNumber(ByteStream& stream, std::endian order) {
    std::array<uint8_t, sizeof(T)> bytes;
    if (stream.Read(bytes.data(), sizeof(T)) != sizeof(T)) return 0;
    return *ReadField<T>(bytes, 0, order);
}

}  // namespace

int64_t ByteStream::Seek(int64_t offset, SeekFrom from) {
    if (!IsOpen()) return -1;
    const int64_t size = GetSize();
    int64_t target = offset;
    if (from == SeekFrom::Current) target += Tell();
    if (from == SeekFrom::End) target = size + std::min<int64_t>(offset, 0);
    target = std::clamp<int64_t>(target, 0, std::max<int64_t>(IsWritable() ? size : size - 1, 0));
    return MoveTo(target) ? target : -1;
}

uint8_t ByteStream::ReadByte() { return ReadNumber<uint8_t>(*this, std::endian::little); }

uint16_t ByteStream::ReadWord(std::optional<std::endian> order) {
    return ReadNumber<uint16_t>(*this, order.value_or(m_byteOrder));
}

uint32_t ByteStream::ReadLong(std::optional<std::endian> order) {
    return ReadNumber<uint32_t>(*this, order.value_or(m_byteOrder));
}

std::optional<int32_t> ByteStream::ReadInt() {
    if (!IsOpen()) return std::nullopt;
    std::string text;
    char c = 0;
    bool more = Read(&c, 1) == 1;
    while (more && std::strchr(" \t\r\n\v\f", c) && c) more = Read(&c, 1) == 1;
    if (more && (c == '-' || c == '+')) {
        if (c == '-') text += c;
        more = Read(&c, 1) == 1;
    }
    for (; more && c >= '0' && c <= '9'; more = Read(&c, 1) == 1) text += c;
    if (more) MoveTo(Tell() - 1);
    const std::optional<int64_t> value = ParseInteger(text);
    if (!value || *value != static_cast<int32_t>(*value)) return std::nullopt;
    return static_cast<int32_t>(*value);
}

bool ByteStream::DetectByteOrder() {
    if (!IsOpen()) return false;
    const int64_t position = Tell();
    MoveTo(0);
    const uint16_t mark = ReadWord(std::endian::little);
    MoveTo(position);
    if (mark != 0x4949 && mark != 0x4D4D) return false;
    m_byteOrder = mark == 0x4949 ? std::endian::little : std::endian::big;
    return true;
}

bool FileStream::Open(const std::string& path, const char* mode) {
    m_file.reset(std::fopen(path.c_str(), mode));
    m_writable = std::strpbrk(mode, "wa+") != nullptr;
    return IsOpen();
}

bool FileStream::Close() { return !m_file || std::fclose(m_file.release()) == 0; }

int64_t FileStream::Read(void* buffer, int64_t count) {
    if (!m_file || count <= 0) return 0;
    return static_cast<int64_t>(std::fread(buffer, 1, static_cast<size_t>(count), m_file.get()));
}

int64_t FileStream::Write(const void* buffer, int64_t count) {
    if (!m_file || count <= 0) return 0;
    return static_cast<int64_t>(std::fwrite(buffer, 1, static_cast<size_t>(count), m_file.get()));
}

int64_t FileStream::GetSize() {
    if (!m_file) return 0;
    const int64_t position = Tell();
    fseeko(m_file.get(), 0, SEEK_END);
    const int64_t size = Tell();
    MoveTo(position);
    return size;
}

int64_t FileStream::Tell() { return m_file ? ftello(m_file.get()) : 0; }

bool FileStream::IsAtEnd() { return m_file && std::feof(m_file.get()); }

bool FileStream::MoveTo(int64_t position) { return fseeko(m_file.get(), position, SEEK_SET) == 0; }

bool MemoryStream::Open(const std::string& path) {
    Close();
    std::optional<std::vector<uint8_t>> bytes = ReadWholeFile(path);
    if (!bytes) return false;
    m_bytes = std::move(*bytes);
    m_open = true;
    m_writable = false;
    return true;
}

void MemoryStream::Close() {
    m_bytes.clear();
    m_position = 0;
    m_open = false;
}

int64_t MemoryStream::Read(void* buffer, int64_t count) {
    if (!m_open) return 0;
    const int64_t done = std::clamp<int64_t>(count, 0, GetSize() - m_position);
    if (done > 0) std::memcpy(buffer, m_bytes.data() + m_position, static_cast<size_t>(done));
    m_position += done;
    return done;
}

int64_t MemoryStream::Write(const void* buffer, int64_t count) {
    if (!m_open || count <= 0) return 0;
    const size_t end = static_cast<size_t>(m_position + count);
    if (end > m_bytes.size()) m_bytes.resize(end);
    std::memcpy(m_bytes.data() + m_position, buffer, static_cast<size_t>(count));
    m_position += count;
    return count;
}

bool MemoryStream::MoveTo(int64_t position) {
    m_position = position;
    return true;
}

FileSignature DetectFileKind(const std::string& path) {
    std::array<uint8_t, 32> start{};
    FileStream file;
    if (!file.Open(path, "rb")) return FileSignature::Unknown;
    const int64_t count = file.Read(start.data(), start.size());
    const uint16_t mark = *ReadField<uint16_t>(start, 0);
    const uint16_t next = *ReadField<uint16_t>(start, 2);
    if (mark == 0x4949 || mark == 0x4D4D) {
        const bool ciff = next == 0x001A || next == 0x1A00;
        return ciff ? FileSignature::CameraCiff : FileSignature::Tiff;
    }
    if (mark == 0xD8FF || mark == 0xFFD8) return FileSignature::Jpeg;
    const bool packed = count == 32 && std::all_of(start.begin(), start.end(),
                                                   [](uint8_t byte) { return byte == 0xFF; });
    return packed ? FileSignature::PhotoCd : FileSignature::Unknown;
}

}  // namespace qm
