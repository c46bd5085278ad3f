// The list with the presets of the light table's arrangement, and its two buttons. It selects the
// preset that describes the window as it is.
#pragma once

#include <functional>
#include <vector>

#include "engine/lighttable/light_table_records.h"
#include "windows/kit/controls/icon_items.h"

namespace qm {

class LayoutPresets {
 public:
    struct Events {
        std::function<LightTableLayout()> present;  // how the window is arranged
        std::function<void(const LightTableLayout&)> arrange;
    };
    LayoutPresets(HWND window, Events events);

    void SelectMatching();
    // Answers whether it was a control of the list.
    bool HandleCommand(int control, int notification);

 private:
    void Fill();
    const LayoutPreset* Selected() const;
    void ApplySelected() const;
    void Save();
    void DeleteSelected();

    HWND m_window;
    Events m_events;
    std::vector<LayoutPreset> m_presets;  // in the order of the list
    std::vector<IconListEntry> m_looks;
};

}  // namespace qm
