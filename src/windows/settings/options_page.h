// What the pages of the Options dialog share. A page names its controls together with the settings
// behind them; the base shows them, takes an undo point before a person changes one, and tells the
// dialog. Every change counts at once, in the session's settings.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "engine/session/chosen_files.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/preferences_document.h"
#include "windows/kit/controls/number_fields.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {

class OptionsPage;

// The dialog around the pages.
class OptionsEditor {
 public:
    virtual ~OptionsEditor() = default;
    // After every change: brings all pages and buttons up to date.
    virtual void OptionsChanged() = 0;
    virtual void ShowPage(const OptionsPage& page) = 0;
    // Everything as it is without stored preferences.
    virtual void LoadFactorySettings() = 0;

    // The choice for `cmsInternalToMonitor`, which counts only from Apply or OK on.
    uint8_t monitorChoice = 0;
    // Whether the person has chosen other default settings by themselves. Then the current frame
    // gets them too, in place of its corrections.
    bool choseDefaults = false;
    // What the person has chosen as it is shown. No earlier choice comes back there.
    std::set<ChosenFiles> takenAsShown;
};

// A check box.
struct OptionSwitch {
    int item = 0;
    std::function<bool()> value = {};
    std::function<void(bool)> setValue = {};
};
// The two values of a setting; `inverted` for a box that says the opposite.
OptionSwitch SwitchFor(int item, uint8_t GeneralSettings::*setting, bool inverted = false);

// The number of a setting, in the range that stands in the row of its key.
template <class Field>
NumberField NumberFor(int edit, Field GeneralSettings::*setting, int decimals = 0) {
    const PrefRange range = GetSettingRange(setting);
    return {
        .edit = edit,
        .smallest = range.smallest,
        .largest = range.largest,
        .decimals = decimals,
        .value = [=] { return static_cast<double>(gGeneralSettings.*setting); },
        .setValue =
            [=](double value) { WritableGeneralSettings().*setting = static_cast<Field>(value); }};
}

// A combo box. Positions count from 1.
struct OptionChoice {
    int item = 0;
    std::function<int()> position = {};
    std::function<void(int)> choose = {};
};

// For a setting that counts the entries from 0.
template <class Field>
OptionChoice ChoiceFor(int combo, Field GeneralSettings::*setting) {
    return {combo, [=] { return static_cast<int>(gGeneralSettings.*setting) + 1; },
            [=](int position) {
                WritableGeneralSettings().*setting = static_cast<Field>(position - 1);
            }};
}

class OptionsPage : public DialogPanelBase {
 public:
    OptionsPage(HWND dialog, int dialogId, OptionsEditor& editor)
        : DialogPanelBase(dialog, dialogId), m_editor(editor) {}

    void ShowOptions();
    // At once what would otherwise happen two seconds after a wrong number was typed.
    void CorrectNumbers() { m_numbers.Correct(); }
    void EndTyping() { m_numbers.EndTyping(); }
    // Whether the options can be used together. If not, the person was told why.
    virtual bool CheckOptions() { return true; }

 protected:
    // Fills the lists and names the options.
    virtual void InitPage() = 0;
    // Everything that isn't in one of the tables.
    virtual void ShowOtherOptions() {}
    // Buttons. Take an undo point before changing anything, and call `OptionsChanged` after it.
    virtual void OnButton(int /*control*/) {}

    // What doesn't belong to an entry of a job, and can't be changed while one is edited.
    std::vector<int> m_notForJobs;
    std::vector<OptionSwitch> m_switches;
    std::vector<OptionChoice> m_choices;
    void SetNumbers(std::vector<NumberField> numbers);

    OptionsEditor& m_editor;

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnArrows(int arrows) override;
    bool OnTimer(uintptr_t id) override;
    bool Choose(const OptionChoice& choice);

    NumberFields m_numbers;
};

// In the order of their tabs.
std::unique_ptr<OptionsPage> MakeGeneralOptionsPage(HWND dialog, OptionsEditor& editor);
std::unique_ptr<OptionsPage> MakeAutoOptionsPage(HWND dialog, OptionsEditor& editor);
std::unique_ptr<OptionsPage> MakeColorOptionsPage(HWND dialog, OptionsEditor& editor);
std::unique_ptr<OptionsPage> MakeSpecialOptionsPage(HWND dialog, OptionsEditor& editor);

// Lets the person choose a folder in which files can be written. Empty when they cancel, or after a
// message when nothing can be written there. Ends with "/".
std::string ChooseWritableFolder(HWND owner, int titleId, const std::string& current);

// Into the field of a setting. False, after a message, when the path is too long for it.
bool StorePath(std::span<char> field, const std::string& path);

}  // namespace qm
