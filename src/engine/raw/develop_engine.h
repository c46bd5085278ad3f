// `RawDevelopEngine` turns what a person sets for a camera raw picture (exposure, light, tint,
// brightness, contrast) into what its pixels go through, by the profile of the camera. The session
// has one for the current image; who works with another picture makes one of his own.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/raw/camera_color.h"
#include "engine/raw/camera_profiles.h"

namespace qm {

enum LightSource : int16_t {
    kAsShotLight = 1,
    kAutoLight = 2,
    kDaylight = 3,
    kCloudyLight = 4,
    kShadeLight = 5,
    kTungstenLight = 6,
    kFluorescentLight = 7,
    kFlashLight = 8,
    kCustomLight = 9,
};

// Jobs store it as it stands.
struct RawDevelopSettings {
    double exposure = 1;             // factor
    double colorTemperature = 5000;  // in kelvin
    double tint = 1;                 // a factor of green
    // Found by the last automatic white balance; 0: there was none.
    double autoColorTemperature = 0;
    double autoTint = 0;
    uint8_t shownLight = kCustomLight;   // which entry of the list the values belong to
    int16_t lightSource = kCustomLight;  // what the person has chosen
    // What "Custom" brings back; 0: nothing yet.
    double customColorTemperature = 0;
    double customTint = 0;
    double brightness = 10;  // of the midtones, -20 ... 20
    double contrast = 25;    // -50 ... 50

    bool operator==(const RawDevelopSettings&) const = default;
};
static_assert(sizeof(RawDevelopSettings) == 80 && offsetof(RawDevelopSettings, lightSource) == 42 &&
              offsetof(RawDevelopSettings, customColorTemperature) == 48);

struct ChannelMultipliers {  // that make a grey neutral, relative to green
    double red = 1;
    double blue = 1;
};

class RawDevelopEngine {
 public:
    RawDevelopSettings settings;

    // Takes over the camera and its profile; false when it has none that is usable. The settings
    // stay.
    bool SelectCameraProfile(const RawFileIdentity& camera);
    bool HasProfile() const { return m_records.size() >= 2; }
    const RawInfo& Camera() const { return m_camera; }

    // Temperature and tint are kept on the steps of the panel's sliders. What the profile can't
    // explain changes nothing.
    void SetWhiteBalanceFromMultipliers(const ChannelMultipliers& multipliers);
    void SetTemperatureAndTint(double kelvin, double tint);
    // As the camera has seen the light; nothing when it didn't say, or says something impossible.
    struct Light {
        double colorTemperature = 0;
        double tint = 0;
    };
    std::optional<Light> FindLight(const ChannelMultipliers& multipliers) const;
    std::optional<Light> FindAsShotLight() const;

    // All zero when the profile has none for this light.
    NeutralLevels GetNeutralLevels() const;
    // Without the matrix: what makes its greys neutral.
    std::optional<Vector3> FindBalance() const;
    // From the samples of the copy to the colours of the working space.
    CameraColor MakeCameraColor(const Matrix3x3& xyzToWorking) const;

 private:
    struct Segment;
    std::optional<Segment> FindSegment(double kelvin) const;
    double FindRatio(double kelvin) const;
    double TemperatureFromMultiplierRatio(double ratio) const;
    double GreenBalance(double kelvin) const;

    RawInfo m_camera;
    std::vector<CameraProfileRecord> m_records;
};

extern RawDevelopEngine gRawDevelopEngine;

// Brightness and contrast, for levels 0 ... `top` that have the gamma of the display.
void ApplyRawToneCurve(const RawDevelopSettings& settings, std::span<uint16_t> levels, int32_t top);

// Three tables of 65536 levels that bring red and blue to the response of green; none when the
// levels don't fall from step to step.
std::vector<std::vector<uint16_t>> BuildRawToneTable(const NeutralLevels& neutral);

}  // namespace qm
