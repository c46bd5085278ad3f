// What the Options dialog changes as one piece: the general settings, and the frame that new frames
// are copies of, which follows some of them. The dialog keeps copies to go back to; one more copy
// is the step that undo takes.
#pragma once

#include "engine/frames/frame_settings.h"
#include "engine/settings/general_settings.h"

namespace qm {

struct OptionsBlock {
    GeneralSettings settings;
    FrameSettings newFrame;

    bool operator==(const OptionsBlock& other) const;
};

// Of this session.
OptionsBlock GetOptionsBlock();
void SetOptionsBlock(const OptionsBlock& block);

// Swapping exchanges the options with the copy, so swapping again goes forward.
void SaveOptionsSnapshot();
void SwapOptionsSnapshot();

}  // namespace qm
