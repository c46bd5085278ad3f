// The frames of the current image. The first one is the current frame, which all tools change. Each
// source keeps its list in its own store; whatever comes from there is checked and repaired here.
#pragma once

#include <list>
#include <string>
#include <string_view>

#include "engine/frames/frame_settings.h"
#include "engine/frames/frame_source.h"
#include "engine/settings/resource_file.h"

namespace qm {

// A list, so that references to a frame hold while others come and go.
using FrameList = std::list<FrameSettings>;

// Of this session; holds at least one frame from `LoadFrameList` on.
extern FrameList gFrameList;
// The head of the list. Without any frame it makes an empty one.
FrameSettings& CurrentFrame();

// Reads the frames of one type. Without a usable one the list becomes a copy of `fallback`. True
// when the store held any record of the type. Damaged records and those of other versions are left
// out.
bool LoadFrameList(FrameList& frames, const ResourceFile& store, FourCharCode type,
                   FrameSettings fallback, const FrameSource& source, bool savesToFiles = true);
// All frames or none: when it fails, the store keeps the list it had.
bool SaveFrameList(const FrameList& frames, ResourceFile& store, FourCharCode type);

// Repairs what damaged records, other images or other sources leave behind. Without `savesToFiles`,
// the preference to save to files, there is no HDR output.
void ValidateFrameList(FrameList& frames, const FrameSource& source, bool savesToFiles = true);
// What a stored record can hold wrong, whatever image is open.
void RepairStoredFrame(FrameSettings& frame, const FrameSource& source);
// The part of it that no source is needed for: values that no dialog gives, and grey-balance values
// of measuring points that are not set.
void RepairFrameValues(FrameSettings& frame);
// Whether an unprocessed image takes the infrared channel along. Nothing is cleaned by it then, and
// what the person chose for dust waits until this is switched off.
bool TakesInfraredAlong(const FrameSettings& frame);
void SetTakesInfraredAlong(FrameSettings& frame, bool isOn);
// Dust is removed, and unprocessed data delivered, with the infrared channel where the picture has
// one, and without it elsewhere.
void FitToChannels(FrameSettings& frame, const FrameSource& source);
// Sets the scales with which a frame keeps the pixels of the source, if it is to keep them.
void KeepSourcePixels(FrameSettings& frame, const FrameSource& source);
// Puts the frame inside the area that the source can acquire.
void ClampFrameToScanArea(FrameSettings& frame, const FrameSource& source);

void ClearDuplicateOutputNames(FrameList& frames);

// A new picture's first frame is called like its file. Such a name belongs to the picture: on
// another one its result would replace that of the first. These give it and take it away again.
void NameAfterPicture(FrameSettings& frame, const FrameSource& source);
void ForgetPictureName(FrameList& frames, const FrameSource& source);
// After the picture was renamed. Both names are without an extension.
void FollowPictureName(FrameSettings& frame, const std::string& before, const std::string& name);

// After their picture was turned, which stood as `before`. Those that stood like it go on doing so,
// the current one in any case; others have been turned by themselves.
void TurnFrames(FrameList& frames, const OrientationChoice& before, const OrientationChoice& now);

// Makes the frame at a position (counted from 1; the last one beyond the end) the current frame.
void MoveFrameToFront(FrameList& frames, int position);
void MoveFrameToFront(FrameList& frames, const FrameSettings& frame);

}  // namespace qm
