// Soft proof and the tables for separation, with a CMYK profile that comes with Ghostscript.
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <random>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/profile_writer.h"
#include "engine/color/proof_profile.h"
#include "engine/color/proof_tables.h"
#include "engine/color/separation_table.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/simple_tiff.h"
#include "engine/proof/soft_proof.h"
#include "engine/settings/general_settings.h"
#include "support/data_home.h"

namespace qm::test {
namespace {

constexpr char kInkProfile[] = "/usr/share/color/icc/ghostscript/default_cmyk.icc";

// Gives the same pixels on every run, because the generator is seeded with a constant. Random
// samples are taken as sRGB and then converted, so the Lab values are ones that real sRGB colours
// lead to, not arbitrary triples.
std::vector<uint16_t> RandomLab(int count) {
    std::mt19937 random(5);
    // The size_t factor makes the product a size_t, so it is not computed in int.
    std::vector<uint16_t> rgb(size_t{3} * count);
    for (uint16_t& sample : rgb) sample = static_cast<uint16_t>(random());
    std::vector<uint16_t> lab(rgb.size());
    CreateIcmTransform(GetStandardProfile(StandardSpace::kSrgb), GetLabProfile(), kPerceptual)
        ->TranslateIcmBits<uint16_t, uint16_t>(
            InterleavedRows<const uint16_t>(rgb.data(), count, 1, 3),
            InterleavedRows(lab.data(), count, 1, 3));
    return lab;
}

// Base for tests that need the installed ink profile. GTEST_SKIP in SetUp keeps the test body from
// running, so the bodies may use kInkProfile without a check of their own.
class ProofTest : public testing::Test {
 protected:
    void SetUp() override {
        if (!std::filesystem::exists(kInkProfile)) GTEST_SKIP() << "no CMYK profile is installed";
    }
    DataHome m_home;
};

// Compares the tables with a direct transform of the same Lab pixels. Table lookups only
// approximate the profile, so the limits are statistical: a mean difference below 1 and few larger
// misses.
TEST_F(ProofTest, TablesPrintWhatTheirProfilePrints) {
    constexpr int kCount = 20000;
    const auto tables = ProofTables::FromProfile(kInkProfile, kPerceptual);
    ASSERT_TRUE(tables && tables->CanSeparate() && tables->CanShowInks());
    const std::vector<uint16_t> lab = RandomLab(kCount);
    const Rows<const uint16_t> labRow = InterleavedRows<const uint16_t>(lab.data(), kCount, 1, 3);
    std::vector<uint8_t> expected(size_t{4} * kCount);
    CreateIcmTransform(GetLabProfile(), ColorProfile(std::string(kInkProfile)), kPerceptual)
        ->TranslateIcmBits<uint16_t, uint8_t>(labRow,
                                              InterleavedRows(expected.data(), kCount, 1, 4));
    std::vector<uint8_t> inks(expected.size());
    tables->Separate<uint8_t>(labRow, InterleavedRows(inks.data(), kCount, 1, 4));
    std::vector<uint16_t> deep(expected.size());
    tables->Separate<uint16_t>(labRow, InterleavedRows(deep.data(), kCount, 1, 4));
    double sum = 0;
    int64_t outliers = 0;
    for (size_t i = 0; i < inks.size(); ++i) {
        // A single ink may be far off where the profile bends sharply, so differences above 6 are
        // counted instead of failing at once. With 20000 pixels of four inks there are 80000
        // samples, and fewer than 800 may be outliers.
        const int difference = std::abs(inks[i] - expected[i]);
        sum += difference;
        outliers += difference > 6;
        // 257 is 65535 / 255, so it brings a 16-bit ink to the 8-bit scale. Rounding accounts for
        // a distance of up to 0.5, and the limit leaves a little room above that.
        ASSERT_NEAR(deep[i] / 257.0, inks[i], 0.51);
    }
    EXPECT_LT(sum / static_cast<double>(inks.size()), 1);
    EXPECT_LT(outliers, std::ssize(inks) / 100);

    // In the 16-bit Lab encoding of ICC version 2, 65280 (0xFF00) is a lightness of 100 and 32768
    // (0x8000) is zero for a and b. Paper white has to come out with no ink at all, not merely
    // with little.
    const uint16_t white[3] = {65280, 32768, 32768};
    // Starts at 9 so that the zeros expected below can only come from Separate.
    uint8_t ofWhite[4] = {9, 9, 9, 9};
    tables->Separate<uint8_t>(InterleavedRows(white, 1, 1, 3), InterleavedRows(ofWhite, 1, 1, 4));
    for (const uint8_t ink : ofWhite) EXPECT_EQ(ink, 0);
    // A neutral of middle lightness can be printed. The same lightness with a and b at their upper
    // ends is far too colourful for the inks.
    EXPECT_TRUE(tables->IsInProofGamut({32768, 32768, 32768}));
    EXPECT_FALSE(tables->IsInProofGamut({32768, 65535, 65535}));
}

// What a file offers follows from its length: with the forward table alone it can separate, with
// the back table alone it can only show inks, and a whole file has both plus a header and the
// gamut part.
TEST_F(ProofTest, FilesOfTablesAreReadOrRefused) {
    const TempFolder folder;
    const std::string path = folder.File("a.ast");
    constexpr size_t kForward = 33 * 33 * 33 * 4, kBack = 33 * 33 * 33 * 3 + 768, kGamut = 4493;
    // Each call replaces the same file, so a result reflects only the bytes just saved.
    const auto load = [&](const std::vector<uint8_t>& bytes) {
        EXPECT_TRUE(SaveFileAtomically(path, bytes));
        return ProofTables::FromFile(path);
    };
    EXPECT_TRUE(load(std::vector<uint8_t>(kForward, 255))->CanSeparate());
    const auto backOnly = load(std::vector<uint8_t>(kBack, 255));
    EXPECT_TRUE(!backOnly->CanSeparate() && backOnly->CanShowInks());
    std::vector<uint8_t> whole(4 + kForward + kBack + 2 + kGamut, 255);
    // The number is stored with its high byte first: 300 becomes 1 and 44, since 1 * 256 + 44 =
    // 300.
    whole[0] = 300 >> 8;
    whole[1] = 300 & 255;
    EXPECT_TRUE(load(whole));
    // One missing byte at the end is enough for the whole file to be refused.
    whole.pop_back();
    EXPECT_FALSE(load(whole));
    whole[1] = 0;
    EXPECT_FALSE(load(whole));
    EXPECT_FALSE(load({}));
}

// The setting holds a bare file name, which is looked up without regard to case. A name that
// climbs out of the folder gives an empty path.
TEST_F(ProofTest, TheProfileIsFoundByItsName) {
    GeneralSettings settings;
    StoreText(settings.cmsPlugPlayCMYK, "../x.icc");
    EXPECT_EQ(GetProofProfilePath(settings), "");
    StoreText(settings.cmsPlugPlayCMYK, "DEFAULT_cmyk.icc");
    EXPECT_EQ(GetProofProfilePath(settings), kInkProfile);
    // The folder's path ends with a separator, as file names are appended directly. Once a copy
    // lies here, the unchanged setting leads to it instead of the system's profile, so the own
    // folder has precedence.
    const std::string own = GetProofProfileFolder();
    std::filesystem::create_directories(own);
    std::filesystem::copy_file(kInkProfile, own + "default_cmyk.icc");
    EXPECT_EQ(GetProofProfilePath(settings), own + "default_cmyk.icc");
    EXPECT_TRUE(GetProofTables(settings));
    settings.cmsInternalToOutput = kProofOutput;
    settings.generalColourModelRGBModel = 0;
    EXPECT_NE(FormatOutputProfileText(settings).find("CMYK"), std::string::npos);
}

// A table whose inks are simple functions of hue, saturation and value.
TEST(SeparationTable, IsExactAtItsNodesAndStraightBetween) {
    const TempFolder folder;
    // The first 512 bytes stay zero and the nodes follow them. 49 hues, 32 values and 16
    // saturations with four bytes each add 100352 bytes, 100864 in all. Saturation runs fastest
    // and hue slowest, and Load relies on this order.
    std::vector<uint8_t> file(512);
    for (int hue = 0; hue < 49; ++hue) {
        for (int value = 0; value < 32; ++value) {
            for (int saturation = 0; saturation < 16; ++saturation) {
                // Inks are stored inverted, as 255 minus the amount. Value node 16, for example,
                // has the ink 16 * 255 / 31 = 131 and is stored as 124.
                for (const int ink : {hue * 5, saturation * 17, value * 255 / 31, 7})
                    file.push_back(static_cast<uint8_t>(255 - ink));
            }
        }
    }
    ASSERT_TRUE(SaveFileAtomically(folder.File("a"), file));
    const auto table = SeparationTable::Load(folder.File("a"));
    ASSERT_TRUE(table);
    // 3 and 5 both divide 255, so the steps reach 0 and 255 exactly and black, white and the pure
    // colours are included.
    for (int red = 0; red < 256; red += 3) {
        for (int green = 0; green < 256; green += 5) {
            for (int blue = 0; blue < 256; blue += 5) {
                const uint8_t rgb[3] = {uint8_t(red), uint8_t(green), uint8_t(blue)};
                uint8_t inks[4];
                table->Separate<uint8_t>(InterleavedRows(rgb, 1, 1, 3),
                                         InterleavedRows(inks, 1, 1, 4));
                const int high = std::max({red, green, blue});
                const int range = high - std::min({red, green, blue});
                // Saturation is the range relative to the brightest channel. For 150, 75, 75 it is
                // 256 * 75 / 150 = 128. A full range would give 256 and is capped at 255, and
                // black is set to 0 to avoid dividing by zero.
                const double saturation = high ? std::min(255.0, 256.0 * range / high) : 0;
                ASSERT_NEAR(inks[1], saturation, 2) << red << " " << green << " " << blue;
                ASSERT_NEAR(inks[2], high, 2) << red << " " << green << " " << blue;
                ASSERT_NEAR(inks[3], 7, 1);
            }
        }
    }
    file.pop_back();
    ASSERT_TRUE(SaveFileAtomically(folder.File("a"), file));
    EXPECT_FALSE(SeparationTable::Load(folder.File("a")));
}

// Adds a folder with one reference profile, one usable wedge and one file that only has the name
// of a wedge.
class SoftProofTest : public ProofTest {
 protected:
    void SetUp() override {
        ProofTest::SetUp();
        // The skip in the base class returns from its own SetUp only. Without this check the copy
        // below would run with no profile to copy and throw.
        if (IsSkipped()) return;
        m_folder = *CreateProoftorchFolder();
        std::filesystem::copy_file(kInkProfile, m_folder + "ISO test.icc");
        std::vector<uint8_t> wedge(size_t{4} * 30 * 10);
        // The cast keeps the low eight bits, so the samples wrap: sample 37 is 259 - 256 = 3.
        for (size_t i = 0; i < wedge.size(); ++i) wedge[i] = static_cast<uint8_t>(i * 7);
        ASSERT_TRUE(WriteSimpleTiffFile(m_folder + "MKV20-A.TIF",
                                        InterleavedRows<const uint8_t>(wedge.data(), 30, 10, 4),
                                        300, 300, {}));
        ASSERT_TRUE(SaveFileAtomically(m_folder + "MKV20-B.TIFF", "no wedge"));
    }
    std::string m_folder;
};

// A profile and a wedge in the folder are not sufficient: the source profile must be set and the
// transforms updated before the proof is ready.
TEST_F(SoftProofTest, IsReadyWithAProfileAndAWedge) {
    EXPECT_EQ(ListMediaWedges(), std::vector<std::string>{"MKV20-A.TIF"});
    SoftProofSettings proof;
    ASSERT_TRUE(proof.Wedge());
    EXPECT_FALSE(proof.IsSoftProofReady());
    proof.SetSourceProfile(GetStandardProfile(StandardSpace::kSrgb));
    proof.UpdateProofTransforms();
    EXPECT_TRUE(proof.IsSoftProofReady());

    SoftProofRecord choices = proof.Choices();
    choices.isActive = 1;
    StoreText(choices.mediaWedge, "");
    const int version = proof.Version();
    // Clearing the wedge while the proof is active takes away a precondition, which
    // DeactivateIfNotReady then notices. It returns true and the proof is no longer active.
    proof.SetChoices(choices);
    EXPECT_NE(proof.Version(), version);  // who keeps the converted wedge has an old one
    EXPECT_TRUE(proof.DeactivateIfNotReady());
    EXPECT_FALSE(proof.IsSoftProofActive());
}

// Builds the expected print in two separate steps and demands equal bytes. Both profiles are set
// before UpdateProofTransforms, and the proof is activated after it.
TEST_F(SoftProofTest, PrintsThroughTheReferenceProcess) {
    SoftProofSettings proof;
    const ColorProfile srgb = GetStandardProfile(StandardSpace::kSrgb);
    proof.SetSourceProfile(srgb);
    proof.SetPrinterProfilePath(InstallStandardProfile(StandardSpace::kWideRgb));
    proof.UpdateProofTransforms();
    SoftProofRecord choices = proof.Choices();
    choices.isActive = 1;
    proof.SetChoices(choices);
    ASSERT_TRUE(proof.CanConvertForPrint());

    std::vector<uint8_t> picture(3 * 100), print(picture.size()), inks(4 * 100),
        expected(picture.size());
    std::mt19937 random(1);
    for (uint8_t& sample : picture) sample = static_cast<uint8_t>(random());
    const auto row = [](auto& samples, int planes) {
        return InterleavedRows(samples.data(), 100, 1, planes);
    };
    const Rows<uint8_t> inkRow = row(inks, 4);
    // The last argument also delivers the inks in between, so that each of the two steps can be
    // checked by itself.
    ASSERT_TRUE(proof.ConvertLinesForPrint(row(picture, 3), row(print, 3), &inkRow));
    const ColorProfile reference(m_folder + "ISO test.icc");
    std::vector<uint8_t> separated(inks.size());
    CreateIcmTransform(srgb, reference, kPerceptual)
        ->TranslateIcmBits<uint8_t, uint8_t>(row(picture, 3), row(separated, 4));
    EXPECT_EQ(inks, separated);
    // The second step starts from the 8-bit inks, not from a finer intermediate. Absolute
    // colorimetric keeps the tint of the reference paper instead of mapping it to the printer's
    // white.
    CreateIcmTransform(reference, ColorProfile(InstallStandardProfile(StandardSpace::kWideRgb)),
                       kAbsoluteColorimetric)
        ->TranslateIcmBits<uint8_t, uint8_t>(row(separated, 4), row(expected, 3));
    EXPECT_EQ(print, expected);
}

TEST_F(SoftProofTest, KeepsItsChoicesAndScrambledWedges) {
    ResourceFile store;
    ASSERT_TRUE(store.Open(m_folder + "store"));
    SoftProofSettings proof;
    // Copied now, because the wedge file is deleted further down.
    const std::vector<uint8_t> samples = proof.Wedge()->samples;
    SoftProofRecord choices = proof.Choices();
    choices.referenceIntent = kRelativeColorimetric;
    StoreText(choices.cmykFolder, m_folder + "inks");
    proof.SetChoices(choices);
    ASSERT_TRUE(proof.SaveSoftProofRecord(store));
    EXPECT_EQ(proof.MakeCmykSaveFolder(), m_folder + "inks/Prooftorch CMYK/");
    EXPECT_TRUE(std::filesystem::is_directory(proof.MakeCmykSaveFolder()));

    ASSERT_TRUE(proof.SaveMediaWedgeTiff(true));
    // The saved wedge moves into the folder and the original goes away, so the next settings can
    // get equal samples only by reading the saved file back correctly.
    std::filesystem::rename(*GetProductDataFolder() + "MKV20-A_QM.TIF",
                            m_folder + "MKV20-A_QM.TIF");
    std::filesystem::remove(m_folder + "MKV20-A.TIF");
    SoftProofSettings next;
    next.LoadSoftProofRecord(store);
    EXPECT_EQ(next.Choices().referenceIntent, kRelativeColorimetric);
    ASSERT_TRUE(next.Wedge());
    EXPECT_EQ(next.Wedge()->samples, samples);
}

}  // namespace
}  // namespace qm::test
