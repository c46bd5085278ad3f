// Asks how frames and files that come into a job are to be processed: with which settings, and what
// is measured in each picture when the job runs.
#pragma once

#include <optional>

#include "engine/frames/frame_settings.h"
#include "platform/window.h"

namespace qm {

struct ProcessingOptions {
    // Of the chosen settings set, else the defaults.
    FrameSettings frame;
    int32_t set = 0;  // its id
    bool adjusts = true;
    bool findsFrame = false;
    bool isNegative = false;
    // Of each file, in place of the set's.
    bool keepsResolution = true;
    uint8_t motive = 0;
};
enum class AddedKind {
    kFrames,          // of the open picture; without a set they keep their settings
    kDroppedFrame,    // keeps them in any case
    kPictures,        // files, of which only the pixels count
    kEditedPictures,  // the same; the person is told that frames and corrections don't come along
};
// Nothing when the person cancelled.
std::optional<ProcessingOptions> AskProcessingOptions(HWND owner, AddedKind kind);

}  // namespace qm
