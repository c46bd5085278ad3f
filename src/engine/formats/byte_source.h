// Random access to the bytes of a file or of a block in memory. Readings never touch a shared
// position, so that several readers and threads can work on one source.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace qm {

class ByteSource {
 public:
    virtual ~ByteSource() = default;

    int64_t Size() const { return m_size; }
    // Copies up to `bytes.size()` bytes from `position` on; answers how many there were.
    virtual size_t ReadAt(int64_t position, std::span<uint8_t> bytes) const = 0;
    bool ReadExactly(int64_t position, std::span<uint8_t> bytes) const {
        return ReadAt(position, bytes) == bytes.size();
    }
    // `size` bytes from `position` on; empty when the source ends before.
    std::vector<uint8_t> ReadBlock(int64_t position, int64_t size) const;
    // Once a disk or a connection has failed, what seemed to be missing may be there.
    virtual bool HasFailed() const { return false; }

 protected:
    int64_t m_size = 0;
};

// Null when the file can't be opened or is no regular file.
std::shared_ptr<const ByteSource> OpenFileSource(const std::string& path);
std::shared_ptr<const ByteSource> MakeMemorySource(std::vector<uint8_t> bytes);

}  // namespace qm
