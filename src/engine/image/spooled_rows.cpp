#include "engine/image/spooled_rows.h"

#include <fcntl.h>
#include <stdlib.h>
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>

#include "engine/image/large_block.h"

namespace qm {
namespace {

// Bytes of all images that are in memory now.
std::atomic<int64_t> gBytesInMemory = 0;

void* MapMemory(int64_t bytes, int64_t budget) {
    if (gBytesInMemory.fetch_add(bytes) + bytes <= budget) {
        if (void* data = LargeBlock(static_cast<size_t>(bytes)).Release()) return data;
    }
    gBytesInMemory -= bytes;
    return nullptr;
}

void* MapFile(int64_t bytes, const std::string& folder) {
    std::string name = folder + "/rows_XXXXXX";
    const int file = mkostemp(name.data(), O_CLOEXEC);
    if (file < 0) return nullptr;
    unlink(name.c_str());
    // Disk space is taken now: a full disk would kill the program when it touches the mapping.
    void* data = MAP_FAILED;
    if (posix_fallocate(file, 0, bytes) == 0) {
        data = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    }
    close(file);
    return data == MAP_FAILED ? nullptr : data;
}

}  // namespace

std::optional<SpooledRows> SpooledRows::Create(int32_t width, int32_t count, int32_t planes,
                                               int bytesPerSample, const std::string& folder,
                                               int64_t memoryBudget) {
    if (width < 1 || count < 1 || planes < 1 || bytesPerSample < 1 || bytesPerSample > 2) return {};
    int64_t bytes = 0;
    if (__builtin_mul_overflow(int64_t{width} * count, int64_t{planes} * bytesPerSample, &bytes)) {
        return {};
    }
    SpooledRows rows;
    rows.m_width = width;
    rows.m_count = count;
    rows.m_planes = planes;
    rows.m_bytesPerSample = bytesPerSample;
    void* data = MapMemory(bytes, memoryBudget);
    const bool inFile = !data;
    if (inFile) data = MapFile(bytes, folder);
    if (!data) return {};
    rows.m_data = std::unique_ptr<void, Unmap>(data, Unmap{bytes, inFile});
    return rows;
}

void SpooledRows::Unmap::operator()(void* data) const {
    munmap(data, bytes);
    if (!inFile) gBytesInMemory -= bytes;
}

}  // namespace qm
