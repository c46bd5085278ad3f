// Film profiles are kept by families of scanners, since each sees film in its own way. Frames name
// the family of their profile by a code of four characters.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace qm {

struct StoredScanRecord;

struct FilmFamily {
    int key = 0;  // numbers its records in the preferences
    std::string code;
    std::string storeName;
    std::string title;       // the scanner, for the person
    std::string importCode;  // under which imported files keep its profiles
};

// All scanners in the order of their titles; the family of other sources stands last. Some names
// share their code with another one.
const std::vector<FilmFamily>& FilmFamilies();
// The family of a code, that of other sources for unknown ones.
const FilmFamily& FindFilmFamily(std::string_view code);
bool IsOtherSource(const FilmFamily& family);

// For the scanner that made a picture, as far as its file says so.
std::string FindScannerFamily(const StoredScanRecord& scan);

// From the form in which frames store a code.
std::string FilmFamilyText(const std::array<char, 4>& stored);

}  // namespace qm
