#include "engine/raw/sony_cipher.h"

#include <bit>

#include "engine/base/bytes/byte_fields.h"

namespace qm {

SonyCipher::SonyCipher(uint32_t key) {
    for (size_t i = 0; i < 4; ++i) m_pad[i] = key = key * 48828125 + 1;
    m_pad[3] = m_pad[3] << 1 | (m_pad[0] ^ m_pad[2]) >> 31;
    for (size_t i = 4; i < 127; ++i) {
        m_pad[i] = (m_pad[i - 4] ^ m_pad[i - 2]) << 1 | (m_pad[i - 3] ^ m_pad[i - 1]) >> 31;
    }
}

void SonyCipher::Decipher(std::span<uint8_t> bytes) {
    for (size_t i = 0; i + 4 <= bytes.size(); i += 4) {
        uint32_t& pad = m_pad[m_position & 127];
        pad = m_pad[(m_position + 1) & 127] ^ m_pad[(m_position + 65) & 127];
        WriteField(bytes, i, *ReadField<uint32_t>(bytes, i, std::endian::big) ^ pad,
                   std::endian::big);
        ++m_position;
    }
}

}  // namespace qm
