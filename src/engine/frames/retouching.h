// What frames have in the store of their picture: marks around red eyes ("MRER", by name) and
// cloned pixels ("PCLF", see cloning_record.h). A record that a frame names is never changed but
// replaced by a new one, so that Undo, and other frames that name it, keep theirs.
#pragma once

#include <memory>
#include <string>

#include "engine/frames/frame_list.h"
#include "platform/base/types.h"

namespace qm {

class Region;

// Line art has no tones for it, and unprocessed images are delivered as they were scanned.
bool CanBeRetouched(const FrameSettings& frame);

// For frames that go to another picture, whose store has other records.
void ForgetRetouching(FrameSettings& frame);
// The same where only the records are missing: images of such frames would be refused.
void ForgetMissingRetouching(FrameList& frames);
// Gives a frame that takes over all settings of another one its own marks and cloned pixels back.
void KeepRetouching(const FrameSettings& own, FrameSettings& frame);

// The marks in the pixels of the whole image. Null: the frame has none, or their record is missing.
std::shared_ptr<const Region> LoadRedEyes(const FrameSettings& frame, SIZE imageSize);
// For a tool that is about to change the marks: stores them again and answers the new name. Empty
// without marks.
std::string CopyRedEyes(const std::string& name);

}  // namespace qm
