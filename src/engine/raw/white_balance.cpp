#include "engine/raw/white_balance.h"

#include "engine/base/files/file_names.h"

namespace qm {

std::optional<ChannelMultipliers> BalanceByMeasuring(
    RawDevelopEngine& engine, const MeasureChannels& measure, int passes,
    std::span<const std::vector<uint16_t>> neutral) {
    // A quarter of the range of samples is that of white levels.
    constexpr uint32_t kFullRange = 16384;
    const uint32_t white = engine.Camera().whiteLevel;
    AverageOptions options;
    if (white > 0 && white < kFullRange) options.whiteLevel = static_cast<uint16_t>(4 * white);
    std::optional<ChannelMultipliers> balance;
    for (int pass = 0; pass < passes; ++pass) {
        options.reference = {};
        options.neutral = {neutral.begin(), neutral.end()};
        if (const NeutralLevels levels = engine.GetNeutralLevels();
            neutral.empty() && levels != NeutralLevels{}) {
            options.neutral = BuildRawToneTable(levels);
        }
        balance.reset();
        std::optional<ChannelAverages> found = measure(options);
        if (!found || found->pixels == 0) continue;
        options.reference = found->means;
        if (const auto nearer = measure(options); nearer && nearer->pixels > 0) found = nearer;
        const auto& [red, green, blue] = found->means;
        if (red == 0 || green == 0 || blue == 0) continue;
        balance = {static_cast<double>(green) / red, static_cast<double>(green) / blue};
        engine.SetWhiteBalanceFromMultipliers(*balance);
    }
    return balance;
}

void BalanceAsShot(RawDevelopEngine& engine, const MeasureChannels& measure) {
    constexpr int kPasses = 5;
    if (const auto light = engine.FindAsShotLight())
        return engine.SetTemperatureAndTint(light->colorTemperature, light->tint);
    engine.SetWhiteBalanceFromMultipliers({});
    if (BalanceByMeasuring(engine, measure, HasChangingNeutral(engine.Camera()) ? kPasses : 1))
        KeepAutomaticBalance(engine);
}

bool IsCamera(const RawInfo& camera, std::string_view make, std::string_view model) {
    return EqualsIgnoringCase(camera.make, make) && EqualsIgnoringCase(camera.model, model);
}

bool HasChangingNeutral(const RawInfo& camera) {
    return IsCamera(camera, "KODAK", "DCS Pro 14n") || IsCamera(camera, "SONY", "DSLR-A700");
}

void KeepAutomaticBalance(RawDevelopEngine& engine) {
    constexpr double kWarmer = 500;  // kelvin
    RawDevelopSettings& settings = engine.settings;
    if (IsCamera(engine.Camera(), "KODAK", "DCS Pro 14n")) {
        settings.colorTemperature += kWarmer;
        settings.tint = 1;
    }
    settings.autoColorTemperature = settings.colorTemperature;
    settings.autoTint = settings.tint;
}

}  // namespace qm
