#include "engine/image/large_block.h"

#include <sys/mman.h>

namespace qm {

LargeBlock::LargeBlock(size_t bytes) : m_size(bytes) {
    m_data = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (m_data == MAP_FAILED) m_data = nullptr;
    // Only a wish. Smaller blocks would take more time to clear than they save.
    constexpr size_t kWorthwhile = size_t{16} << 20;
    if (m_data && bytes >= kWorthwhile) madvise(m_data, bytes, MADV_HUGEPAGE);
}

LargeBlock::~LargeBlock() {
    if (m_data) munmap(m_data, m_size);
}

}  // namespace qm
