// Puts another picture in the place of the current one while the main window is open. What the
// person has done with the old one is stored first and comes back with it.
#pragma once

#include <optional>
#include <string>

#include "pipeline/source_list.h"

namespace qm {

struct ModeSwitch {
    SourceListEntry entry;         // also with the special numbers of pipeline/source_session.h
    bool forgetsSettings = false;  // begins as if the picture had never been opened
    // As the picture is to stand, for callers that know it: turned a quarter, after the mirrors.
    struct Turn {
        bool swapAxes = false;
        bool mirrorX = false;
        bool mirrorY = false;
    };
    std::optional<Turn> turn = {};
};
enum class SwitchResult {
    kFailed,    // the old picture is still there
    kKept,      // the person has chosen no other one
    kSwitched,  // its preview is being read, or was found
};
SwitchResult SwitchMode(const ModeSwitch& request);

// Adds the file to the pictures used last and switches to it.
SwitchResult OpenPicture(const std::string& path);

}  // namespace qm
