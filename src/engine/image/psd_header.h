// The header of a Photoshop file without resources and layers, behind which the samples follow
// plane by plane, as they are. Converted camera raw files and temporary images have it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace qm {

constexpr size_t kPsdHeaderSize = 40;

struct PsdHeader {
    int32_t width = 0;
    int32_t height = 0;
    int channels = 3;
    int bits = 8;
    // The format leaves these free; we tell readers of our own files something there.
    std::array<uint8_t, 6> reserved{};
};

std::array<uint8_t, kPsdHeaderSize> WritePsdHeader(const PsdHeader& header);

}  // namespace qm
