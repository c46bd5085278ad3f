// For tests of what other tests replace: the file dialogs and the trash of the desktop.
#pragma once

namespace qm::test {

// The next file dialog really opens, and gets these characters one after the other, as from `Type`.
void TypeIntoFileDialog(const char* utf8);
// Until the end of the test. It lies in the folder that XDG_DATA_HOME names.
void UseTrashOfDesktop();

}  // namespace qm::test
