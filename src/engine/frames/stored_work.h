// What a picture's store holds for all kinds of originals together, and whether a person would miss
// any of it. The first frame that the program makes of a new picture is remembered for that.
#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <string>

#include "engine/frames/framed_picture.h"
#include "engine/settings/resource_file.h"

namespace qm {

struct FrameSettings;

// What the frames don't hold, each in one record: how a camera raw picture is developed, and other
// choices for the whole picture (`session/picture_choices.h`).
constexpr FourCharCode kDevelopPresetType = MakeFourCharCode("maCD");
constexpr FourCharCode kPictureChoicesType = MakeFourCharCode("PiCh");
constexpr int32_t kWholePictureId = 128;

void VisitStoredFrames(const ResourceFile& store,
                       const std::function<void(const FrameSettings&)>& visit);

bool RememberUntouchedFrame(ResourceFile& store, const FrameSettings& frame);
bool IsAroundWhole(const FrameSettings& frame, const FramedPicture& picture);
// Other programs can write another resolution into the same picture, or resize it. Frames, which
// are kept in inches, would then lie elsewhere: this brings all of them to the picture as it is
// now.
bool FitStoredFrames(ResourceFile& store, const FramedPicture& picture);
// Whether that can't be done, since the picture was cropped or turned.
bool HaveFramesLostTheirPlace(const ResourceFile& store, const FramedPicture& picture);
// Frames that are named after their picture follow its new name. Both are without an extension.
bool RenameStoredFrames(ResourceFile& store, const std::string& before, const std::string& name);
// For a picture whose file has another content now.
bool ForgetStoredFilmMeasurements(ResourceFile& store);
// As `FitStoredFrames`, for frames in memory.
void FitFrames(std::list<FrameSettings>& frames, const FramedPicture& before,
               const FramedPicture& picture);
// The picture on which a set was made lies beside it, under its id and a type of its own.
bool StorePictureOfSet(ResourceFile& store, FourCharCode type, int32_t id,
                       const FramedPicture& picture);
FramedPicture ReadPictureOfSet(const ResourceFile& store, FourCharCode type, int32_t id);

// Frames, or choices for the whole picture, that the program hasn't made by itself.
bool HoldsWork(const ResourceFile& store);

}  // namespace qm
