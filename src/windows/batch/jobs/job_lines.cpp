#include "windows/batch/jobs/job_lines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/text/number_text.h"
#include "engine/frames/frame_orientation.h"
#include "engine/session/image_types.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/units.h"
#include "platform/resources.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"

namespace qm {
namespace {

constexpr int kNoName = 711, kNoFilter = 1613;  // texts
constexpr std::array kLengthUnits{650, 651, 656, 657, 658};
constexpr std::array kResolutionUnits{654, 655};
constexpr int kMargin = 6, kLineHeight = 62, kIcon = 16, kColumn = 18;  // units

// Small pictures.
enum Sign {
    kNoSign = 0,
    kFindsFrame = 7232,
    kAdjusts = 358,
    kHasGradation = 362,
    kHasSelectiveColors = 366,
    kLab = 363,
    kRgb = 365,
    kInks = 360,
    kRunning = 359,
    kDone = 364,
    kFailed = 361,
};

std::vector<int> FindSigns(const JobEntry& entry) {
    const JobEntrySettings& settings = entry.settings;
    std::vector<int> signs;
    if (settings.findsFrame) {
        signs.push_back(kFindsFrame);
    } else if (settings.extras.adjusts) {
        signs.push_back(kAdjusts);
    } else if (entry.Frame().curvesChanged) {
        signs.push_back(kHasGradation);
    }
    if (entry.Frame().selectiveColorChanged) signs.push_back(kHasSelectiveColors);
    if (entry.Frame().imageKind == kColorImageKind) {
        const bool isLab = settings.extras.outputColors == kLabOutput;
        signs.push_back(isLab ? kLab : settings.extras.isRgbOutput ? kRgb : kInks);
    }
    return signs;
}

int SignOfStatus(JobStatus status) {
    switch (status) {
        case JobStatus::kWaiting:
            return kNoSign;
        case JobStatus::kRunning:
            return kRunning;
        case JobStatus::kDone:
            return kDone;
        case JobStatus::kFailed:
            return kFailed;
    }
    return kNoSign;
}

std::string DescribeFilter(const FrameSettings& frame) {
    const SharpenMode mode = GetSharpenMode(frame);
    if (mode == SharpenMode::NoFilter) return LoadString(kNoFilter);
    std::string text = GetSharpenModeName(mode);
    if (mode != SharpenMode::Usm) return text;
    constexpr std::array kMatrices{"3x3", "5x5", "7x7"};
    const size_t matrix = std::min<size_t>(frame.usmMatrix, kMatrices.size() - 1);
    return text + ", " + std::to_string(frame.usmIntensity) + "%, " + kMatrices[matrix];
}

int LengthUnit() { return std::min<int>(gGeneralSettings.generalMeasureUnits, kPixelUnit); }

std::string FormatLength(double inches, const FrameSettings& frame) {
    const int unit = LengthUnit();
    if (unit == kPixelUnit) return FormatDecimal(inches * frame.inputResolution, 0);
    return FormatDecimal(inches * kUnitsPerInch[unit], 1);
}

std::string DescribeResolution(const JobEntry& entry) {
    const int unit = std::min<int>(gGeneralSettings.generalMeasureUnitsI, 1);
    return FormatDecimal(entry.Frame().inputResolution / kUnitsPerInch[unit], 0) + " " +
           LoadString(kResolutionUnits[unit]) + " - " + FormatDecimal(GetEntryMegabytes(entry), 2) +
           " MB";
}

// A little smaller than the texts of the window.
HFONT CreateLineFont(HWND list) {
    LOGFONT font;
    GetLogFont(GetWindowFont(list), &font);
    font.lfHeight = static_cast<int>(std::lround(font.lfHeight * 0.88));
    return CreateFontIndirect(font);
}

int GetTextHeight(HDC dc) {
    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    return metrics.tmHeight;
}

void DrawSign(HDC dc, int picture, POINT place, int side) {
    AlphaBlend(dc, {place.x, place.y, place.x + side, place.y + side}, LoadBitmap(picture));
}

void DrawBackground(const DRAWITEMSTRUCT& draw, bool isEdited) {
    const bool isSelected = draw.itemState & ODS_SELECTED;
    const RECT& line = draw.rcItem;
    FillRect(draw.hDC, line, GetSysColorBrush(isSelected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    FillRect(draw.hDC, {line.left, line.bottom - 1, line.right, line.bottom},
             GetSysColorBrush(COLOR_BTNSHADOW));
    if (!isEdited) return;
    const SolidBrush mark(GetSysColor(isSelected ? COLOR_HIGHLIGHTTEXT : COLOR_HIGHLIGHT));
    for (int i = 1; i <= UnitsToPixels(draw.hwndItem, 2); ++i)
        FrameRect(draw.hDC, {line.left + i, line.top + i, line.right - i, line.bottom - i}, mark);
}

// Four lines, in the middle of the height.
void DrawTexts(const DRAWITEMSTRUCT& draw, const JobEntry& entry, int left, int right) {
    const HDC dc = draw.hDC;
    const HFONT font = CreateLineFont(draw.hwndItem);
    const HFONT before = SelectObject(dc, font);
    SetBkMode(dc, TRANSPARENT);
    const bool isSelected = draw.itemState & ODS_SELECTED;
    SetTextColor(dc, GetSysColor(isSelected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    const std::string name = entry.OwnName();
    const int height = GetTextHeight(dc);
    const RECT& line = draw.rcItem;
    RECT text{left, line.top + (line.bottom - line.top - 4 * height) / 2, right, 0};
    for (const std::string& shown :
         {name.empty() ? LoadString(kNoName) : name, DescribeFilter(entry.Frame()),
          DescribeEntrySize(entry), DescribeResolution(entry)}) {
        text.bottom = text.top + height;
        DrawText(dc, shown, &text, DT_SINGLELINE | DT_NOPREFIX | DT_END_ELLIPSIS);
        text.top = text.bottom;
    }
    SelectObject(dc, before);
    DeleteObject(font);
}

}  // namespace

std::string DescribeEntrySize(const JobEntry& entry) {
    const FrameSettings& frame = entry.Frame();
    double scaleX = frame.scaleX, scaleY = frame.scaleY;
    double width = scaleX * frame.unrotatedRect.width / 100;
    double height = scaleY * frame.unrotatedRect.height / 100;
    if (GetFrameOrientation(frame).swapAxes) {
        std::swap(scaleX, scaleY);
        std::swap(width, height);
    }
    return FormatLength(width, frame) + " x " + FormatLength(height, frame) + " " +
           LoadString(kLengthUnits[LengthUnit()]) + " - " + FormatDecimal(scaleX, 1) + "%," +
           FormatDecimal(scaleY, 1) + "%";
}

double GetEntryMegabytes(const JobEntry& entry) {
    const FrameSettings& frame = entry.Frame();
    // Not frame.frameRect: that is the box around a turned frame.
    const DoubleRect& rect = frame.unrotatedRect;
    const double resolution = frame.inputResolution / 100.0 / 1024;
    const double kibiPixels =
        frame.scaleX * rect.width * resolution * frame.scaleY * rect.height * resolution;
    const int16_t colors = entry.settings.extras.outputColors;
    const bool isInk =
        !entry.settings.extras.isRgbOutput && (colors == kProfileOutput || colors == kProofOutput);
    const double samples = frame.imageKind != kColorImageKind ? 1 : isInk ? 4 : 3;
    return kibiPixels * samples * frame.bitsPerChannel / 8;
}

int GetJobLineHeight(HWND list) {
    const DrawingContext dc(list);
    const HFONT font = CreateLineFont(list);
    const HFONT before = SelectObject(dc, font);
    const int texts = 4 * GetTextHeight(dc) + 2 * UnitsToPixels(list, kMargin);
    SelectObject(dc, before);
    DeleteObject(font);
    return std::max(UnitsToPixels(list, kLineHeight), texts);
}

void DrawJobListItem(const DRAWITEMSTRUCT& draw, const JobEntry& entry, bool isEdited) {
    const auto pixels = [&](int units) { return UnitsToPixels(draw.hwndItem, units); };
    const int margin = pixels(kMargin), picture = pixels(kJobThumbnailSide), icon = pixels(kIcon);
    const RECT& line = draw.rcItem;
    const int top = line.top + (line.bottom - line.top - picture) / 2;
    DrawBackground(draw, isEdited);

    int x = line.left + margin;
    const JobThumbnail& thumbnail = entry.corrected ? entry.corrected : entry.thumbnail;
    if (thumbnail) {
        DrawWorkingDib(draw.hDC, *thumbnail, {x, top, x + picture, top + picture});
    }
    x += picture + margin;
    int y = top;
    for (const int sign : FindSigns(entry)) {
        DrawSign(draw.hDC, sign, {x, y}, icon);
        y += pixels(kColumn);
    }
    x += pixels(kColumn) + margin / 2;
    DrawTexts(draw, entry, x, line.right - margin);

    if (const int sign = SignOfStatus(entry.Status()))
        DrawSign(draw.hDC, sign, {line.right - margin - icon, line.bottom - margin - icon}, icon);
}

}  // namespace qm
