#include "engine/retouch/dust/infrared_thresholds.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

namespace qm {
namespace {

bool IsOneOf(int32_t value, std::initializer_list<int32_t> values) {
    return std::find(values.begin(), values.end(), value) != values.end();
}

bool IsFamily24(const ScannerModel& scanner) { return IsOneOf(scanner.family, {24, 25, 26}); }
bool IsModel3010(const ScannerModel& scanner) {
    return IsOneOf(scanner.family, {21, 68, 85, 86}) && scanner.model == 3010;
}

// The value of the first step that a resolution doesn't exceed, else `last`.
template <class Value>
Value ByResolution(int32_t resolution, std::initializer_list<std::pair<int32_t, Value>> steps,
                   Value last) {
    for (const auto& [limit, value] : steps) {
        if (resolution <= limit) return value;
    }
    return last;
}

double GetSpreadLimit(int32_t detection, bool isGrainy) {
    constexpr double kLowest = 2.01;
    double highest = 10;
    if (!isGrainy && detection == 19) highest = 12.5;
    if (!isGrainy && detection == 20) highest = 17.5;
    return kLowest + (std::clamp(detection, 1, 18) - 1) * (highest - kLowest) / 17;
}

double LargestGain(int32_t detection, bool isGrainy) {
    if (isGrainy) {
        return detection <= 15 ? 1.75 + (detection - 1) * (1.5 - 1.75) / 15
                               : 1.5 + (detection - 16) * (1.4 - 1.5) / 4;
    }
    return detection <= 11 ? 1.75 + (detection - 1) * (1.25 - 1.75) / 11
                           : 1.25 + (detection - 12) * (1.05 - 1.25) / 8;
}

double GetDefectRadius(int32_t size, int32_t resolution, bool isGrainy) {
    constexpr double kFactors[] = {0.5, 0.7, 0.85, 0.925, 1.0, 1.075, 1.15, 1.3, 1.5, 1.75};
    const double radius =
        ByResolution<double>(
            resolution, {{500, 1.0}, {1000, 2.0}, {2000, 3.4}, {4000, 5.0}, {10000, 10.0}}, 15.0) *
        kFactors[std::clamp(size, 1, 10) - 1];
    return isGrainy && resolution <= 4000 ? radius * 0.875 : radius;
}

}  // namespace

InfraredThresholds ComputeInfraredThresholds(const InfraredStrength& strength, int32_t resolution,
                                             bool isGrainy) {
    const int32_t detection = std::clamp(strength.detection, 1, 20);
    return {.level = 38.25 - 1.75 * (detection - 1),
            .spread = GetSpreadLimit(detection, isGrainy),
            .radius = GetDefectRadius(strength.defectSize, resolution, isGrainy),
            .largestGain = LargestGain(detection, isGrainy)};
}

double GetGrainLimit(const ScannerModel& scanner) {
    if (IsModel3010(scanner)) return 0.18;
    if (IsFamily24(scanner)) {
        if (IsOneOf(scanner.model, {30, 2000})) return 0.20;
        if (IsOneOf(scanner.model, {40, 4000})) return 0.22;
        if (scanner.model == 8000) return 0.25;
    }
    if (scanner.family == 61 && IsOneOf(scanner.model, {7503, 7600, 7602})) return 0.18;
    if (scanner.family == 70) {
        if (IsOneOf(scanner.model, {4000, 4003, 4006, 4008, 4009})) return 0.07;
        if (scanner.model == 4004) return 0.08;
    }
    return 0.12;
}

double GetInfraredBlur(const ScannerModel& scanner, int32_t resolution) {
    if (!IsFamily24(scanner) || !IsOneOf(scanner.model, {8000, 9000})) return 0;
    const double blur = ByResolution<double>(
        resolution, {{1000, 1.5}, {2000, 1.75}, {3000, 2.5}, {4000, 3.5}, {6000, 5.25}}, 6.0);
    return scanner.model == 8000 ? blur - blur / 10 : blur;
}

InfraredStrength ChooseInfraredStrength(double noise, const ScannerModel& scanner,
                                        int32_t resolution, bool isGrainy) {
    int32_t detection = ByResolution<int32_t>(
        resolution, {{500, 6}, {1000, 8}, {2000, 12}, {4000, 14}, {10000, 15}}, 16);
    int32_t highest = 16;
    if (IsModel3010(scanner)) {
        highest = 17;
        if (resolution > 1000) {
            ++detection;
        } else if (!isGrainy) {
            detection += 3;
        }
    }
    if (IsFamily24(scanner) && IsOneOf(scanner.model, {50, 5000, 8000, 9000}) && resolution <= 1000)
        detection += 4;
    if (GetInfraredBlur(scanner, resolution) > 0) ++detection;
    detection +=
        ByResolution<int32_t>(static_cast<int32_t>(noise), {{20, 4}, {40, 3}, {60, 2}, {80, 1}}, 0);
    return {isGrainy ? std::min(detection, highest) : detection, 5};
}

OffsetRange GetOffsetSearchRange(const ScannerModel& scanner, bool isAcross) {
    const auto symmetric = [&](int32_t x, int32_t y) {
        if (isAcross) std::swap(x, y);
        return OffsetRange{-x, x, -y, y};
    };
    switch (scanner.family) {
        case 8:
            return IsOneOf(scanner.model, {501, 600, 4490}) ? symmetric(15, 25) : symmetric(10, 20);
        case 26:
            return {};
        case 68:
            return IsOneOf(scanner.model, {3006, 3009}) ? symmetric(5, 40) : symmetric(5, 15);
        case 70:
            return symmetric(20, 20);
        default:
            return symmetric(0, 15);
    }
}

}  // namespace qm
