// Where the person says in which folder, under which names and as which type files are written: the
// file of one frame, or the names of a whole batch, made of words and counters.
#pragma once

#include <optional>
#include <string>

#include "batch/file_name_template.h"
#include "batch/output_types.h"
#include "platform/window.h"

namespace qm {

// For the current frame, or in batch mode for all of them. Remembers the choice, which
// `ReadOutputLocation` then answers. False when the person cancelled.
bool ChooseOutputFile(HWND owner, std::optional<OutputType> only = {});

// The names of a batch. `options` has the full path as its name. False, and nothing changed, when
// the person cancelled.
bool RunSaveDialog(HWND owner, const std::vector<OutputTypeEntry>& types, const std::string& folder,
                   BatchNamingOptions& options);

}  // namespace qm
