// Finds dust and fibres in a picture without help from an infrared channel: everything that is a
// short dip or bump on a line through the picture, whether the line runs along the rows, along the
// columns or along a diagonal. Wide soft shapes of the picture never pass.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

struct DustSettings;

struct LineDefectSettings {
    bool findsBright = true;
    bool findsDark = true;
    int32_t maximumWidth = 1;    // of a defect, in pixels
    int32_t stepPerChannel = 0;  // the smallest edge, of 255 levels
    int32_t halfWidth = 1;       // of the smoothing across a line, 0..5

    static LineDefectSettings From(const DustSettings& settings);
};

// Marks what it finds. `image` has one or three planes of plain rows. False: stopped.
template <class Sample>
bool MarkLineDefects(const Rows<const Sample>& image, const LineDefectSettings& settings,
                     const Rows<uint8_t>& labels, const PassProgress& progress);

}  // namespace qm
