/*
 * Sends small rows of samples through channel tables and whole tone chains and compares them with
 * computed values. A chain is prepared from an image job or from line settings and then applied to
 * rows; it may hold a colour transform or a grid besides its tables. The recurring question is who
 * applies the gamma: samples that lack it must get it once, also when a profile conversion comes
 * in between. The last test runs the same stages through a shared check for independent rows.
 */
#include "engine/tone/tone_chain.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "engine/color/color_matrix.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/image_job.h"
#include "engine/tone/channel_tables.h"
#include "engine/tone/final_tone.h"
#include "engine/tone/line_transform.h"
#include "support/row_stages.h"

namespace qm {
namespace {

using Words = std::vector<uint16_t>;
using Bytes = std::vector<uint8_t>;

// A colour job with linear samples and a wanted gamma of 2, so the chain owes each sample a square
// root. The tests change single fields of it to take that away or to add a conversion.
ImageJob MakeJob(int bits) {
    ImageJob job;
    job.frame.imageKind = kColorImageKind;
    job.frame.bitsPerChannel = static_cast<uint8_t>(bits);
    job.settings.cmsInputToInternal = 1;
    job.settings.generalGammaR = 2.0;
    job.source.isDeep = true;
    job.source.gamma = 1.0;
    return job;
}

// Treats the samples as one row of planes lying one after the other: six samples in three planes
// are two pixels, with samples 0 and 1 in the first plane. The count must be a multiple of the
// planes, and Out must fit the output depth of the chain.
template <class Out>
std::vector<Out> Pass(const ToneChain& chain, Words samples, int planes = 3) {
    std::vector<Out> result(samples.size());
    const auto width = static_cast<int32_t>(samples.size()) / planes;
    EXPECT_TRUE(chain.Apply(Rows<const uint16_t>(PlanarRows(samples.data(), width, 1, planes)),
                            PlanarRows(result.data(), width, 1, planes)));
    return result;
}

TEST(ChannelTables, EveryPlaneHasItsOwn) {
    // Two tables for three planes: the last table also serves the planes that have none of their
    // own, so each pixel becomes 1, 2, 2.
    const std::vector<Bytes> tables{Bytes(256, 1), Bytes(256, 2)};
    Bytes samples(6);
    const auto rows = InterleavedRows(samples.data(), 2, 1, 3);
    EXPECT_TRUE((ApplyChannelTables<uint8_t, uint8_t>(tables, rows, rows)));
    EXPECT_EQ(samples, (Bytes{1, 2, 2, 1, 2, 2}));
    // A table needs an entry for each of the 256 byte values, so one of 255 is refused, whatever
    // the samples hold.
    const std::vector<Bytes> shortTables{Bytes(255)};
    EXPECT_FALSE((ApplyChannelTables<uint8_t, uint8_t>(shortTables, rows, rows)));
}

TEST(ChannelTables, RowsOfAnyLengthInPlace) {
    const auto check = []<class Sample>(Sample) {
        std::mt19937 random(1);
        const auto next = [&] { return static_cast<Sample>(random()); };
        std::vector<Sample> table(size_t{1} << 8 * sizeof(Sample));
        std::ranges::generate(table, next);
        for (int32_t width = 0; width < 200; ++width) {
            // The 64 samples behind the row belong to no pixel. They are compared as well, so a
            // loop that works in blocks and writes past the width is noticed. A width of 0 must
            // succeed and change nothing.
            std::vector<Sample> samples(width + 64);
            std::ranges::generate(samples, next);
            std::vector<Sample> expected = samples;
            for (int32_t x = 0; x < width; ++x) expected[x] = table[samples[x]];
            const auto row = PlanarRows(samples.data(), width, 1, 1);
            ASSERT_TRUE((ApplyChannelTables<Sample, Sample>({&table, 1}, row, row)));
            ASSERT_EQ(samples, expected) << "width " << width;
        }
    };
    check(uint8_t{});
    check(uint16_t{});
}

TEST(ChannelTables, GammaTableKeepsTheBitsOfTheSource) {
    // 12 bits in, 8 out: 255 * (2048 / 4095)^(1 / 2) = 180.3, in the upper 8 bits.
    const Words table = NewGammaTable(12, 8, 2.0, false);
    // 12-bit samples sit in the upper bits of a word, so level 2048 covers the entries 32768 to
    // 32783, and the low four bits must make no difference.
    EXPECT_EQ(table[2048 << 4], 180 << 8);
    EXPECT_EQ(table[(2048 << 4) + 15], 180 << 8);
    EXPECT_EQ(table[65535], 255 << 8);
}

TEST(FinalTone, AppliesTheGammaThatTheSamplesLack) {
    // 65535 * (v / 65535)^(1 / 2), rounded, and / 257 for 8 bits.
    const Words samples{0, 16384, 65535, 655, 32768, 1};
    EXPECT_EQ(Pass<uint16_t>(PrepareFinalToneTables(MakeJob(16), {}), samples),
              (Words{0, 32768, 65535, 6552, 46341, 256}));
    EXPECT_EQ(Pass<uint8_t>(PrepareFinalToneTables(MakeJob(8), {}), samples),
              (Bytes{0, 128, 255, 25, 180, 1}));
    ImageJob encoded = MakeJob(16);
    // The samples already have the wanted gamma, so nothing is left to apply.
    encoded.source.gamma = 2.0;
    EXPECT_EQ(Pass<uint16_t>(PrepareFinalToneTables(encoded, {}), samples), samples);
}

TEST(FinalTone, RawDataAndPreviewsKeepTheirTones) {
    const Words samples{0, 16384, 65535, 655, 32768, 1};
    ImageJob job = MakeJob(16);
    job.frame.hdrOutput = 1;
    EXPECT_EQ(Pass<uint16_t>(PrepareFinalToneTables(job, {}), samples), samples);
    // A fresh job, so that the purpose alone has to keep the linear samples from getting their
    // gamma.
    job = MakeJob(16);
    job.purpose = ImagePurpose::Preview;
    EXPECT_EQ(Pass<uint16_t>(PrepareFinalToneTables(job, {}), samples), samples);
}

TEST(FinalTone, GreyFramesUseTheMasterBlock) {
    ImageJob job = MakeJob(8);
    job.frame.imageKind = 0;
    job.source.gamma = 2.0;
    // The points fall from 255 to 0 and turn the tones round. The gammas of source and job agree,
    // so only this curve acts: 16384 is level 63.75 and becomes 191.25, stored as 191.
    job.frame.toneBlocks[kMasterTone].outputs = {255, 223, 191, 127, 63, 31, 0};
    job.frame.toneBlocks[kMasterTone].minimumOutput = 0;
    const Bytes result = Pass<uint8_t>(PrepareFinalToneTables(job, {}), {0, 16384, 65535}, 1);
    EXPECT_EQ(result, (Bytes{255, 191, 0}));  // 255 - 63.75
}

TEST(FinalTone, MissingProfilesAreNamed) {
    ImageJob job = MakeJob(16);
    EXPECT_EQ(FindToneObstacle(job), "");
    job.settings.internalNegative = 1;
    EXPECT_EQ(FindToneObstacle(job), "") << "a negative without a film needs no profile";
    job.frame.filmProfileId = 130;
    EXPECT_NE(FindToneObstacle(job), "");
    // Starts from a fresh job, so the film set above can't be the cause of the obstacle that is
    // expected next.
    job = MakeJob(16);
    job.settings.cmsInputToInternal = 3;
    EXPECT_NE(FindToneObstacle(job), "");
}

TEST(LineTransform, RawDataOnlyChangesItsGamma) {
    LineTransformSettings settings;
    settings.frame.imageKind = kColorImageKind;
    settings.frame.bitsPerChannel = 16;
    settings.frame.hdrOutput = 1;
    // This contrast must have no effect on raw data. The gamma is applied nevertheless, unlike in
    // the final tone, where raw samples pass unchanged.
    settings.frame.toneBlocks[kRedTone].contrast = 50;
    settings.inputGamma = 1;
    settings.outputBits = 16;
    const Words samples{0, 16384, 65535, 655, 32768, 1};
    const Words expected{0, 32768, 65535, 6552, 46341, 256};
    EXPECT_EQ(Pass<uint16_t>(*SetupLineTransform(settings), samples), expected);
    settings.outputBits = 8;
    EXPECT_EQ(Pass<uint8_t>(*SetupLineTransform(settings), samples),
              (Bytes{0, 128, 255, 25, 180, 1}));

    // Other frames get their curves, and the gamma that the samples still lack.
    settings.frame.hdrOutput = 0;
    settings.frame.toneBlocks[kRedTone].contrast = 0;
    settings.outputBits = 16;
    EXPECT_EQ(Pass<uint16_t>(*SetupLineTransform(settings), samples), expected);
    // No gamma can be derived from 0, so the setup returns nothing. Callers have to test the
    // result before they use it.
    settings.inputGamma = 0;
    EXPECT_FALSE(SetupLineTransform(settings));
}

// A conversion needs the gamma first. Positives then have it once, negatives not at all: their
// curve, a straight line here, starts from the samples as they came.
TEST(LineTransform, ConversionsDontApplyTheGammaTwice) {
    const ColorProfile profile = GetStandardProfile(StandardSpace::kSrgb);
    LineTransformSettings settings;
    settings.frame.imageKind = kColorImageKind;
    settings.context.picture.fullToneRange = true;
    settings.inputGamma = 1;
    settings.transform = CreateIcmTransform(profile, profile, kPerceptual);
    // The three planes hold the same levels, so the pixels are grey and i % 3 finds the expected
    // value. One gamma turns 16384 into 32768; a second one would make it 46341. The negative
    // gives 65535 - 16384 = 49151.
    const Words samples{0, 16384, 49151, 0, 16384, 49151, 0, 16384, 49151};
    for (const bool negative : {false, true}) {
        settings.negative = negative;
        const Words expected = negative ? Words{65535, 49151, 16384} : Words{0, 32768, 56755};
        settings.outputBits = 16;
        const Words words = Pass<uint16_t>(*SetupLineTransform(settings), samples);
        settings.outputBits = 8;
        const Bytes bytes = Pass<uint8_t>(*SetupLineTransform(settings), samples);
        for (size_t i = 0; i < samples.size(); ++i) {
            EXPECT_NEAR(words[i], expected[i % 3], 8) << negative << ", " << i;
            EXPECT_NEAR(bytes[i], expected[i % 3] / 257.0, 0.6) << negative << ", " << i;
        }
    }
}

// A transform that changes nothing must leave the tones as they are without one: what the input
// tables do for it, the tone tables undo.
TEST(FinalTone, ProfilesDontDisturbTheTones) {
    const ColorProfile profile = GetStandardProfile(StandardSpace::kSrgb);
    FinalToneInput input{.pictureTransform = CreateIcmTransform(profile, profile, kPerceptual)};
    ASSERT_TRUE(input.pictureTransform);
    ImageJob job = MakeJob(16);
    job.frame.toneBlocks[kRedTone].brightness = 20;
    Words samples;
    for (int i = 0; i < 300; ++i) samples.push_back(static_cast<uint16_t>(i * 219));
    // Taken while the setting is still 1, this is the result of the tables alone. The later chains
    // get the same input and differ from it by the setting 2 and then by the model profiles.
    const Words expected = Pass<uint16_t>(PrepareFinalToneTables(job, input), samples);

    job.settings.cmsInputToInternal = 2;
    const ToneChain chain = PrepareFinalToneTables(job, input);
    EXPECT_TRUE(chain.transform);
    input.usesModelProfiles = true;
    const ToneChain gridChain = PrepareFinalToneTables(job, input);
    EXPECT_TRUE(gridChain.grid);
    const Words result = Pass<uint16_t>(chain, samples);
    const Words gridResult = Pass<uint16_t>(gridChain, samples);
    for (size_t i = 0; i < samples.size(); ++i) {
        // The margins are in 16-bit steps: 40 is about a sixth of a byte level, and the grid may
        // be off by 300, a little more than one level.
        EXPECT_NEAR(result[i], expected[i], 40) << samples[i];
        EXPECT_NEAR(gridResult[i], expected[i], 300) << samples[i];
    }
}

TEST(ToneStages, RowsAreIndependent) {
    const auto applyChain = [](const ToneChain& chain) {
        // The stage keeps a pointer to the chain, not a copy, so the chain has to live as long as
        // the stage is in use.
        return [chain = &chain](const auto& in, const auto& out, int32_t) {
            EXPECT_TRUE(chain->Apply(in, out));
        };
    };
    const ToneChain bytes = PrepareFinalToneTables(MakeJob(8), {});
    test::ExpectIndependentRows<uint16_t, uint8_t>(applyChain(bytes));
    const ColorProfile profile = GetStandardProfile(StandardSpace::kWideRgb);
    ImageJob job = MakeJob(16);
    job.settings.cmsInputToInternal = 2;
    const ToneChain converting = PrepareFinalToneTables(
        job, {.pictureTransform = CreateIcmTransform(
                  profile, GetStandardProfile(StandardSpace::kSrgb), kPerceptual)});
    test::ExpectIndependentRows<uint16_t>(applyChain(converting));

    // Planar rows take another way through the tables than interleaved ones.
    std::vector<Bytes> tables(3, Bytes(256));
    for (int i = 0; i < 256; ++i) {
        // The cast keeps the low 8 bits: entry 20 is 400 - 256 = 144 for plane 0 and 145 for plane
        // 1. Tables that differ by plane show up a mix-up.
        for (int plane = 0; plane < 3; ++plane)
            tables[plane][i] = static_cast<uint8_t>(i * i + plane);
    }
    test::ExpectIndependentRows<uint8_t>([&](const auto& in, const auto& out, int32_t) {
        EXPECT_TRUE((ApplyChannelTables<uint8_t, uint8_t>(tables, in, out)));
    });

    const auto saturate = [](const auto& in, const auto& out, int32_t) {
        ApplyColorMatrix(BuildSaturationMatrix(1.3), in, out);
    };
    test::ExpectIndependentRows<uint8_t>(saturate);
    test::ExpectIndependentRows<uint16_t>(saturate);
}

}  // namespace
}  // namespace qm
