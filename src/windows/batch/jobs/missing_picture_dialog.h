// Asks for pictures that a job names and that aren't there any more.
#pragma once

#include "engine/batch/jobs/jobs_folder.h"
#include "platform/window.h"

namespace qm {

// For one search: after "Cancel" it asks for no further ones.
AskForPicture AskForMissingPictures(HWND owner);

}  // namespace qm
