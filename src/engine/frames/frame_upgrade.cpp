#include "engine/frames/frame_upgrade.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/bytes/byte_fields.h"
#include "engine/frames/tone_points.h"

namespace qm {
namespace {

constexpr int32_t kFirstFrameId = 16000;
constexpr int kFurtherKinds = 9;
constexpr int32_t kFixedOne = 1 << 16;
constexpr size_t kOldToneStep = 864;  // bytes for each channel of an old gradation
// What new frames begin with. Older versions let sharpening go beyond the neighbours without it.
constexpr int16_t kUsualOversharpen = 20;

struct RecordVersion {
    int32_t version;
    size_t size;  // bytes of the old record that are taken over
};
constexpr RecordVersion kKnownVersions[] = {{1, 1608}, {3, 5536}, {4, 1752}, {5, 1760},
                                            {6, 2076}, {7, 5536}, {8, 5536}};

void SetFixedPercents(FrameSettings& frame) {
    frame.devicePercentFixedX = frame.devicePercentX * kFixedOne;
    frame.devicePercentFixedY = frame.devicePercentY * kFixedOne;
}

void ResetColorLayers(FrameSettings& frame) {
    frame.colorLayerCount = 1;
    frame.colorLayerCurrent = 1;
    frame.colorLayers = {};
    frame.colorLayers[0].enabled = 1;
    frame.colorLayers[0].form = kSixColors;
}

// Fields that came with version 6.
void SetFieldsBeforeVersion6(FrameSettings& frame) {
    frame.maskName = {};
    std::fill_n(frame.reserved2050.begin(), 24, uint8_t{0});
    frame.filmProfileId = 0;
    frame.filmProfilePosition = 0;
    frame.scaleX = frame.legacyScaleX;
    frame.scaleY = frame.legacyScaleY;
    for (ToneChannelBlock& block : frame.toneBlocks) block.greyBalance = {};
}

struct StoredRecord {
    int32_t id;
    std::string name;
    std::vector<uint8_t> data;
};

std::vector<StoredRecord> ReadRecords(const ResourceFile& store, FourCharCode type) {
    std::vector<StoredRecord> records;
    const int count = CountResources(store, type);
    for (int index = 1; index <= count; ++index) {
        const auto id = GetResourceIdByIndex(store, type, index);
        const auto data = id ? ViewResource(store, type, *id) : std::nullopt;
        if (!data) continue;
        records.push_back(
            {*id, GetResourceName(store, type, *id).value_or(""), {data->begin(), data->end()}});
    }
    return records;
}

// A record of the oldest layout, with gradations of 864 bytes a channel.
FrameSettings ConvertOldFrameRecord(std::span<const uint8_t, kOldFrameRecordSize> record,
                                    const GeneralSettings& settings) {
    constexpr size_t kToneStart = offsetof(FrameSettings, toneBlocks);
    struct Move {
        size_t from;
        size_t to;
        size_t size;
    };
    // The unnamed bytes are findings for tool buttons and values that lie side by side in both.
    constexpr Move kMoves[] = {
        {0, 0, kToneStart},
        {4408, offsetof(FrameSettings, colorMatrix), 9},
        {4417, offsetof(FrameSettings, invert), 1},
        {4419, offsetof(FrameSettings, selectiveColorChanged), 4},
        {4424, offsetof(FrameSettings, focusPoint), 32},
        {4456, offsetof(FrameSettings, mirrorH), 2},
        {4458, offsetof(FrameSettings, rotation), 2},
        {4460, offsetof(FrameSettings, autoExposure), 4},
        {4464, offsetof(FrameSettings, usmLightContour), 8},
    };
    std::vector<uint8_t> bytes(sizeof(FrameSettings));
    for (const Move& move : kMoves)
        std::memcpy(bytes.data() + move.to, record.data() + move.from, move.size);
    FrameSettings frame;
    RecordFromBytes(bytes, frame);
    for (size_t i = 0; i < frame.toneBlocks.size(); ++i)
        frame.toneBlocks[i] = ConvertOldToneRecord(
            record.subspan(kToneStart + i * kOldToneStep).first<kOldToneRecordSize>());
    frame.pixelOriginX = ReadField<uint16_t>(record, 868).value_or(0);
    frame.pixelOriginY = ReadField<uint16_t>(record, 870).value_or(0);
    SetFixedPercents(frame);
    frame.version = kFrameSettingsVersion;
    frame.selectiveKind = settings.internalCMTypeUsed;
    std::ranges::copy(settings.internalCM12Matrix, frame.twelveColorTable.begin());
    frame.usmOversharpen = kUsualOversharpen;
    return frame;
}

// Old frame lists hold one frame in a record, sets a count and then their frames.
std::vector<uint8_t> ConvertOldFrames(std::span<const uint8_t> data, bool isSet,
                                      const GeneralSettings& settings) {
    std::vector<uint8_t> converted;
    size_t count = 1;
    if (isSet) {
        const int16_t stored = ReadField<int16_t>(data, 0).value_or(0);
        if (stored < 1) return {};
        AppendField(converted, stored);
        count = static_cast<size_t>(stored);
        data = data.subspan(sizeof(int16_t));
    }
    if (data.size() / kOldFrameRecordSize < count) return {};
    for (size_t i = 0; i < count; ++i) {
        const auto old = data.subspan(i * kOldFrameRecordSize).first<kOldFrameRecordSize>();
        AppendBytes(converted, RecordBytes(ConvertOldFrameRecord(old, settings)));
    }
    return converted;
}

bool ConvertOldType(ResourceFile& store, FourCharCode from, FourCharCode to, bool isSet,
                    const GeneralSettings& settings) {
    const std::vector<StoredRecord> records = ReadRecords(store, from);
    if (records.empty()) return true;
    int32_t listId = kFirstFrameId;
    for (const StoredRecord& record : records) {
        const std::vector<uint8_t> converted = ConvertOldFrames(record.data, isSet, settings);
        if (converted.empty()) continue;
        const int32_t id = isSet ? NextResourceId(store, to) : listId++;
        if (!AddResource(store, to, id, converted, record.name) ||
            !RemoveResource(store, from, record.id))
            return false;
    }
    return true;
}

// Old and new type for each kind of original; further kinds count up from the last pair.
struct TypePair {
    std::string_view from;
    std::string_view to;
};

bool ConvertOldTypes(ResourceFile& store, std::span<const TypePair> types, TypePair furtherKinds,
                     bool isSet, const GeneralSettings& settings) {
    ResourceBatch batch(store);
    for (const TypePair& type : types)
        if (!ConvertOldType(store, MakeFourCharCode(type.from), MakeFourCharCode(type.to), isSet,
                            settings))
            return false;
    for (FourCharCode kind = 1; kind <= kFurtherKinds; ++kind)
        if (!ConvertOldType(store, MakeFourCharCode(furtherKinds.from) + kind,
                            MakeFourCharCode(furtherKinds.to) + kind, isSet, settings))
            return false;
    return batch.Commit();
}

// The record with all its frames at the current version; nothing when that is what it has already,
// or when a frame in it can't be read.
std::optional<std::vector<uint8_t>> UpgradeFrames(std::span<const uint8_t> data, bool isSet,
                                                  bool hasInfrared) {
    std::vector<uint8_t> upgraded;
    int count = 1;
    if (isSet) {
        count = ReadField<int16_t>(data, 0).value_or(0);
        if (count < 1) return {};
        AppendField(upgraded, static_cast<int16_t>(count));
        data = data.subspan(sizeof(int16_t));
    }
    bool changed = false;
    for (int i = 0; i < count; ++i) {
        const auto frame = UpgradeFrameRecord(data, hasInfrared);
        if (!frame) return {};
        AppendBytes(upgraded, RecordBytes(frame->frame));
        changed = changed || frame->changed;
        data = data.subspan(frame->size);
    }
    if (!changed) return {};
    return upgraded;
}

bool UpgradeTypes(ResourceFile& store, std::span<const std::string_view> types,
                  std::string_view furtherKinds, bool isSet, bool hasInfrared) {
    std::vector<FourCharCode> codes;
    for (const std::string_view type : types) codes.push_back(MakeFourCharCode(type));
    for (FourCharCode kind = 1; kind <= kFurtherKinds; ++kind)
        codes.push_back(MakeFourCharCode(furtherKinds) + kind);

    ResourceBatch batch(store);
    for (const FourCharCode type : codes) {
        for (const StoredRecord& record : ReadRecords(store, type)) {
            const auto upgraded = UpgradeFrames(record.data, isSet, hasInfrared);
            if (upgraded && !AddResource(store, type, record.id, *upgraded, record.name))
                return false;
        }
    }
    return batch.Commit();
}

}  // namespace

std::optional<UpgradedFrame> UpgradeFrameRecord(std::span<const uint8_t> data, bool hasInfrared) {
    const auto version = ReadField<int32_t>(data, 0);
    const auto known =
        std::ranges::find(kKnownVersions, version.value_or(0), &RecordVersion::version);
    if (known == std::end(kKnownVersions) || data.size() < known->size) return {};

    std::vector<uint8_t> bytes(sizeof(FrameSettings));
    std::memcpy(bytes.data(), data.data(), known->size);
    UpgradedFrame result;
    FrameSettings& frame = result.frame;
    RecordFromBytes(bytes, frame);
    result.size = known->size;
    if (*version == kFrameSettingsVersion) return result;

    result.changed = true;
    frame.version = kFrameSettingsVersion;
    if (*version == 1) {
        frame.selectiveKind = kSixColors;
        frame.twelveColorTable = {};
        frame.lockPixelDimension = 1;
        frame.dustMode = 0;
        frame.multiScanLevel = 0;
    }
    if (*version == 3) {
        // Both stood one byte earlier.
        frame.dustMode = data[offsetof(FrameSettings, dustMode) - 1];
        frame.multiScanLevel = data[offsetof(FrameSettings, multiScanLevel) - 1];
    }
    if (*version <= 3) frame.focusValue = 0;
    if (*version <= 4) SetFixedPercents(frame);
    if (*version <= 5) SetFieldsBeforeVersion6(frame);
    // Short records end before these. Version 3 may hold them.
    if (frame.colorLayerCount < 1 || frame.colorLayerCount > kMaximumColorLayers) {
        ResetColorLayers(frame);
    }
    if (!HasValidDustSets(frame)) ResetFrameDustSets(frame, hasInfrared);
    if (*version != 3 || frame.usmOversharpen == 0) frame.usmOversharpen = kUsualOversharpen;
    return result;
}

bool ConvertOldFrameLists(ResourceFile& store, const GeneralSettings& settings) {
    constexpr TypePair kTypes[] = {{"EFRM", "EFrA"}, {"EFRT", "EFrD"}, {"EFR0", "EFrO"}};
    return ConvertOldTypes(store, kTypes, {"EFRO", "Efr0"}, false, settings);
}

bool ConvertFrameSettingSets(ResourceFile& store, const GeneralSettings& settings) {
    constexpr TypePair kTypes[] = {{"FRSA", "FRsA"}, {"FRSD", "FRsD"}, {"FRSO", "FRsO"}};
    return ConvertOldTypes(store, kTypes, {"FRSO", "FRs0"}, true, settings);
}

bool ConvertGradationPresets(ResourceFile& store) {
    constexpr FourCharCode kOldType = MakeFourCharCode("GRAD"), kType = MakeFourCharCode("Grad");
    ResourceBatch batch(store);
    for (const StoredRecord& record : ReadRecords(store, kOldType)) {
        std::array<ToneChannelBlock, 4> curves;
        if (record.data.size() < (curves.size() - 1) * kOldToneStep + kOldToneRecordSize) continue;
        for (size_t i = 0; i < curves.size(); ++i) {
            curves[i] = ConvertOldToneRecord(
                std::span(record.data).subspan(i * kOldToneStep).first<kOldToneRecordSize>());
        }
        if (!AddResource(store, kType, NextResourceId(store, kType), RecordBytes(curves),
                         record.name) ||
            !RemoveResource(store, kOldType, record.id))
            return false;
    }
    return batch.Commit();
}

bool UpgradeAllFrameLists(ResourceFile& store, bool hasInfrared) {
    constexpr std::string_view kTypes[] = {"EFrA", "EFrD", "EFrO"};
    return UpgradeTypes(store, kTypes, "Efr0", false, hasInfrared);
}

bool UpgradeAllFrameSets(ResourceFile& store, bool hasInfrared) {
    constexpr std::string_view kTypes[] = {"FRsA", "FRsD", "FRsO"};
    return UpgradeTypes(store, kTypes, "FRs0", true, hasInfrared);
}

bool ConvertOldRecords(ResourceFile& preferences, ResourceFile& session,
                       const GeneralSettings& settings, bool hasInfrared) {
    // A store that can't be written doesn't keep the other one from being converted.
    const bool lists = !session.IsOpen() || (ConvertOldFrameLists(session, settings) &&
                                             UpgradeAllFrameLists(session, hasInfrared));
    const bool sets = !preferences.IsOpen() || (ConvertFrameSettingSets(preferences, settings) &&
                                                UpgradeAllFrameSets(preferences, hasInfrared));
    const bool curves = !preferences.IsOpen() || ConvertGradationPresets(preferences);
    return lists && sets && curves;
}

bool MoveDeviceRecords(ResourceFile& session, ResourceFile& preferences) {
    constexpr std::string_view kTypes[] = {"FRSO", "FRSP", "FRSQ", "FRSR", "FRSS", "FRST", "FRSU",
                                           "FRSV", "FRSW", "FRSX", "FRSD", "FRSA", "GRAD"};
    const auto isThere = [&session](std::string_view type) {
        return CountResources(session, MakeFourCharCode(type)) > 0;
    };
    if (std::ranges::none_of(kTypes, isThere)) return true;
    // A run that works with copies of the stores leaves this to one that doesn't.
    if (!session.IsStored() || !preferences.IsStored()) return true;
    ResourceBatch added(preferences);
    for (std::string_view type : kTypes) {
        if (!CopyResourcesOfType(session, preferences, MakeFourCharCode(type))) return false;
    }
    if (!added.Commit()) return false;
    ResourceBatch removed(session);
    for (std::string_view type : kTypes) {
        if (!RemoveResourceRange(session, MakeFourCharCode(type), 0, 0)) return false;
    }
    return removed.Commit();
}

}  // namespace qm
