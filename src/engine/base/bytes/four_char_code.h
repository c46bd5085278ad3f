// Four characters in one number: the types of stored records and tags. In memory and in files the
// characters stand in reading order.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace qm {

using FourCharCode = uint32_t;

// Shorter texts are filled up with blanks.
constexpr FourCharCode MakeFourCharCode(std::string_view text) {
    FourCharCode code = 0;
    for (size_t i = 0; i < 4; ++i) {
        const char c = i < text.size() ? text[i] : ' ';
        code |= static_cast<FourCharCode>(static_cast<unsigned char>(c)) << (8 * i);
    }
    return code;
}

// The four characters in the reverse of their order in files, as film profiles and frame lists
// write them, and back.
std::string TypeCodeToText(FourCharCode code);
FourCharCode TextToTypeCode(std::string_view text);

}  // namespace qm
