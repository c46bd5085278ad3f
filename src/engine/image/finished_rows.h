// Finished images are handed on row by row: whoever delivers one (to the host, into a file, to the
// printer) pulls its rows through `FinishedRows`. The image's road implements it; tests make their
// own.
#pragma once

#include <cstdint>
#include <string>

#include "engine/image/progress_image.h"
#include "engine/image/row_block.h"

namespace qm {

// What finished pixels mean.
enum class PixelKind { LineArt, Grey, Rgb, Lab, Cmyk };

struct FinalImageFormat {
    int32_t width = 0;  // before the image is turned
    int32_t height = 0;
    PixelKind kind = PixelKind::Rgb;
    int bits = 8;  // a sample: 1, 8 or 16

    int32_t Planes() const {
        return kind == PixelKind::Cmyk                            ? 4
               : kind == PixelKind::Rgb || kind == PixelKind::Lab ? 3
                                                                  : 1;
    }
    int SampleBytes() const { return bits == 16 ? 2 : 1; }
    // Of one plane in a row; 8 pixels of line art share one.
    int32_t RowSamples() const { return bits == 1 ? (width + 7) / 8 : width; }
};

class FinishedRows {
 public:
    virtual ~FinishedRows() = default;

    virtual const FinalImageFormat& Format() const = 0;
    // Reads the next rows from top to bottom, at most so many and none at the end. They are not yet
    // mirrored or turned. CMYK has 0 for no ink; line art is packed, 8 pixels in a sample, and a
    // set bit is black. L 100 is the highest sample; a and b have their 0 at 128 in 8 bits, and run
    // from -127 to 127 over all 16 bits. Answers a text for the person when it failed.
    virtual std::string Read(int32_t count, RowBlock& rows) = 0;
    // The small pictures of what was read so far.
    virtual const ProgressImage& Pictures() const = 0;
};

}  // namespace qm
