// Removes dust and scratches from a whole image as its frame asks for it: set by set, each in its
// mask, from the picture itself or with the infrared channel of its scan.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/frames/dust_settings.h"
#include "engine/image/image_error.h"
#include "engine/retouch/dust/infrared_removal.h"

namespace qm {

class Region;
class SpooledRows;
struct ImageJob;

// What a frame asks for, with everything that a run needs to know. The dialog works with it too.
struct DustPlan {
    std::vector<DustSettings> sets;
    bool usesInfrared = false;
    // The strength of the infrared correction follows from the noise of the channel.
    bool isAutomatic = false;
};
DustPlan MakeDustPlan(const ImageJob& job);

// The part of the image that a set corrects, in its pixels.
struct DustArea {
    // A set whose mask is gone corrects nothing: the whole image isn't what the person chose.
    bool isMissing = false;
    std::shared_ptr<const Region> region;  // null: the whole image
};
DustArea FindDustArea(const ImageJob& job, const DustSettings& settings);

InfraredPicture DescribeInfraredPicture(const ImageJob& job);

// Pixels per inch of the original in the image.
int32_t GetImageResolution(const ImageJob& job);

bool NeedsDustPass(const ImageJob& job);
// The image is in the colours and tones that it is finished in. After an error the image is of
// no use.
ImageError RemoveDust(const ImageJob& job, SpooledRows& image);

}  // namespace qm
