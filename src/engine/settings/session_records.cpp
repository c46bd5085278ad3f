#include "engine/settings/session_records.h"

#include <algorithm>

namespace qm {
namespace {

constexpr FourCharCode kTdemType = MakeFourCharCode("Tdem");
constexpr FourCharCode kTmFFType = MakeFourCharCode("tmFF");
constexpr FourCharCode kBatchType = MakeFourCharCode("Batc");
constexpr FourCharCode kVersionType = MakeFourCharCode("vNum");
constexpr FourCharCode kOptionType = MakeFourCharCode("OPTI");
constexpr FourCharCode kTransparencyType = MakeFourCharCode("LGHT");
constexpr FourCharCode kFilmType = MakeFourCharCode("FiTy");
constexpr int32_t kSwitchId = 128;
constexpr int32_t kFormerFilmId = 129;
constexpr int32_t kBatchId = 1;
constexpr int32_t kDeviceId = 16000;

uint8_t ReadSwitch(const ResourceFile& file, FourCharCode type, uint8_t missing, uint8_t highest) {
    uint8_t value = missing;
    ReadResourceRecord(file, type, kSwitchId, value);
    return std::min(value, highest);
}

bool SaveSwitch(ResourceFile& file, FourCharCode type, int value) {
    return AddResource(file, type, kSwitchId, RecordBytes(static_cast<uint8_t>(value)), "");
}

}  // namespace

bool ReplaceAllResources(ResourceFile& file, FourCharCode type, int32_t id,
                         std::span<const uint8_t> data, std::string_view name) {
    ResourceBatch batch(file);
    return RemoveResourceRange(file, type, 0, 0) && AddResource(file, type, id, data, name) &&
           batch.Commit();
}

uint8_t ReadTdemSetting(const ResourceFile& preferences) {
    return ReadSwitch(preferences, kTdemType, 1, 3);
}

bool SaveTdemSetting(ResourceFile& preferences, int value) {
    return SaveSwitch(preferences, kTdemType, value);
}

uint8_t ReadTmFFSetting(const ResourceFile& preferences) {
    return ReadSwitch(preferences, kTmFFType, 0, 1);
}

bool SaveTmFFSetting(ResourceFile& preferences, int value) {
    return SaveSwitch(preferences, kTmFFType, value);
}

bool SetBatchMarker(ResourceFile& preferences) {
    return AddResource(preferences, kBatchType, kBatchId, RecordBytes(uint8_t{1}), "");
}

void ClearBatchMarker(ResourceFile& preferences) {
    RemoveResource(preferences, kBatchType, kBatchId);
}

bool HasBatchMarker(const ResourceFile& preferences) {
    return GetResourceSize(preferences, kBatchType, kBatchId).has_value();
}

int32_t ReadVersionNumber(const ResourceFile& store) {
    int32_t version = 0;
    ReadResourceRecord(store, kVersionType, kSwitchId, version);
    return version;
}

bool WriteVersionNumber(ResourceFile& store, int32_t version) {
    return AddResource(store, kVersionType, kSwitchId, RecordBytes(version), "");
}

bool SaveUseOption(ResourceFile& session, const OriginalKind& kind) {
    if (!kind.furtherKindInUse) return RemoveResourceRange(session, kOptionType, 0, 0);
    return ReplaceAllResources(session, kOptionType, kDeviceId, RecordBytes(kind.furtherKindNumber),
                               "Use_Option");
}

bool SaveTransparencyFlag(ResourceFile& session, bool transparent) {
    if (!transparent) return RemoveResourceRange(session, kTransparencyType, 0, 0);
    return ReplaceAllResources(session, kTransparencyType, kDeviceId, {}, "Trans");
}

std::optional<FilmType> ReadFilmType(const ResourceFile& session) {
    uint8_t film = 0;
    if (!ReadResourceRecord(session, kFilmType, kSwitchId, film) ||
        film > static_cast<uint8_t>(FilmType::kKodachrome))
        return std::nullopt;
    return static_cast<FilmType>(film);
}

bool SaveFilmType(ResourceFile& session, FilmType film) {
    const std::optional<FilmType> former = ReadFilmType(session);
    if (former == film) return true;
    return (!former || AddResource(session, kFilmType, kFormerFilmId, RecordBytes(*former), "")) &&
           SaveSwitch(session, kFilmType, static_cast<int>(film));
}

bool IsFilmChosen(const ResourceFile& session) { return CountResources(session, kFilmType) > 1; }

OriginalKind ReadOriginalKind(ResourceFile& session, const OfferedKinds& offered) {
    OriginalKind kind;
    if (offered.highestFurtherKind < 0) {
        RemoveResourceRange(session, kOptionType, 0, 0);
    } else if (CountResources(session, kOptionType) > 0) {
        int16_t number = 0;
        ReadResourceByIndex(session, kOptionType, 1,
                            {reinterpret_cast<uint8_t*>(&number), sizeof(number)});
        kind.furtherKindInUse = true;
        kind.furtherKindNumber =
            static_cast<int16_t>(std::clamp<int>(number, 0, offered.highestFurtherKind));
    }
    if (!offered.transparent) {
        SaveTransparencyFlag(session, false);
    } else if (!offered.reflective) {
        SaveTransparencyFlag(session, true);
        kind.transparent = true;
    } else {
        kind.transparent = CountResources(session, kTransparencyType) > 0;
    }
    return kind;
}

}  // namespace qm
