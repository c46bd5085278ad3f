// The question whose frames they are, when the file of a picture has changed since a person worked
// on it.
#pragma once

#include <string>

#include "platform/window.h"

namespace qm {

// For `SessionView::KeepsFrames`. Asks once about each file, or about all that are in its folder.
// What is scanned or edited after the answer is asked about anew.
bool AskWhetherToKeepFrames(HWND owner, const std::string& path);

}  // namespace qm
