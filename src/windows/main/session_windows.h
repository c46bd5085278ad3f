// The module's `SessionView`: it runs the main window, and tells every window that shows something
// of the session when that has changed (`AddSessionWindow`).
#pragma once

#include "engine/source/session_view.h"
#include "windows/kit/main_window/main_window.h"

namespace qm {

// Loading the module does this; programs that link it may call it earlier. Installs the view, the
// alerts and the progress windows, and chooses the language of the desktop.
void InstallWindows();

}  // namespace qm
