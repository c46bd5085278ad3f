/*
 * Checks colour conversions that ask the host when one is set and otherwise compute the result
 * themselves. AnswerColors plays the host: it is put into an AcquireRecord, reached through the
 * current host record, and its fixed answers show how the program converts scales. The remaining
 * tests run without a host and check the program's own figures.
 */
#include "engine/session/host_colors.h"

#include <gtest/gtest.h>

#include "engine/base/text/text_cut.h"
#include "engine/color/standard_profiles.h"
#include "engine/color/working_space.h"
#include "engine/session/acquire_record.h"
#include "engine/session/host_identity.h"
#include "engine/settings/general_settings.h"
#include "support/data_home.h"

namespace qm {
namespace {

// Has hues of 0 to 255 and knows one answer for each space.
int16_t AnswerColors(AcquireRecord*, HostColorRequest* request) {
    // The arguments are copied before the components are overwritten, so an answer may be built
    // from the request. A result of 0 means answered; the 1 below refuses a space.
    const auto answer = [&](int a, int b, int c, int d) {
        const int values[] = {a, b, c, d};
        for (int i = 0; i < 4; ++i) request->components[i] = static_cast<int16_t>(values[i]);
        return int16_t{0};
    };
    if (request->sourceSpace == kHostSpaceCmyk)
        return answer(request->components[0], request->components[3], 3, 0);
    switch (request->resultSpace) {
        case kHostSpaceHsl:
            return request->components[0] == 0 ? answer(128, 255, 128, 0) : answer(64, 51, 255, 0);
        case kHostSpaceCmyk:
            request->knowsGamut = 1;
            return answer(255, 200, 0, 250);
        default:
            return 1;
    }
}

TEST(HostColors, AreTheProgramsOwnWithoutAHost) {
    const HostInkColor inks = HostRgbToCmyk({255, 100, 0});
    EXPECT_EQ(inks.inks, (InkColor{0, 155, 255, 0}));
    EXPECT_FALSE(inks.isOutOfGamut);
    // Each ink is 255 minus its level, as 255 - 100 = 155; the 9 of black leaves no mark.
    EXPECT_EQ(HostCmykToRgb({0, 155, 255, 9}), (ByteColor{255, 100, 0}));
    const HslColor hsl = HostRgbToHsl({0, 0, 255});
    EXPECT_EQ(hsl.hue, 240);
    EXPECT_EQ(hsl.saturation, 100);
    EXPECT_EQ(hsl.lightness, 50);
    const LabColor white = HostRgbToLab({255, 255, 255});
    EXPECT_EQ(white.lightness, 100);
    EXPECT_NEAR(white.a, 0, 1);
    EXPECT_NEAR(white.b, 0, 1);
}

TEST(HostColors, ComeFromTheHostWhereItHasThem) {
    AcquireRecord record;
    record.colorServices = AnswerColors;
    SetCurrentHostRecord(&record);
    const HostInkColor inks = HostRgbToCmyk({1, 2, 3});
    // The host counts inks the other way round: its 200 is 255 - 200 = 55 here.
    EXPECT_EQ(inks.inks, (InkColor{0, 55, 255, 5}));
    EXPECT_TRUE(inks.isOutOfGamut);
    EXPECT_EQ(HostCmykToRgb({10, 0, 0, 5}), (ByteColor{245, 250, 3}));
    const HslColor hsl = HostRgbToHsl({1, 2, 3});
    // 64 on a scale to 255 is 90 degrees, and 51 is 20 percent.
    EXPECT_EQ(hsl.hue, 90);
    EXPECT_EQ(hsl.saturation, 20);
    // The record is local, so the global pointer must not outlive it.
    SetCurrentHostRecord(nullptr);
}

// The curve of sRGB has a straight start, which no gamma has.
TEST(HostColors, KnowTheShadowsOfSrgb) {
    const test::DataHome home;
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              InstallStandardProfile(StandardSpace::kSrgb));
    LoadWorkingSpaceFromProfile(WritableGeneralSettings());
    // Level 10 is 10 / 255 / 12.92 = 0.003 of white, a lightness of 2.7. A plain gamma of 2.2
    // would give 0.7 and miss the tolerance.
    const std::pair<uint8_t, int> kGreys[] = {{10, 3}, {26, 9}, {60, 25}, {128, 54}};
    for (const auto& [level, lightness] : kGreys)
        EXPECT_NEAR(HostRgbToLab({level, level, level}).lightness, lightness, 1) << level;
    WritableGeneralSettings() = {};
}

TEST(HostColors, HaveHuesOfAFullCircle) {
    const struct {
        int a;
        int b;
        int hue;
    } cases[] = {{0, -5, 270}, {-3, 0, 180}, {0, 5, 90}, {5, 0, 0}, {0, 0, 0}, {3, -3, 315}};
    // Negative angles gain a full turn: (3, -3) lies at -45 degrees, hence 315. Grey has no angle
    // and gets 0.
    for (const auto& [a, b, hue] : cases) EXPECT_EQ(LabToLch(50, a, b).hue, hue) << a << ", " << b;
    // The root of 34 is 5.83, so the chroma is cut off, not rounded.
    EXPECT_EQ(LabToLch(50, 3, 5).chroma, 5);
}

}  // namespace
}  // namespace qm
