#include "windows/main/palette/densitometer_window.h"

#include "dialogs/densitometer_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_menu.h"
#include "windows/main/palette/palette_places.h"

namespace qm {
namespace {

constexpr int kMenuCommand = 10301;

}  // namespace

DensitometerWindow::DensitometerWindow(HWND owner)
    : DialogPanelBase(owner, dialogs::densitometer_window::kDialog) {}

bool DensitometerWindow::OnInitDialog() {
    m_page = std::make_unique<DensitometerPage>(m_window);
    if (!m_page->OpenAsPage()) return false;
    const SIZE size = SizeOfWindow(m_page->Window());
    const int margin = UnitsToPixels(m_window, kPageMargin);
    ResizeWindow(m_window, size.cx + 2 * margin, size.cy + 2 * margin);
    MoveWindowToRect(m_page->Window(), {margin, margin, margin + size.cx, margin + size.cy});
    ShowWindow(m_page->Window(), SW_SHOWNOACTIVATE);
    AddOwnWindow(m_window, {.hasMainKeys = true});
    return true;
}

void DensitometerWindow::PlaceWindow() {
    RestoreFreePlace(m_window, DialogPlace::kDensitometer, false);
}

bool DensitometerWindow::OnWindowPosChanged(const WINDOWPOS& place) {
    KeepPlace(DialogPlace::kDensitometer, place);
    return true;
}

bool DensitometerWindow::OnMouse(const MouseInput& mouse) {
    return AsksForPaletteMenu(mouse) && PostCommand(m_window, kMenuCommand);
}

bool DensitometerWindow::OnCommand(int control, int) {
    if (control == kMenuCommand) return m_page->ShowModelMenu();
    if (control != IDCANCEL && control != kCloseCommand) return false;
    ToggleDensitometerWindow();
    return true;
}

}  // namespace qm
