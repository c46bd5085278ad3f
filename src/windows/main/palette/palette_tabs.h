// The tabs of the control palette and the pages behind them. All pages are as wide as the widest
// one, and the palette is as high as the shown one needs it, or collapsed to its buttons. The
// densitometer is the last page, or has a window of its own.
#pragma once

#include <array>
#include <memory>

#include "platform/window.h"
#include "windows/main/palette/densitometer_window.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_densitometer.h"
#include "windows/main/palette/palette_frame_page.h"
#include "windows/main/palette/palette_general_page.h"

namespace qm {

class PaletteTabs {
 public:
    // Once the palette has its controls. False when a page couldn't be made.
    bool Open(HWND palette);
    // Remembers where the densitometer is.
    void Close();

    void Show(PalettePage page);
    // After a person has chosen a tab.
    void ShowChosen();
    void HidePages();  // until then
    void ToggleCollapse();
    void ToggleDensitometer();
    // What is shown, as `PalettePanel` does.
    void Refresh();
    void FillLists();
    // In the help line. False when the mouse is over none of the pages.
    bool ShowHelp() const;

    FramePage* Frame() const { return m_frame.get(); }
    DensitometerPage* Densitometer() const {
        return m_floating ? &m_floating->Page() : m_docked.get();
    }
    HWND FloatingWindow() const { return m_floating ? m_floating->Window() : HWND(); }
    // Over the readings of the densitometer. False when the mouse is elsewhere.
    bool ShowModelMenu() { return m_docked && m_docked->ShowModelMenu(); }

 private:
    // Whether the densitometer is a page of the palette, as the application's store remembers it.
    struct PaletteInfo {
        uint8_t reserved0 = 1;
        uint8_t reserved1 = 1;
        uint8_t isDocked = 1;  // below the palette stands the Picture Settings panel
    };
    static_assert(sizeof(PaletteInfo) == 3);

    std::array<PalettePanel*, 3> Pages() const {
        return {m_general.get(), m_frame.get(), m_docked.get()};
    }
    // Null while the palette is folded.
    PalettePanel* ChosenPage() const;
    void OpenDensitometer();
    RECT PlaceOfPages() const;
    void FitWidth();
    void FitHeight();
    void GrowAboveButtons(int change);

    HWND m_palette;
    std::unique_ptr<GeneralPage> m_general;
    std::unique_ptr<FramePage> m_frame;
    std::unique_ptr<DensitometerPage> m_docked;
    std::unique_ptr<DensitometerWindow> m_floating;
    PaletteInfo m_info;
    int m_collapsedBy = 0;  // pixels that the palette has become lower
};

}  // namespace qm
