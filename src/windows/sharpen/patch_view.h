// The two pictures of the sharpening dialog: the part of a patch that is seen at a zoom of 1 to 8,
// mirrored and turned as the preview is.
#pragma once

#include "engine/image/packed_bitmap.h"
#include "platform/window.h"

namespace qm {

class PatchView {
 public:
    static constexpr int kLargestZoom = 8;

    // Forgets the zoom.
    void Reset() { *this = {}; }
    int Zoom() const { return m_zoom; }
    // One step closer or further.
    void ChangeZoom(int step);
    // By pixels of the screen, as the picture lies there.
    void Move(int dx, int dy);

    // Fills the item; white where there is no picture.
    void Draw(const PackedDib& picture, HWND window, int item);

 private:
    int m_zoom = 1;
    // Of what is seen, from the middle of the picture on, in its pixels.
    double m_offsetX = 0;
    double m_offsetY = 0;
};

// The size of an item for a picture that isn't turned yet.
SIZE GetUnturnedItemSize(HWND window, int item);

}  // namespace qm
