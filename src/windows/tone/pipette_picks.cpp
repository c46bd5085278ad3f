#include "windows/tone/pipette_picks.h"

#include <algorithm>
#include <array>

#include "engine/base/alerts.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/math/table_math.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/tone_points.h"
#include "engine/preview/preview.h"
#include "engine/settings/preferences_document.h"
#include "engine/source/session_job.h"
#include "engine/tone/final_tone.h"
#include "engine/tone/gradation_tables.h"
#include "engine/tone/tone_curve.h"
#include "windows/frames/frame_overlay.h"
#include "windows/frames/preview_markers.h"

namespace qm {
namespace {

constexpr int kDarkHighlight = 102;  // texts
constexpr int kBrightShadow = 103;
constexpr int kColorConflict = 145;
constexpr int kBrightShadowFrom = 103;  // mean level
constexpr int kDarkHighlightBelow = 153;
constexpr int kSmallestRange = 20;  // levels between shadow and highlight point

// Master, red, green, blue.
using ChannelLevels = std::array<int, 4>;

ChannelLevels LevelsOf(COLORREF color, bool isInverted) {
    ChannelLevels levels{0, GetRValue(color), GetGValue(color), GetBValue(color)};
    if (isInverted) {
        for (int& level : levels) level = 255 - level;
    }
    levels[0] = (levels[1] + levels[2] + levels[3] + 1) / 3;
    return levels;
}

struct ChannelRange {
    size_t first;
    size_t end;
};
ChannelRange ChannelsOf(const FrameSettings& frame) {
    return frame.imageKind == kColorImageKind ? ChannelRange{1, 4} : ChannelRange{0, 1};
}

void SetShadows(FrameSettings& frame, const ChannelLevels& levels, bool sameForAll) {
    const ChannelRange range = ChannelsOf(frame);
    ChannelLevels points{};
    for (size_t i = range.first; i < range.end; ++i) {
        points[i] =
            std::max(0, std::min(levels[i], frame.toneBlocks[i].highlightPoint - kSmallestRange));
    }
    const int common = *std::min_element(points.begin() + 1, points.end());
    for (size_t i = range.first; i < range.end; ++i) {
        ToneChannelBlock& block = frame.toneBlocks[i];
        const int point = sameForAll && i > 0 ? common : points[i];
        block.greyBalance = {};
        block.shadowPoint = static_cast<int16_t>(point);
        block.highlightPoint = std::max(block.highlightPoint, block.shadowPoint);
        block.minimumOutput = static_cast<int16_t>(
            UsableNumber(gGeneralSettings, &GeneralSettings::autoShadow) * 255 / 100);
        block.compressionShadow = 0;
    }
}

void SetHighlights(FrameSettings& frame, const ChannelLevels& levels, bool sameForAll) {
    const ChannelRange range = ChannelsOf(frame);
    ChannelLevels points{};
    for (size_t i = range.first; i < range.end; ++i) {
        points[i] =
            std::min(255, std::max(levels[i], frame.toneBlocks[i].shadowPoint + kSmallestRange));
    }
    const int common = *std::max_element(points.begin() + 1, points.end());
    for (size_t i = range.first; i < range.end; ++i) {
        ToneChannelBlock& block = frame.toneBlocks[i];
        const int point = sameForAll && i > 0 ? common : points[i];
        block.greyBalance = {};
        block.highlightPoint = static_cast<int16_t>(point);
        block.shadowPoint = std::min(block.shadowPoint, block.highlightPoint);
        block.maximumOutput = static_cast<int16_t>(
            255 - UsableNumber(gGeneralSettings, &GeneralSettings::autoLight) * 255 / 100);
        block.compressionHighlight = 255;
    }
}

// The level that the picked colour becomes in all channels.
int NeutralLevel(FrameSettings& frame, COLORREF color, POINT point) {
    if (gGeneralSettings.autoMidKepFixedUse) {
        return (100 - gGeneralSettings.autoMidKepFixedVal) * 255 / 100;
    }
    // As bright as now, but without the grey balance.
    const auto blocks = frame.toneBlocks;
    for (ToneChannelBlock& block : frame.toneBlocks) block.greyBalance = {};
    const COLORREF result = EvaluateFramePipeline(color, point);
    frame.toneBlocks = blocks;
    return (GetRValue(result) + GetGValue(result) + GetBValue(result)) / 3;
}

ToneCurvePoint NeutralPoint(const FrameSettings& frame, const ChannelLevels& levels, int target) {
    const ToneContext context = MakeSessionToneContext(frame);
    ToneCurvePoint point;
    const ChannelRange range = ChannelsOf(frame);
    for (size_t i = range.first; i < range.end; ++i) {
        const auto table = BuildChannelGradationTable(frame, static_cast<int>(i), context);
        point.source[i] = levels[i] / 255.0;
        point.destination[i] = InverseLookup(table, target) / 255;
    }
    return point;
}

// Adds a grey-balance point, or takes one away that is clicked again.
void BalanceGrey(FrameSettings& frame, const ChannelLevels& levels, COLORREF color, POINT shown) {
    const PreviewGeometry& preview = gFrameSource.preview;
    const DoublePoint place = PreviewPointToImage(preview, shown);
    const double x = place.x / preview.imageWidth;
    const double y = place.y / preview.imageHeight;
    const DoubleRect visible = preview.VisiblePart();
    const double radius = MakeGreyBalanceMarkers().GetMarkerHalfWidth();
    const double reachX = radius / GetRectWidth(preview.area) * visible.width / preview.imageWidth;
    const double reachY =
        radius / GetRectHeight(preview.area) * visible.height / preview.imageHeight;

    ToneCurve curve = LoadToneCurvePoints(frame);
    const int hit = curve.FindNearestPoint(x, y, reachX / 2, reachY / 2);
    const int near = curve.FindNearestPoint(x, y, reachX, reachY);
    if (near >= 0) curve.ClearPointAt(near);
    if (hit < 0) {
        ToneCurvePoint point = NeutralPoint(frame, levels, NeutralLevel(frame, color, shown));
        point.x = x;
        point.y = y;
        if (!curve.AddPoint(point)) ShowError(kColorConflict);
    }
    StoreToneCurvePoints(curve, frame);
}

}  // namespace

void ApplyPipettePick(Pipette pipette, POINT point) {
    const auto color = MeasurePreviewBase(point, gGeneralSettings.generalDensioRadius);
    if (!color) return;
    FrameSettings& frame = CurrentFrame();
    const ChannelLevels levels = LevelsOf(*color, frame.invert != 0);
    const bool sameForAll = frame.imageKind == kColorImageKind && IsKeyDown(VK_SHIFT);
    if (pipette == Pipette::kNeutral) {
        BalanceGrey(frame, levels, *color, point);
    } else {
        const bool isShadow = pipette == Pipette::kShadow;
        const bool isDoubtful =
            isShadow ? levels[0] >= kBrightShadowFrom : levels[0] < kDarkHighlightBelow;
        if (isDoubtful && !Confirm(isShadow ? kBrightShadow : kDarkHighlight)) return;
        frame.measuringPoints = {};
        if (isShadow) {
            SetShadows(frame, levels, sameForAll);
        } else {
            SetHighlights(frame, levels, sameForAll);
        }
    }
    AverageChannelTones(frame);
    UpdatePreview(frame);
    DrawFrameOverlay();
}

}  // namespace qm
