// Removes dust and scratches that can be told from the picture itself. The final image and the
// preview of the dialog both run it, on whole images or on parts with enough around them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/frames/dust_settings.h"
#include "engine/image/image_error.h"
#include "engine/image/rows.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

class Region;

struct VisibleRemoval {
    DustSettings settings;
    const Region* area = nullptr;  // in the pixels of the image; null: all of it
    bool isTurned = false;         // the image is shown after a quarter turn
    std::string temporaryFolder;   // for maps that don't fit into memory
};

// How long its stages take, for `PassProgress`.
std::vector<double> VisibleStageWeights(const DustSettings& settings);

// How far around a pixel the picture may decide about it, in pixels.
int32_t VisibleContext(const DustSettings& settings);

// Marks the defects in `labels`, which is clean.
template <class Sample>
ImageError FindVisibleDefects(const Rows<const Sample>& image, const VisibleRemoval& removal,
                              const Rows<uint8_t>& labels, PassProgress& progress);

// Finds the defects and fills them. After an error the image is of no use.
template <class Sample>
ImageError RemoveVisibleDefects(const Rows<Sample>& image, const VisibleRemoval& removal,
                                PassProgress& progress);

}  // namespace qm
