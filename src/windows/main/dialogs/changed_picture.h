// The question whose frames they are, when the file of a picture has changed since a person worked
// on it.
#pragma once

#include <string>

#include "platform/window.h"

namespace qm {

// For `SessionView::KeepsFrames`. An answer for the other pictures in the folder, too, holds until
// the program ends.
bool AskWhetherToKeepFrames(HWND owner, const std::string& path);

}  // namespace qm
