// Dialogs open where they stood last time. Each has a slot in the table of remembered places
// (frames/view_records.h), which is kept in the application's store.
#pragma once

#include "engine/frames/view_records.h"
#include "platform/window.h"

namespace qm {

// Not a place: the dialog stands in the middle of the screen.
inline constexpr int kCenteredSlot = 99;

// At the start of the main window: the stored places or those of a first start, moved to screens
// that exist.
void LoadDialogPositions();
// Where the window stood last, all of it on the screen; its size stays.
void RestoreDialogPosition(HWND window, int slot);
// The same for a dialog that stands in the middle of another window at first.
void RestoreDialogPosition(HWND window, int slot, HWND middle);
// The same for a window that stands clear of the others at first (free_places.h).
void RestoreFreePlace(HWND window, int slot, bool isModal);

// Whether a person has moved the window. One that still stands where the program has put it is
// placed anew when it opens again, as other screens, scales and pictures ask for it.
bool IsDialogPlaceKnown(int slot);
// The program puts it there, whatever a person has chosen before.
void GiveDialogPlace(HWND window, int slot, POINT place);
// The window stands there now.
void RememberDialogPlace(int slot, const WINDOWPOS& place);

// Remembers the size of the preview in the main window for this kind of view.
void SaveMainWindowSize(const PreviewView& view);

}  // namespace qm
