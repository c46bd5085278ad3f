// What camera raw files carry beside their samples: tags and small pictures, in the file itself or
// in one of the same name that the camera has put beside it.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/formats/byte_source.h"
#include "engine/formats/tiff_tags.h"
#include "engine/image/packed_bitmap.h"
#include "engine/raw/identify.h"

namespace qm {

// The tags that describe the picture. `file` is the raw file at `path`.
std::optional<TiffTags> OpenRawTags(const std::string& path,
                                    const std::shared_ptr<const ByteSource>& file);

// Draws the picture that the camera has stored for a quick look, stretched over all of `target`.
// False when there is none.
bool DrawRawThumbnail(const std::string& path, const std::shared_ptr<const ByteSource>& file,
                      const RawFileIdentity& camera, PackedDib& target);

}  // namespace qm
