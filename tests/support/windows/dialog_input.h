// What a person does with the controls of a dialog, for tests.
#pragma once

#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/dialog_items.h"

namespace qm::test {

inline void ClickItem(HWND dialog, int item) { Click(GetDlgItem(dialog, item)); }

// Goes into the field and types in place of what stands there.
inline void TypeInto(HWND dialog, int edit, const char* text) {
    FocusItemAndSelect(dialog, edit);
    Type(GetDlgItem(dialog, edit), text);
}

// An entry of a combo box. Positions count from 1.
inline void ChooseEntry(HWND dialog, int combo, int position) {
    ComboSelect(dialog, combo, position);
    SendMessage(dialog, WM_COMMAND, MAKELONG(combo, CBN_SELCHANGE));
}
inline void ChooseEntry(HWND dialog, int combo, std::string_view text) {
    ChooseEntry(dialog, combo, ComboFindText(dialog, combo, text));
}

// To a position, and the mouse lets go there.
inline void SlideTo(HWND dialog, int slider, int position) {
    SetTrackbarPos(dialog, slider, position);
    for (const uintptr_t code : {TB_THUMBPOSITION, TB_ENDTRACK})
        SendMessage(dialog, WM_HSCROLL, code, GetDlgItem(dialog, slider).Param());
}

// Tabs count from 0.
inline void ClickTab(HWND dialog, int tabs, int tab) {
    RECT place;
    SendDlgItemMessage(dialog, tabs, TCM_GETITEMRECT, static_cast<uintptr_t>(tab), &place);
    Click(GetDlgItem(dialog, tabs),
          {(place.left + place.right) / 2, (place.top + place.bottom) / 2});
}

}  // namespace qm::test
