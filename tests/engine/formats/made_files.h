// Small picture files made in code, one of each kind that the readers know.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/formats/tiff_directory.h"

namespace qm::test {

struct TiffForm {
    int samples = 3;
    int bits = 8;
    bool isLzw = false;  // with predictor
    bool isTiled = false;
    bool isBigEndian = false;
};

// All of 40 x 30 pixels, with an Exif directory, a profile and image resources where the format has
// a place for them.
std::vector<uint8_t> MakeTiff(const TiffForm& form);
// With `tags`, these are all that it has beside the picture.
std::vector<uint8_t> MakeJpeg(bool isProgressive, int bits = 8, TiffDirectory* tags = nullptr);
std::vector<uint8_t> MakePsd(bool isPacked, int bits = 8, std::vector<uint8_t> profile = {});

constexpr int32_t kMadeWidth = 40;
constexpr int32_t kMadeHeight = 30;
uint8_t MadeSample(int32_t x, int32_t y, int channel);

// A flat grey of 100 at the base. The first level makes it 10 lighter, the second adds 10 more in
// every fourth pixel of a row, from its own number on.
std::vector<uint8_t> MakePhotoCd(int levels);

}  // namespace qm::test
