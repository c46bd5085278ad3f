// Values for the dust removal that suit a picture, proposed by its resolution and by how much its
// own pixels differ from each other.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"

namespace qm {

struct DustSettings;

// Changes defect size, detection, intensity and defect type. `image` is a typical part of the
// picture without corrections of dust.
void SuggestDustSettings(const Rows<const uint8_t>& image, int32_t resolution,
                         DustSettings& settings);

}  // namespace qm
