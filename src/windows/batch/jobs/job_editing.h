// An entry of the open job can be worked on with all tools of the main window, which then shows its
// picture with its frame. Afterwards the main window has again what it had.
#pragma once

#include <cstddef>
#include <optional>

#include "engine/batch/jobs/job_entry.h"

namespace qm {

bool IsEditingJobEntry();
// Its place in the job; nothing while none is edited.
std::optional<size_t> GetEditedEntry();

// False, and nothing changed, when its picture can't be opened, which a message says, or when the
// person is asked about the changes of the entry edited so far and goes on with that.
bool StartEditingEntry(size_t entry);
// The edited entry as the main window has it now.
JobEntry GetEditedState();
// What the button "Save" does.
void WriteBackEditedEntry();
// Asks about changes and gives the main window back, unless the person goes on with the entry.
void AskAndEndEditing();
// At the end of the program, which may come from elsewhere: what is saved then is the person's own.
void EndEditingEntry();

}  // namespace qm
