/*
 * Renders small synthetic TIFF pictures through FinalImage and compares the finished samples with
 * computed values or with a second rendering. A test draws a picture, the fixture writes it to a
 * temporary folder and builds a job for it, the test changes some settings, and Produce starts the
 * image and reads it to its end in bands of a chosen height. Reading the same job with different
 * band heights shows whether filters that need neighbouring rows join seamlessly. Start must
 * succeed before Read is called, and a failure comes back as text, with an empty string for
 * success.
 */
#include "engine/pipeline/final_image.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <set>
#include <utility>

#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_defaults.h"
#include "engine/image/image_error.h"
#include "engine/image/progress.h"
#include "platform/base/region.h"
#include "support/canceller.h"
#include "support/printed_page.h"
#include "support/temp_folder.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

using test::TestPicture;

// The waves differ per channel in both frequency and phase, so swapped channels, rows or columns
// give different samples. The term 0.5 + 0.5 * wave stays between 0 and 1, so the cast can't leave
// the range of 8 or 16 bits.
TestPicture MakePattern(int32_t width, int32_t height, int channels, int bits) {
    TestPicture picture(width, height, channels, bits);
    const int range = bits == 16 ? 65535 : 255;
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
            for (int c = 0; c < channels; ++c) {
                const double wave = std::sin(0.05 * x * (c + 1)) * std::cos(0.07 * y + c);
                picture.At(x, y, c) = static_cast<uint16_t>((0.5 + 0.5 * wave) * range);
            }
        }
    }
    return picture;
}

// The output has the size of the picture and the whole image has that size too, so nothing is
// scaled until a test sets other sizes. Kind and depth follow the picture, which makes the job a
// plain copy to which a test adds the one correction it wants to see.
ImageJob MakeJob(const std::string& path, const TestPicture& picture) {
    ImageJob job;
    job.frame = {};
    for (ToneChannelBlock& block : job.frame.toneBlocks) block = ToneChannelBlock();
    job.frame.imageKind = picture.channels == 3 ? kColorImageKind : 0;
    job.frame.bitsPerChannel = static_cast<uint8_t>(picture.bits);
    job.source.path = path;
    job.source.info.info = {picture.width,
                            picture.height,
                            300,
                            300,
                            static_cast<int16_t>(picture.channels),
                            static_cast<int16_t>(picture.bits)};
    job.source.isDeep = picture.bits == 16;
    job.source.area = {0, 0, picture.width, picture.height};
    job.outputWidth = picture.width;
    job.outputHeight = picture.height;
    job.wholeSize = {picture.width, picture.height};
    return job;
}

// All samples, pixel by pixel.
std::vector<uint16_t> Produce(const ImageJob& job, int32_t band) {
    FinalImage image(job);
    const std::string error = image.Start();
    EXPECT_EQ(error, "");
    if (!error.empty()) return {};
    std::vector<uint16_t> samples;
    // The same block is filled again by each Read, and a block without rows marks the end. The
    // last band may be lower than asked for: 61 rows in bands of 10 end with a band of 1.
    for (RowBlock rows;;) {
        EXPECT_EQ(image.Read(band, rows), "");
        if (rows.Count() == 0) break;
        for (int32_t y = 0; y < rows.Count(); ++y) {
            for (int32_t x = 0; x < rows.Width(); ++x) {
                for (int32_t c = 0; c < rows.Planes(); ++c) {
                    // Both depths are widened to 16 bits, so that one vector type serves for
                    // comparisons. Line art comes as packed bytes, not pixels: a picture 4 pixels
                    // wide gives a single sample.
                    samples.push_back(rows.SampleBytes() == 2 ? rows.As<uint16_t>().At(x, y, c)
                                                              : rows.As<uint8_t>().At(x, y, c));
                }
            }
        }
    }
    // The number of rows must match the output height, not the height of the source, since a job
    // may scale.
    EXPECT_EQ(image.RowsRead(), job.outputHeight);
    return samples;
}

// Gives each test its own temporary folder, which must live as long as any image that still reads
// from it.
class FinalImageTest : public testing::Test {
 protected:
    // Each call writes to the same file name, so a later call replaces the picture that an earlier
    // job points to. A test that needs results from two pictures has to produce the first before
    // it calls this for the second.
    ImageJob Job(const TestPicture& picture) {
        const std::string path = m_folder.File("picture.tif");
        test::WriteTiff(path, picture);
        return MakeJob(path, picture);
    }
    test::TempFolder m_folder;
};

TEST_F(FinalImageTest, AnUncorrectedPictureKeepsItsValues) {
    for (const int channels : {1, 3}) {
        for (const int bits : {8, 16}) {
            const TestPicture picture = MakePattern(97, 61, channels, bits);
            ImageJob job = Job(picture);
            EXPECT_EQ(Produce(job, 10), picture.samples) << channels << " x " << bits;
            job.settings.specialLimitGammaslope = 1;  // there is no gamma to apply
            EXPECT_EQ(Produce(job, 10), picture.samples) << channels << " x " << bits;
        }
    }
}

// The size, sharpening, saturation and colour changes are all active, so rows depend on their
// neighbours across the edges of bands. Of the 140 rows, bands of 16 leave 12 for the last one and
// bands of 33 leave 8.
TEST_F(FinalImageTest, BandsAndThreadsDontChangeARow) {
    TestPicture picture = MakePattern(300, 200, 3, 8);
    ImageJob job = Job(picture);
    job.outputWidth = 211;
    job.outputHeight = 140;
    job.frame.sharpenMode = 1;
    job.frame.usmIntensity = 100;
    job.frame.pictureSaturation = 20;
    job.frame.globalColorValues = {10, -20, 30, 0, 5, 50};
    const auto whole = Produce(job, 140);
    EXPECT_EQ(Produce(job, 1), whole);
    EXPECT_EQ(Produce(job, 16), whole);
    // The limit holds until the end of the test, so this last rendering runs on one thread while
    // the earlier ones were free to use more.
    const ThreadLimit oneThread(1);
    EXPECT_EQ(Produce(job, 33), whole);
}

TEST_F(FinalImageTest, MakesGreyAndLineArtFromColour) {
    TestPicture picture(4, 1, 3, 8);
    // Four pixels: pure red, a dull blue, grey, and one whose green is just below the middle. The
    // last has the mean (10 + 127 + 128) / 3 = 88.3, which becomes 88.
    picture.samples = {255, 0, 0, 30, 60, 90, 200, 200, 200, 10, 127, 128};
    ImageJob job = Job(picture);
    job.frame.imageKind = 0;
    EXPECT_EQ(Produce(job, 1), (std::vector<uint16_t>{85, 60, 200, 88}));  // means of the channels
    job.settings.specialColourFilter = 1;                                  // through a red filter
    EXPECT_EQ(Produce(job, 1), (std::vector<uint16_t>{255, 30, 200, 10}));
    job.settings.specialColourFilter = 0;
    job.frame.bitsPerChannel = 1;  // green below the middle is black
    // A set bit is black and the first pixel is the highest bit. The greens 0, 60, 200 and 127
    // give 1, 1, 0, 1, and the four unused bits of the byte stay 0. The filter is back at 0 here,
    // so this threshold looks at green and not at the mean, which would make the last pixel black
    // as well.
    EXPECT_EQ(Produce(job, 1), (std::vector<uint16_t>{0b11010000}));
}

TEST_F(FinalImageTest, InvertsWhereTheFrameSaysSo) {
    for (const int channels : {1, 3}) {
        for (const int bits : {8, 16}) {
            const TestPicture picture = MakePattern(50, 40, channels, bits);
            ImageJob job = Job(picture);
            job.frame.invert = 1;
            auto expected = picture.samples;
            // The mirror value is taken from the full range of the depth: 255 - 100 = 155 for
            // bytes, 65535 - sample for deep pictures.
            for (uint16_t& sample : expected) sample = (bits == 16 ? 65535 : 255) - sample;
            EXPECT_EQ(Produce(job, 10), expected) << channels << " x " << bits;
        }
    }
    // Exactly eight pixels fill one byte without padding. That is what lets the inverted byte be
    // compared with 255 minus the upright one, because padding bits would not have to flip.
    TestPicture lines(8, 1, 1, 8);
    lines.samples = {0, 255, 100, 127, 128, 200, 0, 0};
    ImageJob job = Job(lines);
    job.frame.bitsPerChannel = 1;
    const auto upright = Produce(job, 1);
    job.frame.invert = 1;
    EXPECT_EQ(Produce(job, 1).at(0), 255 - upright.at(0));
}

TEST_F(FinalImageTest, ReducesDeepPicturesToEightBits) {
    TestPicture picture(3, 1, 3, 16);
    // The values are divided by 257 and rounded, not shifted: 1000 / 257 = 3.9 gives 4, where
    // dropping the low byte would give 3. In the same way 40000 gives 156 and 65535 gives exactly
    // 255.
    picture.samples = {0, 32768, 65535, 257, 514, 12850, 65535, 40000, 1000};
    ImageJob job = Job(picture);
    job.frame.bitsPerChannel = 8;
    EXPECT_EQ(Produce(job, 1), (std::vector<uint16_t>{0, 128, 255, 1, 2, 50, 255, 156, 4}));
}

// The gamma that the samples carry is neither missed nor applied twice, whichever way they take.
TEST_F(FinalImageTest, DeepPicturesKeepTheirTonesThroughColourFilters) {
    // A grey staircase in steps of 36 byte levels, each multiplied by 257 so that it has an exact
    // 8-bit counterpart. As the three channels are equal, each filter must lead to the same grey.
    TestPicture picture(8, 1, 3, 16);
    for (int x = 0; x < 8; ++x) {
        for (int c = 0; c < 3; ++c) picture.At(x, 0, c) = static_cast<uint16_t>(x * 36 * 257);
    }
    for (const double gamma : {1.8, 2.2}) {
        ImageJob job = Job(picture);
        // The source gamma equals the gamma of the settings, so the two cancel and the tones must
        // come out unchanged. A gamma applied once too often or left out would bend the staircase
        // in the middle while its black end stayed right.
        job.source.gamma = job.settings.generalGammaR = gamma;
        job.frame.imageKind = 0;
        for (const uint8_t filter : {0, 1, 2, 3}) {
            job.settings.specialColourFilter = filter;
            job.frame.bitsPerChannel = 16;
            std::vector<uint16_t> expected{0, 9252, 18504, 27756, 37008, 46260, 55512, 64764};
            EXPECT_EQ(Produce(job, 1), expected) << gamma << ", " << int{filter};
            job.frame.bitsPerChannel = 8;
            expected = {0, 36, 72, 108, 144, 180, 216, 252};
            EXPECT_EQ(Produce(job, 1), expected) << gamma << ", " << int{filter};
            job.frame.bitsPerChannel = 1;
            // The steps 0, 36, 72 and 108 lie below the middle and become black bits, 144 to 252
            // become white ones.
            EXPECT_EQ(Produce(job, 1), (std::vector<uint16_t>{0b11110000}));
        }
    }
}

TEST_F(FinalImageTest, WhatLiesBelowTheShadowPointIsBlack) {
    TestPicture picture(8, 1, 1, 8);
    picture.samples = {0, 3, 7, 10, 13, 20, 100, 255};
    ImageJob job = Job(picture);
    job.frame.toneBlocks[kMasterTone].shadowPoint = 10;
    job.frame.toneBlocks[kMasterTone].highlightPoint = 250;
    // (level - 10) * 255 / 240
    EXPECT_EQ(Produce(job, 1), (std::vector<uint16_t>{0, 0, 0, 0, 3, 11, 96, 255}));
}

TEST_F(FinalImageTest, QuietensCameraRawPicturesAlikeInAllBands) {
    TestPicture picture = MakePattern(60, 90, 3, 16);
    // Flips two bits in every seventh sample, which moves it by 1024 or 3072 up or down. Seven is
    // no multiple of three, so the disturbed samples wander through all three channels.
    for (size_t i = 0; i < picture.samples.size(); i += 7) picture.samples[i] ^= 0x0C00;
    ImageJob job = Job(picture);
    job.source.isCameraRaw = true;
    // This rendering already counts as camera raw, so that the difference checked below can come
    // only from the two noise settings.
    const auto noisy = Produce(job, 90);
    job.frame.colorNoiseReduction = 60;
    job.frame.luminanceSmoothing = 40;
    const auto whole = Produce(job, 90);
    EXPECT_NE(whole, noisy);
    EXPECT_EQ(Produce(job, 7), whole);
}

TEST_F(FinalImageTest, ReportsNoiseThatCantBeReduced) {
    // A working space whose green is its red has no way back from Lab.
    auto profile = *GetStandardProfile(StandardSpace::kSrgb).Open();
    const auto red = profile.GetElement(IccSignature("rXYZ"));
    profile.SetElement(IccSignature("gXYZ"), std::vector<uint8_t>(red.begin(), red.end()));
    const std::string path = m_folder.File("flat.icc");
    ASSERT_TRUE(SaveFileAtomically(path, profile.Serialize()));

    ImageJob job = Job(MakePattern(20, 40, 3, 16));
    StoreText(job.settings.cmsProfileInternal, path);
    job.source.isCameraRaw = true;
    job.frame.colorNoiseReduction = 60;
    FinalImage image(job);
    // Start must still succeed with this profile. The failure belongs to the first Read, and its
    // text is compared in full so that no other error can pass for it.
    ASSERT_EQ(image.Start(), "");
    RowBlock rows;
    EXPECT_EQ(image.Read(10, rows), GetImageErrorText(job.source.path, kImageConversionFailed));
}

// Each plane is sharpened as a grey picture of its own would be.
TEST_F(FinalImageTest, SharpensLabImagesWhenTheyAreFinished) {
    using enum SharpenMode;
    // Takes the job by value, so the settings for one mode don't leak into the next call. The
    // strength is the same for plain modes too, so that only the mode decides whether anything is
    // sharpened.
    const auto sharpen = [](ImageJob job, SharpenMode mode, int32_t band) {
        job.frame.sharpenMode = static_cast<uint8_t>(mode);
        job.frame.usmIntensity = 200;
        job.frame.usmMatrix = 2;
        job.frame.usmSharpenUpTo = job.frame.usmLightContour = job.frame.usmDarkContour = 100;
        return Produce(job, band);
    };
    // Each pair holds a mode without sharpening and the mode that adds it. The unsharpened Lab
    // image of the first is the starting point from which the result of the second is rebuilt by
    // hand.
    for (const auto& [plain, sharp] : {std::pair{NoFilter, Usm}, {Descreen, UsmDescreen}}) {
        for (const int bits : {8, 16}) {
            ImageJob job = Job(MakePattern(50, 31, 3, bits));
            job.settings.cmsInternalToOutput = kLabOutput;
            const auto lab = sharpen(job, plain, 31);
            // Both renderings of the colour picture have to be finished before the loop below,
            // since Job(grey) overwrites the file they read.
            const auto sharpened = sharpen(job, sharp, 2);  // bands lower than the filter
            auto expected = lab;
            for (size_t plane = 0; plane < 3; ++plane) {
                TestPicture grey(50, 31, 1, bits);
                for (size_t i = 0; i < grey.samples.size(); ++i)
                    grey.samples[i] = lab[3 * i + plane];
                // Descreening has already happened in the Lab image, so the single planes get
                // plain Usm in both cases. Sample i of a plane sits at 3 * i + plane in the
                // interleaved image.
                const auto alone = sharpen(Job(grey), Usm, 31);
                for (size_t i = 0; i < alone.size(); ++i) expected[3 * i + plane] = alone[i];
            }
            // Guards the comparison that follows: if sharpening did nothing at all, the rebuilt
            // image and the real one would agree for the wrong reason.
            EXPECT_NE(expected, lab);
            EXPECT_TRUE(sharpened == expected) << "mode " << int(sharp) << ", " << bits << " bits";
        }
    }
}

TEST_F(FinalImageTest, RemovesTheScreenOfPrints) {
    // Dots as they are printed: every other pixel is black.
    for (const int bits : {8, 16}) {
        TestPicture picture(60, 41, 3, bits);
        const int white = bits == 16 ? 65535 : 255;
        for (int32_t y = 0; y < picture.height; ++y) {
            for (int32_t x = 0; x < picture.width; ++x) {
                for (int c = 0; c < 3; ++c)
                    picture.At(x, y, c) = static_cast<uint16_t>((x + y) % 2 * white);
            }
        }
        ImageJob job = Job(picture);
        // Black and white pixels alternate in both directions, so a smoothed sample must lie near
        // half of white. The tolerance is 5 levels of 255, or 1310 of 65535.
        job.frame.sharpenMode = static_cast<uint8_t>(SharpenMode::Descreen);
        const auto smooth = Produce(job, 41);
        ASSERT_EQ(smooth.size(), picture.samples.size());
        for (const uint16_t sample : smooth) EXPECT_NEAR(sample, white / 2, white / 50);
        // Bands of 1 are lower than any neighbourhood the filter looks at, and bands of 40 leave a
        // single row for the last one.
        for (const int band : {1, 7, 40}) EXPECT_EQ(Produce(job, band), smooth) << band;

        job.frame.sharpenMode = static_cast<uint8_t>(SharpenMode::UsmDescreen);
        job.frame.usmIntensity = 100;
        EXPECT_EQ(Produce(job, 41).size(), smooth.size());
    }
}

// Switches on one layer and fills 15 of the 72 table entries, from 0 to 70 in steps of 5. The step
// of 5 spreads the changes over the table, so that they aren't confined to one kind of entry.
void AddColorLayer(FrameSettings& frame) {
    frame.colorLayerCount = 1;
    frame.colorLayers[0].enabled = 1;
    frame.colorLayers[0].form = kTwelveColors;
    for (int i = 0; i < 72; i += 5) frame.colorLayers[0].twelveColorTable[i] = 40;
}

// A print of 133 lines per inch, scanned at 600 and wanted at 300 pixels per inch.
class DescreenedImageTest : public FinalImageTest {
 protected:
    // Scanning at 600 for an output at 300 halves both sides, so a print of 480 x 400 becomes an
    // image of 240 x 200. The frame covers the whole image here; a test that wants only a part of
    // it must change wholeSize and frameArea together.
    ImageJob PrintJob(const TestPicture& print, SharpenMode mode) {
        ImageJob job = Job(print);
        job.temporaryFolder = m_folder.Path();
        ChooseSharpenMode(job.frame, mode);
        job.frame.screenFrequency = 133;
        job.frame.descreenWindow = 17;
        job.frame.inputResolution = 300;
        job.frame.scaleX = job.frame.scaleY = 100;
        job.descreenResolution = 600;
        job.outputWidth = print.width / 2;
        job.outputHeight = print.height / 2;
        job.wholeSize = {job.outputWidth, job.outputHeight};
        job.frameArea = {0, 0, job.outputWidth, job.outputHeight};
        return job;
    }
};

TEST_F(DescreenedImageTest, IsTheSameInAllBandsAndTakesOtherCorrections) {
    for (const int bits : {8, 16}) {
        const TestPicture print = test::PrintTint(480, 400, 3, bits, {133});
        for (const SharpenMode mode :
             {SharpenMode::UsmDescreen, SharpenMode::AutoDescreenRetainText}) {
            ImageJob job = PrintJob(print, mode);
            job.frame.contrastOptimisationOn = 1;
            const auto whole = Produce(job, 200);
            // A filter that works on the scan must still deliver the output size, 240 x 200 pixels
            // of three samples. Bands of 7 then end with one of 4 rows.
            EXPECT_EQ(whole.size(), size_t{240} * 200 * 3);
            EXPECT_EQ(Produce(job, 7), whole);
        }
    }
}

TEST_F(DescreenedImageTest, HasMaskedColorsWhereTheyAreWithoutFilter) {
    const TestPicture print = test::PrintPage(
        480, 400, 3, 8, {133}, [](int32_t, int32_t, int plane) { return 0.7 - 0.2 * plane; });
    ImageJob job = PrintJob(print, SharpenMode::AutoDescreen);
    // The image is the middle of a larger picture.
    job.wholeSize = {400, 300};
    // This area is 240 x 200, the same as the output, so one pixel of the frame is one pixel of
    // the image and only the offset of 100 and 50 has to be taken off.
    job.frameArea = {100, 50, 340, 250};
    const auto plain = Produce(job, 200);
    // The mask is given in the coordinates of the whole picture. Less the offset of the frame, 150
    // to 250 becomes 50 to 150 across, and 100 to 160 becomes 50 to 110 down, which are the edges
    // expected at the end.
    job.masks["spot"] = std::make_shared<const Region>(RECT{150, 100, 250, 160});
    AddColorLayer(job.frame);
    StoreText(job.frame.colorLayers[0].maskName, "spot");
    const auto layered = Produce(job, 200);
    // Starts inside out, with left and top at the far edges and right and bottom at 0, so that the
    // first changed pixel sets all four sides. If nothing changed it would stay like this and fail
    // the checks.
    RECT changed{240, 200, 0, 0};
    for (int32_t y = 0; y < 200; ++y) {
        for (int32_t x = 0; x < 240; ++x) {
            const size_t i = (size_t(y) * 240 + x) * 3;
            // Looks at the first channel and ignores differences below 10 levels, so that faint
            // traces around the mask don't widen the rectangle.
            if (std::abs(layered[i] - plain[i]) < 10) continue;
            changed = {std::min(changed.left, x), std::min(changed.top, y),
                       std::max(changed.right, x + 1), std::max(changed.bottom, y + 1)};
        }
    }
    EXPECT_NEAR(changed.left, 50, 3);
    EXPECT_NEAR(changed.top, 50, 3);
    EXPECT_NEAR(changed.right, 150, 3);
    EXPECT_NEAR(changed.bottom, 110, 3);
}

// Descreening does its long work in Start, so that is where a person must be able to stop it. A
// first run counts the polls, then one run per poll is cancelled at that poll, and each must
// report an error instead of passing off a half-made image as finished.
TEST_F(DescreenedImageTest, EndsWhereThePersonStopsIt) {
    const TestPicture print = test::PrintTint(700, 700, 3, 8, {133});
    for (const SharpenMode mode :
         {SharpenMode::AutoDescreen, SharpenMode::AutoDescreenRetainText}) {
        const ImageJob job = PrintJob(print, mode);
        constexpr int kAnyText = 12;
        int polls = 0;
        {
            const test::Canceller watcher;
            const ProgressScope progress(kAnyText);
            EXPECT_EQ(FinalImage(job).Start(), "");
            // The count has to be taken while the watcher still exists, as it goes away at the end
            // of this block.
            polls = watcher.polls;
        }
        // Makes sure that the loop below has several points to try; with no polls it would pass
        // without testing anything.
        EXPECT_GT(polls, 5);
        for (int poll = 1; poll <= polls; ++poll) {
            const test::Canceller canceller(poll);
            const ProgressScope progress(kAnyText);
            EXPECT_NE(FinalImage(job).Start(), "") << poll << " of " << polls;
        }
    }
}

TEST_F(FinalImageTest, OptimisesTheContrastOfTheWholeImage) {
    const TestPicture picture = MakePattern(120, 130, 3, 8);
    ImageJob job = Job(picture);
    job.temporaryFolder = m_folder.Path();
    job.frame.contrastOptimisationOn = 1;
    job.frame.contrastStrength = 60;
    job.frame.contrastShadowWidth = 30;
    const auto whole = Produce(job, 130);
    EXPECT_NE(whole, picture.samples);
    EXPECT_EQ(Produce(job, 11), whole);

    // Too large for the memory, and no place on disk: no image, rather than one without contrast.
    job.outputWidth = job.outputHeight = 20000;
    job.wholeSize = {20000, 20000};
    job.temporaryFolder = m_folder.File("missing");
    EXPECT_NE(FinalImage(job).Start(), "");
    // The same huge size and the missing folder are no obstacle without contrast optimisation,
    // which shows that the failure above came from the need to hold the whole image.
    job.frame.contrastOptimisationOn = 0;
    EXPECT_EQ(FinalImage(job).Start(), "");
}

// All at once gives what a person would get who delivers the picture after each single correction
// and opens it again.
TEST_F(FinalImageTest, CorrectionsFollowEachOtherInOrder) {
    using Correction = void (*)(FrameSettings&);
    const Correction saturation = [](FrameSettings& frame) { frame.pictureSaturation = 30; };
    const Correction sharpening = [](FrameSettings& frame) {
        frame.sharpenMode = 1;
        frame.usmIntensity = 150;
    };
    const Correction hues = [](FrameSettings& frame) {
        frame.globalColorValues = {40, -20, 30, 0, 90, 50};
    };
    const Correction layer = AddColorLayer;
    const Correction contrast = [](FrameSettings& frame) {
        frame.contrastOptimisationOn = 1;
        frame.contrastStrength = 60;
        frame.contrastShadowWidth = 60;
    };
    // Each list is in the order in which the corrections must act. Sharpening comes right after
    // saturation when there is no contrast optimisation, but last when there is one.
    for (const std::vector<Correction>& corrections :
         {std::vector{saturation, sharpening, hues, layer},
          std::vector{saturation, hues, layer, contrast, sharpening}}) {
        for (const int bits : {8, 16}) {
            TestPicture picture = MakePattern(90, 70, 3, bits);
            ImageJob job = Job(picture);
            for (const Correction correct : corrections) correct(job.frame);
            // Each correction sets fields of its own, so the order of these calls doesn't matter
            // and the image has to find the right order itself. This must run before the loop
            // below, which overwrites the picture file.
            const auto together = Produce(job, 17);
            for (const Correction correct : corrections) {
                job = Job(picture);
                correct(job.frame);
                // The result becomes the source of the next correction, rounded to the depth of
                // the picture each time. The samples are compared exactly, so the combined
                // rendering has to round between its steps in the same way.
                picture.samples = Produce(job, 70);
            }
            EXPECT_EQ(together, picture.samples) << bits << " bits, " << corrections.size();
        }
    }
}

// Alone they are removed row by row, with other corrections from the whole image.
TEST_F(FinalImageTest, RemovesRedEyesInsideTheirMarks) {
    for (const int bits : {8, 16}) {
        const int unit = bits == 16 ? 257 : 1;
        TestPicture picture(80, 60, 3, bits);
        for (int32_t y = 0; y < 60; ++y) {
            for (int32_t x = 0; x < 80; ++x) {
                // A chessboard of squares of 20 pixels, alternating between a strong red and a
                // dull colour whose green rises slowly to the right. The marks cut through the
                // squares, so both colours occur inside and outside them.
                const bool isRed = (x / 20 + y / 20) % 2 == 1;
                picture.At(x, y, 0) = static_cast<uint16_t>(unit * (isRed ? 160 : 90));
                picture.At(x, y, 1) = static_cast<uint16_t>(unit * (isRed ? 40 : 95 + x / 2));
                picture.At(x, y, 2) = static_cast<uint16_t>(unit * 50);
            }
        }
        ImageJob job = Job(picture);
        const auto plain = Produce(job, 60);
        const RECT marks{15, 10, 70, 41};
        job.frame.redEyeName[0] = 'a';
        job.frame.redEyeDetection = 25;
        job.frame.redEyeDarkness = 30;
        job.redEyes = std::make_shared<const Region>(marks);
        job.frameArea = {0, 0, 80, 60};
        const auto corrected = Produce(job, 7);
        int darkened = 0;
        for (size_t i = 0; i < plain.size(); i += 3) {
            const auto x = static_cast<int32_t>(i / 3 % 80);
            const auto y = static_cast<int32_t>(i / 3 / 80);
            const bool isInside =
                x >= marks.left && x < marks.right && y >= marks.top && y < marks.bottom;
            if (!isInside) {
                EXPECT_EQ(corrected[i], plain[i]) << x << " " << y;
            }
            // The picture has only 160 and 90 as red values, so anything below 40 was darkened by
            // the correction. The marks hold 830 red pixels, of which more than 700 must be found.
            darkened += corrected[i] < 40 * unit;
        }
        EXPECT_GT(darkened, 700);

        job.frame.sharpenMode = 1;
        job.frame.usmIntensity = 150;
        const auto alone = Produce(job, 7);
        Cloning elsewhere;
        // The stroke lies at -900, far off the picture, so it should change no pixel. It gives the
        // job cloning to do all the same, and the eyes must then come out exactly as in the bands
        // of 7 without it.
        elsewhere.strokes.push_back({{.width = 5, .height = 5}, {{{-900, 0}, {0, 0}}}});
        job.cloning = std::make_shared<const Cloning>(elsewhere);
        job.frame.frameRect = {0, 0, 0.1, 0.1};
        EXPECT_EQ(Produce(job, 60), alone) << bits;
    }
}

TEST_F(FinalImageTest, SaysWhyAnImageCantBeMade) {
    const TestPicture picture = MakePattern(8, 8, 3, 8);
    // The jobs below are copies of this one with a single fault each, so every error text can be
    // traced to one cause.
    const ImageJob good = Job(picture);
    ImageJob separation = good;
    separation.settings.cmsInternalToOutput = 3;
    ImageJob missing = good;
    missing.source.path = m_folder.File("gone.tif");
    ImageJob large = good;
    large.outputWidth = 70000;
    ImageJob redEyes = good;
    redEyes.frame.redEyeName[0] = 'a';
    ImageJob cloned = good;
    cloned.frame.cloningRecordId = 128;
    ImageJob printed = good;
    // At a wrong resolution the scan would become larger than any work image may be.
    ChooseSharpenMode(printed.frame, SharpenMode::AutoDescreen);
    printed.frame.inputResolution = 1;
    printed.frame.scaleX = printed.frame.scaleY = 1;
    printed.descreenResolution = 600;
    ImageJob infrared = good;
    infrared.frame.bitsPerChannel = 16;
    infrared.frame.hdrOutput = infrared.frame.hdrInfrared = 1;
    // A set keeps equal texts once, so a size of 7 means that the seven faults are told apart.
    // That the empty text is absent means that none of the jobs started.
    std::set<std::string> texts;
    for (const ImageJob& job : {separation, missing, large, redEyes, cloned, printed, infrared}) {
        texts.insert(FinalImage(job).Start());
    }
    EXPECT_EQ(texts.size(), 7u);
    EXPECT_FALSE(texts.contains(""));
}

// Whatever working space the person has chosen, an eye looks equally red.
TEST_F(FinalImageTest, FindsRedEyesByTheColoursThatOneSees) {
    const std::string working = m_folder.File("working.icc");
    ASSERT_TRUE(
        SaveFileAtomically(working, GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes()));
    const auto transforms = std::make_shared<ColorTransformSet>();
    ASSERT_EQ(BuildColorTransforms({.working = working}, *transforms), kColorOk);
    const auto toWorking = CreateIcmTransform(GetStandardProfile(StandardSpace::kSrgb),
                                              ColorProfile(working), kPerceptual);
    ASSERT_TRUE(toWorking);
    // Colours as seen in sRGB, with the expected verdict. Some are close neighbours: at the same
    // red and blue, a green of 46 still counts as red and 52 no longer does.
    const struct {
        std::array<int, 3> srgb;
        bool isRed;
    } cases[] = {{{99, 31, 53}, true}, {{84, 38, 40}, true},  {{76, 20, 20}, false},
                 {{99, 46, 53}, true}, {{99, 52, 53}, false}, {{200, 160, 140}, false}};
    for (const int bits : {8, 16}) {
        const int unit = bits == 16 ? 257 : 1;
        for (const auto& c : cases) {
            TestPicture picture(6, 6, 3, bits);
            for (size_t i = 0; i < picture.samples.size(); ++i)
                picture.samples[i] = static_cast<uint16_t>(c.srgb[i % 3] * 257);
            // Interleaved pixels: 18 samples from row to row, 3 from pixel to pixel and 1 from
            // channel to channel. The view is both source and target, so the colours are converted
            // in place.
            const Rows<uint16_t> pixels{picture.samples.data(), 6, 6, 3, 18, 3, 1};
            // The second pair of brackets keeps the comma between the template arguments from
            // splitting the macro's argument.
            ASSERT_TRUE((toWorking->TranslateIcmBits<uint16_t, uint16_t>(pixels, pixels)));
            for (uint16_t& sample : picture.samples)
                sample = static_cast<uint16_t>((sample + 128) / 257 * unit);
            ImageJob job = Job(picture);
            job.transforms = transforms;
            job.frame.redEyeDetection = 25;
            job.frame.redEyeDarkness = 30;
            job.frameArea = {0, 0, 6, 6};
            job.redEyes = std::make_shared<const Region>(job.frameArea);
            const int red = Produce(job, 6)[0];
            // The picture has one colour throughout, so its first sample speaks for all. A red
            // that falls below half of its former value counts as corrected.
            EXPECT_EQ(red < picture.samples[0] / 2, c.isRed)
                << bits << " bits: " << c.srgb[0] << " " << c.srgb[1] << " becomes " << red;
        }
    }
}

// Saved files are read again through their small picture, with the profile of the large one.
TEST_F(FinalImageTest, SmallPicturesHaveTheColoursOfTheOutput) {
    const TestPicture picture = MakePattern(90, 70, 3, 8);
    ImageJob job = Job(picture);
    const auto transforms = std::make_shared<ColorTransformSet>();
    transforms->workingToOutput =
        CreateIcmTransform(GetStandardProfile(StandardSpace::kWideRgb),
                           GetStandardProfile(StandardSpace::kSrgb), kPerceptual);
    ASSERT_TRUE(transforms->workingToOutput);
    job.transforms = transforms;
    job.settings.cmsInternalToOutput = kProfileOutput;
    FinalImage image(job);
    ASSERT_EQ(image.Start(), "");
    RowBlock rows;
    // One call takes all the rows, so the small picture is complete when it is fetched below.
    ASSERT_EQ(image.Read(picture.height, rows), "");

    const Rows<const uint8_t> finished = std::as_const(rows).As<uint8_t>();
    const ProgressImage::Picture small = image.Pictures().Thumbnail();
    ASSERT_EQ(small.size.cx, picture.width) << "one that small is kept whole";
    std::vector<uint8_t> output;
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            for (int32_t c = 0; c < 3; ++c) output.push_back(finished.At(x, y, c));
        }
    }
    // Without this check the test would also pass if neither the image nor its small picture had
    // been converted.
    EXPECT_FALSE(std::ranges::equal(output, picture.samples)) << "nothing was converted";
    EXPECT_TRUE(small.samples == output);
}

TEST_F(FinalImageTest, ReportsAPictureThatIsCutOff) {
    const TestPicture picture = MakePattern(500, 500, 3, 8);
    const ImageJob job = Job(picture);
    // The samples alone need 500 * 500 * 3 = 750,000 bytes, so at 400,000 the file ends in the
    // middle of the picture. Start still succeeds, and the loss shows only when the reading gets
    // there.
    std::filesystem::resize_file(job.source.path, 400'000);
    FinalImage image(job);
    ASSERT_EQ(image.Start(), "");
    std::string error;
    RowBlock rows;
    // Ends at the first error or at an empty block. If the missing rows were passed over in
    // silence, the loop would end with an empty error and the check below would fail.
    do {
        error = image.Read(50, rows);
    } while (error.empty() && rows.Count() > 0);
    EXPECT_NE(error, "");
    EXPECT_LT(image.RowsRead(), 500);
}

}  // namespace
}  // namespace qm
