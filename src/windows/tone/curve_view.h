// The gradation curves of the current frame on a picture of a dialog, with the points that a person
// can drag. With inks in place of levels the picture is turned: white lies at the bottom left.
#pragma once

#include <array>

#include "engine/frames/tone_points.h"
#include "platform/window.h"

namespace qm {

class CurveView {
 public:
    CurveView() = default;
    CurveView(HWND window, int item) : m_window(window), m_item(item) {}

    enum class Detail {
        kCurves,
        kCurvesAndPoints,
        kBalancedCurves,  // as the neutral pipette bends them
    };
    void Draw(Detail detail) const;

    // The point of the master's curve at a place of the item; -1: none.
    int FindPoint(POINT place) const;
    TonePoint LevelsAt(POINT place) const;

 private:
    struct Plot;
    Plot GetPlot() const;
    void DrawPoints(HDC dc, const Plot& plot) const;
    void DrawMeasured(HDC dc, const Plot& plot) const;

    HWND m_window;
    int m_item = 0;
};

// The master's curve points as they are shown: moved by contrast, brightness and midtones.
std::array<TonePoint, 7> ShownTonePoints();

}  // namespace qm
