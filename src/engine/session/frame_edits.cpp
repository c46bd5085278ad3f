#include "engine/session/frame_edits.h"

#include <algorithm>
#include <set>
#include <string>

#include "engine/base/geometry/rects.h"
#include "engine/base/session_value.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/frame_uses.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/other_picture.h"
#include "engine/frames/selection_masks.h"
#include "engine/frames/stored_work.h"
#include "engine/frames/tone_points.h"
#include "engine/preview/changed_file.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

template <class... Members>
void CopyMembers(const FrameSettings& from, FrameSettings& to, Members... members) {
    ((to.*members = from.*members), ...);
}

// The values of a new frame that no default settings set decides.
void SetNewFrameDefaults(FrameSettings& frame, const FrameSource& source) {
    const RECT& area = source.preview.area;
    const int32_t x = area.left + (area.right - area.left) / 2;
    const int32_t y = area.top + (area.bottom - area.top) / 2;
    frame.focusPoint = PreviewRectToImageRect(source.preview.Unturned(), {x, y, x + 1, y + 1});
    frame.focusMode = source.offersAutoFocus;
    if (source.offersAutoFocus) frame.focusValue = 0;
    frame.autoExposure = source.offersAutoExposure ? source.autoExposureDefault : 0;
    frame.sharpenMode = static_cast<uint8_t>(SharpenMode::AutoSharpen);
    frame.descreenSmallWindow = 1;
    frame.lockPixelDimension = 1;
}

// What was retouched on the picture, as far as the other frame has it.
void CopyCloning(const FrameSettings& from, FrameSettings& to) {
    const std::optional<DoubleRect> retouched = FindClonedFrame(from);
    to.cloningRecordId = from.cloningRecordId;
    const std::optional<Cloning> cloning = LoadCloning(to);
    ForgetCloning(to);
    if (retouched && cloning && DoRectsMeet(*retouched, to.frameRect)) StoreCloning(to, *cloning);
}

// What Undo brings back is brought to the picture as it is now, as the frames themselves were.
void FitFrameSnapshot(const FramedPicture& before) {
    const FramedPicture picture = DescribeFramedPicture();
    if (picture == before) return;
    ChangeFrameSnapshot([&](FrameSettings& frame) {
        FrameList frames{frame};
        FitFrames(frames, before, picture);
        ValidateFrameList(frames, gFrameSource, gGeneralSettings.saveFileToFile);
        frame = frames.front();
    });
}
const bool gUndoFollowsFile = (SetFileChangeAction(FitFrameSnapshot), true);

}  // namespace

FrameSettings& AddFrame(FrameList& frames, const FrameSettings& defaults, const DoubleRect& area) {
    FrameSettings frame = defaults;
    SetFrameOrientation(frame, gFrameSource.orientation);
    if (gGeneralSettings.internalDefaultSettingRsrcId == 0) {
        SetNewFrameDefaults(frame, gFrameSource);
    }
    ForgetCloning(frame);
    if (!frames.empty()) {
        CopyMembers(frames.front(), frame, &FrameSettings::filmProfileId,
                    &FrameSettings::filmProfilePosition, &FrameSettings::filmFamilyCode);
    }
    PlaceFrame(frame, area);
    KeepSourcePixels(frame, gFrameSource);
    return frames.emplace_front(frame);
}

FrameSettings& PushFrameCopy(FrameList& frames, const FrameSettings& frame, bool copiesCloning) {
    FrameSettings copy = frame;
    copy.hasOwnName = 0;
    ForgetCloning(copy);
    if (copiesCloning) CopyCloning(frame, copy);
    return frames.emplace_front(copy);
}

FrameSettings& DuplicateFrame(FrameList& frames, const PreviewGeometry& preview, POINT to) {
    PushFrameCopy(frames, CopyFrameTo(frames.front(), preview, to), true);
    // The original stays the current frame.
    std::swap(frames.front(), *std::next(frames.begin()));
    return *std::next(frames.begin());
}

bool RemoveHeadFrame(FrameList& frames) {
    if (frames.size() < 2) return false;
    frames.pop_front();
    return true;
}

void RemoveUnusedFrameRecords() {
    // The person's own frames are aside, and the copy of the store ends with the loan.
    if (IsSessionLent()) return;
    std::set<int32_t> cloned;
    std::set<std::string> redEyes;
    const auto keep = [&](const Use& use) {
        if (!use.frame) return;
        cloned.insert(use.frame->cloningRecordId);
        redEyes.insert(LoadText(use.frame->redEyeName));
    };
    VisitUses(kCurrentFrame | kOtherFrames | kFramesAsStored, keep);
    const auto isCloningUsed = [&](int i) {
        return cloned.contains(GetResourceIdByIndex(gSessionFile, kCloningType, i).value_or(0));
    };
    const auto areRedEyesUsed = [&](int i) {
        return redEyes.contains(GetResourceNameByIndex(gSessionFile, kRedEyeType, i).value_or(""));
    };
    // Answers whether there is an unused one.
    const auto findUnused = [](FourCharCode type, const auto& isUsed, bool removes) {
        bool isFound = false;
        for (int i = CountResources(gSessionFile, type); i > 0; --i) {
            if (isUsed(i)) continue;
            isFound = true;
            if (removes) RemoveResourceByIndex(gSessionFile, type, i);
        }
        return isFound;
    };
    if (!findUnused(kCloningType, isCloningUsed, false) &&
        !findUnused(kRedEyeType, areRedEyesUsed, false)) {
        return;
    }
    // Only now, since jobs have to be read. They need the records whatever has become of the
    // frames.
    if (!VisitUses(kSavedJobs, keep).empty()) return;
    findUnused(kCloningType, isCloningUsed, true);
    findUnused(kRedEyeType, areRedEyesUsed, true);
}

void CopyFrameCorrections(const FrameSettings& from, FrameSettings& to, bool all) {
    using F = FrameSettings;
    CopyMembers(from, to, &F::saturation, &F::saturationCompanion, &F::sixColorTable,
                &F::reserved92, &F::toneBlocks, &F::colorMatrix, &F::invert, &F::twelveColorTable,
                &F::selectiveKind, &F::measuringPoints, &F::globalColorChannels,
                &F::colorCastRemoval);
    // Resolution, scale and kind of the output.
    CopyMembers(from, to, &F::qFactor, &F::outputResolution, &F::inputResolution,
                &F::bitsPerChannel, &F::imageKind, &F::halftoneMode, &F::halftoneCompanion1,
                &F::halftoneCompanion2, &F::reserved939, &F::scaleX, &F::scaleY,
                &F::screenFrequency, &F::lockPixelDimension, &F::imageType, &F::hdrOutput,
                &F::hdrInfrared, &F::savedDustMode);
    // Sharpening and descreening.
    CopyMembers(from, to, &F::sharpenMode, &F::usmThreshold, &F::usmIntensity, &F::usmSharpenUpTo,
                &F::reserved946, &F::usmShadowsSoft, &F::draftQuality, &F::usmMatrix,
                &F::usmLightContour, &F::usmDarkContour, &F::usmOversharpen, &F::grainIntensity,
                &F::grainThreshold, &F::descreenAfterScan, &F::descreenSmallWindow,
                &F::screenFrequencyNorm, &F::sharpenAfterDescreen, &F::descreenAutomatic,
                &F::descreenDialogResolution, &F::descreenWindow, &F::descreenSensitivity,
                &F::descreenAdaptation, &F::retainEdges, &F::retainText);
    // The device.
    CopyMembers(from, to, &F::focusMode, &F::focusPoint, &F::focusCompanion, &F::focusValue,
                &F::autoExposure, &F::dustMode, &F::multiScanLevel, &F::multiExposure);
    // Film.
    CopyMembers(from, to, &F::filmProfileId, &F::filmProfilePosition, &F::filmFamilyCode,
                &F::filmMask, &F::filmMaskByHand, &F::filmChannelFactors, &F::filmColorCastRemoval);
    CopyMembers(from, to, &F::maskName, &F::reserved1826, &F::globalColorOffsets,
                &F::globalColorBase, &F::reserved1936);
    StraightenWhereNeeded(to);
    if (!all) return;
    CopyMembers(from, to, &F::colorLayerCount, &F::colorLayerCurrent, &F::colorLayers,
                &F::dustSetCount, &F::dustSetCurrent, &F::dustSets);
    CopyCloning(from, to);
}

FrameList AsUsedHere(const FrameList& frames, const FramedPicture& madeOn) {
    FrameList brought = BringToPicture(frames, madeOn, gFrameSource);
    ValidateFrameList(brought, gFrameSource, gGeneralSettings.saveFileToFile != 0);
    return brought;
}

void SelectTonesOfCurrentFrame() {
    constexpr uint8_t kMasterOnly = 1;
    const FrameSettings& frame = CurrentFrame();
    SelectChannels(frame.imageKind == kColorImageKind ? kAllColorTones : kMasterOnly);
    AverageChannelTones(frame);
}

}  // namespace qm
