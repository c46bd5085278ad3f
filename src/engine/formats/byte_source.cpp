#include "engine/formats/byte_source.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>

namespace qm {
namespace {

class FileSource : public ByteSource {
 public:
    FileSource(int file, int64_t size) : m_file(file) { m_size = size; }
    ~FileSource() override { close(m_file); }

    size_t ReadAt(int64_t position, std::span<uint8_t> bytes) const override {
        if (position < 0) return 0;
        size_t done = 0;
        while (done < bytes.size()) {
            const ssize_t got = pread(m_file, bytes.data() + done, bytes.size() - done,
                                      position + static_cast<int64_t>(done));
            if (got < 0 && errno == EINTR) continue;
            if (got < 0) m_hasFailed = true;
            if (got <= 0) break;
            done += static_cast<size_t>(got);
        }
        return done;
    }
    bool HasFailed() const override { return m_hasFailed; }

 private:
    int m_file;
    mutable std::atomic<bool> m_hasFailed = false;
};

class MemorySource : public ByteSource {
 public:
    explicit MemorySource(std::vector<uint8_t> bytes) : m_bytes(std::move(bytes)) {
        m_size = static_cast<int64_t>(m_bytes.size());
    }

    size_t ReadAt(int64_t position, std::span<uint8_t> bytes) const override {
        if (position < 0 || position >= m_size) return 0;
        const size_t count = std::min(bytes.size(), static_cast<size_t>(m_size - position));
        std::copy_n(m_bytes.begin() + position, count, bytes.begin());
        return count;
    }

 private:
    std::vector<uint8_t> m_bytes;
};

}  // namespace

std::vector<uint8_t> ByteSource::ReadBlock(int64_t position, int64_t size) const {
    if (position < 0 || size <= 0 || position > m_size || size > m_size - position) return {};
    std::vector<uint8_t> block(size);
    if (!ReadExactly(position, block)) return {};
    return block;
}

std::shared_ptr<const ByteSource> OpenFileSource(const std::string& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (file < 0) return nullptr;
    struct stat status = {};
    if (fstat(file, &status) != 0 || !S_ISREG(status.st_mode)) {
        close(file);
        return nullptr;
    }
    return std::make_shared<FileSource>(file, status.st_size);
}

std::shared_ptr<const ByteSource> MakeMemorySource(std::vector<uint8_t> bytes) {
    return std::make_shared<MemorySource>(std::move(bytes));
}

}  // namespace qm
