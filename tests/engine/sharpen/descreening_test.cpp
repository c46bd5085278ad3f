/*
 * Runs screen detection and removal on made-up prints and measures what comes out instead of
 * comparing it with stored pictures. Spool turns a test picture into the SpooledRows that
 * MeasureRuling and RemoveScreen take, PrintFrame and Settings build the matching settings, and
 * Measure reduces a result to mean and deviation. Levels are read through At, which puts 8 and 16
 * bits on one scale, so the same limits serve both depths.
 */
#include "engine/sharpen/descreening.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/frames/frame_settings.h"
#include "engine/image/image_error.h"
#include "engine/image/progress.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/sharpen/sharpen_settings.h"
#include "support/canceller.h"
#include "support/printed_page.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// The test picture interleaves its planes pixel by pixel in 16-bit samples whatever its depth, and
// the copy narrows them to the sample type of the rows. The budget is a parameter so that a test
// can vary how the rows are kept.
SpooledRows Spool(const test::TestPicture& picture, int64_t budget = SpooledRows::kMemoryBudget) {
    const test::TempFolder folder;
    auto rows = SpooledRows::Create(picture.width, picture.height, picture.channels,
                                    picture.bits / 8, folder.Path(), budget);
    const auto fill = [&](const auto& to) {
        for (int32_t y = 0; y < to.count; ++y) {
            for (int32_t x = 0; x < to.width; ++x) {
                for (int plane = 0; plane < to.planes; ++plane) {
                    to.At(x, y, plane) =
                        static_cast<std::remove_reference_t<decltype(to.At(0, 0))>>(
                            picture.samples[(size_t(y) * to.width + x) * to.planes + plane]);
                }
            }
        }
    };
    if (picture.bits == 16) {
        fill(rows->All<uint16_t>());
    } else {
        fill(rows->All<uint8_t>());
    }
    return std::move(*rows);
}

double At(const SpooledRows& rows, int32_t x, int32_t y, int plane) {  // 8-bit levels
    // 65535 / 257 = 255, so 16-bit samples land on the 8-bit scale and keep their fractions.
    return rows.BytesPerSample() == 2 ? rows.All<uint16_t>().At(x, y, plane) / 257.0
                                      : rows.All<uint8_t>().At(x, y, plane);
}

struct Evenness {
    double mean = 0;
    double deviation = 0;
};
Evenness Measure(const SpooledRows& rows, int plane, RECT area) {
    double sum = 0;
    double squares = 0;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        for (int32_t x = area.left; x < area.right; ++x) {
            const double value = At(rows, x, y, plane);
            sum += value;
            squares += value * value;
        }
    }
    const double count = double(area.right - area.left) * (area.bottom - area.top);
    // The deviation is the root of the mean square less the squared mean. In an even area rounding
    // can bring that difference just below zero, and the root would be NaN, hence the floor of 0.
    // The area must hold at least one pixel, since its count divides.
    return {sum / count, std::sqrt(std::max(squares / count - sum / count * sum / count, 0.0))};
}
Evenness Measure(const SpooledRows& rows, int plane) {
    return Measure(rows, plane, {0, 0, rows.Width(), rows.Count()});
}

FrameSettings PrintFrame(SharpenMode mode, int ruling) {
    FrameSettings frame;
    frame.bitsPerChannel = 8;
    frame.inputResolution = 300;
    frame.scaleX = frame.scaleY = 100;
    frame.descreenSmallWindow = 1;
    frame.descreenSensitivity = frame.descreenAdaptation = 50;
    ChooseSharpenMode(frame, mode);
    // Set after ChooseSharpenMode, so the ruling under test stands whatever that call leaves in
    // the field.
    frame.screenFrequency = static_cast<int16_t>(ruling);
    return frame;
}

// A frame of 300 at 100 percent is scanned at 600, so delivering at the frame's own resolution
// halves the picture: 500 x 420 becomes 250 x 210. Taking the frame by value keeps changes made by
// PrepareDescreenScan from the caller.
DescreenSettings Settings(FrameSettings frame) {
    const int32_t resolution = PrepareDescreenScan(frame, {});
    EXPECT_EQ(resolution, 600);
    return DescreenSettings::FromFrame(frame, resolution);
}

TEST(DetectScreen, MeasuresTheRulingOfPrints) {
    for (const int bits : {8, 16}) {
        for (const int channels : {1, 3}) {
            for (const int ruling : {85, 133, 175}) {
                // No ruling is passed in. A fixed default could not come within 4 of 85, 133 and
                // 175 alike, so the value must have been measured.
                DescreenSettings settings;
                const SpooledRows scan =
                    Spool(test::PrintTint(500, 420, channels, bits, {static_cast<double>(ruling)}));
                EXPECT_TRUE(MeasureRuling(scan, settings)) << ruling;
                EXPECT_NEAR(settings.ruling, ruling, 4) << channels << " channels, " << bits;
            }
        }
    }
}

TEST(DetectScreen, FindsNoneWhereThereIsNone) {
    for (const int bits : {8, 16}) {
        // The sizes go down to a single pixel and include long narrow pictures, which must be
        // answered with false and not with a ruling read out of too few rows or columns.
        for (const auto& [width, height] :
             {std::pair{1, 1}, {11, 11}, {199, 500}, {500, 199}, {200, 200}, {640, 480}}) {
            test::TestPicture even(width, height, 3, bits);
            std::ranges::fill(even.samples, static_cast<uint16_t>(bits == 16 ? 25000 : 100));
            DescreenSettings settings;
            EXPECT_FALSE(MeasureRuling(Spool(even), settings)) << width << " x " << height;
        }
    }
}

TEST(RemoveScreen, LeavesEvenTints) {
    for (const int bits : {8, 16}) {
        for (const int channels : {1, 3}) {
            for (const int ruling : {85, 133, 175}) {
                const test::TestPicture print =
                    test::PrintTint(500, 420, channels, bits, {static_cast<double>(ruling)});
                const Evenness before = Measure(Spool(print), 0);
                // Makes sure that there is a screen to remove; otherwise a picture that was even
                // from the start could meet the limit of 4 below.
                EXPECT_GT(before.deviation, 40);
                using enum SharpenMode;
                for (const SharpenMode mode : {Descreen, UsmDescreen, AutoDescreenIntense,
                                               AutoDescreen, AutoDescreenRetainText}) {
                    const auto [rows, error] = RemoveScreen(Spool(print), {250, 210},
                                                            Settings(PrintFrame(mode, ruling)), "");
                    ASSERT_TRUE(rows);
                    EXPECT_EQ(rows->Width(), 250);
                    EXPECT_EQ(rows->Count(), 210);
                    for (int plane = 0; plane < channels; ++plane) {
                        // Ten pixels along each edge are left out, so the deviation speaks for the
                        // inside of the tint and not for its borders.
                        const Evenness after = Measure(*rows, plane, {10, 10, 240, 200});
                        const double mean = Measure(Spool(print), plane).mean;
                        const std::string what =
                            std::to_string(ruling) + " lpi, mode " + std::to_string(int(mode)) +
                            ", plane " + std::to_string(plane) + " of " + std::to_string(channels) +
                            ", bits " + std::to_string(bits);
                        EXPECT_LT(after.deviation, 4) << what;
                        EXPECT_NEAR(after.mean, mean, 3) << what;
                    }
                }
            }
        }
    }
}

TEST(RemoveScreen, KeepsTextSharperWhereTheFrameAsksForIt) {
    // Lines of letters above, a screened picture below.
    const test::TestPicture page =
        test::PrintPage(600, 700, 3, 8, {133}, [](int32_t x, int32_t y, int) {
            if (y >= 350) return 0.4 + 0.2 * std::sin(x / 90.0);
            const bool isInk = y % 40 < 24 && x % 16 < 7 && x > 20 && x < 580;
            return isInk ? 0.0 : 1.0;
        });
    // Sharpness is taken as the largest step between neighbouring pixels of a row in plane 1,
    // averaged over four rows. Rows 212 to 215 lie inside the line of letters from 200 to 223,
    // clear of its upper and lower ends. The output keeps the size of the page, so a change of
    // size cannot soften the letters.
    const auto steepest = [&](SharpenMode mode) {
        const auto [rows, error] =
            RemoveScreen(Spool(page), {600, 700}, Settings(PrintFrame(mode, 133)), "");
        double steps = 0;
        for (int32_t y = 212; y < 216; ++y) {
            double most = 0;
            for (int32_t x = 200; x < 400; ++x)
                most = std::max(most, std::abs(At(*rows, x + 1, y, 1) - At(*rows, x, y, 1)));
            steps += most / 4;
        }
        return steps;
    };
    const double plain = steepest(SharpenMode::AutoDescreen);
    const double kept = steepest(SharpenMode::AutoDescreenRetainText);
    EXPECT_GT(kept, 1.2 * plain);
}

TEST(RemoveScreen, GivesTheSameBytesForAllThreadsAndPlacesOfItsRows) {
    const test::TestPicture print =
        test::PrintPage(431, 377, 3, 16, {133}, [](int32_t x, int32_t y, int plane) {
            return 0.4 + 0.3 * std::sin(x / 37.0 + plane) * std::cos(y / 23.0);
        });
    for (const SharpenMode mode :
         {SharpenMode::AutoDescreen, SharpenMode::AutoDescreenRetainText}) {
        const auto run = [&](int64_t budget) {
            const auto [rows, error] =
                RemoveScreen(Spool(print, budget), {300, 200}, Settings(PrintFrame(mode, 133)), "");
            const uint16_t* const samples = rows->All<uint16_t>().data;
            return std::vector<uint16_t>(samples, samples + 300 * 200 * 3);
        };
        const auto expected = run(SpooledRows::kMemoryBudget);
        // Set only after the expected bytes were made without it. The second run changes threads
        // and budget together, so a difference may stem from either.
        const ThreadLimit one(1);
        EXPECT_EQ(run(0), expected);
    }
}

TEST(RemoveScreen, SaysWhenItWasStopped) {
    const test::TestPicture print = test::PrintTint(300, 250, 1, 8, {133});
    for (const SharpenMode mode :
         {SharpenMode::AutoDescreen, SharpenMode::AutoDescreenRetainText}) {
        // RemoveScreen gets no argument for stopping it; the request reaches it through these
        // surrounding objects, so they have to live until it returns.
        const test::Canceller canceller(1);
        const ProgressScope progress(0);
        const auto [rows, error] =
            RemoveScreen(Spool(print), {150, 125}, Settings(PrintFrame(mode, 133)), "");
        EXPECT_FALSE(rows);
        EXPECT_EQ(error, kImageCancelled);
    }
}

TEST(RemoveScreen, TakesPicturesOfAnySize) {
    for (const auto& [width, height] : {std::pair{1, 1}, {2, 30}, {11, 11}, {199, 500}}) {
        test::TestPicture even(width, height, 1, 8);
        std::ranges::fill(even.samples, uint16_t{255});
        for (const SharpenMode mode :
             {SharpenMode::AutoDescreen, SharpenMode::AutoDescreenRetainText}) {
            // Its own size, everything in one pixel, and stretched in one direction only.
            for (const SIZE size : {SIZE{width, height}, SIZE{1, 1}, SIZE{2 * width, height}}) {
                const auto [rows, error] =
                    RemoveScreen(Spool(even), size, Settings(PrintFrame(mode, 133)), "");
                ASSERT_TRUE(rows);
                EXPECT_EQ(rows->Width(), size.cx);
                const Evenness white = Measure(*rows, 0);
                // No level exceeds 255, so a mean of exactly 255 proves that each pixel stayed
                // white; a single 254 would lower it.
                EXPECT_EQ(white.mean, 255) << width << " x " << height << ", mode " << int(mode);
            }
        }
    }
}

}  // namespace
}  // namespace qm
