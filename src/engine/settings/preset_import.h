// Takes the presets of a tool over from another store.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "engine/settings/resource_file.h"

namespace qm {

struct PresetImport {
    FourCharCode type = 0;
    // The record as it is to be stored; nothing leaves it out. Without it records are copied.
    std::function<std::optional<std::vector<uint8_t>>(std::span<const uint8_t>)> convert = {};
    // Leaves out what the store has already under the same name.
    bool skipsEqual = false;
};
// Each gets an id of its own, which is added to its name when that is taken. Answers how many there
// were; nothing, and the store unchanged, when it can't take them all.
std::optional<int> ImportPresets(const ResourceFile& source, ResourceFile& store,
                                 const PresetImport& import);

}  // namespace qm
