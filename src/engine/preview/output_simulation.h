// Shows on the screen what the output or a soft proof will make of an image: colours go through it
// and back. Single plates of the result can be looked at alone. The preview uses it.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "engine/color/color_grid.h"

namespace qm {

struct ColorTransformSet;
struct GeneralSettings;
class SoftProofSettings;

// A set bit shows a plate: red, green, blue for RGB profiles, else cyan, magenta, yellow, black.
struct OutputPlates {
    uint8_t rgb = 7;
    uint8_t cmyk = 15;
    bool operator==(const OutputPlates&) const = default;
};

// From colours of the working space to what is seen. A single plate is grey. A soft proof that is
// on comes first. Nothing when images keep the working colours or their output can't be shown.
std::optional<ColorGrid8> BuildOutputSimulationGrid(const GeneralSettings& settings,
                                                    const ColorTransformSet& transforms,
                                                    OutputPlates plates,
                                                    const SoftProofSettings* proof = nullptr);

// The grid above for the session's settings as they are now. It is made anew only when
// they have changed.
std::shared_ptr<const ColorGrid8> GetOutputSimulation(bool simulatesOutput, OutputPlates plates);

// The same for RGB rows that stay in the working space: hidden channels are dark, a single one is
// grey. All or none show the grey value of the pixels.
void ShowRgbChannels(const Rows<uint8_t>& rows, uint8_t channels);

}  // namespace qm
