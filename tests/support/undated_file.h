// Finished files of one picture differ in their dates alone.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "engine/base/files/atomic_file.h"

namespace qm::test {

// The bytes of a file without the time at which it was written, which many formats keep.
inline std::string ReadUndated(const std::string& path) {
    const auto bytes = ReadWholeFile(path);
    std::string file = bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
    constexpr std::string_view kDate = "0000:00:00 00:00:00";
    const auto matches = [](char c, char pattern) {
        return pattern == '0' ? c >= '0' && c <= '9' : c == pattern;
    };
    for (auto at = file.begin(); at != file.end();) {
        at = std::search(at, file.end(), kDate.begin(), kDate.end(), matches);
        if (at != file.end()) at = file.erase(at, at + kDate.size());
    }
    return file;
}

}  // namespace qm::test
