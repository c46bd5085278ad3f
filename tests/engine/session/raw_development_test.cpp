// Camera raw pictures from their file to the preview and the finished image.
#include "engine/source/raw_development.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <thread>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/icm_transform.h"
#include "engine/color/lab_converter.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/color/working_space.h"
#include "engine/formats/file_tags.h"
#include "engine/formats/written_tags.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/pipeline/final_image.h"
#include "engine/preview/preview.h"
#include "engine/preview/preview_levels.h"
#include "engine/preview/sharpen_patch.h"
#include "engine/raw/develop_scales.h"
#include "engine/session/develop_presets.h"
#include "engine/session/light_source.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/session_job.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/grey_profile.h"
#include "support/raw_fixture.h"
#include "support/session_end.h"
#include "support/shared_pictures.h"

namespace qm {
namespace {

// Four by four patches of 32 pixels make a picture of 128 by 128.
constexpr int32_t kPatches = 4, kPatchSide = 32, kSide = kPatches * kPatchSide;

// A light by its temperature and by its white, scaled to Y = 1. Warmer light has less Z: 0.3553 at
// 2850 K against 0.9214 at 5500 K.
struct LightCase {
    double kelvin;
    Vector3 white;  // XYZ
};
constexpr LightCase kTungstenCase{2850, {1.0978, 1, 0.3553}};
constexpr LightCase kColdCase{4000, {1.0098, 1, 0.6445}};
constexpr LightCase kDayCase{5500, {0.9568, 1, 0.9214}};

// What a camera with this matrix records of patches that have these parts of red, green and blue
// light; those on the diagonal are grey.
constexpr Matrix3x3 kXyzToCamera{0.6018, -0.0617, -0.0965, -0.8645, 1.5881,
                                 0.2975, -0.153,  0.1719,  0.7642};

// Builds the sensor data that a camera with kXyzToCamera would record of the patches in this
// light. Without notesLight the file doesn't tell what grey became in it, so the light has to be
// measured from the picture.
test::DngFile MakeScene(const LightCase& light, bool notesLight = true) {
    const Vector3 white = MultiplyMatrix3x3Vector(kXyzToCamera, light.white);
    test::DngFile dng;
    dng.matrix = kXyzToCamera;
    // The response to the light's white, relative to green.
    if (notesLight) dng.neutral = {white[0] / white[1], 1, white[2] / white[1]};
    // One pixel more on each side. The clamps below give this border the colour of the nearest
    // patch: y = 129 would be row 4 and becomes 3.
    dng.sensor = test::SensorSamples(kSide + 2, kSide + 2);
    for (int32_t y = 0; y < dng.sensor.height; ++y) {
        for (int32_t x = 0; x < dng.sensor.width; ++x) {
            const int32_t row = std::clamp((y - 1) / kPatchSide, 0, kPatches - 1);
            const int32_t column = std::clamp((x - 1) / kPatchSide, 0, kPatches - 1);
            const double grey = 0.08 + 0.07 * (row + column);
            const bool isGrey = row == column;
            // Column 2 in row 1 has grey 0.08 + 0.07 * 3 = 0.29, so its red is 0.29 * 1.4 = 0.406
            // and its blue 0.29 * 0.85 = 0.2465. Columns add red and rows take away blue.
            const double tone[3] = {isGrey ? grey : grey * (1 + 0.2 * column), grey,
                                    isGrey ? grey : grey * (1 - 0.15 * row)};
            // The pattern is a cell of two by two pixels, stored row by row: an odd y with an even
            // x is entry 2.
            const size_t color = dng.pattern[y % 2 * 2 + x % 2];
            dng.sensor.At(y, x) =
                static_cast<uint16_t>(4095 * std::min(tone[color] * white[color] / white[1], 1.0));
        }
    }
    return dng;
}

class RawDevelopmentTest : public testing::Test {
 protected:
    RawDevelopmentTest() { OpenPreferenceFile(); }
    ~RawDevelopmentTest() override { test::EndSession(); }

    // Goes the whole way from a written file to a shown preview and resets the frame to neutral
    // values, so tests change settings after this call. Tests that open several pictures give each
    // a name of its own.
    void Open(const test::DngFile& dng, const std::string& name = "a.dng") {
        const std::string path = m_home.Folder().File(name);
        ASSERT_TRUE(SaveFileAtomically(path, test::MakeDng(dng)));
        ASSERT_TRUE(SourceOpenImage(path));
        // The scenes rely on the matrix in the file; for an unknown camera the colours below would
        // mean nothing.
        ASSERT_TRUE(gCurrentImage.isRawCameraKnown);
        SetPreviewSize({kSide, kSide});
        gFrameList.clear();
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    }

    using Color = std::array<int, 3>;
    // Reads the middle of a patch at whatever size the rows have. In 128 pixels, column 1 gives 3
    // * 128 / 8 = 48, the middle of 32 to 63.
    static Color At(const Rows<const uint8_t>& rows, int32_t column, int32_t row) {
        const int32_t x = (2 * column + 1) * rows.width / (2 * kPatches);
        const int32_t y = (2 * row + 1) * rows.count / (2 * kPatches);
        return {rows.At(x, y, 0), rows.At(x, y, 1), rows.At(x, y, 2)};
    }
    static void ExpectGreysAreNeutral(int slack) {
        const Rows<const uint8_t> preview = GetDibRows(PreviewDisplay());
        for (int32_t i = 0; i < kPatches; ++i) {
            const auto [red, green, blue] = At(preview, i, i);
            // A black preview would be neutral too, so the patch has to be visibly lit.
            EXPECT_GT(green, 30);
            EXPECT_NEAR(red, green, slack) << i;
            EXPECT_NEAR(blue, green, slack) << i;
        }
    }
    // Renders the current frame as it would be saved and compares the middle of each patch with
    // the preview. The preview must be up to date when this is called, as it is only read here.
    static void ExpectFileLooksLikePreview(const std::string& name) {
        const ImageJob job = MakeImageJob(CurrentFrame(), ImagePurpose::Output);
        FinalImage image(job);
        ASSERT_EQ(image.Start(), "");
        RowBlock rows;
        ASSERT_EQ(image.Read(job.outputHeight, rows), "");
        const Rows<const uint8_t> preview = GetDibRows(PreviewDisplay());
        // The const view gives rows of the type that At takes.
        const Rows<const uint8_t> written = std::as_const(rows).As<uint8_t>();
        for (int32_t row = 0; row < kPatches; ++row) {
            for (int32_t column = 0; column < kPatches; ++column) {
                const Color shown = At(preview, column, row), saved = At(written, column, row);
                for (size_t c = 0; c < 3; ++c)
                    EXPECT_NEAR(shown[c], saved[c], 2) << name << " " << column << " " << row;
            }
        }
    }

    test::DataHome m_home;
    test::AlertList m_alerts;
};

TEST_F(RawDevelopmentTest, OpensInTheLightThatTheCameraSaw) {
    for (const LightCase& light : {kTungstenCase, kColdCase, kDayCase}) {
        SCOPED_TRACE(light.kelvin);
        // The temperature goes into the file name, so each light has its own file.
        Open(MakeScene(light), std::to_string(int(light.kelvin)) + ".dng");
        const RawDevelopSettings& settings = gRawDevelopEngine.settings;
        EXPECT_NEAR(settings.colorTemperature, light.kelvin, 150);
        EXPECT_NEAR(TintFactorToUnits(settings.tint), 0, 3);
        EXPECT_EQ(settings.shownLight, kAsShotLight);
        ExpectGreysAreNeutral(3);
        ExpectFileLooksLikePreview("as shot");
    }
}

// A chart of known colours, photographed in the two lights for which the file says how its sensor
// sees them. Files tell of the light by what grey became in it, or by its own colour.
TEST_F(RawDevelopmentTest, ShowsTheColorsThatTheFileTells) {
    constexpr Matrix3x3 kTungstenMatrix{0.6159, -0.0945, -0.0745, -0.6846, 1.3563,
                                        0.3684, -0.0802, 0.1086,  0.7555};
    constexpr Vector3 kD50{0.9642, 1, 0.8249};
    // How the eye adapts to a light (Bradford).
    constexpr Matrix3x3 kReceptors{0.8951, 0.2664, -0.1614, -0.7502, 1.7135,
                                   0.0367, 0.0389, -0.0685, 1.0296};
    struct Light {
        const char* name;
        Vector3 white;
        Matrix3x3 matrix;
    };
    constexpr Light kLights[] = {{"tungsten", {1.0985, 1, 0.3558}, kTungstenMatrix},
                                 {"daylight", {0.9505, 1, 1.0891}, kXyzToCamera}};
    // The chart has 24 patches, each 24 pixels wide and high.
    constexpr int32_t kColumns = 6, kRows = 4, kPatch = 24;
    // The working space is fixed before the picture is opened, because the finished pixels are
    // converted to Lab from kWideRgb below.
    StoreText(WritableGeneralSettings().cmsProfileInternal, GetDefaultWorkingProfilePath());
    LoadWorkingSpaceFromProfile(WritableGeneralSettings());
    const ColorCheckerPatches chart = ReadColorCheckerFile().value();
    // Rounds 0 and 1 are tungsten, 2 and 3 daylight. The odd ones also write the colour of the
    // light; the neutral is in all four.
    for (const int round : {0, 1, 2, 3}) {
        const Light& light = kLights[round / 2];
        const bool tellsItsColor = round % 2 != 0;
        SCOPED_TRACE(light.name);
        SCOPED_TRACE(tellsItsColor);
        // Tells what the sensor records of a colour that is known under D50. The receptor
        // responses are scaled by the ratio of the two whites, turned back into XYZ and sent
        // through the camera's matrix for this light.
        const auto see = [&](const Vector3& underD50) {
            Vector3 response = MultiplyMatrix3x3Vector(kReceptors, underD50);
            const Vector3 from = MultiplyMatrix3x3Vector(kReceptors, kD50);
            const Vector3 to = MultiplyMatrix3x3Vector(kReceptors, light.white);
            for (size_t i = 0; i < 3; ++i) response[i] *= to[i] / from[i];
            return MultiplyMatrix3x3Vector(
                light.matrix,
                MultiplyMatrix3x3Vector(InvertMatrix3x3(kReceptors).value(), response));
        };
        // For D50 itself the scaling gives the white of the light, so this is the camera's
        // response to that white.
        const Vector3 white = see(kD50);
        test::DngFile dng;
        dng.matrix = kXyzToCamera;
        dng.tungstenMatrix = kTungstenMatrix;
        dng.neutral = {white[0] / white[1], 1, white[2] / white[1]};
        // The file takes the colour of the light as x and y. Tungsten has the sum 2.4543, which
        // gives about 0.4476 and 0.4075.
        const double sum = light.white[0] + light.white[1] + light.white[2];
        if (tellsItsColor) dng.lightColor = {light.white[0] / sum, light.white[1] / sum};
        dng.white = 16383;
        dng.sensor = test::SensorSamples(kColumns * kPatch + 2, kRows * kPatch + 2);
        for (int32_t y = 0; y < dng.sensor.height; ++y) {
            for (int32_t x = 0; x < dng.sensor.width; ++x) {
                const int32_t row = std::clamp((y - 1) / kPatch, 0, kRows - 1);
                const int32_t column = std::clamp((x - 1) / kPatch, 0, kColumns - 1);
                // The chart is stored row by row, six patches each, and the picture has the same
                // layout.
                const Vector3 seen = see(chart[row * kColumns + column]);
                // In per cent; far from where highlights are blended.
                const double level = seen[dng.pattern[y % 2 * 2 + x % 2]] / white[1] / 100 * 0.3;
                // A perfect white would reach 0.3 * 16383 = 4915 in green.
                dng.sensor.At(y, x) = static_cast<uint16_t>(std::lround(level * dng.white));
            }
        }
        Open(dng, std::to_string(round) + ".dng");
        // Neither may bend the tones, since only a single exposure factor is taken out of the
        // comparison below.
        gRawDevelopEngine.settings.brightness = gRawDevelopEngine.settings.contrast = 0;
        // Rounding to 8 bits would use up part of the small difference that is allowed.
        CurrentFrame().bitsPerChannel = 16;

        const ImageJob job = MakeImageJob(CurrentFrame(), ImagePurpose::Output);
        FinalImage image(job);
        ASSERT_EQ(image.Start(), "");
        RowBlock rows;
        ASSERT_EQ(image.Read(job.outputHeight, rows), "");
        const Rows<uint16_t> pixels = rows.As<uint16_t>();
        const auto toLab = CreateIcmTransform(GetStandardProfile(StandardSpace::kWideRgb),
                                              GetLabProfile(), kRelativeColorimetric);
        ASSERT_TRUE(toLab && ConvertColors(*toLab, pixels));
        std::vector<Vector3> found, known;
        for (int32_t i = 0; i < kColumns * kRows; ++i) {
            const int32_t x = i % kColumns * kPatch + kPatch / 2;
            const int32_t y = i / kColumns * kPatch + kPatch / 2;
            // In this 16 bit Lab, 65280 stands for L 100, hence 652.8 for each unit. For a and b
            // there are 256 steps to a unit, moved up by 128, so 32768 is 0.
            found.push_back(LabConverter::LabToXyz({pixels.At(x, y, 0) / 652.8,
                                                    pixels.At(x, y, 1) / 256.0 - 128,
                                                    pixels.At(x, y, 2) / 256.0 - 128}));
            known.push_back({});
            // Divided by D50, so that white is 1, 1, 1 as in the values found above.
            for (size_t k = 0; k < 3; ++k) known[i][k] = chart[i][k] / 100 / kD50[k];
        }
        // The exposure is another matter.
        constexpr int32_t kGrey = 21;
        // Patch 21 is the fourth in the last row, 3 * 6 + 3. Its brightness sets one factor for
        // all patches and channels, which can correct the exposure but can't hide a wrong colour.
        const double exposure = known[kGrey][1] / found[kGrey][1];
        double all = 0, largest = 0;
        for (size_t i = 0; i < found.size(); ++i) {
            for (double& value : found[i]) value *= exposure;
            const Vector3 a = LabConverter::XyzToLab(found[i]);
            const Vector3 b = LabConverter::XyzToLab(known[i]);
            // The plain distance between two colours in Lab.
            const double difference = std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
            all += difference;
            largest = std::max(largest, difference);
        }
        // The mean over the 24 patches is held tighter than the worst one, so one poor patch is
        // allowed less than a general shift would need.
        EXPECT_LT(all / 24, 0.7);
        EXPECT_LT(largest, 2);
    }
}

TEST_F(RawDevelopmentTest, ShowsWhatTheFileWillHave) {
    Open(MakeScene(kDayCase));
    using Set = std::function<void(RawDevelopSettings&, FrameSettings&)>;
    // Each row changes one value, either of the raw development or of the frame.
    const std::pair<const char*, Set> kRows[] = {
        {"exposure", [](auto& raw, auto&) { raw.exposure = 1.6; }},
        {"temperature", [](auto& raw, auto&) { raw.colorTemperature = 3500; }},
        {"tint", [](auto& raw, auto&) { raw.tint = 1.3; }},
        {"brightness", [](auto& raw, auto&) { raw.brightness = -15; }},
        {"contrast", [](auto& raw, auto&) { raw.contrast = -40; }},
        {"saturation", [](auto&, auto& frame) { frame.pictureSaturation = 30; }},
        {"grey", [](auto&, auto& frame) { frame.imageKind = 0; }},
    };
    const RawDevelopSettings before = gRawDevelopEngine.settings;
    const FrameSettings frame = CurrentFrame();
    // Column 2 in row 1 lies off the diagonal and so has a colour. A grey patch wouldn't answer to
    // saturation or to the change to a grey image.
    const Color first = At(GetDibRows(PreviewDisplay()), 2, 1);
    for (const auto& [name, set] : kRows) {
        // Both halves of the state are put back, so each row starts from the picture as it was
        // opened.
        gRawDevelopEngine.settings = before;
        CurrentFrame() = frame;
        set(gRawDevelopEngine.settings, CurrentFrame());
        // The settings were written directly into the globals, so the preview has to be asked to
        // follow.
        RefreshPreviewFromStore();
        EXPECT_NE(At(GetDibRows(PreviewDisplay()), 2, 1), first) << name;
        // The comparison reads three channels of each pixel, so the grey image is only checked for
        // having changed.
        if (CurrentFrame().imageKind == kColorImageKind) ExpectFileLooksLikePreview(name);
    }
}

// A program that shows the grey file by its profile must show the greys of the colour one.
TEST_F(RawDevelopmentTest, GivesGreyTheTonesOfItsProfile) {
    // The two gammas are far apart, so a missing conversion shows. Light of 0.25 is stored as
    // about 95 with gamma 1.4 and as about 136 with 2.2.
    constexpr double kGreyGamma = 1.4, kWorkingGamma = 2.2;
    const std::string profile = m_home.Folder().File("grey.icc");
    ASSERT_TRUE(SaveFileAtomically(profile, test::MakeGreyProfile(kGreyGamma)));
    StoreText(WritableGeneralSettings().cmsProfileInternal, GetDefaultWorkingProfilePath());
    StoreText(WritableGeneralSettings().cmsProfileGrey, profile);
    LoadWorkingSpaceFromProfile(WritableGeneralSettings());
    Open(MakeScene(kDayCase));
    // Turns a stored value back into light, so that files with different gammas can be compared.
    // It leaves the image kind behind in the current frame, but each call sets it anew.
    const auto findLight = [](int32_t kind, double gamma, int32_t patch) {
        CurrentFrame().imageKind = kind;
        const ImageJob job = MakeImageJob(CurrentFrame(), ImagePurpose::Output);
        FinalImage image(job);
        EXPECT_EQ(image.Start(), "");
        RowBlock rows;
        EXPECT_EQ(image.Read(kSide, rows), "");
        // Used for x and y, so it always falls on the diagonal, where the patches are grey and a
        // single channel tells the brightness. Patch 1 is read at 48.
        const int32_t place = patch * kPatchSide + kPatchSide / 2;
        return std::pow(rows.As<uint8_t>().At(place, place) / 255.0, gamma);
    };
    for (int32_t patch = 0; patch < kPatches; ++patch) {
        EXPECT_NEAR(findLight(0, kGreyGamma, patch),
                    findLight(kColorImageKind, kWorkingGamma, patch), 0.01);
    }
}

TEST_F(RawDevelopmentTest, JudgesSharpeningWithoutTheNoiseThatTheFileWontHave) {
    // The noise added below comes from the sample's index, from 0 to 399, so it is the same in
    // each run.
    test::DngFile scene = MakeScene(kDayCase);
    for (size_t i = 0; i < scene.sensor.samples.size(); ++i)
        scene.sensor.samples[i] += static_cast<uint16_t>(i * 7919 % 400);
    Open(scene);
    FrameSettings& frame = CurrentFrame();
    frame.luminanceSmoothing = frame.colorNoiseReduction = 80;
    frame.sharpenMode = 1;
    frame.usmIntensity = 200;
    // Made after the frame has its values, because the job is built from the frame.
    const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
    FinalImage image(job);
    ASSERT_EQ(image.Start(), "");
    RowBlock rows;
    ASSERT_EQ(image.Read(job.outputHeight, rows), "");
    SharpenPatch patch;
    // The patch begins at the corner and has the size of the picture, so a pixel in it has the
    // same coordinates as in the file.
    ASSERT_EQ(patch.Read({}, {kSide, kSide}, frame), kNoImageError);
    const PackedDib sharp = patch.Render(frame, true);
    // The middle part only, clear of the picture's edges. The first pixel that is off ends the
    // test instead of reporting up to 2500 of them.
    for (int32_t y = 40; y < 90; ++y) {
        for (int32_t x = 40; x < 90; ++x) {
            const int saved = std::as_const(rows).As<uint8_t>().At(x, y, 1);
            ASSERT_NEAR(GetDibRows(sharp).At(x, y, 1), saved, 2) << x << " " << y;
        }
    }
}

// A small file is filtered at its own size, so it loses more than the whole picture would.
TEST_F(RawDevelopmentTest, ShowsTheNoiseOfASmallFile) {
    test::DngFile scene = MakeScene(kDayCase);
    for (size_t i = 0; i < scene.sensor.samples.size(); ++i)
        scene.sensor.samples[i] += static_cast<uint16_t>(i * 7919 % 600);
    Open(scene);
    constexpr int32_t kHalf = kSide / 2;
    // Half of 128 pixels, the same size that a scale of 50 per cent gives the file, so the two can
    // be compared pixel by pixel.
    SetPreviewSize({kHalf, kHalf});
    FrameSettings& frame = CurrentFrame();
    frame.lockPixelDimension = 0;
    frame.scaleX = frame.scaleY = 50;
    frame.luminanceSmoothing = frame.colorNoiseReduction = 80;
    // Some of the preview work can still be open when this returns, so the loop below waits until
    // it is finished before anything is compared.
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    while (!FinishPreviewWork()) std::this_thread::yield();
    const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
    // With another width the pixels would not belong together.
    ASSERT_EQ(job.outputWidth, kHalf);
    FinalImage image(job);
    ASSERT_EQ(image.Start(), "");
    RowBlock rows;
    ASSERT_EQ(image.Read(job.outputHeight, rows), "");
    const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
    int largest = 0;
    for (int32_t y = 0; y < kHalf; ++y) {
        for (int32_t x = 0; x < kHalf; ++x) {
            for (int c = 0; c < 3; ++c) {
                const int saved = std::as_const(rows).As<uint8_t>().At(x, y, c);
                largest = std::max(largest, std::abs(shown.At(x, y, c) - saved));
            }
        }
    }
    EXPECT_LE(largest, 2);

    // The noise doesn't come back while another size is worked at.
    const auto copyRow = [&] {
        // shown is a view of the preview's own pixels, so each call copies what is there at that
        // moment. The row in the middle has 64 pixels of 4 bytes.
        return std::vector<uint8_t>(shown.Row(kHalf / 2), shown.Row(kHalf / 2) + 4 * kHalf);
    };
    const std::vector<uint8_t> quiet = copyRow();
    // The new size needs new filtering. Right after the update the row must still be the quiet
    // one, and only the finished work may replace it.
    frame.scaleX = frame.scaleY = 80;
    UpdatePreview(frame);
    EXPECT_EQ(copyRow(), quiet);
    while (!FinishPreviewWork()) std::this_thread::yield();
    EXPECT_NE(copyRow(), quiet);
}

TEST_F(RawDevelopmentTest, MakesAPickedPlaceNeutral) {
    Open(MakeScene(kTungstenCase));
    // Moves far away from the tungsten light of the scene, so that only a working pick can make
    // the greys neutral again.
    gRawDevelopEngine.SetTemperatureAndTint(9000, 1.4);
    const double patch = gCurrentImage.width / kPatches;
    // The inner half of the patch in column 1 and row 1, from 1.25 to 1.75 patches both ways. It
    // is on the diagonal and therefore grey.
    EXPECT_TRUE(RunAutoWhiteBalance(DoubleRect{patch * 1.25, patch * 1.25, patch / 2, patch / 2}));
    RefreshPreviewFromStore();
    ExpectGreysAreNeutral(4);
    ExpectFileLooksLikePreview("picked");
}

TEST_F(RawDevelopmentTest, BalancesTheWholePictureWhateverIsShown) {
    Open(MakeScene(kTungstenCase));
    const auto balance = [] {
        // The same start for both measurements, so the second one can't profit from the first.
        gRawDevelopEngine.SetTemperatureAndTint(5000, 1);
        EXPECT_TRUE(RunAutoWhiteBalance({}));
        return gRawDevelopEngine.settings.tint;
    };
    const double whole = balance();
    const double patch = gCurrentImage.width / kPatches;
    // The patch in column 3 of row 0 has 1.6 times as much red as green. A balance of only what is
    // shown would take that for the light and give another tint.
    ASSERT_EQ(ZoomPreviewTo({3 * patch, 0, patch, patch}, ZoomMargin::kNone), PreviewResult::kDone);
    EXPECT_NEAR(balance(), whole, 0.05) << "and not the colour of one patch";
}

TEST_F(RawDevelopmentTest, MeasuresAPictureWhoseCameraNotedNothing) {
    Open(MakeScene(kTungstenCase, false));
    // The scene was lit at 2850 K. The bound is wide because most patches are coloured, which
    // makes a measured light less exact than a noted one.
    EXPECT_LT(gRawDevelopEngine.settings.colorTemperature, 3600);
    EXPECT_EQ(gRawDevelopEngine.settings.shownLight, kAsShotLight);
}

TEST_F(RawDevelopmentTest, BringsStoredSettingsBack) {
    Open(MakeScene(kDayCase));
    ASSERT_TRUE(OpenSessionFile("one"));
    // Nothing is stored: as shot.
    EXPECT_FALSE(LoadCameraDevelopPreset());
    EXPECT_TRUE(gDevelopDefaultsInUse);
    EXPECT_EQ(gRawDevelopEngine.settings.shownLight, kAsShotLight);

    // The default of the camera, for every picture of it.
    gRawDevelopEngine.settings.brightness = -5;
    gRawDevelopEngine.settings.shownLight = kCustomLight;
    gRawDevelopEngine.settings.colorTemperature = 4200;
    CurrentFrame().luminanceSmoothing = 40;
    ASSERT_TRUE(SetCameraDevelopDefault());
    // Starts the development afresh and clears the frame's value, so that what is checked below
    // has to come from the stored default.
    StartRawDevelopment();
    CurrentFrame().luminanceSmoothing = 0;
    EXPECT_TRUE(LoadCameraDevelopPreset());
    // The default has two parts: the preset fills the raw settings, and this call fills the values
    // that belong to the frame.
    EXPECT_TRUE(LoadCameraDevelopValues(CurrentFrame()));
    EXPECT_EQ(gRawDevelopEngine.settings.brightness, -5);
    EXPECT_EQ(gRawDevelopEngine.settings.colorTemperature, 4200);
    EXPECT_EQ(CurrentFrame().luminanceSmoothing, 40);

    // What this picture had last counts more.
    gRawDevelopEngine.settings.brightness = 7;
    gRawDevelopEngine.SetTemperatureAndTint(4800, 1.2);
    const RawDevelopSettings last = gRawDevelopEngine.settings;
    ASSERT_TRUE(SaveCameraDevelopRecord());
    // Closed and opened again, so that the record has to come from the file. The camera's default
    // with brightness -5 still exists at this point and must lose to the 7 of the picture.
    gSessionFile.Close();
    StartRawDevelopment();
    ASSERT_TRUE(OpenSessionFile("one"));
    EXPECT_TRUE(LoadCameraDevelopPreset());
    EXPECT_EQ(gRawDevelopEngine.settings, last);
    EXPECT_TRUE(ResetCameraDevelopDefault());
    EXPECT_FALSE(HasCameraDevelopDefault());
    gSessionFile.Close();
}

// A default that says "Auto" measures each picture, also where no preview will ever be shown.
TEST_F(RawDevelopmentTest, MeasuresEachPictureForAnAutomaticDefault) {
    Open(MakeScene(kDayCase));
    ASSERT_TRUE(OpenSessionFile("one"));
    // The balance alone isn't enough: the selection has to be updated before the light counts as
    // automatic, and only then is it saved as the default.
    ASSERT_TRUE(RunAutoWhiteBalance({}));
    UpdateLightSourceSelection();
    ASSERT_EQ(gRawDevelopEngine.settings.shownLight, kAutoLight);
    const double day = gRawDevelopEngine.settings.colorTemperature;
    ASSERT_TRUE(SetCameraDevelopDefault());

    // Another picture with another session file, so no record of its own stands before the
    // default.
    Open(MakeScene(kTungstenCase), "b.dng");
    ASSERT_TRUE(OpenSessionFile("two"));
    EXPECT_TRUE(LoadCameraDevelopPreset());
    const double tungsten = gRawDevelopEngine.settings.colorTemperature;
    // The scenes are 5500 K and 2850 K. Had the default kept the temperature of the first picture,
    // both would be the same.
    EXPECT_LT(tungsten, day - 1000);
    UpdateLightSourceSelection();
    EXPECT_EQ(gRawDevelopEngine.settings.shownLight, kAutoLight);
    // The measurement is done by now and not left for a later preview.
    EXPECT_FALSE(gAutoWhiteBalancePending);
    gSessionFile.Close();
}

TEST_F(RawDevelopmentTest, WrittenFilesTellOfTheCameraButNotOfItsRawFile) {
    Open(MakeScene(kDayCase));
    constexpr uint16_t kDngVersion = 50706, kColorMatrix = 50721, kNeutral = 50728;
    TiffDirectory tags;
    ASSERT_EQ(LoadFileTags(tags, gCurrentImage.path), kTagsDone);
    RenewSourceTags(tags);
    EXPECT_TRUE(tags.HasTag(kTagMake) && tags.HasTag(kTagModel));
    // A reader that finds these in a developed file could take it for a raw one.
    for (const uint16_t tag : {kDngVersion, kColorMatrix, kNeutral}) EXPECT_FALSE(tags.HasTag(tag));
}

// A real chart: its colours come out as they are known, by what the calibration has written.
TEST_F(RawDevelopmentTest, CalibratesACameraByAChart) {
    // A photograph from the shared pictures; without them the test is skipped and doesn't fail.
    const std::filesystem::path path = test::SharedPictures("raw") / "G2_0304.CRW";
    if (!std::filesystem::exists(path)) GTEST_SKIP() << "without ../shared/data";
    ASSERT_TRUE(SourceOpenImage(path));
    EXPECT_NEAR(gRawDevelopEngine.settings.colorTemperature, 3450, 100);
    SetPreviewSize({1136, 852});
    gFrameList.clear();
    InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    const double width = gCurrentImage.width, height = gCurrentImage.height;
    // Where the chart lies in this photograph, as parts of its width and height.
    const DoubleRect chart{0.061 * width, 0.079 * height, 0.875 * width, 0.775 * height};
    // The calibration is only handed the grey patch, so the place of the chart has to be in the
    // frame before the call.
    CurrentFrame().frameRect = chart;
    // The third grey.
    const DoubleRect grey{chart.x + chart.width * 2.3 / 6, chart.y + chart.height * 3.3 / 4,
                          chart.width * 0.4 / 6, chart.height * 0.4 / 4};
    ASSERT_TRUE(CalibrateCamera(grey));

    // Reads the file that the calibration has written, so the check covers writing and parsing as
    // well as the numbers.
    const auto text = ReadWholeFile(*GetProductDataFolder() + "xCameraRawRGB.txt");
    ASSERT_TRUE(text);
    CameraProfiles profiles;
    ASSERT_TRUE(parseCameraProfile(std::string(text->begin(), text->end()), profiles));
    ASSERT_EQ(profiles.size(), 1u);
    const CameraProfileRecord& record = profiles[0].records[0];

    constexpr Vector3 kReferenceWhite{96.42, 100, 82.49};  // D50
    const auto known = ReadColorCheckerFile().value();
    // Six columns and four rows, in the same order as the known colours, as both are walked with
    // one index below.
    const auto patches = MeasurePreviewGrid(chart, 6, 4, 0.5, 0.5).value();
    // Only the matrix differs between the calls. The red and blue factors are those of the written
    // record each time, so the matrices are judged on equal terms.
    const auto findMeanDifference = [&](const Matrix3x3& matrix) {
        std::vector<Vector3> found, wanted;
        double brightness = 0, wantedBrightness = 0;
        for (size_t i = 0; i < known.size(); ++i) {
            const auto& means = patches[i].means;
            // Red and blue are balanced against green, which stays as measured, before the matrix
            // turns them into XYZ.
            found.push_back(MultiplyMatrix3x3Vector(
                matrix, {means[0] * record.red, double(means[1]), means[2] * record.blue}));
            wanted.push_back({known[i][0] / kReferenceWhite[0], known[i][1] / kReferenceWhite[1],
                              known[i][2] / kReferenceWhite[2]});
            // The first 18 patches are the three coloured rows. The six greys of the last row
            // alone set the common brightness.
            if (i < 18) continue;
            brightness += found[i][1];
            wantedBrightness += wanted[i][1];
        }
        double sum = 0;
        for (size_t i = 0; i < known.size(); ++i) {
            // One factor for all patches takes out the exposure of the photograph and leaves
            // differences of colour.
            for (double& value : found[i]) value *= wantedBrightness / brightness;
            const Vector3 a = LabConverter::XyzToLab(found[i]);
            const Vector3 b = LabConverter::XyzToLab(wanted[i]);
            sum += std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
        }
        return sum / double(known.size());
    };
    EXPECT_LE(findMeanDifference(record.matrix), 7);
    // What the program knows of this camera is hardly worse.
    for (const CameraProfileRecord& own : FindCameraRecords(gCurrentImage.raw))
        EXPECT_LE(findMeanDifference(own.matrix), 5);
}

}  // namespace
}  // namespace qm
