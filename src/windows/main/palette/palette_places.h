// How the palette and the panels stand beside the main window: in a column left of it, or inside of
// it when it is maximised. Who has moved them finds them where they were.
#pragma once

#include "platform/window.h"
#include "windows/kit/places/dialog_places.h"

namespace qm {

// When the palette has opened: gives the main window its place beside it, unless a person has
// chosen one where the tools can be seen. On a desktop of another scale they may not be.
void PlaceMainWindowBesidePalette();
// Opens the Picture Settings panel, or brings it up to date, for the present picture.
void ShowPictureSettingsPanel();
// After the palette, or what stands in place of it, has another size or place.
void PlacePictureSettings();
// A maximised main window leaves them no room beside it: they move into it, right of its tools, and
// back to their own places afterwards.
void FollowMaximisedWindow(bool isMaximised);
// Where the room begins that they leave in the maximised window, in its client area; 0: they lie
// elsewhere.
int GetPaletteRight();
// Stores where the window stands; that inside a maximised window isn't the place to remember.
void KeepPlace(DialogPlace dialog, const WINDOWPOS& place);

}  // namespace qm
