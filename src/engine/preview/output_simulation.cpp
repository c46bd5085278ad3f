#include "engine/preview/output_simulation.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "engine/color/color_transform_set.h"
#include "engine/color/pixel_layout.h"
#include "engine/selective/grey_conversion.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

constexpr int kCmykPlanes = 4;

// `from` has the plate; inks are dark where there is much of them.
void ShowSinglePlate(const Rows<const uint8_t>& from, uint8_t shown, bool isInk,
                     const Rows<uint8_t>& rows) {
    const int plane = std::countr_zero(shown);
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t x = 0; x < rows.width; ++x) {
            const uint8_t value = from.At(x, y, plane);
            for (int c = 0; c < 3; ++c) {
                rows.At(x, y, c) = isInk ? static_cast<uint8_t>(255 - value) : value;
            }
        }
    }
}

}  // namespace

std::optional<ColorGrid8> BuildOutputSimulationGrid(const GeneralSettings& settings,
                                                    const ColorTransformSet& transforms,
                                                    OutputPlates plates) {
    if (settings.cmsInternalToOutput != kProfileOutput || !transforms.workingToOutput ||
        !transforms.outputToWorking) {
        return std::nullopt;
    }
    const int planes = transforms.workingToOutput->DestinationPlanes();
    const bool isCmyk = planes == kCmykPlanes;
    if (planes != 3 && !isCmyk) return std::nullopt;

    auto grid = MakeIdentityGrid<uint8_t>();
    std::vector<uint8_t> samples(size_t{kGridColors} * planes);
    const Rows<uint8_t> output = InterleavedRows(samples.data(), kGridColors, 1, planes);
    if (!transforms.workingToOutput->TranslateIcmBits<uint8_t, uint8_t>(grid.AsRow(), output)) {
        return std::nullopt;
    }
    const uint8_t all = isCmyk ? 15 : 7;
    const uint8_t shown = (isCmyk ? plates.cmyk : plates.rgb) & all;
    if (std::has_single_bit(shown)) {
        ShowSinglePlate(output, shown, isCmyk, grid.AsRow());
        return grid;
    }
    if (shown != 0) MaskChannels(output, shown);
    const bool isDone =
        transforms.outputToWorking->TranslateIcmBits<uint8_t, uint8_t>(output, grid.AsRow());
    return isDone ? std::optional(std::move(grid)) : std::nullopt;
}

void ShowRgbChannels(const Rows<uint8_t>& rows, uint8_t channels) {
    constexpr uint8_t kAll = 7;
    channels &= kAll;
    if (std::has_single_bit(channels)) return ShowSinglePlate(rows, channels, false, rows);
    if (channels != 0 && channels != kAll) {
        MaskChannels(rows, channels);
        return;
    }
    static const GreyConversion kMeanOfChannels(GreyConversionSettings{.mode = 0});
    const auto current = CurrentGreyConversion();
    Rows<uint8_t> grey = rows;
    grey.planes = 1;
    (current ? *current : kMeanOfChannels).Apply<uint8_t>(rows, grey);
    ShowSinglePlate(rows, 1, false, rows);
}

}  // namespace qm
