// Pop-up menus and accelerator tables. A menu is built by the program, shown with TrackPopupMenu
// and destroyed by its maker together with its submenus.
#pragma once

#include <span>

#include "platform/window.h"

namespace qm {

inline constexpr int MF_STRING = 0, MF_BYCOMMAND = 0, MF_ENABLED = 0, MF_UNCHECKED = 0,
                     MF_GRAYED = 0x0001, MF_CHECKED = 0x0008, MF_BYPOSITION = 0x0400,
                     MF_SEPARATOR = 0x0800;

HMENU CreatePopupMenu();
bool DestroyMenu(HMENU menu);
// "\t" in a text separates the key shown at the right.
bool AppendMenu(HMENU menu, unsigned flags, int command = 0, std::string_view text = {});
bool AppendMenu(HMENU menu, HMENU submenu, std::string_view text, unsigned flags = 0);
int CheckMenuItem(HMENU menu, int item, unsigned flags);  // answers the flags before, or -1
bool CheckMenuRadioItem(HMENU menu, int first, int last, int checked, unsigned flags);
bool SetMenuItemBitmap(HMENU menu, int item, unsigned flags, HBITMAP bitmap);
std::string GetMenuString(HMENU menu, int item, unsigned flags);

inline constexpr int TPM_BOTTOMALIGN = 0x20, TPM_RIGHTBUTTON = 2, TPM_NONOTIFY = 0x80,
                     TPM_RETURNCMD = 0x100;
// With TPM_RETURNCMD answers the chosen command (0: none); else the owner gets WM_COMMAND.
int TrackPopupMenu(HMENU menu, unsigned flags, int screenX, int screenY, HWND owner);

// Our own one, FREPEAT: the command goes on while the key is held. All others are given once for
// each press.
inline constexpr int FVIRTKEY = 1, FSHIFT = 4, FCONTROL = 8, FALT = 16, FREPEAT = 32;
struct ACCEL {
    uint8_t fVirt = FVIRTKEY;
    uint16_t key = 0;  // VK_..., a letter or a digit
    uint16_t cmd = 0;
};
HACCEL CreateAcceleratorTable(std::span<const ACCEL> keys);
// True when the message was a key of the table; the window has got its WM_COMMAND then (with
// notification code 1).
bool TranslateAccelerator(HWND window, HACCEL table, const MSG& message);

}  // namespace qm
