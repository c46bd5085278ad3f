// A batch of frames goes to the host one frame for each acquisition. Between them the stores
// remember where it stands, so a batch also goes on when the host loads the module anew.
#pragma once

#include <optional>

#include "engine/frames/frame_settings.h"

namespace qm {

struct FrameBatchStep {
    FrameSettings frame;
    int number = 1;  // from 1
    int total = 1;
};

// Lets the next acquisition begin with the frame at a position (from 1) of the stored frame list.
bool StoreNextBatchFrame(int number);
// Of both kinds of originals. The next acquisition begins with the main window.
void ForgetFrameBatch();
bool IsFrameBatchPending();
// Takes the next frame out of the batch and leaves the one after it, if any, pending. Also goes
// back to the kind of original of the batch. Nothing when the store holds no usable frame there, or
// can't be written: the same frame would come again and again.
std::optional<FrameBatchStep> TakeNextBatchFrame();

}  // namespace qm
