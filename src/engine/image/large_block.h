// Memory for whole pictures. It is filled with zeros, which cost nothing until they are touched,
// and lies in large pages where the system has them: touching a picture for the first time is then
// several times quicker.
#pragma once

#include <cstddef>
#include <utility>

namespace qm {

class LargeBlock {
 public:
    LargeBlock() = default;
    explicit LargeBlock(size_t bytes);
    ~LargeBlock();
    LargeBlock(LargeBlock&& other) noexcept
        : m_data(std::exchange(other.m_data, nullptr)), m_size(std::exchange(other.m_size, 0)) {}
    LargeBlock& operator=(LargeBlock&& other) noexcept {
        std::swap(m_data, other.m_data);
        std::swap(m_size, other.m_size);
        return *this;
    }

    // Null when there wasn't enough memory.
    void* Data() const { return m_data; }
    // Leaves the memory to the caller, who gives it back with `munmap`.
    void* Release() { return std::exchange(m_data, nullptr); }

 private:
    void* m_data = nullptr;
    size_t m_size = 0;
};

}  // namespace qm
