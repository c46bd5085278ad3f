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
// What a window does that was moved: it opens there next time.
void RememberDialogPlace(int slot, const WINDOWPOS& place);
// Moves the window to the slot's place; its size stays.
void RestoreDialogPosition(HWND window, int slot);
// False until a person has moved the dialog.
bool IsDialogPlaceKnown(int slot);
// The same for a dialog that stands in the middle of another window at first.
void RestoreDialogPosition(HWND window, int slot, HWND middle);

// Remembers the size of the preview in the main window for this kind of view.
void SaveMainWindowSize(const PreviewView& view);

}  // namespace qm
