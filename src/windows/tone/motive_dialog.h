// The dialog in which people make motives of their own, and the list of all motives.
#pragma once

#include "platform/window.h"

namespace qm {

// Built-in ones, "user defined..." and those that people have stored, in the order of their
// indexes.
void FillMotivePresetCombo(HWND window, int combo);

// The motive that was chosen, or `kUserDefinedMotive` when the person chose none.
int RunMotiveDialog(HWND owner);

}  // namespace qm
