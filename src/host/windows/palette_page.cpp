/*
 * Connects a palette page to the command table and the shared help line, and passes the drawing of
 * its icon lists on.
 */
#include "host/windows/palette_page.h"

#include "host/windows/commands.h"
#include "ui/windows/help_texts.h"
#include "ui/windows/icon_items.h"
#include "ui/windows/window_places.h"

namespace qm {

// False, with the help line untouched, when the page is hidden or the cursor is elsewhere.
bool PalettePanel::ShowHelp() const {
    if (!IsWindowVisible(m_window) || !IsPointInItem(m_window, 0, GetCursorPos())) return false;
    UpdateHelpLine(m_window, m_pageId);
    return true;
}

void PalettePanel::OnInitDone() {
    // The window around the pages writes the help line for all of them.
    KillTimer(m_window, kHelpLineTimer);
    GreyUnavailableCommands(m_window);
}

bool PalettePanel::OnNotify(int, NMHDR* header) {
    // Must come first: `ExplainUnavailableCommand` builds its message around the text supplied
    // here.
    SupplyTooltipText(m_pageId, m_window, header);
    ExplainUnavailableCommand(header);
    return true;
}

// Owner-drawn controls send these two messages to their parent; others are answered with 0.
intptr_t PalettePanel::OnMessage(unsigned message, uintptr_t, intptr_t lParam) {
    switch (message) {
        case WM_MEASUREITEM:
            return MeasureIconComboItem(reinterpret_cast<MEASUREITEMSTRUCT*>(lParam));
        case WM_DRAWITEM:
            return DrawIconComboItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
        default:
            return 0;
    }
}

}  // namespace qm
