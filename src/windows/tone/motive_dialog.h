// The dialog in which people make motifs of their own, and the list of all motifs.
#pragma once

#include "platform/window.h"

namespace qm {

// Built-in ones, "user defined..." and those that people have stored, in the order of their
// indexes. The first can be greyed, where only own ones make sense.
void FillMotivePresetCombo(HWND window, int combo, bool greysBuiltIns = false);

// The motif that was chosen, or `kUserDefinedMotif` when the person chose none.
int RunMotiveDialog(HWND owner);

}  // namespace qm
