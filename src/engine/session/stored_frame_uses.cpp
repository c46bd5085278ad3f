// Shows the frames in the stores of all pictures to `VisitUses` (engine/frames/frame_uses.h).
#include "engine/base/files/app_folders.h"
#include "engine/base/files/folders.h"
#include "engine/base/session_value.h"
#include "engine/frames/frame_uses.h"
#include "engine/frames/stored_work.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/picture_stores.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// False when there may be more frames than could be shown.
bool ShowFramesOf(const std::string& path, const std::function<void(const FrameSettings&)>& show) {
    ResourceFile store;
    if (store.OpenReadOnly(path)) VisitStoredFrames(store, show);
    if (store.IsSound()) return true;
    const std::optional<FileStatus> status = GetFileStatus(path);
    return status ? status->size == 0 : IsMissing(path);
}

const UseSource kStoredFrames([](unsigned places, const UseVisit& visit) {
    const auto show = [&](const FrameSettings& frame) { visit({.frame = &frame}); };
    // A lent session has a copy of the store of some picture; that one counts like all others.
    const bool isOwnOpen = !IsSessionLent() && gSessionFile.IsOpen();
    if (isOwnOpen && (places & kOtherFrames)) {
        ResourceFile store;
        store.OpenCopy(gSessionFile);
        if (!(places & kFramesAsStored))
            RemoveResourceRange(store, GetFrameListType(gOriginalKind), 0, 0);
        VisitStoredFrames(store, show);
    }
    if (!(places & kOtherPictures)) return std::string();
    const std::string folder = CreatePrefsFolder().value_or("");
    std::string unreadable = OpenFile(folder, FileAccess::Read) ? std::string() : folder;
    for (const std::string& path : ListPictureStores()) {
        const bool isOwn = isOwnOpen && gSessionFile.IsStored() && path == gSessionFile.Path();
        if (!isOwn && !ShowFramesOf(path, show)) unreadable = path;
    }
    return unreadable;
});

}  // namespace
}  // namespace qm
