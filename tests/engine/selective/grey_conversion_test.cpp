/*
 * Checks how colours become grey: by weights, or as the mean of the channels after a six- or
 * twelve-colour correction. A GreyConversion is built from settings and then asked for single
 * values or applied to rows. The session's conversion works in two stages, where edited settings
 * take effect only once they are prepared. Stored settings are also repaired.
 */
#include "engine/selective/grey_conversion.h"

#include <gtest/gtest.h>

#include "support/row_stages.h"

namespace qm {
namespace {

TEST(GreyConversion, TheSessionHasTheOnePreparedLast) {
    WritableGreyConversionSettings() = {};
    PrepareGreyConversion();
    EXPECT_FALSE(IsGreyConversionActive());
    WritableGreyConversionSettings().mode = kWeightedGrey;
    // Changing the settings alone has no effect; the conversion still follows the previous
    // preparation.
    EXPECT_FALSE(IsGreyConversionActive());
    PrepareGreyConversion();
    EXPECT_TRUE(IsGreyConversionActive());
    // The settings outlive this test, so they are reset and prepared again. Without the second
    // step the weighted conversion would stay active for whatever runs next.
    WritableGreyConversionSettings() = {};
    PrepareGreyConversion();
}

TEST(GreyConversion, WorkedValues) {
    GreyConversionSettings plain;  // six colours, but an empty table
    GreyConversionSettings weighted;
    weighted.mode = kWeightedGrey;
    GreyConversionSettings ranges;
    ranges.mode = kTwelveColorGrey;
    ranges.twelveColorTable[kCyan] = 100;
    GreyConversionSettings sixColors;
    sixColors.sixColorTable[kCyan] = 50;

    const struct {
        const char* name;
        // A reference on purpose: the loop below recognises the inactive case by the address of
        // its settings, which a copy would not share.
        const GreyConversionSettings& settings;
        std::array<uint8_t, 3> color;
        int grey;
        int grey16;  // of the colour times 257
    } cases[] = {
        {"mean", plain, {255, 0, 0}, 85, 21845},
        {"mean of white", plain, {255, 255, 255}, 255, 65535},
        {"weights", weighted, {255, 0, 0}, 76, 19660},
        {"weights of white", weighted, {255, 255, 255}, 255, 65535},
        {"weights", weighted, {10, 200, 90}, 130, 33641},
        {"red range darker", ranges, {255, 0, 0}, 5, 1280},
        {"reds darker", sixColors, {255, 0, 0}, 42, 10922},
    };
    for (const auto& [name, settings, color, grey, grey16] : cases) {
        const GreyConversion conversion(settings);
        EXPECT_EQ(conversion.IsActive(), &settings != &plain);
        const auto [red, green, blue] = color;
        EXPECT_EQ(conversion.ComputeGreyValue(red, green, blue), grey) << name;
        // The type of the arguments decides the depth, so the products must be cast back from int.
        const auto deep = [](uint8_t value) { return static_cast<uint16_t>(value * 257); };
        EXPECT_EQ(conversion.ComputeGreyValue(deep(red), deep(green), deep(blue)), grey16) << name;
    }
}

TEST(GreyConversion, RowsAreIndependent) {
    GreyConversionSettings settings;
    settings.sixColorTable[kCyan] = 50;
    const GreyConversion conversion(settings);
    test::ExpectIndependentRows<uint8_t>(
        [&](const auto& in, const auto& out, int32_t) { conversion.Apply<uint8_t>(in, out); }, 1);
}

TEST(GreyConversion, RepairsStoredRecords) {
    const std::array<double, 3> defaults{0.3, 0.59, 0.11};
    const struct {
        std::array<double, 3> stored;
        bool isKept;
    } cases[] = {
        {{0.18, 0.74, 0.08}, true},  // adds up to 1.0000000000000002
        {{0.5, 0.5, 0.1}, false},
        {{NAN, 0.5, 0.5}, false},
    };
    for (const auto& [stored, isKept] : cases) {
        GreyConversionSettings settings;
        settings.weights = stored;
        settings.reserved104[0] = 7;  // an address that an older version left behind
        RepairGreyConversionSettings(settings);
        EXPECT_EQ(settings.weights, isKept ? stored : defaults);
        EXPECT_EQ(settings.reserved104[0], 0);
    }
}

}  // namespace
}  // namespace qm
