// How colour ranges look: the wheel with the components of one, the bars that change it step by
// step, and the buttons that stand for it. Sizes grow with the scale of the screen.
#pragma once

#include "engine/selective/color_ranges.h"
#include "engine/selective/color_wheel.h"
#include "platform/gdi.h"

namespace qm {

// `scale` is the value that a line of full length stands for.
void DrawColorWheel(HDC dc, const RECT& place, std::span<const int16_t, kColorComponents> row,
                    int range, int scale);

// The upper half stands for steps down, the lower one for steps up.
void DrawStepBar(HDC dc, const RECT& place, int range, ColorStep what);
// The half under a point: -1 or 1; 0 outside.
int StepAt(const RECT& bar, POINT point);

// A round patch in the middle; `opensMenu` adds an arrow.
void DrawRangePatch(HDC dc, const RECT& place, int range, bool opensMenu = false);

}  // namespace qm
