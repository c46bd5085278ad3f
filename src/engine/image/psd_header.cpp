#include "engine/image/psd_header.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"

namespace qm {

std::array<uint8_t, kPsdHeaderSize> WritePsdHeader(const PsdHeader& header) {
    constexpr uint32_t kSignature = 0x38425053;  // "8BPS"
    constexpr uint16_t kVersion = 1;
    constexpr uint16_t kGrey = 1, kRgb = 3, kMultichannel = 7;
    std::array<uint8_t, kPsdHeaderSize> bytes{};  // lengths of what isn't there, and no compression
    const auto write = [&](size_t offset, auto value) {
        WriteField(std::span(bytes), offset, value, std::endian::big);
    };
    write(0, kSignature);
    write(4, kVersion);
    std::ranges::copy(header.reserved, bytes.begin() + 6);
    write(12, static_cast<uint16_t>(header.channels));
    write(14, header.height);
    write(18, header.width);
    write(22, static_cast<uint16_t>(header.bits));
    write(24, header.channels == 1 ? kGrey : header.channels == 3 ? kRgb : kMultichannel);
    return bytes;
}

}  // namespace qm
