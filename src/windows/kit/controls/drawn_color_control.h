// `DrawnColorControl` lets a person pick a colour on two pictures of a dialog: a field, or a wheel,
// of hue and saturation, and a bar of lightness beside it.
#pragma once

#include <functional>

#include "platform/window.h"
#include "windows/kit/controls/color_choice.h"

namespace qm {

class DrawnColorControl {
 public:
    // The items are `picture` items with `notify`. With a wheel, hues stand around its middle.
    void Attach(HWND window, int field, int bar, double gamma = 1, bool isWheel = false);

    ColorChoice& Color() { return m_color; }
    void Draw() const;
    // Follows the mouse from a press on one of the two items; `changed` hears of each new colour.
    // False when the person gives up with Escape: the press itself has chosen a colour.
    bool FollowMouse(int item, const std::function<void()>& changed);

    // For `OnSetCursor` of the dialog. False when the mouse is elsewhere.
    bool ShowCursor() const;

    // Points of the screen.
    bool HitWheelMarker(POINT screenPoint) const;
    bool HitBarMarker(POINT screenPoint) const;
    void ClickWheel(POINT screenPoint);
    void ClickBar(POINT screenPoint);

 private:
    struct Plot;
    Plot FieldPlot() const;
    Plot BarPlot() const;
    void DrawField(const Plot& plot) const;
    void DrawBar(const Plot& plot) const;
    bool HitMarker(int item, const Plot& plot, POINT screenPoint) const;

    HWND m_window;
    int m_field = 0;
    int m_bar = 0;
    bool m_isWheel = false;
    ColorChoice m_color;
};

}  // namespace qm
