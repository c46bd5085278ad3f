// A rectangle on a picture that the mouse moves by its inside and resizes by its edges and corners.
#pragma once

#include "platform/base/types.h"

namespace qm {

class PartFrame {
 public:
    // What of it follows the mouse.
    enum Grip : unsigned { kNone = 0, kLeft = 1, kTop = 2, kRight = 4, kBottom = 8, kInside = 15 };

    // In the middle of a picture, a quarter of its width and height.
    void Reset(SIZE picture);
    const RECT& Place() const { return m_place; }

    unsigned GripAt(POINT point) const;
    // The cursor for it; 0: none.
    static int CursorFor(unsigned grip);

    void Press(POINT point);
    // False while nothing was pressed.
    bool Drag(POINT point, SIZE picture);
    void Release() { m_grip = kNone; }

 private:
    RECT m_place;
    unsigned m_grip = kNone;
    POINT m_pressed;
    RECT m_before;
};

}  // namespace qm
