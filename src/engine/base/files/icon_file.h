// Icons that come with the program (resources/icons/NUMBER.ico) and their writing as icon files
// into the program's folders.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace qm {

struct IconImage {
    int32_t width = 0;
    int32_t height = 0;
    uint16_t planes = 0;
    uint16_t bitCount = 0;
    std::vector<uint8_t> bytes;  // bitmap header, colour table, colour bits, mask bits
};
using IconGroup = std::vector<IconImage>;

// Nothing when any image is missing or damaged.
std::optional<IconGroup> ParseIconFile(std::span<const uint8_t> file);
std::optional<IconGroup> LoadIconGroup(int id);
bool WriteIconFile(const IconGroup& icons, const std::string& path);

}  // namespace qm
