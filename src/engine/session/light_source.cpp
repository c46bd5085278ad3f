#include "engine/session/light_source.h"

#include <numeric>

#include "engine/base/files/file_names.h"
#include "engine/base/math/polynomial_model.h"
#include "engine/frames/frame_list.h"
#include "engine/preview/overview_picture.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_levels.h"
#include "engine/preview/preview_picture.h"
#include "engine/raw/develop_scales.h"
#include "engine/raw/white_balance.h"
#include "engine/session/develop_presets.h"
#include "engine/source/current_image.h"

namespace qm {
namespace {

using Patches = std::vector<ChannelAverages>;
constexpr int kPatchColumns = 6, kPatchRows = 4;

std::optional<Patches> MeasureChartPatches() {
    constexpr double kMargin = 0.5;  // only the middle of a patch is sure to have its colour
    if (gFrameList.empty()) return std::nullopt;
    return MeasurePreviewGrid(gFrameList.front().frameRect, kPatchColumns, kPatchRows, kMargin,
                              kMargin);
}

// The last row of the chart holds greys, white first.
NeutralLevels FindNeutralLevels(const Patches& patches) {
    NeutralLevels levels{};
    const size_t first = patches.size() - kNeutralSteps;
    for (size_t i = 0; i < levels.size(); ++i) levels[i] = patches[first + i / 3].means[i % 3];
    return levels;
}

// Without them the tables of the old profile would be used.
std::vector<std::vector<uint16_t>> MakeIdentityTables() {
    std::vector<uint16_t> table(65536);
    std::iota(table.begin(), table.end(), uint16_t{0});
    return {3, table};
}

std::optional<ChannelMultipliers> Balance(const std::optional<DoubleRect>& area, int passes,
                                          std::span<const std::vector<uint16_t>> neutral) {
    // The preview may show a detail, which has colours of its own.
    constexpr SIZE kMeasuredSize{500, 500};
    OverviewPicture whole;
    if (!area && IsPreviewZoomed()) whole.Read(kMeasuredSize);
    const auto measure = [&](const AverageOptions& options) {
        const PreviewPicture& picture = whole.Picture();
        return picture && picture.IsDeep()
                   ? MeasureChannelAverages(picture.rows.As<uint16_t>(), options)
                   : MeasurePreviewArea(area.value_or(UndevelopedPreviewPicture().area), options);
    };
    return BalanceByMeasuring(gRawDevelopEngine, measure, passes, neutral);
}

void KeepBalance(const std::optional<DoubleRect>& area) {
    if (area) return;
    KeepAutomaticBalance(gRawDevelopEngine);
    gRawDevelopEngine.settings.lightSource = kAutoLight;
}

// From balanced camera colours to XYZ, so that the patches come out as they are known; white stays
// white.
std::optional<Matrix3x3> FitMatrix(const Patches& patches, const ColorCheckerPatches& known,
                                   const Vector3& balance,
                                   const std::vector<std::vector<uint16_t>>& neutral) {
    Matrix3x3 matrix;
    for (size_t row = 0; row < 3; ++row) {
        SampleTable samples(3);
        for (size_t patch = 0; patch < known.size(); ++patch) {
            Vector3 camera;
            for (size_t c = 0; c < 3; ++c) {
                camera[c] = neutral[c][patches[patch].means[c]] * balance[c] / 65535;
            }
            samples.Append(camera, known[patch][row] / 100);
        }
        PolynomialModel model(1, 1, 3);
        if (!model.Fit(samples)) return std::nullopt;
        const std::vector<double>& weights = model.Coefficients();
        const double sum = weights[0] + weights[1] + weights[2];
        if (sum == 0) return std::nullopt;
        for (size_t c = 0; c < 3; ++c) matrix[3 * row + c] = weights[c] / sum;
    }
    return matrix;
}

}  // namespace

void SelectLightSource(int light) {
    const auto preset = FindLightSourcePreset(static_cast<int16_t>(light));
    if (preset && gRawDevelopEngine.HasProfile()) {
        gRawDevelopEngine.SetTemperatureAndTint(preset->colorTemperature,
                                                TintUnitsToFactor(preset->tintUnits));
    }
}

bool RunAutoWhiteBalance(const std::optional<DoubleRect>& area) {
    SetAutoWhiteBalancePending(false);
    if (!gRawDevelopEngine.HasProfile()) return false;
    const int passes = !HasChangingNeutral(gRawDevelopEngine.Camera()) ? 1 : area ? 10 : 2;
    if (!Balance(area, passes, {})) return false;
    KeepBalance(area);
    return true;
}

bool CalibrateCamera(const std::optional<DoubleRect>& area) {
    constexpr double kTemperature = 5500;  // what the record is filed under; the person corrects it
    SetAutoWhiteBalancePending(false);
    if (!gRawDevelopEngine.HasProfile()) return false;
    const std::optional<Patches> patches = MeasureChartPatches();
    CameraProfileRecord record;
    std::vector<std::vector<uint16_t>> neutral;
    if (patches && HasChangingNeutral(gRawDevelopEngine.Camera())) {
        record.neutral = FindNeutralLevels(*patches);
        neutral = BuildRawToneTable(record.neutral);
    }
    if (neutral.empty()) {
        record.neutral = {};
        neutral = MakeIdentityTables();
    }
    const std::optional<ChannelMultipliers> multipliers = Balance(area, 1, neutral);
    if (!multipliers) return false;
    KeepBalance(area);

    const std::optional<ColorCheckerPatches> known = ReadColorCheckerFile();
    const std::optional<Vector3> balance = gRawDevelopEngine.FindBalance();
    if (!patches || !known || !balance) return false;
    const std::optional<Matrix3x3> matrix = FitMatrix(*patches, *known, *balance, neutral);
    if (!matrix) return false;
    record.temperature = kTemperature;
    record.red = multipliers->red;
    record.blue = multipliers->blue;
    record.matrix = *matrix;
    return writeCameraProfile(gRawDevelopEngine.Camera(), ExtractPathFileName(gCurrentImage.path),
                              record);
}

void UpdateLightSourceSelection() {
    if (!gRawDevelopEngine.HasProfile()) return;
    RawDevelopSettings& settings = gRawDevelopEngine.settings;
    const auto isInForce = [&](double kelvin, double tint) {
        // Both on the steps of the slider, which are far apart for cold light.
        const double step = SliderToTemperature(TemperatureToSlider(kelvin));
        return kelvin > 0 && IsSameLight(settings.colorTemperature, settings.tint, step, tint);
    };
    const auto asShot = gRawDevelopEngine.FindAsShotLight().value_or(
        RawDevelopEngine::Light{settings.autoColorTemperature, settings.autoTint});
    if (settings.lightSource == kAsShotLight && isInForce(asShot.colorTemperature, asShot.tint)) {
        settings.shownLight = kAsShotLight;
    } else if (settings.lightSource == kAutoLight &&
               isInForce(settings.autoColorTemperature, settings.autoTint)) {
        settings.shownLight = kAutoLight;
    } else {
        settings.shownLight =
            static_cast<uint8_t>(FindLightSource(settings.colorTemperature, settings.tint));
        if (settings.shownLight != kCustomLight) return;
        settings.customColorTemperature = settings.colorTemperature;
        settings.customTint = settings.tint;
    }
}

}  // namespace qm
