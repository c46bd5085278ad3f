#include "engine/batch/jobs/entry_groups.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"
#include "engine/batch/jobs/entry_picture.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/entry_thumbnails.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/other_picture.h"
#include "engine/frames/settings_sets.h"
#include "engine/image/image_error.h"
#include "engine/image/orientation.h"
#include "engine/session/frame_findings.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/units.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/tone/image_kind.h"

namespace qm {
namespace {

using F = FrameSettings;

constexpr FourCharCode kChoiceType = MakeFourCharCode("cSPa");
constexpr int32_t kChoiceId = 128;

struct StoredChoice {
    int16_t version = 5;
    std::array<uint8_t, kEntryGroups> groups{};
};
static_assert(sizeof(StoredChoice) == 24);

template <class... Members>
void Copy(const FrameSettings& from, FrameSettings& to, Members... members) {
    ((to.*members = from.*members), ...);
}

// The finished image as people see it: upright, and without the box around a straightened frame.
struct ShownSide {
    float& scale;
    double inches;  // at 100 %
};
ShownSide GetShownSide(FrameSettings& frame, bool isWidth) {
    const DoubleRect& rect = frame.unrotatedRect;
    return isWidth != GetFrameOrientation(frame).swapAxes ? ShownSide{frame.scaleX, rect.width}
                                                          : ShownSide{frame.scaleY, rect.height};
}

// As many pixels when people measure in these, else as many inches.
void CopyOutputSize(FrameSettings from, FrameSettings& to, bool width, bool height) {
    const bool inPixels = gGeneralSettings.generalMeasureUnits >= kPixelUnit;
    const double density = inPixels && to.inputResolution > 0
                               ? static_cast<double>(from.inputResolution) / to.inputResolution
                               : 1;
    for (const bool isWidth : {true, false}) {
        if (!(isWidth ? width : height)) continue;
        const ShownSide source = GetShownSide(from, isWidth), side = GetShownSide(to, isWidth);
        if (side.inches <= 0 || side.scale <= 0) continue;
        const double change = source.scale * source.inches * density / side.inches / side.scale;
        side.scale = static_cast<float>(side.scale * change);
        if (width != height) GetShownSide(to, !isWidth).scale *= static_cast<float>(change);
    }
    to.lockPixelDimension = 0;
}

void CopyOutputColors(const JobFrameExtras& from, JobFrameExtras& to) {
    to.isRgbOutput = from.isRgbOutput;
    to.outputColors = from.outputColors;
    to.workingProfile = from.workingProfile;
    to.outputProfile = from.outputProfile;
    to.proofProfile = from.proofProfile;
}

void CopyOrientation(const JobEntrySettings& from, JobEntry& entry) {
    const Orientation before = GetFrameOrientation(entry.Frame());
    JobEntrySettings& to = entry.settings;
    Copy(from.frame, to.frame, &F::mirrorH, &F::mirrorV, &F::rotation);
    to.mirrorH = from.mirrorH;
    to.mirrorV = from.mirrorV;
    to.rotation = from.rotation;
    ReorientThumbnail(before, entry);
}

FramedPicture DescribePictureOf(const JobEntry& entry) {
    const FramedPicture known = ReadFramedPicture(entry);
    CurrentImage image;
    if (known != FramedPicture{} ||
        DescribeImageFile(entry.path, image, ReadDepth::kQuick) != kNoImageError)
        return known;
    return DescribeFramedPicture(image);
}

void FitCopiedPlace(const JobEntry& from, JobEntry& to) {
    const auto describe = [](const JobEntry& entry) {
        return ShownPicture{DescribePictureOf(entry), GetFrameOrientation(entry.Frame())};
    };
    FrameList frames{to.Frame()};
    FitPlaces(frames, describe(from), describe(to));
    to.Frame() = frames.front();
}

// Inches of photographs mean nothing, so there it is the part of the pixels.
void CopyScale(const JobEntry& from, JobEntry& to) {
    const FrameSettings& frame = from.Frame();
    Copy(frame, to.Frame(), &F::scaleX, &F::scaleY, &F::lockPixelDimension);
    const FramedPicture madeOn = DescribePictureOf(from), picture = DescribePictureOf(to);
    const int resolution = to.Frame().inputResolution;
    if (!IsKnown(madeOn) || !IsKnown(picture) || resolution <= 0 ||
        (HasRealInches(madeOn) && HasRealInches(picture)))
        return;
    const float change = static_cast<float>(frame.inputResolution) / madeOn.xResolution *
                         picture.xResolution / resolution;
    to.Frame().scaleX *= change;
    to.Frame().scaleY *= change;
}

// The run measures the film where the frame lies now.
void ForgetMeasuredFilm(JobEntrySettings& settings) {
    FrameSettings& frame = settings.frame;
    if (!frame.filmMaskByHand) frame.filmMask = kUnmeasuredFilmMask;
    if (!settings.preferences.isFilmBaseChosen) settings.preferences.filmBase = {};
}

void CopyFilm(const JobEntrySettings& from, JobEntrySettings& to) {
    if (to.extras.isNegative != from.extras.isNegative) ForgetMeasuredFilm(to);
    to.extras.isNegative = from.extras.isNegative;
    Copy(from.frame, to.frame, &F::filmColorCastRemoval);
}

// Those of entries from older programs are the session's.
template <class Field>
void CopyOptions(const JobEntrySettings& from, JobEntrySettings& to, Field ImageOptions::*options) {
    if (from.preferences.hasOptions && to.preferences.hasOptions)
        to.preferences.options.*options = from.preferences.options.*options;
}

// The person's choice waits while the infrared channel goes into the file.
uint8_t F::*ChosenDustMode(const FrameSettings& frame) {
    return frame.hdrInfrared ? &F::savedDustMode : &F::dustMode;
}

void CopyParameterGroup(EntryGroup group, const JobEntry& fromEntry, JobEntry& toEntry) {
    const JobEntrySettings& from = fromEntry.settings;
    JobEntrySettings& to = toEntry.settings;
    const FrameSettings& frame = from.frame;
    switch (group) {
        case EntryGroup::kImageMode:
            ChangeImageKind(to.frame, frame.imageKind);
            Copy(frame, to.frame, &F::bitsPerChannel, &F::hdrOutput);
            SetTakesInfraredAlong(to.frame, TakesInfraredAlong(frame));
            return UpdateFrameModifiedFlags(to.frame, gGeneralSettings);
        case EntryGroup::kFilter:
            return CopySharpenSettings(frame, to.frame);
        case EntryGroup::kResolution:
            return Copy(frame, to.frame, &F::inputResolution, &F::outputResolution, &F::qFactor);
        case EntryGroup::kOutputColors:
            CopyOptions(from, to, &ImageOptions::output);
            return CopyOutputColors(from.extras, to.extras);
        case EntryGroup::kSelectiveColors:
            Copy(frame, to.frame, &F::sixColorTable, &F::selectiveKind, &F::twelveColorTable,
                 &F::colorLayerCount, &F::colorLayerCurrent, &F::colorLayers);
            if (from.preferences.isStored && to.preferences.isStored)
                to.preferences.greyMixture = from.preferences.greyMixture;
            CopyOptions(from, to, &ImageOptions::masks);
            return UpdateFrameModifiedFlags(to.frame, gGeneralSettings);
        case EntryGroup::kGradation:
            CopyTones(frame, to.frame);
            to.extras.adjusts = 0;  // it would take their place when the job runs
            return UpdateFrameModifiedFlags(to.frame, gGeneralSettings);
        case EntryGroup::kAutoAdjust:
            to.extras.adjusts = from.extras.adjusts;
            return;
        case EntryGroup::kFindFrames:
            to.findsFrame = from.findsFrame;
            return;
        case EntryGroup::kImageType:
            return Copy(frame, to.frame, &F::imageType);
        case EntryGroup::kOrientation:
            return CopyOrientation(from, toEntry);
        case EntryGroup::kInputColors:
            to.colors = from.colors;
            to.preferences.isProfileChosen = 1;
            to.extras.workingProfile = from.extras.workingProfile;
            return CopyOptions(from, to, &ImageOptions::input);
        case EntryGroup::kExposure:
            return Copy(frame, to.frame, &F::autoExposure);
        case EntryGroup::kFocus:
            return Copy(frame, to.frame, &F::focusMode, &F::focusValue);
        case EntryGroup::kDust:
            CopyOptions(from, to, &ImageOptions::dust);
            to.frame.*ChosenDustMode(to.frame) = frame.*ChosenDustMode(frame);
            return Copy(frame, to.frame, &F::dustSetCount, &F::dustSetCurrent, &F::dustSets);
        case EntryGroup::kPictureSettings:
            CopyDevelopment(fromEntry, toEntry);
            return Copy(frame, to.frame, &F::pictureExposure, &F::pictureTemperature,
                        &F::pictureSaturation, &F::colorNoiseReduction, &F::luminanceSmoothing);
        case EntryGroup::kSizesAndPlace:
            to.findsFrame = 0;  // another place would be found when the job runs
            ForgetMeasuredFilm(to);
            Copy(frame, to.frame, &F::frameRect, &F::unrotatedRect, &F::rotationBaseRect,
                 &F::fineRotation, &F::scaleX, &F::scaleY, &F::lockPixelDimension,
                 &F::inputResolution, &F::outputResolution, &F::deviceResolutionX,
                 &F::deviceResolutionY, &F::outputWidth, &F::outputHeight);
            return FitCopiedPlace(fromEntry, toEntry);
        case EntryGroup::kFilmType:
            Copy(frame, to.frame, &F::filmFamilyCode, &F::filmProfileId, &F::filmProfilePosition);
            return CopyFilm(from, to);
        case EntryGroup::kFilmMask:
            CopyFilm(from, to);
            to.preferences.filmBase = from.preferences.filmBase;
            to.preferences.isFilmBaseChosen = from.preferences.isFilmBaseChosen;
            return Copy(frame, to.frame, &F::filmMask, &F::filmMaskByHand);
        // Scales and sides of the output follow from the resolution, which is copied before; no
        // picture file is scanned several times.
        case EntryGroup::kScale:
        case EntryGroup::kOutputWidth:
        case EntryGroup::kOutputHeight:
        case EntryGroup::kMultiScan:
            return;
    }
}

}  // namespace

void EntryGroupChoice::Set(EntryGroup group, bool isChosen) {
    Put(group, isChosen);
    constexpr std::array kSizes{EntryGroup::kScale, EntryGroup::kOutputWidth,
                                EntryGroup::kOutputHeight, EntryGroup::kResolution,
                                EntryGroup::kOrientation};
    switch (group) {
        case EntryGroup::kSizesAndPlace:
            for (const EntryGroup size : kSizes) Put(size, isChosen);
            return;
        case EntryGroup::kAutoAdjust:
            Put(EntryGroup::kFindFrames, isChosen);
            if (isChosen) Put(EntryGroup::kGradation, false);
            return;
        case EntryGroup::kGradation:
            if (isChosen) Set(EntryGroup::kAutoAdjust, false);
            return;
        case EntryGroup::kScale:
            if (isChosen) Put(EntryGroup::kOutputWidth, false);
            if (isChosen) Put(EntryGroup::kOutputHeight, false);
            break;
        case EntryGroup::kOutputWidth:
        case EntryGroup::kOutputHeight:
            if (isChosen) Put(EntryGroup::kScale, false);
            break;
        default:
            break;
    }
    if (!isChosen && std::ranges::find(kSizes, group) != kSizes.end())
        Put(EntryGroup::kSizesAndPlace, false);
}

EntryGroupChoice EntryGroupChoice::Load(const ResourceFile& preferences) {
    EntryGroupChoice choice;
    StoredChoice stored;
    if (ReadResourceRecord(preferences, kChoiceType, kChoiceId, stored) &&
        stored.version == StoredChoice().version) {
        choice.m_groups = stored.groups;
    }
    choice.Put(EntryGroup::kPictureSettings, false);
    return choice;
}

bool EntryGroupChoice::Save(ResourceFile& preferences) const {
    const StoredChoice stored{.groups = m_groups};
    return AddResource(preferences, kChoiceType, kChoiceId, RecordBytes(stored),
                       "CopyScanParameters_Preferences");
}

void CopyEntryGroups(const EntryGroupChoice& groups, const JobEntry& from, JobEntry& to) {
    const JobEntry before = to;
    const bool width = groups.Has(EntryGroup::kOutputWidth);
    const bool height = groups.Has(EntryGroup::kOutputHeight);
    for (size_t i = 0; i < kEntryGroups; ++i) {
        const auto group = static_cast<EntryGroup>(i);
        // Cameras note for each picture how it stands. Only what a person has turned goes along.
        const bool staysUpright = group == EntryGroup::kOrientation &&
                                  groups.Has(EntryGroup::kSizesAndPlace) && StandsAsItsFile(from);
        if (groups.Has(group) && !staysUpright) CopyParameterGroup(group, from, to);
    }
    if (!groups.Has(EntryGroup::kSizesAndPlace)) {
        if (groups.Has(EntryGroup::kScale)) CopyScale(from, to);
        if (width || height) CopyOutputSize(from.Frame(), to.Frame(), width, height);
    }
    // They follow from the tones and colours that the negative gets, and are measured again.
    to.Frame().filmChannelFactors = kUnmeasuredFilmFactors;
    // A file that was written before is out of date.
    if (!HasSameSettings(to, before)) to.settings.status = JobStatus::kWaiting;
}

}  // namespace qm
