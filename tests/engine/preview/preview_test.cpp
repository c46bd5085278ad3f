/*
 * Compares what the preview shows on screen with what the finished image of the same frame
 * contains, mostly within a tolerance of two levels of 255. The fixture's Open() writes a small
 * TIFF into a temporary data folder, opens it and resets the current frame to neutral. A test then
 * changes that frame or the global settings, calls ShowPreview() or UpdatePreview(), and reads
 * pixels from PreviewDisplay(). MakeFinalImage() renders the same frame through the output path
 * and brings it to 8 bits, so that both can be compared. Settings, frame list and current image
 * are global, so a test that loops over cases has to put them back itself. Further tests cover
 * zooming, stored copies, interrupted reading, damaged files and measuring under the pointer.
 */
#include "engine/preview/preview.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <thread>

#include "engine/base/alerts.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_thumbnail.h"
#include "engine/formats/image_writer.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/frames/dust_settings.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/image/image_error.h"
#include "engine/pipeline/final_image.h"
#include "engine/preview/sharpen_patch.h"
#include "engine/preview/stored_preview.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/session/general_preferences.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/preview_files.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/session_job.h"
#include "engine/source/session_view.h"
#include "platform/base/files.h"
#include "support/alert_list.h"
#include "support/data_home.h"
#include "support/finished_picture.h"
#include "support/made_itp_file.h"
#include "support/printed_page.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

using test::TestPicture;

// With 48 pixels each, the 8 patches make 384 pixels a side, which is 1.28 inches at 300 pixels an
// inch. In a preview of 200 pixels a patch covers 25, and several tests count on that.
constexpr int kPatches = 8;  // along each side
constexpr int kPatchSide = 48;

// Patches of many colours, each of one value.
TestPicture MakePatches(int bits) {
    TestPicture picture(kPatches * kPatchSide, kPatches * kPatchSide, 3, bits);
    // In 16 bits the largest product, 3 * 65535, still fits an int, so the multiplications come
    // before the divisions to keep precision.
    const int range = bits == 16 ? 65535 : 255;
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            // Patches are numbered row by row. The number is then read as three digits of base 4,
            // one for each channel, which gives 64 different colours. With 8 bits red takes 0, 85,
            // 170 and 255, green 12, 87, 162 and 237, blue 0, 79, 159 and 239.
            const int patch = y / kPatchSide * kPatches + x / kPatchSide;
            picture.At(x, y, 0) = static_cast<uint16_t>(patch % 4 * range / 3);
            picture.At(x, y, 1) = static_cast<uint16_t>(patch / 4 % 4 * range / 3.4 + range / 20);
            picture.At(x, y, 2) = static_cast<uint16_t>(patch / 16 * range / 3.2);
        }
    }
    return picture;
}

// Stands in for the window and notes the areas that the preview reports as changed. A test that
// counts them clears the list first, since showing the preview reports areas too.
struct View : SessionView {
    void PreviewChanged(const RECT& area) override { changed.push_back(area); }
    std::vector<RECT> changed;
};

// Gives each test its own data folder, view and preference file, with alerts suppressed. The
// destructor closes the image while the view is still installed, and puts the old view back before
// m_view is destroyed.
class PreviewTest : public testing::Test {
 protected:
    PreviewTest() : m_oldView(InstallSessionView(&m_view)) {
        OpenPreferenceFile();
        SuppressAlerts(true);
    }
    ~PreviewTest() override {
        CloseCurrentImage();
        SuppressAlerts(false);
        test::EndSession();
        InstallSessionView(m_oldView);
    }

    // Replaces the current image and leaves one neutral frame, so it can be called again within a
    // test to start the next case. It doesn't reset the global settings. A failed assertion leaves
    // only this function, not the test that called it.
    void Open(const TestPicture& picture, SIZE preview, int resolution = 300) {
        m_path = m_home.Folder().File("picture.tif");
        test::WriteTiff(m_path, picture, resolution);
        ASSERT_TRUE(SourceOpenImage(m_path));
        SetPreviewSize(preview);
        // The list is emptied first so that no frame of the picture before survives.
        // CurrentFrame() has to supply an entry again, as tests use gFrameList.front() right after
        // Open().
        gFrameList.clear();
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
    }

    // The order of these members matters: the folder is destroyed last, and m_view stands before
    // m_oldView because the initialiser of the latter installs it.
    test::DataHome m_home;
    View m_view;
    SessionView* m_oldView;
    std::string m_path;
};

// Rows with a single plane yield the same value three times, so a grey output can be compared with
// the preview in colour.
std::array<int, 3> ColorOf(const Rows<const uint8_t>& rows, int32_t x, int32_t y) {
    const auto at = [&](int plane) { return int{rows.At(x, y, rows.planes > 1 ? plane : 0)}; };
    return {at(0), at(1), at(2)};
}

// The finished image of the current frame with 8 bits a sample.
RowBlock MakeFinalImage() {
    const ImageJob job = MakeImageJob(CurrentFrame(), ImagePurpose::Output);
    FinalImage image(job);
    EXPECT_EQ(image.Start(), "");
    RowBlock rows;
    // The whole height is asked for at once, so a single read has to deliver the complete image.
    EXPECT_EQ(image.Read(job.outputHeight, rows), "");
    // Only images of 16 bits and of 1 bit need the conversion below.
    if (job.frame.bitsPerChannel == 8) return rows;
    RowBlock bytes;
    bytes.Reset(job.outputWidth, job.outputHeight, rows.Planes(), 1);
    for (int32_t y = 0; y < bytes.Count(); ++y) {
        for (int32_t x = 0; x < bytes.Width(); ++x) {
            for (int plane = 0; plane < bytes.Planes(); ++plane) {
                uint8_t& sample = bytes.As<uint8_t>().At(x, y, plane);
                // Dividing by 257 maps 65535 to 255 exactly, and 32768 to 128 after rounding. With
                // 1 bit, eight pixels share a byte, the leftmost in the highest bit, and a set bit
                // is black: pixel 10 is found in byte 1 under the mask 128 >> 2, which is 32.
                sample = job.frame.bitsPerChannel == 16
                             ? uint8_t(std::lround(rows.As<uint16_t>().At(x, y, plane) / 257.0))
                         : rows.As<uint8_t>().At(x / 8, y) & 128 >> x % 8 ? 0
                                                                          : 255;
            }
        }
    }
    return bytes;
}

// Compares the middle of each patch, where scaling can't mix in the colours of its neighbours.
// Only the largest difference is reported, with its patch and channel, so a failure gives one
// message instead of up to 192.
void ExpectSameLook(const std::string& name) {
    const RowBlock image = MakeFinalImage();
    const Rows<const uint8_t> preview = GetDibRows(PreviewDisplay());
    ASSERT_GT(preview.count, 0);
    int worst = 0;
    std::string place;
    for (int patch = 0; patch < kPatches * kPatches; ++patch) {
        // Places are fractions of the side because the two images differ in size. Patch 9 lies at
        // 1.5 / 8 = 0.1875, which is pixel 72 of an output of 384 and pixel 37 of a preview of
        // 200.
        const double x = (patch % kPatches + 0.5) / kPatches;
        const double y = (patch / kPatches + 0.5) / kPatches;
        const auto written =
            ColorOf(image.As<uint8_t>(), int(x * image.Width()), int(y * image.Count()));
        const auto shown = ColorOf(preview, int(x * preview.width), int(y * preview.count));
        for (int c = 0; c < 3; ++c) {
            if (std::abs(written[c] - shown[c]) <= worst) continue;
            worst = std::abs(written[c] - shown[c]);
            place = "patch " + std::to_string(patch) + " channel " + std::to_string(c) + ": " +
                    std::to_string(written[c]) + " is shown as " + std::to_string(shown[c]);
        }
    }
    EXPECT_LE(worst, 2) << name << ", " << place;
}

using Change = std::function<void(FrameSettings&)>;
// A named change to the settings. It gets the frame, but some cases ignore it and change the
// global settings instead, which nobody puts back for them.
struct Correction {
    const char* name;
    Change change;
};

// The order and the names are relied on elsewhere: one test takes the first entry as its
// gradation, another leaves out "contrast optimisation" by its name. The changes only assign fixed
// values, so applying one twice does no harm.
const std::vector<Correction>& Corrections() {
    static const std::vector<Correction> kCorrections{
        {"gradation",
         [](FrameSettings& frame) {
             for (int c = 0; c < 4; ++c) frame.toneBlocks[c].outputs[3] = 150;
             // The channels get different changes, so that a mix-up of red, green and blue would
             // show.
             frame.toneBlocks[kRedTone].shadowPoint = 12;
             frame.toneBlocks[kBlueTone].highlightPoint = 230;
             frame.toneBlocks[kGreenTone].contrast = 15;
         }},
        {"saturation", [](FrameSettings& frame) { frame.pictureSaturation = 25; }},
        {"hues", [](FrameSettings& frame) { frame.globalColorValues = {10, -20, 30, 0, 5, 50}; }},
        {"layers",
         [](FrameSettings& frame) {
             // Two layers of different forms are active at once, so the second works on colours
             // that the first has already changed.
             frame.colorLayerCount = 2;
             for (int i = 0; i < 2; ++i) {
                 frame.colorLayers[i].enabled = 1;
                 frame.colorLayers[i].form = i == 0 ? kSixColors : kTwelveColors;
                 frame.colorLayers[i].sixColorTable[7] = 30;
                 frame.colorLayers[i].twelveColorTable[13] = -40;
             }
         }},
        {"contrast optimisation",
         [](FrameSettings& frame) {
             frame.contrastOptimisationOn = 1;
             frame.contrastStrength = 50;
             frame.contrastShadowWidth = 25;
             frame.contrastSaturation = 25;
         }},
    };
    return kCorrections;
}

// Goes through the corrections one by one, then all together, then with colour profiles, and at
// last in grey, for pictures of 8 and 16 bits.
TEST_F(PreviewTest, ShowsWhatIsWritten) {
    for (const int bits : {8, 16}) {
        Open(MakePatches(bits), {200, 200});
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
        const FrameSettings neutral = CurrentFrame();
        const std::string depth = std::to_string(bits) + " bits, ";
        ExpectSameLook(depth + "no correction");
        for (const Correction& correction : Corrections()) {
            // Starts from the neutral frame again, so that a failure belongs to the one correction
            // that is named.
            CurrentFrame() = neutral;
            correction.change(CurrentFrame());
            UpdatePreview(CurrentFrame());
            ExpectSameLook(depth + correction.name);
        }
        // The frame still holds the last correction of the loop above. The others are added to it
        // here, and the last is merely set again.
        for (const Correction& correction : Corrections()) correction.change(CurrentFrame());
        for (const int frameBits : {8, 16}) {
            CurrentFrame().bitsPerChannel = static_cast<uint8_t>(frameBits);
            UpdatePreview(CurrentFrame());
            ExpectSameLook(depth + "all corrections, delivered with " + std::to_string(frameBits));
        }
        const std::string working = m_home.Folder().File("working.icc");
        // The working space differs from the sRGB profile assigned to the picture. With equal
        // profiles a forgotten conversion would go unnoticed.
        SaveFileAtomically(working, GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes());
        StoreText(WritableGeneralSettings().cmsProfileInternal, working);
        SetAssignedInputProfile(GetStandardProfile(StandardSpace::kSrgb), ImageProfileKind::kFile);
        // Without a transform both sides could agree simply because neither converts anything.
        EXPECT_TRUE(GetAssignedProfileTransform());
        UpdatePreview(CurrentFrame());
        ExpectSameLook(depth + "all corrections and a profile");

        // Profile and settings are global. They have to go before the grey cases and before the
        // next depth, which would otherwise be shown through them as well.
        WritableGeneralSettings() = {};
        SetAssignedInputProfile({}, ImageProfileKind::kNone);

        CurrentFrame() = neutral;
        for (const int frameBits : {1, 8}) {
            // Kind 0 delivers one grey plane. With 1 bit the output knows only 0 and 255, so the
            // preview has to decide for the same side in each patch.
            CurrentFrame().imageKind = 0;
            CurrentFrame().bitsPerChannel = static_cast<uint8_t>(frameBits);
            CurrentFrame().toneBlocks[kMasterTone].shadowPoint = 20;
            UpdatePreview(CurrentFrame());
            ExpectSameLook(depth + "grey with " + std::to_string(frameBits));
        }
    }
}

// Large files get a second, small picture of 8 bits, from which a deep one can't be shown.
TEST_F(PreviewTest, ShowsLargeDeepPicturesThatItWrote) {
    const std::string path = m_home.Folder().File("large.tif");
    // Open() writes its file through test::WriteTiff. Here the engine's own writer has to make the
    // file, so the steps of Open() are repeated around it.
    test::FinishedPicture picture({4000, 2600, PixelKind::Rgb, 16});
    WriteRequest request;
    request.path = path;
    ASSERT_EQ(CreateImageWriter(WriterKind::Tiff)->Write(picture, request).problem, "");
    ASSERT_TRUE(SourceOpenImage(path));
    SetPreviewSize({800, 600});
    gFrameList.clear();
    InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    // The preview must come from the 16-bit picture. Had it been taken from the small 8-bit one,
    // it would still look plausible, but it wouldn't be deep.
    EXPECT_TRUE(CurrentPreviewPicture().IsDeep());
}

// The frame covers the left half, so x = 10 lies inside and x = 90 outside. Both started with the
// same colour and have to stay equal after the conversion to the working space.
TEST_F(PreviewTest, ShowsSurroundingsInTheColorsOfFrames) {
    const std::string working = m_home.Folder().File("working.icc");
    SaveFileAtomically(working, GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes());
    for (const int bits : {8, 16}) {
        TestPicture picture(100, 50, 3, bits);
        for (int32_t i = 0; i < 100 * 50; ++i) {
            // The same red at either depth: 200 with 8 bits, 200 << 8 = 51200 with 16.
            picture.At(i % 100, i / 100, 0) = static_cast<uint16_t>(200 << (bits - 8));
        }
        Open(picture, {100, 50});
        StoreText(WritableGeneralSettings().cmsProfileInternal, working);
        SetAssignedInputProfile(GetStandardProfile(StandardSpace::kSrgb), ImageProfileKind::kFile);
        WritableGeneralSettings().generalPreviewLight = static_cast<int16_t>(PreviewLight::kOff);
        CurrentFrame().frameRect.width /= 2;
        // A frame that isn't turned has the same rectangle in both fields, so a change to one has
        // to be carried over to the other.
        CurrentFrame().unrotatedRect = CurrentFrame().frameRect;
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
        // These rows are taken once and read again after UpdatePreview(), which therefore has to
        // draw into the same bitmap rather than replace it.
        const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
        // Red 200 of sRGB becomes a smaller number in the wider space. The limit of 190 proves
        // that a conversion took place, which the comparison of the two halves alone couldn't.
        EXPECT_LT(ColorOf(shown, 10, 25)[0], 190) << "converted to the working space";
        EXPECT_EQ(ColorOf(shown, 90, 25), ColorOf(shown, 10, 25)) << bits;
        // The neutral frame has no corrections, so the measured value before them equals the one
        // after them.
        EXPECT_EQ(MeasurePlainPreview({10, 25}, 2), MeasurePreviewDisplay({10, 25}, 2));
        UpdatePreview(CurrentFrame(), FrameLook::kPlain);
        EXPECT_EQ(ColorOf(shown, 10, 25), ColorOf(shown, 90, 25)) << bits;
        SetAssignedInputProfile({}, ImageProfileKind::kNone);
        WritableGeneralSettings() = {};
    }
}

// These settings act on the picture before or beside the gradation. Several are global, which is
// why some of the changes ignore the frame they are given.
TEST_F(PreviewTest, ShowsNegativesFiltersAndRawDataAsTheyAreWritten) {
    const struct {
        const char* name;
        Change change;
    } cases[] = {
        {"negative", [](FrameSettings&) { WritableGeneralSettings().internalNegative = 1; }},
        {"grey negative",
         [](FrameSettings& frame) {
             WritableGeneralSettings().internalNegative = 1;
             frame.imageKind = 0;
         }},
        {"grey through a green filter",
         [](FrameSettings& frame) {
             WritableGeneralSettings().specialColourFilter = 2;
             frame.imageKind = 0;
             frame.bitsPerChannel = 16;
         }},
        {"line art through a blue filter",
         [](FrameSettings& frame) {
             WritableGeneralSettings().specialColourFilter = 3;
             frame.imageKind = 0;
             frame.bitsPerChannel = 1;
         }},
        {"grey raw data",
         [](FrameSettings& frame) {
             frame.imageKind = 0;
             frame.bitsPerChannel = 16;
             frame.hdrOutput = 1;
         }},
        {"other gamma", [](FrameSettings&) { WritableGeneralSettings().generalGammaR = 1.8; }},
    };
    for (const int bits : {8, 16}) {
        for (const auto& c : cases) {
            // Clears what the case before left in the global settings. It comes ahead of Open(),
            // so that the neutral frame is set up from clean defaults too.
            WritableGeneralSettings() = {};
            Open(MakePatches(bits), {200, 200});
            // The gradation is added to each case. It treats the channels differently, so its
            // place before or after the inversion or the filter affects the result.
            Corrections().front().change(CurrentFrame());
            c.change(CurrentFrame());
            ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
            ExpectSameLook(std::to_string(bits) + " bits, " + c.name);
        }
    }
}

// What a corner of an image shows depends on its neighbours here, so nothing may be left out.
TEST_F(PreviewTest, ShowsSharpeningWherePixelsAreThoseOfTheOutput) {
    TestPicture picture = MakePatches(8);
    // Halving every fifth sample gives the flat patches fine detail to sharpen. As 5 isn't a
    // multiple of 3, the channels take turns: sample 0 is red, 5 is blue, 10 is green.
    for (size_t i = 0; i < picture.samples.size(); i += 5) picture.samples[i] /= 2;
    // The preview is as large as the picture, so at a scale of 100 one preview pixel stands for
    // one output pixel and the two can be compared exactly.
    Open(picture, {picture.width, picture.height});
    FrameSettings& frame = CurrentFrame();
    frame.sharpenMode = static_cast<uint8_t>(SharpenMode::Usm);
    frame.usmIntensity = 40;
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    RowBlock image = MakeFinalImage();
    const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
    // Asks for equality in each pixel, without the tolerance of ExpectSameLook(). It refers to
    // image and shown, so it sees what is rendered later as well.
    const auto expectImage = [&](const char* name) {
        for (int32_t y = 0; y < picture.height; ++y) {
            for (int32_t x = 0; x < picture.width; ++x) {
                ASSERT_EQ(ColorOf(shown, x, y), ColorOf(std::as_const(image).As<uint8_t>(), x, y))
                    << name << ": " << x << ", " << y;
            }
        }
    };
    expectImage("by hand");
    // What new frames have. It means 40 and the small matrix, whatever values the frame holds.
    frame.sharpenMode = static_cast<uint8_t>(SharpenMode::AutoSharpen);
    // The expected image isn't rendered again: it still holds the result for 40, so a match shows
    // that the 15 and the matrix set here have no effect.
    frame.usmIntensity = 15;
    frame.usmMatrix = 2;
    UpdatePreview(frame);
    expectImage("automatic");
    // Where dust is removed, here in a place too small to be seen, sharpening comes behind colours.
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 128, "speck", {Region(RECT{0, 0, 1, 1}), {0, 0, 9999, 9999}}));
    WritableGeneralSettings().internalDSCExpertModeOn = 1;
    frame.dustMode = kVisibleDust;
    ResetFrameDustSets(frame, false);
    StoreText(frame.dustSets[0].maskName, "speck");
    frame.globalColorValues = {40, -40, 50, 0, 30, 50};
    // Dust removal and the new colours change the output, so this time the expectation has to be
    // renewed.
    image = MakeFinalImage();
    UpdatePreview(frame);
    expectImage("without dust");
    frame.scaleX = frame.scaleY = 200;  // now the preview is half as large as the output
    frame.globalColorValues = {};
    UpdatePreview(frame);
    EXPECT_EQ(ColorOf(shown, 5, 0)[0], picture.At(5, 0, 0));
}

// The grain filter has to change the preview of an ordinary image, but must make no difference
// once the output is Lab.
TEST_F(PreviewTest, ShowsTheGrainThatLabImagesKeep) {
    TestPicture picture = MakePatches(8);
    // Flipping the bit of value 4 moves every fifth sample up or down by 4, a faint noise for the
    // filter to work on.
    for (size_t i = 0; i < picture.samples.size(); i += 5) picture.samples[i] ^= 4;
    Open(picture, {picture.width, picture.height});
    FrameSettings& frame = CurrentFrame();
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    // Returns the colours of row 5 under the given mode. Each call sets the mode itself, so it
    // doesn't matter which side of a comparison is evaluated first.
    const auto show = [&](SharpenMode mode) {
        ChooseSharpenMode(frame, mode);
        UpdatePreview(frame);
        std::vector<decltype(ColorOf(GetDibRows(PreviewDisplay()), 0, 0))> colors;
        for (int32_t x = 0; x < picture.width; ++x)
            colors.push_back(ColorOf(GetDibRows(PreviewDisplay()), x, 5));
        return colors;
    };
    frame.grainThreshold = 50;
    frame.grainIntensity = 100;
    EXPECT_NE(show(SharpenMode::Grain), show(SharpenMode::NoFilter));
    WritableGeneralSettings().cmsInternalToOutput = kLabOutput;
    EXPECT_EQ(show(SharpenMode::Grain), show(SharpenMode::NoFilter));
}

// A patch shows a small part of the output at its real size, even though the preview itself is
// only 100 pixels wide here.
TEST_F(PreviewTest, JudgesSharpeningOnAPatchOfTheOutput) {
    TestPicture picture = MakePatches(8);
    for (size_t i = 0; i < picture.samples.size(); i += 5) picture.samples[i] /= 2;
    Open(picture, {100, 100});
    FrameSettings& frame = CurrentFrame();
    frame.sharpenMode = 1;
    frame.usmIntensity = 150;
    SharpenPatch patch;
    // The point is the middle of the patch in inches. At 300 pixels an inch 60 pixels are 0.2
    // inch, so the patch begins at 1 - 0.1 = 0.9. Upwards it would begin above the picture, so it
    // is moved to 0.
    ASSERT_EQ(patch.Read({1, 0.01}, {60, 40}, frame), kNoImageError);
    EXPECT_NEAR(patch.Area().x, 0.9, 1e-9);
    EXPECT_EQ(patch.Area().y, 0);
    const RowBlock image = MakeFinalImage();
    const PackedDib sharp = patch.Render(frame, true);
    const PackedDib plain = patch.Render(frame, false);
    // The outermost pixels of the patch are left out, as they have fewer neighbours within it to
    // be sharpened from.
    for (int32_t y = 1; y < 39; ++y) {
        for (int32_t x = 1; x < 59; ++x) {
            // The left edge at 0.9 inch is column 270 of the output, and the top is row 0.
            const auto expected = ColorOf(image.As<uint8_t>(), 270 + x, y);
            ASSERT_EQ(ColorOf(GetDibRows(sharp), x, y), expected) << x << ", " << y;
            ASSERT_EQ(GetDibRows(plain).At(x, y, 1), picture.At(270 + x, y, 1));
        }
    }
    // At half the scale the output has 150 pixels an inch, so 60 pixels span 0.4 inch. The 384
    // rows of the picture yield only 192, fewer than the 400 asked for.
    frame.scaleX = frame.scaleY = 50;
    ASSERT_EQ(patch.Read({1, 0.01}, {60, 400}, frame), kNoImageError);
    EXPECT_NEAR(patch.Area().width, 0.4, 1e-9);
    EXPECT_EQ(GetDibHeight(patch.Render(frame, true)), 192);  // more there isn't
}

TEST_F(PreviewTest, JudgesDescreeningOnAPatchOfTheOutput) {
    // A page of 800 by 700 pixels with squares of 80 pixels in two tones, printed with a ruling of
    // 133. The edges between the squares give the option that retains edges something to act on.
    const TestPicture print = test::PrintPage(800, 700, 3, 8, {133}, [](int32_t x, int32_t y, int) {
        return x / 80 % 2 == y / 80 % 2 ? 0.3 : 0.6;
    });
    Open(print, {100, 100}, 600);
    FrameSettings& frame = CurrentFrame();
    for (const bool retainsEdges : {false, true}) {
        // One patch lies within the image, the other in its corner, where there is nothing to read
        // beyond two of the sides.
        for (const POINT corner : {POINT{110, 90}, POINT{0, 0}}) {
            ChooseSharpenMode(frame, SharpenMode::UsmDescreen);
            // The picture has 600 pixels an inch, so half the scale gives an output of 400 by 350
            // with 300 an inch. That is the 300 by which the corners are divided below.
            frame.scaleX = frame.scaleY = 50;
            frame.screenFrequency = 133;
            frame.retainEdges = retainsEdges;
            const RowBlock image = MakeFinalImage();
            SharpenPatch patch;
            ASSERT_EQ(
                patch.Read({(corner.x + 100) / 300.0, (corner.y + 75) / 300.0}, {200, 150}, frame),
                kNoImageError);
            const PackedDib after = patch.Render(frame, true);
            ASSERT_EQ(GetDibWidth(after), 200);
            int worst = 0;
            for (int32_t y = 0; y < 150; ++y) {
                for (int32_t x = 0; x < 200; ++x) {
                    const int expected = image.As<uint8_t>().At(corner.x + x, corner.y + y, 1);
                    worst = std::max(worst, std::abs(GetDibRows(after).At(x, y, 1) - expected));
                }
            }
            EXPECT_LE(worst, 2) << retainsEdges << " at " << corner.x;
            // If no ruling is found, the 0 is far from 133 and the test fails.
            EXPECT_NEAR(patch.MeasureRuling(frame).value_or(0), 133, 4);
        }
    }
}

// At 150 pixels an inch and a scale of 4 the output has 6 pixels an inch. The 100 by 80 pixels
// asked for would span about 16.7 by 13.3 inches, so the patch has to shrink. The limits allow
// less than 4200 / 600 = 7 inches a side.
TEST_F(PreviewTest, ShowsLessOfAPatchWhoseScanWouldBeHuge) {
    Open(TestPicture(3000, 2600, 1, 8), {100, 100}, 150);
    FrameSettings& frame = CurrentFrame();
    ChooseSharpenMode(frame, SharpenMode::Descreen);
    frame.scaleX = frame.scaleY = 4;
    SharpenPatch patch;
    ASSERT_EQ(patch.Read({10, 8}, {100, 80}, frame), kNoImageError);
    EXPECT_LT(patch.Area().width * 600, 4200);
    EXPECT_LT(patch.Area().height * 600, 4200);
}

// The picture is one inch wide, with 300 pixels in the file and 150 in the preview. The final
// image holds the frame alone, 180 by 150 pixels, so its points are counted from the corner of the
// frame.
TEST_F(PreviewTest, PlacesMasksAndFramesWhereTheFinalImageHasThem) {
    TestPicture grey(300, 300, 3, 8);
    for (uint16_t& sample : grey.samples) sample = 100;
    for (size_t i = 0; i < grey.samples.size(); i += 3) grey.samples[i] = 180;
    Open(grey, {150, 150});
    // The mask is the right half of the picture, the frame its lower right quarter and a bit more.
    WritableGeneralSettings().generalSizeSoftMask = 0;
    // The mask is given on a field of 100 by 100 that stands for the whole picture, so 50 to 100
    // is its right half at any size.
    WriteMaskRecord(kMaskType, 200, "half", {Region(RECT{50, 0, 100, 100}), {0, 0, 100, 100}});
    FrameSettings& frame = CurrentFrame();
    frame.frameRect = frame.unrotatedRect = {0.4, 0.5, 0.6, 0.5};
    SelectiveColorLayer& layer = frame.colorLayers[0];
    frame.colorLayerCount = 1;
    layer.enabled = 1;
    layer.form = kSixColors;
    // Five characters are copied, so that the terminating zero goes along.
    std::copy_n("half", 5, layer.maskName.begin());
    layer.sixColorTable.fill(60);
    WritableGeneralSettings().generalPreviewLight = 2;
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);

    const RowBlock image = MakeFinalImage();
    const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
    const auto plain = std::array{180, 100, 100};
    EXPECT_EQ(ColorOf(shown, 70, 100), plain);  // in the frame, left of the mask
    EXPECT_EQ(ColorOf(image.As<uint8_t>(), 20, 50), plain);
    EXPECT_NE(ColorOf(shown, 80, 100), plain);
    // Preview point 80, 100 is pixel 160, 200 of the picture. Less the corner of the frame at 120,
    // 150 that is 40, 50 in the final image. In the same way 70, 100 becomes 20, 50 above.
    EXPECT_EQ(ColorOf(shown, 80, 100), ColorOf(image.As<uint8_t>(), 40, 50));
    // This point is within the mask, but at 70 / 150 = 0.47 inch it lies above the frame, which
    // begins at 0.5. The layer must not reach it.
    EXPECT_EQ(ColorOf(shown, 80, 70), plain);  // above the frame
}

TEST_F(PreviewTest, CorrectsTurnedFramesAndLaysTheCurrentOneOnTop) {
    TestPicture grey(300, 300, 3, 8);
    for (uint16_t& sample : grey.samples) sample = 100;
    Open(grey, {300, 300});
    WritableGeneralSettings().generalPreviewLight = 2;
    FrameSettings bright = CurrentFrame();
    // Equal lower and upper limits turn any input into one level, so the level of a pixel tells
    // which frame it belongs to.
    for (ToneChannelBlock& block : bright.toneBlocks)
        block.minimumOutput = block.maximumOutput = 200;
    // A square of half an inch, turned by an eighth: its corners lie on the axes of the picture.
    const double side = 0.5;
    // Turned by 45 degrees the square needs a box as wide as its diagonal, 0.5 * 1.414 = 0.707
    // inch. unrotatedRect keeps the square itself, frameRect the box around it.
    const double box = side * std::sqrt(2.0);
    bright.unrotatedRect = {0.25, 0.25, side, side};
    bright.frameRect = {0.5 - box / 2, 0.5 - box / 2, box, box};
    bright.fineRotation = 0.785398F;
    FrameSettings dark = CurrentFrame();
    for (ToneChannelBlock& block : dark.toneBlocks) block.minimumOutput = block.maximumOutput = 20;
    dark.frameRect = dark.unrotatedRect = {0, 0, 0.5, 0.5};
    gFrameList = {bright, dark};
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);

    const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
    // In the preview the square's middle is at 150, 150 and its corners are 106 pixels away. A
    // point is inside if its distances across and down add up to 106 at most: 100, 100 gives 100,
    // while 90, 90 and 210, 90 give 120.
    const auto level = [&](int32_t x, int32_t y) { return int{shown.At(x, y, 0)}; };
    EXPECT_EQ(level(150, 150), 200);
    EXPECT_EQ(level(150, 50), 200);   // just below the upper corner
    // This point lies in both frames, so it also shows that the bright one is on top.
    EXPECT_EQ(level(100, 100), 200);  // on the edge to the upper left
    EXPECT_EQ(level(90, 90), 20);     // outside of it: the other frame
    EXPECT_EQ(level(210, 90), 100);   // and where there is none, the picture

    EXPECT_TRUE(UpdatePreview(gFrameList.front()));
    // Forgets the areas reported so far, so that only the next update is counted.
    m_view.changed.clear();
    EXPECT_TRUE(UpdatePreview(gFrameList.front(), FrameLook::kPlain, OtherFrames::kOverlapping));
    EXPECT_EQ(level(150, 150), 100);
    ASSERT_EQ(m_view.changed.size(), 1U);
    // One area has to cover both frames: the dark one begins at 0, and the box of the bright one
    // ends at 150 + 106 = 256.
    EXPECT_EQ(m_view.changed[0], (RECT{0, 0, 256, 256}));
}

TEST_F(PreviewTest, UsesItsStoredCopyOnlyForTheSamePicture) {
    TestPicture picture(200, 100, 3, 8);
    Open(picture, {100, 50});
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    const auto level = [] { return int{GetDibRows(PreviewDisplay()).At(20, 20, 0)}; };
    EXPECT_EQ(level(), 0);

    // Other pixels, but the time of the old ones: only the copy can still be black.
    const int64_t time = GetFileStatus(m_path)->modified;
    for (uint16_t& sample : picture.samples) sample = 90;
    test::WriteTiff(m_path, picture);
    SetFileModifiedTime(m_path, time);
    EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
    EXPECT_EQ(level(), 0);
    SetPreviewSize({60, 30});
    EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
    // A smaller preview can be made from the copy, so the file still isn't read.
    EXPECT_EQ(level(), 0);
    EXPECT_EQ(GetDibWidth(PreviewDisplay()), 60);
    // It isn't enlarged.
    SetPreviewSize({120, 60});
    EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
    EXPECT_EQ(level(), 90);

    // A picture of another size under the same name, with frames that reach beyond it.
    TestPicture smaller(50, 100, 3, 8);
    test::WriteTiff(m_path, smaller);
    // Five seconds later, so the copy no longer fits and the file is read again.
    SetFileModifiedTime(m_path, time + 5'000'000'000);
    EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
    EXPECT_EQ(level(), 0);
    // The frame was 200 pixels wide and has to be cut to the 50 that are left, at 300 an inch.
    EXPECT_LE(CurrentFrame().frameRect.width, 50 / 300.0 + 1e-9);

    std::filesystem::remove(m_path);
    EXPECT_EQ(ShowPreview(), PreviewResult::kFailed);
    EXPECT_FALSE(HasPreview());
    // The preview is gone, but the frame with its settings stays in the list even though the file
    // can't be read.
    EXPECT_EQ(gFrameList.size(), 1U);
}

TEST_F(PreviewTest, StaysZoomedWhenTheSamePictureIsSavedAgain) {
    Open(TestPicture(200, 100, 3, 8), {100, 50});
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    constexpr int64_t kSecond = 1'000'000'000;
    // The first round saves a picture of the same size, which keeps the zoom. The second is
    // narrower, so the area asked for belongs to another picture and the whole is shown.
    for (const int width : {200, 180}) {
        test::WriteTiff(m_path, TestPicture(width, 100, 3, 8));
        // Moves the time on by 200 or 180 seconds, so that the file counts as changed whatever the
        // resolution of the clock.
        SetFileModifiedTime(m_path, GetFileStatus(m_path)->modified + width * kSecond);
        ASSERT_EQ(ZoomPreviewTo({0.1, 0.1, 0.2, 0.1}, ZoomMargin::kNone), PreviewResult::kDone);
        EXPECT_EQ(IsPreviewZoomed(), width == 200);
    }
}

TEST_F(PreviewTest, RefusesDamagedCopies) {
    // The samples are all zero, so the same picture will do for either depth.
    TestPicture picture(200, 100, 3, 16);
    for (const int bits : {8, 16}) {
        picture.bits = bits;
        Open(picture, {100, 50});
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
        std::string copy;
        for (const auto& entry :
             std::filesystem::recursive_directory_iterator(m_home.Folder().Path())) {
            if (entry.path().filename().string().starts_with("QMprev")) copy = entry.path();
        }
        ASSERT_NE(copy, "");
        const std::vector<uint8_t> sound = *ReadWholeFile(copy);
        // A deep copy has a head of 104 bytes and 6 bytes a pixel, a plain one 16 and 4. Either
        // ends with 8 more bytes. That makes 30112 and 20024 bytes here.
        ASSERT_EQ(sound.size(), bits == 16 ? 104U + 100 * 50 * 6 + 8 : 16U + 100 * 50 * 4 + 8);
        EXPECT_TRUE(LoadPreviewFromTempFile(PreviewFile::kWhole));
        // Each of the first 104 bytes is spoilt in turn. In the plain copy that goes beyond its
        // head into the pixels, where damage may pass.
        for (size_t i = 0; i < 104; ++i) {
            std::vector<uint8_t> damaged = sound;
            damaged[i] ^= 0x55;
            std::ofstream(copy, std::ios::binary)
                .write(reinterpret_cast<const char*>(damaged.data()),
                       static_cast<std::streamsize>(damaged.size()));
            // Writing gives the copy a new time. It gets that of its picture back, so that loading
            // can't fail because of the time alone.
            SetFileModifiedTime(copy, gCurrentImage.file.modified);
            const auto loaded = LoadPreviewFromTempFile(PreviewFile::kWhole);
            // A spoilt copy may be refused or still load, but it must never claim more pixels than
            // were stored. The product is taken in 64 bits, so damaged sizes can't overflow it.
            EXPECT_LE(loaded ? int64_t{loaded->Width()} * loaded->Height() : 0, 100 * 50) << i;
        }
        // One missing byte at the end is enough for the copy to be refused.
        SaveFileAtomically(copy, std::span(sound).first(sound.size() - 1));
        SetFileModifiedTime(copy, gCurrentImage.file.modified);
        EXPECT_FALSE(LoadPreviewFromTempFile(PreviewFile::kWhole));
    }
}

TEST_F(PreviewTest, KeepsCopiesForTheirPicturesAlone) {
    const TestPicture picture(200, 100, 3, 8);
    Open(picture, {100, 50});
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    EXPECT_TRUE(LoadPreviewFromTempFile(PreviewFile::kWhole));
    // Written again within the same second.
    const int64_t time = gCurrentImage.file.modified;
    test::WriteTiff(m_path, picture);
    // Moves the time by a single nanosecond in the direction that stays within the second:
    // forwards from a full second, otherwise backwards.
    SetFileModifiedTime(m_path, time % 1'000'000'000 == 0 ? time + 1 : time - 1);
    ASSERT_TRUE(BorrowImage(m_path));
    EXPECT_FALSE(LoadPreviewFromTempFile(PreviewFile::kWhole));
    // Programs that turn pictures can keep their time.
    test::WriteTiff(m_path, TestPicture(200, 90, 3, 8));
    SetFileModifiedTime(m_path, time);
    EXPECT_TRUE(IsCurrentImageChanged());
    ASSERT_TRUE(BorrowImage(m_path));
    EXPECT_FALSE(LoadPreviewFromTempFile(PreviewFile::kWhole));
    // A job has borrowed a picture with the same name and time.
    const std::string other = m_home.Folder().File("other/") + ExtractPathFileName(m_path);
    std::filesystem::create_directory(m_home.Folder().File("other"));
    test::WriteTiff(other, picture);
    SetFileModifiedTime(other, time);
    ASSERT_TRUE(BorrowImage(other));
    EXPECT_FALSE(LoadPreviewFromTempFile(PreviewFile::kWhole));
}

TEST_F(PreviewTest, CanBeLeftWhileItIsRead) {
    TestPicture picture(100, 400, 3, 8);
    Open(picture, {100, 400});
    WritableGeneralSettings().generalPreviewLight = 2;
    // At 300 pixels an inch the frame covers 3 pixels in the corner, so the points examined below
    // show the picture itself.
    gFrameList.front().frameRect = {0, 0, 0.01, 0.01};
    int questions = 0;
    // The function passed in is asked repeatedly during reading and ends it by returning true,
    // here at the third question. What was read until then stays visible: row 100 is black
    // already, row 399 still white.
    EXPECT_EQ(RebuildPreview({[&] { return ++questions == 3; }}), PreviewResult::kInterrupted);
    const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
    EXPECT_EQ(shown.At(50, 100, 0), 0);
    EXPECT_EQ(shown.At(50, 399, 0), 255);
    EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
    EXPECT_EQ(GetDibRows(PreviewDisplay()).At(50, 399, 0), 0) << "what was left unread";

    // The image disappears during a question, though the answer is to go on. The rebuild has to
    // notice this itself and must not draw into a preview that is gone.
    EXPECT_EQ(RebuildPreview({[] {
                  CloseCurrentImage();
                  return false;
              }}),
              PreviewResult::kInterrupted);
    EXPECT_FALSE(HasPreview());
    EXPECT_FALSE(PreviewDisplay());

    // Another picture is opened and shown meanwhile: that one stays.
    Open(picture, {100, 400});
    bool isFirst = true;
    const std::string other = m_home.Folder().File("other.tif");
    test::WriteTiff(other, TestPicture(60, 60, 3, 8));
    EXPECT_EQ(RebuildPreview({[&] {
                  // The questions continue after this one, so the exchange makes sure that the
                  // other picture is opened only once. ShowPreview() runs here inside the outer
                  // rebuild.
                  if (std::exchange(isFirst, false)) {
                      SourceOpenImage(other);
                      SetPreviewSize({30, 30});
                      EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
                  }
                  return false;
              }}),
              PreviewResult::kInterrupted);
    // A width of 30 belongs to the inner preview, so the outer rebuild hasn't written over it.
    EXPECT_EQ(GetDibWidth(PreviewDisplay()), 30);
}

// Dark noise, which fills the file evenly.
std::vector<uint8_t> MakeNoisyPhotograph(int32_t side, bool isProgressive) {
    std::vector<uint8_t> file;
    const auto encoder = StartJpegEncoder<uint8_t>(
        {.width = side, .height = side, .quality = 95, .progressive = isProgressive},
        [&](std::span<const uint8_t> bytes) {
            file.insert(file.end(), bytes.begin(), bytes.end());
            return true;
        });
    // The fixed seed makes the same file in each run. Noise hardly compresses, so rows take about
    // the same number of bytes and the middle of the file is close to the middle of the picture.
    // Samples stay below 100, far from the 255 of unread parts.
    std::minstd_rand random(3);
    std::vector<uint8_t> row(size_t(side) * 3);
    for (int32_t y = 0; y < side; ++y) {
        for (uint8_t& sample : row) sample = static_cast<uint8_t>((random() >> 8) % 100);
        EXPECT_TRUE(encoder->WriteRow(row));
    }
    EXPECT_TRUE(encoder->Finish());
    return file;
}

// Damage in the middle of a JPEG file leaves the rows above it usable. They are to be shown and
// written, while anything that needs rows from the damage on has to fail.
TEST_F(PreviewTest, ShowsTheSoundPartOfADamagedPhotograph) {
    constexpr int32_t kSide = 600;
    // The fixture suppresses alerts, but here they are counted.
    SuppressAlerts(false);
    test::AlertList alerts;
    const auto open = [&](const std::vector<uint8_t>& file) {
        m_path = m_home.Folder().File("picture.jpg");
        SaveFileAtomically(m_path, file);
        ASSERT_TRUE(SourceOpenImage(m_path));
        SetPreviewSize({kSide / 2, kSide / 2});
        gFrameList.clear();
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
    };
    // Writes a part of the frame, given as fractions of its height, and returns the problem or an
    // empty text. It works on a copy of the frame, so the calls don't affect each other.
    const auto write = [](double top, double height) {
        FrameSettings frame = CurrentFrame();
        frame.frameRect.y += top * frame.frameRect.height;
        frame.frameRect.height *= height;
        frame.unrotatedRect = frame.rotationBaseRect = frame.frameRect;
        const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
        FinalImage image(job);
        RowBlock rows;
        const std::string problem = image.Start();
        return problem.empty() ? image.Read(job.outputHeight, rows) : problem;
    };
    std::vector<uint8_t> file = MakeNoisyPhotograph(kSide, false);
    // The damage sits near row 300 of 600, which is row 150 of the preview, or kSide / 4. The
    // checks keep 15 rows away from it on either side, as the place is only approximate.
    std::fill_n(file.begin() + ptrdiff_t(file.size() / 2), 512, uint8_t{0xFF});
    open(file);
    // The second round has to give the same picture without a second alert.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(ShowPreview(), PreviewResult::kInterrupted);
        const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
        EXPECT_LT(shown.At(50, 5, 0), 150);
        EXPECT_LT(shown.At(50, kSide / 4 - 15, 0), 150) << "up to the damage";
        EXPECT_EQ(shown.At(50, kSide / 4 + 15, 0), 255);
        EXPECT_EQ(alerts.texts.size(), 1) << "told once";
    }
    // Also on the light table and where files are opened.
    const PackedDib small = GetThumbnailForFile(m_path, {kSide / 4, kSide / 4}).picture;
    ASSERT_TRUE(small);
    EXPECT_LT(GetDibRows(small).At(50, 5, 0), 150);
    // The thumbnail has 150 rows for the whole picture, so the damage is near row 75 and row 135
    // lies well below it.
    EXPECT_EQ(GetDibRows(small).At(50, kSide / 4 - 15, 0), 255);
    // Only the first part ends above the damage. The others contain it or, from 0.6 to 0.9, lie
    // entirely below it.
    EXPECT_EQ(write(0, 0.45), "");
    EXPECT_NE(write(0, 1), "");
    EXPECT_NE(write(0.2, 0.4), "");
    EXPECT_NE(write(0.6, 0.3), "");

    // Nobody could tell which part is sound.
    std::vector<uint8_t> misread = MakeNoisyPhotograph(kSide, false);
    const auto lost = misread.begin() + ptrdiff_t(misread.size() / 2);
    // With bytes taken out, the data that follows is still readable as code but belongs to other
    // places, so the decoder can't say where the picture went wrong.
    misread.erase(lost, lost + 4096);
    // A progressive file stores the picture in several passes, so a place in the file doesn't
    // correspond to a row.
    std::vector<uint8_t> progressive = MakeNoisyPhotograph(kSide, true);
    std::fill_n(progressive.begin() + ptrdiff_t(progressive.size() / 2), 512, uint8_t{0xFF});
    for (const std::vector<uint8_t>& refused : {misread, progressive}) {
        open(refused);
        EXPECT_EQ(ShowPreview(), PreviewResult::kFailed);
        EXPECT_FALSE(HasPreview());
    }
    SuppressAlerts(true);
}

// The pointer gives a value before the corrections and one after them. Sending the first through
// EvaluateFramePipeline() has to lead to the second, also in a picture that is turned.
TEST_F(PreviewTest, MeasuresWhatLiesUnderThePointer) {
    for (const int bits : {8, 16}) {
        // The preview gets its size only after the picture has been turned and the frame source
        // updated.
        Open(MakePatches(bits), {});
        // Turned by a quarter clockwise: the first row of the picture is the last column.
        SetPreviewOrientation({false, false, 1});
        UpdateFrameSource();
        SetPreviewSize({200, 200});
        FrameSettings& frame = CurrentFrame();
        for (const Correction& correction : Corrections()) {
            // Left out by its name, so renaming that correction would silently bring it in here.
            if (std::string_view(correction.name) != "contrast optimisation")
                correction.change(frame);
        }
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
        // The orientation is global, and the next round has to open its picture unturned.
        SetPreviewOrientation({});
        for (int patch = 0; patch < kPatches * kPatches; ++patch) {
            const POINT inPicture{patch % kPatches * 25 + 12, patch / kPatches * 25 + 12};
            // Turning clockwise makes a row count columns from the right. The middle of patch 0
            // moves from 12, 12 to 187, 12, and that of patch 1 from 37, 12 to 187, 37.
            const POINT shown{199 - inPicture.y, inPicture.x};
            const std::optional<COLORREF> before = MeasurePreviewBase(shown, 3);
            const std::optional<COLORREF> after = MeasurePreviewDisplay(shown, 3);
            ASSERT_TRUE(before && after);
            const COLORREF expected = EvaluateFramePipeline(*before, shown);
            // The base of deep pictures is rounded to bytes before the corrections amplify it.
            const int tolerance = bits == 16 ? 4 : 1;
            EXPECT_NEAR(GetRValue(*after), GetRValue(expected), tolerance)
                << patch << " of " << bits;
            EXPECT_NEAR(GetGValue(*after), GetGValue(expected), tolerance)
                << patch << " of " << bits;
            EXPECT_NEAR(GetBValue(*after), GetBValue(expected), tolerance)
                << patch << " of " << bits;
        }
        // The columns end at 199, so there is nothing to measure at 200.
        EXPECT_FALSE(MeasurePreviewBase({200, 5}, 3));
        EXPECT_EQ(AveragePreviewPatch({5, 5}, 2).has_value(), bits == 16);
    }
}

// The base is what the gradation gets, whatever the picture went through before.
TEST_F(PreviewTest, MeasuresInvertedNegativeAndFilteredFrames) {
    const std::vector<Correction> cases{
        {"inverted", [](FrameSettings& frame) { frame.invert = 1; }},
        {"negative", [](FrameSettings&) { WritableGeneralSettings().internalNegative = 1; }},
        {"inverted negative",
         [](FrameSettings& frame) {
             frame.invert = WritableGeneralSettings().internalNegative = 1;
         }},
        {"other gamma", [](FrameSettings&) { WritableGeneralSettings().generalGammaR = 1.8; }},
        {"grey", [](FrameSettings& frame) { frame.imageKind = 0; }},
        {"grey in warm light",
         [](FrameSettings& frame) {
             frame.imageKind = 0;
             frame.pictureTemperature = -40;
         }},
        {"through a red filter",
         [](FrameSettings& frame) {
             frame.imageKind = 0;
             WritableGeneralSettings().specialColourFilter = 1;
         }},
        {"inverted, through a blue filter",
         [](FrameSettings& frame) {
             frame.imageKind = 0;
             frame.invert = 1;
             WritableGeneralSettings().specialColourFilter = 3;
         }},
        {"calibrated",
         [](FrameSettings&) {
             WritableGeneralSettings().cmsInputToInternal = kCalibratedInput;
             // Refers to the file device.itp that is written below, before the cases run.
             StoreText(WritableGeneralSettings().cmsIndividualProfile, "device");
         }},
        {"inverted line art",
         [](FrameSettings& frame) {
             frame.imageKind = 0;
             frame.bitsPerChannel = frame.invert = 1;
         }},
    };
    LoadGeneralPreferences({});
    ASSERT_TRUE(SaveFileAtomically(*GetProductDataFolder() + "device.itp",
                                   test::MakeItpFile(std::endian::little, 2)));
    // Several cases change the global settings, so each of them starts from this copy of the
    // loaded preferences.
    const GeneralSettings preferences = gGeneralSettings;
    for (const int bits : {8, 16}) {
        for (const Correction& test : cases) {
            WritableGeneralSettings() = preferences;
            Open(MakePatches(bits), {200, 200});
            // A gradation in red alone makes the value before the corrections differ from the one
            // after them, even in cases that change nothing else.
            CurrentFrame().toneBlocks[kRedTone].shadowPoint = 12;
            test.change(CurrentFrame());
            ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
            ExpectSameLook(test.name);
            for (int patch = 0; patch < kPatches * kPatches; ++patch) {
                const POINT shown{patch % kPatches * 25 + 12, patch / kPatches * 25 + 12};
                const COLORREF after = MeasurePreviewDisplay(shown, 3).value();
                // value() throws if nothing could be measured, so a missing base fails the test
                // instead of being skipped.
                const COLORREF found =
                    EvaluateFramePipeline(MeasurePreviewBase(shown, 3).value(), shown);
                EXPECT_NEAR(GetRValue(after), GetRValue(found), 2) << bits << ", " << test.name;
                EXPECT_NEAR(GetBValue(after), GetBValue(found), 2) << bits << ", " << test.name;
            }
        }
    }
}

TEST_F(PreviewTest, ZoomsToAnAreaInItsProportions) {
    Open(MakePatches(8), {200, 100});
    // The picture is 384 pixels or 1.28 inches a side; the preview is twice as wide as high.
    ASSERT_EQ(ZoomPreviewTo({0.32, 0.32, 0.16, 0.16}, ZoomMargin::kNone), PreviewResult::kDone);
    EXPECT_TRUE(IsPreviewZoomed());
    const DoubleRect visible = gFrameSource.preview.VisiblePart();
    EXPECT_NEAR(visible.width, 0.32, 1e-9);
    EXPECT_NEAR(visible.x, 0.24, 1e-9);
    EXPECT_NEAR(visible.y, 0.32, 1e-9);
    // Patches 2 and 3 of the third row are to be seen, and half of those beside them.
    const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
    const TestPicture picture = MakePatches(8);
    // In pixels of the picture, columns 72 to 168 and rows 96 to 144 are visible, so 200 preview
    // pixels cover 96. The places 10, 100 and 190 are columns 77, 120 and 163, which lie in
    // patches 1, 2 and 3 counted from 0.
    for (const int column : {1, 2, 3}) {
        const auto at = [&](int c) {
            return int{TestPicture(picture).At(column * 48 + 24, 110, c)};
        };
        EXPECT_EQ(ColorOf(shown, column * 90 - 80, 50), (std::array{at(0), at(1), at(2)}));
    }
    EXPECT_EQ(ZoomPreviewOut(), PreviewResult::kDone);
    EXPECT_FALSE(IsPreviewZoomed());
}

TEST_F(PreviewTest, ShowsChannelsAloneAndWhatTheOutputProfileDoes) {
    TestPicture picture(40, 40, 3, 8);
    for (size_t i = 0; i < picture.samples.size(); i += 3) {
        picture.samples[i] = 20;
        picture.samples[i + 1] = 250;
        picture.samples[i + 2] = 10;
    }
    Open(picture, {40, 40});
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    const auto color = [] { return ColorOf(GetDibRows(PreviewDisplay()), 20, 20); };
    // Each bit of the number switches a channel on: 1 is red, 4 is blue. A single channel is shown
    // as grey, and of two channels the missing third is 0. With none the result is a grey of 93,
    // which is (20 + 250 + 10) / 3.
    const struct {
        uint8_t channels;
        std::array<int, 3> color;
    } cases[] = {{7, {20, 250, 10}},
                 {1, {20, 20, 20}},
                 {4, {10, 10, 10}},
                 {5, {20, 0, 10}},
                 {0, {93, 93, 93}}};
    for (const auto& c : cases) {
        SetPreviewColors({.plates = {.rgb = c.channels}});
        EXPECT_EQ(color(), c.color) << int{c.channels};
    }

    const auto save = [&](const char* name, StandardSpace space) {
        const std::string path = m_home.Folder().File(name);
        SaveFileAtomically(path, GetStandardProfile(space).GetProfileBytes());
        return path;
    };
    WritableGeneralSettings().cmsInternalToOutput = 2;
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              save("wide.icc", StandardSpace::kWideRgb));
    StoreText(WritableGeneralSettings().cmsProfilePrinter,
              save("narrow.icc", StandardSpace::kSrgb));
    // Strong green lies outside the narrow space and comes back weaker.
    SetPreviewColors({.simulatesOutput = true});
    // Red was 20. The narrow space can't hold a green this pure, so the way there and back adds
    // red to it.
    EXPECT_GT(color()[0], 60);
    SetPreviewColors({});
    // The simulation must only affect the display, so switching it off brings back the exact
    // colours.
    EXPECT_EQ(color(), (std::array{20, 250, 10}));
}

// The preview first appears with its noise, and the quieter picture follows from work in the
// background. Until that has ended the preview differs from the output.
TEST_F(PreviewTest, QuietensCameraRawPicturesInTheBackground) {
    TestPicture picture(200, 150, 3, 16);
    for (size_t i = 0; i < picture.samples.size(); ++i) {
        // Gives an irregular but repeatable noise between 20000 and 27918.
        picture.samples[i] = static_cast<uint16_t>(20000 + i * i % 7919);
    }
    Open(picture, {200, 150});
    // The file is an ordinary TIFF, so it is marked by hand, after it has been opened and before
    // the preview is made.
    WritableCurrentImage().isCameraRaw = true;
    FrameSettings& frame = CurrentFrame();
    frame.colorNoiseReduction = 60;
    frame.luminanceSmoothing = 40;
    // Counts samples rather than pixels, 90000 in all, and lets a difference of 1 pass as
    // rounding.
    const auto countDifferent = [](const RowBlock& image) {
        const Rows<const uint8_t> shown = GetDibRows(PreviewDisplay());
        int count = 0;
        for (int32_t y = 0; y < shown.count; ++y) {
            for (int32_t x = 0; x < shown.width; ++x) {
                const auto a = ColorOf(shown, x, y);
                const auto b = ColorOf(image.As<uint8_t>(), x, y);
                for (int c = 0; c < 3; ++c) count += std::abs(a[c] - b[c]) > 1;
            }
        }
        return count;
    };
    const auto finish = [] {
        // FinishPreviewWork() is asked until it reports the end. The limit of 10000 attempts makes
        // work that never ends fail the comparisons instead of blocking the tests.
        for (int i = 0; i < 10000 && !FinishPreviewWork(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    };
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    const RowBlock image = MakeFinalImage();
    EXPECT_GT(countDifferent(image), 1000);
    finish();
    EXPECT_EQ(countDifferent(image), 0);

    // Another amount takes the place of one that is still in work.
    frame.luminanceSmoothing = 90;
    UpdatePreview(frame);
    frame.luminanceSmoothing = 10;
    UpdatePreview(frame);
    finish();
    // Both updates came without waiting. Agreement with the output for 10 shows that the result
    // for 90 didn't arrive late and replace it.
    EXPECT_EQ(countDifferent(MakeFinalImage()), 0);
    frame.luminanceSmoothing = 50;
    UpdatePreview(frame);  // and the end doesn't wait for it
}

}  // namespace
}  // namespace qm
