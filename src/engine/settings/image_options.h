// The general settings that finished images depend on, beside colour management, the film and the
// mixture of grey. People set them for all pictures, but an image that is made later is to become
// what it was when it was seen: jobs keep them with each entry. What an automatic adjustment is to
// find isn't seen before, so it follows the options of its own time.
#pragma once

#include <array>
#include <cstdint>

#include "engine/settings/general_settings.h"

namespace qm {

// Stored as it is. Each field holds the bytes of several settings; `image_options.cpp` lists them.
struct ImageOptions {
    std::array<uint8_t, 35> input{};      // what samples are taken to mean
    std::array<uint8_t, 8> masks{};
    std::array<uint8_t, 1> dust{};
    std::array<uint8_t, 2> output{};
    bool operator==(const ImageOptions&) const = default;
};
static_assert(sizeof(ImageOptions) == 46);

ImageOptions GetImageOptions(const GeneralSettings& settings);
// What is no number in damaged options stays as it was.
void SetImageOptions(const ImageOptions& options, GeneralSettings& settings);

}  // namespace qm
