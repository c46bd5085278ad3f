#include "windows/raw/setting_rows.h"

#include <cmath>

#include "dialogs/picture_advanced_page.h"
#include "dialogs/picture_standard_page.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/tone_points.h"
#include "engine/raw/develop_scales.h"
#include "engine/source/raw_development.h"
#include "engine/tone/temperature_curves.h"

namespace qm {
// The pages of ordinary pictures have the same controls, but fewer of them.
using namespace dialogs::picture_standard_page;
using namespace dialogs::picture_advanced_page;
namespace {

constexpr double kEvEnd = 3.03;
constexpr double kEvStep = 2 * kEvEnd / kSliderEnd;
constexpr int kFrameEnd = 50;        // frames keep exposure and temperature from -50 to 50
constexpr double kReference = 5000;  // kelvin; ordinary pictures show the difference from it

NumberField DevelopmentField(double RawDevelopSettings::*setting) {
    return {.value = [setting] { return gRawDevelopEngine.settings.*setting; },
            .setValue = [setting](double value) { gRawDevelopEngine.settings.*setting = value; }};
}

template <class Value>
NumberField FrameField(Value FrameSettings::*setting) {
    return {.value = [setting] { return CurrentFrame().*setting; },
            .setValue =
                [setting](double value) { CurrentFrame().*setting = static_cast<Value>(value); }};
}

// Changes the selected channels of the frame with the master.
NumberField ToneField(int16_t ToneChannelBlock::*setting, int sign) {
    return {.value = [=] { return sign * (gMasterToneRecord.*setting); },
            .setValue =
                [=](double value) {
                    RememberMasterTone();
                    WritableMasterToneRecord().*setting = static_cast<int16_t>(sign * value);
                    if (setting == &ToneChannelBlock::middle) RecomputeTonePoints();
                    RecomputeEnabledTonePoints();
                    ApplyMasterToneToChannels(gPreviousMasterTone, CurrentFrame());
                }};
}

NumberField WithItems(NumberField field, int edit, int slider, double smallest, double largest) {
    field.edit = edit;
    field.slider = slider;
    field.smallest = smallest;
    field.largest = largest;
    return field;
}

NumberField ExposureField(bool isRaw) {
    NumberField field;
    field.decimals = 2;
    field.sliderStep = kEvStep;
    if (isRaw) {
        field.value = [] { return std::log2(gRawDevelopEngine.settings.exposure); };
        field.setValue = [](double ev) {
            gRawDevelopEngine.settings.exposure = RoundToStored(std::exp2(ev));
        };
    } else {
        field.isCoarse = true;
        field.value = [] { return CurrentFrame().pictureExposure * kEvEnd / kFrameEnd; };
        field.setValue = [](double ev) {
            CurrentFrame().pictureExposure =
                static_cast<int8_t>(std::lround(ev * kFrameEnd / kEvEnd));
        };
    }
    return WithItems(field, kExposure, kExposureSlider, -kEvEnd, kEvEnd);
}

NumberField TemperatureField(bool isRaw) {
    if (isRaw) {
        NumberField field = DevelopmentField(&RawDevelopSettings::colorTemperature);
        field.sliderScale = {{0, 120, 160, 200}, {2000, 8000, 12000, 20000}};
        return WithItems(field, kTemperature, kTemperatureSlider, 2000, 20000);
    }
    const double lowest = TemperatureFromPosition(-1) - kReference;
    const double highest = TemperatureFromPosition(1) - kReference;
    NumberField field;
    field.isCoarse = true;
    field.sliderScale = {{0, 100, 200}, {lowest, 0, highest}};
    field.value = [] {
        return std::trunc(
            TemperatureFromPosition(CurrentFrame().pictureTemperature / double{kFrameEnd}) -
            kReference);
    };
    field.setValue = [](double kelvin) {
        CurrentFrame().pictureTemperature = static_cast<int16_t>(
            std::lround(PositionFromTemperature(kReference + kelvin) * kFrameEnd));
    };
    return WithItems(field, kTemperature, kTemperatureSlider, lowest, highest);
}

NumberField TintField() {
    NumberField field;
    field.value = [] { return std::round(TintFactorToUnits(gRawDevelopEngine.settings.tint)); };
    field.setValue = [](double units) {
        gRawDevelopEngine.settings.tint = TintUnitsToFactor(units);
    };
    return WithItems(field, kTint, kTintSlider, -100, 100);
}

}  // namespace

std::vector<SettingRow> MakeStandardRows(bool isRaw) {
    std::vector<SettingRow> rows{
        {.reset = kResetExposure, .field = ExposureField(isRaw), .isOfFrame = !isRaw},
        {.reset = kResetTemperature,
         .neutral = isRaw ? kReference : 0,
         .field = TemperatureField(isRaw),
         .isOfFrame = !isRaw},
    };
    if (isRaw) rows.push_back({.reset = kResetTint, .field = TintField()});
    return rows;
}

std::vector<SettingRow> MakeAdvancedRows(bool isRaw) {
    const RawDevelopSettings neutral;
    const NumberField brightness = isRaw ? DevelopmentField(&RawDevelopSettings::brightness)
                                         : ToneField(&ToneChannelBlock::middle, -1);
    const NumberField contrast = isRaw ? DevelopmentField(&RawDevelopSettings::contrast)
                                       : ToneField(&ToneChannelBlock::contrast, 1);
    std::vector<SettingRow> rows{
        {.reset = kResetBrightness,
         .neutral = isRaw ? neutral.brightness : 0,
         .field = WithItems(brightness, kBrightness, kBrightnessSlider, -20, 20),
         .isOfFrame = !isRaw},
        {.reset = kResetContrast,
         .neutral = isRaw ? neutral.contrast : 0,
         .field = WithItems(contrast, kContrast, kContrastSlider, -50, 50),
         .isOfFrame = !isRaw},
        {.reset = kResetSaturation,
         .field = WithItems(FrameField(&FrameSettings::pictureSaturation), kSaturation,
                            kSaturationSlider, -50, 50),
         .isOfFrame = true,
         .needsColor = true},
    };
    if (!isRaw) return rows;
    rows.push_back({.reset = kResetSmoothing,
                    .field = WithItems(FrameField(&FrameSettings::luminanceSmoothing), kSmoothing,
                                       kSmoothingSlider, 0, 100),
                    .isOfFrame = true});
    rows.push_back({.reset = kResetNoiseReduction,
                    .field = WithItems(FrameField(&FrameSettings::colorNoiseReduction),
                                       kNoiseReduction, kNoiseReductionSlider, 0, 100),
                    .isOfFrame = true});
    return rows;
}

}  // namespace qm
