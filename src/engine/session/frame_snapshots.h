// Copies of the current settings that a tool takes when it opens: to compare with, to go back to on
// Cancel, and for undo. Swapping exchanges the current state with the copy, so swapping again goes
// forward. All belong to the thread of the windows.
#pragma once

#include <functional>
#include <memory>

#include "engine/frames/frame_settings.h"
#include "engine/frames/frame_uses.h"

namespace qm {

// The current frame with the master tone record and the selected channels.
void SaveFrameSnapshot();
// The same with all other frames: before frames are added, removed or replaced.
void SaveFrameListSnapshot();
// Of either kind.
void SwapFrameSnapshot();
const FrameSettings& FrameSnapshot();
// Changes the frames that a swap brings back, where Undo must not take the change away from them.
void ChangeFrameSnapshot(const std::function<void(FrameSettings&)>& change);

// The same together with the locks of the tone points.
void SaveFrameSnapshotEx();
void SwapFrameSnapshotEx();

// The frame and the master tone record together with the frame's stored selection mask. False when
// the mask couldn't be written: then nothing was exchanged.
bool SaveFrameSnapshotWithMask();
bool SwapFrameSnapshotWithMask();

// Puts all copies aside and brings them back when it ends, for work with another picture.
class SnapshotsAside {
 public:
    SnapshotsAside();
    ~SnapshotsAside();
    SnapshotsAside(const SnapshotsAside&) = delete;
    SnapshotsAside& operator=(const SnapshotsAside&) = delete;
    void ShowFrames(const UseVisit& visit) const;

 private:
    struct Copies;
    std::unique_ptr<Copies> m_copies;
};

// The settings of the selective conversion to grey.
void SaveGreyMatrixSnapshot();
void SwapGreyMatrixSnapshot();

}  // namespace qm
