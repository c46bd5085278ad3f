// The one order in which lists show names: folders, files, presets. Upper and lower case count the
// same, and letters follow each other as in the language of the desktop.
#pragma once

#include <string>
#include <string_view>

namespace qm {

// In small letters, those with accents too. Bytes that are no UTF-8 stand for themselves.
std::wstring FoldName(std::string_view text);
// Below 0 when `a` stands before `b`, 0 when they differ in case at most.
int CompareNames(std::string_view a, std::string_view b);
// For thousands of names: the keys compare as the names do, and much faster.
std::wstring MakeNameKey(std::string_view name);

}  // namespace qm
