// A number for the pixels of a picture file, by which it is known again whatever its name is.
// Ratings, captions and other tags that programs write into the file don't change it.
#pragma once

#include <cstdint>
#include <string>

namespace qm {

struct PixelSamples {
    uint64_t sample = 0;
    uint64_t formerSample = 0;  // as earlier versions took it, whose records still hold it
};
// Zeros for a file that can't be read.
PixelSamples SamplePixels(const std::string& path);

}  // namespace qm
