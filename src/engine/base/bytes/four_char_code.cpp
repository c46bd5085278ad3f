#include "engine/base/bytes/four_char_code.h"

namespace qm {

std::string TypeCodeToText(FourCharCode code) {
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(code >> shift & 255);
    return text;
}

FourCharCode TextToTypeCode(std::string_view text) {
    FourCharCode code = 0;
    for (size_t i = 0; i < 4; ++i) {
        code = code << 8 | (i < text.size() ? static_cast<uint8_t>(text[i]) : 0);
    }
    return code;
}

}  // namespace qm
