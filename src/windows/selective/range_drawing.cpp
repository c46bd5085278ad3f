/*
 * Draws the controls that stand for colour ranges: the wheel with a handle for each component that
 * has a line, the bars with their gradient, and the round patches. Discs and arrows go through
 * DrawShape(), which puts the old brush back. The geometry of the wheel comes from ColorWheel and
 * is moved to the place of the control here. StepAt() divides a bar just where DrawStepBar() draws
 * its middle line, so what is seen matches what a press does.
 */
#include "windows/selective/range_drawing.h"

#include <algorithm>
#include <functional>

#include "engine/base/geometry/rects.h"
#include "engine/base/math/hls_color.h"
#include "windows/kit/drawing/drawing.h"

namespace qm {
namespace {

constexpr double kTint = 0.3;  // of the disc in the colour of its range

constexpr COLORREF kBlack = RGB(0, 0, 0);
constexpr COLORREF kEdge = RGB(122, 130, 140);  // of the program's pictures

// `draw` draws one shape, which gets an edge and a filling.
void DrawShape(HDC dc, COLORREF edge, COLORREF fill, const std::function<void()>& draw) {
    const SelectedPen pen(dc, PS_SOLID, 1, edge);
    const SolidBrush brush(fill);
    const HBRUSH old = SelectObject(dc, brush);
    draw();
    // The brush is deleted at the end of this function, and GDI must not lose a brush that is
    // still selected.
    SelectObject(dc, old);
}

void DrawDisc(HDC dc, POINT centre, int radius, COLORREF edge, COLORREF fill) {
    DrawShape(dc, edge, fill, [&] {
        // Ellipse leaves out the right and bottom edges of its box, so 1 is added to keep the disc
        // symmetrical about its centre.
        Ellipse(dc, centre.x - radius, centre.y - radius, centre.x + radius + 1,
                centre.y + radius + 1);
    });
}

// The colours that steps lead to, from the top (-1) over the present one (0) to the bottom (1).
COLORREF StepColor(int range, ColorStep what, double place) {
    const COLORREF full = GetRangeColor(range);
    const RgbColor rgb{GetRValue(full) / 255.0, GetGValue(full) / 255.0, GetBValue(full) / 255.0};
    HlsColor hls = RgbToHls(rgb);
    switch (what) {
        case ColorStep::kHue:
            // Hue runs from 0 to 1, so a whole place is a sixth of the circle, or 60 degrees. For
            // red, hue 0, the top gives -1/6, and the added 1 makes it 5/6, which is magenta.
            hls.hue += place / 6 + (place < 0 && hls.hue < 1.0 / 6 ? 1 : 0);
            break;
        case ColorStep::kSaturation:
            // Full saturation at the top, half in the middle and grey at the bottom.
            hls.saturation = (1 - place) / 2;
            break;
        case ColorStep::kLightness:
            // From 0.9 at the top to 0.1 at the bottom, so that the ends stay short of pure white
            // and black.
            hls.lightness = 0.5 - place * 0.4;
            break;
    }
    const RgbColor color = HlsToRgb(hls);
    // Adding 0.5 before the cut rounds to the nearest level: 0.5 becomes 128.
    const auto level = [](double value) { return static_cast<int>(value * 255 + 0.5); };
    return RGB(level(color.red), level(color.green), level(color.blue));
}

}  // namespace

void DrawColorWheel(HDC dc, const RECT& place, std::span<const int16_t, kColorComponents> row,
                    int range, int scale) {
    const ColorWheel wheel({GetRectWidth(place), GetRectHeight(place)});
    const auto draw = [&](POINT centre, int radius, COLORREF edge, COLORREF fill) {
        DrawDisc(dc, {centre.x + place.left, centre.y + place.top}, radius, edge, fill);
    };
    draw(wheel.centre, wheel.radius, kEdge, GetRangeColor(range, kTint));
    draw(wheel.centre, wheel.pointRadius, kBlack, GetRangeColor(range));
    for (int component : kWheelComponents) {
        draw(wheel.PointOf(component), wheel.pointRadius, kBlack,
             GetRangeColor(RangeOfRow(kSixColors, component)));
    }
    // A second pass, so that lines and handles lie above all the discs.
    for (int component : kWheelComponents) {
        const auto line = wheel.LineOf(component, row[component], scale);
        if (!line) continue;
        {
            // A dotted line tells that the value is larger than the wheel can show at this scale.
            const SelectedPen pen(dc, line->isLonger ? PS_DOT : PS_SOLID, 1, kBlack);
            MoveToEx(dc, line->from.x + place.left, line->from.y + place.top);
            LineTo(dc, line->to.x + place.left, line->to.y + place.top);
        }
        draw(line->to, wheel.handleRadius, kBlack, kBlack);
    }
}

void DrawStepBar(HDC dc, const RECT& place, int range, ColorStep what) {
    const int height = GetRectHeight(place);
    for (int y = 0; y < height; ++y) {
        // One row of pixels at a time: in a bar 40 high, row 0 has place -1 and row 20 has place
        // 0.
        FillRect(dc, {place.left, place.top + y, place.right, place.top + y + 1},
                 SolidBrush(StepColor(range, what, 2.0 * y / height - 1)));
    }
    const SolidBrush edge(kEdge);
    FrameRect(dc, place, edge);
    const int middle = place.top + height / 2;
    FillRect(dc, {place.left, middle, place.right, middle + 1}, edge);
}

int StepAt(const RECT& bar, POINT point) {
    if (point.x < bar.left || point.x >= bar.right || point.y < bar.top || point.y >= bar.bottom) {
        return 0;
    }
    // With an odd height the middle row belongs to the lower half: of 21 rows the upper 10 give
    // -1.
    return point.y < bar.top + GetRectHeight(bar) / 2 ? -1 : 1;
}

void DrawRangePatch(HDC dc, const RECT& place, int range, bool opensMenu) {
    const int side = std::min(GetRectWidth(place), GetRectHeight(place));
    // A place of 32 by 24 gives radius 9 and arrow 4. The disc moves 4 to the left, to centre 12,
    // and the arrow reaches from 24 to 32, just to the edge.
    const int radius = side * 3 / 8;
    POINT centre{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    const int arrow = side / 6;
    if (opensMenu) centre.x -= arrow;
    DrawDisc(dc, centre, radius, kEdge, GetRangeColor(range));
    if (!opensMenu) return;
    const COLORREF color = GetSysColor(COLOR_BTNTEXT);
    const int left = centre.x + radius + arrow / 2 + 1;
    const POINT corners[] = {{left, centre.y - arrow / 2},
                             {left + 2 * arrow, centre.y - arrow / 2},
                             {left + arrow, centre.y + arrow / 2 + 1}};
    DrawShape(dc, color, color, [&] { Polygon(dc, corners); });
}

}  // namespace qm
