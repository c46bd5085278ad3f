#include "engine/calibration/it8_reference.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr int64_t kLargestFile = 16 << 20;

std::string ToUpper(std::string_view text) {
    std::string upper(text);
    for (char& character : upper) {
        if (character >= 'a' && character <= 'z') character = static_cast<char>(character - 32);
    }
    return upper;
}

std::vector<std::string_view> SplitTokens(std::string_view line) {
    constexpr std::string_view kBlanks = " \t";
    std::vector<std::string_view> tokens;
    while (true) {
        const size_t start = line.find_first_not_of(kBlanks);
        if (start == line.npos) return tokens;
        const size_t end = std::min(line.find_first_of(kBlanks, start), line.size());
        tokens.push_back(line.substr(start, end - start));
        line.remove_prefix(end);
    }
}

template <class Number>
std::optional<Number> ParseNumber(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return number;
}

// Where the columns of the data stand.
struct Columns {
    enum Name { kId, kX, kY, kZ, kL, kA, kB, kCount };
    std::array<int, kCount> places;
    int fields = 0;

    Columns() { places.fill(-1); }
    bool HasAll(Name first) const {
        return std::all_of(places.begin() + first, places.begin() + first + 3,
                           [](int place) { return place >= 0; });
    }
    void Add(std::string_view name) {
        constexpr std::pair<std::string_view, Name> kNames[] = {
            {"SAMPLE_ID", kId}, {"SAMPLE_NAME", kId}, {"XYZ_X", kX}, {"XYZ_Y", kY},
            {"XYZ_Z", kZ},      {"LAB_L", kL},        {"LAB_A", kA}, {"LAB_B", kB}};
        for (const auto& [known, column] : kNames) {
            if (name == known && places[column] < 0) places[column] = fields;
        }
        ++fields;
    }
};

It8PatchRecord* FindPatch(It8ReferenceData& data, std::string_view id) {
    const std::string name = ToUpper(id);
    const auto number = [](std::string_view text) { return ParseNumber<int>(text).value_or(-1); };
    if (name.starts_with("GS")) {
        const int index = number(std::string_view(name).substr(2));
        return index >= 0 && index < static_cast<int>(data.grey.size()) ? &data.grey[index]
                                                                        : nullptr;
    }
    if (name.size() < 2) return nullptr;
    int row = name.front() - 'A';
    int column = number(std::string_view(name).substr(1)) - 1;
    if (name.back() >= 'A' && name.back() <= 'Z') {  // "1A" is "A1" of other makers
        row = number(std::string_view(name).substr(0, name.size() - 1)) - 1;
        column = name.back() - 'A';
    }
    const bool isKnown = row >= 0 && row < It8ReferenceData::kRows && column >= 0 &&
                         column < It8ReferenceData::kColumns;
    return isKnown ? &data.patches[row][column] : nullptr;
}

void ReadPatch(It8ReferenceData& data, const Columns& columns, std::string_view line) {
    const std::vector<std::string_view> tokens = SplitTokens(line);
    const int idColumn = std::max(columns.places[Columns::kId], 0);
    if (static_cast<int>(tokens.size()) <= idColumn) return;
    It8PatchRecord* patch = FindPatch(data, tokens[idColumn]);
    if (!patch) return;
    It8PatchRecord record{.isPresent = true};
    for (int column = Columns::kX; column < Columns::kCount; ++column) {
        const int place = columns.places[column];
        if (place < 0) continue;
        // A line that was cut, or a value that is no number, leaves the patch out.
        if (place >= static_cast<int>(tokens.size())) return;
        const auto value = ParseNumber<double>(tokens[place]);
        if (!value || !std::isfinite(*value)) return;
        (column < Columns::kL ? record.xyz[column - Columns::kX]
                              : record.lab[column - Columns::kL]) = *value;
    }
    *patch = record;
}

bool IsComplete(const It8ReferenceData& data) {
    constexpr int kShortRows = 8;  // A to H may end earlier
    constexpr int kShortColumns = 19;
    for (int column = 1; column <= It8ReferenceData::kColumns; ++column) {
        if (!data.grey[column].isPresent) return false;
        for (int row = 0; row < It8ReferenceData::kRows; ++row) {
            const bool mayMiss = row < kShortRows && column > kShortColumns;
            if (!mayMiss && !data.patches[row][column - 1].isPresent) return false;
        }
    }
    return true;
}

}  // namespace

std::optional<It8ReferenceData> ReadCgatsReference(std::string_view text, bool isCameraTarget) {
    enum { kHeader, kFormat, kData } state = kHeader;
    It8ReferenceData data;
    Columns columns;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(std::string_view("\r\n\0", 3)), text.size());
        const std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line.empty() || line.front() == '#') continue;
        if (state == kHeader) {
            if (line.starts_with("BEGIN_DATA_FORMAT")) {
                state = kFormat;
            } else if (line.starts_with("BEGIN_DATA")) {
                state = kData;
            } else if (line.starts_with("MATERIAL")) {
                data.isKodachrome = ToUpper(line).find("KODACHROME") != std::string::npos;
            }
        } else if (state == kFormat) {
            const std::string upper = ToUpper(line);
            if (upper.starts_with("END_DATA_FORMAT")) {
                state = kHeader;
                continue;
            }
            for (const std::string_view name : SplitTokens(upper)) columns.Add(name);
            data.hasXyz = columns.HasAll(Columns::kX);
            data.hasLab = columns.HasAll(Columns::kL);
        } else if (line.starts_with("END_DATA")) {
            state = kHeader;
        } else {
            ReadPatch(data, columns, line);
        }
    }
    const bool isUsable = (data.hasXyz || data.hasLab) && (isCameraTarget || IsComplete(data));
    return isUsable ? std::optional(data) : std::nullopt;
}

std::optional<It8ReferenceData> ReadIt8ReferenceFile(const std::string& path, bool isCameraTarget) {
    const auto bytes = ReadWholeFile(path, kLargestFile);
    if (!bytes) return std::nullopt;
    return ReadCgatsReference({reinterpret_cast<const char*>(bytes->data()), bytes->size()},
                              isCameraTarget);
}

std::string GetReferenceFileName(std::string_view code) {
    if (code.size() < 3 || code[2] < '0' || code[2] > '9') return {};
    const int digit = code[2] - '0';
    std::string name{code[0], static_cast<char>('0' + digit / 2), code[1],
                     static_cast<char>('0' + digit % 2)};
    name += code.substr(3);
    name += ".txt";
    return IsPlainFileName(name) ? name : std::string();
}

std::string GetReferenceFolder() {
    const auto data = GetProductDataFolder();
    const std::string folder = data ? *data + "IT8 Reference Files/" : std::string();
    return !folder.empty() && CreateFolderPath(folder) ? folder : std::string();
}

std::string GetReferenceFolder(std::string_view code) {
    std::string folder = GetReferenceFolder();
    if (folder.empty()) return {};
    folder += "Harrowdel Ravovev/";
    const char kind = code.empty() ? ' ' : code[0];
    if (kind == 'D' || kind == 'R') folder += "Reflective/";
    if (kind == 'E' || kind == 'T') folder += "Transparent/";
    return CreateFolderPath(folder) ? folder : std::string();
}

}  // namespace qm
