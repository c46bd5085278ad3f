// The titles of the main window and the control palette.
#pragma once

namespace qm {

// Names the program, and in the main window's title the picture and the channels that are shown.
void ShowWindowTitles();

}  // namespace qm
