// Data files that come with the program, found by type and number: resources/data/TYPE/NUMBER.bin.
// Those that people choose from carry a name in their first 256 bytes, and the data follows.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qm {

struct NamedResource {
    std::string name;
    std::vector<uint8_t> data;
};
// Nothing when the file is shorter than its name field or the name has no end.
std::optional<NamedResource> ParseNamedResource(const std::vector<uint8_t>& bytes);
std::optional<int> FindModuleResourceByName(std::string_view type, std::string_view name);

}  // namespace qm
