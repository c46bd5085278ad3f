// Entries of combo boxes and lists that the program draws itself: greyed, bold or italic ones,
// separators, marks and small pictures. The look of a combo entry stands in its item data, and
// `DialogPanelBase` draws it. A dialog with a list of such entries answers `OnMeasureItem` and
// `OnDrawItem` with the functions below.
#pragma once

#include "platform/controls.h"
#include "platform/gdi.h"
#include "windows/kit/controls/combo_boxes.h"

namespace qm {

// Bits of the item data beside `kComboGreyedBit`.
inline constexpr uint32_t kItemItalic = 0x20000;
inline constexpr uint32_t kItemBold = 0x40000;
inline constexpr uint32_t kItemLine = 0x80000;      // a separating line in place of the text
inline constexpr uint32_t kItemMark = 0x100000;     // bits 0-3: 0 blank, 1 "*"
inline constexpr uint32_t kItemPicture = 0x200000;  // bits 4-11: which of the small pictures
// What separates groups of entries.
inline constexpr uint32_t kComboSeparator = kComboGreyedBit | kItemLine;

// The entry of a list box points to this with its item data.
struct IconListEntry {
    HBITMAP icon = {};
    int indent = 0;      // device pixels
    uint32_t flags = 0;  // the bits above, without marks and pictures
};

// The look belongs to the caller. Lines and entries count from 0.
void SetLineLook(HWND window, int list, int line, const IconListEntry* look);
void SetEntryLook(HWND window, int combo, int entry, const IconListEntry* look);
bool MeasureIconComboItem(MEASUREITEMSTRUCT* measure);
bool DrawIconComboItem(const DRAWITEMSTRUCT& draw);
bool MeasureIconListItem(MEASUREITEMSTRUCT* measure);
bool DrawIconListItem(const DRAWITEMSTRUCT& draw);

}  // namespace qm
