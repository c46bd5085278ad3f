#include "windows/main/palette/palette_page.h"

#include "engine/base/geometry/rects.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/window_places.h"

namespace qm {

SIZE SizeOfWindow(HWND window) {
    RECT rect;
    GetWindowRect(window, &rect);
    return {GetRectWidth(rect), GetRectHeight(rect)};
}

bool PalettePanel::ShowHelp() const {
    if (!IsWindowVisible(m_window) || !IsPointInItem(m_window, 0, GetCursorPos())) return false;
    UpdateHelpLine(m_window, m_pageId);
    return true;
}

void PalettePanel::OnInitDone() {
    // The window around the pages writes the help line for all of them.
    KillTimer(m_window, kHelpLineTimer);
}

}  // namespace qm
