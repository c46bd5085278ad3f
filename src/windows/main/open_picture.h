// Puts another picture in the place of the current one while the main window is open. What the
// person has done with the old one is stored first and comes back with it.
#pragma once

#include <optional>
#include <string>

#include "windows/kit/main_window/main_window.h"

namespace qm {

struct ModeSwitch {
    std::string path = {};     // empty: the person chooses one
    bool isFromAlbum = false;  // the light table opens again when its frames are saved
};
SwitchResult SwitchMode(const ModeSwitch& request);

// Turns the current picture as the person has turned it since it was opened, on the light table or
// in another program; true when it did. Windows aren't told.
bool TakeOverWaitingTurn();

// After the preview of the current picture couldn't be read and the person was told: brings back
// the picture that was open before. One that was never shown also leaves the list.
void LeaveUnreadablePicture();

}  // namespace qm
