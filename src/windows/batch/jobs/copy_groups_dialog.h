// Asks which settings of the edited entry other entries of the job get.
#pragma once

#include <optional>

#include "engine/batch/jobs/entry_groups.h"
#include "platform/window.h"

namespace qm {

// Remembers the choice. Nothing when the person cancelled.
std::optional<EntryGroupChoice> AskEntryGroups(HWND owner);

}  // namespace qm
