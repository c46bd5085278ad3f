// Builds the controls of a dialog from its template.
#pragma once

#include "platform/qt/dialog_template.h"
#include "platform/qt/layer.h"

namespace qm {

void BuildDialog(HWND dialog, const DialogTemplate& source);

}  // namespace qm
