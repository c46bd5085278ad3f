// The dialog of negatives: which film it is, how it was exposed, what the film holds, and its
// curves. It stands open beside the main window as long as the session takes pictures for
// negatives.
#pragma once

namespace qm {

// Opens or closes the dialog, as the preferences say. Without a main window it does nothing.
void ShowOrHideNegativeDialog();
void DestroyNegativeDialog();

}  // namespace qm
