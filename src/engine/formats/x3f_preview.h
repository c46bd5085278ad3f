// The small picture in raw files of Sigma cameras (X3F).
#pragma once

#include "engine/formats/byte_source.h"
#include "engine/image/packed_bitmap.h"

namespace qm {

// Stretches it over all of `target`; false when the file has none or a damaged one.
bool DrawX3fPreview(const ByteSource& file, PackedDib& target);

}  // namespace qm
