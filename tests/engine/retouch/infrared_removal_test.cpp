/*
 * Checks the removal of dust by means of an infrared channel, first the steps that prepare it and
 * then the whole pass. Thresholds, noise, offset and model are compared with fixed numbers or with
 * what was built into the made pictures. The later tests hand a picture, its channel and an
 * InfraredRemoval to the pass, which rewrites the picture in place, and look at which samples
 * changed. The offset has to be estimated first, since the model is fitted with it and the removal
 * takes both.
 */
#include "engine/retouch/dust/infrared_removal.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

#include "dusty_picture.h"
#include "engine/base/threads/parallel.h"
#include "engine/image/image_error.h"
#include "engine/retouch/dust/defect_map.h"
#include "engine/retouch/dust/infrared_noise.h"
#include "platform/base/region.h"

namespace qm {
namespace {

using test::DustyPicture;

// The tone tables map each 16-bit value to itself, so the tests deal in plain sample values. They
// need 65536 entries to reach up to 65535.
InfraredPicture MakePicture(int32_t resolution = 2400) {
    InfraredPicture picture{.resolution = resolution};
    std::vector<uint16_t> identity(65536);
    std::iota(identity.begin(), identity.end(), uint16_t{0});
    picture.tones.toLevels.fill(identity);
    picture.tones.toSamples.fill(identity);
    return picture;
}

TEST(InfraredThresholds, FollowDetectionSizeResolutionAndGrain) {
    const auto get = [](int detection, int size, int resolution, bool isGrainy) {
        return ComputeInfraredThresholds({detection, size}, resolution, isGrainy);
    };
    EXPECT_DOUBLE_EQ(get(1, 5, 3000, false).level, 38.25);
    EXPECT_DOUBLE_EQ(get(25, 5, 3000, false).level, 5);
    EXPECT_DOUBLE_EQ(get(1, 5, 3000, false).spread, 2.01);
    EXPECT_DOUBLE_EQ(get(20, 5, 3000, false).spread, 17.5);
    EXPECT_DOUBLE_EQ(get(20, 5, 3000, true).spread, 10);
    EXPECT_DOUBLE_EQ(get(1, 5, 3000, false).largestGain, 1.75);
    EXPECT_DOUBLE_EQ(get(20, 5, 3000, false).largestGain, 1.05);
    EXPECT_DOUBLE_EQ(get(20, 5, 3000, true).largestGain, 1.4);
    EXPECT_DOUBLE_EQ(get(12, 5, 3000, false).radius, 5);
    EXPECT_DOUBLE_EQ(get(12, 5, 3000, true).radius, 4.375);
    // Twice the size at four times the resolution makes the radius 5.25 times as large, not 8
    // times.
    EXPECT_DOUBLE_EQ(get(12, 10, 12000, false).radius, 26.25);
    EXPECT_DOUBLE_EQ(GetGrainLimit({70, 4004}), 0.08);
    EXPECT_DOUBLE_EQ(GetGrainLimit({70, 4005}), 0.12);
    EXPECT_DOUBLE_EQ(GetInfraredBlur({25, 8000}, 2500), 2.25);
    EXPECT_DOUBLE_EQ(GetInfraredBlur({25, 9000}, 6500), 6);
    EXPECT_EQ(ChooseInfraredStrength(30, {}, 600, false).detection, 11);
    EXPECT_EQ(ChooseInfraredStrength(0, {25, 8000}, 900, true).detection, 16);
}

TEST(InfraredNoise, IsTheMeanOfTheStrongestDeviations) {
    std::vector<uint8_t> samples(200 * 50, 200);
    // No noise is negative, so a zero below shows that the result was written.
    double noise = -1;
    EXPECT_TRUE(MeasureInfraredNoise<uint8_t>(PlanarRows<const uint8_t>(samples.data(), 200, 50, 1),
                                              {}, noise));
    EXPECT_EQ(noise, 0);
    // One dark pixel in each measured row deviates by 85 levels, its neighbours by 13, 11 and less.
    // By the roots of their numbers 5 + 7 of 115 are the strongest tenth: (5 * 85 + 7 * 13) / 12.
    for (size_t i = 100; i < samples.size(); i += 400) samples[i] = 100;
    // Steps of 400 hit column 100 in every second row, 25 rows in all, and 5 is the root of 25.
    // The mean is then (425 + 91) / 12 = 43.
    EXPECT_TRUE(MeasureInfraredNoise<uint8_t>(PlanarRows<const uint8_t>(samples.data(), 200, 50, 1),
                                              {}, noise));
    EXPECT_DOUBLE_EQ(noise, 43);
}

TEST(InfraredOffset, IsFoundWithinTheRangeOfTheScanner) {
    for (const int shift : {0, 3, -7}) {
        DustyPicture<uint8_t> picture(700, 600, 3, 150, shift);
        const InfraredOffsetRequest search{GetOffsetSearchRange({}, false), 2400};
        const auto offset =
            EstimateInfraredOffset<uint8_t>(picture.Image(), picture.Infrared(), search);
        ASSERT_TRUE(offset) << shift;
        // The offset has the opposite sign of the shift: specks 3 rows lower in the channel give
        // {0, -3}.
        EXPECT_EQ(*offset, (InfraredOffset{0, -shift}));
    }
    // At its end the true one may lie beyond, and a small picture has no room for a search.
    DustyPicture<uint8_t> far(700, 600, 3, 150, 15);
    // A match at the end of the range gives no result instead of a doubtful one, so callers have
    // to cope with an empty optional.
    EXPECT_FALSE(EstimateInfraredOffset<uint8_t>(far.Image(), far.Infrared(),
                                                 {GetOffsetSearchRange({}, false), 2400}));
    DustyPicture<uint8_t> small(180, 150, 3, 20);
    EXPECT_FALSE(EstimateInfraredOffset<uint8_t>(small.Image(), small.Infrared(),
                                                 {GetOffsetSearchRange({}, false), 2400}));
}

TEST(InfraredModel, TakesThePictureOutOfTheChannel) {
    // The infrared channel shows a fifth of red, between cube roots.
    DustyPicture<uint8_t> picture(600, 400, 3, 0);
    Rows<uint8_t> infrared = picture.Infrared();
    for (int32_t y = 0; y < 400; ++y) {
        for (int32_t x = 0; x < 600; ++x) {
            // Red of 125 has the cube root 5, which makes 4.8 + 1 = 5.8 here and a level of 195.
            // Between cube roots this is a straight line, so the fit below can find its slope of
            // 0.2.
            const double root = 4.8 + 0.2 * std::cbrt(picture.Image().At(x, y));
            infrared.At(x, y) = static_cast<uint8_t>(root * root * root + 0.5);
        }
    }
    const InfraredModel model = FitInfraredModel<uint8_t>(picture.Image(), infrared, {});
    ASSERT_EQ(model.slopes.size(), 3u);
    EXPECT_NEAR(model.slopes[0], 0.2, 0.02);
    EXPECT_NEAR(model.slopes[1], 0, 0.02);
    EXPECT_TRUE(IsInfraredGrainy(model, {}));
    // Rewrites the channel in place. Red from 40 to 198 had put it between 165 and 212; of that
    // span at most 6 levels may remain.
    EXPECT_TRUE(RemoveInfraredCrosstalk<uint8_t>(picture.Image(), infrared, {}, model, {}));
    const auto [lowest, highest] = std::ranges::minmax(picture.infrared);
    EXPECT_LE(highest - lowest, 6);
    // The constant part of 4.8 is expected to grow by one plus the slope: 5.76 between cube roots,
    // or about 191 levels.
    EXPECT_NEAR(lowest, std::pow(4.8 * 1.2, 3), 12);
    // A grey picture doesn't tell the channels apart.
    std::ranges::fill(picture.samples, uint8_t{128});
    EXPECT_TRUE(FitInfraredModel<uint8_t>(picture.Image(), infrared, {}).IsNeutral());
}

// The specks lie 3 rows lower in the channel, so a good gain needs the right offset too.
// `changedPart` is the limit for the share of samples outside the specks that differ afterwards.
template <class Sample>
void ExpectSpecksRemoved(int32_t planes, const InfraredPicture& about, double changedPart) {
    DustyPicture<Sample> picture(700, 600, planes, 120, 3);
    const InfraredOffsetRequest search{GetOffsetSearchRange({}, false), about.resolution};
    const InfraredOffset offset =
        EstimateInfraredOffset<Sample>(picture.Image(), picture.Infrared(), search)
            .value_or(InfraredOffset{});
    PassProgress progress;
    EXPECT_EQ(RemoveInfraredDefects(
                  picture.Image(), picture.Infrared(),
                  {.picture = &about,
                   .offset = offset,
                   .model = FitInfraredModel<Sample>(picture.Image(), picture.Infrared(), offset)},
                  progress),
              kNoImageError);
    // At 16 decibels the squared error on the specks is down to about a fortieth.
    EXPECT_GE(picture.Gain(), 16);
    EXPECT_LT(picture.ChangedPart(), changedPart);
}

TEST(InfraredRemoval, RemovesSpecksAndNothingElse) {
    InfraredPicture about = MakePicture();
    ExpectSpecksRemoved<uint8_t>(3, about, 0.001);
    ExpectSpecksRemoved<uint16_t>(3, about, 0.001);
    ExpectSpecksRemoved<uint8_t>(1, about, 0.001);
    about.scanner = {25, 8000};  // its channel is blurred, and the specks in it
    ExpectSpecksRemoved<uint8_t>(3, about, 0.01);
}

TEST(InfraredRemoval, MarksWhatItWouldChange) {
    const InfraredPicture about = MakePicture();
    DustyPicture<uint8_t> picture(300, 200, 3, 40);
    std::vector<uint8_t> marks(300 * 200);
    const Region area(RECT{100, 0, 300, 200});
    const InfraredRemoval removal{.picture = &about, .area = &area};
    PassProgress progress;
    // Marking comes before the removal, which changes the very samples that are judged here.
    EXPECT_EQ(FindInfraredDefects<uint8_t>(picture.Image(), picture.Infrared(), removal,
                                           PlanarRows(marks.data(), 300, 200, 1), progress),
              kNoImageError);
    const std::vector<uint8_t> before = picture.samples;
    EXPECT_EQ(RemoveInfraredDefects(picture.Image(), picture.Infrared(), removal, progress),
              kNoImageError);
    int marked = 0;
    for (int32_t y = 0; y < 200; ++y) {
        for (int32_t x = 0; x < 300; ++x) {
            // The picture has three planes in each row and the marks have one: x 120 in row 2 is
            // sample 1920 of the first plane, but mark 720.
            const size_t i = static_cast<size_t>(y * 900 + x);
            const bool isMarked = marks[y * 300 + x] == kDefectPixel;
            marked += isMarked;
            // More than the specks may be marked, but a sample without a mark has to stay. Left of
            // column 100, outside the area, it has to stay in any case.
            if (!isMarked || x < 100) {
                ASSERT_EQ(picture.samples[i], before[i]) << x << " " << y;
            }
            if (picture.IsSpeck(x, y) && x >= 100) {
                EXPECT_TRUE(isMarked) << x << " " << y;
            }
        }
    }
    EXPECT_GT(marked, 100);
}

TEST(InfraredRemoval, FillsLargeHolesFromTheirRimAndSkipsFilmHolders) {
    const InfraredPicture about = MakePicture();
    DustyPicture<uint8_t> picture(200, 160, 3, 0);
    for (int32_t y = 0; y < 160; ++y) {
        for (int32_t x = 0; x < 200; ++x) {
            const bool isHolder = x < 12;
            // A hole of 25 by 30 pixels inside the picture, while the holder is a strip along the
            // whole left side. Both get the same dark values in picture and channel, so only place
            // and shape tell them apart.
            const bool isHair = x >= 90 && x < 115 && y >= 60 && y < 90;
            if (!isHolder && !isHair) continue;
            picture.Infrared().At(x, y) = 5;
            for (int32_t plane = 0; plane < 3; ++plane) picture.Image().At(x, y, plane) = 3;
        }
    }
    PassProgress progress;
    EXPECT_EQ(
        RemoveInfraredDefects(picture.Image(), picture.Infrared(), {.picture = &about}, progress),
        kNoImageError);
    EXPECT_EQ(picture.Image().At(5, 80), 3);
    // Nothing dark is left in the middle of the hole.
    for (int32_t y = 60; y < 90; ++y) {
        // The clean picture has no level below 40, so 25 leaves room for a rough filling but not
        // for the 3 that the hole began with.
        for (int32_t x = 90; x < 115; ++x) ASSERT_GT(picture.Image().At(x, y), 25) << x << " " << y;
    }
}

TEST(InfraredRemoval, IsTheSameWithAnyNumberOfThreadsAndStopsAnywhere) {
    const InfraredPicture about = MakePicture();
    std::mt19937 random(5);
    // Some of these are smaller than the offsets below: with 3 columns and an offset of -20,
    // picture and channel have no part in common.
    for (const auto& size : {std::pair{1, 1}, {3, 500}, {900, 8}, {130, 90}}) {
        const int width = size.first, height = size.second;  // clang can't capture bindings
        std::vector<uint8_t> samples(size_t{3} * width * height);
        std::vector<uint8_t> channel(size_t{1} * width * height);
        for (uint8_t& sample : samples) sample = static_cast<uint8_t>(random());
        for (uint8_t& sample : channel) sample = static_cast<uint8_t>(random());
        for (const InfraredOffset offset : {InfraredOffset{0, 0}, {0, 15}, {-20, 9}, {7, -15}}) {
            const auto remove = [&](int threads, int stepsAllowed) {
                const ThreadLimit limit(threads);
                // The pass works in place, so each run starts from copies of the same noise.
                std::vector<uint8_t> image = samples;
                std::vector<uint8_t> infrared = channel;
                int steps = 0;
                // Returning true cancels. With 2 steps allowed the third report stops the pass,
                // while a pass with fewer reports ends normally; the check of the error covers
                // both.
                PassProgress progress([&](double) { return ++steps > stepsAllowed; },
                                      InfraredStageWeights());
                const ImageError error = RemoveInfraredDefects(
                    PlanarRows(image.data(), width, height, 3),
                    PlanarRows(infrared.data(), width, height, 1),
                    {.picture = &about, .offset = offset, .strength = {20, 10}}, progress);
                EXPECT_EQ(error, steps > stepsAllowed ? kImageCancelled : kNoImageError);
                return image;
            };
            EXPECT_EQ(remove(1, 100000), remove(8, 100000));
            for (const int steps : {0, 1, 2, 4}) remove(8, steps);
        }
    }
}

}  // namespace
}  // namespace qm
