// What a frame can become: the kinds of images and the filters that the control palette offers,
// with all settings of a frame that follow from the choice.
#pragma once

#include <string>
#include <vector>

#include "engine/frames/frame_settings.h"
#include "engine/session/frame_numbers.h"
#include "engine/sharpen/sharpen_settings.h"

namespace qm {

struct CurrentImage;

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
// Those that the picture can become, and in any case the present one.
std::vector<ImageType> GetOfferedImageTypes(const CurrentImage& image, ImageType present);
inline bool IsForFilesOnly(ImageType type) { return type >= ImageType::kColorHdr; }
// Such as "48->24 Bit Colour" for a picture that is reduced to 8 bits a sample.
std::string GetImageTypeName(ImageType type, bool isDeepPicture);

// Line art and images with an infrared channel can't be turned freely: such a frame is put upright.
// `qFactor` is that of frames which leave line art.
void SetImageType(FrameSettings& frame, ImageType type, double qFactor,
                  const FrameNumberContext& context);

// Filters in the order of the list; `GrainUsm` stands there as `Grain`.
std::vector<SharpenMode> BuildFilterModeTable(SharpenMode present);
std::string GetSharpenModeName(SharpenMode mode);

}  // namespace qm
