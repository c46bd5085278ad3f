// Strips with small triangles that stand below or above a picture of levels, such as a histogram,
// each at its level. A person drags them.
#pragma once

#include <span>

#include "platform/window.h"

namespace qm {

struct StripMark {
    int level = 0;  // as it is shown: 0 is at the left end of the picture
    COLORREF color = 0;
};

class MarkStrip {
 public:
    enum class Side { kBelowPicture, kAbovePicture };
    MarkStrip(HWND window, int item, int picture, Side side)
        : m_window(window), m_item(item), m_picture(picture), m_side(side) {}

    // Moves the strip until it touches its picture, with room for marks at both ends.
    void Align() const;
    void Draw(std::span<const StripMark> marks) const;
    // The mark under a point of the screen; -1: none.
    int HitTestMark(std::span<const StripMark> marks, POINT screenPoint) const;
    // Levels that the mouse has gone, on the scale of the picture.
    int LevelsOf(int pixels) const;

 private:
    int PixelOf(int level) const;  // on the strip

    HWND m_window;
    int m_item;
    int m_picture;
    Side m_side;
};

// The scale that belongs to the marks, from black to white or back.
void DrawGradientBar(HWND window, int item, bool beginsBlack);

}  // namespace qm
