// The size of the preview in the main window. The preview always has the proportions of the picture
// that it shows; the window follows it where the desktop lets it, and where it doesn't (a maximised
// window), the preview stands in the middle of the free room.
#pragma once

#include "engine/frames/view_records.h"
#include "windows/kit/main_window/main_window.h"

namespace qm {

// Places the preview and what surrounds it in the main window as it is now.
void LayoutMainWindow();

// Gives the main window the proportions of the part that the preview is about to show, and the
// share of the screen that a person has given to zoomed previews before.
void FitWindowToZoom();
// As large as the screen allows.
void MaximisePreviewArea();
// Smaller if it doesn't fit the screen any more.
void FitWindowToScreen();

// Under which the size of the preview is remembered.
PreviewView CurrentPreviewView();

// A person is dragging an edge (WMSZ_...) of the main window: gives the window the size at which
// the picture fills it.
void FitWindowToPreviewAspect(int edge, RECT& window);

// What the window needs around the preview, in device pixels.
struct PreviewSurround {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
    SIZE smallest;  // of the preview
};
// The same for a picture of these proportions (height / width), inside `screen`.
RECT FitWindowToProportions(const RECT& window, int edge, double proportions,
                            const PreviewSurround& surround, const RECT& screen);

}  // namespace qm
