// Presets of selective colour correction in the record store: whole tables and single rows, of both
// forms. The program brings some for the rows; they have ids below those of the person's own.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/settings/resource_file.h"

namespace qm {

// Ids of presets that a person has saved begin here; others can't be deleted.
inline constexpr int32_t kFirstOwnPreset = 128;

// `form` is a `SelectiveKind`; tables have the rows of that form.
FourCharCode TablePresetType(int32_t form);
FourCharCode RowPresetType(int32_t form, int row);

std::vector<uint8_t> MakeTablePreset(std::span<const int16_t> table);
// Holds only this row of the table.
std::vector<uint8_t> MakeRowPreset(std::span<const int16_t> table, int row);
// The table of a preset; nothing when the record has another size.
std::optional<std::vector<int16_t>> ReadColorPreset(std::span<const uint8_t> record, int32_t form);

// Writes the presets that come with the program, in the language of the session, where they are
// missing or others. False when the store can't take them.
bool InstallColorPresets(ResourceFile& store);

// Takes over tables and rows of one form from another store, but none that is there already. False,
// and the store unchanged, when it can't take them.
bool ImportColorPresets(const ResourceFile& source, ResourceFile& store, int32_t form);

}  // namespace qm
