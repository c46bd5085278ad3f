#include "engine/preview/sharpen_patch.h"

#include <algorithm>
#include <cmath>

#include "engine/image/image_error.h"
#include "engine/preview/preview_frame.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/resolution_steps.h"

namespace qm {
namespace {

// One side of the patch: `pixels` around `centre`, moved inside the image.
void PlaceSide(double centre, double pixelsPerInch, double extent, int32_t& pixels, double& start,
               double& length) {
    const double whole = std::max(std::floor(extent * pixelsPerInch), 1.0);
    pixels = static_cast<int32_t>(std::clamp(double(pixels), 1.0, whole));
    length = std::min(pixels / pixelsPerInch, extent);
    // On whole pixels, so that nothing is blurred by half a pixel.
    const double first = std::clamp(centre * pixelsPerInch - pixels / 2.0, 0.0, whole - pixels);
    start = std::floor(first) / pixelsPerInch;
}

}  // namespace

int SharpenPatch::Read(const DoublePoint& centre, SIZE size, const FrameSettings& frame) {
    m_picture = {};
    const OutputScale scale = GetOutputScale(frame);
    if (!(scale.x > 0) || !(scale.y > 0)) return kImageFileError;
    DoubleRect area;
    PlaceSide(centre.x, scale.x, gCurrentImage.width, size.cx, area.x, area.width);
    PlaceSide(centre.y, scale.y, gCurrentImage.height, size.cy, area.y, area.height);
    PreviewPicture picture;
    const int error = ReadPreviewPicture(area, size, picture);
    if (error == kNoImageError) m_picture = std::move(picture);
    return error;
}

PackedDib SharpenPatch::Render(const FrameSettings& settings, bool sharpens) const {
    if (!m_picture) return {};
    FrameSettings frame = settings;
    if (!sharpens) frame.sharpenMode = static_cast<uint8_t>(SharpenMode::NoFilter);
    return RenderPreviewPicture(m_picture, frame);
}

}  // namespace qm
