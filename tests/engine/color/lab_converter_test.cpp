/*
 * Checks conversions between RGB and Lab in three ways: against values worked out elsewhere,
 * against exact integer results, and row conversion against the conversion of single colors. The
 * converter takes a working space and a separate exponent, and its row methods read and write
 * samples through row descriptions that point into the buffers of the tests. The last tests cover
 * the working space itself: its numbered sets of white and primaries, and how it is loaded from a
 * profile, with fallbacks when that fails.
 */
#include "engine/color/lab_converter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/icc_elements.h"
#include "engine/color/profile_inspection.h"
#include "engine/color/profile_writer.h"
#include "engine/settings/general_settings.h"
#include "support/row_stages.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// The tone curve is a plain power, not the sRGB curve with its linear foot. Level 128 shows it:
// (128 / 255) ^ 2.2 is 0.2195, which gives the L of 53.976 in the table below.
const WorkingSpace kSrgb{
    2.2f, {{{0.64f, 0.33f}, {0.30f, 0.60f}, {0.15f, 0.06f}}}, {0.3127f, 0.3290f}};

template <class Sample>
using Pixel = std::array<Sample, 3>;

// Expected values worked out from primaries, white and the definition of L, a, b by a script.
struct Worked {
    Pixel<uint8_t> rgb;
    Vector3 lab;
};
// The last color is there for the linear part of the Lab definition, which holds for an L below 8.
// The greys must come out with a and b of zero.
const Worked kWorked[] = {
    {{255, 255, 255}, {100, 0, 0}},
    {{0, 0, 0}, {0, 0, 0}},
    {{200, 40, 40}, {43.941, 62.330, 43.282}},
    {{30, 160, 70}, {58.285, -54.588, 38.383}},
    {{20, 60, 220}, {34.519, 50.498, -84.835}},
    {{250, 220, 30}, {88.019, -6.748, 85.302}},
    {{128, 128, 128}, {53.976, -0.000, 0.000}},
    {{12, 10, 14}, {0.861, 0.746, -0.980}},
};

TEST(LabConverter, WorkedColors) {
    const LabConverter converter(kSrgb, 2.2);
    for (const auto& [rgb, lab] : kWorked) {
        SCOPED_TRACE(testing::Message() << int{rgb[0]} << ' ' << int{rgb[1]} << ' ' << int{rgb[2]});
        const Vector3 exact = converter.RgbToLab({rgb[0] / 255.0, rgb[1] / 255.0, rgb[2] / 255.0});
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(exact[i], lab[i], 0.03);

        const Rows<const uint8_t> source = InterleavedRows(rgb.data(), 1, 1, 3);
        // In 8 bits, L is spread over 0 ... 255 and a and b are shifted by 128. For 200, 40, 40
        // that is 43.941 * 2.55 = 112, 62.33 + 128 = 190 and 43.282 + 128 = 171.
        Pixel<uint8_t> shallow;
        converter.ConvertRgb8ToLab8(source, InterleavedRows(shallow.data(), 1, 1, 3));
        EXPECT_NEAR(shallow[0], lab[0] * 2.55, 1.2);
        EXPECT_NEAR(shallow[1], lab[1] + 128, 1.2);
        EXPECT_NEAR(shallow[2], lab[2] + 128, 1.2);

        // From 8-bit RGB, 16-bit Lab is the 8-bit scale times 256: an L of 100 is 65280, not
        // 65535, and zero for a and b is 32768. A tolerance of 80 is about an eighth of a unit of
        // L and a third of a unit of a or b.
        Pixel<uint16_t> deep;
        converter.ConvertRgb8ToLab16(source, InterleavedRows(deep.data(), 1, 1, 3));
        EXPECT_NEAR(deep[0], lab[0] * 652.8, 80);
        EXPECT_NEAR(deep[1], lab[1] * 256 + 32768, 80);
        EXPECT_NEAR(deep[2], lab[2] * 256 + 32768, 80);

        // The way back has to come before the 16-bit RGB conversion below, which overwrites deep
        // with values on another scale.
        Pixel<uint8_t> back;
        converter.ConvertLab16ToRgb8(InterleavedRows<const uint16_t>(deep.data(), 1, 1, 3),
                                     InterleavedRows(back.data(), 1, 1, 3));
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(back[i], rgb[i], 4);

        // 257 is 65535 / 255, so 8-bit levels map exactly onto 16 bits, with 255 becoming 65535.
        const Pixel<uint16_t> deepRgb{static_cast<uint16_t>(rgb[0] * 257),
                                      static_cast<uint16_t>(rgb[1] * 257),
                                      static_cast<uint16_t>(rgb[2] * 257)};
        // From 16-bit RGB, the full range is used: an L of 100 is 65535, and a and b run from -127
        // to 127 with zero at 32767.5. Code that reads 16-bit Lab must know which of the two
        // conversions made it.
        converter.ConvertRgb16ToLab16(InterleavedRows(deepRgb.data(), 1, 1, 3),
                                      InterleavedRows(deep.data(), 1, 1, 3));
        EXPECT_NEAR(deep[0], lab[0] * 655.35, 8);
        EXPECT_NEAR(deep[1], (lab[1] + 127) * 65535 / 254, 8);
        EXPECT_NEAR(deep[2], (lab[2] + 127) * 65535 / 254, 8);
    }
}

// Worked out by a script with the same steps in whole numbers.
TEST(LabConverter, ExactLevels) {
    const LabConverter converter(kSrgb, 2.2);
    // The same bytes serve twice, as RGB and further down as Lab.
    const std::vector<uint8_t> shallow{60, 83, 204, 200, 40, 40, 12, 10, 14, 250, 220, 30};
    // The last color has an L of 65282 / 652.8, a trace above 100, with neutral a and b. It must
    // end as 255, 255, 255 and not wrap around.
    const std::vector<uint16_t> deep{32566, 19960, 46322, 1000, 60000, 30000, 65282, 32768, 32768};
    std::vector<uint8_t> bytes(shallow.size());
    std::vector<uint16_t> words(shallow.size());
    const auto in8 = InterleavedRows(shallow.data(), 4, 1, 3);
    const auto in16 = InterleavedRows(deep.data(), 3, 1, 3);
    const auto out8 = InterleavedRows(bytes.data(), 4, 1, 3);
    const auto out16 = InterleavedRows(words.data(), 4, 1, 3);

    converter.ConvertRgb8ToLab8(in8, out8);
    EXPECT_EQ(bytes,
              (std::vector<uint8_t>{102, 161, 62, 112, 190, 171, 2, 129, 127, 224, 121, 213}));
    converter.ConvertRgb8ToLab16(in8, out16);
    EXPECT_EQ(words, (std::vector<uint16_t>{26216, 41131, 15767, 28694, 48717, 43836, 518, 32997,
                                            32495, 57443, 31043, 54602}));
    // Read as Lab, 200, 40, 40 is an L of 78.4 with a and b of -88. Its red ends at the limit of 0
    // and its blue at 255.
    converter.ConvertLab8ToRgb8(in8, out8);
    EXPECT_EQ(bytes, (std::vector<uint8_t>{6, 70, 0, 0, 233, 255, 0, 67, 183, 255, 244, 255}));
    // The 16-bit source has three pixels, so nine samples are compared. Shrinking a vector does
    // not move its storage, so out8 still points to the right place.
    bytes.resize(9);
    converter.ConvertLab16ToRgb8(in16, out8);
    EXPECT_EQ(bytes, (std::vector<uint8_t>{42, 136, 6, 105, 0, 34, 255, 255, 255}));
    words.resize(9);
    converter.ConvertRgb16ToLab16(in16, out16);
    EXPECT_EQ(words, (std::vector<uint16_t>{28183, 43725, 20413, 53701, 14227, 43978, 44683, 45062,
                                            38535}));
}

// Rows estimate their cube roots. Pure greys show it first: their a and b lie at the edge of a
// level.
TEST(LabConverter, DeepRowsAreTheSingleColors) {
    const LabConverter converter(kSrgb, 2.2);
    // Wide enough for each of the 65536 greys once, followed by 234465 random colors. The fixed
    // seed gives the same colors in each run.
    constexpr int32_t kWidth = 300001;
    std::vector<uint16_t> rgb(3 * kWidth);
    std::mt19937 random(1);
    for (size_t i = 0; i < rgb.size(); ++i) {
        rgb[i] = static_cast<uint16_t>(i / 3 < 65536 ? i / 3 : random());
    }
    // The row is converted in place, so rgb keeps the input from which the expected values are
    // computed.
    std::vector<uint16_t> samples = rgb;
    const auto row = InterleavedRows(samples.data(), kWidth, 1, 3);
    converter.ConvertRgb16ToLab16(row, row);
    for (size_t i = 0; i < rgb.size(); i += 3) {
        const Vector3 lab =
            converter.RgbToLab({rgb[i] / 65535.0, rgb[i + 1] / 65535.0, rgb[i + 2] / 65535.0});
        // Levels are cut off, not rounded, and must match exactly. An estimate that is off by the
        // smallest amount shows wherever the exact value lies just beside a whole number.
        ASSERT_EQ(samples[i], static_cast<int>(std::clamp(lab[0], 0.0, 100.0) * 655.35)) << i;
        for (int k = 1; k < 3; ++k) {
            const double level = (lab[k] + 127) * kDeepLabStep;
            // The step through int matters: a double beyond 16 bits would have no defined result
            // if cast directly, whereas an int wraps around.
            ASSERT_EQ(samples[i + k], static_cast<uint16_t>(static_cast<int>(level))) << i;
        }
    }
}

TEST(LabConverter, SaysWhatTheSpaceDoesNotHave) {
    const LabConverter converter(kSrgb, 2.2);
    // Starts as true, so that the first check passes only if the call really clears it.
    bool isOutside = true;
    const Vector3 grey = converter.LabToRgb({50, 0, 0}, &isOutside);
    EXPECT_FALSE(isOutside);
    EXPECT_NEAR(grey[0], grey[2], 1e-6);
    const Vector3 green = converter.LabToRgb({80, -120, 100}, &isOutside);
    EXPECT_TRUE(isOutside);
    // Red, the first channel, is limited to exactly 0 when the color lies outside the space.
    EXPECT_EQ(green[0], 0);
}

TEST(LabConverter, RowsAreIndependent) {
    const LabConverter converter(kSrgb, 1.8);
    test::ExpectIndependentRows<uint8_t>(
        [&](const auto& in, const auto& out, int32_t) { converter.ConvertRgb8ToLab8(in, out); });
    test::ExpectIndependentRows<uint16_t>(
        [&](const auto& in, const auto& out, int32_t) { converter.ConvertRgb16ToLab16(in, out); });
}

TEST(WorkingSpace, HasBuiltInSets) {
    WorkingSpace space;
    // None of these numbers may take a default space away from its default, be it a known set or,
    // like 7, one that is higher than those tried below.
    for (const int set : {0, 1, 7}) SetWorkingWhitePoint(space, set);
    for (const int set : {0, 1, 3, 4}) SetWorkingPrimaries(space, set);
    EXPECT_EQ(space, WorkingSpace());
    SetWorkingPrimaries(space, 2);
    EXPECT_NE(space.primaries, WorkingSpace().primaries);
    // Larger than the x of a real white, so the first comparison holds.
    float before = 1;
    for (const int set : {2, 3, 4, 5}) {
        SetWorkingWhitePoint(space, set);
        const auto [x, y] = space.white;
        // This is the CIE formula for the daylight curve. An x of 0.3127 gives a y of 0.3291,
        // close to the usual 0.3290 of D65. Along this curve a smaller x means a bluer white.
        EXPECT_NEAR(y, -3 * x * x + 2.87 * x - 0.275, 0.0005) << "no daylight: " << set;
        EXPECT_LT(x, before) << "not bluer than the last: " << set;
        before = x;
    }
}

TEST(WorkingSpace, FollowsTheWorkingProfile) {
    GeneralSettings settings;
    EXPECT_EQ(GetWorkingSpace(settings), WorkingSpace{});
    // The gamma of 2.0 tells this space from kSrgb, so the fallback can be recognized.
    const WorkingSpace monitor{2.0f, kSrgb.primaries, kSrgb.white};
    StoreText(settings.cmsProfileInternal, "/nowhere.icc");
    // A failed load returns false but still has an effect: the space passed as second argument
    // takes over, or the default one when there is none, as the next call shows.
    EXPECT_FALSE(LoadWorkingSpaceFromProfile(settings, monitor));
    EXPECT_EQ(GetWorkingSpace(settings), monitor);
    EXPECT_FALSE(LoadWorkingSpaceFromProfile(settings));
    EXPECT_EQ(GetWorkingSpace(settings), WorkingSpace{});

    const test::TempFolder folder;
    IccProfile black = BuildRgbProfile("black", kSrgb);
    // With a green of zero the matrix from RGB to XYZ has no inverse, so the load must fail
    // although the file itself can be parsed.
    black.SetElement(IccSignature("gXYZ"), BuildXyzElement({0, 0, 0}));
    ASSERT_TRUE(SaveFileAtomically(folder.File("black.icc"), black.Serialize()));
    StoreText(settings.cmsProfileInternal, folder.File("black.icc"));
    EXPECT_FALSE(LoadWorkingSpaceFromProfile(settings)) << "a space without green";

    const std::vector<uint8_t> bytes = BuildRgbProfile("wide", kSrgb).Serialize();
    ASSERT_TRUE(SaveFileAtomically(folder.File("a.icc"), bytes));
    StoreText(settings.cmsProfileInternal, folder.File("a.icc"));
    EXPECT_TRUE(LoadWorkingSpaceFromProfile(settings));
    const WorkingSpace found = GetWorkingSpace(settings);
    EXPECT_FLOAT_EQ(found.gamma, 2.2f);
    EXPECT_NEAR(found.white.x, 0.3127, 1e-3);
    // With it, colours have the Lab values that they have through the profile.
    const auto transform = CreateTransformToLab(folder.File("a.icc"), kRelativeColorimetric);
    ASSERT_TRUE(transform);
    const Pixel<uint8_t> rgb{20, 60, 220};
    Pixel<uint16_t> lab;
    ASSERT_TRUE(transform->TranslateIcmBits(InterleavedRows(rgb.data(), 1, 1, 3),
                                            InterleavedRows(lab.data(), 1, 1, 3)));
    const Vector3 own =
        LabConverter(found, found.gamma).RgbToLab({20 / 255.0, 60 / 255.0, 220 / 255.0});
    // Undoes the scale on which an L of 100 is 65280 and zero for a and b is 32768. A tolerance of
    // 0.05 in L is about 33 levels.
    EXPECT_NEAR(own[0], lab[0] / 652.8, 0.05);
    EXPECT_NEAR(own[1], lab[1] / 256.0 - 128, 0.1);
    EXPECT_NEAR(own[2], lab[2] / 256.0 - 128, 0.1);
}

}  // namespace
}  // namespace qm
