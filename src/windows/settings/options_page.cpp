/*
 * Connects the controls of a page with the general settings through tables of switches, choices
 * and numbers. ShowOptions carries values from the settings to the controls, OnCommand and Choose
 * carry them back. A change made through a table first saves a snapshot, then writes the setting,
 * then calls OptionsChanged, so the undo point holds the state before the change. Clicks that no
 * table knows go to OnButton of the derived page.
 */
#include "windows/settings/options_page.h"

#include <unistd.h>

#include <algorithm>

#include "engine/base/alerts.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/options_block.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/icon_items.h"

namespace qm {

// Both directions use `!=` as an exclusive or. With `inverted` and a stored 1 the box is empty,
// and ticking it stores true != true, which is 0.
OptionSwitch SwitchFor(int item, uint8_t GeneralSettings::*setting, bool inverted) {
    return {item, [=] { return (gGeneralSettings.*setting != 0) != inverted; },
            [=](bool isOn) { WritableGeneralSettings().*setting = isOn != inverted; }};
}

bool OptionsPage::OnInitDialog() {
    InitPage();
    return true;
}

void OptionsPage::SetNumbers(std::vector<NumberField> numbers) {
    m_numbers.Attach(m_window, std::move(numbers),
                     {.beforeChange = SaveOptionsSnapshot,
                      .changed = [this](bool) { m_editor.OptionsChanged(); }});
}

void OptionsPage::ShowOptions() {
    for (const OptionSwitch& option : m_switches) {
        SetItemCheck(m_window, option.item, option.value());
    }
    for (const OptionChoice& choice : m_choices) {
        ComboSelect(m_window, choice.item, choice.position());
    }
    m_numbers.Show();
    ShowOtherOptions();
    // Comes last, so that nothing a page does in ShowOtherOptions can enable these items again.
    if (!IsEditingJobEntry()) return;
    for (const int item : m_notForJobs) EnableItem(m_window, item, false);
}

bool OptionsPage::Choose(const OptionChoice& choice) {
    const int position = ComboGetSelection(m_window, choice.item);
    const bool isAvailable = !(ComboGetItemData(m_window, choice.item, position) & kComboGreyedBit);
    // Without a selection, or with a greyed entry, nothing is stored and no undo point is taken.
    // OptionsChanged still runs, so that the list goes back to the stored choice.
    if (position > 0 && isAvailable) {
        SaveOptionsSnapshot();
        choice.choose(position);
    }
    m_editor.OptionsChanged();
    return true;
}

bool OptionsPage::OnCommand(int control, int notification) {
    if (m_numbers.HandleCommand(control, notification)) return true;
    if (notification == CBN_SELCHANGE) {
        const auto choice = std::ranges::find(m_choices, control, &OptionChoice::item);
        if (choice != m_choices.end()) return Choose(*choice);
    }
    if (notification != BN_CLICKED) return false;
    const auto option = std::ranges::find(m_switches, control, &OptionSwitch::item);
    if (option != m_switches.end()) {
        SaveOptionsSnapshot();
        option->setValue(IsItemChecked(m_window, control));
        m_editor.OptionsChanged();
    } else {
        OnButton(control);
    }
    return true;
}

// The arrows beside a field change it as typing does.
bool OptionsPage::OnArrows(int) {
    SaveOptionsSnapshot();
    return false;
}

bool OptionsPage::OnTimer(uintptr_t id) {
    // Must be asked before ShowPage brings the page to the front. The focus moves only if the
    // person was on another page.
    const bool isAway = !IsWindowVisible(m_window);
    const int corrected = m_numbers.HandleTimer(id);
    if (corrected == 0) return false;
    m_editor.ShowPage(*this);
    if (isAway) FocusItemAndSelect(m_window, corrected);
    return true;
}

std::string ChooseWritableFolder(HWND owner, int titleId, const std::string& current) {
    constexpr int kNotWritable = 60401;
    std::string folder = ChooseFolder(owner, LoadString(titleId), current);
    if (folder.empty()) return folder;
    // Creating files in a folder needs the right to write to it and to enter it.
    if (access(folder.c_str(), W_OK | X_OK) != 0) {
        ShowError(LoadString(kNotWritable) + "\n\n" + folder);
        return {};
    }
    if (!folder.ends_with('/')) folder += '/';
    return folder;
}

bool StorePath(std::span<char> field, const std::string& path) {
    constexpr int kTooLong = 60405;
    // Equal length is too long as well: a field of 256 takes at most 255 characters. After the
    // message the field keeps its old path.
    if (path.size() >= field.size()) {
        ShowError(LoadString(kTooLong) + "\n\n" + path);
        return false;
    }
    StoreText(field, path);
    return true;
}

}  // namespace qm
