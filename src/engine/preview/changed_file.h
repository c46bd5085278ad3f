// When the preview is read, the picture's file may have been changed by another program. The
// preview then brings the frames to it; whoever keeps more of them follows here.
#pragma once

namespace qm {

struct FramedPicture;

// Called afterwards; `before` is what the file was.
void SetFileChangeAction(void (*action)(const FramedPicture& before));

}  // namespace qm
