// Picture files for the tests of readers and writers: a pattern with known samples, and files that
// other programs make of it, where they are installed.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/formats/image_reader.h"
#include "support/temp_folder.h"

namespace qm::test {

constexpr int32_t kPatternWidth = 61;
constexpr int32_t kPatternHeight = 47;

// Smooth, and different in each channel and direction; 0 ... 255.
uint8_t PatternSample(int32_t x, int32_t y, int channel);
// The same with a low byte that differs from the high one.
uint16_t DeepPatternSample(int32_t x, int32_t y, int channel);

// A folder with the pattern as rgb.ppm, grey.pgm, rgb16.ppm, grey16.pgm and as plain interleaved
// samples of four channels in cmyk.raw.
class PictureFolder : public TempFolder {
 public:
    PictureFolder();
    // Runs a shell command in the folder. False when it fails; its program may be missing.
    bool Run(const std::string& command) const;
};

bool IsInstalled(const std::string& program);

// Colour settings that leave samples as the file has them.
std::shared_ptr<const ReaderColors> PlainColors();

// All samples of a picture, channel by channel. `result` is that of the first row that failed.
std::vector<std::vector<uint16_t>> ReadAllSamples(ImageReader& reader, const ImageInfo& info,
                                                  ImageError& result);

}  // namespace qm::test
