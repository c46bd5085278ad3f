/*
 * Checks how the light of a picture is found and turned into colours and tones. Profiles with
 * records for several lights are read from text, kept in files and looked up by make and model;
 * the engine then makes white balance, a colour matrix and a white level from them. The fixture
 * puts one profile with two lights into the list that the whole program shares, and empties it
 * afterwards. In these tests a profile has to be selected before the engine is asked for settings
 * or colours. Tone curves, tables and slider scales are tested without an engine.
 */
#include "engine/raw/develop_engine.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>

#include "engine/base/files/app_folders.h"
#include "engine/raw/develop_scales.h"
#include "engine/raw/white_balance.h"
#include "platform/base/files.h"
#include "support/data_home.h"
#include "support/shared_pictures.h"

namespace qm {
namespace {

// Both blocks name the same camera, so they become two records of one profile. The warmer light
// stands second here but is records[0] after reading. That block alone has N lines: six greys from
// bright to dark, three numbers each, so neutral[17] is the last one, 900.
constexpr std::string_view kTwoLights = R"(# a comment

Canon
PowerShot X
WB 6500 1.0 2.0 1.4
M1 0.9 0.05 0.05
M2 0.3 0.6 0.1
M3 0.0 0.1 0.9
Canon
PowerShot X
WB 2850 1.0 1.2 2.6
N1 30000 32000 28000
N2 20000 22000 19000
N3 15000 16000 14000
N4 9000 10000 8000
N5 5000 6000 4500
N6 1000 2000 900
M1 0.8 0.1 0.1
M2 0.3 0.6 0.1
M3 0.1 0.1 0.8
)";

// The names are copied with their closing zero into arrays of a fixed size, so they have to be
// short enough for these.
RawFileIdentity MakeCamera(const char* make, const char* model) {
    RawFileIdentity camera;
    std::strcpy(camera.raw.make, make);
    std::strcpy(camera.raw.model, model);
    return camera;
}

// The profiles are global, so without the clearing a test would find those of the one before. The
// member is built before the constructor's body runs and goes after the destructor's body, so the
// data folder is there all the time.
class DevelopEngineTest : public testing::Test {
 protected:
    DevelopEngineTest() { EXPECT_TRUE(parseCameraProfile(kTwoLights, WritableCameraProfiles())); }
    ~DevelopEngineTest() override { WritableCameraProfiles().clear(); }
    test::DataHome m_home;
};

TEST_F(DevelopEngineTest, ReadsProfilesUpToALineThatDoesNotFit) {
    ASSERT_EQ(gCameraProfiles.size(), 1u);
    EXPECT_EQ(gCameraProfiles[0].records[0].temperature, 2850);
    EXPECT_EQ(gCameraProfiles[0].records[0].neutral[17], 900);
    CameraProfiles profiles;
    EXPECT_TRUE(parseCameraProfile("# nothing\n\n", profiles));
    EXPECT_TRUE(profiles.empty());
    const std::string text(kTwoLights);
    // A record that has a WB line but no matrix isn't taken; the camera read before it stays. The
    // calls below end in a WB line with a number too few, a name of 70 letters and a make without
    // a model.
    EXPECT_FALSE(parseCameraProfile(text + "Canon\nOther\nWB 5000 1 1.5 1.5\n", profiles));
    EXPECT_EQ(profiles.size(), 1u);
    EXPECT_FALSE(parseCameraProfile(text + "Canon\nOther\nWB 5000 1 1.5\n", profiles));
    EXPECT_FALSE(parseCameraProfile(text + std::string(70, 'x') + "\nOther\n", profiles));
    EXPECT_FALSE(parseCameraProfile("Canon", profiles));
}

TEST_F(DevelopEngineTest, KeepsProfilesInFilesOfTheirOwn) {
    CameraProfiles profiles = gCameraProfiles;
    // Names come from files that anybody may have made.
    AddCameraProfileRecord(profiles, "../../x", "DCS Pro SLR/c", profiles[0].records[0]);
    // A make of two dots would name the parent folder. It gets no folder, yet the export as a
    // whole succeeds, so two entries are expected below for three makes.
    AddCameraProfileRecord(profiles, "..", "a", profiles[0].records[0]);
    for (const ProfileFolder folder : {ProfileFolder::kNew, ProfileFolder::kOld}) {
        ASSERT_TRUE(ExportCameraProfiles(profiles, folder));
        const std::string place =
            *GetProductDataFolder() + (folder == ProfileFolder::kNew ? "CameraRAW/" : "Camera/");
        // Names of folders and files are in capitals, and a slash within a name becomes an
        // underscore, so "../../x" stays one folder inside the place.
        EXPECT_TRUE(GetFileStatus(place + "CANON/POWERSHOT X"));
        EXPECT_TRUE(GetFileStatus(place + ".._.._X/DCS PRO SLR_C"));
        EXPECT_EQ(ListFolder(place).size(), 2u);
        CameraProfiles read;
        ASSERT_TRUE(LoadCameraProfileFolder(read, folder));
        // The make is found in its own spelling, so that comes from within the file and not from
        // the folder's name.
        const auto canon = std::ranges::find(read, "Canon", &CameraProfile::make);
        ASSERT_NE(canon, read.end());
        ASSERT_EQ(canon->records.size(), 2u);
        EXPECT_EQ(canon->records[0].neutral, profiles[0].records[0].neutral);
        EXPECT_NEAR(canon->records[1].red, 2, 1e-6);
        EXPECT_NEAR(canon->records[1].matrix[8], 0.9, 1e-6);
    }
    // Cut files give the records that are whole, damaged ones do no harm.
    const std::vector<uint8_t> file = WriteProfileFile(profiles[0], ProfileFolder::kNew);
    for (size_t size = 0; size < file.size(); size += 7) {
        CameraProfiles read;
        ReadProfileFile(std::span(file).first(size), ProfileFolder::kNew, read);
        // Nothing can come out before the first record is whole, at 132 + 478 = 610 bytes: a cut
        // at 609 gives an empty list, the next one at 616 doesn't.
        EXPECT_EQ(read.empty(), size < 132 + 478) << size;
    }
}

TEST_F(DevelopEngineTest, FindsTheLightOfAGreyAndMakesItNeutral) {
    RawDevelopEngine engine;
    // Small and capital letters count when a make is looked up.
    EXPECT_FALSE(engine.SelectCameraProfile(MakeCamera("canon", "PowerShot X")));
    ASSERT_TRUE(engine.SelectCameraProfile(MakeCamera("Canon", "PowerShot X")));
    // The lights of the profile, and one between them: ln(red / blue) falls by 1 / temperature.
    const double middle =
        std::exp((std::log(1.2 / 2.6) + std::log(2.0 / 1.4)) / 2);  // at 2 / (1/2850 + 1/6500)
    // The third light has a ratio of red to blue of about 0.812, the geometric mean of the other
    // two. It is split into 0.901 and 1.110, whose product is 1.
    const struct {
        double red, blue, kelvin;
    } kLights[] = {
        {1.2, 2.6, 2850}, {2.0, 1.4, 6500}, {std::sqrt(middle), 1 / std::sqrt(middle), 3962}};
    for (const auto& light : kLights) {
        SCOPED_TRACE(light.kelvin);
        engine.SetWhiteBalanceFromMultipliers({light.red, light.blue});
        EXPECT_NEAR(engine.settings.colorTemperature, light.kelvin, 26);  // steps of 50 K
        const CameraColor color = engine.MakeCameraColor({1, 0, 0, 0, 1, 0, 0, 0, 1});
        // What the camera sees of a grey is the inverse of the multipliers: 0.25, 0.3 and 0.115
        // under the first light. The matrix has to make the three equal again.
        Vector3 grey{0.3 / light.red, 0.3, 0.3 / light.blue};
        grey = MultiplyMatrix3x3Vector(color.matrix, grey);
        EXPECT_NEAR(grey[0] / grey[1], 1, 0.02);
        EXPECT_NEAR(grey[2] / grey[1], 1, 0.02);
    }
    const RawDevelopSettings before = engine.settings;
    // A multiplier or a temperature of zero describes no light, so the settings stay as they were.
    // Values that are far too large are brought to the ends of their ranges instead.
    engine.SetWhiteBalanceFromMultipliers({0, 1});
    engine.SetTemperatureAndTint(0, 1);
    EXPECT_EQ(engine.settings, before);
    engine.SetTemperatureAndTint(1e9, 1e9);
    EXPECT_EQ(engine.settings.colorTemperature, 20000);
    EXPECT_EQ(engine.settings.tint, 4);
}

TEST_F(DevelopEngineTest, ScalesTheWhiteLevelAndHoldsExposureBack) {
    RawFileIdentity camera = MakeCamera("Canon", "PowerShot X");
    camera.raw.whiteLevel = 12000;
    camera.raw.blackLevel = 2000;
    camera.raw.exposureDivisor = 0.5;
    RawDevelopEngine engine;
    ASSERT_TRUE(engine.SelectCameraProfile(camera));
    const CameraColor held = engine.MakeCameraColor({1, 0, 0, 0, 1, 0, 0, 0, 1});
    // The white level is what remains above black, as a part of 14 bits: (12000 - 2000) / 16384 =
    // 0.61.
    EXPECT_NEAR(held.whiteLevel, 10000 / 16384.0, 1e-9);
    EXPECT_FALSE(held.fadesHighlights);
    camera.raw.exposureDivisor = 1;
    // The changed camera has to be selected again to count. The earlier result is a copy and can
    // be compared: a divisor of a half doubles the matrix.
    engine.SelectCameraProfile(camera);
    EXPECT_NEAR(held.matrix[0], 2 * engine.MakeCameraColor({1, 0, 0, 0, 1, 0, 0, 0, 1}).matrix[0],
                1e-9);
}

TEST_F(DevelopEngineTest, BendsTonesAndLeavesThemAloneWithoutSettings) {
    std::vector<uint16_t> curve(256), plain(256);
    for (size_t i = 0; i < curve.size(); ++i) curve[i] = plain[i] = static_cast<uint16_t>(i);
    RawDevelopSettings settings;
    settings.brightness = settings.contrast = 0;
    ApplyRawToneCurve(settings, curve, 255);
    EXPECT_EQ(curve, plain);
    settings.brightness = 20;
    ApplyRawToneCurve(settings, curve, 255);
    // f + 0.7 f (1 - f^2) + 0.5 f^2 (1 - f) at 0.2: 0.2 + 0.1344 + 0.016
    EXPECT_EQ(curve[51], 89);
    // The curve is bent in place, so it has to be straight again before the contrast is tried
    // alone.
    curve = plain;
    settings.brightness = 0;
    settings.contrast = 50;
    ApplyRawToneCurve(settings, curve, 255);
    EXPECT_EQ(curve[51], 36);  // 0.2 - 0.3 x 0.2
    EXPECT_TRUE(std::ranges::is_sorted(curve));
}

TEST_F(DevelopEngineTest, MakesGreysNeutralAtAllBrightnesses) {
    const NeutralLevels& levels = gCameraProfiles[0].records[0].neutral;
    const auto tables = BuildRawToneTable(levels);
    ASSERT_EQ(tables.size(), 3u);
    for (size_t step = 0; step < kNeutralSteps; ++step) {
        const double green = levels[3 * step + 1];
        // The table brings the camera's red to the same part of green at each step, the one that
        // the brightest grey has. At the darkest step red 1000 and green 2000 go in, and red has
        // to come out near 1875.
        EXPECT_NEAR(tables[0][levels[3 * step]] / green, 30000.0 / 32000, 0.002) << step;
        EXPECT_NEAR(tables[2][levels[3 * step + 2]] / green, 28000.0 / 32000, 0.002) << step;
    }
    NeutralLevels rising = levels;
    // Red now goes up from 20000 to 30000 between the first two steps. Levels that don't fall give
    // no table, and neither do levels of zero.
    std::swap(rising[0], rising[3]);
    EXPECT_TRUE(BuildRawToneTable(rising).empty());
    EXPECT_TRUE(BuildRawToneTable({}).empty());
}

// Made by a converter, with two matrices.
TEST_F(DevelopEngineTest, KnowsTheLightOfARealDng) {
    const std::string path = test::SharedPictures("raw") / "headers-only" / "350D.dng";
    if (!GetFileStatus(path)) GTEST_SKIP() << "without ../shared/data";
    RawFileIdentity camera;
    ASSERT_EQ(IdentifyRawFile(path, &camera), RawFileKind::kCameraRaw);
    RawDevelopEngine engine;
    ASSERT_TRUE(engine.SelectCameraProfile(camera));
    const auto light = engine.FindAsShotLight();
    ASSERT_TRUE(light);
    EXPECT_NEAR(light->colorTemperature, 3550, 100);
}

TEST(DevelopScales, GoBothWays) {
    for (int position = 0; position <= kSliderEnd; ++position) {
        EXPECT_EQ(TemperatureToSlider(SliderToTemperature(position)), position);
    }
    // A step of the slider is about 0.03 EV: three steps past 130 make 1 EV. Temperatures rise by
    // 100 K a step between the two positions tested below.
    EXPECT_EQ(EvToSlider(-3.03), 0);
    EXPECT_EQ(EvToSlider(0), 100);
    EXPECT_EQ(EvToSlider(1), 133);
    EXPECT_EQ(SliderToTemperature(120), 8000);
    EXPECT_EQ(SliderToTemperature(160), 12000);
    // Both numbers have to lie near those of a known light: with the same tint, 60 K more already
    // make it a custom one.
    EXPECT_EQ(FindLightSource(5540, std::exp2(0.2)), kDaylight);
    EXPECT_EQ(FindLightSource(5600, std::exp2(0.2)), kCustomLight);
}

TEST_F(DevelopEngineTest, AppendsCalibrationsThatCanBeReadAgain) {
    RawFileIdentity camera = MakeCamera("Canon", "Other");
    CameraProfileRecord record = gCameraProfiles[0].records[0];
    ASSERT_TRUE(writeCameraProfile(camera.raw, "a.crw", record));
    // The second record goes behind the first in the same text file, though it comes from another
    // picture. It has no greys, and reading has to cope with both kinds.
    record.temperature = 5500;
    record.red = 1.9;
    record.neutral = {};
    ASSERT_TRUE(writeCameraProfile(camera.raw, "b.crw", record));
    std::ifstream file(*GetProductDataFolder() + "xCameraRawRGB.txt");
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    CameraProfiles profiles;
    ASSERT_TRUE(parseCameraProfile(text, profiles)) << text;
    ASSERT_EQ(profiles.size(), 1u);
    EXPECT_NEAR(profiles[0].records[1].red, 1.9, 1e-8);
    EXPECT_EQ(profiles[0].records[0].neutral, gCameraProfiles[0].records[0].neutral);
    EXPECT_TRUE(ReadColorCheckerFile());
    EXPECT_FALSE(ParseColorCheckerText("1 2 3\n"));
}

}  // namespace
}  // namespace qm
