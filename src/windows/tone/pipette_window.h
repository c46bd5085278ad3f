// The window that shows the colours under the fixed pipettes, before and after the corrections.
#pragma once

namespace qm {

// Shows it while a pipette is set, else closes it. To be called after pipettes came or went.
void OpenFixedPipetteDialog();

}  // namespace qm
