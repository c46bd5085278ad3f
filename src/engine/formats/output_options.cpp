#include "engine/formats/output_options.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

namespace qm {
namespace {

// By store and record: what it had no room for. It holds until the program ends.
std::map<std::pair<std::string, int32_t>, std::vector<uint8_t>> gUnstored;

}  // namespace

std::optional<std::span<const uint8_t>> ViewOutputOptions(const ResourceFile& preferences,
                                                          int32_t id) {
    const auto unstored = gUnstored.find({preferences.Path(), id});
    if (unstored != gUnstored.end()) return unstored->second;
    return ViewResource(preferences, kOutputOptionsType, id);
}

void KeepOutputOptions(ResourceFile& preferences, int32_t id, std::span<const uint8_t> data,
                       std::string_view name) {
    const std::pair place(preferences.Path(), id);
    gUnstored.erase(place);
    if (!AddResource(preferences, kOutputOptionsType, id, data, name))
        gUnstored[place].assign(data.begin(), data.end());
}

}  // namespace qm
