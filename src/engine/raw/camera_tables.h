// The facts about cameras that stand in resources/raw/: names and numbers of makers and models,
// what their files leave out, and how they see colours. Identification asks for them; they are read
// when it does so for the first time.
#pragma once

#include <cstdint>

#include "engine/raw/raw_description.h"

namespace qm {

// Trims make and model and sets the numbers that they lead to. What isn't known keeps its number.
void ClassifyCamera(RawDescription& raw);

// A field of 0 is not stated.
struct CameraParameterRow {
    int32_t modelId = 0;
    int32_t height = 0, width = 0, rawHeight = 0, rawWidth = 0;
    int32_t topMargin = 0, leftMargin = 0;
    int32_t black = 0, maximum = 0;
    int32_t colors = 0;
    uint32_t filters = 0;
    double shownAspect = 0;
    std::array<double, 4> preMultipliers{};
    RawLoader loader = RawLoader::kNone;
};
// Null when the table has no row for the camera.
const CameraParameterRow* FindCameraParameters(int32_t modelId);

// Sets the colour matrix of the camera, where one was measured.
void LookupColorMatrix(RawDescription& raw);

}  // namespace qm
