// The image resources that written files carry: a thumbnail made of the finished image, and paths
// and caption of the source. TIFF, JPEG and EPS files all take the same records.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "engine/formats/image_resources.h"
#include "engine/formats/tiff_directory.h"
#include "engine/image/progress_image.h"

namespace qm {

// Empty when there is no picture or it can't be compressed.
std::vector<uint8_t> BuildThumbnailResource(const ProgressImage::Picture& picture);

// The source's paths, numbered anew without gaps, and its caption. `read` answers the resource with
// an id, or nothing.
std::vector<uint8_t> CollectImageResources(
    const std::function<std::optional<ImageResource>(int id)>& read);

// With the caption that TIFF files may have in a tag alone.
std::vector<uint8_t> CompleteImageResources(std::vector<uint8_t> resources,
                                            const TiffDirectory& tags);

}  // namespace qm
