// The circle of the colour balance, on which a person chooses the colour that is added.
#pragma once

#include "engine/base/geometry/double_rect.h"
#include "engine/tone/color_balance.h"
#include "platform/gdi.h"
#include "platform/window.h"

namespace qm {

class HueCircle {
 public:
    HueCircle() = default;
    HueCircle(HWND window, int item) : m_window(window), m_item(item) {}
    ~HueCircle() { DeleteObject(m_picture); }
    HueCircle(const HueCircle&) = delete;
    HueCircle& operator=(HueCircle&& other) noexcept;

    void Draw(const BalanceAmounts& amounts);
    // Of a point on the item, as fractions of the radius.
    DoublePoint PlaceOf(POINT point) const;

 private:
    double Radius() const;
    void Paint();

    HWND m_window;
    int m_item = 0;
    HBITMAP m_picture;  // without the mark
};

}  // namespace qm
