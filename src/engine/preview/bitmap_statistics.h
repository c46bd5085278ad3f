// What is counted on bitmaps of previews: histograms for the automatic levels and the histogram
// dialog, colourfulness by hue, mean colours. Only pixels of a
// frame count, also of a turned one.
#pragma once

#include <array>
#include <cstdint>

#include "engine/image/packed_bitmap.h"
#include "engine/preview/frame_pixels.h"
#include "engine/selective/hue_saturation.h"
#include "engine/tone/auto_levels.h"

namespace qm {

// Bitmaps have 24 or 32 bits; others count as empty.
LevelHistograms CountDibRectHistograms(const PackedDib& dib, const FramePixels& place);
HueSectorHistograms CountDibRectChromaHistograms(const PackedDib& dib, const FramePixels& place);

// Mean colour of the pixels whose level lies in low .. high; black when there are none. The level
// is the grey value or the mean of the three samples.
std::array<uint8_t, 3> AverageDibRectColorInRange(const PackedDib& dib, const FramePixels& place,
                                                  int low, int high, bool byGreyValue);

}  // namespace qm
