#include "engine/batch/jobs/entry_session.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <optional>
#include <string>
#include <utility>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/entry_picture.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/working_space.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/film_base.h"
#include "engine/raw/develop_engine.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_edits.h"
#include "engine/session/picture_choices.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/image_options.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/preferences_document.h"
#include "engine/settings/session_records.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/raw_development.h"

namespace qm {
namespace {

// Prints and film have input profiles of their own.
char (&InputProfile(GeneralSettings& settings, bool transparent))[260] {
    return transparent ? settings.cmsProfileScanT : settings.cmsProfileScanR;
}

void CopyName(std::span<const char> from, std::span<char> to) { StoreText(to, LoadText(from)); }

// What a person chose for the open picture, said as preferences: its entry has no other place.
void CaptureAssignedProfile(JobColorSettings& colors) {
    const ImageProfileAssignment& profile = gCurrentImage.profile;
    switch (profile.kind) {
        case ImageProfileKind::kNone:
            colors.inputColors = kPlainInput;
            break;
        case ImageProfileKind::kEmbedded:
            colors.inputColors = kEmbeddedInput;
            break;
        case ImageProfileKind::kFile:
            colors.inputColors = kProfileInput;
            if (profile.transform)
                StoreText(colors.inputProfile, profile.transform->GetSource().GetPath());
            break;
    }
}

using StoredDevelopment = decltype(JobEntry::develop);
static_assert(sizeof(StoredDevelopment) == sizeof(RawDevelopSettings));

// Zeros stand between its fields, so that entries can be compared.
StoredDevelopment StoreDevelopment(const RawDevelopSettings& settings) {
    StoredDevelopment stored{};
    const std::span<const uint8_t> bytes = RecordBytes(settings);
    const std::span to(reinterpret_cast<uint8_t*>(stored.data()), bytes.size());
    constexpr std::pair<size_t, size_t> kFields[] = {{0, 41}, {42, 44}, {48, 80}};
    for (const auto& [first, end] : kFields)
        std::ranges::copy(bytes.subspan(first, end - first), to.begin() + first);
    return stored;
}

// The parts of the record that mean something.
auto UsedParts(GreyConversionSettings& grey) {
    using G = GreyConversionSettings;
    static_assert(sizeof(G::mode) + sizeof(G::weights) + sizeof(G::sixColorTable) +
                      sizeof(G::twelveColorTable) ==
                  sizeof(JobPreferences::greyMixture));
    const auto bytes = [](auto& field) {
        return std::span(reinterpret_cast<uint8_t*>(&field), sizeof(field));
    };
    return std::array{bytes(grey.mode), bytes(grey.weights), bytes(grey.sixColorTable),
                      bytes(grey.twelveColorTable)};
}

JobPreferences CapturePreferences(bool isOpen, const FrameSettings& frame) {
    const SharedChoices shared = isOpen ? SharedChoices::Present() : ChoicesForNewPictures();
    GeneralSettings general = gGeneralSettings;
    general.internalDSCExpertModeOn = shared.usesExpertDust;
    JobPreferences preferences{
        .isStored = 1,
        .colorFilter = general.specialColourFilter,
        .renderingIntent = static_cast<uint8_t>(general.cmsRenderingIntent),
        .hasOptions = 1,
        .options = GetImageOptions(general),
    };
    // That of the open picture says nothing about others.
    if (isOpen) {
        const FilmBasePairs base = GetFilmBasePairs(frame);
        preferences.filmBase = base.levels;
        preferences.isFilmBaseChosen = base.isChosen;
    }
    CopyName(general.cmsProfileGrey, preferences.greyProfile);
    GreyConversionSettings grey = shared.grey;
    auto to = preferences.greyMixture.begin();
    for (const std::span<uint8_t> part : UsedParts(grey)) to = std::ranges::copy(part, to).out;
    return preferences;
}

void UsePreferences(const JobPreferences& preferences) {
    GeneralSettings& general = WritableGeneralSettings();
    general.specialColourFilter = std::min<uint8_t>(preferences.colorFilter, 3);
    general.cmsRenderingIntent = std::min<uint8_t>(preferences.renderingIntent, 3);
    CopyName(preferences.greyProfile, general.cmsProfileGrey);
    if (preferences.hasOptions) {
        SetImageOptions(preferences.options, general);
        RepairSettingRanges(general);  // the job's file may be damaged
    }
    GreyConversionSettings grey;
    auto from = preferences.greyMixture.begin();
    for (const std::span<uint8_t> part : UsedParts(grey)) {
        std::copy_n(from, part.size(), part.begin());
        from += static_cast<ptrdiff_t>(part.size());
    }
    RepairGreyConversionSettings(grey);
    WritableGreyConversionSettings() = grey;
    PrepareGreyConversion();
}

// Nothing for entries that have none, and for damaged ones.
std::optional<RawDevelopSettings> LoadDevelopment(const StoredDevelopment& stored) {
    RawDevelopSettings settings;
    const std::span<const int32_t> values(stored);
    RecordFromBytes({reinterpret_cast<const uint8_t*>(values.data()), values.size_bytes()},
                    settings);
    const auto isWithin = [](double value, double smallest, double largest) {
        return value >= smallest && value <= largest;  // a damaged number may be none at all
    };
    const bool isSound =
        isWithin(settings.exposure, 0.01, 100) &&
        isWithin(settings.colorTemperature, 1000, 50000) && isWithin(settings.tint, 0.01, 100) &&
        isWithin(settings.brightness, -20, 20) && isWithin(settings.contrast, -50, 50);
    return isSound ? std::optional(settings) : std::nullopt;
}

// A dropped picture is developed as its camera's are, also when somebody has worked on it in the
// main window. A part of that stands in the frame, where the person may have chosen settings that
// have it.
void DevelopNewFrame(FrameSettings& frame) {
    RemoveResourceRange(gSessionFile, kDevelopPresetType, 0, 0);  // from a copy of the store
    LoadCameraDevelopPreset();
    if (frame.pictureSaturation == 0 && frame.luminanceSmoothing == 0 &&
        frame.colorNoiseReduction == 0)
        LoadCameraDevelopValues(frame);
}

}  // namespace

JobColorSettings CaptureColorSettings() {
    JobColorSettings colors;
    colors.inputColors = static_cast<int16_t>(gGeneralSettings.cmsInputToInternal);
    StoreText(colors.inputProfile,
              GetColorProfileChoice(gGeneralSettings).Input(gOriginalKind.transparent));
    CopyName(gGeneralSettings.cmsIndividualProfile, colors.calibration);
    return colors;
}

void CopyDevelopment(const JobEntry& from, JobEntry& to) {
    std::optional<RawDevelopSettings> development = LoadDevelopment(from.develop);
    if (!development) return;
    // It was found on the other picture, so this one's is still to be found.
    if (development->shownLight == kAutoLight) development->autoColorTemperature = 0;
    to.develop = StoreDevelopment(*development);
    to.usesCameraDefaults = from.usesCameraDefaults;
}

void TakeSessionIntoEntry(JobEntry& entry, const FrameSettings& frame) {
    const GeneralSettings& general = gGeneralSettings;
    JobEntrySettings& settings = entry.settings;
    JobFrameExtras& extras = settings.extras;
    settings.frame = frame;
    extras.isTransparent = gOriginalKind.transparent;
    extras.furtherKindInUse = gOriginalKind.furtherKindInUse;
    extras.furtherKindNumber = gOriginalKind.furtherKindNumber;
    extras.isNegative = general.internalNegative;
    extras.isRgbOutput = general.generalColourModelRGBModel;
    extras.outputColors = static_cast<int16_t>(general.cmsInternalToOutput);
    extras.adjusts = general.autoWithADF;
    CopyName(general.cmsProfileInternal, extras.workingProfile);
    CopyName(general.cmsProfilePrinter, extras.outputProfile);
    CopyName(general.cmsPlugPlayCMYK, extras.proofProfile);
    settings.colors = CaptureColorSettings();
    const bool isOpen = !gCurrentImage.path.empty() && (entry.path == gCurrentImage.path ||
                                                        entry.kind == JobEntryKind::kOpenPicture);
    if (isOpen && gCurrentImage.isRawCameraKnown) {
        entry.develop = StoreDevelopment(gRawDevelopEngine.settings);
        entry.usesCameraDefaults =
            gDevelopDefaultsInUse && gRawDevelopEngine.settings.shownLight == kAsShotLight;
    } else if (isOpen && gGeneralSettings.cmsInputToInternal != kCalibratedInput) {
        CaptureAssignedProfile(settings.colors);
    }
    settings.preferences = CapturePreferences(isOpen, frame);
    if (entry.HasFile() && isOpen) NoteFramedPicture(entry);
    const OrientationChoice& orientation = GetPreviewOrientation();
    settings.mirrorH = orientation.mirrorH;
    settings.mirrorV = orientation.mirrorV;
    settings.rotation = static_cast<int16_t>(orientation.rotation);
    settings.filmStripOffset =
        std::bit_cast<std::array<uint8_t, 8>>(general.internalFilmStripOffset);
    settings.frameDetection = ReadTdemSetting(gPreferenceFile);
    settings.findsFrame = general.autoFrameWithADF;
}

JobEntry MakeEntry(const FrameSettings& frame, JobEntryKind kind) {
    JobEntry entry;
    entry.kind = kind;
    if (kind == JobEntryKind::kFile) entry.path = gCurrentImage.path;
    TakeSessionIntoEntry(entry, frame);
    return entry;
}

JobEntry MakeDroppedEntry(const FrameSettings& frame, const std::string& path) {
    JobEntry entry = MakeEntry(frame, JobEntryKind::kDroppedFile);
    entry.path = path;
    NoteUnopenedPicture(entry);
    return entry;
}

ImageError MakeEntryCurrent(JobEntry& entry) {
    const ImageError result = FitToCurrentImage(entry);
    const JobEntrySettings& settings = entry.settings;
    const JobFrameExtras& extras = settings.extras;
    GeneralSettings& general = WritableGeneralSettings();
    const OriginalKind kind{extras.isTransparent != 0, extras.furtherKindInUse != 0,
                            extras.furtherKindNumber};
    general.internalNegative = extras.isNegative;
    general.generalColourModelRGBModel = extras.isRgbOutput;
    general.autoWithADF = extras.adjusts;
    general.autoFrameWithADF = settings.findsFrame;
    general.internalFilmStripOffset = std::bit_cast<double>(settings.filmStripOffset);
    CopyName(extras.proofProfile, general.cmsPlugPlayCMYK);

    general.cmsInternalToOutput = static_cast<uint16_t>(extras.outputColors);
    general.cmsInputToInternal = static_cast<uint16_t>(settings.colors.inputColors);
    CopyName(extras.workingProfile, general.cmsProfileInternal);
    CopyName(extras.outputProfile, general.cmsProfilePrinter);
    // Kodachrome film has a profile of its own, which would take the place of any other film's.
    const std::string input = LoadText(settings.colors.inputProfile);
    general.internalKodachrome =
        kind.transparent && !input.empty() && input == LoadText(general.cmsProfileKodachrome);
    if (!general.internalKodachrome) StoreText(InputProfile(general, kind.transparent), input);
    CopyName(settings.colors.calibration, general.cmsIndividualProfile);
    if (settings.preferences.isStored) UsePreferences(settings.preferences);
    // Camera raw pictures are developed into the space that the profile in their file describes.
    LoadWorkingSpaceFromProfile(general);
    WritableOriginalKind() = kind;
    SetCurrentImageProfiles(general);
    if (entry.kind == JobEntryKind::kDroppedFile && !settings.preferences.isProfileChosen)
        AssignProfileUnasked();
    SetupColorTransforms();
    const auto development = LoadDevelopment(entry.develop);
    if (development && gCurrentImage.isRawCameraKnown) {
        gRawDevelopEngine.settings = *development;
        // It may have been copied from another picture, which stood in another light.
        if (development->shownLight == kAsShotLight) ApplyAsShotWhiteBalance();
        if (development->shownLight == kAutoLight && development->autoColorTemperature == 0)
            ApplyAutomaticWhiteBalance();
        SetDevelopDefaultsInUse(entry.usesCameraDefaults);
    }

    SetPreviewOrientation({settings.mirrorH != 0, settings.mirrorV != 0, settings.rotation});
    UpdateFrameSource();
    gFrameList = {settings.frame};
    if (entry.kind == JobEntryKind::kDroppedFile && !development) DevelopNewFrame(CurrentFrame());
    ValidateFrameList(gFrameList, gFrameSource);  // it may come from a damaged file
    SelectTonesOfCurrentFrame();
    const JobPreferences& preferences = settings.preferences;
    if (preferences.isStored || !GetFilmBasePairs(CurrentFrame()).isChosen) {
        UseFilmBase({preferences.filmBase, preferences.isFilmBaseChosen != 0}, CurrentFrame());
    }
    return result;
}

GeneralSettings RestoreEntryPreferences(const GeneralSettings& before, GeneralSettings now) {
    using G = GeneralSettings;
    const auto restore = [&](auto... members) {
        ((std::memcpy(&(now.*members), &(before.*members), sizeof(now.*members))), ...);
    };
    SetImageOptions(GetImageOptions(before), now);
    restore(&G::internalNegative, &G::generalColourModelRGBModel, &G::autoWithADF,
            &G::autoFrameWithADF, &G::internalFilmStripOffset, &G::cmsPlugPlayCMYK,
            &G::cmsInternalToOutput, &G::cmsInputToInternal, &G::cmsProfileInternal,
            &G::cmsProfilePrinter, &G::cmsProfileScanR, &G::cmsProfileScanT,
            &G::cmsIndividualProfile, &G::workingSpace, &G::internalKodachrome, &G::saveFileBatch,
            &G::currentImage, &G::filmBasePairs, &G::specialColourFilter, &G::cmsRenderingIntent,
            &G::cmsProfileGrey);
    return now;
}

bool HasSameSettings(const JobEntry& a, const JobEntry& b) {
    const auto normalise = [](JobEntrySettings settings) {
        FrameSettings& frame = settings.frame;
        frame.selectiveColorChanged = frame.curvesChanged = frame.rangesChanged = 0;
        frame.globalColorChanged = 0;
        frame.reserved5528 = {};
        settings.status = JobStatus::kWaiting;
        // Measured anew, it may differ by a level.
        if (!settings.preferences.isFilmBaseChosen) settings.preferences.filmBase = {};
        return settings;
    };
    return normalise(a.settings) == normalise(b.settings) && a.develop == b.develop &&
           a.usesCameraDefaults == b.usesCameraDefaults;
}

}  // namespace qm
