/*
 * Sends pictures with known contents through the host delivery and compares what arrives with
 * values computed here. Noise shows lost or moved samples, even slopes allow a level to be
 * predicted at any position after scaling or turning, and printed screens are judged by mean and
 * spread. MakeOrder joins a picture and a frame into an order, and Deliver returns the received
 * image. Colour settings take another path: they are saved to a preferences file that the order
 * names, so the file has to be written before the delivery.
 */
#include <lcms2.h>

#include <cmath>
#include <filesystem>
#include <random>

#include "engine/base/text/text_cut.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_geometry.h"
#include "engine/settings/preferences_document.h"
#include "engine/sharpen/sharpen_settings.h"
#include "support/delivered_picture.h"
#include "support/finished_picture.h"
#include "support/grey_profile.h"
#include "support/printed_page.h"

namespace qm {
namespace {

using test::DeliveredPicture;
using test::TestPicture;

TestPicture MakeNoise(int32_t width, int32_t height, int channels, int bits) {
    TestPicture picture(width, height, channels, bits);
    // The seed depends on the size alone, so a size gives the same noise in each run.
    std::minstd_rand random(static_cast<unsigned>(width * 31 + height));
    for (uint16_t& sample : picture.samples)
        sample = static_cast<uint16_t>(random() >> 8 & (bits == 16 ? 65535 : 255));
    return picture;
}

class HostDeliveryTest : public test::DeliveryTest {};

TEST_F(HostDeliveryTest, HandsOverTheSameSamplesInAnySize) {
    const struct {
        int32_t width;
        int32_t height;
        int channels;
        int bits;
    } cases[] = {
        {1, 1, 3, 8},
        {1, 1, 1, 16},
        {3, 2, 3, 16},
        // A whole number of strips of the usual height would fill a band exactly.
        {4000, 320, 1, 8},
        {10000, 101, 1, 8},
        {2500, 301, 1, 16},
        {5000, 101, 3, 8},
        {60000, 40, 3, 8},
        {60000, 40, 3, 16},
        {40, 60000, 1, 8},
    };
    for (const auto& [width, height, channels, bits] : cases) {
        SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height) + ", " +
                     std::to_string(channels) + " x " + std::to_string(bits) + " bits");
        const TestPicture picture = MakeNoise(width, height, channels, bits);
        // No frame is given, so the picture must arrive as it is.
        const DeliveredPicture result = Deliver(MakeOrder(picture));
        EXPECT_EQ(result.format.width, width);
        EXPECT_EQ(result.format.height, height);
        EXPECT_EQ(result.format.bits, bits);
        // Compares the whole vector at once: a sample lost at the end of a row shifts all that
        // follow and fails as well.
        EXPECT_TRUE(result.samples == picture.samples);
    }
}

TEST_F(HostDeliveryTest, MovesSamplesInAll16Orientations) {
    for (const int bits : {8, 16, 1}) {
        // Rows of line art are whole bytes.
        const SIZE size = bits == 1 ? SIZE{3728, 2600} : SIZE{731, 603};
        // Line art starts from grey samples of 8 bits, as there is no noise of one bit. Both
        // sides, 3728 and 2600, are multiples of 8, because a quarter turn makes the height the
        // length of a row.
        const TestPicture picture =
            MakeNoise(size.cx, size.cy, bits == 1 ? 1 : 3, std::max(bits, 8));
        for (const OrientationChoice& choice : test::AllOrientations()) {
            // A band of line art is large, so these few ways must do.
            if (bits == 1 && (choice.mirrorV || choice.rotation != 1)) continue;
            SCOPED_TRACE(std::to_string(bits) + " bits, mirrored " +
                         std::to_string(choice.mirrorH) + std::to_string(choice.mirrorV) +
                         ", turned " + std::to_string(choice.rotation));
            FrameSettings frame = WholeFrame(picture);
            frame.bitsPerChannel = static_cast<uint8_t>(bits);
            frame.mirrorH = choice.mirrorH;
            frame.mirrorV = choice.mirrorV;
            frame.rotation = static_cast<int16_t>(choice.rotation);
            const DeliveredPicture result = Deliver(MakeOrder(picture, frame));
            // Odd numbers of quarter turns exchange width and height.
            const bool isTurned = choice.rotation % 2 != 0;
            ASSERT_EQ(result.format.width, isTurned ? size.cy : size.cx);
            ASSERT_EQ(result.format.height, isTurned ? size.cx : size.cy);
            int wrong = 0;
            for (int32_t y = 0; y < result.format.height; ++y) {
                for (int32_t x = 0; x < result.format.width; ++x) {
                    // Goes backwards from each delivered pixel to where it came from, so gaps and
                    // doubled pixels are both found.
                    const POINT from = test::SourceOfPixel(x, y, size, choice);
                    const int sample =
                        picture.samples[(size_t{1} * from.y * picture.width + from.x) *
                                        picture.channels];
                    // Just the first channel is compared. In line art a dark sample, below 128, is
                    // delivered as 1. Differences are counted so that a wrong orientation gives
                    // one message instead of one for each pixel.
                    wrong += result.At(x, y) != (bits == 1 ? sample < 128 : sample);
                }
            }
            EXPECT_EQ(wrong, 0);
        }
    }
}

// Levels that grow evenly keep doing so whatever is done to the picture's geometry.
struct Slope {
    double x;
    double y;
    double start;
    // Positions are in picture pixels and levels run on a scale of 255. With 0.1, 0.15 and 10, the
    // centre of pixel (100, 200) has 10 + 10.05 + 30.075 = 50.125.
    double At(double px, double py) const { return start + x * px + y * py; }
};

TestPicture MakeSlope(int32_t width, int32_t height, const Slope& slope) {
    TestPicture picture(width, height, 3, 16);
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
            for (int c = 0; c < 3; ++c) {
                // Sampled at pixel centres, hence the 0.5; 257 stretches 255 levels to 16 bits.
                // The second and third channels have a half and a third of the level, so exchanged
                // channels would be noticed.
                picture.At(x, y, c) =
                    static_cast<uint16_t>(std::lround(slope.At(x + 0.5, y + 0.5) * 257 / (c + 1)));
            }
        }
    }
    return picture;
}

TEST_F(HostDeliveryTest, ScalesFromTwoToAThousandPercent) {
    // The brightest corner of 900 x 700 has 10 + 90 + 105 = 205, so no level is clipped, which
    // would break the even growth.
    const Slope slope{0.1, 0.15, 10};
    const TestPicture picture = MakeSlope(900, 700, slope);
    for (const float percent : {2.0f, 10.0f, 50.0f, 137.0f, 1000.0f}) {
        SCOPED_TRACE(percent);
        FrameSettings frame = WholeFrame(picture);
        frame.lockPixelDimension = 0;
        frame.scaleX = frame.scaleY = percent;
        const DeliveredPicture result = Deliver(MakeOrder(picture, frame));
        // 900 pixels at 2 percent are 18, and at 1000 percent 9000.
        ASSERT_EQ(result.format.width, std::lround(9 * percent));
        ASSERT_EQ(result.format.height, std::lround(7 * percent));
        // The outermost pixels of both lie on each other, but for the rows of reduced pictures.
        const double stepX = 899.0 / (result.format.width - 1);
        // Columns run from centre to centre of the outermost pixels: at 50 percent the step is 899
        // / 449, slightly above 2. Rows of a reduced picture advance by exactly 100 / percent
        // instead, here 2.
        const double stepY = percent < 100 ? 100 / percent : 699.0 / (result.format.height - 1);
        // Edges are left out by three delivered pixels, or by three source pixels where the
        // picture is enlarged: at 1000 percent that makes 30.
        const auto margin = static_cast<int32_t>(std::max(3.0, 3 / stepX));
        // Looks at roughly a hundred columns however large the result is; the lower limit of 1
        // keeps the loops moving for results narrower than 97 pixels.
        const int32_t stride = std::max(1, result.format.width / 97);
        for (int32_t y = margin; y < result.format.height - margin; y += stride) {
            for (int32_t x = margin; x < result.format.width - margin; x += stride) {
                for (int c = 0; c < 3; ++c) {
                    const double expected = slope.At(x * stepX + 0.5, y * stepY + 0.5) / (c + 1);
                    // Two levels of 255 are allowed for rounding and filtering.
                    ASSERT_NEAR(result.At(x, y, c) / 257.0, expected, 2) << x << ", " << y;
                }
            }
        }
    }
}

// Frames are turned anticlockwise on the picture; what is delivered stands upright.
TEST_F(HostDeliveryTest, StraightensFrames) {
    // The brightest corner of 1200 x 1000 has 12 + 96 + 100 = 208, so nothing is clipped.
    const Slope slope{0.08, 0.1, 12};
    const TestPicture picture = MakeSlope(1200, 1000, slope);
    for (const double degrees : {3.0, -20.0, 80.0}) {
        SCOPED_TRACE(degrees);
        FrameSettings frame = WholeFrame(picture);
        const double angle = degrees * M_PI / 180;
        frame.unrotatedRect = {1, 1, 2, 4.0 / 3};  // 600 x 400 pixels
        // The frame is described three times, by its upright rectangle, the rectangle after
        // turning and the angle in radians. They have to agree, so frameRect is computed from the
        // other two.
        frame.frameRect = RotateFrameRect(frame.unrotatedRect, angle);
        frame.fineRotation = static_cast<float>(angle);
        const DeliveredPicture result = Deliver(MakeOrder(picture, frame));
        ASSERT_EQ(result.format.width, 600);
        ASSERT_EQ(result.format.height, 400);
        // Five pixels at the edges are left out, and every thirteenth row and column is enough for
        // a slope.
        for (int32_t y = 5; y < 395; y += 13) {
            for (int32_t x = 5; x < 595; x += 13) {
                const double dx = x + 0.5 - result.format.width / 2.0;
                const double dy = y + 0.5 - result.format.height / 2.0;
                // The frame's centre is (2, 5/3) inches, which is pixel (600, 500). Offsets from
                // the centre are turned back onto the picture: at 3 degrees, 100 pixels to the
                // right lead to about (699.9, 494.8), which is further up and so anticlockwise.
                // The half diagonal is about 361 pixels, so the frame stays on the picture at
                // whatever angle.
                const double fromX = 600 + dx * std::cos(angle) + dy * std::sin(angle);
                const double fromY = 500 - dx * std::sin(angle) + dy * std::cos(angle);
                ASSERT_NEAR(result.At(x, y) / 257.0, slope.At(fromX, fromY), 2) << x << ", " << y;
            }
        }
    }
}

// Each side of the frame has its scale, whatever the frame's angle on the picture.
TEST_F(HostDeliveryTest, StraightensFramesWithTwoScales) {
    const Slope slope{0.08, 0.1, 12};
    const TestPicture picture = MakeSlope(1200, 1000, slope);
    for (const int turns : {0, 1}) {
        for (const double angle : {0.2, -0.6}) {
            SCOPED_TRACE(testing::Message() << turns << " turns, angle " << angle);
            FrameSettings frame = WholeFrame(picture);
            frame.lockPixelDimension = 0;
            frame.scaleX = 50;
            frame.scaleY = 100;
            frame.rotation = static_cast<int16_t>(turns);
            frame.unrotatedRect = {1, 1, 2, 4.0 / 3};
            frame.fineRotation = static_cast<float>(angle);
            frame.frameRect = RotateFrameRect(frame.unrotatedRect, angle);
            const DeliveredPicture result = Deliver(MakeOrder(picture, frame));
            // Undoes the exchange of sides, so that the checks below can work with the upright
            // frame in both cases.
            const SIZE size = turns == 1 ? SIZE{result.format.height, result.format.width}
                                         : SIZE{result.format.width, result.format.height};
            // The horizontal scale belongs to the frame's own width: 600 pixels at 50 percent are
            // 300, with or without the quarter turn.
            ASSERT_EQ(size.cx, 300);
            ASSERT_EQ(size.cy, 400);
            for (int32_t y = 5; y < 395; y += 13) {
                for (int32_t x = 5; x < 295; x += 13) {
                    // One delivered pixel covers two picture pixels along the frame's width, as
                    // that side is halved. The doubling comes before the turn by the angle,
                    // because the scales follow the frame's sides and not the picture's.
                    const double along = 2 * (x + 0.5 - size.cx / 2.0);
                    const double down = y + 0.5 - size.cy / 2.0;
                    const double fromX = 600 + along * std::cos(angle) + down * std::sin(angle);
                    const double fromY = 500 - along * std::sin(angle) + down * std::cos(angle);
                    // A turn by a quarter is clockwise.
                    const int value = turns == 1 ? result.At(size.cy - 1 - y, x) : result.At(x, y);
                    ASSERT_NEAR(value / 257.0, slope.At(fromX, fromY), 2) << x << ", " << y;
                }
            }
        }
    }
}

// Whatever resolution new frames were given, and on whatever picture they were made.
TEST_F(HostDeliveryTest, RemovesTheUsualScreenWhereNobodyHasChosenAnother) {
    const TestPicture print = test::PrintTint(600, 500, 3, 8, {133}, 0.4);
    // Standard deviation of the first channel without a border of 50 pixels. An even tint has
    // nearly none, while a remaining screen raises it.
    const auto deviationOf = [](const DeliveredPicture& picture) {
        double sum = 0, squares = 0;
        int count = 0;
        for (int32_t y = 50; y < picture.format.height - 50; ++y) {
            for (int32_t x = 50; x < picture.format.width - 50; ++x, ++count) {
                const double value = picture.At(x, y);
                sum += value;
                squares += value * value;
            }
        }
        // Rounding can bring the difference slightly below zero for an even picture, and the root
        // of that would not be a number.
        return std::sqrt(std::max(squares / count - sum * sum / count / count, 0.0));
    };
    FrameSource source;
    source.preview.imageWidth = 1;
    // 600 x 500 pixels at 600 per inch are 1 x 5/6 inches, the size of the file written below.
    source.preview.imageHeight = 5 / 6.0;
    for (const int firstResolution : {300, 600}) {
        for (const double qFactor : {1.0, 2.0, 2.5}) {
            SCOPED_TRACE(testing::Message() << firstResolution << ", Q-factor " << qFactor);
            GeneralSettings settings;
            settings.generalQFactor = qFactor;
            // Only the frame's initial settings see this resolution; the file states 600 in both
            // rounds. At 300 the two disagree, and the screen must still be found.
            source.xResolution = firstResolution;
            FrameSettings frame;
            InitFrameSettings(frame, FrameDefaults::kNeutral, settings, source);
            ChooseSharpenMode(frame, SharpenMode::Descreen);
            const DeliveryOrder order = MakeOrder(print, frame);
            WriteTiff(File("picture.tif"), print, 600);
            // No screen frequency is set in this test, so the usual one has to fit the tint of
            // 133.
            EXPECT_LT(deviationOf(Deliver(order)), 4);
        }
    }
}

TEST_F(HostDeliveryTest, DescreensPrintsWithoutChangingTheirSize) {
    // One quarter is lighter, so that it shows how the image is turned.
    const TestPicture print = test::PrintPage(660, 540, 3, 8, {133}, [](int32_t x, int32_t y, int) {
        return x < 330 && y < 270 ? 0.65 : 0.35;
    });
    using enum SharpenMode;
    // The cases spread the modes over reductions, an enlargement, quarter turns and one tilt of 7
    // degrees.
    const struct {
        SharpenMode mode;
        float percent;
        int rotation;
        double degrees;
    } cases[] = {{Descreen, 50, 0, 0},       {UsmDescreen, 50, 0, 0},
                 {AutoDescreen, 100, 0, 0},  {AutoDescreenIntense, 50, 1, 0},
                 {AutoDescreen, 25, 3, 0},   {AutoDescreenRetainText, 50, 2, 0},
                 {AutoDescreen, 150, 0, 0},  {AutoDescreenRetainText, 25, 0, 7},
                 {AutoDescreen, 33.3F, 0, 0}};
    for (const auto& [mode, percent, rotation, degrees] : cases) {
        SCOPED_TRACE(std::to_string(static_cast<int>(mode)) + " at " + std::to_string(percent));
        FrameSettings frame = WholeFrame(print, 600);
        frame.lockPixelDimension = 0;
        frame.scaleX = frame.scaleY = percent;
        frame.rotation = static_cast<int16_t>(rotation);
        if (degrees != 0) {
            frame.unrotatedRect = {0.2, 0.2, 0.6, 0.4};
            frame.fineRotation = static_cast<float>(degrees * M_PI / 180);
            frame.frameRect = RotateFrameRect(frame.unrotatedRect, frame.fineRotation);
        }
        // Takes the frame by reference, so the second call sees the mode chosen in between. The
        // file is written after MakeOrder and states 600 pixels per inch, matching the frame.
        const auto deliver = [&] {
            const DeliveryOrder order = MakeOrder(print, frame);
            WriteTiff(File("picture.tif"), print, 600);
            return Deliver(order);
        };
        // The same frame without descreening is the yardstick for size and brightness.
        const DeliveredPicture screened = deliver();
        ChooseSharpenMode(frame, mode);
        const DeliveredPicture image = deliver();
        ASSERT_EQ(image.format.width, screened.format.width);
        ASSERT_EQ(image.format.height, screened.format.height);
        for (const int quarter : {0, 1, 2, 3}) {
            const auto measure = [&](const DeliveredPicture& picture, double& deviation) {
                const int32_t width = picture.format.width / 4;
                const int32_t height = picture.format.height / 4;
                double sum = 0;
                double squares = 0;
                for (int32_t y = 0; y < height; ++y) {
                    for (int32_t x = 0; x < width; ++x) {
                        // Measures the middle of each quarter, clear of the edges and of the
                        // border between light and dark. In a picture 330 wide, `width` is 82, so
                        // the left field covers columns 41 to 122 and the right one 205 to 286.
                        const int value = picture.At(width / 2 + quarter % 2 * 2 * width + x,
                                                     height / 2 + quarter / 2 * 2 * height + y);
                        sum += value;
                        squares += value * value;
                    }
                }
                const double mean = sum / width / height;
                deviation = std::sqrt(std::max(squares / width / height - mean * mean, 0.0));
                return mean;
            };
            double before = 0;
            double after = 0;
            // Equal means in all four quarters show that brightness is kept and that the light
            // quarter is where it was, so turns are unchanged too.
            EXPECT_NEAR(measure(image, after), measure(screened, before), 4) << quarter;
            if (degrees == 0) {
                EXPECT_LT(after, 5) << quarter << ", before " << before;
            }
        }
    }
}

TEST_F(HostDeliveryTest, SeparatesThroughTheOutputProfile) {
    const std::string inks = "/usr/share/color/icc/ghostscript/default_cmyk.icc";
    // The profile belongs to the system and not to the tests, so a computer without it skips this
    // test.
    if (!std::filesystem::exists(inks)) GTEST_SKIP() << "no CMYK profile is installed";
    GeneralSettings settings;
    PrefDocument document;
    settings.cmsInternalToOutput = 2;
    settings.generalColourModelRGBModel = 0;
    StoreText(settings.cmsProfilePrinter, inks);
    StoreText(settings.cmsProfileInternal, GetDefaultWorkingProfilePath());
    // The settings reach the delivery through this file alone, so it must be saved before the
    // first order.
    ASSERT_EQ(writePreferences(document, settings), PrefResult::Done);
    ASSERT_EQ(document.SaveAs(File("preferences.xml")), PrefResult::Done);

    for (const int bits : {8, 16}) {
        SCOPED_TRACE(bits);
        // Another width at which a band is filled exactly.
        TestPicture picture = MakeNoise(2500, 101, 3, bits);
        picture.profile = GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes();
        DeliveryOrder order = MakeOrder(picture);
        order.preferencesFile = File("preferences.xml");
        const DeliveredPicture result = Deliver(order);
        ASSERT_EQ(result.format.kind, PixelKind::Cmyk);
        ASSERT_EQ(result.format.bits, bits);

        // Read after the delivery, so that the calculation starts from the working space that was
        // in use. The picture's samples go in unconverted, which relies on its embedded profile
        // describing the same space.
        const std::string working = LoadText(gGeneralSettings.cmsProfileInternal);
        const cmsHPROFILE from = cmsOpenProfileFromFile(working.c_str(), "r");
        const cmsHPROFILE to = cmsOpenProfileFromFile(inks.c_str(), "r");
        const cmsHTRANSFORM transform = cmsCreateTransform(
            from, bits == 8 ? TYPE_RGB_8 : TYPE_RGB_16, to, TYPE_CMYK_DBL, INTENT_PERCEPTUAL, 0);
        ASSERT_TRUE(transform);
        int wrong = 0;
        // Every seventh pixel is enough and keeps the calculation short. Source pixels have three
        // samples and results four, hence the two different factors for i.
        for (size_t i = 0; i < picture.samples.size() / 3; i += 7) {
            const uint16_t* const deep = &picture.samples[i * 3];
            // lcms expects packed bytes for TYPE_RGB_8, but the picture keeps 8-bit samples in
            // 16-bit elements.
            const uint8_t shallow[] = {uint8_t(deep[0]), uint8_t(deep[1]), uint8_t(deep[2])};
            double expected[4];  // percent
            cmsDoTransform(transform, bits == 8 ? static_cast<const void*>(shallow) : deep,
                           expected, 1);
            for (int ink = 0; ink < 4; ++ink) {
                const double level = result.samples[i * 4 + ink] / (bits == 8 ? 1 : 257.0);
                // lcms gives inks from 0 to 100 percent, which 2.55 brings to 255 levels: 40
                // percent becomes 102. Differences of up to two levels are allowed.
                wrong += std::abs(level - expected[ink] * 2.55) > 2;
            }
        }
        EXPECT_EQ(wrong, 0);
        // lcms handles are plain pointers that nothing releases by itself, so each round has to
        // free its own.
        cmsDeleteTransform(transform);
        cmsCloseProfile(from);
        cmsCloseProfile(to);
    }
}

TEST_F(HostDeliveryTest, GivesUnprocessedImagesNoProfileButTheirOwn) {
    const std::vector<uint8_t> rgb = BuildRgbProfile("RGB", {}).Serialize();
    const std::vector<uint8_t> grey = test::MakeGreyProfile(1);
    const std::vector<uint8_t> usualGrey = test::MakeGreyProfile(2.2);
    const std::vector<uint8_t> none;
    ASSERT_TRUE(SaveFileAtomically(File("grey.icc"), usualGrey));
    ASSERT_TRUE(SaveFileAtomically(File("working.icc"), rgb));
    GeneralSettings settings;
    StoreText(settings.cmsProfileGrey, File("grey.icc"));
    StoreText(settings.cmsProfileInternal, File("working.icc"));
    PrefDocument document;
    ASSERT_EQ(writePreferences(document, settings), PrefResult::Done);
    ASSERT_EQ(document.SaveAs(File("preferences.xml")), PrefResult::Done);

    const struct {
        const char* name;
        int channels;
        // A reference, so the vectors above must outlive the table.
        const std::vector<uint8_t>& ofPicture;
        int imageKind;
        const std::vector<uint8_t>& ofImage;
    } cases[] = {
        {"colour", 3, rgb, kColorImageKind, rgb},
        {"grey", 1, grey, 0, grey},
        {"untagged grey", 1, none, 0, usualGrey},
        {"colour of a grey picture", 1, grey, kColorImageKind, none},
        {"grey of a colour picture", 3, rgb, 0, none},
    };
    for (const auto& c : cases) {
        TestPicture picture = MakeNoise(8, 8, c.channels, 16);
        picture.profile = c.ofPicture;
        FrameSettings frame = WholeFrame(picture);
        frame.imageKind = c.imageKind;
        // Makes this an unprocessed image; the test depends on it, as the profile is then the
        // picture's and not the output's.
        frame.hdrOutput = 1;
        DeliveryOrder order = MakeOrder(picture, frame);
        order.preferencesFile = File("preferences.xml");
        EXPECT_TRUE(Deliver(order).profile == c.ofImage) << c.name;
    }
}

TEST_F(HostDeliveryTest, RefusesColorsThatCannotBeHad) {
    const DeliveryOrder order{File("picture.tif"), {}, File("preferences.xml")};
    // The picture itself is in order, so a refusal can only come from the colour settings.
    test::WriteTiff(order.picture, TestPicture(8, 8, 3, 8));
    for (const uint16_t colors : {1, 2, 3, 5}) {  // 2 without a profile
        GeneralSettings settings;
        settings.cmsInternalToOutput = colors;
        PrefDocument document;
        ASSERT_EQ(writePreferences(document, settings), PrefResult::Done);
        ASSERT_EQ(document.SaveAs(order.preferencesFile), PrefResult::Done);
        // PrepareDelivery returns a reason or, on success, an empty text. Each round overwrites
        // the preferences, so just the value 1 may pass.
        EXPECT_EQ(PrepareDelivery(order).empty(), colors == 1) << colors;
    }
}

}  // namespace
}  // namespace qm
