// The development of the current image, when that is a camera raw picture of a camera whose colours
// are known. Jobs, the preview and measurements take it from here.
#pragma once

#include "engine/raw/develop_engine.h"

namespace qm {

struct JobSource;

// Begins to develop the image that has just become the current one: neutral, in the light that its
// camera saw. Called by `SetCurrentImage`.
void StartRawDevelopment();

// The light that the camera has noted. Where it hasn't, the picture is measured in its file.
void ApplyAsShotWhiteBalance();

// What makes the picture itself neutral, measured in its file. The preview measures what it shows
// (session/light_source.h); this is for images that nobody has seen before.
void ApplyAutomaticWhiteBalance();

// From XYZ, relative to white, to the linear colours of the working space.
const Matrix3x3& GetXyzToWorkingMatrix();

// Gives a job its copy of the development.
void AddRawDevelopment(JobSource& source);

}  // namespace qm
