#include "engine/base/text/text_cut.h"

#include <algorithm>

namespace qm {

std::string CutText(std::string_view text, size_t maxBytes) {
    if (text.size() <= maxBytes) return std::string(text);
    const auto continuesCharacter = [&](size_t at) { return (text[at] & 0xC0) == 0x80; };
    size_t end = maxBytes;
    // A character has at most three continuation bytes; more of them are no UTF-8.
    for (int back = 0; back < 3 && end > 0 && continuesCharacter(end); ++back) --end;
    if (continuesCharacter(end)) end = maxBytes;
    return std::string(text.substr(0, end));
}

void StoreText(std::span<char> field, std::string_view text) {
    if (field.empty()) return;
    const std::string cut = CutText(text.substr(0, text.find('\0')), field.size() - 1);
    std::fill(std::copy(cut.begin(), cut.end(), field.begin()), field.end(), '\0');
}

std::string LoadText(std::span<const char> field) {
    return std::string(field.begin(), std::find(field.begin(), field.end(), '\0'));
}

}  // namespace qm
