// The sliders of the raw development run from 0 to 200. These say what their positions mean, and
// name the lights that can be chosen.
#pragma once

#include <cstdint>
#include <optional>

namespace qm {

constexpr int kSliderEnd = 200;

int EvToSlider(double ev);
double SliderToTemperature(int position);
int TemperatureToSlider(double kelvin);
// Factors are chosen in the steps in which stores keep them, so that a picture looks the same when
// it is opened again.
double RoundToStored(double factor);
// Tint is shown in units from -100 to 100 and kept as a factor.
double TintUnitsToFactor(double units);
double TintFactorToUnits(double factor);
int TintUnitsToSlider(double units);

struct LightSourcePreset {
    int16_t light = 0;
    double colorTemperature = 0;
    double tintUnits = 0;
};
// Nothing for "As Shot", "Auto" and "Custom".
std::optional<LightSourcePreset> FindLightSourcePreset(int16_t light);
// The light that has these values, "Custom" when none does.
int16_t FindLightSource(double kelvin, double tint);
// Whether the panel shows both as the same light.
bool IsSameLight(double kelvin, double tint, double otherKelvin, double otherTint);
// Values that a camera may have measured.
bool IsPlausibleTint(double factor);

}  // namespace qm
