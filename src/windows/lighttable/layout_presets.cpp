#include "windows/lighttable/layout_presets.h"

#include <utility>

#include "dialogs/light_table.h"
#include "engine/base/alerts.h"
#include "platform/resources.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
using namespace dialogs::light_table;

LayoutPresets::LayoutPresets(HWND window, Events events)
    : m_window(window), m_events(std::move(events)) {
    Fill();
}

void LayoutPresets::Fill() {
    m_presets = ListLayoutPresets();
    ClearLines(m_window, kPresetList);
    m_looks.assign(m_presets.size(), {});
    for (size_t n = 0; n < m_presets.size(); ++n) {
        if (m_presets[n].IsBuiltIn()) m_looks[n].flags = kItemItalic;
        AddLine(m_window, kPresetList, m_presets[n].name);
        SetLineLook(m_window, kPresetList, static_cast<int>(n), &m_looks[n]);
    }
}

void LayoutPresets::SelectMatching() {
    if (m_presets.empty() || IsKeyDown(VK_LBUTTON)) return;
    const int chosen = SelectedLine(m_window, kPresetList).value_or(-1);
    const auto match = static_cast<int>(
        FindMatchingPreset(m_presets, m_events.present(), static_cast<size_t>(chosen)));
    if (chosen != match) SelectLine(m_window, kPresetList, match);
}

bool LayoutPresets::HandleCommand(int control, int notification) {
    switch (control) {
        case kPresetList:
            if (notification == LBN_SELCHANGE) ApplySelected();
            return true;
        case kSavePreset:
            Save();
            return true;
        case kDeletePreset:
            DeleteSelected();
            return true;
        default:
            return false;
    }
}

const LayoutPreset* LayoutPresets::Selected() const {
    const std::optional<int> line = SelectedLine(m_window, kPresetList);
    return line && *line < static_cast<int>(m_presets.size()) ? &m_presets[*line] : nullptr;
}

void LayoutPresets::ApplySelected() const {
    const LayoutPreset* const preset = Selected();
    if (!preset) return;
    const auto builtIn = static_cast<BuiltInLayout>(preset - m_presets.data() + 1);
    m_events.arrange(preset->IsBuiltIn() ? WithBuiltInLayout(m_events.present(), builtIn)
                                         : WithLayoutPreset(m_events.present(), preset->layout));
}

void LayoutPresets::Save() {
    constexpr int kEnterNameText = 7051;
    const std::optional<std::string> name =
        PromptForName(m_window, ProposePresetName(), kEnterNameText);
    if (!name) return;
    if (HasLayoutPreset(*name) && !ConfirmReplacing(m_window, *name)) return;
    SaveLayoutPreset(*name, m_events.present());
    Fill();
    SelectMatching();
}

void LayoutPresets::DeleteSelected() {
    constexpr int kDeleteText = 7052;
    const LayoutPreset* const preset = Selected();
    if (!preset || preset->IsBuiltIn() || !Confirm(LoadString(kDeleteText) + "\n\n" + preset->name))
        return;
    DeleteLayoutPreset(preset->id);
    Fill();
    SelectMatching();
}

}  // namespace qm
