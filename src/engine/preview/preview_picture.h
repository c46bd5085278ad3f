// `PreviewPicture` is the part of the current image that a preview shows, scaled to the preview's
// size, with the tones and colours of its file. Corrections are computed from it again and again;
// the file is read once.
#pragma once

#include <cstdint>
#include <functional>

#include "engine/base/geometry/double_rect.h"
#include "engine/image/image_error.h"
#include "engine/image/packed_bitmap.h"
#include "engine/image/row_block.h"
#include "engine/image/row_views.h"
#include "platform/base/types.h"

namespace qm {

struct PreviewPicture {
    // Red, green and blue; 16 bits a sample for deep pictures. It lies as in the file.
    RowBlock rows;
    DoubleRect area;  // what it shows, in inches

    explicit operator bool() const { return rows.Count() > 0; }
    int32_t Width() const { return rows.Width(); }
    int32_t Height() const { return rows.Count(); }
    bool IsDeep() const { return rows.SampleBytes() == 2; }
};

// Called for rows `first` up to `last` when they were read; false stops the reading.
using PreviewRowsRead = std::function<bool(int32_t first, int32_t last)>;

// Reads an area of the current image. After kImageCancelled and kReadDamagedPart the picture holds
// the rows that were read, and white ones.
ImageError ReadPreviewPicture(const DoubleRect& area, SIZE size, PreviewPicture& picture,
                              const PreviewRowsRead& rowsRead = {});

// Smaller, or as it is when it has that size.
PreviewPicture ScalePreviewPicture(PreviewPicture picture, SIZE size);

// Makes the picture grey, as a coloured filter shows it: 1 red, 2 green, 3 blue.
void FilterPreviewPicture(PreviewPicture& picture, int filter);

// Between planar rows and the pixels of bitmaps with 32 bits; both have the same size.
void PackPreviewRows(const Rows<const uint8_t>& rows, const Rows<uint8_t>& pixels);

}  // namespace qm
