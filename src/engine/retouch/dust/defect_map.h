// The defect map of the dust removal: a byte for each pixel that says what was found there. The
// searches write it, the filling replaces the pixels that it marks.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"

namespace qm {

class Region;

enum DefectLabel : uint8_t {
    kCleanPixel = 0,
    kDefectPixel = 2,
    kRejectedPixel = 8,  // looked like a defect, but lies in a busy part of the picture
};

// Clears what lies outside the part of the picture that is to be corrected. Null: all is inside.
void ClearLabelsOutsideDustArea(const Rows<uint8_t>& labels, const Region* area);

// Gives `label` to everything that lies within `radius` pixels of it, whatever was there.
void DilateLabel(const Rows<uint8_t>& labels, DefectLabel label, int32_t radius);

}  // namespace qm
