#include "engine/base/files/file_names.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "engine/base/files/folders.h"
#include "engine/base/text/number_text.h"
#include "engine/base/text/text_cut.h"
#include "platform/base/files.h"

namespace qm {
namespace {

constexpr int kLastShortNumber = 499;
constexpr size_t kLongestName = 255;  // bytes, as file systems have it

// A long base loses its end.
std::string FitName(const std::string& base, const std::string& end, size_t longest) {
    return CutText(base, longest - std::min(end.size(), longest)) + end;
}

std::string NumberedPath(const PathPieces& pieces, const std::string& base, int number) {
    const std::string end = "_" + std::to_string(number) + pieces.extension;
    return pieces.folder + FitName(base, end, kLongestName);
}

// The number N of a name that ends in "_N", when counting can go on from it.
std::optional<int> TrailingNumber(const std::string& name, size_t underscore) {
    if (underscore == std::string::npos) return std::nullopt;
    const std::string digits = name.substr(underscore + 1);
    if (digits.empty() || digits.front() == '0' ||
        digits.find_first_not_of("0123456789") != std::string::npos) {
        return std::nullopt;
    }
    const std::optional<int64_t> number = ParseInteger(digits);
    if (!number || *number >= kLastShortNumber - 1) return std::nullopt;
    return static_cast<int>(*number);
}

// Of what lies in the middle. 0 when it can't be read.
uint32_t SampleFile(const std::string& path, int64_t size) {
    constexpr uint32_t kStart = 0x811c9dc5, kFactor = 0x01000193;  // FNV-1a
    std::array<uint8_t, 4096> piece{};
    const size_t count = static_cast<size_t>(std::min<int64_t>(size / 2, piece.size()));
    if (!ReadFileAt(OpenFile(path, FileAccess::Read), piece.data(), count, size / 2)) return 0;
    uint32_t sample = kStart;
    for (const uint8_t byte : piece) sample = (sample ^ byte) * kFactor;
    return sample;
}

}  // namespace

bool IsPlainFileName(std::string_view name) {
    if (name.empty() || name == "." || name == ".." || name.size() > kLongestName) return false;
    return std::none_of(name.begin(), name.end(), [](char c) {
        const auto byte = static_cast<unsigned char>(c);
        return c == '/' || c == '\\' || byte < 32 || byte == 127;
    });
}

PathPieces SplitPath(std::string_view path) {
    const size_t slash = path.rfind('/');
    const size_t start = slash == std::string_view::npos ? 0 : slash + 1;
    const std::string_view file = path.substr(start);
    size_t point = file.rfind('.');
    if (point == std::string_view::npos || point == 0) point = file.size();
    return {std::string(path.substr(0, start)), std::string(file.substr(0, point)),
            std::string(file.substr(point))};
}

std::string ExtractPathFileName(std::string_view path) {
    return std::string(path.substr(path.rfind('/') + 1));  // npos + 1 is 0
}

std::string ReplacePathFileName(std::string_view path, std::string_view name,
                                std::string_view extension) {
    std::string result = SplitPath(path).folder;
    result += name;
    if (!extension.empty() && !extension.starts_with('.')) result += '.';
    result += extension;
    return result;
}

std::string RemovePathFileName(std::string_view path) {
    std::string folder = SplitPath(path).folder;
    folder.erase(folder.find_last_not_of('/') + 1);
    return folder;
}

bool IsPathInside(std::string_view path, std::string_view folder) {
    return folder == "/" || path == folder ||
           (path.starts_with(folder) && path[folder.size()] == '/');
}

bool HasFileExtension(std::string_view path, std::string_view extension) {
    const std::string own = SplitPath(path).extension;
    return EqualsIgnoringCase(own.empty() ? own : own.substr(1), extension);
}

std::string ToUpperAscii(std::string_view text) {
    std::string result(text);
    for (char& c : result) {
        if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    }
    return result;
}

std::string ToLowerAscii(std::string_view text) {
    std::string result(text);
    for (char& c : result) {
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    }
    return result;
}

bool EqualsIgnoringCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() && ToLowerAscii(a) == ToLowerAscii(b);
}

std::string MakeUniqueFileName(const std::string& path,
                               const std::function<bool(const std::string&)>& isTaken) {
    const PathPieces pieces = SplitPath(path);
    const size_t underscore = pieces.name.rfind('_');
    if (const std::optional<int> last = TrailingNumber(pieces.name, underscore)) {
        const std::string base = pieces.name.substr(0, underscore);
        for (int number = *last + 1; number <= kLastShortNumber; ++number) {
            const std::string candidate = NumberedPath(pieces, base, number);
            if (!isTaken(candidate)) return candidate;
        }
    }
    for (int number = 1;; ++number) {
        const std::string candidate = NumberedPath(pieces, pieces.name, number);
        if (!isTaken(candidate)) return candidate;
    }
}

std::string EnsureUniqueFileName(const std::string& path) {
    return CheckPathExists(path) ? MakeUniqueFileName(path, CheckPathExists) : path;
}

std::string NumberNamesake(const std::string& path, int number) {
    const PathPieces pieces = SplitPath(path);
    return number == 0 ? path : NumberedPath(pieces, pieces.name, number);
}

std::string MakeNamesakeFileName(const std::string& path,
                                 const std::function<bool(const std::string&)>& isTaken) {
    int number = 0;
    while (isTaken(NumberNamesake(path, number))) ++number;
    return NumberNamesake(path, number);
}

std::optional<std::string> MakeCacheFileName(const std::string& path) {
    const std::optional<FileStatus> status = GetFileStatus(path);
    if (!status) return std::nullopt;
    auto time = static_cast<uint32_t>(FileTimeFromNanoseconds(status->modified));
    // Cameras whose clock was never set begin in 1980 with each file, and their raw files may all
    // have one size.
    constexpr int64_t kFirstTrueTime = 315'705'600'000'000'000;  // 1980-01-03
    constexpr size_t kLongest = kLongestName - 17;               // with the numbers before it
    const PathPieces pieces = SplitPath(path);
    // What is cut off may have told two pictures apart.
    const bool isCut = pieces.name.size() + pieces.extension.size() > kLongest;
    if (isCut || status->modified < kFirstTrueTime) time ^= SampleFile(path, status->size);
    char numbers[32];
    std::snprintf(numbers, sizeof numbers, "%x%x_", static_cast<uint32_t>(status->size), time);
    return numbers + FitName(pieces.name, pieces.extension, kLongest);
}

std::string AppendPaddedNumber(std::string_view text, int number, int width, int maxLength) {
    maxLength = std::clamp(maxLength, 0, 255);
    width = std::clamp(width, 0, maxLength);
    std::string digits = std::to_string(number);
    const size_t places = static_cast<size_t>(width);
    if (digits.size() > places) digits.assign(places, 'x');
    digits.insert(0, places - digits.size(), '0');
    return CutText(text, static_cast<size_t>(maxLength - width)) + digits;
}

}  // namespace qm
