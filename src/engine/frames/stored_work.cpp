#include "engine/frames/stored_work.h"

#include <algorithm>

#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/settings_sets.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/resource_content.h"

namespace qm {
namespace {

constexpr FourCharCode kUntouchedType = MakeFourCharCode("UFrm");
constexpr int32_t kUntouchedId = 128;
constexpr struct {
    FourCharCode type, untouched;
} kWholePicture[] = {{kDevelopPresetType, MakeFourCharCode("UDev")},
                     {kPictureChoicesType, MakeFourCharCode("UPCh")}};
constexpr FourCharCode kPictureType = MakeFourCharCode("FPic");
constexpr int32_t kPictureId = 128;  // `picture_record.h` has the others
constexpr int16_t kFurtherKinds = 10;
// The name of the record beside a set. Older programs read no name, and no longer record.
constexpr std::string_view kPhotographName = "photograph";

bool IsFrameOfSomeKind(FourCharCode type) {
    if (type == GetFrameListType({}) || type == GetFrameListType({.transparent = true}))
        return true;
    OriginalKind kind{.furtherKindInUse = true};
    for (; kind.furtherKindNumber < kFurtherKinds; ++kind.furtherKindNumber) {
        if (type == GetFrameListType(kind)) return true;
    }
    return false;
}

static_assert(sizeof(PictureExtent) == 16);  // as it is stored

struct Stretching {
    double x = 1;
    double y = 1;
};

// Sides of resized pictures are rounded.
bool HasSameProportions(const FramedPicture& before, const FramedPicture& picture) {
    const int64_t difference =
        int64_t{before.width} * picture.height - int64_t{before.height} * picture.width;
    return std::abs(difference) <= std::max(before.width, before.height);
}

// How the picture's inches have changed. In other proportions nobody knows where its frames belong.
std::optional<Stretching> FindStretching(const FramedPicture& before,
                                         const FramedPicture& picture) {
    if (!IsKnown(before) || !IsKnown(picture) || !HasSameProportions(before, picture))
        return std::nullopt;
    const auto ratio = [](double width, double resolution, double newWidth, double newResolution) {
        return newWidth / newResolution / (width / resolution);
    };
    return Stretching{
        ratio(before.width, before.xResolution, picture.width, picture.xResolution),
        ratio(before.height, before.yResolution, picture.height, picture.yResolution)};
}

void FitFrame(FrameSettings& frame, const FramedPicture& before, const FramedPicture& picture) {
    if (const std::optional<Stretching> stretching = FindStretching(before, picture)) {
        StretchFrame(frame, stretching->x, stretching->y);
    } else if (IsKnown(before) && IsKnown(picture) && IsAroundWhole(frame, before)) {
        const DoubleRect whole = WholeOf(picture);
        ResetFrameRect(frame, whole.width, whole.height);
    }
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

bool StretchStoredCloning(ResourceFile& store, const Stretching& stretching) {
    std::vector<int32_t> ids;
    for (int index = 1; index <= CountResources(store, kCloningType); ++index) {
        ids.push_back(GetResourceIdByIndex(store, kCloningType, index).value_or(0));
    }
    for (const int32_t id : ids) {
        const auto data = ViewResource(store, kCloningType, id);
        std::optional<Cloning> cloning = data ? ReadCloningRecord(*data) : std::nullopt;
        if (!cloning) continue;
        StretchCloning(*cloning, stretching.x, stretching.y);
        const std::string name = GetResourceName(store, kCloningType, id).value_or("");
        if (!AddResource(store, kCloningType, id, WriteCloningRecord(*cloning), name)) return false;
    }
    return true;
}

}  // namespace

bool IsAroundWhole(const FrameSettings& frame, const FramedPicture& picture) {
    const DoubleRect whole = WholeOf(picture), &rect = frame.frameRect;
    const double pixel = 1.0 / std::min(picture.xResolution, picture.yResolution);
    return frame.fineRotation == 0 && std::abs(rect.x) < pixel && std::abs(rect.y) < pixel &&
           std::abs(rect.width - whole.width) < pixel &&
           std::abs(rect.height - whole.height) < pixel;
}

bool FitStoredFrames(ResourceFile& store, const FramedPicture& picture) {
    if (!store.IsOpen() || picture.xResolution <= 0 || picture.yResolution <= 0) return false;
    FramedPicture before;
    const bool isKnown = ReadResourceRecord<PictureExtent>(store, kPictureType, kPictureId, before);
    if (isKnown && before == picture) return true;
    ResourceBatch batch(store);
    if (isKnown) {
        const auto fit = [&](FrameSettings& frame) { FitFrame(frame, before, picture); };
        const std::optional<Stretching> stretching = FindStretching(before, picture);
        if (!ChangeStoredFrames(store, fit) ||
            (stretching && !StretchStoredCloning(store, *stretching)))
            return false;
    }
    return AddResource(store, kPictureType, kPictureId, RecordBytes<PictureExtent>(picture), "") &&
           batch.Commit();
}

bool HaveFramesLostTheirPlace(const ResourceFile& store, const FramedPicture& picture) {
    FramedPicture before;
    if (!ReadResourceRecord<PictureExtent>(store, kPictureType, kPictureId, before) ||
        HasSameProportions(before, picture))
        return false;
    bool isLost = false;
    VisitStoredFrames(store, [&](const FrameSettings& frame) {
        // These lie on the picture, too.
        const bool hasPlaces = HasCloning(frame) || frame.redEyeName[0] || frame.maskName[0] ||
                               !ListMasksOfFrame(frame).empty();
        isLost = isLost || hasPlaces || !IsAroundWhole(frame, before);
    });
    return isLost;
}

bool RenameStoredFrames(ResourceFile& store, const std::string& before, const std::string& name) {
    if (!store.IsOpen() || before.empty() || name.empty() || before == name) return true;
    return ChangeStoredFrames(
        store, [&](FrameSettings& frame) { FollowPictureName(frame, before, name); });
}

bool ForgetStoredFilmMeasurements(ResourceFile& store) {
    return ChangeStoredFrames(store, ForgetFilmMeasurements);
}

void FitFrames(std::list<FrameSettings>& frames, const FramedPicture& before,
               const FramedPicture& picture) {
    for (FrameSettings& frame : frames) FitFrame(frame, before, picture);
}

bool StorePictureOfSet(ResourceFile& store, FourCharCode type, int32_t id,
                       const FramedPicture& picture) {
    return AddResource(store, type, id, RecordBytes<PictureExtent>(picture),
                       picture.isPhotograph ? kPhotographName : "");
}

FramedPicture ReadPictureOfSet(const ResourceFile& store, FourCharCode type, int32_t id) {
    PictureExtent extent;
    ReadResourceRecord(store, type, id, extent);
    return {extent, GetResourceName(store, type, id) == kPhotographName};
}

bool RememberUntouchedFrame(ResourceFile& store, const FrameSettings& frame) {
    ResourceBatch batch(store);
    for (const auto& [type, untouched] : kWholePicture) {
        const auto record = ViewResource(store, type, kWholePictureId);
        if (record && !AddResource(store, untouched, kWholePictureId, *record, "")) return false;
    }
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
    for (const auto& [type, untouched] : kWholePicture) {
        const ResourceEntry* const now = store.Content()->Find(type, kWholePictureId);
        const ResourceEntry* const before = store.Content()->Find(untouched, kWholePictureId);
        if (now && before && *now->data != *before->data) return true;
    }
    const ResourceEntry* const untouched = store.Content()->Find(kUntouchedType, kUntouchedId);
    int frames = 0;
    for (const ResourceEntry& record : store.Content()->Slots()) {
        if (!record.data || !IsFrameOfSomeKind(record.type)) continue;
        if (++frames > 1 || !untouched || *record.data != *untouched->data) return true;
    }
    return false;
}

}  // namespace qm
