#include "engine/session/general_preferences.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <span>
#include <string>
#include <thread>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_moves.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/files/temp_files.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/embed_profile.h"
#include "engine/color/itp_file.h"
#include "engine/color/proof_tables.h"
#include "engine/color/separation_table.h"
#include "engine/color/standard_profiles.h"
#include "engine/color/working_space.h"
#include "engine/frames/master_tone_record.h"
#include "engine/proof/soft_proof.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/chosen_files.h"
#include "engine/session/develop_presets.h"
#include "engine/session/lent_session.h"
#include "engine/session/picture_choices.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/preferences_document.h"
#include "engine/settings/session_stores.h"
#include "engine/tone/gamma_tables.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr std::string_view kDocumentName = "DFLT";
constexpr FourCharCode kActivePointsType = MakeFourCharCode("GAcP");
constexpr FourCharCode kColorBalanceType = MakeFourCharCode("CBGe");
constexpr FourCharCode kSaveFileType = MakeFourCharCode("NSFL");
constexpr FourCharCode kAdjustOnOpenType = MakeFourCharCode("AuOp");
constexpr FourCharCode kOutputWidthLockType = MakeFourCharCode("OWLk");
constexpr FourCharCode kGreyType = MakeFourCharCode("GrL2");
constexpr int32_t kToolId = 256;
constexpr int32_t kGreyId = 0;

// The document that `gGeneralSettings` come from, and one that is there but couldn't be read.
std::string gReadDocument, gUnreadDocument;

constexpr int kDamaged = 60304, kNotReadable = 60305, kProfilesMissing = 60307;  // texts

constexpr char kStandardSeparation[] = "Sep Euro UCR340.ast";

// Whether results go to files, in that order: batches, single images.
using SaveFileRecord = std::array<uint8_t, 2>;

int32_t SaveFileId(const PreferenceContext& context) { return context.isOwnHost ? 128 : 129; }

void ResetSeparation(GeneralSettings& settings) {
    settings.generalColourModelRGBModel = 1;
    settings.cmsHueshade = 0;
    StoreText(settings.cmsCMYKTab, "");
}

// What the ranges of the settings don't say.
void RepairNumbers(GeneralSettings& settings) {
    if (settings.specialPrescanMonochrome && settings.specialColourFilter == 0)
        SetMonochromePreview(settings, true);
    // 0 stands for a number that was never chosen.
    const GeneralSettings usual;
    if (settings.autoMidKepFixedVal == 0) settings.autoMidKepFixedVal = usual.autoMidKepFixedVal;
    if (settings.internalMaxAdfScans == 0) settings.internalMaxAdfScans = usual.internalMaxAdfScans;
    if (settings.internalCarrierIndex == 0) settings.internalCarrierIndex = 1;
    if (settings.specialAperture == 0) settings.specialAperture = 1;
    if (settings.internalRange[1] == 0) settings.internalRange[1] = usual.internalRange[1];
    // Signed, so that a stored -1 isn't the largest number.
    for (uint16_t* level : {&settings.internalTarget[1], &settings.internalRange[1]}) {
        if (static_cast<int16_t>(*level) > 255) *level = 255;
    }
}

// Those that last until the preferences are loaded again, and those that name nothing.
void EndPassingChoices(GeneralSettings& settings) {
    if (settings.cmsInputToInternal != kProfileInput &&
        settings.cmsInputToInternal != kEmbeddedInput) {
        settings.cmsInputToInternal = kPlainInput;
    }
    if (settings.cmsInternalToOutput == kSeparationOutput) ResetSeparation(settings);
    const bool isProfileChosen = settings.cmsProfilePrinter[0] != 0;
    if (settings.cmsInternalToOutput == kSeparationOutput ||
        settings.cmsInternalToOutput == kProofOutput ||
        (settings.cmsInternalToOutput == kProfileOutput && !isProfileChosen)) {
        settings.cmsInternalToOutput = kRgbOutput;
    }
    // Earlier versions kept the types of CMYK files after the way back to RGB.
    if (settings.cmsInternalToOutput != kProfileOutput)
        SetOutputColors(settings, settings.cmsInternalToOutput);
    if (LoadText(settings.cmsProfileKodachrome).empty()) settings.internalKodachrome = 0;
}

void UseColorsAtHand(GeneralSettings& settings, const PreferenceContext& context) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(LoadText(settings.cmsProfilePrinter), error)) {
        StoreText(settings.cmsProfilePrinter, "");
        if (settings.cmsInternalToOutput == kProfileOutput) SetOutputColors(settings, kRgbOutput);
    }
    // All colours pass the working profile: one that is gone gives way to the default.
    if (const std::string working = LoadText(settings.cmsProfileInternal); !working.empty()) {
        const auto profile = ColorProfile(working).Open();
        if (!profile || profile->header.colorSpace != kRgbSpace)
            StoreText(settings.cmsProfileInternal, GetDefaultWorkingProfilePath());
    }
    if (!context.hostManagesColor && settings.cmsInternalToMonitor == 2) {
        settings.cmsInternalToMonitor = 1;
    }
    const EmbedProfileContext embed = {.transparentOriginal = gOriginalKind.transparent};
    const bool embedsInput = GetEmbedProfileKind(settings, embed) == EmbedProfileKind::kInput;
    const std::string embedded =
        embedsInput ? GetEmbedProfilePath(settings, embed) : LoadText(settings.cmsProfileInternal);
    if (embedded.empty() && settings.cmsInternalToMonitor == 1) {
        settings.cmsInternalToMonitor = context.hostManagesColor ? 2 : 0;
    }
    if (LoadText(settings.cmsProfileInternal).empty() &&
        settings.cmsInputToInternal == kEmbeddedInput) {
        settings.cmsInputToInternal = kPlainInput;
    }
    if (!GetDeviceCalibration(settings)) StoreText(settings.cmsIndividualProfile, "");
    if (context.isPicturePublisher && settings.cmsInternalToOutput > kSeparationOutput) {
        SetOutputColors(settings, kRgbOutput);
    }
    if (settings.cmsHueshade && !GetSeparationTable(settings)) ResetSeparation(settings);
    if (GetProofTables(settings)) return;
    StoreText(settings.cmsPlugPlayCMYK, kStandardSeparation);
    if (!GetProofTables(settings)) StoreText(settings.cmsPlugPlayCMYK, "");
}

// Everything that doesn't depend on the files and the host of the day.
void RepairStoredSettings(GeneralSettings& settings, const PreferenceContext& context) {
    if (context.isOwnHost) settings.saveFileToFile = 1;
    RepairSettingRanges(settings);
    RepairNumbers(settings);
    const std::span pairs(settings.filmBasePairs);
    if (std::ranges::all_of(pairs, [](uint8_t level) { return level == 0; })) {
        std::ranges::copy(context.filmBase, pairs.begin());
    }
    ClampShadowHighlightPairs(pairs);
    EndPassingChoices(settings);
}

// In a home folder that came from another computer, or has another name now, the settings still
// name the old folder for pictures.
void FollowHomeFolder(GeneralSettings& settings) {
    const std::string albums = LoadText(settings.specialAlbumFolder);
    const std::string pictures = GetPicturesFolder().value_or("");
    const auto name = [](const std::string& folder) {
        return ExtractPathFileName(RemovePathFileName(folder));
    };
    // "/home/NAME/Pictures/". The same folder of a disk that is away comes back.
    const bool wasInHome = albums.starts_with("/home/") && std::ranges::count(albums, '/') == 4;
    if (wasInHome && !IsFolder(albums) && name(albums) == name(pictures))
        StoreText(settings.specialAlbumFolder, pictures);
}

void UseWhatIsThere(GeneralSettings& settings, const PreferenceContext& context) {
    if (!context.hasCompanionService) settings.internalIsInQMSVCMode = 0;
    if (!IsFolder(LoadText(settings.generalScratchDisk))) {
        StoreText(settings.generalScratchDisk, GetDefaultTempParent());
    }
    FollowHomeFolder(settings);
    UseColorsAtHand(settings, context);
    LoadWorkingSpaceFromProfile(settings);
}

// Once for the same ones, though preferences are loaded several times in a run.
void TellMissingProfiles(const std::string& profiles) {
    static std::string told;
    if (std::exchange(told, profiles) != profiles && !profiles.empty())
        ShowWarning(LoadString(kProfilesMissing) + "\n\n" + profiles);
}

void LoadGreyConversion() {
    WritableGreyConversionSettings() = {};
    ReadResourceRecord(gPreferenceFile, kGreyType, kGreyId, WritableGreyConversionSettings());
    RepairGreyConversionSettings(WritableGreyConversionSettings());
    PrepareGreyConversion();
}

// When the document is there but can't be read, also a moment later, the settings in force stay. At
// the start of a run those are the factory's, so the person is told.
void ReadDocument(GeneralSettings& settings) {
    constexpr std::chrono::milliseconds kMoment(300);
    const std::string path = makePreferenceFileName(gPreferenceFile, kDocumentName);
    PrefDocument document;
    PrefResult result = PrefResult::Done;
    const auto isReadable = [&] {
        result = loadNamedPrefDocument(gPreferenceFile, kDocumentName, document);
        return result != PrefResult::NotReadable || IsMissing(path);
    };
    const bool isKnown = gReadDocument == path;
    bool isRead = isReadable();
    if (!isRead && !isKnown && gUnreadDocument != path) {
        std::this_thread::sleep_for(kMoment);
        isRead = isReadable();
    }
    if (!isRead) {
        GetErrorLog().WriteErrorLog("GeneralPreferences can't be read: " + path);
        if (isKnown) {
            settings = WithChosenFiles(gGeneralSettings);
        } else if (std::exchange(gUnreadDocument, path) != path) {
            ShowError(kNotReadable);
        }
        return;
    }
    // The next save would replace it.
    if (!isKnown && result != PrefResult::NotReadable && !document.IsWhole() &&
        CopyFile(path, EnsureUniqueFileName(path + ".damaged")) == MoveResult::Done)
        ShowError(LoadString(kDamaged) + "\n" + path);
    gReadDocument = path;
    gUnreadDocument.clear();
    readPreferences(document, settings);
}

// Other programs look there for the albums.
bool SaveAlbumsPath() {
    const std::optional<std::string> folder = CreatePrefsFolder();
    std::string albums = LoadText(gGeneralSettings.specialAlbumFolder);
    if (!albums.ends_with('/')) albums += '/';
    return folder &&
           SaveFileAtomically(*folder + "QuillomerePath.txt", albums + "Quillomere/Albums/");
}

ToolPreferences gTools;

}  // namespace

const ToolPreferences& gToolPreferences = gTools;
ToolPreferences& WritableToolPreferences() { return gTools; }

void SetMonochromePreview(GeneralSettings& settings, bool isOn) {
    constexpr uint8_t kWhite = 0, kGreen = 2;  // filters
    constexpr uint8_t kOff = 0, kOn = 1, kOnForWhite = 2;
    uint8_t& filter = settings.specialColourFilter;
    uint8_t& state = settings.specialPrescanMonochrome;
    if (!isOn) {
        if (state == kOnForWhite && filter == kGreen) filter = kWhite;
        state = kOff;
    } else if (filter == kWhite) {
        filter = kGreen;
        state = kOnForWhite;
    } else {
        state = kOn;
    }
}

GeneralSettings MakeDefaultSettings(const PreferenceContext& context) {
    GeneralSettings settings;
    settings.specialFastScan = context.fastScan;
    settings.specialFastPrescan = context.fastPrescan;
    settings.specialColourFilter = context.colourFilter;
    settings.specialLampLighnessMain = context.lampLightness[0];
    settings.specialLampLighnessRed = context.lampLightness[1];
    settings.specialLampLighnessGreen = context.lampLightness[2];
    settings.specialLampLighnessBlue = context.lampLightness[3];
    settings.specialAFPrescanOff = context.autoFocusPrescanOff;
    settings.autoLampOffActive = context.switchesLampOff;
    settings.internalNegative = gGeneralSettings.internalNegative;
    std::ranges::copy(context.filmBase, settings.filmBasePairs);
    StoreText(settings.cmsProfileInternal, GetDefaultWorkingProfilePath());
    const bool hasWorkingProfile = !LoadText(settings.cmsProfileInternal).empty();
    settings.cmsInternalToMonitor = context.hostManagesColor ? 2 : hasWorkingProfile;
    settings.saveFileToFile = context.isOwnHost;
    settings.saveFileToFileSaved = context.isOwnHost;
    StoreText(settings.generalScratchDisk, GetDefaultTempParent());
    StoreText(settings.specialAlbumFolder, GetPicturesFolder().value_or(""));
    LoadWorkingSpaceFromProfile(settings);
    return settings;
}

std::string RepairGeneralSettings(GeneralSettings& settings, const PreferenceContext& context) {
    RepairStoredSettings(settings, context);
    const GeneralSettings chosen = settings;
    UseWhatIsThere(settings, context);
    return ListMissingProfiles(chosen, settings);
}

void LoadGeneralPreferences(const PreferenceContext& context) {
    WritableTonePointLocks() = kAllTonePoints;
    ReadResourceRecord(gPreferenceFile, kActivePointsType, kToolId, WritableTonePointLocks());
    WritableToolPreferences().colorBalanceGear = 1;
    ReadResourceRecord(gPreferenceFile, kColorBalanceType, kToolId,
                       WritableToolPreferences().colorBalanceGear);

    GeneralSettings settings = MakeDefaultSettings(context);
    SaveFileRecord saveFile = {settings.saveFileBatch, settings.saveFileToFile};
    ReadDocument(settings);
    // These two are kept for each kind of host apart.
    ReadResourceRecord(gPreferenceFile, kSaveFileType, SaveFileId(context), saveFile);
    // The document has no keys for them.
    ReadResourceRecord(gPreferenceFile, kAdjustOnOpenType, kToolId, settings.autoAdjustOnOpen);
    ReadResourceRecord(gPreferenceFile, kOutputWidthLockType, kToolId, settings.outputWidthLock);
    settings.saveFileBatch = saveFile[0];
    settings.saveFileToFile = saveFile[1];
    RepairStoredSettings(settings, context);
    const GeneralSettings chosen = settings;
    UseWhatIsThere(settings, context);
    // No grey image could be made. Sets of options keep theirs, since most serve colour images.
    const ColorProfile grey(LoadText(settings.cmsProfileGrey));
    if (!grey.Open()) StoreText(settings.cmsProfileGrey, "");
    KeepChosenFiles(chosen, settings);
    WritableGeneralSettings() = settings;
    SetTempParent(LoadText(settings.generalScratchDisk));
    LoadGreyConversion();
    RememberSharedChoices();
    TheSoftProof().LoadSoftProofRecord(gPreferenceFile);
    TellMissingProfiles(ListMissingProfiles(chosen, settings));
}

bool SaveGeneralPreferences(const PreferenceContext& context) {
    // Some of them belong to another picture. The end of the program stores them all.
    if (IsSessionLent()) return true;
    GeneralSettings& settings = WritableGeneralSettings();
    const SaveFileRecord saveFile = {settings.saveFileBatch, settings.saveFileToFile};
    if (!settings.saveFileToAlbum) {
        settings.saveFileBatchSaved = settings.saveFileBatch;
        settings.saveFileToFileSaved = settings.saveFileToFile;
    }
    SaveCameraDevelopRecord();
    const SharedChoices shared = ChoicesForNewPictures();
    ResourceBatch batch(gPreferenceFile);
    bool saved = AddResource(gPreferenceFile, kSaveFileType, SaveFileId(context),
                             RecordBytes(saveFile), "") &&
                 AddResource(gPreferenceFile, kActivePointsType, kToolId,
                             RecordBytes(gTonePointLocks), "ActivePoints") &&
                 AddResource(gPreferenceFile, kColorBalanceType, kToolId,
                             RecordBytes(gToolPreferences.colorBalanceGear), "ColBalGear") &&
                 AddResource(gPreferenceFile, kAdjustOnOpenType, kToolId,
                             RecordBytes(settings.autoAdjustOnOpen), "AutoOnOpening") &&
                 AddResource(gPreferenceFile, kOutputWidthLockType, kToolId,
                             RecordBytes(settings.outputWidthLock), "OutputWidthLock") &&
                 AddResource(gPreferenceFile, kGreyType, kGreyId, RecordBytes(shared.grey),
                             "GrayLightness-Defaults") &&
                 TheSoftProof().SaveSoftProofRecord(gPreferenceFile) && batch.Commit();

    // The factory's settings would take the place of the person's.
    if (makePreferenceFileName(gPreferenceFile, kDocumentName) == gUnreadDocument) return saved;
    PrefDocument document;
    GeneralSettings stored = WithChosenFiles(settings);
    stored.internalDSCExpertModeOn = shared.usesExpertDust;
    saved = writePreferences(document, stored) == PrefResult::Done &&
            saveNamedPrefDocument(gPreferenceFile, kDocumentName, document) == PrefResult::Done &&
            saved;
    // What belongs to a copy of the store ends with it.
    return (!gPreferenceFile.IsStored() || SaveAlbumsPath()) && saved;
}

}  // namespace qm
