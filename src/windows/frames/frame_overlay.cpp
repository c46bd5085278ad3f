#include "windows/frames/frame_overlay.h"

#include <array>
#include <chrono>
#include <string>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/base/math/matrix.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_hits.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/fixed_pipettes.h"
#include "engine/tone/tone_curve.h"
#include "platform/resources.h"
#include "windows/frames/mask_tools.h"
#include "windows/frames/preview_markers.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/own_windows.h"

namespace qm {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int kPhases = 8;
constexpr int kCentreMark = 188;
constexpr auto kNumbersStay = std::chrono::seconds(2);
constexpr int kMarkRadius = 7, kThickLine = 2;  // units of templates
constexpr COLORREF kThinLine = RGB(24, 24, 24);
constexpr COLORREF kThinDashes = RGB(232, 232, 232);

OverlayTool gTool;
bool gIsPreviewReplaced = false;
int gPhase = 0;
Region gMarching;              // the part of the overlay that moves
bool gHatchesOutside = false;  // of the selection mask, while keys ask for it
std::optional<Clock::time_point> gNumbersUntil;

// Corners of the turned rectangle, clockwise from the top left, `inset` pixels inside.
std::array<POINT, 4> CornersOf(const ShownFrame& frame, int inset) {
    RECT rect = frame.rect;
    ShrinkRect(rect, inset, inset);
    const DoublePoint centre{(frame.rect.left + frame.rect.right) / 2.0,
                             (frame.rect.top + frame.rect.bottom) / 2.0};
    std::array<POINT, 4> corners{{{rect.left, rect.top},
                                  {rect.right, rect.top},
                                  {rect.right, rect.bottom},
                                  {rect.left, rect.bottom}}};
    if (frame.angle == 0) return corners;
    for (POINT& corner : corners) {
        const DoublePoint turned =
            RotatePoint2D({double(corner.x), double(corner.y)}, frame.angle, centre);
        corner = {static_cast<int32_t>(turned.x), static_cast<int32_t>(turned.y)};
    }
    return corners;
}

std::array<POINT, 5> ClosedPath(const std::array<POINT, 4>& corners) {
    return {corners[0], corners[1], corners[2], corners[3], corners[0]};
}

int Pixels(int units) { return UnitsToPixels(PreviewItem(), units); }

// Beside a line of this colour: seen on every picture.
COLORREF EdgeColor(COLORREF color) {
    const int brightness = (GetRValue(color) * 3 + GetGValue(color) * 6 + GetBValue(color)) / 10;
    return brightness < 140 ? RGB(255, 255, 255) : RGB(0, 0, 0);
}

// Just inside the frame, from the pixel `first` on.
void DrawOutline(HDC dc, const ShownFrame& frame, int first, int width, COLORREF color) {
    if (frame.angle != 0) {
        const SelectedPen pen(dc, PS_SOLID, width, color);
        Polyline(dc, ClosedPath(CornersOf(frame, first + width / 2)));
        return;
    }
    const SolidBrush brush(color);
    RECT line = frame.rect;
    ShrinkRect(line, first, first);
    for (int i = 0; i < width; ++i) {
        FrameRect(dc, line, brush);
        ShrinkRect(line, 1, 1);
    }
}

// A half circle inside the middle of each edge.
void DrawRotationMarks(HDC dc, const ShownFrame& frame, int width, COLORREF color) {
    const SelectedPen pen(dc, PS_SOLID, width, color);
    const int radius = Pixels(kMarkRadius);
    const auto corners = CornersOf(frame, 0);
    for (size_t i = 0; i < corners.size(); ++i) {
        const POINT& from = corners[i];
        const POINT& to = corners[(i + 1) % corners.size()];
        const POINT middle{(from.x + to.x) / 2, (from.y + to.y) / 2};
        Arc(dc,
            {middle.x - radius, middle.y - radius, middle.x + radius + 1, middle.y + radius + 1},
            from, to);
    }
}

void DrawFrameCentreMark(HDC dc, const FrameSettings& frame) {
    const HBITMAP mark = LoadBitmap(kCentreMark);
    if (!mark || (frame.focusMode != 1 && frame.focusMode != 2)) return;
    const RECT place = ImageRectToPreviewRect(
        gFrameSource.preview, frame.focusMode == 1 ? frame.frameRect : frame.focusPoint);
    const SIZE size = GetBitmapSize(mark);
    RECT rect{0, 0, size.cx, size.cy};
    CenterRectOn(rect, place);
    AlphaBlend(dc, rect, mark);
}

void DrawMarkers(HDC dc, const FrameSettings& frame) {
    if (!HasPreview()) return;
    PreviewMarkerSet greyPoints = MakeGreyBalanceMarkers();
    greyPoints.SetFromToneCurve(LoadToneCurvePoints(frame));
    greyPoints.Draw(dc);
    MakePipetteMarkers().Draw(dc);
}

void DrawNumbers(HDC dc) {
    SetBkMode(dc, TRANSPARENT);
    int number = 0;
    for (const FrameSettings& frame : gFrameList) {
        const POINT centre =
            GetRectCenter(ImageRectToPreviewRect(gFrameSource.preview, frame.frameRect));
        const std::string text = std::to_string(++number);
        const SIZE size = GetTextExtent(dc, text);
        RECT plate{0, 0, size.cx + 8, size.cy + 4};
        CenterRectOn(plate, {centre.x, centre.y, centre.x, centre.y});
        FillRect(dc, plate, GetStockBrush(WHITE_BRUSH));
        SetTextColor(dc, RGB(0, 0, 0));
        TextOut(dc, plate.left + 4, plate.top + 2, text);
    }
}

void DrawMaskRegion(HDC dc, const FrameSettings& frame) {
    const auto mask = LoadMaskForItem(kMaskType, frame.maskName.data());
    if (!mask) return;
    RECT shown = gFrameSource.preview.area;
    if (gFrameSource.preview.orientation.swapAxes) SwapRectSize(shown);
    gMarching = mask->InnerFrame(1) & Region(shown);
    if (gHatchesOutside) HatchRegion(dc, Region(shown) - *mask, RGB(156, 0, 0));
}

// Ctrl and Alt show what the mask leaves out.
bool AsksForOutside() {
    return IsKeyDown(VK_CONTROL) && IsKeyDown(VK_ALT) && !IsKeyDown(VK_SHIFT) &&
           IsActiveWindowOwn();
}

void DrawFrames(HDC dc) {
    const FrameSettings& current = gFrameList.front();
    for (const FrameSettings& frame : gFrameList) {
        if (&frame != &current) DrawFrameOutline(dc, frame, false);
    }
    DrawFrameOutline(dc, current, !gTool.dimsCurrentFrame);
    DrawMaskRegion(dc, current);
}

}  // namespace

void DrawFrameOutline(HDC dc, const FrameSettings& frame, bool isCurrent) {
    const ShownFrame shown = ShowFrame(gFrameSource.preview, frame);
    if (!isCurrent) {
        ShownFrame outline = shown;  // lines also draw their end points
        --outline.rect.right;
        --outline.rect.bottom;
        return DrawRubberLine(dc, ClosedPath(CornersOf(outline, 0)));
    }
    const auto color = static_cast<COLORREF>(gGeneralSettings.internalFrameColor);
    const int line = Pixels(kThickLine), edge = Pixels(1);
    if (CanBeTurned(frame)) {
        DrawRotationMarks(dc, shown, line + 2 * edge, EdgeColor(color));
        DrawRotationMarks(dc, shown, line, color);
    }
    DrawOutline(dc, shown, line, edge, EdgeColor(color));
    DrawOutline(dc, shown, 0, line, color);
}

void DrawFrameOverlay() {
    const HWND item = PreviewItem();
    if (!item) return;
    ClearOverlay(item);
    gMarching = {};
    if (gFrameList.empty()) return;
    const FrameSettings& current = gFrameList.front();
    const HDC dc = GetOverlayDC(item);
    if (!gIsPreviewReplaced) {
        if (!gTool.hidesFrames) DrawFrames(dc);
        DrawFrameCentreMark(dc, current);
        DrawMarkers(dc, current);
        if (gNumbersUntil) DrawNumbers(dc);
    }
    if (gTool.draw) gTool.draw(dc);
    // Last, so that the steps of the animation cover nothing.
    DrawMarchingOutline(dc, gMarching, gPhase);
    ReleaseDC(item, dc);
}

void ResetFrameOverlay() {
    gTool = {};
    gPhase = 0;
    gNumbersUntil.reset();
    DrawFrameOverlay();
}

void AdvanceFrameAnimation() {
    const bool numbersEnd = gNumbersUntil && Clock::now() >= *gNumbersUntil;
    const bool hatches = !gMarching.IsEmpty() && AsksForOutside();
    if (numbersEnd) gNumbersUntil.reset();
    if (std::exchange(gHatchesOutside, hatches) != hatches || numbersEnd) DrawFrameOverlay();
    gPhase = (gPhase + 1) % kPhases;
    const HWND item = PreviewItem();
    if (gMarching.IsEmpty() || !IsWindowVisible(item)) return;
    const HDC dc = GetOverlayDC(item);
    DrawMarchingOutline(dc, gMarching, gPhase);
    ReleaseDC(item, dc);
}

void SetOverlayTool(OverlayTool tool) {
    gTool = std::move(tool);
    DrawFrameOverlay();
}

void SetPreviewReplaced(bool isReplaced) {
    gIsPreviewReplaced = isReplaced;
    DrawFrameOverlay();
}
bool IsPreviewReplaced() { return gIsPreviewReplaced; }

void DrawFrameNumbers() {
    gNumbersUntil = Clock::now() + kNumbersStay;
    DrawFrameOverlay();
}

ShownFrameNumbers::ShownFrameNumbers() {
    gNumbersUntil = Clock::time_point::max();
    DrawFrameOverlay();
}

ShownFrameNumbers::~ShownFrameNumbers() {
    gNumbersUntil.reset();
    DrawFrameOverlay();
}

void DrawRubberLine(HDC dc, std::span<const POINT> points) {
    {
        const SelectedPen pen(dc, PS_SOLID, Pixels(1), kThinLine);
        Polyline(dc, points);
    }
    const SelectedPen pen(dc, PS_DASH, Pixels(1), kThinDashes);
    Polyline(dc, points);
}

void DrawRubberRect(HDC dc, const RECT& rect) {
    const int32_t right = rect.right - 1;
    const int32_t bottom = rect.bottom - 1;
    DrawRubberLine(
        dc,
        ClosedPath(
            {{{rect.left, rect.top}, {right, rect.top}, {right, bottom}, {rect.left, bottom}}}));
}

RECT TrackClickPoint(POINT pressed) {
    const POINT point = FollowDrag(PreviewItem(), pressed, [](POINT) {}).value_or(pressed);
    return {point.x, point.y, point.x + 1, point.y + 1};
}

}  // namespace qm
