// The way of settings from the picture that they were made on to another one. Whoever carries them
// there asks `BringToPicture`: saved settings and frame sets, new pictures that keep the settings
// of the one before, hot folders, and files that are added to jobs.
#pragma once

#include "engine/frames/frame_list.h"
#include "engine/frames/framed_picture.h"
#include "engine/image/orientation.h"

namespace qm {

// All corrections go along. The frames cover what they covered there and stand as the new picture
// does. What it can't become is replaced by what comes next to that, its film is measured anew, and
// names, cloned pixels and marks around red eyes stay behind. `madeOn` is all zeros where nobody
// has noted it. The list isn't empty.
FrameList BringToPicture(FrameList frames, const FramedPicture& madeOn, const FrameSource& source);

// For a frame of that picture which takes such settings over: these become its own again.
void KeepNameAndRetouching(const FrameSettings& own, FrameSettings& settings);
void KeepPlace(const FrameSettings& own, FrameSettings& settings);

// The part of it that concerns places, for jobs, which copy them alone.
struct ShownPicture {
    FramedPicture picture;
    Orientation orientation;
};
// Inches of scans are real, so frames keep theirs. Those of photographs aren't, since cameras note
// any resolution and are held to either side: there, frames cover the same part of what people see
// and become as many pixels as before. Whoever took the whole picture always gets the whole.
void FitPlaces(FrameList& frames, ShownPicture madeOn, const ShownPicture& now);

}  // namespace qm
