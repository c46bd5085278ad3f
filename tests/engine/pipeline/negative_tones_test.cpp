/*
 * Builds an orange negative of a grey wedge, sends it through InputTones and expects the grey
 * levels of the scene back. FilmLight turns a scene level into the light behind the film;
 * DevelopWedge encodes that light as samples, fills in a job by hand and scales the result to 0 to
 * 255. The test compares linear 16-bit, encoded 16-bit and encoded 8-bit samples. The constants of
 * the curve have to agree with the profile that the job loads, or the levels drift.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/film/film_stores.h"
#include "engine/pipeline/input_tones.h"
#include "support/data_home.h"

namespace qm {
namespace {

constexpr double kGamma = 2.2;
constexpr std::array<double, 3> kOrangeBase{0.8, 0.5, 0.3};  // light that clear film lets through
constexpr double kRange = 0.8;       // densities of the film, and how steep it is, as in the middle
constexpr double kSteepness = 0.65;  // curve of the standard profile

// What a level of the scene lets through, between 10^-kRange and 1.
double FilmLight(int level) {
    const double light = std::pow(level / 255.0, kGamma);
    // Level 0 gives density 0 and lets all light through; level 255 gives 0.65 * (0.8 / 0.65) =
    // 0.8, so about 0.16 of the light passes.
    const double density =
        kSteepness * std::log10(1 + light * (std::pow(10, kRange / kSteepness) - 1));
    return std::pow(10, -density);
}

// A grey wedge of 256 levels as a colour negative, and what the tones of a frame make of it.
template <class Sample>
std::array<std::vector<int>, 3> DevelopWedge(double gamma) {
    constexpr bool kIsDeep = sizeof(Sample) == 2;
    constexpr double kTop = kIsDeep ? 65535 : 255;
    std::vector<Sample> samples(3 * 256);
    const auto encode = [&](double light) { return std::pow(light, 1 / gamma); };
    ImageJob job;
    job.settings.generalGammaR = kGamma;
    job.settings.internalNegative = 1;
    job.settings.cmsInputToInternal = 1;
    job.source.isDeep = kIsDeep;
    job.source.gamma = gamma;
    job.frame.imageKind = kColorImageKind;
    job.frame.bitsPerChannel = 8 * sizeof(Sample);
    job.frame.filmChannelFactors = {1, 1, 1};
    job.frame.filmProfilePosition = 0.5F;
    job.film = LoadFilmProfile(kStandardFilm, "");
    job.frame.filmMask = kUnmeasuredFilmMask;
    for (size_t c = 0; c < 3; ++c) {
        for (int level = 0; level < 256; ++level) {
            samples[c * 256 + static_cast<size_t>(level)] =
                static_cast<Sample>(encode(kOrangeBase[c] * FilmLight(level)) * kTop + 0.5);
        }
        // The brightest scene lies under the densest film, so the low end is the base times
        // 10^-0.8.
        const double low = encode(kOrangeBase[c] * std::pow(10, -kRange));
        const double high = encode(kOrangeBase[c]);
        job.frame.filmMask[2 * c + 2] = static_cast<float>(low);
        job.frame.filmMask[2 * c + 3] = static_cast<float>(high);
        job.settings.filmBasePairs[2 * c + 2] = static_cast<uint8_t>(low * 255 + 0.5);
        job.settings.filmBasePairs[2 * c + 3] = static_cast<uint8_t>(high * 255 + 0.5);
    }
    if (!kIsDeep) {
        // Pictures of 8 bits keep a twentieth free at both ends.
        for (ToneChannelBlock& block : job.frame.toneBlocks) {
            // A twentieth of 255 is 12.75, hence 13 and 255 - 13 = 242.
            block.shadowPoint = 13;
            block.highlightPoint = 242;
        }
    }
    std::vector<Sample> result(samples.size());
    EXPECT_TRUE((InputTones(job).ApplyAll<Sample, Sample>(PlanarRows(samples.data(), 256, 1, 3),
                                                          PlanarRows(result.data(), 256, 1, 3))));
    std::array<std::vector<int>, 3> levels;
    for (size_t i = 0; i < result.size(); ++i)
        levels[i / 256].push_back(static_cast<int>(result[i] * 255 / kTop + 0.5));
    return levels;
}

TEST(NegativeTones, GiveBackTheSceneFromEveryKindOfSamples) {
    const test::DataHome home;
    const auto linear = DevelopWedge<uint16_t>(1);
    const auto encoded = DevelopWedge<uint16_t>(kGamma);
    const auto bytes = DevelopWedge<uint8_t>(kGamma);
    for (size_t level = 0; level < 256; ++level) {
        SCOPED_TRACE(level);
        const auto [low, high] =
            std::minmax({linear[0][level], linear[1][level], linear[2][level]});
        EXPECT_LE(high - low, 2);
        for (size_t c = 0; c < 3; ++c) {
            SCOPED_TRACE(c);
            // The darkest levels hardly mark the film: level 40 has a density of 0.07 out of 0.8.
            // They are still compared between channels and kinds of samples.
            if (level > 40) {
                EXPECT_NEAR(linear[c][level], static_cast<int>(level), 4);
            }
            EXPECT_NEAR(encoded[c][level], linear[c][level], 2);
            // Blue has the least room in 8 bits: its codes run from about 64 to 148, so some 84
            // steps carry 256 levels and the tolerance is wider.
            EXPECT_NEAR(bytes[c][level], linear[c][level], 5);
        }
    }
}

}  // namespace
}  // namespace qm
