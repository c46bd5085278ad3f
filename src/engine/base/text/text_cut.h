// Texts in places of limited size: UTF-8 is cut between characters, never inside one. Used for the
// fixed text fields of stored records.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace qm {

// The longest beginning of `text` that has at most `maxBytes` bytes and ends with a whole
// character.
std::string CutText(std::string_view text, size_t maxBytes);

// Fills a field of a record: the text, cut to leave room for a closing NUL, and zeros to the end.
void StoreText(std::span<char> field, std::string_view text);
// The text up to the first NUL, or the whole field when there is none.
std::string LoadText(std::span<const char> field);

}  // namespace qm
