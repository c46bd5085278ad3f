// Keeps characters that other systems refuse in file names out of the fields in which parts of
// names are typed.
#pragma once

#include "platform/window.h"

namespace qm {

// For an edit field or a combo box with one. A refused key beeps; text is cleaned in the clipboard
// before it is pasted.
void GuardFileNameEdit(HWND edit);

}  // namespace qm
