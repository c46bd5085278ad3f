// Presets that a tool keeps in the application's store, offered as a list or as the menu of a
// button. Behind the presets stand entries that delete and save some, and in a list those of the
// tool, such as "Import...".
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/bytes/four_char_code.h"
#include "platform/window.h"

namespace qm {

struct PresetSource {
    FourCharCode type = 0;
    uint32_t size = 0;         // of a record; those of another size aren't listed
    int32_t lowestId = 0;      // nor those below
    int32_t firstOwnId = 0;    // below: presets of the program, which can't be deleted
    int proposedName = 0;      // text
    bool numbersNames = true;  // a number follows that text: the id without `numberBase`
    int32_t numberBase = 0;
    int nameQuestion = 0;  // text

    // Whether the present settings are those of a preset.
    std::function<bool(std::span<const uint8_t>)> isCurrent;
    std::function<void(std::span<const uint8_t>)> apply;
    // The present settings as a preset.
    std::function<std::vector<uint8_t>()> record;
};

// For `record`, where the settings themselves are what is stored.
template <class Settings>
std::vector<uint8_t> MakePresetRecord(const Settings& settings) {
    const std::span<const uint8_t> bytes = RecordBytes(settings);
    return {bytes.begin(), bytes.end()};
}

class PresetBox {
 public:
    struct Entry {
        int text = 0;
        std::function<void()> choose;
    };
    struct Texts {
        int remove = 0;
        int save = 0;
    };
    // `lastEntries` stand behind all others, after a line, which only an owner-drawn list shows.
    void Attach(HWND dialog, int list, PresetSource source, Texts texts,
                std::vector<Entry> furtherEntries = {}, std::vector<Entry> lastEntries = {});

    // After the stored presets have changed.
    void Fill();
    // Selects the preset with the present settings; without one "Save...".
    void ShowCurrent();
    // What the person has selected. `apply` shows its change itself.
    void HandleChoice();

 private:
    HWND m_dialog;
    int m_list = 0;
    PresetSource m_source;
    std::vector<Entry> m_entries;  // behind the presets; the line has no text
    int m_save = 0;                // which of them is "Save...", counted from 1
};

// Opens the menu at the right edge of a button. False when the settings are as before.
bool ChooseFromPresetMenu(HWND dialog, int button, const PresetSource& source,
                          PresetBox::Texts texts);

}  // namespace qm
