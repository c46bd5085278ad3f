// The size of the preview in the main window. The preview always has the proportions of the picture
// that it shows; the window follows it where the desktop lets it, and where it doesn't (a maximised
// window), the preview stands in the free room.
#pragma once

#include "settings/view_records.h"

namespace qm {

// Places the preview and what surrounds it in the main window as it is now.
void LayoutMainWindow();

// Gives the main window the size that it had with pictures like this one, else a comfortable one.
void ResizePreviewArea();
// As large as the screen allows.
void MaximisePreviewArea();

// Under which the size of the preview is remembered.
PreviewView CurrentPreviewView();

}  // namespace qm
