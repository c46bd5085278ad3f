// Stored development of camera raw pictures: named presets that people choose, one default for each
// model of camera, and what the picture had last.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

#include "engine/base/bytes/four_char_code.h"
#include "engine/frames/stored_work.h"

namespace qm {

struct FrameSettings;

// Stored as it stands.
struct DevelopPreset {
    int32_t version = 3;
    char make[64] = {};
    char model[64] = {};
    int32_t exposure = 0;  // factor x 10000
    int32_t colorTemperature = 0;
    int32_t tint = 0;  // factor x 10000
    int32_t autoColorTemperature = 0;
    int32_t autoTint = 0;    // x 10000
    int32_t shownLight = 0;  // as in `RawDevelopSettings`
    int32_t lightSource = 0;
    int32_t brightness = 0;  // x 10000
    int32_t contrast = 0;    // x 10000
    int32_t saturation = 0;  // these three belong to the frame
    int32_t luminanceSmoothing = 0;
    int32_t colorNoiseReduction = 0;
    int32_t customColorTemperature = 0;
    int32_t customTint = 0;  // x 10000
};
static_assert(sizeof(DevelopPreset) == 188 && offsetof(DevelopPreset, exposure) == 132 &&
              offsetof(DevelopPreset, customTint) == 184);

// Of the named presets, among the preferences; their type is `kDevelopPresetType`.
constexpr int32_t kFirstDevelopPreset = 128;

// Nothing was stored for the current image: it is developed as its camera saw the light. Jobs note
// it with their pictures.
extern const bool& gDevelopDefaultsInUse;
void SetDevelopDefaultsInUse(bool isInUse);
// The person wants an automatic white balance, which the preview must be there for. The main window
// sees to it.
extern const bool& gAutoWhiteBalancePending;
void SetAutoWhiteBalancePending(bool isPending);

// Develops the current image as it was last, else by the default of its camera, else neutrally.
// True when something was stored.
bool LoadCameraDevelopPreset();
// The same for the values that belong to frames; without any the frame stays as it is.
bool LoadCameraDevelopValues(FrameSettings& frame);
// Stores the current values with the image. False when they can't be stored.
bool SaveCameraDevelopRecord();

// The values in force.
DevelopPreset CaptureDevelopValues();
void ApplyDevelopPreset(const DevelopPreset& preset);
void ApplyDevelopPreset(const DevelopPreset& preset, FrameSettings& frame);  // what belongs to it
// Whether a preset has the values in force. Of lights that are measured, the light itself counts.
bool MatchesDevelopValues(const DevelopPreset& preset);

// The values in force become the default of the camera. False when they can't be stored.
bool SetCameraDevelopDefault();
bool HasCameraDevelopDefault();
bool ResetCameraDevelopDefault();

}  // namespace qm
