// Adding, removing and copying whole frames of the list together with the records that belong to
// them. The mouse on the preview, tool icons and keys end up here.
#pragma once

#include "engine/frames/frame_list.h"
#include "engine/frames/preview_geometry.h"

namespace qm {

// A new current frame as copy of `defaults` on this area. It takes the film profile of the frame
// that was current.
FrameSettings& AddFrame(FrameList& frames, const FrameSettings& defaults, const DoubleRect& area);

// Makes a copy of a frame the current one. Cloned pixels can be copied only from a frame of this
// session.
FrameSettings& PushFrameCopy(FrameList& frames, const FrameSettings& frame, bool copiesCloning);

// Puts a copy of the current frame behind it, with its corner at a point of the shown preview.
FrameSettings& DuplicateFrame(FrameList& frames, const PreviewGeometry& preview, POINT to);

// False, and nothing changed, for the last frame. Its red-eye regions and cloned areas stay in the
// session's store, so that Undo can bring it back whole.
bool RemoveHeadFrame(FrameList& frames);
// Deletes those that no frame names any more. When a job can't be read, everything stays.
void RemoveUnusedFrameRecords();

// Gives another frame the corrections of `from`. It keeps its place, name and output file. With
// `all` it also gets colour layers, dust removal and cloned pixels.
void CopyFrameCorrections(const FrameSettings& from, FrameSettings& to, bool all);

// What frames that were made on a picture become on the one at hand.
FrameList AsUsedHere(const FrameList& frames, const FramedPicture& madeOn = gFrameSource.picture);

// Makes the tone controls act on the current frame: on its colour channels, or on the only one.
void SelectTonesOfCurrentFrame();

}  // namespace qm
