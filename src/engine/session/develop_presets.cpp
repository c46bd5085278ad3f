#include "engine/session/develop_presets.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <span>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/session_value.h"
#include "engine/frames/frame_list.h"
#include "engine/settings/resource_file.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/raw_development.h"

namespace qm {
namespace {

bool gUsesDefaults = false;
bool gIsBalancePending = false;

constexpr FourCharCode kSessionType = kDevelopPresetType;
constexpr FourCharCode kCameraDefaultType = MakeFourCharCode("pvzQ");
constexpr int32_t kFirstId = kFirstDevelopPreset, kEndId = 256;
constexpr double kUnit = 10000;

int32_t Rounded(double value) { return static_cast<int32_t>(std::lround(value)); }
int32_t Scaled(double value) { return Rounded(value * kUnit); }

// The camera by which records are found.
std::string CameraName() {
    return std::string(gCurrentImage.raw.raw.make) + gCurrentImage.raw.raw.model;
}

// Damaged records must not make pictures black.
bool IsUsable(const DevelopPreset& preset) {
    return preset.exposure > 0 && preset.colorTemperature > 0 && preset.tint > 0;
}

// Records of the version before had no names, and fewer fields the older they are.
std::optional<DevelopPreset> ReadOldRecord(std::span<const uint8_t> data) {
    constexpr std::array<size_t, 3> kSizes{28, 36, 44};
    const auto version = ReadField<int32_t>(data, 0).value_or(-1);
    if (version < 0 || version > 2 || data.size() != kSizes[version]) return std::nullopt;
    const auto field = [&](size_t offset) { return ReadField<int32_t>(data, offset).value_or(0); };
    DevelopPreset preset;
    preset.version = version;
    preset.exposure = field(4);
    preset.colorTemperature = field(8);
    preset.tint = field(12);
    preset.autoColorTemperature = field(16);
    preset.autoTint = field(20);
    preset.shownLight = data[24];
    preset.lightSource = *ReadField<int16_t>(data, 26);
    preset.brightness = field(28);
    preset.contrast = field(32);
    preset.customColorTemperature = field(36);
    preset.customTint = field(40);
    return preset;
}

std::optional<DevelopPreset> FindStoredPreset(const ResourceFile& store, FourCharCode type) {
    std::optional<DevelopPreset> found;
    for (int index = 1; index <= CountResources(store, type); ++index) {
        const auto id = GetResourceIdByIndex(store, type, index);
        const auto data = id ? ViewResource(store, type, *id) : std::nullopt;
        const int32_t version = data ? ReadField<int32_t>(*data, 0).value_or(-1) : -1;
        if (version < 0) continue;
        if (version < DevelopPreset().version) {
            const auto old = ReadOldRecord(*data);
            if (old && IsUsable(*old)) found = old;
            continue;
        }
        DevelopPreset preset;
        if (version == preset.version && GetResourceName(store, type, *id) == CameraName() &&
            RecordFromBytes(*data, preset) && IsUsable(preset))
            found = preset;
    }
    return found;
}

// What the current image had last, else the default of its camera.
std::optional<DevelopPreset> FindPresetOfImage() {
    if (!gCurrentImage.isRawCameraKnown) return std::nullopt;
    const auto last = FindStoredPreset(gSessionFile, kSessionType);
    return last ? last : FindStoredPreset(gPreferenceFile, kCameraDefaultType);
}

std::optional<int32_t> FindCameraDefault() {
    return FindResourceByName(gPreferenceFile, kCameraDefaultType, CameraName());
}

}  // namespace

const bool& gDevelopDefaultsInUse = gUsesDefaults;
const SessionValue kDevelopDefaultsInUseValue(gUsesDefaults);
void SetDevelopDefaultsInUse(bool isInUse) { gUsesDefaults = isInUse; }

const bool& gAutoWhiteBalancePending = gIsBalancePending;
const SessionValue kAutoWhiteBalancePendingValue(gIsBalancePending);
void SetAutoWhiteBalancePending(bool isPending) { gIsBalancePending = isPending; }

bool LoadCameraDevelopPreset() {
    const std::optional<DevelopPreset> stored = FindPresetOfImage();
    if (stored) {
        ApplyDevelopPreset(*stored);
        // The values of a default are those of the picture that it was made with.
        if (gRawDevelopEngine.settings.shownLight == kAutoLight &&
            !FindStoredPreset(gSessionFile, kSessionType))
            ApplyAutomaticWhiteBalance();
    } else {
        StartRawDevelopment();
    }
    // Measured, now or when the picture had these values. The preview, which has another size each
    // time, would find slightly different ones.
    gIsBalancePending = false;
    gUsesDefaults = !stored;
    return stored.has_value();
}

bool LoadCameraDevelopValues(FrameSettings& frame) {
    const std::optional<DevelopPreset> stored = FindPresetOfImage();
    if (stored && stored->version == DevelopPreset().version) ApplyDevelopPreset(*stored, frame);
    return stored.has_value();
}

bool SaveCameraDevelopRecord() {
    if (!gCurrentImage.isRawCameraKnown) return true;
    return AddResource(gSessionFile, kSessionType, kFirstId, RecordBytes(CaptureDevelopValues()),
                       CameraName());
}

DevelopPreset CaptureDevelopValues() {
    const RawDevelopSettings& settings = gRawDevelopEngine.settings;
    DevelopPreset preset;
    std::memcpy(preset.make, gCurrentImage.raw.raw.make, sizeof preset.make);
    std::memcpy(preset.model, gCurrentImage.raw.raw.model, sizeof preset.model);
    preset.exposure = Scaled(settings.exposure);
    preset.colorTemperature = Rounded(settings.colorTemperature);
    preset.tint = Scaled(settings.tint);
    preset.autoColorTemperature = Rounded(settings.autoColorTemperature);
    preset.autoTint = Scaled(settings.autoTint);
    preset.shownLight = settings.shownLight;
    preset.lightSource = settings.lightSource;
    preset.brightness = Scaled(settings.brightness);
    preset.contrast = Scaled(settings.contrast);
    preset.customColorTemperature = Rounded(settings.customColorTemperature);
    preset.customTint = Scaled(settings.customTint);
    if (gFrameList.empty()) return preset;
    const FrameSettings& frame = gFrameList.front();
    preset.saturation = frame.pictureSaturation;
    preset.luminanceSmoothing = frame.luminanceSmoothing;
    preset.colorNoiseReduction = frame.colorNoiseReduction;
    return preset;
}

void ApplyDevelopPreset(const DevelopPreset& preset) {
    if (!IsUsable(preset) || !gRawDevelopEngine.HasProfile()) return;
    RawDevelopSettings& settings = gRawDevelopEngine.settings;
    settings.exposure = preset.exposure / kUnit;
    settings.colorTemperature = preset.colorTemperature;
    settings.tint = preset.tint / kUnit;
    settings.autoColorTemperature = preset.autoColorTemperature;
    settings.autoTint = preset.autoTint / kUnit;
    settings.shownLight = static_cast<uint8_t>(preset.shownLight);
    settings.lightSource = static_cast<int16_t>(preset.lightSource);
    settings.brightness = preset.brightness / kUnit;
    settings.contrast = preset.contrast / kUnit;
    settings.customColorTemperature = preset.customColorTemperature;
    settings.customTint = preset.customTint / kUnit;
    if (settings.shownLight == kAsShotLight) ApplyAsShotWhiteBalance();
    gIsBalancePending = settings.shownLight == kAutoLight;
}

void ApplyDevelopPreset(const DevelopPreset& preset, FrameSettings& frame) {
    if (!IsUsable(preset)) return;
    frame.pictureSaturation = static_cast<int8_t>(std::clamp(preset.saturation, -50, 50));
    frame.luminanceSmoothing = static_cast<uint8_t>(std::clamp(preset.luminanceSmoothing, 0, 100));
    frame.colorNoiseReduction =
        static_cast<uint8_t>(std::clamp(preset.colorNoiseReduction, 0, 100));
}

bool MatchesDevelopValues(const DevelopPreset& preset) {
    const DevelopPreset current = CaptureDevelopValues();
    const bool isMeasured = current.shownLight == kAsShotLight || current.shownLight == kAutoLight;
    return preset.brightness == current.brightness && preset.contrast == current.contrast &&
           preset.exposure == current.exposure && preset.saturation == current.saturation &&
           preset.colorNoiseReduction == current.colorNoiseReduction &&
           preset.luminanceSmoothing == current.luminanceSmoothing &&
           preset.shownLight == current.shownLight &&
           (isMeasured ||
            (preset.colorTemperature == current.colorTemperature && preset.tint == current.tint));
}

bool SetCameraDevelopDefault() {
    ResourceBatch batch(gPreferenceFile);
    if (HasCameraDevelopDefault() && !ResetCameraDevelopDefault()) return false;
    const auto id = FindFreeResourceId(gPreferenceFile, kCameraDefaultType, kFirstId, kEndId);
    return id &&
           AddResource(gPreferenceFile, kCameraDefaultType, *id,
                       RecordBytes(CaptureDevelopValues()), CameraName()) &&
           batch.Commit();
}

bool HasCameraDevelopDefault() { return FindCameraDefault().has_value(); }

bool ResetCameraDevelopDefault() {
    const std::optional<int32_t> id = FindCameraDefault();
    return id && RemoveResource(gPreferenceFile, kCameraDefaultType, *id);
}

}  // namespace qm
