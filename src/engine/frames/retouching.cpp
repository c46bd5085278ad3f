#include "engine/frames/retouching.h"

#include <limits>

#include "engine/base/text/text_cut.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/selection_masks.h"
#include "engine/settings/session_stores.h"

namespace qm {

bool CanBeRetouched(const FrameSettings& frame) {
    return frame.bitsPerChannel >= 8 && !IsUnprocessed(frame);
}

void ForgetRetouching(FrameSettings& frame) {
    frame.redEyeName = {};
    ForgetCloning(frame);
}

void ForgetMissingRetouching(FrameList& frames) {
    for (FrameSettings& frame : frames) {
        if (!ReadMaskRegion(kRedEyeType, LoadText(frame.redEyeName))) frame.redEyeName = {};
        if (!LoadCloning(frame)) ForgetCloning(frame);
    }
}

void KeepRetouching(const FrameSettings& own, FrameSettings& frame) {
    frame.redEyeName = own.redEyeName;
    frame.cloningOn = own.cloningOn;
    frame.cloningRecordId = own.cloningRecordId;
}

std::shared_ptr<const Region> LoadRedEyes(const FrameSettings& frame, SIZE imageSize) {
    const std::string name = LoadText(frame.redEyeName);
    if (!ReadMaskRegion(kRedEyeType, name)) return nullptr;
    return std::make_shared<const Region>(
        LoadMaskForImage(kRedEyeType, name, {0, 0, imageSize.cx, imageSize.cy}).value_or(Region()));
}

std::string CopyRedEyes(const std::string& name) {
    const auto mask = ReadMaskRegion(kRedEyeType, name);
    const auto id = FindFreeResourceId(gSessionFile, kRedEyeType, kLowestRedEyeId,
                                       std::numeric_limits<int32_t>::max());
    if (!mask || !id) return name;
    const std::string copy = NameRedEyes(*id);
    return WriteMaskRecord(kRedEyeType, *id, copy, *mask) ? copy : name;
}

}  // namespace qm
