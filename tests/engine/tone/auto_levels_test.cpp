/*
 * Checks three parts of the engine: automatic levels, six-colour saturation and motive presets in
 * a resource file. The levels tests feed made-up histograms to ComputeAutoLevels and read the
 * points, middle and contrast back from a frame's tone blocks, while the motive tests save presets
 * to a store in a temporary folder and read them back by place, name and raw bytes.
 * ComputeAutoLevels also fills gMasterToneRecord, which outlives a test, so the levels tests end
 * with ResetMasterTone.
 */
#include "engine/tone/auto_levels.h"

#include <gtest/gtest.h>

#include "engine/frames/frame_settings.h"
#include "engine/frames/master_tone_record.h"
#include "engine/selective/hue_saturation.h"
#include "engine/settings/general_settings.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// In each histogram 4000 pixels on 100 levels, which lie closer together in the dark half.
LevelHistograms MakeHistograms() {
    // Indexed by histogram number, so every element of counts needs an entry. Entries 1 to 3 are
    // red, green and blue, whose ends return in the defaults case below.
    constexpr std::pair<int, int> kRanges[] = {
        {30, 200}, {20, 180}, {30, 200}, {45, 220}, {32, 200}};
    LevelHistograms histograms;
    for (size_t c = 0; c < histograms.counts.size(); ++c) {
        const auto [low, high] = kRanges[c];
        // As 99 * 99 = 9801, the last step lands exactly on the high end. The square crowds the
        // dark end: from 30 to 200 the steps 0 to 7 all fall on level 30, and the += gives it 8 *
        // 40 = 320 pixels instead of 40.
        for (int i = 0; i < 100; ++i) histograms.counts[c][low + (high - low) * i * i / 9801] += 40;
    }
    return histograms;
}

// One row of the table below: change edits the defaults, the rest is what must come out. Points
// are listed as red, green, blue; middle and contrast are single because the three channels must
// share them.
struct LevelCase {
    const char* name;
    void (*change)(FrameSettings&, GeneralSettings&, AutoLevelsInput&);
    std::array<int, 3> shadows;
    std::array<int, 3> highlights;
    int middle;
    int contrast;
};

TEST(AutoLevels, FitTheChannelsToThePicture) {
    // Removing 40 percent of the cast goes 0.4 of the way from the common extreme to a channel's
    // own end: the shadow of blue is 20 + 0.4 * (45 - 20) = 30, the highlight of red 220 - 0.4 *
    // (220 - 180) = 204. Keeping the cast leaves all channels at 20 and 220.
    const LevelCase cases[] = {
        {"defaults", [](auto&, auto&, auto&) {}, {20, 30, 45}, {180, 200, 220}, -10, 14},
        {"thresholds as levels",
         [](auto&, auto& s, auto&) {
             // Both ends then move inwards by one less than the number given: red goes from 20 to
             // 24 and from 180 to 175.
             s.autoUseLevelThrBlack = s.autoUseLevelThrWhite = 1;
             s.autoThresholdBlack = 5;
             s.autoThresholdWhite = 6;
         },
         {24, 34, 49},
         {175, 195, 215},
         -10,
         12},
        {"part of the cast",
         [](auto&, auto& s, auto&) { s.autoColourCaseRemove = 40; },
         {20, 24, 30},
         {204, 212, 220},
         -10,
         16},
        {"keeps the cast",
         [](auto& f, auto&, auto& i) { f.imageType = 3, i.cast.keepAll = true; },
         {20, 20, 20},
         {220, 220, 220},
         -10,
         17},
        {"shadow cast",
         [](auto& f, auto&, auto& i) { f.imageType = 9, i.cast.keepShadows = true; },
         {20, 20, 20},
         {180, 200, 220},
         -10,
         16},
        {"highlight cast",
         [](auto& f, auto&, auto& i) { f.imageType = 10, i.cast.keepHighlights = true; },
         {20, 30, 45},
         {220, 220, 220},
         -10,
         14},
        {"snow",
         [](auto& f, auto&, auto&) { f.imageType = 6; },
         {0, 0, 0},
         {180, 200, 220},
         -5,
         17},
        {"night",
         [](auto& f, auto&, auto&) { f.imageType = 7; },
         {20, 30, 45},
         {255, 255, 255},
         -12,
         17},
        {"landscape",
         [](auto& f, auto&, auto&) { f.imageType = 1; },
         {20, 30, 45},
         {180, 200, 220},
         -10,
         15},
        {"limited slope",
         [](auto&, auto& s, auto&) { s.specialLimitGammaslope = 1; },
         {20, 30, 45},
         {180, 200, 220},
         -5,
         13},
        {"negative",
         [](auto&, auto& s, auto&) { s.internalNegative = 1; },
         {20, 30, 45},
         {180, 200, 220},
         -9,
         14}};
    for (const LevelCase& test : cases) {
        FrameSettings frame;
        frame.imageKind = kColorImageKind;
        frame.toneBlocks[kRedTone].greyBalance[0] = {1, 2};
        GeneralSettings settings;
        settings.autoContrast = 1;
        AutoLevelsInput input;
        test.change(frame, settings, input);
        EXPECT_TRUE(ComputeAutoLevels(MakeHistograms(), input, settings, {}, frame));
        for (int c = 0; c < 3; ++c) {
            const ToneChannelBlock& block = frame.toneBlocks[c + 1];
            EXPECT_EQ(block.shadowPoint, test.shadows[c]) << test.name;
            EXPECT_EQ(block.highlightPoint, test.highlights[c]) << test.name;
            EXPECT_EQ(block.middle, test.middle) << test.name;
            EXPECT_EQ(block.contrast, test.contrast) << test.name;
            EXPECT_EQ(block.minimumOutput, 5) << test.name;
            EXPECT_EQ(block.maximumOutput, 250) << test.name;
            EXPECT_EQ(block.greyBalance[0], GreyBalancePair{}) << test.name;
        }
    }
    ResetMasterTone();
}

TEST(AutoLevels, GreyFramesAndMeasuredColours) {
    FrameSettings frame;
    EXPECT_TRUE(ComputeAutoLevels(MakeHistograms(), {}, {}, {}, frame));
    EXPECT_EQ(frame.toneBlocks[kMasterTone].shadowPoint, 30);
    EXPECT_EQ(frame.toneBlocks[kMasterTone].highlightPoint, 200);
    EXPECT_EQ(gMasterToneRecord, frame.toneBlocks[kMasterTone]);

    frame.imageKind = kColorImageKind;
    AutoLevelsInput input;
    input.levelsOnly = true;
    // Asked once for the dark and once for the bright area, by their level limits. The inner
    // limits, 32 and 200, are the ends of the fifth histogram.
    input.measureColor = [](int low, int high, bool byGreyValue) -> std::array<uint8_t, 3> {
        EXPECT_FALSE(byGreyValue);
        EXPECT_EQ(std::pair(low, high), low == 0 ? std::pair(0, 32) : std::pair(200, 255));
        return low == 0 ? std::array<uint8_t, 3>{20, 33, 44} : std::array<uint8_t, 3>{190, 15, 210};
    };
    EXPECT_TRUE(ComputeAutoLevels(MakeHistograms(), input, {}, {}, frame));
    EXPECT_EQ(frame.toneBlocks[kRedTone].shadowPoint, 20);
    EXPECT_EQ(frame.toneBlocks[kGreenTone].shadowPoint, 15) << "never above the highlight";
    EXPECT_EQ(frame.toneBlocks[kGreenTone].highlightPoint, 15);
    // In the sum below, 105 = (20 + 190) / 2 is the centre between the points of red and 85 half
    // their distance; 127 and 83 are the same for blue. The terms are -10, 0 and -9, and -19 / 3
    // is cut to -6.
    EXPECT_EQ(frame.toneBlocks[kBlueTone].highlightPoint, 210);
    // Green has no range and counts as 0. The darker half of red ends below 60, that of blue below
    // 88: (20 * (60 - 105) / 85 + 0 + 20 * (88 - 127) / 83) / 3, each cut to a whole number.
    EXPECT_EQ(frame.toneBlocks[kGreenTone].middle, -6);

    GeneralSettings settings;
    // With the black threshold as a level the histogram decides the shadow point: 30 + 4 = 34, not
    // the measured 33. Now the measured highlight of 15 gives way and moves to 34 + 20 = 54.
    settings.autoUseLevelThrBlack = 1;
    settings.autoThresholdBlack = 5;
    EXPECT_TRUE(ComputeAutoLevels(MakeHistograms(), input, settings, {}, frame));
    EXPECT_EQ(frame.toneBlocks[kGreenTone].shadowPoint, 34);
    EXPECT_EQ(frame.toneBlocks[kGreenTone].highlightPoint, 54) << "a given level keeps its range";
    ResetMasterTone();
}

// A highlight point of 0 would make the whole picture white.
TEST(AutoLevels, LevelsWithoutPixelsStandForThemselves) {
    AutoLevelsInput input;
    input.measureColor = [](int, int, bool) { return std::array<uint8_t, 3>{}; };
    FrameSettings frame;
    EXPECT_TRUE(ComputeAutoLevels(MakeHistograms(), input, {}, {}, frame));
    EXPECT_EQ(frame.toneBlocks[kMasterTone].shadowPoint, 30);
    EXPECT_EQ(frame.toneBlocks[kMasterTone].highlightPoint, 200);

    LevelHistograms night;
    // The top level with pixels is 12, too close to the shadow point at 0, so the highlight point
    // is expected 21 levels above it.
    for (auto& counts : night.counts) counts[0] = counts[12] = 100;
    frame.imageKind = kColorImageKind;
    EXPECT_TRUE(ComputeAutoLevels(night, input, {}, {}, frame));
    EXPECT_EQ(frame.toneBlocks[kRedTone].shadowPoint, 0);
    EXPECT_EQ(frame.toneBlocks[kRedTone].highlightPoint, 21);
    ResetMasterTone();
}

TEST(AutoLevels, ExtremePicturesStayInRange) {
    FrameSettings frame;
    frame.imageKind = kColorImageKind;
    const ToneChannelBlock before = frame.toneBlocks[kRedTone];
    EXPECT_FALSE(ComputeAutoLevels({}, {}, {}, {}, frame));
    EXPECT_EQ(frame.toneBlocks[kRedTone], before);

    LevelHistograms flat;
    for (auto& counts : flat.counts) counts[250] = 100;
    GeneralSettings settings;
    settings.autoContrast = 1;
    for (const uint8_t byLevel : {0, 1}) {
        settings.autoUseLevelThrBlack = settings.autoUseLevelThrWhite = byLevel;
        // All pixels lie on level 250, which leaves no room for a range above it. The highlight
        // point goes to 255 and the shadow point back to 255 - 20 = 235 with thresholds as levels,
        // otherwise to 234.
        settings.autoThresholdBlack = 100;
        EXPECT_TRUE(ComputeAutoLevels(flat, {}, settings, {}, frame));
        EXPECT_EQ(frame.toneBlocks[kRedTone].shadowPoint, byLevel ? 235 : 234);
        EXPECT_EQ(frame.toneBlocks[kRedTone].highlightPoint, 255);
    }

    // Files of older programs may hold any number.
    GeneralSettings wild = settings, largest = settings;
    wild.autoLight = wild.autoShadow = 777;
    wild.autoThresholdWhite = wild.autoColourCaseRemove = 255;
    largest.autoLight = largest.autoShadow = 50;
    largest.autoThresholdWhite = largest.autoColourCaseRemove = 100;
    // Copied before either call, so both runs start from the same blocks. Values above a limit
    // must act like the limit: 777 like 50, 255 like 100.
    FrameSettings expected = frame;
    EXPECT_TRUE(ComputeAutoLevels(flat, {}, wild, {}, frame));
    EXPECT_TRUE(ComputeAutoLevels(flat, {}, largest, {}, expected));
    EXPECT_EQ(frame.toneBlocks, expected.toneBlocks);
    EXPECT_LE(frame.toneBlocks[kRedTone].minimumOutput, frame.toneBlocks[kRedTone].maximumOutput);

    // Middle tones of 20 stand for level 255, where the highlight point is: no width, no contrast.
    LevelHistograms white;
    for (auto& counts : white.counts) counts[255] = 100;
    frame.toneBlocks[kRedTone].contrast = 9;
    EXPECT_TRUE(ComputeAutoLevels(white, {}, settings, {}, frame));
    EXPECT_EQ(frame.toneBlocks[kRedTone].middle, 20);
    EXPECT_EQ(frame.toneBlocks[kRedTone].contrast, 0);
    ResetMasterTone();
}

TEST(HueSaturation, BoostsDullHuesMoreThanItTamesStrongOnes) {
    std::array<int32_t, 6> measured{20, 39, 40, 41, 60, 100};
    EXPECT_EQ(ComputeSixColorAdjustments(measured, 0),
              (std::array<int16_t, 6>{30, 1, 0, -1, -10, -25}));
    measured = {0, -5, 160, 160, 160, 160};
    // With 60 instead of 0 the neutral value rises from 40 to 160. Inputs of 0 and -5 both end at
    // 200, and the call changes the array too: -5 comes back as 1.
    EXPECT_EQ(ComputeSixColorAdjustments(measured, 60),
              (std::array<int16_t, 6>{200, 200, 0, 0, 0, 0}));
    EXPECT_EQ(measured[1], 1);
    measured.fill(10);
    EXPECT_FALSE(HasSixColorAdjustments(ComputeSixColorAdjustments(measured, -128)));
}

TEST(HueSaturation, TablesPushAHueAgainstItsComplement) {
    EXPECT_TRUE(PrepareGlobalColorCorrection({}).IsNeutral());
    // Each percentage that isn't 0 becomes a factor and, three places further, one twice as large
    // with the opposite sign: 30 gives 0.3 and -0.6 for red. For yellow and magenta the doubled
    // one is positive.
    const SixColorTableRecord record = PrepareGlobalColorCorrection({30, 20, 0, 0, 0, 10});
    ASSERT_EQ(record.tables.size(), 6u);
    using Factors = std::array<float, 6>;
    EXPECT_EQ(record.tables[kRed].factors, (Factors{0.3f, 0, 0, -0.6f, 0, 0}));
    EXPECT_EQ(record.tables[kYellow].factors, (Factors{0, 0, -0.2f, 0, 0, 0.4f}));
    EXPECT_EQ(record.tables[kMagenta].factors, (Factors{0, -0.1f, 0, 0, 0.2f, 0}));
    EXPECT_FALSE(record.tables[kBlue].isActive);
}

TEST(HueSaturation, ColourfulnessOfSectors) {
    HueSectorHistograms histograms;
    // No pixels: (255 + 0 + 1) / 2 = 128. Red: 100 pixels at 50, 5 of 200 at 101.
    histograms.pixels = {200, 0, 0, 0, 0, 0};
    // These 95 pixels count towards the 200 but not towards the mean, which divides by 95 + 10 =
    // 105. The 78 below is (101 + 54 + 1) / 2.
    histograms.counts[0][0] = 95;
    histograms.counts[0][50] = 95;
    histograms.counts[0][101] = 10;
    // Red: top 101, mean (4750 + 1010) / 105 = 54, so 78; its neighbours have 128 and draw it up to
    // (128 + 156 + 128) / 4 = 103. The mean of 103 and 5 * 128 is 123.
    HueColorfulness expected;
    expected.fill(123);
    EXPECT_EQ(ComputeHueSectorColorfulness(histograms), expected);
}

// Gives each test its own store. folder is declared before store and so is destroyed after it. A
// failed assertion in SetUp keeps the test body from running.
class Motives : public testing::Test {
 protected:
    void SetUp() override { ASSERT_TRUE(store.Open(folder.File("presets.prf"))); }
    test::TempFolder folder;
    ResourceFile store;
};

TEST_F(Motives, StoredOnesStayWithoutGaps) {
    for (int i = 0; i < 5; ++i) {
        MotivePreset preset;
        preset.contrast = static_cast<int16_t>(i);
        preset.useContrast = 1;
        EXPECT_EQ(SaveUserMotivePreset(store, preset, "Motif " + std::to_string(i)),
                  MotiveSaveResult::Saved);
    }
    // Removing place 2 moves the later motives down by one: Motif 4 is now at place 3 and place 4
    // is empty, so the second removal must fail.
    EXPECT_TRUE(RemoveUserMotivePreset(store, kFirstStoredMotive + 2));
    EXPECT_FALSE(RemoveUserMotivePreset(store, kFirstStoredMotive + 4));
    EXPECT_EQ(GetStoredMotiveNames(store),
              (std::vector<std::string>{"Motif 0", "Motif 1", "Motif 3", "Motif 4"}));
    EXPECT_EQ(GetMotivePreset(store, kFirstStoredMotive + 3)->contrast, 4);

    MotivePreset other;
    other.shadows = -7;
    EXPECT_EQ(SaveUserMotivePreset(store, other, "Motif 3"), MotiveSaveResult::NameTaken);
    EXPECT_EQ(SaveUserMotivePreset(store, other, "Motif 3", SameName::kReplace),
              MotiveSaveResult::Saved);
    EXPECT_EQ(GetMotivePreset(store, kFirstStoredMotive + 2)->shadows, -7);
    EXPECT_EQ(GetStoredMotiveNames(store).size(), 4u);
}

TEST_F(Motives, AreReplacedWhenAllPlacesAreTaken) {
    const std::string longName(70, 'x');
    ResourceBatch batch(store);
    EXPECT_EQ(SaveUserMotivePreset(store, {}, longName), MotiveSaveResult::Saved);
    for (int i = 1; i < 128; ++i) SaveUserMotivePreset(store, {}, std::to_string(i));
    EXPECT_EQ(SaveUserMotivePreset(store, {}, "one more"), MotiveSaveResult::Failed);
    // The name counts before the lack of space: a full store still answers NameTaken for a known
    // name, and replacing works because it needs no new place.
    EXPECT_EQ(SaveUserMotivePreset(store, {}, longName), MotiveSaveResult::NameTaken);
    EXPECT_EQ(SaveUserMotivePreset(store, {.contrast = 5}, longName, SameName::kReplace),
              MotiveSaveResult::Saved);
    EXPECT_EQ(GetMotivePreset(store, kFirstStoredMotive)->contrast, 5);
}

TEST_F(Motives, RecordHoldsTheBytesInTheirOrder) {
    MotivePreset preset{.contrast = -10, .brightness = 300, .useBrightness = 1, .preserveCast = 1};
    SaveUserMotivePreset(store, preset, "Dusk");
    const auto data = ViewResource(store, MakeFourCharCode("ITOM"), 128);
    ASSERT_TRUE(data);
    // 16-bit values are stored low byte first: -10 is 0xFFF6, 300 is 0x012C. The ones at offsets 9
    // and 12 are useBrightness and preserveCast. Another field order would change the meaning of
    // presets already stored.
    const std::vector<uint8_t> expected{0xF6, 0xFF, 0x2C, 0x01, 0, 0, 0, 0, 0, 1, 0, 0, 1, 0, 0, 0};
    EXPECT_EQ(std::vector<uint8_t>(data->begin(), data->end()), expected);

    EXPECT_EQ(GetImageTypeFlags(store, kFirstStoredMotive, false), (CastChoice{.keepAll = true}));
    EXPECT_EQ(GetImageTypeFlags(store, kFirstStoredMotive + 1, true),
              (CastChoice{.keepAll = true}));
    EXPECT_EQ(GetImageTypeFlags(store, kHighlightShadowCastMotive, true), CastChoice{});
    EXPECT_FALSE(GetMotivePreset(store, kUserDefinedMotive));
}

TEST_F(Motives, MatchTheTonesTheySet) {
    FrameSettings frame;
    const MotivePreset landscape = *GetMotivePreset(store, kLandscapeMotive);
    EXPECT_FALSE(MotivePresetMatchesTones(landscape, frame, 1, 3));
    // Brightness 9 must not spoil the match, because the landscape preset doesn't use brightness;
    // its contrast of 15 is what counts.
    for (ToneChannelBlock& block : frame.toneBlocks) block.contrast = 15, block.brightness = 9;
    EXPECT_TRUE(MotivePresetMatchesTones(landscape, frame, 1, 3));
    MotivePreset same = landscape;
    same.brightness = 5;  // not used
    EXPECT_TRUE(MotivePresetsEqual(landscape, same));
    same.preserveCast = 1;
    EXPECT_FALSE(MotivePresetsEqual(landscape, same));
}

}  // namespace
}  // namespace qm
