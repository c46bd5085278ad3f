// What all tools with presets do with them beside listing (`windows/kit/presets/preset_lists.h`):
// saving the present values under a name, and taking over those of another store.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "engine/settings/resource_file.h"
#include "platform/window.h"

namespace qm {

struct NewPreset {
    FourCharCode type = 0;
    std::span<const uint8_t> data;
    std::string name = {};  // proposed
    int promptId = 0;       // the text above the field
};
// Asks for the name, and before a preset that has it is replaced. The new id; nothing when the
// person has changed their mind or the store can't be written.
std::optional<int32_t> SavePreset(HWND owner, ResourceFile& store, const NewPreset& preset);

// Lets the person choose a preference file from elsewhere. A closed store when they cancel; also,
// with a text, when it is none or one that the program is working with.
ResourceFile ChoosePresetStore(HWND owner);

}  // namespace qm
