// The light table: one window in which a person browses folders as thumbnails, keeps albums and
// looks closer at pictures. It stands in place of all other windows of the program until a picture
// is opened or the person goes back. What other rooms ask of it is here; each call does nothing
// while it was never opened.
#pragma once

#include "platform/window.h"

namespace qm {

bool IsLightTableVisible();
void ShowLightTable();
// Brings the other windows back. False when it has to stay, because pictures are still copied.
bool CloseLightTable();
bool CanCloseLightTable();
// What its button in the main window does.
void ToggleLightTable();
// At the end of the main window: stores how it was left, and ends all its work.
void DestroyLightTable();

}  // namespace qm
