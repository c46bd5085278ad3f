#include "engine/sharpen/descreen_resolution.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace qm {
namespace {

constexpr int32_t kLongestSide = 32000;  // pixels that a scan may be long or wide
constexpr int32_t kCoarsestScan = 150;   // pixels per inch

int32_t FindScanResolution(FrameSettings frame, const ScanLimits& limits) {
    ComputeDescreenResolution(frame, limits);
    return frame.inputResolution;
}

// Earlier versions stored the resolution of new frames as their ruling, and didn't tell it from one
// that was chosen. Few prints are finer than this.
bool HasChosenRuling(const FrameSettings& frame, const ScanLimits& limits) {
    constexpr int32_t kFinestUsual = 200;  // lines per inch
    if (frame.screenFrequencyNorm > 0) return true;
    const int32_t ruling = frame.screenFrequency;
    const bool isResolution = limits.sourceResolutionX > 0 && ruling >= limits.sourceResolutionX;
    return ruling > 0 && ruling <= kFinestUsual && !isResolution;
}

}  // namespace

void ComputeDescreenResolution(FrameSettings& frame, const ScanLimits& limits) {
    const double wanted = double(frame.scaleX) / 100 * frame.inputResolution + 0.5;
    int resolution = int(wanted);
    if (resolution <= 600) {
        resolution = 600;
        if (frame.retainEdges && wanted <= 450.5) {
            const auto step = std::ranges::find_if(limits.resolutionSteps,
                                                   [](int32_t value) { return value >= 450; });
            if (step != limits.resolutionSteps.end()) resolution = *step;
        }
    }
    frame.inputResolution = int16_t(std::min(resolution, 32767));
    if (frame.descreenSmallWindow) {
        frame.descreenWindow = resolution <= 798 ? 17 : 21;
    } else {
        frame.descreenWindow = resolution <= 999 ? 25 : 33;
    }
    frame.scaleX = frame.scaleY = 100;
    frame.outputResolution = frame.inputResolution;
    frame.qFactor = 1;
}

bool CanShowScreen(const ScanLimits& limits) {
    return limits.sourceResolutionX == 0 || limits.sourceResolutionX >= kCoarsestScan;
}

bool DescreensScan(const FrameSettings& frame) {
    const SharpenMode mode = GetSharpenMode(frame);
    if (frame.bitsPerChannel < 8 || IsUnprocessed(frame)) return false;
    return HasScreenFrequency(mode) ? frame.descreenAfterScan != 0 : IsDescreenMode(mode);
}

int32_t PrepareDescreenScan(FrameSettings& frame, const ScanLimits& limits) {
    if (!DescreensScan(frame)) return 0;
    const SharpenMode mode = GetSharpenMode(frame);
    if (!CanShowScreen(limits)) {
        ChooseSharpenMode(
            frame, mode == SharpenMode::UsmDescreen ? SharpenMode::Usm : SharpenMode::NoFilter);
        return 0;
    }
    // The switches may be left over from an earlier filter.
    ChooseSharpenMode(frame, mode);
    FrameSettings scan = frame;
    ComputeDescreenResolution(scan, limits);
    frame.descreenWindow = scan.descreenWindow;
    frame.screenFrequency = static_cast<int16_t>(FindPrintRuling(frame, limits));
    return scan.inputResolution;
}

std::vector<AutoSharpenRow> DefaultAutoSharpenTable(SharpenMode mode) {
    // From weak to strong.
    constexpr SharpenMode kModes[] = {SharpenMode::AutoSharpenLess2, SharpenMode::AutoSharpenLess1,
                                      SharpenMode::AutoSharpenLess,  SharpenMode::AutoSharpen,
                                      SharpenMode::AutoSharpenMore,  SharpenMode::AutoSharpenMore1,
                                      SharpenMode::AutoSharpenMore2};
    const auto place = std::ranges::find(kModes, mode);
    if (place == std::end(kModes)) return {};
    const int32_t intensity = 10 * int32_t(place - kModes + 1);
    return {{0, 3, intensity}, {999999, 3, intensity}};
}

void SetDescreenParamsFromScreen(FrameSettings& frame, std::span<const AutoSharpenRow> table,
                                 const ScanLimits& limits) {
    if (!IsAutoSharpenMode(GetSharpenMode(frame)) || table.empty()) return;
    const float scale = std::abs(frame.scaleX + frame.scaleY) / 2;
    double effective = double(scale) * frame.inputResolution / 100;
    if (limits.ratioDenominator != 0 && limits.ratioNumerator != 0) {
        effective = effective * limits.ratioNumerator / limits.ratioDenominator;
    }
    const int32_t resolution = int32_t(effective);

    // The value lies between two rows, or at the only one.
    auto row = std::ranges::find_if(
        table, [&](const AutoSharpenRow& entry) { return entry.resolution >= resolution; });
    if (row == table.end()) --row;
    auto other = row;
    if (resolution < row->resolution && row != table.begin()) --other;
    const int32_t distance = std::abs(other->resolution - row->resolution);
    const double share =
        distance == 0 ? 1 : double(std::abs(resolution - row->resolution)) / distance;
    const double intensity = share * other->intensity + (1 - share) * row->intensity;
    const double score = share * other->matrixScore + (1 - share) * row->matrixScore;
    frame.usmIntensity = int16_t(intensity + 0.5);
    frame.usmMatrix = score < 4 ? 0 : score < 6 ? 1 : 2;
}

void AdaptAutoSharpening(FrameSettings& frame) {
    const SharpenMode mode = GetSharpenMode(frame);
    SetDescreenParamsFromScreen(frame, DefaultAutoSharpenTable(mode), {});
}

int32_t ClampScreenFrequency(int32_t ruling, const ScanLimits& limits) {
    const std::vector<int32_t>& steps = limits.resolutionSteps;
    if (steps.empty()) return ruling;
    const double longerSide = std::max(limits.extentWidth, limits.extentHeight);
    int32_t finest = steps.front();
    for (const int32_t step : steps) {
        if (step * longerSide < kLongestSide) finest = std::max(finest, step);
    }
    const int64_t byScale = int64_t{limits.sourceResolutionX} * limits.largestScale / 200;
    const int64_t highest = std::min<int64_t>(byScale, finest / 2);
    const int64_t lowest = (int64_t{limits.smallestScale} * steps.front() + 99) / 100;
    return int32_t(std::max(std::min<int64_t>(ruling, highest), lowest));
}

void SetPrintRuling(FrameSettings& frame, int32_t ruling, const ScanLimits& limits) {
    constexpr double kFilterFactor = 1.25;
    constexpr float kHighestNorm = 0.8F;
    frame.screenFrequency = static_cast<int16_t>(ClampScreenFrequency(ruling, limits));
    const double norm =
        double{1} * frame.screenFrequency / FindScanResolution(frame, limits) / kFilterFactor;
    frame.screenFrequencyNorm = norm < 1 ? norm : kHighestNorm;
}

int32_t FindPrintRuling(const FrameSettings& frame, const ScanLimits& limits) {
    int32_t ruling = kMagazineRuling;
    if (HasChosenRuling(frame, limits)) {
        // Finer dots than two pixels can't be seen.
        ruling = std::min<int32_t>(frame.screenFrequency, FindScanResolution(frame, limits) / 2);
    }
    return CanShowScreen(limits) ? ClampScreenFrequency(ruling, limits) : ruling;
}

}  // namespace qm
