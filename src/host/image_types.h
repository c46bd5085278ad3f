// What a frame can become: the kinds of images and the filters that the control palette offers,
// with all settings of a frame that follow from the choice.
#pragma once

#include <vector>

#include "frames/frame_settings.h"
#include "host/frame_numbers.h"
#include "sharpen/sharpen_settings.h"

namespace qm {

// In the order of the list.
enum class ImageType {
    kColor8 = 1,
    kGrey8,
    kLineArt,
    kColor16,
    kGrey16,
    // Unprocessed data, for files only.
    kColorHdr,
    kGreyHdr,
    kColorHdrInfrared,
    kGreyHdrInfrared,
};

ImageType GetImageType(const FrameSettings& frame);
// Line art and images with an infrared channel can't be turned freely: such a frame is put upright.
// `qFactor` is that of frames which leave line art.
void SetImageType(FrameSettings& frame, ImageType type, double qFactor,
                  const FrameNumberContext& context);

// The filters in the order of the list, `GrainUsm` as `Grain` and `UsmDescreen` as `Descreen`.
std::vector<SharpenMode> GetOfferedSharpenModes();
int GetSharpenModeStringId(SharpenMode mode);

}  // namespace qm
