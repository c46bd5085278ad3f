// The small picture in raw files of Kodak cameras (DCR), which is no JPEG: brightnesses and colours
// in Kodak's own code.
#pragma once

#include <memory>

#include "engine/formats/byte_source.h"
#include "engine/image/packed_bitmap.h"
#include "engine/raw/identify.h"

namespace qm {

// Stretches it over all of `target`; false when the file has none.
bool DrawKodakPreview(const std::shared_ptr<const ByteSource>& file, const RawFileIdentity& camera,
                      PackedDib& target);

}  // namespace qm
