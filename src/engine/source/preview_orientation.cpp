#include "engine/source/preview_orientation.h"

#include "engine/base/bytes/four_char_code.h"
#include "engine/base/session_value.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

OrientationChoice gPreviewOrientation;
const SessionValue kPreviewOrientationValue(gPreviewOrientation);

constexpr FourCharCode kOrientationType = MakeFourCharCode("PvOt");
constexpr FourCharCode kFileOrientationType = MakeFourCharCode("FiOt");
constexpr int32_t kOrientationId = 128;

struct StoredOrientation {
    int32_t isValid = 1;
    uint8_t mirrorH = 0;
    uint8_t mirrorV = 0;
    int16_t rotation = 0;
};
static_assert(sizeof(StoredOrientation) == 8);

bool StoreOrientation(FourCharCode type, const OrientationChoice& choice, const char* name) {
    const StoredOrientation stored{1, choice.mirrorH, choice.mirrorV, int16_t(choice.rotation)};
    return AddResource(gSessionFile, type, kOrientationId, RecordBytes(stored), name);
}

}  // namespace

void LoadImageOrientation() {
    if (LoadPreviewOrientation()) return;
    SetPreviewOrientation(gCurrentImage.upright);
}

void SetPreviewOrientation(const OrientationChoice& choice) { gPreviewOrientation = choice; }

const OrientationChoice& GetPreviewOrientation() { return gPreviewOrientation; }

bool TogglePreviewMirrorH() { return gPreviewOrientation.mirrorH = !gPreviewOrientation.mirrorH; }

bool TogglePreviewMirrorV() { return gPreviewOrientation.mirrorV = !gPreviewOrientation.mirrorV; }

int AdvancePreviewRotation() {
    return gPreviewOrientation.rotation = (gPreviewOrientation.rotation + 1) & 3;
}

bool LoadPreviewOrientation() {
    gPreviewOrientation = {};
    StoredOrientation stored;
    const std::optional<int32_t> id = GetResourceIdByIndex(gSessionFile, kOrientationType, 1);
    if (!id || !ReadResourceRecord(gSessionFile, kOrientationType, *id, stored)) return false;
    if (stored.isValid != 1 || stored.rotation < 0 || stored.rotation > 3) return false;
    gPreviewOrientation = {stored.mirrorH != 0, stored.mirrorV != 0, stored.rotation};
    return true;
}

bool SavePreviewOrientation() {
    ResourceBatch batch(gSessionFile);
    RemoveResourceRange(gSessionFile, kOrientationType, 0, 0);
    return StoreOrientation(kOrientationType, gPreviewOrientation, "pPreviewOrientation") &&
           batch.Commit();
}

bool TakeTurnOfFile() {
    StoredOrientation stored;
    const bool isKnown =
        ReadResourceRecord(gSessionFile, kFileOrientationType, kOrientationId, stored);
    const OrientationChoice before{stored.mirrorH != 0, stored.mirrorV != 0, stored.rotation};
    if (isKnown && before == gCurrentImage.upright) return false;
    StoreOrientation(kFileOrientationType, gCurrentImage.upright, "");
    return isKnown;
}

Orientation CurrentOrientation() { return ReduceOrientation(gPreviewOrientation); }

}  // namespace qm
