#include "windows/kit/presets/preset_box.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "engine/base/text/name_order.h"
#include "engine/settings/session_stores.h"
#include "platform/resources.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/icon_items.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/presets/preset_files.h"
#include "windows/kit/presets/preset_lists.h"

namespace qm {
namespace {

// A copy: applying a preset may change the store.
std::optional<std::vector<uint8_t>> ReadPreset(const PresetSource& source, int32_t id) {
    const auto record = ViewResource(gPreferenceFile, source.type, id);
    if (!record || record->size() != source.size) return {};
    return std::vector(record->begin(), record->end());
}

bool IsCurrent(const PresetSource& source, int32_t id) {
    const auto record = ReadPreset(source, id);
    return record && source.isCurrent(*record);
}

void Save(HWND owner, const PresetSource& source) {
    std::string name = LoadString(source.proposedName);
    if (source.numbersNames)
        name += std::to_string(NextResourceId(gPreferenceFile, source.type) - source.numberBase);
    const std::vector<uint8_t> record = source.record();
    SavePreset(
        owner, gPreferenceFile,
        {.type = source.type, .data = record, .name = name, .promptId = source.nameQuestion});
}

void Delete(HWND owner, const PresetSource& source) {
    RunDeleteResourcesDialog(owner, {.store = gPreferenceFile,
                                     .type = source.type,
                                     .lowestId = std::max(source.lowestId, source.firstOwnId)});
}

}  // namespace

void PresetBox::Attach(HWND dialog, int list, PresetSource source, Texts texts,
                       std::vector<Entry> furtherEntries, std::vector<Entry> lastEntries) {
    m_dialog = dialog;
    m_list = list;
    m_source = std::move(source);
    m_entries = std::move(furtherEntries);
    m_entries.push_back({texts.remove, [this] { Delete(m_dialog, m_source); }});
    m_entries.push_back({texts.save, [this] { Save(m_dialog, m_source); }});
    m_save = static_cast<int>(m_entries.size());
    if (!lastEntries.empty()) m_entries.push_back({});
    m_entries.insert(m_entries.end(), lastEntries.begin(), lastEntries.end());
    ComboReset(m_dialog, m_list);
    int position = 0;
    for (const Entry& entry : m_entries) {
        ComboAddString(m_dialog, m_list, entry.text != 0 ? LoadString(entry.text) : "");
        ++position;
        if (entry.text == 0) ComboSetItemData(m_dialog, m_list, position, kComboSeparator);
    }
    Fill();
}

void PresetBox::Fill() {
    FillComboWithStoredNames(m_dialog, m_list, {.trailing = static_cast<int>(m_entries.size())},
                             {.store = gPreferenceFile,
                              .type = m_source.type,
                              .size = m_source.size,
                              .lowestId = m_source.lowestId});
    const int presets = ComboGetCount(m_dialog, m_list) - static_cast<int>(m_entries.size());
    ComboSetItemData(m_dialog, m_list, presets + m_save - 1, presets == 0 ? kComboGreyedBit : 0);
    ShowCurrent();
}

void PresetBox::ShowCurrent() {
    if (IsComboOpen(m_dialog, m_list)) return;  // the person chooses
    const int presets = ComboGetCount(m_dialog, m_list) - static_cast<int>(m_entries.size());
    int found = presets + m_save;
    for (int entry = presets; entry > 0; --entry) {
        const auto id = static_cast<int32_t>(ComboGetItemData(m_dialog, m_list, entry));
        if (IsCurrent(m_source, id)) found = entry;
    }
    if (ComboGetSelection(m_dialog, m_list) != found) ComboSelect(m_dialog, m_list, found);
}

void PresetBox::HandleChoice() {
    const int chosen = ComboGetSelection(m_dialog, m_list);
    const int presets = ComboGetCount(m_dialog, m_list) - static_cast<int>(m_entries.size());
    if (chosen < 1) return;
    if (chosen > presets) {
        const Entry& entry = m_entries[chosen - presets - 1];
        if (entry.choose) entry.choose();
        return Fill();
    }
    const auto id = static_cast<int32_t>(ComboGetItemData(m_dialog, m_list, chosen));
    if (const auto record = ReadPreset(m_source, id)) m_source.apply(*record);
    ShowCurrent();
}

bool ChooseFromPresetMenu(HWND dialog, int button, const PresetSource& source,
                          PresetBox::Texts texts) {
    struct Preset {
        std::string name;
        int32_t id;
    };
    std::vector<Preset> presets;
    for (int index = 1; index <= CountResources(gPreferenceFile, source.type); ++index) {
        const auto id = GetResourceIdByIndex(gPreferenceFile, source.type, index);
        const auto name = GetResourceNameByIndex(gPreferenceFile, source.type, index);
        if (id && name && ReadPreset(source, *id)) presets.push_back({*name, *id});
    }
    std::ranges::stable_sort(
        presets, [](const Preset& a, const Preset& b) { return CompareNames(a.name, b.name) < 0; });

    PopupMenu menu;
    int command = 0;
    for (const Preset& preset : presets)
        menu.Add(++command, preset.name, {.isChecked = IsCurrent(source, preset.id)});
    if (!presets.empty()) menu.AddLine();
    const int remove = ++command, save = ++command;
    menu.Add(remove, texts.remove);
    menu.Add(save, texts.save);
    const int chosen = menu.ChooseBelow(dialog, button);

    if (chosen == remove) Delete(dialog, source);
    if (chosen == save) Save(dialog, source);
    if (chosen < 1 || chosen >= remove) return false;
    const auto record = ReadPreset(source, presets[chosen - 1].id);
    if (record) source.apply(*record);
    return record.has_value();
}

}  // namespace qm
