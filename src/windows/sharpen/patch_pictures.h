// The two pictures of the sharpening dialog: a patch of the image as it is, and with the filter of
// the frame. Both show the same part at a zoom of 1 to 8, mirrored and turned as the preview is.
#pragma once

#include "engine/image/image_error.h"
#include "engine/preview/sharpen_patch.h"
#include "platform/window.h"
#include "windows/kit/dialogs/input.h"

namespace qm {

class PatchPictures {
 public:
    // The items of the dialog on which they are drawn.
    void Attach(HWND window, int before, int after);

    // As large as the items are now. After an error the old patch is gone.
    ImageError Read(const DoublePoint& centre);
    void Forget() { m_patch = {}; }
    const SharpenPatch& Patch() const { return m_patch; }
    const DoublePoint& Centre() const { return m_centre; }
    // After the person has changed the size of the dialog.
    bool HaveNewSize() const;

    // Computes both for the settings of the current frame.
    void Update() { Render(true); }
    void Draw();
    int Zoom() const { return m_zoom; }
    // One step closer or further.
    void ChangeZoom(int step);
    // Shows the middle of the patch, pixel for pixel.
    void ResetZoom();

    // For the dialog's operations of these names. With Shift the mouse moves the pictures, else the
    // second one loses its filter while the button is held.
    bool OnSetCursor() const;
    bool OnMouse(const MouseInput& mouse);

 private:
    bool IsMouseOn(int item) const;
    void Render(bool filters);
    void DrawPicture(const PackedDib& picture, int item);
    void FollowMouse(HWND item);
    // By pixels of the screen, as the pictures lie there.
    void Move(int dx, int dy);

    HWND m_window = {};
    int m_beforeItem = 0;
    int m_afterItem = 0;

    SharpenPatch m_patch;
    DoublePoint m_centre;
    SIZE m_size;  // of the items when it was read
    PackedDib m_before;
    PackedDib m_after;

    int m_zoom = 1;
    // Of what is seen, from the middle of the patch on, in its pixels.
    double m_offsetX = 0;
    double m_offsetY = 0;
};

}  // namespace qm
