// The timers of dialogs. Each has a number of its own, since a dialog may have several, and those
// of its base classes.
#pragma once

#include <cstdint>

namespace qm {

enum DialogTimer : uintptr_t {
    kHelpLineTimer = 5000,  // the text about what is under the mouse
    kFieldTimer,            // corrects typed numbers
    kCorrectionTimer,       // the same for fields that depend on each other
    kTypingTimer,           // takes a typed number
    kAltTimer,              // "Reset" reads "Reset All" while Alt is held
    kChannelKeyTimer,       // Alt shows other channels
    kCursorTimer,           // the cursor follows the keys
    kStepTimer,             // goes on while a button is held
    kDragTimer,             // scrolls while the mouse drags beyond an edge
    kCouplingTimer,         // moves what belongs together
    kFollowTimer,           // looks what has happened in other windows
    kWatchTimer,            // looks what a tool or the preview does
    kOutlineTimer,          // the frames on the preview
    kPreviewTimer,          // a new preview after the last change
    kStateTimer,            // what a job may do now
    kServerTimer,           // looks into the hot folders
    kDialogTimer,           // whether another library has closed its dialog
    kCardTimer,             // memory cards that come and go
    kRunTimer,              // the next step of the assistant
    kScrollTimer,           // the credits
};

}  // namespace qm
