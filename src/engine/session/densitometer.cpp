#include "engine/session/densitometer.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "engine/color/color_transform_set.h"
#include "engine/color/proof_tables.h"
#include "engine/color/separation_table.h"
#include "engine/color/working_lab.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

int ToPercent(int value) { return value * 100 / 255; }

std::optional<HostInkColor> SeparateByTable(const ByteColor& color,
                                            const GeneralSettings& settings) {
    HostInkColor result;
    const Rows<const uint8_t> pixel = PlanarRows(color.data(), 1, 1, 3);
    const Rows<uint8_t> inks = PlanarRows(result.inks.data(), 1, 1, 4);
    if (settings.cmsInternalToOutput == kSeparationOutput) {
        const auto table = GetSeparationTable(settings);
        if (!table) return std::nullopt;
        table->Separate(pixel, inks);
        return result;
    }
    if (settings.cmsInternalToOutput != kProofOutput) return std::nullopt;
    const auto tables = GetProofTables(settings);
    std::array<uint16_t, 3> lab;
    const Rows<uint16_t> labPixel = PlanarRows(lab.data(), 1, 1, 3);
    if (!tables || !tables->CanSeparate() ||
        !WorkingLab(settings).ConvertForTables(pixel, labPixel))
        return std::nullopt;
    tables->Separate<uint8_t>(labPixel, inks);
    result.isOutOfGamut = !tables->IsInProofGamut(lab);
    return result;
}

// By the output profile when that prints with four inks, else as the host separates.
HostInkColor Separate(const ByteColor& color, const GeneralSettings& settings) {
    if (settings.cmsInternalToOutput == kProfileOutput) {
        const auto transforms = CurrentColorTransforms();
        const IcmTransform* const output = transforms ? transforms->workingToOutput.get() : nullptr;
        HostInkColor result;
        if (output && output->DestinationPlanes() == 4 &&
            output->TranslateIcmBits(PlanarRows(color.data(), 1, 1, 3),
                                     PlanarRows(result.inks.data(), 1, 1, 4))) {
            return result;
        }
    }
    if (std::optional<HostInkColor> result = SeparateByTable(color, settings)) return *result;
    return HostRgbToCmyk(color);
}

ColorReading ReadInks(const ByteColor& color, const GeneralSettings& settings) {
    const HostInkColor printed = Separate(color, settings);
    ColorReading reading;
    std::ranges::transform(printed.inks, reading.values.begin(), ToPercent);
    reading.total = std::accumulate(reading.values.begin(), reading.values.end(), 0);
    reading.isOutOfGamut = printed.isOutOfGamut;
    if (printed.isOutOfGamut) reading.printed = HostCmykToRgb(printed.inks);
    return reading;
}

}  // namespace

bool HasOutputProfile(const GeneralSettings& settings) {
    return settings.cmsInternalToOutput == kProfileOutput ||
           settings.cmsInternalToOutput == kProofOutput;
}

bool HasInkOutput(const GeneralSettings& settings) {
    constexpr int kInks = 4;
    if (settings.cmsInternalToOutput != kProfileOutput) {
        return settings.cmsInternalToOutput == kSeparationOutput ||
               settings.cmsInternalToOutput == kProofOutput;
    }
    const auto transforms = CurrentColorTransforms();
    return transforms && transforms->workingToOutput &&
           transforms->workingToOutput->DestinationPlanes() == kInks;
}

uint8_t ToggleShownChannel(uint8_t shown, uint8_t all, int channel) {
    const auto next = static_cast<uint8_t>((shown ^ 1 << channel) & all);
    return next == 0 ? all : next;
}

int CountChannels(ColorModel model) {
    return model == ColorModel::kGrey ? 1 : model == ColorModel::kCmyk ? 4 : 3;
}

std::array<const char*, 4> GetChannelLabels(ColorModel model) {
    switch (model) {
        case ColorModel::kCmyk:
        case ColorModel::kCmy:
            return {"C", "M", "Y", "K"};
        case ColorModel::kLab:
            return {"L", "a", "b", ""};
        case ColorModel::kHsl:
            return {"H", "S", "L", ""};
        case ColorModel::kGrey:
            return {"K", "", "", ""};
        case ColorModel::kLch:
            return {"L", "C", "H", ""};
        default:
            return {"R", "G", "B", ""};
    }
}

ByteColor GetMeasuredColor(const ByteColor& color, ColorModel model, bool isGreyFrame) {
    if (model != ColorModel::kGrey && !isGreyFrame) return color;
    const auto grey = static_cast<uint8_t>((color[0] + color[1] + color[2] + 1) / 3);
    ByteColor result{grey, grey, grey};
    const auto transforms = CurrentColorTransforms();
    if (model != ColorModel::kGrey && transforms && transforms->greyToWorking) {
        TranslateGrey8ToRgb8(*transforms->greyToWorking, PlanarRows(&grey, 1, 1, 1),
                             PlanarRows(result.data(), 1, 1, 3));
    }
    return result;
}

ColorReading ReadColor(const ByteColor& measured, ColorModel model,
                       const GeneralSettings& settings) {
    switch (model) {
        case ColorModel::kRgb:
            return {{measured[0], measured[1], measured[2]}};
        case ColorModel::kCmyk:
            return ReadInks(measured, settings);
        case ColorModel::kCmy:
            return {{ToPercent(255 - measured[0]), ToPercent(255 - measured[1]),
                     ToPercent(255 - measured[2])}};
        case ColorModel::kGrey:
            return {{static_cast<int>(std::lround((255 - measured[0]) / 2.55))}};
        case ColorModel::kHsl: {
            const HslColor hsl = HostRgbToHsl(measured);
            return {{hsl.hue, hsl.saturation, hsl.lightness}};
        }
        case ColorModel::kLab:
        case ColorModel::kLch:
            break;
    }
    const LabColor lab = HostRgbToLab(measured);
    if (model == ColorModel::kLab) return {{lab.lightness, lab.a, lab.b}};
    const LchColor lch = LabToLch(lab.lightness, lab.a, lab.b);
    return {{lch.lightness, lch.chroma, lch.hue}};
}

}  // namespace qm
