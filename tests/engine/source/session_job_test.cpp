/*
 * Makes image jobs from the settings of a frame and the picture that is open, and checks the
 * areas, sizes, profiles and masks they carry. Some tests go on to run the job and compare the
 * finished rows. MakeImageJob also goes by settings that belong to the whole program, so a test
 * stores these and opens its picture before it makes the job. Resolution tags turn the pixels of a
 * picture into inches, and the scale of the frame decides how many pixels the image gets for them.
 */
#include "engine/source/session_job.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/base/text/text_cut.h"
#include "engine/color/lab_converter.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/pipeline/descreen_scan.h"
#include "engine/pipeline/final_image.h"
#include "engine/selective/grey_conversion.h"
#include "engine/session/general_preferences.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/resolution_steps.h"
#include "engine/tone/final_tone.h"
#include "platform/base/region.h"
#include "support/data_home.h"
#include "support/grey_profile.h"
#include "support/session_end.h"
#include "support/tagged_picture.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

// Members are made before the body of the constructor runs and destroyed after that of the
// destructor. So m_home is there when the preferences are opened and still there when the session
// ends.
class SessionJobTest : public testing::Test {
 protected:
    SessionJobTest() { OpenPreferenceFile(); }
    ~SessionJobTest() override { test::EndSession(); }

    // A failed ASSERT in here leaves just this helper, and the test goes on. The size in inches
    // follows from the resolutions: 600 pixels at 300 are 2 inches. Each call overwrites the same
    // file.
    void Open(int width, int height, int xResolution = 300, int yResolution = 300) {
        TiffDirectory tags;
        tags.SetTagFromInt(kTagXResolution, xResolution);
        tags.SetTagFromInt(kTagYResolution, yResolution);
        const std::string path = m_home.Folder().File("picture.tif");
        test::WriteTaggedPicture(path, tags, width, height);
        ASSERT_TRUE(BorrowImage(path));
    }
    // The defaults come from the general settings and the frame source as they are at this moment,
    // so the tests open a picture first. Percent goes to both directions.
    static FrameSettings WholeFrame(float percent = 100) {
        FrameSettings frame;
        InitFrameSettings(frame, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        frame.scaleX = frame.scaleY = percent;
        return frame;
    }

    std::string SaveProfile(const char* name, const std::vector<uint8_t>& profile) const {
        const std::string path = m_home.Folder().File(name);
        EXPECT_TRUE(SaveFileAtomically(path, profile));
        return path;
    }
    // The whole picture that is open.
    static RowBlock MakeImage(int imageKind, int bits) {
        FrameSettings frame = WholeFrame();
        frame.imageKind = static_cast<uint8_t>(imageKind);
        frame.bitsPerChannel = static_cast<uint8_t>(bits);
        const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
        FinalImage image(job);
        RowBlock rows;
        // Failures are noted without stopping, and rows may then be empty. Callers therefore check
        // the number of rows before they look at one.
        EXPECT_EQ(image.Start(), "");
        EXPECT_EQ(image.Read(job.outputHeight, rows), "");
        return rows;
    }

    test::DataHome m_home;
};

TEST_F(SessionJobTest, FindsAreaAndSizeOfFrames) {
    Open(600, 300);  // 2 x 1 inches
    struct Case {
        const char* name;
        // In inches, as x, y, width and height, while RECT has right and bottom edges: {0.5, 0.25,
        // 1, 0.5} gives 150, 75, 450, 225 at 300 pixels an inch.
        DoubleRect rect;
        float percent = 100;
        int bits = 8;
        RECT source;
        RECT output;  // the same in the whole image
        SIZE whole;
    };
    // At 200 percent the part that begins at pixel 150 begins at 300 in the image, which is 1200
    // wide as a whole. Line art has eight pixels in a byte, so 297 columns become 296. A width of
    // 0.205 inches is 61.5 pixels, and source and output have to agree on 62. The tiniest frame
    // still gets one pixel, and a scale that is no usable number gives an image of 1 x 1.
    const Case cases[] = {
        {"whole", {0, 0, 2, 1}, 100, 8, {0, 0, 600, 300}, {0, 0, 600, 300}, {600, 300}},
        {"half size", {0, 0, 2, 1}, 50, 16, {0, 0, 600, 300}, {0, 0, 300, 150}, {300, 150}},
        {"a part, enlarged",
         {0.5, 0.25, 1, 0.5},
         200,
         8,
         {150, 75, 450, 225},
         {300, 150, 900, 450},
         {1200, 600}},
        {"line art begins and ends with bytes",
         {0, 0, 0.99, 1},
         100,
         1,
         {0, 0, 296, 300},
         {0, 0, 296, 300},
         {600, 300}},
        {"half pixels that are rounded in two ways",
         {0, 0, 0.205, 0.285},
         100.0002F,  // as after a typed resolution
         8,
         {0, 0, 62, 86},
         {0, 0, 62, 86},
         {600, 300}},
        {"hardly anything",
         {1.999, 0.999, 0.001, 0.001},
         2,
         8,
         {599, 299, 600, 300},
         {11, 5, 12, 6},
         {12, 6}},
        {"no number, from a damaged record",
         {0, 0, 2, 1},
         NAN,
         8,
         {0, 0, 600, 300},
         {0, 0, 1, 1},
         {1, 1}},
        {"far too large a number, too",
         {0, 0, 2, 1},
         3e38f,
         8,
         {0, 0, 600, 300},
         {0, 0, 1, 1},
         {1, 1}},
    };
    for (const Case& c : cases) {
        FrameSettings frame = WholeFrame(c.percent);
        frame.frameRect = c.rect;
        frame.bitsPerChannel = static_cast<uint8_t>(c.bits);
        const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
        EXPECT_EQ(job.source.area, c.source) << c.name;
        EXPECT_EQ(job.frameArea, c.output) << c.name;
        EXPECT_EQ(job.outputWidth, c.output.right - c.output.left) << c.name;
        EXPECT_EQ(job.outputHeight, c.output.bottom - c.output.top) << c.name;
        EXPECT_EQ(job.wholeSize.cx, c.whole.cx) << c.name;
        EXPECT_EQ(job.wholeSize.cy, c.whole.cy) << c.name;
        EXPECT_EQ(job.wholeInches, 2) << c.name;
        EXPECT_EQ(job.frame.outputWidth, job.outputWidth) << c.name;
    }
}

TEST_F(SessionJobTest, KeepsTheProportionsOfUnevenResolutions) {
    // Both are 2 x 1 inches.
    Open(600, 150, 300, 150);
    // Rows are doubled here, from 150 to 300, to have 300 pixels an inch both ways. Below, the 300
    // rows are halved, so the resolution across decides and not the finer one.
    EXPECT_EQ(MakeImageJob(WholeFrame(), ImagePurpose::Output).outputHeight, 300);
    Open(300, 300, 150, 300);
    const ImageJob job = MakeImageJob(WholeFrame(), ImagePurpose::Output);
    EXPECT_EQ(job.outputWidth, 300);
    EXPECT_EQ(job.outputHeight, 150);
}

TEST_F(SessionJobTest, TellsWhenAnImageIsTooLarge) {
    Open(8000, 2, 72, 72);
    FrameSettings frame = WholeFrame(1000);
    // 8000 pixels at 1000 percent would be 80,000. ChooseResolutionSteps turns that down, but the
    // job still states the full size instead of cutting it.
    EXPECT_FALSE(ChooseResolutionSteps(frame));
    EXPECT_EQ(MakeImageJob(frame, ImagePurpose::Output).outputWidth, 80000);
    // A part of it is possible, and keeps its place.
    frame.frameRect.x = 7000 / 72.0;
    // 100 pixels of the picture become 1000. The place is counted in the whole image, so pixel
    // 7000 is found at 70,000 although the whole is too large.
    frame.frameRect.width = 100 / 72.0;
    const ImageJob part = MakeImageJob(frame, ImagePurpose::Output);
    EXPECT_EQ(part.outputWidth, 1000);
    EXPECT_EQ(part.frameArea.left, 70000);
}

// Masks are placed by the one, pixels by the other.
TEST_F(SessionJobTest, PlacesTheImageWhereItsPixelsLie) {
    Open(600, 300);
    FrameSettings frame = WholeFrame();
    for (int i = 0; i < 200; ++i) {
        // At 300 pixels an inch, i / 600 inches are i / 2 pixels, so each odd i begins on a half
        // pixel. At 100 percent both areas have to round it to the same side.
        frame.frameRect = {i / 600.0, 0, 0.2, 0.2};  // half pixels
        const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
        ASSERT_EQ(job.frameArea.left, job.source.area.left) << i;
    }
}

TEST_F(SessionJobTest, PreviewsHaveTheirOwnSize) {
    Open(600, 300);
    FrameSettings frame = WholeFrame();
    frame.frameRect = {1, 0, 1, 1};
    // The size is that of the frame, not of the whole picture: 100 pixels for the right inch make
    // the whole 200 wide, and the frame starts at 100.
    const ImageJob job = MakeImageJob(frame, ImagePurpose::Preview, SIZE{100, 100});
    EXPECT_EQ(job.outputWidth, 100);
    EXPECT_EQ(job.source.area, (RECT{300, 0, 600, 300}));
    EXPECT_EQ(job.frameArea, (RECT{100, 0, 200, 100}));
    EXPECT_EQ(job.wholeSize.cx, 200);
}

TEST_F(SessionJobTest, ReadsPrintsWithAllTheirPixelsForDescreening) {
    Open(1200, 600, 600, 600);
    FrameSettings frame = WholeFrame(50);
    EXPECT_EQ(MakeImageJob(frame, ImagePurpose::Output).descreenResolution, 0);
    ChooseSharpenMode(frame, SharpenMode::Descreen);
    // The image is 600 wide, but a print that is to be descreened has to be read with all 1200
    // pixels and is made smaller afterwards. A preview is read at its own 400 and isn't
    // descreened.
    const struct {
        ImagePurpose purpose;
        std::optional<SIZE> size;
        int resolution, scanWidth;
    } cases[] = {{ImagePurpose::Output, {}, 600, 1200},
                 {ImagePurpose::Preview, SIZE{400, 200}, 0, 400}};
    for (const auto& [purpose, size, resolution, scanWidth] : cases) {
        const ImageJob job = MakeImageJob(frame, purpose, size);
        EXPECT_EQ(job.descreenResolution, resolution);
        EXPECT_EQ(job.outputWidth, size ? size->cx : 600);
        EXPECT_EQ(MakeScanJob(job).outputWidth, scanWidth);
    }
    EXPECT_EQ(MakeImageJob(frame, ImagePurpose::Output).frame.screenFrequency, 133);
}

TEST_F(SessionJobTest, LeavesPicturesThatAreTooCoarseForAScreen) {
    Open(600, 300, 72, 72);
    FrameSettings frame = WholeFrame();
    // At 72 pixels an inch the descreening part of a mode is dropped and the rest is kept:
    // UsmDescreen leaves Usm, the others leave no filter. The change shows in the frame of the
    // job.
    for (const auto& [chosen, used] : {std::pair(SharpenMode::Descreen, SharpenMode::NoFilter),
                                       {SharpenMode::UsmDescreen, SharpenMode::Usm},
                                       {SharpenMode::AutoDescreen, SharpenMode::NoFilter}}) {
        ChooseSharpenMode(frame, chosen);
        const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
        EXPECT_EQ(job.descreenResolution, 0);
        EXPECT_EQ(GetSharpenMode(job.frame), used);
    }
}

TEST_F(SessionJobTest, CarriesTheMasksOfTheFrame) {
    Open(600, 300);
    // The left half of an image that is 10 x 10 wide.
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 128, "left", {Region(RECT{0, 0, 5, 10}), {0, 0, 10, 10}}));
    FrameSettings frame = WholeFrame(50);
    frame.colorLayers[0].maskName = {'l', 'e', 'f', 't'};
    const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
    ASSERT_TRUE(job.masks.contains("left"));
    // At 50 percent the image is 300 x 150. The mask covered 5 of 10 columns and all rows, so it
    // grows from 5 x 10 to 150 x 150.
    EXPECT_EQ(job.masks.at("left")->Bounds(), (RECT{0, 0, 150, 150}));
}

TEST_F(SessionJobTest, MatchesColorsAsThePersonChose) {
    const std::string working =
        SaveProfile("working.icc", GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes());
    const std::string input =
        SaveProfile("input.icc", GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes());
    StoreText(WritableGeneralSettings().cmsProfileInternal, working);
    StoreText(WritableGeneralSettings().cmsProfileScanR, input);
    const ColorProfile inputProfile(input);
    // Mode 2 falls back to 1 in the job when there is nothing to convert, either because no
    // profile is assigned or because it is the working profile itself. Modes 3 and 4 stay as
    // chosen, and 3 gets no transform here.
    const struct {
        const char* name;
        uint16_t mode;
        ImageProfileKind kind;
        ColorProfile profile;
        bool converts;
        uint16_t modeOfJob;
    } cases[] = {
        {"the input profile", 2, ImageProfileKind::kFile, inputProfile, true, 2},
        {"none, though there is an input profile", 2, ImageProfileKind::kNone, {}, false, 1},
        {"the working space", 2, ImageProfileKind::kFile, ColorProfile(working), false, 1},
        {"another file for an untagged picture", 4, ImageProfileKind::kFile, inputProfile, true, 4},
        {"calibration", 3, ImageProfileKind::kNone, {}, false, 3},
    };
    Open(40, 30);
    for (const auto& c : cases) {
        WritableGeneralSettings().cmsInputToInternal = c.mode;
        SetAssignedInputProfile(c.profile, c.kind);
        const ImageJob job = MakeImageJob(WholeFrame(), ImagePurpose::Output);
        EXPECT_EQ(job.assignedTransform != nullptr, c.converts) << c.name;
        EXPECT_EQ(job.settings.cmsInputToInternal, c.modeOfJob) << c.name;
    }
}

// Such an image would have other colours than the profile in its file says.
TEST_F(SessionJobTest, RefusesColorsWhoseProfilesAreGone) {
    const std::string profile =
        SaveProfile("some.icc", GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes());
    const std::string gone = m_home.Folder().File("gone.icc");
    const std::string none;
    IccProfile empty;  // it can be read, but has no curves
    empty.header.deviceClass = kDisplayClass;
    empty.header.colorSpace = kRgbSpace;
    empty.header.connectionSpace = kXyzSpace;
    empty.SetElement(IccSignature("wtpt"), BuildXyzElement(kD50White));
    const std::string useless = SaveProfile("useless.icc", empty.Serialize());
    // A missing working profile stops RGB output. A missing input profile matters just when the
    // settings ask for profile input, and so does one that can be read but not used. The strings
    // are references and must outlive the table.
    const struct {
        const std::string& working;
        const std::string& input;
        uint16_t output;
        bool isPossible;
        uint16_t inputMode = kEmbeddedInput;
    } cases[] = {
        {profile, profile, kProfileOutput, true},
        {profile, gone, kProfileOutput, true},
        {gone, profile, kRgbOutput, false},
        {profile, gone, kRgbOutput, true},
        {profile, gone, kRgbOutput, false, kProfileInput},
        {profile, profile, kRgbOutput, true, kProfileInput},
        {profile, none, kRgbOutput, true, kProfileInput},
        {profile, useless, kRgbOutput, false, kProfileInput},
    };
    Open(40, 30);
    for (const auto& c : cases) {
        StoreText(WritableGeneralSettings().cmsProfileInternal, c.working);
        StoreText(WritableGeneralSettings().cmsProfileScanR, c.input);
        StoreText(WritableGeneralSettings().cmsProfilePrinter, profile);
        WritableGeneralSettings().cmsInternalToOutput = c.output;
        WritableGeneralSettings().cmsInputToInternal = c.inputMode;
        // Takes the settings, so it comes after they are stored and before the job is made.
        SetCurrentImageProfiles(gGeneralSettings);
        FrameSettings frame = WholeFrame();
        frame.imageKind = kColorImageKind;
        const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
        // FindOutputObstacle returns text about what stands in the way, and none if the image can
        // be made.
        EXPECT_EQ(FindOutputObstacle(job).empty(), c.isPossible)
            << c.working << ", " << c.input << ", " << c.output << ", " << c.inputMode;
    }

    // Grey images have a profile of their own, and one that is named but missing stops them
    // whether the picture has colours or not. With a grey profile in place, a missing input
    // profile stops colour pictures but not grey ones. Line art of one bit passes without either.
    const struct {
        const std::string& grey;
        const std::string& input;
        int pictureChannels;
        bool isPossible;
        uint8_t bits = 8;
    } greyCases[] = {
        {profile, profile, 3, true}, {gone, profile, 3, false}, {gone, profile, 1, false},
        {profile, gone, 3, false},   {profile, gone, 1, true},  {none, gone, 3, true},
        {gone, gone, 3, true, 1},
    };
    StoreText(WritableGeneralSettings().cmsProfileInternal, profile);
    WritableGeneralSettings().cmsInternalToOutput = kRgbOutput;
    WritableGeneralSettings().cmsInputToInternal = kProfileInput;
    for (const auto& c : greyCases) {
        StoreText(WritableGeneralSettings().cmsProfileGrey, c.grey);
        StoreText(WritableGeneralSettings().cmsProfileScanR, c.input);
        const std::string picture = m_home.Folder().File("grey.tif");
        test::WriteTiff(picture, test::TestPicture(40, 30, c.pictureChannels, 8));
        ASSERT_TRUE(BorrowImage(picture));
        FrameSettings frame = WholeFrame();
        frame.imageKind = c.bits == 1 ? 1 : 0;
        frame.bitsPerChannel = c.bits;
        EXPECT_EQ(FindOutputObstacle(MakeImageJob(frame, ImagePurpose::Output)).empty(),
                  c.isPossible)
            << c.grey << ", " << c.input << ", " << c.pictureChannels << ", " << int(c.bits);
    }
}

TEST_F(SessionJobTest, ConvertsToTheProfileOfGreyImages) {
    const std::string path =
        SaveProfile("grey.icc", GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes());
    StoreText(WritableGeneralSettings().cmsProfileGrey, path);
    const std::string working =
        SaveProfile("working.icc", GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes());
    StoreText(WritableGeneralSettings().cmsProfileInternal, working);
    WritableGeneralSettings().cmsInputToInternal = 2;
    Open(40, 30);
    SetAssignedInputProfile(ColorProfile(working), ImageProfileKind::kFile);
    // The assigned profile is the working profile, so a colour image needs no transform. A grey
    // image goes to the other profile, stored for grey, and does need one.
    FrameSettings frame = WholeFrame();
    EXPECT_FALSE(MakeImageJob(frame, ImagePurpose::Output).assignedTransform);
    frame.imageKind = 0;
    EXPECT_TRUE(MakeImageJob(frame, ImagePurpose::Output).assignedTransform);
}

TEST_F(SessionJobTest, TakesTheTransferFunctionOfScansAlone) {
    std::vector<uint16_t> values(256);
    // Falls from 65535 to 0, since 255 * 257 is 65535. Entry 1 is 65278, which can't be confused
    // with a table that was left at zero.
    for (size_t i = 0; i < values.size(); ++i) values[i] = static_cast<uint16_t>(65535 - 257 * i);
    TiffDirectory tags;
    tags.SetTagShorts(kTagTransferFunction, values);
    for (const bool isScan : {false, true}) {
        const std::string path = m_home.Folder().File(isScan ? "scan.dt" : "scan.tif");
        test::WriteTaggedPicture(path, tags, 40, 30);
        ASSERT_TRUE(BorrowImage(path));
        const TonePicture picture =
            DescribeTonePicture(MakeImageJob(WholeFrame(), ImagePurpose::Output).source);
        std::vector<uint16_t> table(256);
        // The function may be missing, so it is tested before it is called. The table then keeps
        // its zeros, which is what entry 1 shows for the plain picture.
        ASSERT_EQ(picture.readTransferFunction && picture.readTransferFunction(table, 65536, 0),
                  isScan);
        EXPECT_EQ(table[1], isScan ? 65535 - 257 : 0);
    }
}

TEST_F(SessionJobTest, MatchesPicturesByTheirOwnProfiles) {
    const auto makeRgb = [](float gamma) {
        return BuildRgbProfile("RGB", {.gamma = gamma}).Serialize();
    };
    const std::vector<uint8_t> rgb = makeRgb(1.5f);
    const std::vector<uint8_t> grey = test::MakeGreyProfile(1.5);
    std::vector<uint8_t> damaged = rgb;
    damaged.resize(200);
    StoreText(WritableGeneralSettings().cmsProfileInternal, SaveProfile("working.icc", makeRgb(2)));
    const std::string greyPath = SaveProfile("grey.icc", test::MakeGreyProfile(1));

    constexpr int kGreyKind = 0;
    const struct {
        const char* name;
        int channels;
        const std::vector<uint8_t>& profile;
        int imageKind;
        // The level of the picture is raised to 1.5 to get light, and light to the inverse of the
        // gamma of the image, 2 for the working profile or 1 for grey. The middle level of 127
        // becomes 151 with 1.5 / 2 and about 90 with 1.5. A 1 means that the profile of the
        // picture isn't applied.
        double gamma;  // between the levels of the picture and those of the image
        bool isRedAlone = false;
        uint8_t filter = 0;
        bool hasGreyProfile = true;
    } cases[] = {
        {"colour", 3, rgb, kColorImageKind, 1.5 / 2},
        {"colour of a grey picture", 1, grey, kColorImageKind, 1.5 / 2},
        {"colour with a profile for grey", 3, grey, kColorImageKind, 1},
        {"colour with a profile for Lab", 3, *GetLabProfile().GetMemory(), kColorImageKind, 1},
        {"colour with a damaged profile", 3, damaged, kColorImageKind, 1},
        {"grey", 1, grey, kGreyKind, 1.5},
        {"grey of a colour picture", 3, rgb, kGreyKind, 1.5},
        {"grey of its red", 3, rgb, kGreyKind, 1.5, true},
        {"grey behind a red filter", 3, rgb, kGreyKind, 1.5, true, 1},
        {"grey of a grey picture behind a filter", 1, grey, kGreyKind, 1.5, false, 2},
        {"grey without a profile", 1, grey, kGreyKind, 1.5 / 2, false, 0, false},
        {"grey of a colour picture, without", 3, rgb, kGreyKind, 1.5 / 2, false, 0, false},
        {"grey of its red, without", 3, rgb, kGreyKind, 1.5 / 2, true, 0, false},
    };
    for (const auto& c : cases) {
        WritableGreyConversionSettings() = {};
        StoreText(WritableGeneralSettings().cmsProfileGrey, c.hasGreyProfile ? greyPath : "");
        WritableGeneralSettings().specialColourFilter = c.filter;
        if (c.isRedAlone) {
            WritableGreyConversionSettings().mode = kWeightedGrey;
            // Red has the middle level in these pictures and green is black. When a filter is
            // chosen too, the weights below point to green, so the right level shows that they
            // were passed over.
            WritableGreyConversionSettings().weights = {1, 0, 0};
            // A filter counts before the mixture.
            if (c.filter != 0) WritableGreyConversionSettings().weights = {0, 1, 0};
        }
        // Comes after the settings are changed and before an image is made from them.
        PrepareGreyConversion();
        for (const int bits : {8, 16}) {
            test::TestPicture picture(4, 4, c.channels, bits);
            const int full = bits == 8 ? 255 : 65535;
            std::ranges::fill(picture.samples, full / 2);
            for (size_t i = 0; c.isRedAlone && i < picture.samples.size(); ++i) {
                if (i % 3 != 0) picture.samples[i] = 0;
            }
            picture.profile = c.profile;
            const std::string path = m_home.Folder().File("tagged.tif");
            test::WriteTiff(path, picture);
            ASSERT_TRUE(BorrowImage(path));
            const RowBlock rows = MakeImage(c.imageKind, bits);
            ASSERT_EQ(rows.Count(), 4) << c.name;
            const int level =
                bits == 8 ? rows.As<uint8_t>().At(0, 0) : rows.As<uint16_t>().At(0, 0);
            const double expected = std::pow(double(full / 2) / full, c.gamma);
            EXPECT_NEAR(level / double(full), expected, 0.003) << c.name << ", " << bits << " bits";
        }
    }
    // These settings are shared, so later tests get the defaults back.
    WritableGreyConversionSettings() = {};
    PrepareGreyConversion();
}

TEST_F(SessionJobTest, MakesLabOfWhatTheWorkingProfileSays) {
    // Levels that are proportional to lightness.
    std::vector<uint16_t> even(1024);
    // Entry i stands for a lightness of i / 10.23, so 0 to 1023 covers 0 to 100. Index 1 picks Y,
    // the light itself, which is scaled to 16 bits.
    for (size_t i = 0; i < even.size(); ++i) {
        const double light = LabConverter::LabToXyz({i / 10.23, 0, 0})[1];
        even[i] = static_cast<uint16_t>(std::lround(light * 65535));
    }
    const WorkingSpace space{.gamma = 1.8f, .white = {0.3457f, 0.3585f}};
    const struct {
        const char* name;
        IccProfile working;
        Vector3 lab;  // of the levels 153, 102, 51, worked out by a script
    } cases[] = {
        {"gamma 1.8", BuildRgbProfile("RGB", space), {56.38, 17.35, 35.08}},
        {"no gamma", BuildRgbProfile("RGB", space, even), {46.41, 19.93, 32.65}},
    };
    WritableGeneralSettings().cmsInternalToOutput = kLabOutput;
    for (const auto& [name, working, lab] : cases) {
        StoreText(WritableGeneralSettings().cmsProfileInternal,
                  SaveProfile(name, working.Serialize()));
        // Goes by the path stored just before, so the order of the two matters.
        LoadWorkingSpaceFromProfile(WritableGeneralSettings());
        for (const int bits : {8, 16}) {
            test::TestPicture picture(4, 4, 3, bits);
            // Red, green and blue are 153, 102 and 51. For 16 bits they are multiplied by 257, as
            // 255 * 257 is 65535, so both depths show the same brown.
            for (size_t i = 0; i < picture.samples.size(); ++i)
                picture.samples[i] =
                    static_cast<uint16_t>((3 - i % 3) * 51 * (bits == 8 ? 1 : 257));
            const std::string path = m_home.Folder().File("brown.tif");
            test::WriteTiff(path, picture);
            ASSERT_TRUE(BorrowImage(path));
            const RowBlock rows = MakeImage(kColorImageKind, bits);
            ASSERT_EQ(rows.Count(), 4) << name;
            for (int plane = 0; plane < 3; ++plane) {
                // Lightness fills the whole range, and the other two planes are shifted so that
                // negative values fit: by 128 here and by 127 at 16 bits. Rounding to whole steps
                // alone can be off by 0.5, hence the wide 0.6.
                if (bits == 8) {
                    const int level = rows.As<uint8_t>().At(3, 3, plane);
                    EXPECT_NEAR(plane == 0 ? level / 2.55 : level - 128, lab[plane], 0.6) << name;
                } else {
                    const int level = rows.As<uint16_t>().At(3, 3, plane);
                    EXPECT_NEAR(plane == 0 ? level / 655.35 : level / kDeepLabStep - 127,
                                lab[plane], 0.05)
                        << name;
                }
            }
        }
    }
}

// From a file to finished rows with the preferences of a new user.
TEST_F(SessionJobTest, LeavesUntaggedPicturesAsTheyAre) {
    LoadGeneralPreferences({});
    const struct {
        int channels;
        int bits;
    } cases[] = {{3, 8}, {3, 16}, {1, 8}, {1, 16}};
    for (const auto& [channels, bits] : cases) {
        test::TestPicture picture(37, 29, channels, bits);
        // Multiplying by an odd number scatters the levels: at 8 bits samples 1 and 2 are 158 and
        // 60. At 16 bits the low half of the product doesn't repeat within the 3219 samples of the
        // larger picture, so pixels or channels that change places would be noticed.
        for (size_t i = 0; i < picture.samples.size(); ++i)
            picture.samples[i] =
                static_cast<uint16_t>(i * 40503 >> (bits == 8 ? 8 : 0)) & (bits == 8 ? 255 : 65535);
        const std::string path = m_home.Folder().File("untagged.tif");
        test::WriteTiff(path, picture);
        ASSERT_TRUE(BorrowImage(path));
        const RowBlock rows = MakeImage(channels == 3 ? kColorImageKind : 0, bits);
        ASSERT_EQ(rows.Count(), picture.height);
        int different = 0;
        for (int32_t y = 0; y < picture.height; ++y) {
            for (int32_t x = 0; x < picture.width; ++x) {
                for (int c = 0; c < channels; ++c) {
                    const int sample = bits == 16 ? rows.As<uint16_t>().At(x, y, c)
                                                  : rows.As<uint8_t>().At(x, y, c);
                    different += sample != picture.At(x, y, c);
                }
            }
        }
        EXPECT_EQ(different, 0) << channels << " channels of " << bits << " bits";
    }
}

}  // namespace
}  // namespace qm
