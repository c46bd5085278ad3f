// The program's texts by number, in the language of the session. Engine and windows read them here;
// the texts themselves stand in resources/strings/, one file for each language and room.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace qm {

// "en", "ja", "pl", "zh_CN" or "zh_TW". A text that the language lacks is taken from English.
void SetLanguage(std::string_view language);
const std::string& CurrentLanguage();

// The text with this number, or an empty text.
std::string LoadString(int id);
// The text of a dialog's control ("367.1012"), else the common translation of `fallback`, the text
// of the template ("=Cancel"), else `fallback` itself.
std::string LoadItemText(int dialog, int control, std::string_view fallback);

// Every key of a language's files in reading order, with repetitions: lets a test find double ids.
std::vector<std::string> StringKeys(std::string_view language);

// The folder with the installed data files (dialogs, strings, bitmaps, tables), without a "/" at
// the end.
const std::string& ResourceFolder();

}  // namespace qm
