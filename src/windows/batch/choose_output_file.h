// Where the person says in which folder, under which names and as which type files are written: the
// file of one frame, or the names of a whole batch.
#pragma once

#include <optional>

#include "engine/formats/output_types.h"
#include "platform/window.h"

namespace qm {

// For the current frame, or in batch mode for all of them. Remembers the choice, which
// `ReadOutputLocation` then answers. Whoever doesn't want to replace files goes on choosing. False
// when the person cancelled.
bool ChooseOutputFile(HWND owner, std::optional<OutputType> only = {});

}  // namespace qm
