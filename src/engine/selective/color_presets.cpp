#include "engine/selective/color_presets.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <sstream>
#include <string>

#include "engine/base/bytes/byte_fields.h"
#include "engine/selective/color_ranges.h"
#include "engine/settings/preset_import.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int32_t kFormat = 1000;  // the first number of every record

struct BuiltInPreset {
    std::string type;
    int32_t id = 0;
    std::string name;
    std::vector<uint8_t> record;
};

// "P1CM" to "P6CM" are rows of the six colours, "PaCM" to "PlCM" those of the twelve ranges. The
// ids count the presets of a form.
std::vector<BuiltInPreset> LoadBuiltInPresets() {
    std::vector<BuiltInPreset> presets;
    std::array<int32_t, 2> counts{};
    std::ifstream file(ResourceFolder() + "/presets/selective_colors.txt");
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with('#')) continue;
        std::istringstream fields(line);
        BuiltInPreset preset;
        int name = 0;
        std::array<int16_t, kColorComponents> values{};
        fields >> preset.type >> name;
        for (int16_t& value : values) fields >> value;
        if (!fields || preset.type.size() != 4) continue;
        const bool isSixColors = preset.type[1] < 'a';
        const int32_t form = isSixColors ? kSixColors : kTwelveColors;
        const int row = preset.type[1] - (isSixColors ? '1' : 'a');
        preset.id = counts[isSixColors ? 0 : 1]++;
        preset.name = LoadString(name);
        std::vector<int16_t> table(CountColorRows(form) * kColorComponents);
        if (row < 0 || row >= CountColorRows(form) || preset.name.empty()) continue;
        std::ranges::copy(values, table.begin() + row * kColorComponents);
        preset.record = MakeTablePreset(table);
        presets.push_back(std::move(preset));
    }
    return presets;
}

// Also one in whose place a person has saved another.
bool IsStored(const ResourceFile& store, const BuiltInPreset& preset, FourCharCode type) {
    constexpr int32_t kFirstOwnId = 128;
    if (FindResourceByName(store, type, preset.name).value_or(0) >= kFirstOwnId) return true;
    const auto stored = ViewResource(store, type, preset.id);
    return stored && std::ranges::equal(*stored, preset.record) &&
           GetResourceName(store, type, preset.id) == preset.name;
}

}  // namespace

FourCharCode TablePresetType(int32_t form) {
    return MakeFourCharCode(form == kSixColors ? "P0CM" : "P0cm");
}

FourCharCode RowPresetType(int32_t form, int row) {
    const char letter = static_cast<char>((form == kSixColors ? '1' : 'a') + row);
    return MakeFourCharCode(std::string{'P', letter, 'C', 'M'});
}

std::vector<uint8_t> MakeTablePreset(std::span<const int16_t> table) {
    std::vector<uint8_t> record;
    AppendBytes(record, RecordBytes(kFormat));
    for (int16_t value : table) AppendBytes(record, RecordBytes(value));
    return record;
}

std::vector<uint8_t> MakeRowPreset(std::span<const int16_t> table, int row) {
    std::vector<int16_t> single(table.size());
    const auto first = static_cast<size_t>(row * kColorComponents);
    std::ranges::copy(table.subspan(first, kColorComponents), single.begin() + first);
    return MakeTablePreset(single);
}

std::optional<std::vector<int16_t>> ReadColorPreset(std::span<const uint8_t> record, int32_t form) {
    std::vector<int16_t> table(CountColorRows(form) * kColorComponents);
    if (record.size() != sizeof(kFormat) + table.size() * sizeof(int16_t)) return {};
    FieldReader fields(record);
    fields.Skip(sizeof(kFormat));
    for (int16_t& value : table) value = fields.Read<int16_t>();
    return table;
}

bool InstallColorPresets(ResourceFile& store) {
    const std::vector<BuiltInPreset> presets = LoadBuiltInPresets();
    // Those of the twelve ranges are only a beginning: a store that has any of a range gets no
    // more.
    std::vector<FourCharCode> begun;
    for (int row = 0; row < kColorRanges; ++row) {
        const FourCharCode type = RowPresetType(kTwelveColors, row);
        if (CountResources(store, type) > 0) begun.push_back(type);
    }
    ResourceBatch batch(store);
    for (const BuiltInPreset& preset : presets) {
        const FourCharCode type = MakeFourCharCode(preset.type);
        if (std::ranges::find(begun, type) != begun.end() || IsStored(store, preset, type)) {
            continue;
        }
        if (!AddResource(store, type, preset.id, preset.record, preset.name)) return false;
    }
    return batch.Commit();
}

bool ImportColorPresets(const ResourceFile& source, ResourceFile& store, int32_t form) {
    ResourceBatch batch(store);
    std::vector<FourCharCode> types{TablePresetType(form)};
    for (int row = 0; row < CountColorRows(form); ++row) types.push_back(RowPresetType(form, row));
    const auto convert = [form](std::span<const uint8_t> record) {
        const auto table = ReadColorPreset(record, form);
        return table ? std::optional(MakeTablePreset(*table)) : std::nullopt;
    };
    for (FourCharCode type : types) {
        if (!ImportPresets(source, store, {type, convert, true})) return false;
    }
    return batch.Commit();
}

}  // namespace qm
