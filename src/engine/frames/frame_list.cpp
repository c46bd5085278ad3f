#include "engine/frames/frame_list.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/base/session_value.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_orientation.h"

namespace qm {

FrameList gFrameList;
const SessionValue kFrameListValue(gFrameList);

namespace {

constexpr int32_t kFirstFrameId = 16000;
constexpr char kFrameName[] = "Frame";
constexpr uint8_t kVisibleDustMode = 1, kAutomaticInfraredMode = 4, kInfraredMode = 5;

template <class Value>
void LimitTo255(Value& value) {
    value = std::min<Value>(value, 255);
}

// All false for what is no number.
bool IsFineRotation(float angle) { return std::abs(angle) <= kLargestFineRotation; }
bool IsScale(float percent) { return percent > 0 && std::isfinite(percent); }
bool IsFrameRect(const DoubleRect& rect) {
    return std::isfinite(rect.x) && std::isfinite(rect.y) && std::isfinite(rect.width) &&
           std::isfinite(rect.height) && rect.width != 0 && rect.height != 0;
}

void RepairToneBlock(ToneChannelBlock& block) {
    // Outputs may lie outside: contrast and brightness bring them back.
    for (uint16_t& input : block.inputs) {
        input = static_cast<uint16_t>(std::clamp<int>(static_cast<int16_t>(input), 0, 255));
    }
    LimitTo255(block.shadowPoint);
    LimitTo255(block.highlightPoint);
    LimitTo255(block.minimumOutput);
    LimitTo255(block.maximumOutput);
    LimitTo255(block.compressionShadow);
    LimitTo255(block.compressionHighlight);
}

// The frame may come from a larger image. Then its turn is lost with its size.
void KeepInsideImage(FrameSettings& frame, const PreviewGeometry& preview) {
    constexpr double kRounding = 1e-6;  // inches
    const DoubleRect old = frame.frameRect;
    if (!ClampFrameRect(frame.frameRect, preview.imageWidth, preview.imageHeight)) return;
    const DoubleRect& rect = frame.frameRect;
    const bool isRounding = std::abs(rect.x - old.x) < kRounding &&
                            std::abs(rect.y - old.y) < kRounding &&
                            std::abs(rect.width - old.width) < kRounding &&
                            std::abs(rect.height - old.height) < kRounding;
    if (!isRounding || frame.fineRotation == 0) ResetFrameRotation(frame);
}

// Only developed pictures offer them.
void ForgetNoiseSettings(FrameSettings& frame, const FrameSource& source) {
    if (source.isDeveloped) return;
    frame.luminanceSmoothing = 0;
    frame.colorNoiseReduction = 0;
}

void ValidateFrame(FrameSettings& frame, const FrameSource& source) {
    FitToChannels(frame, source);
    KeepInsideImage(frame, source.preview);
    if (!IsFineRotation(frame.fineRotation) || !IsFrameRect(frame.unrotatedRect))
        ResetFrameRotation(frame);
    if (!IsFrameRect(frame.rotationBaseRect)) frame.rotationBaseRect = frame.frameRect;
    std::ranges::for_each(frame.toneBlocks, RepairToneBlock);
    if (frame.sharpenMode == 0) frame.descreenAfterScan = 0;

    // Several exposures and several passes exclude each other.
    frame.multiExposure = frame.multiExposure != 0;
    if (frame.multiExposure || !source.canMultiScan) frame.multiScanLevel = 0;
    if (frame.multiScanLevel || !source.canMultiExpose) frame.multiExposure = 0;

    ForgetNoiseSettings(frame, source);
    KeepSourcePixels(frame, source);
    if (!source.canInvert) frame.invert = 0;
    frame.redEyeDetection = std::min<uint8_t>(frame.redEyeDetection, 100);
    frame.redEyeDarkness = std::min<uint8_t>(frame.redEyeDarkness, 100);
}

// A frame's own name is that of the file without its extension.
std::string DefaultOutputName(const std::string& displayName) {
    const size_t dot = displayName.rfind('.');
    return dot == 0 || dot == std::string::npos ? displayName : displayName.substr(0, dot);
}

// Whether a frame before `frame` has this name as its own output name.
bool IsOutputNameUsedBefore(const FrameList& frames, const FrameSettings& frame,
                            std::string_view name) {
    for (const FrameSettings& earlier : frames) {
        if (&earlier == &frame) return false;
        if (earlier.hasOwnName && LoadText(earlier.outputName) == name) return true;
    }
    return false;
}

}  // namespace

bool TakesInfraredAlong(const FrameSettings& frame) {
    return IsUnprocessed(frame) && frame.hdrInfrared;
}

void SetTakesInfraredAlong(FrameSettings& frame, bool isOn) {
    if (isOn == (frame.hdrInfrared != 0)) return;
    if (isOn) frame.savedDustMode = frame.dustMode;
    frame.dustMode = isOn ? kAutomaticInfraredMode : frame.savedDustMode;
    frame.hdrInfrared = isOn;
}

void FitToChannels(FrameSettings& frame, const FrameSource& source) {
    if (source.xResolution <= 0) return;  // no picture is open
    const bool hasInfrared = source.infraredChannelCode != 0;
    // Only deep pictures can stay unprocessed, and their infrared channel with them.
    if (!source.isDeep) frame.hdrOutput = 0;
    SetTakesInfraredAlong(frame, hasInfrared && TakesInfraredAlong(frame));
    uint8_t& mode = frame.dustMode;
    const bool isByInfrared = mode == kAutomaticInfraredMode || mode == kInfraredMode;
    if (mode == kVisibleDustMode && hasInfrared) mode = kAutomaticInfraredMode;
    if (isByInfrared && !hasInfrared) mode = kVisibleDustMode;
}

void KeepSourcePixels(FrameSettings& frame, const FrameSource& source) {
    if (!frame.lockPixelDimension || source.xResolution <= 0 || frame.inputResolution <= 0) return;
    frame.scaleX = frame.scaleY =
        static_cast<float>(source.xResolution * 100.0 / frame.inputResolution);
}

FrameSettings& CurrentFrame() {
    if (gFrameList.empty()) gFrameList.emplace_back().version = kFrameSettingsVersion;
    return gFrameList.front();
}

bool LoadFrameList(FrameList& frames, const ResourceFile& store, FourCharCode type,
                   FrameSettings fallback, const FrameSource& source, bool savesToFiles) {
    frames.clear();
    const int count = CountResources(store, type);
    // A damaged store may lack one in the middle.
    std::set<int32_t> ids;
    for (int k = 1; k <= count; ++k) ids.insert(GetResourceIdByIndex(store, type, k).value_or(0));
    for (const int32_t id : ids) {
        FrameSettings frame;
        if (!ReadResourceRecord(store, type, id, frame) || frame.version != kFrameSettingsVersion)
            continue;
        RepairStoredFrame(frame, source);
        frames.push_back(frame);
    }
    if (frames.empty()) frames.push_back(fallback);
    if (count > 0) {
        ValidateFrameList(frames, source, savesToFiles);
        ClearDuplicateOutputNames(frames);
        return true;
    }
    FrameSettings& first = frames.front();
    NameAfterPicture(first, source);
    ForgetNoiseSettings(first, source);
    first.filmFamilyCode = StoredFilmFamilyCode(source.filmFamilyCode);
    ClampFrameToScanArea(first, source);
    return false;
}

void RepairStoredFrame(FrameSettings& frame, const FrameSource& source) {
    if (!HasValidDustSets(frame)) ResetFrameDustSets(frame, source.hasInfrared);
    if (std::ranges::all_of(frame.filmMask, [](float value) { return value == 0; }))
        frame.filmMask = kUnmeasuredFilmMask;
    if (!IsScale(frame.scaleX)) frame.scaleX = frame.legacyScaleX;
    if (!IsScale(frame.scaleY)) frame.scaleY = frame.legacyScaleY;
    if (frame.inputResolution < 1 && source.xResolution > 0)
        frame.inputResolution = static_cast<int16_t>(std::min(source.xResolution, 32767));
    RepairFrameValues(frame);
    if (!IsFineRotation(frame.fineRotation)) ResetFrameRotation(frame);
}

bool SaveFrameList(const FrameList& frames, ResourceFile& store, FourCharCode type) {
    ResourceBatch batch(store);
    if (CountResources(store, type) > 0 && !RemoveResourceRange(store, type, 0, 0)) return false;
    int32_t id = kFirstFrameId;
    for (const FrameSettings& frame : frames)
        if (!AddResource(store, type, id++, RecordBytes(frame), kFrameName)) return false;
    return batch.Commit();
}

void ValidateFrameList(FrameList& frames, const FrameSource& source, bool savesToFiles) {
    for (FrameSettings& frame : frames) {
        ValidateFrame(frame, source);
        if (savesToFiles || !frame.hdrOutput) continue;
        frame.hdrOutput = 0;
        SetTakesInfraredAlong(frame, false);
    }
}

void RepairFrameValues(FrameSettings& frame) {
    // Line art has a single channel.
    const bool isLineArt = frame.bitsPerChannel == 1 && frame.imageKind != kColorImageKind;
    if (!isLineArt && frame.bitsPerChannel != 16) frame.bitsPerChannel = 8;
    if (frame.rotation < 0 || frame.rotation > 3) frame.rotation = 0;
    frame.pictureExposure = std::clamp<int8_t>(frame.pictureExposure, -50, 50);
    frame.pictureSaturation = std::clamp<int8_t>(frame.pictureSaturation, -50, 50);
    frame.pictureTemperature = std::clamp<int16_t>(frame.pictureTemperature, -50, 50);
    frame.luminanceSmoothing = std::min<uint8_t>(frame.luminanceSmoothing, 100);
    frame.colorNoiseReduction = std::min<uint8_t>(frame.colorNoiseReduction, 100);

    for (size_t point = 0; point < frame.measuringPoints.size(); ++point) {
        const bool isSet = frame.measuringPoints[point] != DoublePoint{};
        for (ToneChannelBlock& block : frame.toneBlocks) {
            GreyBalancePair& pair = block.greyBalance[point];
            pair.source = isSet ? std::clamp<int16_t>(pair.source, 0, 255) : int16_t{0};
            pair.destination = isSet ? std::clamp<int16_t>(pair.destination, 0, 255) : int16_t{0};
        }
    }
}

void ClampFrameToScanArea(FrameSettings& frame, const FrameSource& source) {
    if (!source.margins) return;
    const ScanMargins& margins = *source.margins;
    const double width = source.preview.imageWidth - (margins.left + margins.right);
    const double height = source.preview.imageHeight - (margins.top + margins.bottom);
    if (width > 0) {
        frame.frameRect.x = margins.left;
        frame.frameRect.width = width;
        ResetFrameRotation(frame);
    }
    if (height > 0) {
        frame.frameRect.y = margins.top;
        frame.frameRect.height = height;
        ResetFrameRotation(frame);
    }
}

void ClearDuplicateOutputNames(FrameList& frames) {
    for (FrameSettings& frame : frames) {
        if (!frame.hasOwnName || !IsOutputNameUsedBefore(frames, frame, LoadText(frame.outputName)))
            continue;
        frame.hasOwnName = 0;
        frame.outputName = {};
    }
}

void NameAfterPicture(FrameSettings& frame, const FrameSource& source) {
    StoreText(frame.outputName, DefaultOutputName(source.displayName));
    frame.hasOwnName = !LoadText(frame.outputName).empty();
}

void ForgetPictureName(FrameList& frames, const FrameSource& source) {
    FrameSettings named;
    NameAfterPicture(named, source);
    for (FrameSettings& frame : frames) {
        if (!frame.hasOwnName || frame.outputName != named.outputName) continue;
        frame.hasOwnName = 0;
        frame.outputName = {};
    }
}

void FollowPictureName(FrameSettings& frame, const std::string& before, const std::string& name) {
    decltype(FrameSettings::outputName) old{};
    StoreText(old, before);
    if (frame.outputName == old) StoreText(frame.outputName, name);
}

void TurnFrames(FrameList& frames, const OrientationChoice& before, const OrientationChoice& now) {
    for (FrameSettings& frame : frames) {
        if (GetFrameOrientation(frame) == ReduceOrientation(before) || &frame == &frames.front())
            SetFrameOrientation(frame, now);
    }
}

void MoveFrameToFront(FrameList& frames, int position) {
    if (frames.empty() || position < 1) return;
    const auto steps = std::min<size_t>(static_cast<size_t>(position), frames.size()) - 1;
    frames.splice(frames.begin(), frames, std::next(frames.begin(), static_cast<ptrdiff_t>(steps)));
}

void MoveFrameToFront(FrameList& frames, const FrameSettings& frame) {
    const auto found = std::ranges::find_if(
        frames, [&frame](const FrameSettings& other) { return &other == &frame; });
    if (found != frames.end()) frames.splice(frames.begin(), frames, found);
}

}  // namespace qm
