#include "engine/frames/framed_picture.h"

#include <algorithm>

namespace qm {

bool IsKnown(const FramedPicture& picture) {
    return std::min({picture.width, picture.height, picture.xResolution, picture.yResolution}) > 0;
}

DoubleRect WholeOf(const FramedPicture& picture) {
    return {0, 0, static_cast<double>(picture.width) / picture.xResolution,
            static_cast<double>(picture.height) / picture.yResolution};
}

// No scanner takes pictures of such a size so coarsely.
bool HasRealInches(const FramedPicture& picture) {
    constexpr int kCoarse = 100;     // pixels per inch
    constexpr double kLarge = 17.5;  // inches, the bed of large scanners
    if (picture.isPhotograph) return false;
    const DoubleRect whole = WholeOf(picture);
    return picture.xResolution >= kCoarse || std::max(whole.width, whole.height) <= kLarge;
}

}  // namespace qm
