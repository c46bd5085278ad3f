// What frames need to know about the open image and the source it comes from. The image source
// fills one for each image; defaults, repairs and file names take it as an argument, so that they
// also work for images of a batch.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/frames/framed_picture.h"
#include "engine/frames/preview_geometry.h"
#include "engine/image/orientation.h"

namespace qm {

// Strips along the edges that the source can't acquire, in inches.
struct ScanMargins {
    double left = 0;
    double right = 0;
    double top = 0;
    double bottom = 0;
};

struct FrameSource {
    FramedPicture picture;
    PreviewGeometry preview;        // also holds the size of the image in inches
    OrientationChoice orientation;  // how new frames stand
    int xResolution = 0;            // of the image in pixels per inch; 0: no image
    std::string displayName;        // of the source in use

    bool isDeveloped = false;         // a camera raw picture of a camera whose colours are known
    bool isDeep = false;              // more than 8 bits a sample
    bool hasInfrared = false;         // the image was opened with an infrared channel
    int32_t infraredChannelCode = 0;  // 0: the channel can't be used

    bool canInvert = true;
    bool canMultiScan = false;
    bool canMultiExpose = false;
    bool offersAutoFocus = false;
    bool offersAutoExposure = false;
    uint8_t autoExposureDefault = 0;
    uint8_t grainDissolver = 0;
    std::optional<ScanMargins> margins;

    std::string filmFamilyCode;  // of the film profiles in use, up to four characters
};

// Of the image that is open in this session.
extern const FrameSource& gFrameSource;
FrameSource& WritableFrameSource();

}  // namespace qm
