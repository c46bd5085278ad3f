// The stream of numbers behind which some Sony cameras hide directories and samples.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace qm {

class SonyCipher {
 public:
    explicit SonyCipher(uint32_t key);
    // Whole groups of four bytes, in place. A block may come in pieces: the stream goes on.
    void Decipher(std::span<uint8_t> bytes);

 private:
    std::array<uint32_t, 128> m_pad{};
    uint32_t m_position = 127;
};

}  // namespace qm
