// Finds the scratches of film: long, thin, straight, and along the transport of the film, so along
// the rows or the columns of the picture.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

class Region;
struct DustSettings;

struct ScratchSettings {
    bool isVertical = true;  // in these rows, not as the person sees them
    bool isBright = true;
    int32_t maximumWidth = 5;
    int32_t stepPerChannel = 5;  // the smallest edge, of 255 levels
    int32_t length = 30;         // so many lines in a row have to show it
    int32_t smoothing = 4;       // so many pixels before and behind are averaged

    // `isTurned`: the rows are shown after a quarter turn.
    static ScratchSettings From(const DustSettings& settings, bool isTurned);
};

// Marks scratches inside `area`; null: everywhere. `found` is a map of the same size for the
// search's own use. False: stopped.
template <class Sample>
bool MarkScratches(const Rows<const Sample>& image, const ScratchSettings& settings,
                   const Region* area, const Rows<uint8_t>& found, const Rows<uint8_t>& labels,
                   const PassProgress& progress);

}  // namespace qm
