#include "engine/frames/stored_work.h"

#include "engine/frames/frame_list.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/store_content.h"

namespace qm {
namespace {

constexpr FourCharCode kUntouchedType = MakeFourCharCode("UFrm");
constexpr int32_t kUntouchedId = 128;
constexpr int16_t kFurtherKinds = 10;

bool IsFrameOfSomeKind(FourCharCode type) {
    if (type == GetFrameListType({}) || type == GetFrameListType({.transparent = true}))
        return true;
    OriginalKind kind{.furtherKindInUse = true};
    for (; kind.furtherKindNumber < kFurtherKinds; ++kind.furtherKindNumber) {
        if (type == GetFrameListType(kind)) return true;
    }
    return false;
}

}  // namespace

bool RememberUntouchedFrame(ResourceFile& store, const FrameSettings& frame) {
    return AddResource(store, kUntouchedType, kUntouchedId, RecordBytes(frame), "");
}

void VisitStoredFrames(const ResourceFile& store,
                       const std::function<void(const FrameSettings&)>& visit) {
    if (!store.IsOpen()) return;
    for (const StoredRecord& record : store.Content()->Slots()) {
        FrameSettings frame;
        if (record.data && IsFrameOfSomeKind(record.type) && RecordFromBytes(*record.data, frame))
            visit(frame);
    }
}

// Masks and cloned areas count with the frames that name them.
bool HoldsWork(const ResourceFile& store) {
    if (!store.IsOpen()) return false;
    const StoredRecord* const untouched = store.Content()->Find(kUntouchedType, kUntouchedId);
    int frames = 0;
    for (const StoredRecord& record : store.Content()->Slots()) {
        if (!record.data || !IsFrameOfSomeKind(record.type)) continue;
        if (++frames > 1 || !untouched || *record.data != *untouched->data) return true;
    }
    return false;
}

}  // namespace qm
