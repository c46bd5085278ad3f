// A small uncompressed TIFF picture for tests, written without the program's own writers.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace qm::test {

struct TestPicture {
    int32_t width = 0;
    int32_t height = 0;
    int channels = 3;               // 1 grey, 3 RGB, 4 with another one, see `extraSample`
    int bits = 8;                   // 8 or 16
    int orientation = 0;            // of the tag, 1 to 8; 0 for none
    std::vector<uint16_t> samples;  // pixel by pixel
    std::vector<uint8_t> profile;   // of its colours; empty for none
    // A sample for each pixel, stored behind the picture as scans have it; empty for none.
    std::vector<uint16_t> infrared;
    int extraSample = -1;     // what a fourth channel means, as the tag says it; -1: no tag
    std::string make, model;  // of the camera; empty for none
    bool isBigEndian = false;
    bool isPhotograph = false;  // notes an exposure time

    TestPicture(int32_t width, int32_t height, int channels, int bits)
        : width(width),
          height(height),
          channels(channels),
          bits(bits),
          samples(size_t{1} * width * height * channels) {}
    uint16_t& At(int32_t x, int32_t y, int channel) {
        return samples[(size_t{1} * y * width + x) * channels + channel];
    }
};

void WriteTiff(const std::string& path, const TestPicture& picture, int resolution = 300);

}  // namespace qm::test
