// "Exif Info": everything that cameras and programs noted in picture files, file by file.
#pragma once

#include <string>
#include <vector>

#include "platform/window.h"

namespace qm {

// Does nothing without files.
void RunExifDialog(HWND owner, const std::vector<std::string>& files);

}  // namespace qm
