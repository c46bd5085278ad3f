#include "engine/selective/grey_edits.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

constexpr double kSmallestShare = 0.05;
constexpr int kDarkest = 999;
constexpr int kInks = 3;

// The two components of a colour that move together: with both, its pixels change without getting
// a hue.
int16_t& Cell(GreyConversionSettings& settings, int color, int half) {
    const int component = color % kInks + half * kInks;
    return settings.sixColorTable[color * kColorComponents + component];
}

std::optional<GreyConversionSettings> ReadPreset(std::span<const uint8_t> record) {
    GreyConversionSettings preset;
    if (!RecordFromBytes(record, preset)) return {};
    RepairGreyConversionSettings(preset);
    return preset;
}

}  // namespace

void MoveGreyBoundary(GreyConversionSettings& settings, GreyBoundary boundary, double place) {
    auto& [red, green, blue] = settings.weights;
    const bool movesRed = boundary == GreyBoundary::kRedGreen;
    double& moved = movesRed ? red : blue;
    const double other = movesRed ? blue : red;
    const double share = std::round(100 * (movesRed ? place : 1 - place)) / 100;
    moved = std::clamp(share, kSmallestShare, std::max(1 - other - kSmallestShare, kSmallestShare));
    green = 1 - red - blue;
}

int GetGreyDarkness(const GreyConversionSettings& settings, int color) {
    GreyConversionSettings copy = settings;
    return Cell(copy, color, 0);
}

void StepGreyDarkness(GreyConversionSettings& settings, int color, int step) {
    for (int half : {0, 1}) {
        int16_t& value = Cell(settings, color, half);
        value = static_cast<int16_t>(std::clamp(value + step, -kDarkest, kDarkest));
    }
}

bool IsGreyPreset(std::span<const uint8_t> record, const GreyConversionSettings& settings) {
    const auto preset = ReadPreset(record);
    if (!preset) return false;
    switch (settings.mode) {
        case kWeightedGrey:
            return preset->weights == settings.weights;
        case kSixColorGrey:
            return preset->sixColorTable == settings.sixColorTable;
        default:
            return preset->twelveColorTable == settings.twelveColorTable;
    }
}

bool ApplyGreyPreset(std::span<const uint8_t> record, GreyConversionSettings& settings) {
    const auto preset = ReadPreset(record);
    if (!preset) return false;
    settings.weights = preset->weights;
    settings.sixColorTable = preset->sixColorTable;
    settings.twelveColorTable = preset->twelveColorTable;
    return true;
}

}  // namespace qm
