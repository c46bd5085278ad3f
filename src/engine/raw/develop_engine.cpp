#include "engine/raw/develop_engine.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "engine/base/session_value.h"
#include "engine/raw/develop_scales.h"

namespace qm {

RawDevelopEngine gRawDevelopEngine;
const SessionValue kRawDevelopEngineValue(gRawDevelopEngine);

// Two neighbours of the profile. Values between them, and beyond the ends, follow the reciprocal of
// the temperature.
struct RawDevelopEngine::Segment {
    const CameraProfileRecord& low;
    const CameraProfileRecord& high;
    double part;  // 0 at the lower one, 1 at the higher one

    double Between(double first, double second) const { return first * (1 - part) + second * part; }
};

namespace {

// ln(red / blue) = limit - slope / temperature, through two records.
struct RatioModel {
    double limit = 0;
    double slope = 0;
};

std::optional<RatioModel> FitRatio(const CameraProfileRecord& a, const CameraProfileRecord& b) {
    for (const CameraProfileRecord* record : {&a, &b}) {
        if (!(record->temperature > 0 && record->green > 0 && record->red > 0 && record->blue > 0))
            return std::nullopt;
    }
    const double ratioA = std::log(a.red / a.blue), ratioB = std::log(b.red / b.blue);
    RatioModel model;
    model.limit =
        (ratioA * a.temperature - ratioB * b.temperature) / (a.temperature - b.temperature);
    model.slope = (model.limit - ratioA) * a.temperature;
    return model.slope > 0 ? std::optional(model) : std::nullopt;
}

}  // namespace

bool RawDevelopEngine::SelectCameraProfile(const RawFileIdentity& camera) {
    m_camera = camera.raw;
    m_records = FindCameraRecords(camera);
    return HasProfile();
}

std::optional<RawDevelopEngine::Segment> RawDevelopEngine::FindSegment(double kelvin) const {
    if (!(kelvin > 0) || !HasProfile()) return std::nullopt;
    size_t i = 0;
    while (i + 2 < m_records.size() && kelvin > m_records[i + 1].temperature) ++i;
    const double low = 1 / m_records[i].temperature, high = 1 / m_records[i + 1].temperature;
    return Segment{m_records[i], m_records[i + 1], (1 / kelvin - low) / (high - low)};
}

double RawDevelopEngine::FindRatio(double kelvin) const {
    const std::optional<Segment> segment = FindSegment(kelvin);
    const auto model = segment ? FitRatio(segment->low, segment->high) : std::nullopt;
    return model ? std::exp(model->limit - model->slope / kelvin) : 0;
}

double RawDevelopEngine::TemperatureFromMultiplierRatio(double ratio) const {
    if (!HasProfile() || !(ratio > 0)) return 0;
    size_t i = 0;
    while (i + 2 < m_records.size() && m_records[i + 1].red / m_records[i + 1].blue < ratio) ++i;
    const auto model = FitRatio(m_records[i], m_records[i + 1]);
    const double exponent = std::log(ratio);
    return model && exponent < model->limit ? model->slope / (model->limit - exponent) : 0;
}

double RawDevelopEngine::GreenBalance(double kelvin) const {
    const auto balance = [](const CameraProfileRecord& record) {
        return std::sqrt(record.blue * record.red) / record.green;
    };
    const std::optional<Segment> segment = FindSegment(kelvin);
    if (!segment || !FitRatio(segment->low, segment->high)) return 0;
    return std::max(segment->Between(balance(segment->low), balance(segment->high)), 0.0);
}

std::optional<RawDevelopEngine::Light> RawDevelopEngine::FindLight(
    const ChannelMultipliers& multipliers) const {
    if (!(multipliers.red > 0 && multipliers.blue > 0)) return std::nullopt;
    const double kelvin = TemperatureFromMultiplierRatio(multipliers.red / multipliers.blue);
    const double balance = GreenBalance(kelvin);
    if (!(balance > 0)) return std::nullopt;
    return Light{kelvin, std::sqrt(multipliers.red * multipliers.blue) / balance};
}

std::optional<RawDevelopEngine::Light> RawDevelopEngine::FindAsShotLight() const {
    const std::optional<Light> light = FindLight({m_camera.redRatio, m_camera.blueRatio});
    return light && IsPlausibleTint(light->tint) ? light : std::nullopt;
}

void RawDevelopEngine::SetWhiteBalanceFromMultipliers(const ChannelMultipliers& multipliers) {
    if (const std::optional<Light> light = FindLight(multipliers))
        SetTemperatureAndTint(light->colorTemperature, light->tint);
}

void RawDevelopEngine::SetTemperatureAndTint(double kelvin, double tint) {
    if (!(kelvin > 0 && tint > 0)) return;
    settings.colorTemperature = SliderToTemperature(TemperatureToSlider(kelvin));
    settings.tint = TintUnitsToFactor(TintUnitsToSlider(TintFactorToUnits(tint)) - 100);
}

NeutralLevels RawDevelopEngine::GetNeutralLevels() const {
    NeutralLevels levels{};
    const std::optional<Segment> segment = FindSegment(settings.colorTemperature);
    for (size_t i = 0; segment && i < levels.size(); ++i) {
        const uint16_t low = segment->low.neutral[i], high = segment->high.neutral[i];
        if (low == 0 || high == 0) return {};
        levels[i] =
            static_cast<uint16_t>(std::clamp(segment->Between(low, high) + 0.5, 0.0, 65535.0));
    }
    return levels;
}

std::optional<Vector3> RawDevelopEngine::FindBalance() const {
    const double ratio = FindRatio(settings.colorTemperature);
    const double green = settings.tint * GreenBalance(settings.colorTemperature);
    if (!(ratio > 0 && green > 0)) return std::nullopt;
    const double exposure = settings.exposure;
    return Vector3{exposure * std::sqrt(ratio), exposure / green, exposure / std::sqrt(ratio)};
}

CameraColor RawDevelopEngine::MakeCameraColor(const Matrix3x3& xyzToWorking) const {
    constexpr double kFullRange = 16384;  // of white levels
    CameraColor color;
    if (const std::optional<Segment> segment = FindSegment(settings.colorTemperature)) {
        Matrix3x3 toXyz;
        for (size_t i = 0; i < toXyz.size(); ++i)
            toXyz[i] = segment->Between(segment->low.matrix[i], segment->high.matrix[i]);
        color.matrix = MultiplyMatrix3x3(xyzToWorking, toXyz);
    }
    if (std::optional<Vector3> balance = FindBalance()) {
        const double divisor = m_camera.exposureDivisor;
        const bool isHeldBack = divisor > 0.1 && divisor < 1;
        for (size_t i = 0; i < color.matrix.size(); ++i)
            color.matrix[i] *= (*balance)[i % 3] / (isHeldBack ? divisor : 1);
    }
    color.fadesHighlights = std::string_view(m_camera.make) == "NIKON";
    if (m_camera.whiteLevel > 0 && m_camera.whiteLevel < kFullRange)
        color.whiteLevel =
            (static_cast<double>(m_camera.whiteLevel) - m_camera.blackLevel) / kFullRange;
    if (const NeutralLevels neutral = GetNeutralLevels(); neutral != NeutralLevels{})
        color.neutral = BuildRawToneTable(neutral);
    return color;
}

void ApplyRawToneCurve(const RawDevelopSettings& settings, std::span<uint16_t> levels,
                       int32_t top) {
    const auto brightness = static_cast<float>(settings.brightness / 20);
    const auto contrast = static_cast<float>(settings.contrast / 50);
    if (top < 1 || (brightness == 0 && contrast == 0)) return;
    const auto range = static_cast<float>(top);
    for (uint16_t& level : levels) {
        float f = static_cast<float>(level) / range;
        if (brightness != 0) {
            f += brightness * (0.7f * f * (1 - f * f) + 0.5f * f * f * (1 - f));
            f = std::clamp(f, 0.0f, 1.0f);
        }
        if (contrast != 0) {
            const float half = f - 0.5f;
            f = std::clamp(f + contrast * half * (0.5f - std::abs(half)), 0.0f, 1.0f);
        }
        level = static_cast<uint16_t>(range * f + 0.5f);
    }
}

std::vector<std::vector<uint16_t>> BuildRawToneTable(const NeutralLevels& neutral) {
    constexpr int32_t kTop = 65535;
    constexpr size_t kRed = 0, kGreen = 1, kBlue = 2;
    using Step = std::array<int32_t, 3>;
    std::vector<Step> steps{{kTop, kTop, kTop}};
    for (size_t i = 0; i < neutral.size(); i += 3)
        steps.push_back({neutral[i], neutral[i + 1], neutral[i + 2]});
    steps.push_back({0, 0, 0});

    std::vector<std::vector<uint16_t>> tables(3, std::vector<uint16_t>(kTop + 1));
    for (int32_t level = 0; level <= kTop; ++level)
        tables[kGreen][level] = static_cast<uint16_t>(level);
    if (steps[1][kGreen] == 0) return {};
    for (size_t i = 1; i < steps.size(); ++i) {
        const Step& upper = steps[i - 1];
        const Step& lower = steps[i];
        for (size_t c = 0; c < 3; ++c) {
            if (upper[c] <= lower[c]) return {};
        }
        for (const size_t c : {kRed, kBlue}) {
            // As at the brightest step, the colour keeps its share of green.
            const double share = static_cast<double>(steps[1][c]) / steps[1][kGreen];
            const double slope =
                static_cast<double>(upper[kGreen] - lower[kGreen]) / (upper[c] - lower[c]);
            const double start = upper[kGreen] - upper[c] * slope;
            for (int32_t level = upper[c]; level > lower[c]; --level) {
                const double value = (level * slope + start) * share + 0.5;
                tables[c][level] = static_cast<uint16_t>(std::clamp<double>(value, 0, kTop));
            }
        }
    }
    return tables;
}

}  // namespace qm
