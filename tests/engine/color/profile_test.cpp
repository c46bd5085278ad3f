/*
 * Builds ICC profiles in memory or in temporary folders, then reads them back through the profile
 * classes, the folder scan and the color transforms. Where the transicc tool is installed, it
 * gives a second opinion on the colors. The later tests change single bytes, counts or curves of
 * good profiles and expect a refusal or a harmless result. Many expected sizes and offsets follow
 * from the ICC format: a header of 128 bytes, a count of elements, then 12 bytes for each element
 * with signature, offset and size, all big-endian.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <random>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/math/matrix.h"
#include "engine/color/icc_elements.h"
#include "engine/color/icm_transform.h"
#include "engine/color/profile_folders.h"
#include "engine/color/profile_inspection.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "platform/base/files.h"
#include "profile_tools.h"
#include "support/data_home.h"

namespace qm {
namespace {

// A made-up device with a white of 0.9 and 17 or so steps for each channel.
CalibrationProfileData MakeCalibration(std::vector<double>& grid, int nodes, bool isLab) {
    // Clearing lets a caller use the same vector for several grids. Blue runs fastest and red
    // slowest, so node r, g, b starts at value 3 * ((r * nodes + g) * nodes + b).
    grid.clear();
    for (int r = 0; r < nodes; ++r) {
        for (int g = 0; g < nodes; ++g) {
            for (int b = 0; b < nodes; ++b) {
                const double top = nodes - 1;
                // X follows red alone, Y is the mean of red and green, and Z follows blue. Full
                // red is 0.9, 0.45, 0 and white is 0.9 in all three.
                const Vector3 xyz{r / top * 0.9, (r + g) / top / 2 * 0.9, b / top * 0.9};
                if (isLab) {
                    // Not real Lab, just a lightness and two differences that are zero for greys:
                    // white becomes 0.9, 0, 0 and full red 0.45, 0.45, 0.45.
                    grid.insert(grid.end(), {xyz[1], xyz[0] - xyz[1], xyz[1] - xyz[2]});
                } else {
                    grid.insert(grid.end(), xyz.begin(), xyz.end());
                }
            }
        }
    }
    CalibrationProfileData data;
    data.grid = grid;
    data.gridNodes = nodes;
    data.isLab = isLab;
    data.gamma = 1.8;
    return data;
}

TEST(ProfileWriter, CalibrationProfile) {
    const test::TempFolder folder;
    const std::string path = folder.File("My scanner.icc");
    std::vector<double> grid;
    ASSERT_TRUE(WriteCalibrationProfile(MakeCalibration(grid, 17, false), path));
    const auto profile = ColorProfile(path).Open();
    ASSERT_TRUE(profile);
    // The description is taken from the file name, without its extension.
    EXPECT_EQ(profile->GetDescription(), "My scanner");
    EXPECT_EQ(profile->header.deviceClass, kInputClass);
    EXPECT_EQ(profile->header.connectionSpace, kXyzSpace);
    // The D50 white of the ICC format in 16.16 fixed point: 63188 / 65536 is 0.9642.
    EXPECT_EQ(profile->header.illuminant, (std::array<int32_t, 3>{63188, 65536, 54059}));
    // A table element has 52 bytes before its tables. The grid takes 17 * 17 * 17 nodes of three
    // 16-bit values, 29478 bytes, which leaves 1548 for the curves: three of 256 entries and three
    // of 2.
    EXPECT_EQ(profile->GetElement(IccSignature("A2B0")).size(), 31078);
    EXPECT_EQ(profile->GetElement(IccSignature("desc")).size(), 10 + 25);
    // Red is the last node of its axis, relative to the white.
    const auto red = ReadXyzElement(*profile, IccSignature("rXYZ"));
    ASSERT_TRUE(red);
    // Colorants are divided by the white of the device: the X of 0.9 becomes the full 0.9642 of
    // D50, and the Y of 0.45 becomes 0.5.
    EXPECT_NEAR((*red)[0], 0.96417, 1e-4);
    EXPECT_NEAR((*red)[1], 0.5, 1e-4);
    EXPECT_TRUE(IsOwnCalibrationProfile(path));

    // The checks above hold without the tool, so the test ends here as passed and isn't marked as
    // skipped.
    if (!test::HasTransicc()) return;
    // The white of the device is a little darker than that of the paper, 0.9.
    const std::vector<double> white{255, 255, 255};
    const auto lab = test::RunTransicc(path, "*Lab2", 1, 3, white);
    ASSERT_EQ(lab.size(), 3);
    // Unlike the colorants, the grid keeps the white at 0.9, so its L is about 96 and not 100.
    EXPECT_NEAR(lab[0], 116 * std::cbrt(0.9) - 16, 0.2);
}

TEST(ProfileWriter, RefusesBadGrids) {
    const test::TempFolder folder;
    const std::string path = folder.File("old.icc");
    std::ofstream(path) << "old";
    std::vector<double> grid;
    CalibrationProfileData data = MakeCalibration(grid, 3, true);
    // The grid has 27 nodes, or 81 values, while 4 nodes per axis would need 192. The count has to
    // be checked before the grid is read.
    data.gridNodes = 4;
    EXPECT_FALSE(WriteCalibrationProfile(data, path));
    // The three bytes are the text written above: a refused profile must leave an existing file as
    // it was.
    EXPECT_EQ(GetFileStatus(path)->size, 3);
    // The count is right again, so the missing folder is the only reason left to fail.
    data.gridNodes = 3;
    EXPECT_FALSE(WriteCalibrationProfile(data, folder.File("missing/new.icc")));
}

TEST(ProfileWriter, Elements) {
    const auto gammaOf = [](double gamma) {
        // In a curve element with a single entry, the exponent stands at byte 12 as 8.8 fixed
        // point: 1.8 * 256 is 460.8, rounded to 461.
        return *ReadField<uint16_t>(BuildGammaElement(gamma), 12, std::endian::big);
    };
    EXPECT_EQ(gammaOf(1.8), 461);
    // An exponent of zero is not stored as such but becomes 460, just below 1.8.
    EXPECT_EQ(gammaOf(0), 460);
    EXPECT_EQ(BuildDescElement("").size(), 25);
    // 52 bytes, then 3 * 256 input entries, 8 nodes of 3 values and 3 * 256 output entries, each
    // of 2 bytes: 52 + 1536 + 48 + 1536.
    EXPECT_EQ(BuildLut16Element(MakeIdentityLut16(256, 2, 256)).size(), 3172);
}

TEST(StandardProfiles, AreMadeWhereTheMachineHasNone) {
    if (!test::HasTransicc()) GTEST_SKIP() << "transicc isn't installed";
    const test::TempFolder folder;
    // The gamma is 563 / 256, which 8.8 fixed point holds exactly, so no rounding in the file
    // disturbs the comparison.
    const WorkingSpace space{
        2.19921875f, {{{0.64f, 0.33f}, {0.21f, 0.71f}, {0.15f, 0.06f}}}, {0.3127f, 0.3290f}};
    const std::vector<uint8_t> bytes = BuildRgbProfile("wide", space).Serialize();
    ASSERT_TRUE(SaveFileAtomically(folder.File("wide.icc"), bytes));
    const std::vector<double> colors{255, 255, 255, 128, 128, 128, 255, 0, 0};
    const auto srgb = test::RunTransicc(folder.File("wide.icc"), "*sRGB", 1, 3, colors);
    ASSERT_EQ(srgb.size(), 9);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(srgb[i], 255, 0.1);
    const double grey = std::pow(128 / 255.0, 2.19921875);
    for (int i = 3; i < 6; ++i) {
        // Grey 128 is made linear with the power of the profile, which gives 0.2196, and then
        // encoded with the sRGB curve, which gives about 129.
        EXPECT_NEAR(srgb[i], (1.055 * std::pow(grey, 1 / 2.4) - 0.055) * 255, 0.1);
    }
    // Its red is 1.3984 times that of sRGB, in linear light, and has no green.
    EXPECT_NEAR(srgb[6], (1.055 * std::pow(1.3984, 1 / 2.4) - 0.055) * 255, 0.3);
    // The red before it comes to about 295, beyond 255, which works because the tool does not
    // limit its values here.
    EXPECT_NEAR(srgb[7], 0, 0.5);
}

TEST(StandardProfiles, DefaultWorkingProfileIsInstalled) {
    const test::DataHome home;
    const std::string path = GetDefaultWorkingProfilePath();
    ASSERT_FALSE(path.empty());
    const auto profile = ColorProfile(path).Open();
    ASSERT_TRUE(profile);
    EXPECT_EQ(profile->header.colorSpace, kRgbSpace);
}

TEST(ProfileFolders, FindsProfilesByClassAndName) {
    const test::DataHome home;
    const std::string folder = GetIcmColorDirectory();
    std::vector<double> grid;
    ASSERT_TRUE(WriteCalibrationProfile(MakeCalibration(grid, 2, false), folder + "B scanner.ICC"));
    // The camera profile is a copy of the scanner's with only the device class changed, at byte 12
    // of the header. So both have the same description, and the class alone tells them apart.
    std::vector<uint8_t> camera = ColorProfile(folder + "B scanner.ICC").GetProfileBytes();
    WriteField(std::span(camera), 12, kCameraClass, std::endian::big);
    ASSERT_TRUE(SaveFileAtomically(folder + "A camera.icm", camera));
    std::ofstream(folder + "broken.icc") << "no profile";
    const std::vector<uint8_t> display = BuildRgbProfile("Screen", {}).Serialize();
    ASSERT_TRUE(SaveFileAtomically(folder + "Unusual Screen.ICM", display));

    const auto inputs = ScanProfileDirectory(folder, {kInputClass, kRgbSpace});
    // Scanner and camera both count as input. The broken file and the display profile are left out
    // without making the scan fail.
    ASSERT_EQ(inputs.size(), 2);
    EXPECT_EQ(inputs[0].name, "B scanner");  // both have the same description
    EXPECT_EQ(ScanProfileDirectory(folder, {kInputClass, kCmykSpace}).size(), 0);
    // An empty filter matches nothing, not everything.
    EXPECT_EQ(ScanProfileDirectory(folder, {}).size(), 0);
    // Names are compared without regard to case, but the path comes back as it is written on disk.
    EXPECT_EQ(FindDisplayProfilePath("unusual screen.icm"), folder + "Unusual Screen.ICM");
    // The file exists, yet an input profile is not accepted as that of a display.
    EXPECT_EQ(FindDisplayProfilePath("B scanner.icc"), "");

    // A camera profile converts like any input profile, and its file stays as it is.
    EXPECT_TRUE(CreateIcmTransform(ColorProfile(folder + "A camera.icm"),
                                   GetStandardProfile(StandardSpace::kSrgb), kPerceptual));
    EXPECT_EQ(ColorProfile(folder + "A camera.icm").GetProfileBytes(), camera);
}

// Makers of paper put profiles of one name into a folder for each printer.
TEST(ProfileFolders, TellsNamesakesApart) {
    const std::vector<InstalledProfile> profiles = {{"Canon, matte", "/icc/canon/Matte.icc"},
                                                    {"Epson, matte", "/icc/epson/Matte.icc"}};
    EXPECT_EQ(NameProfile(profiles, profiles[0].path), "Matte.icc");
    for (const InstalledProfile& profile : profiles) {
        // Whatever name a profile is given, looking it up must lead back to the same path. With
        // two files called Matte.icc, the second can't be named by its file name alone.
        EXPECT_EQ(FindProfileByName(profiles, NameProfile(profiles, profile.path)), profile.path);
        EXPECT_EQ(FindProfileByName(profiles, profile.name), profile.path);
    }
    EXPECT_EQ(FindProfileByName(profiles, "Glossy.icc"), "");
}

TEST(ProfileInspection, Gamma) {
    // Makes a table of a power function, rounded to 16 bits. It needs at least two entries, since
    // it divides by entries - 1.
    const auto powerCurve = [](double gamma, int entries) {
        std::vector<uint16_t> curve(entries);
        for (int i = 0; i < entries; ++i) {
            curve[i] = static_cast<uint16_t>(std::pow(i / (entries - 1.0), gamma) * 65535 + 0.5);
        }
        return BuildCurveElement(curve);
    };
    // A curve element without entries has 12 bytes, and the zeros of its count become function
    // type 0 once the signature is changed. The exponent follows in 16.16: 2.4 * 65536 is 157286.
    std::vector<uint8_t> parametric = BuildCurveElement({});
    std::ranges::copy(std::string("para"), parametric.begin());
    AppendField(parametric, int32_t{157286}, std::endian::big);  // function 0 of 2.4
    // In the first case the description outweighs the curve: sRGB gives 2.2 although the curve
    // says 1.8. The last case claims 256 entries but has a single byte of them, so there must be
    // no gamma rather than a read past the end.
    const struct {
        const char* description;
        std::vector<uint8_t> curve;
        std::optional<float> gamma;
    } cases[] = {
        {"sRGB IEC", BuildGammaElement(1.8), 2.2f},
        {"one entry", BuildGammaElement(1.8), 1.8f},
        {"no entry", BuildCurveElement({}), 1.0f},
        {"table", powerCurve(2.2, 256), 2.2f},
        {"line", powerCurve(1, 256), 1.0f},
        {"too flat for a gamma", powerCurve(0.5, 256), 1.0f},
        {"function", parametric, 2.4f},
        {"nothing", {}, std::nullopt},
        {"cut", {'c', 'u', 'r', 'v', 0, 0, 0, 0, 0, 0, 1, 0, 7}, std::nullopt},
    };
    for (const auto& [description, curve, gamma] : cases) {
        IccProfile profile;
        profile.SetElement(IccSignature("desc"), BuildDescElement(description));
        profile.SetElement(IccSignature("gTRC"), curve);
        const std::optional<float> found = GetProfileGamma(profile);
        // Stops the test on a mismatch, so the value is not read from an empty optional below.
        ASSERT_EQ(found.has_value(), gamma.has_value()) << description;
        if (gamma) {
            EXPECT_NEAR(*found, *gamma, 0.011) << description;
        }
    }
}

// Profiles come from anywhere: damaged ones must be refused or read without harm.
TEST(IccProfile, SurvivesDamage) {
    std::vector<double> grid;
    const test::TempFolder folder;
    ASSERT_TRUE(WriteCalibrationProfile(MakeCalibration(grid, 2, true), folder.File("a.icc")));
    const std::vector<uint8_t> whole = ColorProfile(folder.File("a.icc")).GetProfileBytes();
    const ColorProfile srgb = GetStandardProfile(StandardSpace::kSrgb);
    // The fixed seed repeats the same damage in each run, so a failure can be reproduced.
    std::mt19937 random(1);
    for (int i = 0; i < 600; ++i) {
        std::vector<uint8_t> bytes = whole;
        // Every second round also cuts the file, at times down to nothing. The loop below then has
        // to stop, as it would take a remainder by zero.
        if (i % 2 == 0) bytes.resize(random() % bytes.size());
        for (int k = 0; k < 6 && !bytes.empty(); ++k) {
            // Mostly in the header and the list of elements, where it matters.
            bytes[random() % std::min<size_t>(bytes.size(), k < 4 ? 280 : 4000)] = random();
        }
        const ColorProfile damaged(std::make_shared<const std::vector<uint8_t>>(std::move(bytes)));
        // The results are of no interest. The test passes when none of these calls crashes or
        // hangs.
        if (const auto profile = damaged.Open()) {
            profile->GetDescription();
            GetProfileGamma(*profile);
            ReadProfileColorants(*profile);
        }
        if (const auto transform = CreateIcmTransform(damaged, srgb, kPerceptual)) {
            // Damage can change the color space and with it the number of source channels. Twelve
            // bytes are enough for three pixels of four channels.
            std::array<uint8_t, 12> pixels{1, 2, 3, 200, 100, 0, 77, 255, 0, 9, 8, 7};
            const int planes = transform->SourcePlanes();
            transform->TranslateIcmBits(InterleavedRows<const uint8_t>(pixels.data(), 3, 1, planes),
                                        InterleavedRows(pixels.data(), 3, 1, 3));
        }
    }
}

// Many elements over the same bytes would fill the memory, many steps in one would never end.
TEST(IccProfile, SurvivesForgedCounts) {
    constexpr auto kBig = std::endian::big;
    constexpr uint32_t kSize = 1 << 20;
    std::vector<uint8_t> crowded = BuildRgbProfile("crowded", {}).Serialize();
    crowded.resize(kSize);
    // As many entries as fit behind the header and the count, 87370. Each claims the whole
    // megabyte, so copying them all would take about 85 GB.
    constexpr uint32_t kElements = (kSize - 132) / 12;
    WriteField(std::span(crowded), 128, kElements, kBig);
    for (uint32_t i = 0; i < kElements; ++i) {
        // Signatures all differ, and each range lies within the file, so neither a search for
        // duplicates nor a check of single ranges would notice. The total has to be limited.
        const size_t tag = 132 + size_t{12} * i;
        WriteField(std::span(crowded), tag, i, kBig);
        WriteField(std::span(crowded), tag + 4, uint32_t{0}, kBig);
        WriteField(std::span(crowded), tag + 8, kSize, kBig);
    }
    EXPECT_FALSE(IccProfile::Parse(crowded));

    // A chain of floating-point steps that are all the same set of three curves.
    constexpr uint32_t kSteps = 100000;
    std::vector<uint8_t> chain;
    // Appends a signature of four characters and then 32-bit fields. With an empty signature, it
    // appends fields alone.
    const auto append = [&](std::string_view type, std::initializer_list<uint32_t> fields) {
        chain.insert(chain.end(), type.begin(), type.end());
        for (const uint32_t field : fields) AppendField(chain, field, kBig);
    };
    // 0x30003 stands for three channels in and three out. The list of steps follows, with an
    // offset and a size for each.
    append("mpet", {0, 0x30003, kSteps});
    // Each step points to the same 76 bytes right behind the list: 36 for the set of curves, 12
    // for a curve's header and 28 for its one segment. So 100000 steps fit into some 800 KB.
    for (uint32_t i = 0; i < kSteps; ++i) append("", {16 + 8 * kSteps, 76});
    append("cvst", {0, 0x30003, 36, 40, 36, 40, 36, 40});
    append("curf", {0, 0x10000});
    append("parf", {0, 0, 0x3F800000, 0x3F800000, 0, 0});  // (1 x + 0) ^ 1 + 0
    IccProfile profile = BuildRgbProfile("long", {});
    // This is version 4.3, whose format has the D2B0 element.
    profile.header.version = 0x04300000;
    profile.SetElement(IccSignature("D2B0"), chain);
    const ColorProfile endless(std::make_shared<const std::vector<uint8_t>>(profile.Serialize()));
    EXPECT_TRUE(CreateIcmTransform(endless, GetStandardProfile(StandardSpace::kSrgb), kPerceptual))
        << "its curves and colorants serve as well";
}

// A curve of a negative base gives values that are no numbers.
TEST(IccProfile, SurvivesCurvesWithoutValues) {
    IccProfile profile = BuildRgbProfile("odd", {});
    // The 3 selects the function with five parameters, a power above a limit and a line below it.
    std::vector<uint8_t> curve{'p', 'a', 'r', 'a', 0, 0, 0, 0, 0, 3, 0, 0};
    // (a x + b) ^ gamma above d, c x below: gamma, a, b, c, d in 16.16
    for (const int32_t value : {157286, -65536, 0, 65536, 1000}) {
        AppendField(curve, value, std::endian::big);
    }
    // The parameters are a gamma of 2.4, a of -1, b of 0, c of 1 and d of about 0.015. Full green
    // gives (-1) ^ 2.4, which is no number, while a green of 0 lies below d and gives a plain 0.
    profile.SetElement(IccSignature("gTRC"), curve);
    const ColorProfile odd(std::make_shared<const std::vector<uint8_t>>(profile.Serialize()));
    const auto transform =
        CreateIcmTransform(odd, GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    ASSERT_TRUE(transform);
    // Green without a value is as no green.
    std::array<uint8_t, 6> pixels{255, 255, 255, 255, 0, 255};
    const Rows<uint8_t> row = InterleavedRows(pixels.data(), 2, 1, 3);
    // The extra parentheses keep the macro from taking the comma between the template arguments as
    // its own.
    EXPECT_TRUE((transform->TranslateIcmBits<uint8_t, uint8_t>(row, row)));
    // Compares the first pixel, whose green has no value, with the second, whose green is 0.
    EXPECT_TRUE(std::equal(pixels.begin(), pixels.begin() + 3, pixels.begin() + 3));
}

}  // namespace
}  // namespace qm
