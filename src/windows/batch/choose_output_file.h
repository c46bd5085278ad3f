// Where the person says in which folder, under which names and as which type files are written: the
// file of one frame, or the names of a whole batch.
#pragma once

#include <optional>

#include "engine/formats/output_types.h"
#include "engine/frames/frame_settings.h"
#include "platform/window.h"

namespace qm {

// For the current frame, or in batch mode for all of them. Remembers the choice, which
// `ReadOutputLocation` then answers. False when the person cancelled.
bool ChooseOutputFile(HWND owner, std::optional<OutputType> only = {});
// For a person who doesn't want to replace the chosen file: that name is another picture's.
// `before` is the current frame as it was before the choice.
void TakeBackOutputName(const FrameSettings& before);

}  // namespace qm
