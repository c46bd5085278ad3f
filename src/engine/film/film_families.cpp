#include "engine/film/film_families.h"

#include <algorithm>

#include "engine/base/text/text_table.h"
#include "engine/image/image_info.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kOtherSourceKey = 9000;
constexpr int kOtherSourceText = 61500;

std::vector<FilmFamily> ReadFamilies() {
    std::vector<FilmFamily> families;
    for (const std::vector<std::string>& row : ReadTextTable("film/families.txt", 5)) {
        FilmFamily family{std::stoi(row[0]), row[1], row[2], row[3], row[4]};
        if (family.importCode == "-") family.importCode = family.code;
        if (IsOtherSource(family)) family.title = LoadString(kOtherSourceText);
        families.push_back(std::move(family));
    }
    // While an update replaces the table it can't be read.
    if (families.empty())
        families.push_back(
            {kOtherSourceKey, "CvFz", "Others", LoadString(kOtherSourceText), "CvFz"});
    return families;
}

bool Contains(const std::string& list, int number) {
    if (list == "*") return true;
    const std::vector<std::string> numbers = SplitText(list, ',');
    return std::ranges::find(numbers, std::to_string(number)) != numbers.end();
}

}  // namespace

const std::vector<FilmFamily>& FilmFamilies() {
    static const std::vector<FilmFamily> families = ReadFamilies();
    return families;
}

const FilmFamily& FindFilmFamily(std::string_view code) {
    const std::vector<FilmFamily>& families = FilmFamilies();
    const auto found = std::ranges::find(families, code, &FilmFamily::code);
    return found == families.end() ? families.back() : *found;
}

bool IsOtherSource(const FilmFamily& family) { return family.key == kOtherSourceKey; }

std::string FindScannerFamily(const StoredScanRecord& scan) {
    if (scan.deviceFamily != 0 && scan.deviceModel != 0) {
        for (const std::vector<std::string>& row : ReadTextTable("film/scanners.txt", 3)) {
            if (Contains(row[0], scan.deviceFamily) && Contains(row[1], scan.deviceModel))
                return SplitText(row[2], ',').front();
        }
    }
    return FilmFamilies().back().code;
}

std::string FilmFamilyText(const std::array<char, 4>& stored) {
    return {stored.rbegin(), std::find(stored.rbegin(), stored.rend(), '\0')};
}

}  // namespace qm
