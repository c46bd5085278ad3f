// The module's `SessionView`: it runs the main window, and tells every window that shows something
// of the session when that has changed. Those windows derive from `SessionView` too, override the
// changes they care about, and add themselves while they are open.
#pragma once

#include "pipeline/session_view.h"

namespace qm {

void AddSessionWindow(SessionView* window);
void RemoveSessionWindow(SessionView* window);

// Loading the module does this; programs that link it may call it earlier. Installs the view, the
// alerts and the progress windows, and chooses the language of the desktop.
void InstallWindows();

}  // namespace qm
