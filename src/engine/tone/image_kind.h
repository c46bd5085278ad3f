// Takes the tones of a frame from colour to grey and back, since each keeps its own. For frames
// that change where nobody sees it: in a job their files would come out flat.
#pragma once

#include <cstdint>

namespace qm {

struct FrameSettings;

// Grey gets the tones of green, which holds most of the lightness.
void CopyTones(const FrameSettings& from, FrameSettings& to);

// What the frame has from when it was of that kind stays.
void ChangeImageKind(FrameSettings& frame, int32_t kind);

}  // namespace qm
