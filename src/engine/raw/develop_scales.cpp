#include "engine/raw/develop_scales.h"

#include <algorithm>
#include <cmath>

#include "engine/raw/develop_engine.h"

namespace qm {
namespace {

constexpr double kEvRange = 6.06;

constexpr LightSourcePreset kPresets[] = {
    {kDaylight, 5500, 10},     {kCloudyLight, 6500, 10},      {kShadeLight, 7500, 10},
    {kTungstenLight, 2850, 0}, {kFluorescentLight, 3800, 20}, {kFlashLight, 5500, 0},
};

// Temperatures are spread wider where they matter more.
struct TemperaturePart {
    int position;
    double kelvin;
};
constexpr TemperaturePart kTemperatures[] = {{0, 2000}, {120, 8000}, {160, 12000}, {200, 20000}};

int Limited(double position) {
    if (!(position > 0)) return 0;
    return static_cast<int>(std::min(position, double{kSliderEnd}) + 0.5);
}

}  // namespace

int EvToSlider(double ev) { return Limited((ev + kEvRange / 2) * kSliderEnd / kEvRange); }

double SliderToTemperature(int position) {
    const auto* part = kTemperatures;
    while (part < std::end(kTemperatures) - 2 && position > part[1].position) ++part;
    return part->kelvin + (part[1].kelvin - part->kelvin) * (position - part->position) /
                              (part[1].position - part->position);
}

int TemperatureToSlider(double kelvin) {
    const auto* part = kTemperatures;
    while (part < std::end(kTemperatures) - 2 && kelvin > part[1].kelvin) ++part;
    return Limited(part->position + (kelvin - part->kelvin) * (part[1].position - part->position) /
                                        (part[1].kelvin - part->kelvin));
}

double RoundToStored(double factor) {
    constexpr double kUnit = 10000;
    return std::round(factor * kUnit) / kUnit;
}
double TintUnitsToFactor(double units) { return RoundToStored(std::exp2(units / 50)); }
double TintFactorToUnits(double factor) { return factor > 0 ? 50 * std::log2(factor) : 0; }
int TintUnitsToSlider(double units) { return Limited(units + 100); }

std::optional<LightSourcePreset> FindLightSourcePreset(int16_t light) {
    for (const LightSourcePreset& preset : kPresets) {
        if (preset.light == light) return preset;
    }
    return std::nullopt;
}

int16_t FindLightSource(double kelvin, double tint) {
    for (const LightSourcePreset& preset : kPresets) {
        if (IsSameLight(kelvin, tint, preset.colorTemperature, TintUnitsToFactor(preset.tintUnits)))
            return preset.light;
    }
    return kCustomLight;
}

bool IsSameLight(double kelvin, double tint, double otherKelvin, double otherTint) {
    return std::abs(kelvin - otherKelvin) < 90 &&
           std::abs(TintFactorToUnits(tint) - TintFactorToUnits(otherTint)) < 1;
}

bool IsPlausibleTint(double factor) { return factor >= 0.8 && factor <= 1.25; }

}  // namespace qm
