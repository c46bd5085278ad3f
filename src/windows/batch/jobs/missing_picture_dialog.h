// Asks for a picture that a saved job names and that isn't there any more.
#pragma once

#include <string>

#include "engine/batch/jobs/jobs_folder.h"
#include "platform/window.h"

namespace qm {

MissingPicture RunMissingFileDialog(HWND owner, const std::string& path);

}  // namespace qm
