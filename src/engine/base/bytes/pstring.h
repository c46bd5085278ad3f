// A text field of stored records and job files: one byte with the length, then the characters.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/text/text_cut.h"

namespace qm {

// `Size` counts the length byte; records have fields of 64 and of 256 bytes.
template <size_t Size>
class PString {
    static_assert(Size >= 2 && Size <= 256);

 public:
    PString() = default;
    PString(std::string_view text) { *this = text; }
    PString& operator=(std::string_view text) {
        const std::string cut = CutText(text, Size - 1);
        m_bytes.fill(0);
        m_bytes[0] = static_cast<uint8_t>(cut.size());
        std::copy(cut.begin(), cut.end(), m_bytes.begin() + 1);
        return *this;
    }
    // A damaged length is taken as far as the field reaches.
    std::string Text() const {
        const size_t length = std::min<size_t>(m_bytes[0], Size - 1);
        return std::string(m_bytes.begin() + 1, m_bytes.begin() + 1 + length);
    }
    bool operator==(const PString& other) const { return Text() == other.Text(); }

 private:
    std::array<uint8_t, Size> m_bytes{};
};
static_assert(sizeof(PString<64>) == 64);

}  // namespace qm
