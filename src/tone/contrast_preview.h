// Shows what adaptive contrast will do to an image on its preview. The final image gets the
// correction as a whole (contrast_optimisation.h); the preview never keeps it.
#pragma once

#include <vector>

#include "tone/contrast_optimisation.h"
#include "ui/packed_bitmap.h"

namespace qm {

class ContrastPreview {
 public:
    // A copy of the preview with the correction inside `area`, a rectangle of its pixels. The part
    // of the work that doesn't depend on the settings is kept from the first call on.
    PackedDib Render(const PackedDib& preview, const RECT& area, const ContrastSettings& settings);

 private:
    std::vector<uint8_t> m_stretched;  // the preview after the local stretch, pixel by pixel
};

}  // namespace qm
