#include "engine/frames/stored_work.h"

#include <algorithm>

#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/resource_content.h"

namespace qm {
namespace {

constexpr FourCharCode kUntouchedType = MakeFourCharCode("UFrm");
constexpr int32_t kUntouchedId = 128;
constexpr FourCharCode kUntouchedDevelopmentType = MakeFourCharCode("UDev");
constexpr int32_t kDevelopmentId = 128;
constexpr FourCharCode kPictureType = MakeFourCharCode("FPic");
constexpr int32_t kPictureId = 128;  // `picture_record.h` has the others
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

static_assert(sizeof(FramedPicture) == 16);  // as it is stored

// Another size in pixels is another picture: nobody knows where its frames belong.
bool HasOtherInches(const FramedPicture& before, const FramedPicture& picture) {
    return before.width == picture.width && before.height == picture.height &&
           before.xResolution > 0 && before.yResolution > 0 &&
           (before.xResolution != picture.xResolution || before.yResolution != picture.yResolution);
}

void StretchFrame(FrameSettings& frame, const FramedPicture& before, const FramedPicture& picture) {
    StretchFrame(frame, static_cast<double>(before.xResolution) / picture.xResolution,
                 static_cast<double>(before.yResolution) / picture.yResolution);
}

// Also the one that tells whether anybody has worked on the picture.
bool ChangeStoredFrames(ResourceFile& store, const std::function<void(FrameSettings&)>& change) {
    std::vector<ResourceEntry> frames;
    for (const ResourceEntry& record : store.Content()->Slots()) {
        if (record.data && (IsFrameOfSomeKind(record.type) || record.type == kUntouchedType))
            frames.push_back(record);
    }
    return std::ranges::all_of(frames, [&](const ResourceEntry& record) {
        FrameSettings frame;
        if (!RecordFromBytes(*record.data, frame)) return true;
        change(frame);
        return AddResource(store, record.type, record.id, RecordBytes(frame), record.name);
    });
}

bool StretchStoredCloning(ResourceFile& store, const FramedPicture& before,
                          const FramedPicture& picture) {
    std::vector<int32_t> ids;
    for (int index = 1; index <= CountResources(store, kCloningType); ++index) {
        ids.push_back(GetResourceIdByIndex(store, kCloningType, index).value_or(0));
    }
    for (const int32_t id : ids) {
        const auto data = ViewResource(store, kCloningType, id);
        std::optional<Cloning> cloning = data ? ReadCloningRecord(*data) : std::nullopt;
        if (!cloning) continue;
        StretchCloning(*cloning, static_cast<double>(before.xResolution) / picture.xResolution,
                       static_cast<double>(before.yResolution) / picture.yResolution);
        const std::string name = GetResourceName(store, kCloningType, id).value_or("");
        if (!AddResource(store, kCloningType, id, WriteCloningRecord(*cloning), name)) return false;
    }
    return true;
}

}  // namespace

bool FitStoredFrames(ResourceFile& store, const FramedPicture& picture) {
    if (!store.IsOpen() || picture.xResolution <= 0 || picture.yResolution <= 0) return false;
    FramedPicture before;
    const bool isKnown = ReadResourceRecord(store, kPictureType, kPictureId, before);
    if (isKnown && before == picture) return true;
    ResourceBatch batch(store);
    if (isKnown && HasOtherInches(before, picture)) {
        const auto stretch = [&](FrameSettings& frame) { StretchFrame(frame, before, picture); };
        if (!ChangeStoredFrames(store, stretch) || !StretchStoredCloning(store, before, picture))
            return false;
    }
    return AddResource(store, kPictureType, kPictureId, RecordBytes(picture), "") && batch.Commit();
}

bool RenameStoredFrames(ResourceFile& store, const std::string& before, const std::string& name) {
    if (!store.IsOpen() || before.empty() || name.empty() || before == name) return true;
    return ChangeStoredFrames(
        store, [&](FrameSettings& frame) { FollowPictureName(frame, before, name); });
}

void FitFrames(std::list<FrameSettings>& frames, const FramedPicture& before,
               const FramedPicture& picture) {
    if (!HasOtherInches(before, picture)) return;
    for (FrameSettings& frame : frames) StretchFrame(frame, before, picture);
}

bool RememberUntouchedFrame(ResourceFile& store, const FrameSettings& frame) {
    ResourceBatch batch(store);
    const auto development = ViewResource(store, kDevelopPresetType, kDevelopmentId);
    if (development &&
        !AddResource(store, kUntouchedDevelopmentType, kDevelopmentId, *development, ""))
        return false;
    return AddResource(store, kUntouchedType, kUntouchedId, RecordBytes(frame), "") &&
           batch.Commit();
}

void VisitStoredFrames(const ResourceFile& store,
                       const std::function<void(const FrameSettings&)>& visit) {
    if (!store.IsOpen()) return;
    for (const ResourceEntry& record : store.Content()->Slots()) {
        FrameSettings frame;
        if (record.data && IsFrameOfSomeKind(record.type) && RecordFromBytes(*record.data, frame))
            visit(frame);
    }
}

// Masks and cloned areas count with the frames that name them.
bool HoldsWork(const ResourceFile& store) {
    if (!store.IsOpen()) return false;
    const ResourceEntry* const developed =
        store.Content()->Find(kDevelopPresetType, kDevelopmentId);
    const ResourceEntry* const before =
        store.Content()->Find(kUntouchedDevelopmentType, kDevelopmentId);
    if (developed && before && *developed->data != *before->data) return true;
    const ResourceEntry* const untouched = store.Content()->Find(kUntouchedType, kUntouchedId);
    int frames = 0;
    for (const ResourceEntry& record : store.Content()->Slots()) {
        if (!record.data || !IsFrameOfSomeKind(record.type)) continue;
        if (++frames > 1 || !untouched || *record.data != *untouched->data) return true;
    }
    return false;
}

}  // namespace qm
