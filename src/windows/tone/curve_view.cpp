#include "windows/tone/curve_view.h"

#include <algorithm>
#include <vector>

#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/session/measured_colors.h"
#include "engine/source/session_job.h"
#include "engine/tone/gradation_tables.h"
#include "engine/tone/tone_curve.h"
#include "platform/gdi.h"
#include "windows/kit/controls/channel_buttons.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kGround = 249, kGrid = 210;  // greys of the plot
constexpr int kLevels = 256;
constexpr int kGridSteps = 8;
constexpr int kPointReach = 3;  // units from the middle of a point to its edge

void FillBox(HDC dc, POINT middle, int width, int height, COLORREF color, bool isFilled = true) {
    const RECT box{middle.x - width, middle.y - height, middle.x + width + 1,
                   middle.y + height + 1};
    const SolidBrush brush(color);
    if (isFilled) {
        FillRect(dc, box, brush);
    } else {
        FrameRect(dc, box, brush);
    }
}

}  // namespace

// Where levels lie on the item.
struct CurveView::Plot {
    RECT area;  // with a margin, so that points at the ends can be taken hold of
    int unit;
    bool showsLevels;

    POINT PlaceOf(TonePoint point) const {
        const int x = point.position * GetRectWidth(area) / (kLevels - 1);
        const int y = point.value * GetRectHeight(area) / (kLevels - 1);
        if (showsLevels) return {area.left + x, area.bottom - y};
        return {area.right - x, area.top + y};
    }
};

CurveView::Plot CurveView::GetPlot() const {
    Plot plot{.area = {}, .unit = GetWindowScale(m_window), .showsLevels = ShowsRgbChannels()};
    GetItemClientRect(m_window, m_item, &plot.area);
    const int margin = (kPointReach + 1) * plot.unit;
    plot.area = {margin, margin, plot.area.right - margin - 1, plot.area.bottom - margin - 1};
    return plot;
}

std::array<TonePoint, 7> ShownTonePoints() {
    std::array<TonePoint, 7> points;
    const ToneChannelBlock& master = gMasterToneRecord;
    for (size_t i = 0; i < points.size(); ++i) {
        points[i] =
            ComputeTonePoint(static_cast<int>(i), master.outputs[i], master.inputs[i], master);
    }
    return points;
}

void CurveView::Draw(Detail detail) const {
    RECT client;
    if (!GetItemClientRect(m_window, m_item, &client)) return;
    const Plot plot = GetPlot();
    if (plot.area.left >= plot.area.right || plot.area.top >= plot.area.bottom) return;
    // All at once on the screen, so that nothing flickers while a point is dragged.
    const HBITMAP drawn = CreateBitmap(client.right, client.bottom);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, drawn);
    FillRect(dc, client, SolidBrush(GetPlotGrey(kGround)));

    const auto drawLines = [&](COLORREF color, auto draw) {
        const HPEN pen = CreatePen(PS_SOLID, plot.unit, color);
        const HPEN old = SelectObject(dc, pen);
        draw();
        SelectObject(dc, old);
        DeleteObject(pen);
    };
    drawLines(GetPlotGrey(kGrid), [&] {
        for (int i = 0; i <= kGridSteps; ++i) {
            const int x = plot.area.left + i * GetRectWidth(plot.area) / kGridSteps;
            const int y = plot.area.top + i * GetRectHeight(plot.area) / kGridSteps;
            Polyline(dc, std::array<POINT, 2>{{{x, plot.area.top}, {x, plot.area.bottom}}});
            Polyline(dc, std::array<POINT, 2>{{{plot.area.left, y}, {plot.area.right, y}}});
        }
    });
    const FrameSettings& frame = CurrentFrame();
    const ToneContext context = MakeSessionToneContext(frame);
    const ToneCurve balance = LoadToneCurvePoints(frame);
    const auto drawCurve = [&](const ToneChannelBlock& block, int channel, COLORREF color) {
        std::vector<uint8_t> table = BuildCurveDisplayTable(block, kLevels);
        if (detail == Detail::kBalancedCurves) {
            balance.ApplyToTable(std::span(table), kLevels, 0, kLevels - 1, 0, kLevels - 1, frame,
                                 channel, context);
        }
        std::vector<POINT> line;
        // Each level would be a stair of its own.
        for (int level = 0; level < kLevels; level += 5)
            line.push_back(plot.PlaceOf({level, table[level]}));
        drawLines(color, [&] { Polyline(dc, line); });
    };
    if (frame.imageKind == kColorImageKind) {
        // Those that are being changed lie on top.
        for (const bool isSelected : {false, true}) {
            for (int channel = 3; channel > 0; --channel) {
                if ((gChannelSelection >> channel & 1) != isSelected) continue;
                drawCurve(frame.toneBlocks[channel], channel,
                          GetChannelColor(channel, plot.showsLevels));
            }
        }
        if ((gChannelSelection & kAllColorTones) == kAllColorTones)
            drawCurve(gMasterToneRecord, kMasterTone, 0);
    } else {
        drawCurve(frame.toneBlocks[kMasterTone], kMasterTone, 0);
    }
    if (detail == Detail::kCurvesAndPoints) {
        DrawPoints(dc, plot);
        DrawMeasured(dc, plot);
    }
    FrameRect(dc, client, GetStockBrush(BLACK_BRUSH));
    BlitBitmapToItem(m_window, m_item, drawn);
    DeleteDC(dc);
    DeleteObject(drawn);
}

void CurveView::DrawPoints(HDC dc, const Plot& plot) const {
    const std::array<TonePoint, 7> points = ShownTonePoints();
    const int reach = kPointReach * plot.unit;
    for (size_t i = 0; i < points.size(); ++i) {
        FillBox(dc, plot.PlaceOf(points[i]), reach, reach, 0, gTonePointLocks[i] != 0);
    }
}

// Where the colour under the selected pipette lies on the curves.
void CurveView::DrawMeasured(HDC dc, const Plot& plot) const {
    const auto color = GetSelectedPipetteSample();
    if (!color) return;
    const FrameSettings& frame = CurrentFrame();
    const auto mark = [&](const ToneChannelBlock& block, int level, COLORREF shown) {
        const std::vector<uint8_t> table = BuildCurveDisplayTable(block, kLevels);
        FillBox(dc, plot.PlaceOf({level, table[level]}), 2 * plot.unit, kPointReach * plot.unit,
                shown);
    };
    if (frame.imageKind != kColorImageKind) {
        constexpr COLORREF kDarkGrey = RGB(64, 64, 64);
        return mark(frame.toneBlocks[kMasterTone], (*color)[1], kDarkGrey);
    }
    for (size_t i = 0; i < color->size(); ++i) {
        mark(frame.toneBlocks[kRedTone + i], (*color)[i],
             GetChannelColor(static_cast<int>(i) + 1, plot.showsLevels));
    }
}

int CurveView::FindPoint(POINT place) const {
    const Plot plot = GetPlot();
    const std::array<TonePoint, 7> points = ShownTonePoints();
    const int reach = 2 * kPointReach * plot.unit;
    for (size_t i = 0; i < points.size(); ++i) {
        const POINT middle = plot.PlaceOf(points[i]);
        if (std::abs(place.x - middle.x) <= reach && std::abs(place.y - middle.y) <= reach)
            return static_cast<int>(i);
    }
    return -1;
}

TonePoint CurveView::LevelsAt(POINT place) const {
    const Plot plot = GetPlot();
    const auto level = [](int distance, int length) {
        return std::clamp((distance * (kLevels - 1) + length / 2) / std::max(length, 1), 0,
                          kLevels - 1);
    };
    const int width = GetRectWidth(plot.area), height = GetRectHeight(plot.area);
    if (plot.showsLevels) {
        return {level(place.x - plot.area.left, width), level(plot.area.bottom - place.y, height)};
    }
    return {level(plot.area.right - place.x, width), level(place.y - plot.area.top, height)};
}

}  // namespace qm
