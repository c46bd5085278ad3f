// Shows on the screen what the output profile will make of an image: colours go through the profile
// and back. Single plates of the result can be looked at alone. The preview uses it.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/color/color_grid.h"

namespace qm {

struct ColorTransformSet;
struct GeneralSettings;

// A set bit shows a plate: red, green, blue for RGB profiles, else cyan, magenta, yellow, black.
struct OutputPlates {
    uint8_t rgb = 7;
    uint8_t cmyk = 15;
    bool operator==(const OutputPlates&) const = default;
};

// From colours of the working space to what is seen. A single plate is grey. Nothing when images
// keep the working colours or there is no usable output profile.
std::optional<ColorGrid8> BuildOutputSimulationGrid(const GeneralSettings& settings,
                                                    const ColorTransformSet& transforms,
                                                    OutputPlates plates);

// The same for RGB rows that stay in the working space: hidden channels are dark, a single one is
// grey. All or none show the grey value of the pixels.
void ShowRgbChannels(const Rows<uint8_t>& rows, uint8_t channels);

}  // namespace qm
