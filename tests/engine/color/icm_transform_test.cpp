/*
 * Checks ICC transforms between RGB, grey, CMYK and Lab profiles at 8 and 16 bits, and the
 * converters built on them. One test takes the transicc tool as its reference: the same colours go
 * through both, with Coding translating between sample levels and the tool's units. The others
 * rely on known values, on conversions there and back, or on properties such as neutral greys and
 * independence from the row layout. Tests that need profiles or tools from the system skip when
 * those are absent.
 */
#include "engine/color/icm_transform.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "engine/color/bitmap_color_converter.h"
#include "engine/color/profile_folders.h"
#include "engine/color/profile_transform.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "profile_tools.h"
#include "support/row_stages.h"

namespace qm {
namespace {

// Where Linux distributions install shared ICC profiles. The built-in standard profiles don't
// depend on it.
const std::string kProfiles = "/usr/share/color/icc/";

// Colours with every mixture of eight levels.
std::vector<uint8_t> MakeColors(int planes) {
    std::vector<uint8_t> colors;
    // The counter holds three bits for each plane. Four planes would make 4096 colours, so it goes
    // in steps of 7, which leaves 586; as 7 is odd, each plane still meets all eight levels.
    for (int i = 0; i < 1 << (3 * planes); i += planes == 4 ? 7 : 1) {
        // For i = 83, in octal 123, the planes get 3, 2 and 1 sevenths of 255: 109, 72 and 36.
        for (int plane = 0; plane < planes; ++plane)
            colors.push_back(static_cast<uint8_t>((i >> 3 * plane & 7) * 255 / 7));
    }
    return colors;
}

// How the samples of a profile's colour space stand to levels of 8 bits.
struct Coding {
    // Reads the colour space from the profile's header. The file must open, so callers make sure
    // first that it exists.
    explicit Coding(const std::string& path)
        : space(ColorProfile(path).Open()->header.colorSpace) {}

    // 255 * 257 = 65535 fills the word, but Lab in this coding puts L = 100 at 255 * 256 = 65280
    // and neutral a and b at 128 * 256.
    int DeepStep() const { return space == kLabSpace ? 256 : 257; }
    // The tool counts inks and lightness in percent, a and b from grey.
    double ToTool(double level, size_t sample) const {
        // For Lab, level 255 of the first sample becomes 100 and level 128 of the others 0. An ink
        // level of 255 becomes 100 percent, and RGB levels stay as they are.
        return (level - Zero(sample)) / Unit(sample);
    }
    double FromTool(double value, size_t sample) const {
        // The tool may print values that no sample can hold, so they are clamped to the range of
        // the samples before the comparison.
        return std::clamp(value * Unit(sample) + Zero(sample), 0.0, 255.0);
    }

 private:
    // The sample number counts through interleaved pixels. Lab has three planes, so its remainder
    // by 3 tells L from a and b.
    double Zero(size_t sample) const { return space == kLabSpace && sample % 3 != 0 ? 128 : 0; }
    double Unit(size_t sample) const {
        return space == kCmykSpace || (space == kLabSpace && sample % 3 == 0) ? 2.55 : 1;
    }
    uint32_t space;
};

TEST(IcmTransform, AgreesWithTransicc) {
    if (!test::HasTransicc()) GTEST_SKIP() << "transicc isn't installed";
    const struct {
        std::string source;
        std::string destination;
        int intent;
        double deepSlack = 0.25;  // in levels of 8 bits
    } cases[] = {
        {"colord/AdobeRGB1998.icc", "colord/sRGB.icc", kPerceptual},
        {"colord/sRGB.icc", "colord/ProPhotoRGB.icc", kAbsoluteColorimetric},
        {"colord/sRGB.icc", "ghostscript/default_cmyk.icc", kPerceptual},
        {"ghostscript/default_cmyk.icc", "colord/sRGB.icc", kRelativeColorimetric},
        {"Gray.icc", "colord/AdobeRGB1998.icc", kPerceptual},
        {"colord/AdobeRGB1998.icc", "Gray.icc", kPerceptual},
        // Lab has blues whose Z is more than three times that of white; these reds have a Z below
        // 0.
        {"ghostscript/lab.icc", "colord/ProPhotoRGB.icc", kRelativeColorimetric},
        {"ghostscript/lab.icc", "ghostscript/default_cmyk.icc", kAbsoluteColorimetric, 0.5},
        {"colord/NTSC-RGB.icc", "ghostscript/lab.icc", kRelativeColorimetric},
        {"colord/CIE-RGB.icc", "ghostscript/default_cmyk.icc", kAbsoluteColorimetric},
    };
    // Missing profiles are collected and the other pairs still run. The skip waits until after the
    // loop because GTEST_SKIP leaves the test at once.
    std::string missing;
    for (const auto& [source, destination, intent, deepSlack] : cases) {
        SCOPED_TRACE(source + " -> " + destination);
        if (!std::filesystem::exists(kProfiles + source) ||
            !std::filesystem::exists(kProfiles + destination)) {
            missing += "\n" + source + " or " + destination;
            continue;
        }
        const auto transform = CreateIcmTransform(ColorProfile(kProfiles + source),
                                                  ColorProfile(kProfiles + destination), intent);
        ASSERT_TRUE(transform);
        const int in = transform->SourcePlanes();
        const int out = transform->DestinationPlanes();
        const Coding from(kProfiles + source);
        const Coding to(kProfiles + destination);
        const std::vector<uint8_t> shallow = MakeColors(in);
        std::vector<uint16_t> deep(shallow.size());
        std::vector<double> colors(shallow.size());
        for (size_t i = 0; i < shallow.size(); ++i) {
            // The 16-bit input stands for exactly the same colour as the 8-bit one, so a single
            // run of the tool serves both.
            deep[i] = static_cast<uint16_t>(shallow[i] * from.DeepStep());
            colors[i] = from.ToTool(shallow[i], i);
        }
        const std::vector<double> expected =
            test::RunTransicc(kProfiles + source, kProfiles + destination, intent, in, colors);

        const int32_t count = static_cast<int32_t>(shallow.size()) / in;
        std::vector<uint8_t> result(size_t{1} * count * out);
        std::vector<uint16_t> deepResult(result.size());
        // The loop below indexes both arrays by the size of one, so a different count from the
        // tool must end the test here.
        ASSERT_EQ(expected.size(), result.size());
        ASSERT_TRUE(transform->TranslateIcmBits(
            InterleavedRows<const uint8_t>(shallow.data(), count, 1, in),
            InterleavedRows(result.data(), count, 1, out)));
        ASSERT_TRUE(
            transform->TranslateIcmBits(InterleavedRows<const uint16_t>(deep.data(), count, 1, in),
                                        InterleavedRows(deepResult.data(), count, 1, out)));
        double error = 0;
        double deepError = 0;
        for (size_t i = 0; i < result.size(); ++i) {
            const double level = to.FromTool(expected[i], i);
            error = std::max(error, std::abs(result[i] - level));
            // The deep result is scaled back to 8-bit levels without rounding, so its error can be
            // held to a fraction of a level.
            deepError =
                std::max(deepError, std::abs(deepResult[i] / double(to.DeepStep()) - level));
        }
        EXPECT_LE(error, 1);
        EXPECT_LE(deepError, deepSlack);
    }
    if (!missing.empty()) GTEST_SKIP() << "these profiles aren't installed:" << missing;
}

// Without any tool: grey stays grey between RGB spaces, and white and black keep their places.
TEST(IcmTransform, KeepsTheGreyAxis) {
    const auto transform =
        CreateIcmTransform(GetStandardProfile(StandardSpace::kWideRgb),
                           GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    ASSERT_TRUE(transform);
    for (const int level : {0, 1000, 20000, 65535}) {
        std::array<uint16_t, 3> pixel;
        pixel.fill(static_cast<uint16_t>(level));
        const Rows<uint16_t> row = InterleavedRows(pixel.data(), 1, 1, 3);
        // Source and destination are the same row, so the pixel is converted in place.
        ASSERT_TRUE((transform->TranslateIcmBits<uint16_t, uint16_t>(row, row)));
        // 16 steps of 16 bits are about a sixteenth of one 8-bit level.
        EXPECT_NEAR(pixel[0], pixel[1], 16);
        EXPECT_NEAR(pixel[2], pixel[1], 16);
        if (level == 0 || level == 65535) {
            EXPECT_NEAR(pixel[1], level, 4);
        }
    }
}

TEST(IcmTransform, PairsOfProfilesLeadBack) {
    ProfileTransform pair;
    // With no profiles set there is nothing to build a transform from.
    EXPECT_FALSE(pair.GetBackwardTransform());
    pair.SetSource(GetStandardProfile(StandardSpace::kSrgb));
    pair.SetDestination(GetStandardProfile(StandardSpace::kWideRgb));
    pair.SetIntent(kRelativeColorimetric);
    std::array<uint16_t, 3> pixel{10000, 40000, 60000};
    const Rows<uint16_t> row = InterleavedRows(pixel.data(), 1, 1, 3);
    ASSERT_TRUE((pair.GetForwardTransform()->TranslateIcmBits<uint16_t, uint16_t>(row, row)));
    // Makes sure that the way forward really changed the pixel. If neither direction did anything,
    // the comparison after the way back would pass as well.
    EXPECT_GT(pixel[0], 15000);
    ASSERT_TRUE((pair.GetBackwardTransform()->TranslateIcmBits<uint16_t, uint16_t>(row, row)));
    EXPECT_NEAR(pixel[0], 10000, 100);
    EXPECT_NEAR(pixel[1], 40000, 100);
    EXPECT_NEAR(pixel[2], 60000, 100);
}

// Scanners and raw developers deliver linear pictures.
TEST(IcmTransform, ConvertsFromAnyGamma) {
    // Only the gamma differs between these profiles. The primaries are the same, so the channels
    // don't mix.
    const auto makeProfile = [](float gamma) {
        const WorkingSpace space{.gamma = gamma};
        return ColorProfile(std::make_shared<const std::vector<uint8_t>>(
            BuildRgbProfile("RGB", space).Serialize()));
    };
    for (const float gamma : {1.0f, 1.5f, 1.75f}) {
        const auto transform = CreateIcmTransform(makeProfile(gamma), makeProfile(2), kPerceptual);
        ASSERT_TRUE(transform) << gamma;
        std::array<uint16_t, 9> pixels{0, 0, 0, 1000, 1000, 1000, 30000, 40000, 50000};
        // The row is converted in place, so the expected values need this copy of the input.
        const std::array<uint16_t, 9> source = pixels;
        const Rows<uint16_t> row = InterleavedRows(pixels.data(), 3, 1, 3);
        ASSERT_TRUE((transform->TranslateIcmBits<uint16_t, uint16_t>(row, row)));
        // Decoding raises to gamma and encoding to 1 / 2. From gamma 1 the sample 1000 becomes
        // sqrt(1000 / 65535) * 65535, about 8095.
        for (size_t i = 0; i < pixels.size(); ++i)
            EXPECT_NEAR(pixels[i], std::pow(source[i] / 65535.0, gamma / 2) * 65535, 8) << gamma;
    }
}

TEST(IcmTransform, LabHasTheCodingOfVersion2) {
    const auto toLab = CreateIcmTransform(GetStandardProfile(StandardSpace::kSrgb), GetLabProfile(),
                                          kRelativeColorimetric);
    ASSERT_TRUE(toLab);
    const std::array<uint8_t, 3> white{255, 255, 255};
    std::array<uint16_t, 3> deep;
    std::array<uint8_t, 3> shallow;
    const auto source = InterleavedRows(white.data(), 1, 1, 3);
    ASSERT_TRUE(toLab->TranslateIcmBits(source, InterleavedRows(deep.data(), 1, 1, 3)));
    ASSERT_TRUE(toLab->TranslateIcmBits(source, InterleavedRows(shallow.data(), 1, 1, 3)));
    // White is L = 100, which version 2 codes as 65280; version 4 would give 65535, and 32896
    // instead of 32768 for a neutral a or b.
    EXPECT_NEAR(deep[0], 65280, 8);
    EXPECT_NEAR(deep[1], 32768, 24);
    EXPECT_NEAR(deep[2], 32768, 24);
    EXPECT_EQ(shallow, (std::array<uint8_t, 3>{255, 128, 128}));
}

TEST(IcmTransform, RefusesWhatItCannotConvert) {
    const ColorProfile srgb = GetStandardProfile(StandardSpace::kSrgb);
    EXPECT_FALSE(CreateIcmTransform(srgb, ColorProfile("/nowhere.icc"), kPerceptual));
    EXPECT_FALSE(CreateIcmTransform(ColorProfile(), srgb, kPerceptual));
    const auto transform = CreateIcmTransform(srgb, srgb, kPerceptual);
    std::array<uint8_t, 4> pixel{};
    const Rows<uint8_t> grey = InterleavedRows(pixel.data(), 4, 1, 1);
    // The transform expects three planes, and these rows have one, so the call must fail rather
    // than read past a pixel.
    EXPECT_FALSE((transform->TranslateIcmBits<uint8_t, uint8_t>(grey, grey)));
}

// Bottom-up bitmaps with the bytes blue, green, red, unused are just another layout of rows.
TEST(IcmTransform, TakesAnyLayout) {
    const auto transform =
        CreateIcmTransform(GetStandardProfile(StandardSpace::kWideRgb),
                           GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    // Two rows of one pixel each, in the order red, green, blue.
    const uint8_t pixels[] = {10, 200, 90, 250, 40, 30};
    uint8_t expected[6];
    ASSERT_TRUE(transform->TranslateIcmBits(InterleavedRows(pixels, 1, 2, 3),
                                            InterleavedRows(expected, 1, 2, 3)));
    // The same two pixels with the lower row first, the channels reversed and a fourth byte of 7
    // after each.
    uint8_t bitmap[] = {30, 40, 250, 7, 90, 200, 10, 7};
    // The start is the red of the upper row, at index 6. From there the next row lies 4 bytes
    // back, the next pixel 4 ahead, and the next channel 1 back.
    const Rows<uint8_t> rows{bitmap + 6, 1, 2, 3, -4, 4, -1};
    ASSERT_TRUE((transform->TranslateIcmBits<uint8_t, uint8_t>(rows, rows)));
    // The fourth bytes must still be 7, since the rows never address them.
    const uint8_t converted[] = {expected[5], expected[4], expected[3], 7,
                                 expected[2], expected[1], expected[0], 7};
    EXPECT_TRUE(std::ranges::equal(bitmap, converted));
}

TEST(BitmapColorConverter, ShowsPicturesAndPrints) {
    PackedDib dib = CreateDib({1, 1});
    FillDib(dib, RGB(40, 200, 90));
    ASSERT_TRUE(ConvertDibToMonitor(dib, GetStandardProfile(StandardSpace::kWideRgb), kPerceptual));
    const COLORREF shown = AverageDibColor(dib, 0, 0, 0);
    EXPECT_LT(GetRValue(shown), 40) << "a wide green has no red on a narrow screen";
    EXPECT_FALSE(ConvertDibToMonitor(dib, ColorProfile("/nowhere.icc"), kPerceptual));

    // Through a printer with few colours and back, greys stay and strong colours fade.
    const std::string printer = kProfiles + "ghostscript/default_cmyk.icc";
    if (!std::filesystem::exists(printer)) GTEST_SKIP() << "no CMYK profile";
    BitmapColorConverter converter;
    converter.SetSourceProfile(GetStandardProfile(StandardSpace::kSrgb));
    std::array<uint8_t, 6> pixels{0, 0, 255, 128, 128, 128};
    const Rows<uint8_t> rows = InterleavedRows(pixels.data(), 2, 1, 3);
    // Without a destination nothing can be built, and rows are refused until a build has
    // succeeded.
    EXPECT_FALSE(converter.Build());
    EXPECT_FALSE(converter.ConvertRows(rows, rows));
    converter.SetDestinationFile(printer);
    ASSERT_TRUE(converter.Build());
    ASSERT_TRUE(converter.ConvertRows(rows, rows));
    // Pure blue can't be printed at full strength, so its blue channel comes back much weaker.
    EXPECT_LT(pixels[2], 200);
    for (int i = 3; i < 6; ++i) EXPECT_NEAR(pixels[i], 128, 6);

    // On the way back white becomes that of the paper only when it is asked for.
    for (const int intent : {kAbsoluteColorimetric, kRelativeColorimetric}) {
        converter.SetBackwardIntent(intent);
        // A changed setting needs another Build before ConvertRows uses it.
        ASSERT_TRUE(converter.Build());
        pixels.fill(255);
        ASSERT_TRUE(converter.ConvertRows(rows, rows));
        // One comparison covers both intents: below 250 for absolute, at least 250 for relative.
        EXPECT_EQ(pixels[2] < 250, intent == kAbsoluteColorimetric) << int{pixels[2]};
    }

    // A proof on better paper shows that of the process.
    converter.SetDestinationFile(kProfiles + "colord/sRGB.icc");
    // The printer is now only imitated, and the result goes to an sRGB destination.
    converter.SetProofedProcess(printer, kPerceptual);
    for (const int intent : {kRelativeColorimetric, kAbsoluteColorimetric}) {
        // The loop above ended with the relative intent for the way back, so a tint of paper can
        // only come from the forward intent set here.
        converter.SetForwardIntent(intent);
        ASSERT_TRUE(converter.Build());
        pixels.fill(255);
        ASSERT_TRUE(converter.ConvertRows(rows, rows));
        const bool hasPaper = intent == kAbsoluteColorimetric;
        for (const uint8_t level : pixels) EXPECT_EQ(level < 250, hasPaper) << int{level};
    }
}

TEST(IcmTransform, TellsWhatTheDestinationLacks) {
    const ColorProfile srgb = GetStandardProfile(StandardSpace::kSrgb);
    // Lab of a middle grey, a strong green and a pale red.
    const uint16_t colors[] = {32640, 32768, 32768, 52224, 8192, 49152, 45696, 38000, 35000};
    // One byte for each pixel: 255 where the destination lacks the colour, otherwise 0. The second
    // colour is L = 80, a = -96, b = 64, a green beyond sRGB.
    std::array<uint8_t, 3> outOfGamut;
    ASSERT_TRUE(CheckIcmBitmapBits(GetLabProfile(), srgb, kRelativeColorimetric,
                                   InterleavedRows(colors, 3, 1, 3), outOfGamut));
    EXPECT_EQ(outOfGamut, (std::array<uint8_t, 3>{0, 255, 0}));
}

TEST(IcmTransform, RowsAreIndependent) {
    const auto transform =
        CreateIcmTransform(GetStandardProfile(StandardSpace::kWideRgb),
                           GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    // Both sample types go through the same check, as the result for a row must not depend on
    // which rows are converted with it.
    test::ExpectIndependentRows<uint8_t>(
        [&](const auto& in, const auto& out, int32_t) { transform->TranslateIcmBits(in, out); });
    test::ExpectIndependentRows<uint16_t>(
        [&](const auto& in, const auto& out, int32_t) { transform->TranslateIcmBits(in, out); });
}

}  // namespace
}  // namespace qm
