/*
 * Checks the lookup tables for gamma: the rising power curve with its optional toe, and the
 * falling curve for negatives, which is fitted to a film base. That base comes from the context
 * unless the frame brings a usable one, and damaged values in the frame must still lead to a
 * complete table.
 */
#include "engine/tone/gamma_tables.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

using Words = std::vector<uint16_t>;

Words GammaTable(size_t count, int32_t range, double gamma, bool limitSlope) {
    Words table(count);
    BuildGammaTable(table, range, gamma, limitSlope);
    return table;
}

TEST(GammaTables, FollowThePowerCurve) {
    // Entries run up to range - 1, so the exact values are 255 * i / 4: 63.75, 127.5 and 191.25,
    // then rounded.
    EXPECT_EQ(GammaTable(5, 256, 1.0, true), (Words{0, 64, 128, 191, 255}));
    // 65535 * (i / 4)^(1 / 2)
    EXPECT_EQ(GammaTable(5, 65536, 2.0, false), (Words{0, 32768, 46340, 56755, 65535}));
}

TEST(GammaTables, ToeActsOnlyAtTheDarkEnd) {
    const Words plain = GammaTable(65536, 65536, 2.2, false);
    const Words toe = GammaTable(65536, 65536, 2.2, true);
    // The toe ends at 10^(1 / (1 / 2.2 - 1)) = 0.0146780 of the inputs, entry 961.9.
    EXPECT_LT(toe[1], plain[1]);
    EXPECT_NE(toe[900], plain[900]);
    EXPECT_TRUE(std::equal(toe.begin() + 962, toe.end(), plain.begin() + 962));
    // At half its length: e = 0.014678, f = 4.545455, g = 0.0800617:
    // y = g * (1 - 0.5^1.5) + f * e / 2 = 0.085115
    EXPECT_NEAR(toe[481], 5578, 6);
    // Below 1.1 there is none.
    EXPECT_EQ(GammaTable(4096, 4096, 1.0999, true), GammaTable(4096, 4096, 1.0999, false));
}

TEST(GammaTables, NegativeCurveFallsFromTheFilmBase) {
    ToneContext context;
    context.negative = true;
    // One pair per channel, as parts of 255. Channel 1 has 51 and 204, which is 0.2 and 0.8 of the
    // table or entries 200 and 800.
    context.filmBase = {0, 255, 51, 204, 0, 255, 0, 255};
    Words table(1001);
    BuildNegativeGammaCurve(table, 1.0, 1, nullptr, context);
    // Base from 200 to 800; 0.95 * 1001 = 950.95 there and 0.05 * 1001 = 50.05 at its end.
    EXPECT_EQ(table[0], 1000);
    EXPECT_EQ(table[100], 975);  // 975.475
    EXPECT_EQ(table[200], 951);
    EXPECT_EQ(table[400], 651);  // 650.65
    EXPECT_EQ(table[800], 50);
    EXPECT_EQ(table[900], 25);
    EXPECT_EQ(table[1000], 0);
    EXPECT_TRUE(std::is_sorted(table.rbegin(), table.rend()));

    // The frame's gain lifts the highlights, not the master's.
    FrameSettings frame;
    frame.filmColorCastRemoval = 1;
    // The first factor belongs to channel 1. In the formula below 0.5 is 1.5 - 1, and 2 / 3 is the
    // part of the base still ahead at entry 400. At entry 200 all of it is ahead, so the gain adds
    // nothing and 951 stays.
    frame.filmChannelFactors = {1.5f, 1, 1};
    Words lifted(1001);
    BuildNegativeGammaCurve(lifted, 1.0, 1, &frame, context);
    EXPECT_EQ(lifted[200], 951);
    // 651 * ((1 - (2 / 3)^4) * 0.5 + 1) = 912.2
    EXPECT_EQ(lifted[400], 912);
}

TEST(GammaTables, BadFilmMaskFallsBackToTheDefaults) {
    ToneContext context;
    context.picture.fullToneRange = true;
    FrameSettings frame;
    // One pair per channel, each bad in its own way: not numbers, reversed, infinite and far too
    // large.
    frame.filmMask = {NAN, NAN, 5, -3, -INFINITY, INFINITY, 0, 1e30f};
    for (int channel = 0; channel < 4; ++channel) {
        Words table(256);
        BuildNegativeGammaCurve(table, 2.2, channel, &frame, context);
        EXPECT_EQ(table[0], 255) << channel;
        EXPECT_EQ(table[255], 0) << channel;
    }
}

TEST(GammaTables, TakesTheUsualFilmBaseUntilOneIsMeasured) {
    ToneContext context;
    context.picture.fullToneRange = true;
    context.filmBase = {20, 120, 30, 170, 20, 120, 16, 100};
    FrameSettings unmeasured, byHand;
    unmeasured.filmMask = byHand.filmMask = kUnmeasuredFilmMask;
    byHand.filmMaskByHand = 1;
    Words usual(256), table(256);
    BuildNegativeGammaCurve(usual, 2.2, 1, nullptr, context);
    BuildNegativeGammaCurve(table, 2.2, 1, &unmeasured, context);
    EXPECT_EQ(table, usual);
    BuildNegativeGammaCurve(table, 2.2, 1, &byHand, context);
    EXPECT_NE(table, usual);
}

TEST(GammaTables, FilmBasePairsStayApart) {
    std::array<uint8_t, 8> pairs{252, 100, 100, 102, 0, 255, 249, 0};
    ClampShadowHighlightPairs(pairs);
    // The lower value is at most 250 and the upper at least 5 above it: 252 and 100 become 250 and
    // 255.
    EXPECT_EQ(pairs, (std::array<uint8_t, 8>{250, 255, 100, 105, 0, 255, 249, 254}));
}

}  // namespace
}  // namespace qm
