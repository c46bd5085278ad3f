#include "engine/session/option_sets.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "engine/base/text/text_cut.h"
#include "engine/frames/given_numbers.h"
#include "engine/settings/session_stores.h"
#include "engine/source/source_list.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

struct OptionSetRecord {
    int32_t sourceVersion = kFileSourceVersion;
    int32_t deviceModel = 0;
    GeneralSettings settings;

    static constexpr int32_t kFileSourceVersion = 18;
};
static_assert(sizeof(OptionSetRecord) == 5856);
static_assert(offsetof(OptionSetRecord, settings) == 8);

// A set holds no values of an image. The first byte of these tells for what originals it was saved;
// sets of earlier versions have 0 there.
enum OriginalOfSet : uint8_t { kUnknownOriginal, kReflectiveOriginal, kFilmOriginal };

template <class... Fields>
void Clear(Fields&... fields) {
    (std::memset(&fields, 0, sizeof(Fields)), ...);
}

// What follows the end of a text doesn't count.
template <class... Texts>
void Trim(Texts&... texts) {
    (StoreText(texts, LoadText(texts)), ...);
}

int32_t NextSet(const ResourceFile& store) {
    return ProposeNumber(store, kOptionSetType, kFirstOptionSetId, &Use::optionSet);
}

// New frames begin with a settings set.
const UseSource kOptionSets([](unsigned places, const UseVisit& visit) {
    if (!(places & kStoredSets)) return std::string();
    for (const OptionSet& set : ListOptionSets(gPreferenceFile)) {
        OptionSetRecord record;
        if (ReadResourceRecord(gPreferenceFile, kOptionSetType, set.id, record))
            visit({.settingsSet = record.settings.internalDefaultSettingRsrcId});
    }
    return std::string();
});

bool HaveSameBytes(const GeneralSettings& a, const GeneralSettings& b) {
    return std::memcmp(&a, &b, sizeof(GeneralSettings)) == 0;
}

// Only what belongs to a set; everything else is zero, so that the bytes of two of them can be
// compared.
GeneralSettings NormaliseOptionSet(const GeneralSettings& settings) {
    GeneralSettings set = settings;
    Clear(set.saveFileSaveFileExtID, set.saveFileFromAlbum, set.saveFileToAlbum,
          set.saveFileBatchSaved, set.saveFileToFileSaved, set.saveFileDoPadding,
          set.saveFileIgnoreFrameNames, set.internalRedEyeMaskMode, set.internalShowCM6ETs,
          set.internalSaveOptRsrcId, set.specialAFPrescanOff, set.autoNoColourCaseRemove,
          set.autoHighlightOffset, set.autoShadowOffset, set.autoLampOffActive, set.autoLampOffMin,
          set.cmsLastCalibReflective, set.cmsLastCalibTransperancy, set.cmsScannerCalibForKelvo,
          set.generalKeepSetting, set.generalAppendImageNoBatch, set.specialDetectOrientation,
          set.specialLandscapeBatchID, set.specialPortraitBatchID, set.specialUseHiReQQ,
          set.specialIsNotFirstLaunch, set.specialIPLXIRGammaPositive,
          set.specialIPLXIRGammaNegative, set.specialPreferredProfileKindMismatch,
          set.specialPreferredProfileKindMissing, set.specialPreferredProfilePath,
          set.specialCmPoliciesAskMissing, set.specialCmPoliciesAskMismatch,
          set.internalFilmStripOffset, set.internalKodachrome, set.cmsProfileKodachrome,
          set.internalIsInQMSVCMode, set.internalHolderType, set.internalFrameColor,
          set.internalFindFrameInset, set.currentImage, set.filmBasePairs, set.specialAlbumFolder);
    Clear(set.reserved13, set.reserved41, set.reserved99, set.reserved899, set.reserved1166,
          set.reserved1474, set.reserved1778, set.reserved1816, set.reserved1825, set.reserved1904,
          set.reserved1940, set.reserved3654, set.reserved3661, set.reserved3665, set.reserved3940,
          set.reserved3951, set.reserved3957, set.reserved4236, set.reserved4249, set.reserved4257,
          set.reserved4268, set.reserved4273, set.reserved4281, set.reserved4290, set.reserved4809,
          set.reserved4818, set.reserved5084, set.reserved5093, set.reserved5100, set.reserved5105,
          set.reserved5115, set.reserved5125, set.reserved5130, set.reserved5146, set.reserved5154,
          set.reserved5162, set.reserved5188, set.reserved5470, set.reserved5741, set.reserved5745,
          set.reserved5754, set.reserved5842);
    Trim(set.cmsCMYKTab, set.cmsPlugPlayCMYK, set.specialTovekGainCali, set.cmsIndividualProfile,
         set.cmsProfileScanR, set.cmsProfileScanT, set.cmsProfileInternal, set.cmsProfilePrinter,
         set.generalScratchDisk, set.cmsProfileGrey);
    return set;
}

}  // namespace

std::vector<OptionSet> ListOptionSets(const ResourceFile& store) {
    std::vector<OptionSet> sets;
    for (int index = 1; index <= CountResources(store, kOptionSetType); ++index) {
        const auto id = GetResourceIdByIndex(store, kOptionSetType, index);
        const auto name = GetResourceNameByIndex(store, kOptionSetType, index);
        if (id && name && *id >= kFirstOptionSetId) sets.push_back({*id, *name});
    }
    return sets;
}

int32_t FindMatchingOptionSet(const ResourceFile& store, const GeneralSettings& settings) {
    const GeneralSettings wanted = NormaliseOptionSet(settings);
    int32_t forOtherPicture = 0;
    for (const OptionSet& set : ListOptionSets(store)) {
        OptionSetRecord record;
        if (!ReadResourceRecord(store, kOptionSetType, set.id, record)) continue;
        GeneralSettings stored = NormaliseOptionSet(record.settings);
        if (HaveSameBytes(stored, wanted)) return set.id;
        stored.internalNegative = wanted.internalNegative;
        stored.internalNegativeNikon = wanted.internalNegativeNikon;
        stored.internalDSCExpertModeOn = wanted.internalDSCExpertModeOn;
        if (forOtherPicture == 0 && HaveSameBytes(stored, wanted)) forOtherPicture = set.id;
    }
    return forOtherPicture;
}

std::optional<int32_t> SaveOptionSet(ResourceFile& store, const std::string& name,
                                     const GeneralSettings& settings) {
    OptionSetRecord record{.deviceModel = SourceGetDeviceModel(), .settings = settings};
    const std::optional<int32_t> old = FindResourceByName(store, kOptionSetType, name);
    const int32_t id = old ? *old : NextSet(store);
    record.settings.internalSaveOptRsrcId = id;
    record.settings.currentImage[0] =
        gOriginalKind.transparent ? kFilmOriginal : kReflectiveOriginal;
    const bool isStored = RememberNumber(store, kOptionSetType, id) &&
                          AddResource(store, kOptionSetType, id, RecordBytes(record), name);
    return isStored ? std::optional(id) : std::nullopt;
}

std::string ProposeOptionSetName(const ResourceFile& store) {
    constexpr int kNamePrefix = 562;
    return LoadString(kNamePrefix) + std::to_string(NextSet(store));
}

std::optional<OriginalKind> GetKindOfOptionSet(const ResourceFile& store, int32_t id) {
    OptionSetRecord record;
    if (!ReadResourceRecord(store, kOptionSetType, id, record) ||
        record.settings.currentImage[0] == kUnknownOriginal)
        return std::nullopt;
    return OriginalKind{.transparent = record.settings.currentImage[0] == kFilmOriginal};
}

std::optional<GeneralSettings> LoadOptionSet(const ResourceFile& store, int32_t id,
                                             const GeneralSettings& current,
                                             const PreferenceContext& context,
                                             std::string* missingProfiles) {
    OptionSetRecord record;
    if (!ReadResourceRecord(store, kOptionSetType, id, record)) return std::nullopt;
    GeneralSettings& settings = record.settings;
    std::ranges::copy(current.currentImage, settings.currentImage);
    // The film base belongs to a picture.
    std::ranges::copy(current.filmBasePairs, settings.filmBasePairs);
    // Batches would begin again with names that files have.
    settings.saveFileSaveFileExtID = current.saveFileSaveFileExtID;
    // All albums would be out of sight.
    std::ranges::copy(current.specialAlbumFolder, settings.specialAlbumFolder);
    settings.internalSaveOptRsrcId = id;
    const std::string missing = RepairGeneralSettings(settings, context);
    if (missingProfiles) *missingProfiles = missing;
    return settings;
}

}  // namespace qm
