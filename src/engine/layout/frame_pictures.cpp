#include "engine/layout/frame_pictures.h"

#include <algorithm>
#include <utility>

#include "engine/source/picture_identity.h"
#include "platform/base/files.h"

namespace qm {
namespace {

bool IsNoted(const LayoutFrame& frame) {
    return frame.pixelSample != 0 || !frame.timeTaken.empty();
}

}  // namespace

bool MayBePictureOf(const LayoutFrame& frame, const std::string& path) {
    PictureIdentity own;
    own.taken = frame.timeTaken;
    own.sample = frame.pixelSample;
    return MayBeOnePicture(own, IdentifyPicture(path));
}

std::vector<std::string> FindOtherPictures(const PageLayout& layout) {
    std::vector<std::string> paths;
    for (const LayoutFrame& frame : layout.frames) {
        const std::string& path = frame.picturePath;
        if (frame.IsPicture() && IsNoted(frame) && std::ranges::find(paths, path) == paths.end() &&
            !MayBePictureOf(frame, path))
            paths.push_back(path);
    }
    return paths;
}

bool FollowMovedPictures(PageLayout& layout, const RenamedPaths& renamed) {
    bool hasMoved = false;
    for (LayoutFrame& frame : layout.frames) {
        if (!frame.IsPicture()) continue;
        std::string path = renamed.Follow(frame.picturePath);
        // Another memory card may have had its picture there.
        if (path == frame.picturePath || !MayBePictureOf(frame, path)) continue;
        frame.picturePath = std::move(path);
        hasMoved = true;
    }
    return hasMoved;
}

void NotePicture(LayoutFrame& frame) {
    const PictureIdentity there = IdentifyPicture(frame.picturePath);
    frame.timeTaken = there.taken;
    frame.pixelSample = there.sample;
}

void NoteUnknownPictures(PageLayout& layout) {
    for (LayoutFrame& frame : layout.frames) {
        if (frame.IsPicture() && !frame.picturePath.empty() && !IsNoted(frame)) NotePicture(frame);
    }
}

}  // namespace qm
