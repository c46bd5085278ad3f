// Removes dust and scratches with the help of the infrared channel of a scan. Dust blocks infrared
// light and the film lets it through, so a defect is where the channel is darker than around it. A
// faint one still shows the picture and is brightened again; what a deep one hides is taken from
// around it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/image/image_error.h"
#include "engine/image/rows.h"
#include "engine/retouch/dust/infrared_model.h"
#include "engine/retouch/dust/infrared_offset.h"
#include "engine/retouch/dust/infrared_thresholds.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

class Region;

// For each channel tables of 65,536 entries between samples of the image and the levels of the
// picture file, in which a defect takes a share of the light.
struct InfraredTones {
    std::array<std::vector<uint16_t>, 3> toLevels;
    std::array<std::vector<uint16_t>, 3> toSamples;
};

// What is known of a picture and its infrared channel.
struct InfraredPicture {
    ScannerModel scanner;
    int32_t resolution = 0;  // pixels per inch of the image
    bool isNegative = false;
    bool isUnprocessed = false;
    bool hidesPicture = false;  // a film whose dyes block infrared light
    double gamma = 0;           // that linear samples are averaged with; 0: as they are
    InfraredTones tones;
};

struct InfraredRemoval {
    const InfraredPicture* picture = nullptr;
    const Region* area = nullptr;  // in the pixels of the image; null: all of it
    InfraredOffset offset;
    InfraredModel model;
    InfraredStrength strength;
    std::string temporaryFolder;  // for maps that don't fit into memory
};

bool IsGrainy(const InfraredPicture& picture, const InfraredModel& model);

// How long its stages take, for `PassProgress`.
std::vector<double> InfraredStageWeights();

// How far around a pixel both channels may decide about it, in pixels.
int32_t InfraredContext(const InfraredPicture& picture, const InfraredStrength& strength);

// Both change the infrared channel. The first marks in `labels` what the second
// would correct.
template <class Sample>
ImageError FindInfraredDefects(const Rows<const Sample>& image, const Rows<Sample>& infrared,
                               const InfraredRemoval& removal, const Rows<uint8_t>& labels,
                               PassProgress& progress);
template <class Sample>
ImageError RemoveInfraredDefects(const Rows<Sample>& image, const Rows<Sample>& infrared,
                                 const InfraredRemoval& removal, PassProgress& progress);

}  // namespace qm
