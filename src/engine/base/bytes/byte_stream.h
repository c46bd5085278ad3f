// Streams of bytes with a current position and a byte order, for decoders that parse a file or an
// embedded block piece by piece. `FileStream` works on a file, `MemoryStream` on bytes in memory;
// the decoders take a `ByteStream` and don't know which. On a closed stream every operation does
// nothing and answers 0 (`Seek`: -1).
#pragma once

#include <bit>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace qm {

enum class SeekFrom { Current, Start, End };

class ByteStream {
 public:
    virtual ~ByteStream() = default;

    virtual bool IsOpen() const = 0;
    // Both answer the number of bytes done.
    virtual int64_t Read(void* buffer, int64_t count) = 0;
    virtual int64_t Write(const void* buffer, int64_t count) = 0;
    virtual int64_t GetSize() = 0;
    virtual int64_t Tell() = 0;
    virtual bool IsAtEnd() = 0;

    // Answers the new position. It is never before the start, and while reading never past the last
    // byte; a stream for writing can also stand behind it.
    int64_t Seek(int64_t offset, SeekFrom from);
    void Rewind() { Seek(0, SeekFrom::Start); }

    uint8_t ReadByte();
    // In the stream's byte order, or in the given one. 0 when the stream ends before.
    uint16_t ReadWord(std::optional<std::endian> order = std::nullopt);
    uint32_t ReadLong(std::optional<std::endian> order = std::nullopt);
    // A decimal number written as text, with blanks and a sign before it; the position is then
    // behind its last digit.
    std::optional<int32_t> ReadInt();

    std::endian GetByteOrder() const { return m_byteOrder; }
    void SetByteOrder(std::endian order) { m_byteOrder = order; }
    // Takes the order from the first two bytes, "II" or "MM"; false when they are neither.
    bool DetectByteOrder();

 protected:
    virtual bool MoveTo(int64_t position) = 0;
    virtual bool IsWritable() const = 0;

 private:
    std::endian m_byteOrder = std::endian::little;
};

class FileStream : public ByteStream {
 public:
    // `mode` as the C library has it: "rb", "wb", "r+b".
    bool Open(const std::string& path, const char* mode);
    // False when bytes written earlier didn't reach the file.
    bool Close();

    bool IsOpen() const override { return m_file != nullptr; }
    int64_t Read(void* buffer, int64_t count) override;
    int64_t Write(const void* buffer, int64_t count) override;
    int64_t GetSize() override;
    int64_t Tell() override;
    // True once a read has met the end.
    bool IsAtEnd() override;

 protected:
    bool MoveTo(int64_t position) override;
    bool IsWritable() const override { return m_writable; }

 private:
    struct Closer {
        void operator()(FILE* file) const { std::fclose(file); }
    };
    std::unique_ptr<FILE, Closer> m_file;
    bool m_writable = false;
};

class MemoryStream : public ByteStream {
 public:
    // Empty and ready to be written.
    MemoryStream() : m_writable(true) {}
    explicit MemoryStream(std::vector<uint8_t> bytes) : m_bytes(std::move(bytes)) {}
    // Reads the whole file.
    bool Open(const std::string& path);
    void Close();

    const std::vector<uint8_t>& Bytes() const { return m_bytes; }

    bool IsOpen() const override { return m_open; }
    int64_t Read(void* buffer, int64_t count) override;
    int64_t Write(const void* buffer, int64_t count) override;
    int64_t GetSize() override { return static_cast<int64_t>(m_bytes.size()); }
    int64_t Tell() override { return m_position; }
    // True from the last byte on.
    bool IsAtEnd() override { return m_position >= GetSize() - 1; }

 protected:
    bool MoveTo(int64_t position) override;
    bool IsWritable() const override { return m_writable; }

 private:
    std::vector<uint8_t> m_bytes;
    int64_t m_position = 0;
    bool m_open = true;
    bool m_writable = false;
};

// What the first bytes say about a file.
enum class FileSignature {
    Unknown = 0,
    Jpeg = 1,
    Tiff = 2,
    PhotoCd = 4,
    CameraCiff = 5,  // byte order mark, then the length of a header of 26 bytes
};
FileSignature DetectFileKind(const std::string& path);

}  // namespace qm
