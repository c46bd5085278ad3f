// A file for parsers that jump about in it. It is read in blocks, so that looking at the first
// bytes of a picture costs one read, and a directory with hundreds of entries a few.
#pragma once

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "engine/base/bytes/byte_stream.h"
#include "platform/base/files.h"

namespace qm {

class BlockStream : public ByteStream {
 public:
    explicit BlockStream(const std::string& path) : m_file(OpenFile(path, FileAccess::Read)) {
        const auto status = m_file ? GetFileStatus(m_file) : std::nullopt;
        m_size = status && !status->isFolder ? status->size : 0;
    }

    bool IsOpen() const override { return static_cast<bool>(m_file); }
    // A disk or a connection: what was read of the file isn't all that it says.
    bool HasFailed() const { return m_hasFailed; }
    int64_t GetSize() override { return m_size; }
    int64_t Tell() override { return m_position; }
    bool IsAtEnd() override { return m_position >= m_size; }
    int64_t Write(const void*, int64_t) override { return 0; }

    int64_t Read(void* buffer, int64_t count) override {
        int64_t done = 0;
        while (done < count && m_position < m_size) {
            const int64_t offset = m_position % kBlock;
            if (!LoadBlock(m_position - offset)) break;
            const int64_t part =
                std::min(count - done, static_cast<int64_t>(m_block.size()) - offset);
            if (part <= 0) break;
            std::memcpy(static_cast<char*>(buffer) + done, m_block.data() + offset,
                        static_cast<size_t>(part));
            done += part;
            m_position += part;
        }
        return done;
    }

 protected:
    bool MoveTo(int64_t position) override {
        m_position = position;
        return true;
    }
    bool IsWritable() const override { return false; }

 private:
    static constexpr int64_t kBlock = 16384;

    bool LoadBlock(int64_t start) {
        if (start == m_blockStart) return true;
        m_block.resize(std::min(kBlock, m_size - start));
        const bool isRead = ReadFileAt(m_file, m_block.data(), m_block.size(), start);
        m_blockStart = isRead ? start : -1;
        m_hasFailed |= !isRead;
        return isRead;
    }

    FileHandle m_file;
    int64_t m_size = 0;
    int64_t m_position = 0;
    int64_t m_blockStart = -1;
    bool m_hasFailed = false;
    std::vector<uint8_t> m_block;
};

}  // namespace qm
