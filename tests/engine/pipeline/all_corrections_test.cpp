// The road of a picture as a whole: from a file, a frame and the preferences to turned rows.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <random>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/profile_writer.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/image/turned_rows.h"
#include "engine/pipeline/final_image.h"
#include "engine/selective/grey_conversion.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/session_job.h"
#include "support/data_home.h"
#include "support/made_itp_file.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

using test::TestPicture;

class AllCorrectionsTest : public testing::Test {
 protected:
    // m_home is made before this body runs and destroyed after the destructor's, so the
    // preferences are opened and the session is ended while their folder is there.
    AllCorrectionsTest() { OpenPreferenceFile(); }
    ~AllCorrectionsTest() override { test::EndSession(); }

    // Answers a frame without corrections over the whole picture.
    FrameSettings Open(const TestPicture& picture) {
        const std::string path = m_home.Folder().File("picture.tif");
        // The name is the same for each call, so a test works on the picture that it opened last.
        test::WriteTiff(path, picture);
        EXPECT_TRUE(BorrowImage(path));
        FrameSettings frame;
        InitFrameSettings(frame, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        frame.bitsPerChannel = static_cast<uint8_t>(picture.bits);
        frame.lockPixelDimension = 0;
        return frame;
    }

    std::string SaveProfile(const char* name, float gamma) const {
        const std::string path = m_home.Folder().File(name);
        // EXPECT and not ASSERT, which can't be used in a function that returns a value.
        EXPECT_TRUE(SaveFileAtomically(path, BuildRgbProfile(name, {.gamma = gamma}).Serialize()));
        return path;
    }

    test::DataHome m_home;
};

// Makes the whole image of a job and collects it in one picture, asking for the given number of
// rows at a time. The samples must not depend on that number, which is what the tests compare. A
// failure is reported here, so callers needn't check for one.
TestPicture Produce(const ImageJob& job, int32_t band) {
    FinalImage image(job);
    TurnedRows turned(image, {.orientation = GetFrameOrientation(job.frame)});
    const FinalImageFormat& format = turned.Format();
    TestPicture result(format.width, format.height, format.Planes(), format.bits);
    // Start has to succeed before the first Read; after an error the loop isn't entered.
    std::string error = image.Start();
    RowBlock rows;
    // Goes on by the rows that came, not by those asked for, since the last band can be shorter.
    for (int32_t top = 0; top < format.height && error.empty(); top += rows.Count()) {
        error = turned.Read(band, rows);
        // Without this, a band of no rows would leave top where it is and the loop would never
        // end.
        if (error.empty() && rows.Count() == 0) error = "rows are missing";
        for (int32_t y = 0; y < rows.Count(); ++y) {
            for (int32_t x = 0; x < format.width; ++x) {
                for (int c = 0; c < result.channels; ++c) {
                    result.At(x, top + y, c) = format.bits == 16 ? rows.As<uint16_t>().At(x, y, c)
                                                                 : rows.As<uint8_t>().At(x, y, c);
                }
            }
        }
    }
    EXPECT_EQ(error, "");
    return result;
}

// Waves through all hues, with some noise.
TestPicture MakeColorfulPicture(int bits) {
    TestPicture picture(230, 150, 3, bits);
    // The fixed seed gives the same noise in each run, so a failure can be repeated.
    std::minstd_rand random(1);
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            for (int c = 0; c < 3; ++c) {
                const double wave = std::sin(0.05 * x * (c + 1)) * std::cos(0.07 * y + c);
                // The level stays within 0 and 0.999: the wave gives 0 to 0.92 and the noise up to
                // 0.079. So the cast below can't overflow, at 8 bits or at 16.
                const double level = 0.46 + 0.46 * wave + static_cast<double>(random() % 80) / 1000;
                picture.At(x, y, c) = static_cast<uint16_t>(level * ((1 << bits) - 1));
            }
        }
    }
    return picture;
}

// Camera raw pictures are the ones whose noise is reduced.
enum Images { kColor = 1, kGrey = 2, kAll = kColor | kGrey, kRaw = 4 };

// One change to a job. The function sets it for images of all kinds, while actsOn tells for which
// of them leaving it out must be visible.
struct Correction {
    const char* name;
    Images actsOn;
    void (*set)(ImageJob& job);
};

// Each entry has to change the image even when all the others are set. One that another entry
// hides would fail the test, so the values are chosen to work side by side. Corrections that need
// a neighbour, such as the soft edge of the masked layer, rely on it being in this table too.
const Correction kCorrections[] = {
    {"set points", kAll,
     [](ImageJob& job) {
         for (ToneChannelBlock& block : job.frame.toneBlocks) block.shadowPoint = 12;
     }},
    {"gradation", kAll,
     [](ImageJob& job) {
         for (ToneChannelBlock& block : job.frame.toneBlocks) block.contrast = 15;
     }},
    {"grey balance", kColor,
     [](ImageJob& job) {
         job.frame.toneBlocks[kRedTone].greyBalance[0] = {120, 132};
     }},
    {"exposure", kAll, [](ImageJob& job) { job.frame.pictureExposure = 12; }},
    {"temperature", kAll, [](ImageJob& job) { job.frame.pictureTemperature = -20; }},
    {"saturation", kColor, [](ImageJob& job) { job.frame.pictureSaturation = 15; }},
    {"saturation of hues", kColor,
     [](ImageJob& job) { job.frame.globalColorValues = {20, -20, 30, 0, 10, 50}; }},
    {"masked layer", kColor,
     [](ImageJob& job) {
         // Fills 15 of the 72 entries and leaves those between them alone.
         for (int i = 0; i < 72; i += 5) job.frame.colorLayers[0].twelveColorTable[i] = 40;
     }},
    {"soft edge", kColor, [](ImageJob& job) { job.settings.generalSizeSoftMask = 0.05; }},
    {"second layer", kColor,
     [](ImageJob& job) {
         for (int i = 0; i < 36; i += 5) job.frame.colorLayers[1].sixColorTable[i] = -25;
     }},
    {"mixture of grey", kGrey,
     [](ImageJob& job) {
         GreyConversionSettings settings{.mode = kTwelveColorGrey};
         for (int i = 0; i < 72; i += 7) settings.twelveColorTable[i] = 50;
         job.greyConversion = std::make_shared<GreyConversion>(settings);
     }},
    {"contrast optimisation", kAll, [](ImageJob& job) { job.frame.contrastOptimisationOn = 1; }},
    {"sharpening", kAll,
     [](ImageJob& job) {
         ChooseSharpenMode(job.frame, SharpenMode::Usm);
         job.frame.usmIntensity = 120;
         job.frame.usmMatrix = 2;
     }},
    {"colour noise", kRaw, [](ImageJob& job) { job.frame.colorNoiseReduction = 60; }},
    {"noise of lightness", kRaw, [](ImageJob& job) { job.frame.luminanceSmoothing = 40; }},
    {"input profile", kColor,
     [](ImageJob& job) { job.assignedTransform = GetAssignedProfileTransform(); }},
    {"output colours", kColor,
     [](ImageJob& job) {
         // The preference holds the mode of the current case, while the plain job was set to
         // kRgbOutput. This brings the conversion back.
         job.settings.cmsInternalToOutput = gGeneralSettings.cmsInternalToOutput;
     }},
};

// No correction is lost among the others, and the image is the same however it is computed.
TEST_F(AllCorrectionsTest, WorkTogetherInOneImage) {
    const std::vector<POINT> outline{{10, 5}, {95, 20}, {60, 50}, {90, 95}, {5, 70}};
    // The record is found by its name, which the first layer gets below. The second rectangle is
    // the area that the outline was drawn on.
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 128, "drawn", {Region::FromPolygon(outline), {0, 0, 100, 100}}));
    // The camera has a gamma of 2.6, the working space 2.2 and the output 1.8. If two of them were
    // equal, leaving out the conversion between them might change nothing.
    StoreText(WritableGeneralSettings().cmsProfileInternal, SaveProfile("working.icc", 2.2f));
    StoreText(WritableGeneralSettings().cmsProfilePrinter, SaveProfile("output.icc", 1.8f));
    const struct {
        const char* name;
        // The depth of the file. The next field is the depth of the finished image, so the second
        // case also goes down from 16 bits to 8.
        int pictureBits;
        uint8_t bits;
        int kind;
        OutputColorMode colors;
    } cases[] = {
        {"8 bits", 8, 8, kColor, kProfileOutput},
        {"16 bits to 8, Lab", 16, 8, kColor, kLabOutput},
        {"16 bits, raw", 16, 16, kColor | kRaw, kProfileOutput},
        {"grey of 8 bits", 8, 8, kGrey, kRgbOutput},
        {"grey of 16 bits", 16, 16, kGrey, kRgbOutput},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Has to be set before the job is made and the corrections are applied, because both read
        // the preferences.
        WritableGeneralSettings().cmsInternalToOutput = c.colors;
        TestPicture picture = MakeColorfulPicture(c.pictureBits);
        picture.profile = BuildRgbProfile("camera", {.gamma = 2.6f}).Serialize();
        FrameSettings frame = Open(picture);
        frame.bitsPerChannel = c.bits;
        if (c.kind & kGrey) frame.imageKind = 0;
        // In inches, as left, top, width and height. At 300 pixels per inch it starts at pixel
        // (15, 12) and takes 204 by 126 pixels, which 83 percent reduce to about 169 by 105.
        frame.frameRect = {0.05, 0.04, 0.68, 0.42};
        frame.scaleX = frame.scaleY = 83;
        frame.rotation = 1;
        frame.colorLayerCount = 2;
        // The copy comes before the form and the mask are set, so the second layer keeps its first
        // form, whose sixColorTable is filled above, and acts without a mask.
        frame.colorLayers[1] = frame.colorLayers[0];
        frame.colorLayers[0].form = kTwelveColors;
        StoreText(frame.colorLayers[0].maskName, "drawn");

        ImageJob plain = MakeImageJob(frame, ImagePurpose::Output);
        plain.source.isCameraRaw = c.kind & kRaw;
        // Both conversions are taken out here, so that they come in through the table alone. If
        // the plain job had them already, leaving out their entries would make no difference.
        plain.assignedTransform = nullptr;
        plain.settings.cmsInternalToOutput = kRgbOutput;
        // Answers the plain job with the corrections of the table except one, which is recognised
        // by its address. With nullptr none is left out.
        const auto correct = [&](const Correction* leftOut) {
            ImageJob job = plain;
            for (const Correction& correction : kCorrections) {
                if (&correction != leftOut) correction.set(job);
            }
            return job;
        };

        const ImageJob job = correct(nullptr);
        // 400 rows are more than the image has, so it is read in one band.
        const std::vector<uint16_t> expected = Produce(job, 400).samples;
        for (const Correction& correction : kCorrections) {
            // A grey image, for instance, isn't expected to show a change of saturation, though
            // the job has it set.
            if (!(correction.actsOn & c.kind)) continue;
            EXPECT_FALSE(Produce(correct(&correction), 400).samples == expected) << correction.name;
        }

        // Contrast optimisation collects the image first; without it rows pass band by band.
        for (const uint8_t optimises : {1, 0}) {
            ImageJob upright = job;
            upright.frame.rotation = 0;  // turning would read bands of its own choice
            upright.frame.contrastOptimisationOn = optimises;
            const std::vector<uint16_t> whole = Produce(upright, 400).samples;
            // Single rows, bands of 16 and bands of 33 put the borders in different places. Steps
            // that look at neighbouring rows, such as sharpening, must not show where a band
            // ended.
            EXPECT_TRUE(Produce(upright, 1).samples == whole) << "single rows";
            EXPECT_TRUE(Produce(upright, 16).samples == whole) << "bands";
            // Holds until the end of this pass of the loop, so the runs above it aren't limited.
            const ThreadLimit oneThread(1);
            EXPECT_TRUE(Produce(upright, 33).samples == whole) << "one thread";
        }
    }
}

// What a damaged file or a foreign program can leave in a record.
void SpoilRecord(FrameSettings& frame, std::minstd_rand& random) {
    // A narrower write takes the bytes that come first in memory. On a little-endian machine, 4
    // bytes of the last pattern give 0x7FFFFFFF, the largest 32-bit number.
    constexpr uint64_t kExtremes[] = {0,
                                      1,
                                      ~uint64_t{0},
                                      0x7FFF7FFF7FFF7FFF,
                                      0x8000800080008000,
                                      0x7FFFFFFFFFFFFFFF,
                                      0x8000000000000000,
                                      0x7FF8000000000000,  // no number
                                      0x7FF0000000000000,  // endless
                                      0x7F8000007F800000,  // the same for small ones
                                      0x7E37E43C8800759C,  // 1e300
                                      0x000000017FFFFFFF};
    auto* const bytes = reinterpret_cast<uint8_t*>(&frame);
    for (unsigned count = 1 + random() % 200; count > 0; --count) {
        // The remainder is taken before the shift, so the width is 1, 2, 4 or 8 bytes.
        const size_t width = size_t{1} << random() % 4;
        // A multiple of the width, so that a write tends to hit whole fields, and it ends within
        // the record.
        const size_t place = random() % (sizeof frame / width) * width;
        // The version at the start of the record stays as it is; such a draw is used up without a
        // write.
        if (place < sizeof frame.version) continue;
        std::memcpy(bytes + place, &kExtremes[random() % std::size(kExtremes)], width);
    }
}

// Whatever stands in a stored frame, it makes an image or says why it can't. The sanitizers see
// what goes wrong on the way. QM_SPOILT_RECORDS gives another number of records, QM_DAMAGED_SEED
// the first of them.
TEST_F(AllCorrectionsTest, SpoiltRecordsSpoilNothingElse) {
    constexpr SIZE kSize{60, 40};
    constexpr int64_t kLargest = 200'000;  // pixels
    const char* const wanted = getenv("QM_SPOILT_RECORDS");
    const char* const seed = getenv("QM_DAMAGED_SEED");
    const int count = wanted ? std::stoi(wanted) : 150;
    const int first = seed ? std::stoi(seed) : 0;
    int made = 0;
    for (int i = first; i < first + count; ++i) {
        SCOPED_TRACE("record " + std::to_string(i));
        // Each record has its own generator, so record 87 can be repeated alone with
        // QM_DAMAGED_SEED=87 and QM_SPOILT_RECORDS=1. One is added because this generator treats
        // seed 0 like seed 1, which would make the first two sequences equal.
        std::minstd_rand random(static_cast<unsigned>(i) + 1);
        // The first numbers of neighbouring seeds differ by a small fixed step. Some rounds spread
        // them.
        for (int warm = 0; warm < 9; ++warm) random();
        static const TestPicture kPictures[] = {MakeColorfulPicture(8), MakeColorfulPicture(16)};
        FrameSettings frame = Open(kPictures[i % 2]);
        frame.contrastOptimisationOn = random() % 4 == 0;
        SpoilRecord(frame, random);
        // As frame lists, entries of jobs, and settings sets in hot folders come in.
        FrameList frames{frame};
        // Records 0, 3, 6 and so on are repaired and then validated, 1, 4, 7 only validated, and
        // 2, 5, 8 get their values repaired and a new rectangle.
        if (i % 3 == 0) RepairStoredFrame(frames.front(), gFrameSource);
        if (i % 3 < 2) ValidateFrameList(frames, gFrameSource);
        if (i % 3 == 2) {
            RepairFrameValues(frames.front());
            ResetFrameRect(frames.front(), gCurrentImage.width, gCurrentImage.height);
        }
        WritableGeneralSettings().internalNegative = random() % 4 == 0;
        // Once with a given size and once with the size that follows from the frame itself, which
        // spoilt scales and rectangles can make huge.
        for (const std::optional<SIZE> size : {std::optional(kSize), std::optional<SIZE>()}) {
            const ImageJob job = MakeImageJob(frames.front(), ImagePurpose::Output, size);
            EXPECT_GE(std::min({job.frameArea.left, job.frameArea.top, job.outputWidth,
                                job.outputHeight}),
                      0);
            // Multiplied in 64 bits, since two large 32-bit sides would overflow. Images above the
            // limit are passed over, as they would take too long.
            if (int64_t{job.outputWidth} * job.outputHeight > kLargest) continue;
            FinalImage image(job);
            // A reason for not making the image is a good answer here.
            if (!image.Start().empty()) continue;
            RowBlock rows;
            int32_t top = 0;
            while (image.Read(16, rows).empty() && rows.Count() > 0) top += rows.Count();
            // Counts an image only when all its rows have come.
            made += top == job.outputHeight;
        }
    }
    // A record can give two images, so 150 records can give 300, and more than 75 are wanted. This
    // keeps the test from passing when nearly everything is refused.
    EXPECT_GT(made, count / 2);
    WritableGeneralSettings().internalNegative = 0;
}

TEST_F(AllCorrectionsTest, MasksStayOnWhatTheyWereDrawnOn) {
    // A red picture of 1 x 0.5 inches, and a mask over its pixels 60 to 150 and 30 to 90 that was
    // drawn on a preview of a third of its size.
    TestPicture picture(300, 150, 3, 8);
    for (size_t i = 0; i < picture.samples.size(); i += 3) picture.samples[i] = 200;
    // The preview was 100 by 50, so a pixel of it stands for 3 of the picture: 20 to 50 becomes 60
    // to 150, and 10 to 30 becomes 30 to 90.
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 128, "drawn", {Region(RECT{20, 10, 50, 30}), {0, 0, 100, 50}}));
    WritableGeneralSettings().generalSizeSoftMask = 0.021;  // 6 pixels of the picture
    const FrameSettings whole = Open(picture);

    const DoubleRect part{0.125, 0.0625, 0.75, 0.375};  // from pixel (37.5, 18.75) on
    // For the enlarged part, the left side of the mask is (60 - 37.5) * 4 = 90 and the right one
    // (150 - 37.5) * 4 = 450. That image is 900 by 450, so mirroring gives 900 - 450 = 450 to 900
    // - 90 = 810. The quarter turn makes columns from rows, 450 - 285 = 165 to 450 - 45 = 405, and
    // rows from columns.
    const struct {
        const char* name;
        DoubleRect rect;
        float percent;
        OrientationChoice orientation;
        SharpenMode filter;
        RECT touched;  // the pixels of the image that the layer changes
        // The soft edge scales with the image: 0.021 inches are 6.3 pixels at 300 per inch, 3.15
        // at half the size and 25.2 at four times the size, cut to whole pixels.
        int edge;      // the last of these rings is the first with the full effect
    } cases[] = {
        {"whole", whole.frameRect, 100, {}, {}, {60, 30, 150, 90}, 6},
        {"halved", whole.frameRect, 50, {}, {}, {30, 15, 75, 45}, 3},
        {"enlarged part", part, 400, {}, {}, {90, 45, 450, 285}, 25},
        {"sharpened", part, 400, {}, SharpenMode::Usm, {90, 45, 450, 285}, 25},
        {"mirrored", part, 400, {.mirrorH = true}, {}, {450, 45, 810, 285}, 25},
        {"turned", part, 400, {.rotation = 1}, {}, {165, 90, 405, 450}, 25},
    };
    for (const auto& c : cases) {
        FrameSettings frame = whole;
        frame.frameRect = c.rect;
        frame.scaleX = frame.scaleY = c.percent;
        SetFrameOrientation(frame, c.orientation);
        ChooseSharpenMode(frame, c.filter);
        frame.colorLayers[0].sixColorTable[kCyan] = 100;  // takes all red away
        StoreText(frame.colorLayers[0].maskName, "drawn");
        TestPicture image = Produce(MakeImageJob(frame, ImagePurpose::Output), 16);

        int wrong = 0;
        for (int32_t y = 0; y < image.height; ++y) {
            for (int32_t x = 0; x < image.width; ++x) {
                // The distance to the nearest side, 1 for the outermost pixels of the touched area
                // and 0 or less outside it.
                const int ring = std::min({x + 1 - c.touched.left, c.touched.right - x,
                                           y + 1 - c.touched.top, c.touched.bottom - y});
                // In whole numbers, to meet the image exactly. In the third of 6 rings, coverage
                // is 3 * 255 / 6 = 127, and of the red 200 * 128 / 255 = 100 is left.
                const int coverage = std::clamp(ring, 0, c.edge) * 255 / c.edge;
                wrong += image.At(x, y, 0) != 200 * (255 - coverage) / 255;
            }
        }
        EXPECT_EQ(wrong, 0) << c.name;
    }
}

// Stored jobs of other programs ask for it.
TEST_F(AllCorrectionsTest, CalibratedDevicesHaveTheSameColorsAtAllDepths) {
    const std::string file = *GetProductDataFolder() + "device.itp";
    // The file is named device.itp, and the preference below refers to it without the ending.
    ASSERT_TRUE(SaveFileAtomically(file, test::MakeItpFile(std::endian::little, 2)));
    StoreText(WritableGeneralSettings().cmsIndividualProfile, "device");
    // Sets the input mode, makes the image and answers one pixel on the scale of 8 bits, so the
    // same expectations serve both depths. The picture is of one colour, so the place doesn't
    // matter.
    const auto produce = [&](const FrameSettings& frame, InputColorMode mode) {
        WritableGeneralSettings().cmsInputToInternal = mode;
        TestPicture image = Produce(MakeImageJob(frame, ImagePurpose::Output), 100);
        const int step = image.bits == 16 ? 257 : 1;
        return std::array{image.At(9, 9, 0) / step, image.At(9, 9, 1) / step,
                          image.At(9, 9, 2) / step};
    };
    for (const auto& [pictureBits, bits] : {std::pair{8, 8}, {16, 8}, {16, 16}}) {
        SCOPED_TRACE(testing::Message() << pictureBits << " bits to " << bits);
        TestPicture picture(20, 20, 3, pictureBits);
        for (size_t i = 0; i < picture.samples.size(); ++i)
            picture.samples[i] = std::array{180, 90, 45}[i % 3] * (pictureBits == 16 ? 257 : 1);
        FrameSettings frame = Open(picture);
        frame.bitsPerChannel = static_cast<uint8_t>(bits);
        // Lighter by the greys, then red and green are exchanged.
        const auto [red, green, blue] = produce(frame, kCalibratedInput);
        // 180, 90 and 45 become about 200, 100 and 50, and the exchange puts 100 into red and 200
        // into green.
        EXPECT_NEAR(red, 100, 2);
        EXPECT_NEAR(green, 200, 2);
        EXPECT_NEAR(blue, 50, 2);

        WritableGeneralSettings().internalNegative = 1;
        // The calibration isn't applied to negatives, so both modes have to give the same pixel.
        EXPECT_EQ(produce(frame, kCalibratedInput), produce(frame, kPlainInput)) << "negative";
        WritableGeneralSettings().internalNegative = 0;
        StoreText(WritableGeneralSettings().cmsIndividualProfile, "gone");
        // Set again because the two calls above may run in either order, and the later one decides
        // the mode.
        WritableGeneralSettings().cmsInputToInternal = kCalibratedInput;
        // A missing calibration has to be named as an obstacle before any row is made.
        EXPECT_NE(FindOutputObstacle(MakeImageJob(frame, ImagePurpose::Output)), "");
        // The next depth needs the profile again.
        StoreText(WritableGeneralSettings().cmsIndividualProfile, "device");
    }
}

}  // namespace
}  // namespace qm
