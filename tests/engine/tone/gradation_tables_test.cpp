/*
 * Checks the tone curves, from their seven points up to finished lookup tables, against literal
 * numbers. The table tests start from default settings, change a few fields and read single
 * entries of what is built. The master tone tests edit a global record, together with its channel
 * selection and point locks, so their fixture resets it before and after each test. The last tests
 * leave frames aside and bend identity tables by colour temperature and exposure, in bytes and in
 * 16-bit words.
 */
#include "engine/tone/gradation_tables.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

#include "engine/frames/frame_settings.h"
#include "engine/frames/master_tone_record.h"
#include "engine/frames/tone_points.h"
#include "engine/tone/temperature_curves.h"

namespace qm {
namespace {

using Bytes = std::vector<uint8_t>;

struct PointCase {
    const char* name;
    void (*change)(ToneChannelBlock&);
    std::array<std::pair<int, int>, 7> expected;  // position, value
};

// Each case goes forward from the stored inputs and outputs to the points in effect, then back
// again. The stored numbers stay at their defaults; contrast, middle and brightness come in when a
// point is computed.
TEST(TonePoints, FollowContrastBrightnessAndMiddle) {
    const PointCase cases[] = {
        {"contrast",
         [](auto& b) { b.contrast = 20; },
         {{{0, 0}, {32, 22}, {64, 53}, {128, 128}, {192, 202}, {224, 233}, {255, 255}}}},
        {"logarithmic, lighter",
         [](auto& b) { b.middle = -10, b.logarithmicMiddle = 1; },
         {{{0, 0}, {27, 46}, {60, 87}, {126, 148}, {192, 204}, {224, 231}, {255, 255}}}},
        {"logarithmic, darker",
         [](auto& b) { b.middle = 10, b.logarithmicMiddle = 1; },
         {{{0, 0}, {32, 22}, {64, 46}, {121, 101}, {188, 175}, {221, 214}, {255, 255}}}},
        {"lighter",
         [](auto& b) { b.middle = -10; },
         {{{0, 0}, {32, 37}, {64, 75}, {128, 144}, {192, 203}, {224, 231}, {255, 255}}}},
        {"darker",
         [](auto& b) { b.middle = 10; },
         {{{0, 0}, {32, 25}, {64, 52}, {128, 113}, {192, 178}, {224, 216}, {255, 255}}}},
        {"all",
         [](auto& b) {
             b.contrast = 10, b.shadowContrast = 20, b.highlightContrast = -20, b.brightness = 5;
         },
         {{{0, 5}, {32, 22}, {64, 53}, {128, 133}, {192, 191}, {224, 224}, {255, 255}}}}};
    for (const PointCase& test : cases) {
        ToneChannelBlock block;
        test.change(block);
        for (int i = 0; i < 7; ++i) {
            const TonePoint point = ComputeTonePoint(i, block.outputs[i], block.inputs[i], block);
            EXPECT_EQ(std::pair(point.position, point.value), test.expected[i]) << test.name << i;
            // 100 is the value wanted for the point. The inverse gives the output to store for it,
            // and computing the point from that leads back to 100. Stored outputs are whole
            // numbers, so one level may get lost.
            const int stored = InverseTonePoint(i, 100, block.inputs[i], block).value;
            EXPECT_NEAR(ComputeTonePoint(i, stored, block.inputs[i], block).value, 100, 1)
                << test.name << i;
        }
    }
}

// What is seen while all channels are moved is what files get, which read the points anew.
TEST(TonePoints, StayInsideTheCurveWhereverTheyWereMoved) {
    ToneChannelBlock moved;
    // Inputs are unsigned, so -9 is stored as 65527. It has to count as a place left of the curve,
    // the same as 0, and not as one far to the right.
    moved.inputs[1] = static_cast<uint16_t>(-9);
    moved.inputs[5] = 269;
    moved.contrast = 20;
    ToneChannelBlock readAgain = moved;
    readAgain.inputs[1] = 0;
    readAgain.inputs[5] = 255;
    EXPECT_EQ(BuildCurveDisplayTable(moved, 256), BuildCurveDisplayTable(readAgain, 256));
}

// The first reset removes what an earlier test left in the global record, the second keeps this
// test's edits from later ones.
class MasterTone : public testing::Test {
 protected:
    void SetUp() override {
        ResetMasterTone();
        frame.imageKind = kColorImageKind;
    }
    void TearDown() override { ResetMasterTone(); }
    FrameSettings frame;
};

TEST_F(MasterTone, AveragesTheSelectedChannels) {
    frame.toneBlocks[kRedTone].contrast = 5;
    frame.toneBlocks[kRedTone].gamma = 2;
    frame.toneBlocks[kRedTone].logarithmicMiddle = 1;
    frame.toneBlocks[kBlueTone].contrast = -10;
    frame.toneBlocks[kBlueTone].outputs[3] = 131;
    // No channel is selected after a reset, so there is nothing to average and the record must
    // stay as it is.
    const ToneChannelBlock before = gMasterToneRecord;
    AverageChannelTones(frame);
    EXPECT_EQ(gMasterToneRecord, before);

    SelectChannels(1 << kRedTone | 1 << kBlueTone);
    AverageChannelTones(frame);
    EXPECT_EQ(gMasterToneRecord.contrast, -2);  // -2.5, cut
    EXPECT_EQ(gMasterToneRecord.gamma, 1.5);
    EXPECT_EQ(gMasterToneRecord.outputs[3], 129);
    // Only red has this flag. An average of 1 and 0, cut like the contrast, would be 0, yet one
    // channel that has it is enough.
    EXPECT_EQ(gMasterToneRecord.logarithmicMiddle, 1);

    // Red and blue are still selected, but a frame of this kind takes the whole master block
    // instead of an average.
    frame.imageKind = 0;
    frame.toneBlocks[kMasterTone].brightness = 7;
    AverageChannelTones(frame);
    EXPECT_EQ(gMasterToneRecord, frame.toneBlocks[kMasterTone]);
}

TEST_F(MasterTone, ChangesReachTheSelectedChannelsWithinLimits) {
    SelectChannels(1 << kRedTone | 1 << kGreenTone);
    frame.toneBlocks[kRedTone].highlightPoint = 200;
    frame.toneBlocks[kGreenTone].maximumOutput = 240;
    // This has to be a copy from before the edits: a reference would follow them, and the old and
    // the new record would be the same.
    const ToneChannelBlock previous = gMasterToneRecord;
    WritableMasterToneRecord().shadowPoint = 240;
    WritableMasterToneRecord().minimumOutput = 250;
    WritableMasterToneRecord().brightness = 3;
    WritableMasterToneRecord().outputs[3] = 120;
    ApplyMasterToneToChannels(previous, frame);

    // The shadow point stays 20 below each channel's own highlight point: 200 - 20 = 180 for red,
    // 255 - 20 = 235 for green. The minimum output likewise stays 10 below the maximum, so green
    // gets 240 - 10 = 230.
    EXPECT_EQ(frame.toneBlocks[kRedTone].shadowPoint, 180);
    EXPECT_EQ(frame.toneBlocks[kGreenTone].shadowPoint, 235);
    EXPECT_EQ(frame.toneBlocks[kRedTone].minimumOutput, 245);
    EXPECT_EQ(frame.toneBlocks[kGreenTone].minimumOutput, 230);
    EXPECT_EQ(frame.toneBlocks[kGreenTone].outputs[3], 120);
    EXPECT_EQ(frame.toneBlocks[kGreenTone].brightness, 3);
    EXPECT_EQ(frame.toneBlocks[kBlueTone], ToneChannelBlock{});
}

TEST_F(MasterTone, PointsKeepTheirDistanceAndFollowTheLockedOnes) {
    // Neighbouring inputs must lie at least 6 apart. 2 is too close to 0 and moves to 6, 66 is too
    // close to 64 and moves to 70; the others have room and stay.
    WritableMasterToneRecord().inputs = {0, 2, 64, 66, 192, 224, 255};
    RecomputeTonePoints();
    EXPECT_EQ(gMasterToneRecord.inputs, (std::array<uint16_t, 7>{0, 6, 64, 70, 192, 224, 255}));

    WritableMasterToneRecord() = {};
    WritableMasterToneRecord().outputs = {0, 0, 0, 200, 0, 0, 255};
    // Points 0, 3 and 6 hold the curve. The other four are read from the spline at their default
    // inputs 32, 64, 192 and 224, so the zeros stored for them above don't matter.
    WritableTonePointLocks() = {1, 0, 0, 1, 0, 0, 1};
    RecomputeEnabledTonePoints();
    // The spline through (0, 0), (128, 200), (255, 255).
    EXPECT_EQ(gMasterToneRecord.outputs, (std::array<uint16_t, 7>{0, 56, 111, 200, 239, 248, 255}));

    WritableTonePointLocks() = {1, 0, 0, 0, 0, 0, 0};
    const ToneChannelBlock before = gMasterToneRecord;
    RecomputeEnabledTonePoints();
    EXPECT_EQ(gMasterToneRecord, before) << "one point makes no curve";
}

TEST(GradationTables, DefaultBlockIsTheIdentityAtEveryLength) {
    const FrameSettings frame;
    const ToneContext context;
    for (int channel = 0; channel < 4; ++channel) {
        const Bytes table =
            BuildFrameGradationTables(frame.toneBlocks[0], frame, channel, 256, context);
        ASSERT_EQ(table.size(), 256u);
        for (int i = 0; i < 256; ++i) ASSERT_EQ(table[i], i);
    }
    const Bytes longer = BuildFrameGradationTables(frame.toneBlocks[0], frame, 0, 4096, context);
    ASSERT_EQ(longer.size(), 4096u);
    for (int i = 0; i < 4096; ++i) ASSERT_EQ(longer[i], std::min(i / 16, 255)) << i;
}

TEST(GradationTables, SplineAndRampsMeetAtTheSetPoints) {
    FrameSettings frame;
    ToneChannelBlock& block = frame.toneBlocks[0];
    const ToneContext context;
    block.contrast = 20;
    Bytes table = BuildFrameGradationTables(block, frame, 0, 256, context);
    const std::pair<int, int> contrast[] = {{0, 0},     {16, 10},   {32, 22},   {64, 53},
                                            {100, 94},  {128, 128}, {160, 166}, {192, 202},
                                            {224, 233}, {240, 244}, {255, 255}};
    for (const auto& [level, value] : contrast) EXPECT_EQ(table[level], value) << level;

    block = {};
    block.shadowPoint = 20;
    block.highlightPoint = 235;
    block.minimumOutput = 30;
    block.maximumOutput = 225;
    block.compressionShadow = 10;
    block.compressionHighlight = 245;
    table = BuildFrameGradationTables(block, frame, 0, 256, context);
    // Below the shadow point the table climbs from the compression shadow, 10 at entry 0, to the
    // minimum output, 30 at entry 20, so entry 10 lies halfway at 20.
    EXPECT_EQ(table[0], 10);
    EXPECT_EQ(table[10], 20);
    EXPECT_EQ(table[20], 30);
    EXPECT_EQ(table[235], 225);
    EXPECT_EQ(table[245], 235);
    EXPECT_EQ(table[255], 245);
    ToneContext shortRamp;
    // The upper ramp now reaches 245 at entry 245 instead of 255. It climbs 20 levels in 10
    // entries, so entry 240 gets 225 + 20 * 5 / 10 = 235.
    shortRamp.picture.limitHighlightRamp = true;
    table = BuildFrameGradationTables(block, frame, 0, 256, shortRamp);
    EXPECT_EQ(table[240], 235);
    EXPECT_EQ(table[245], 245);

    // Shadow and highlight at one place leave a step, not a crash.
    block = {};
    // No entries lie between the two points, so there is no width to divide by. The ends of the
    // table must keep their levels all the same.
    block.shadowPoint = block.highlightPoint = 100;
    table = BuildFrameGradationTables(block, frame, 0, 256, context);
    EXPECT_EQ(table[255], 255);
    EXPECT_EQ(table[0], 0);
}

TEST(GradationTables, GreyBalanceCanBeLeftOut) {
    FrameSettings frame;
    frame.toneBlocks[kRedTone].greyBalance[0] = {100, 120};
    const ToneContext context;
    const Bytes with =
        BuildFrameGradationTables(frame.toneBlocks[kRedTone], frame, kRedTone, 256, context);
    EXPECT_EQ(with[100], 120);
    EXPECT_EQ(BuildChannelGradationTable(frame, kRedTone, context)[100], 100);
    EXPECT_EQ(BuildCurveDisplayTable(frame.toneBlocks[kRedTone], 6),
              (Bytes{0, 51, 102, 153, 204, 255}));
}

TEST(GradationTables, ToneTableCarriesTheGamma) {
    const FrameSettings frame;
    ToneContext context;
    context.gamma = 2.0;
    std::vector<uint16_t> table =
        BuildToneTable16(frame.toneBlocks[0], frame, 1, context, {.length = 5, .gammaDivisor = 0});
    EXPECT_EQ(table, (std::vector<uint16_t>{0, 32767, 46340, 56755, 65535}));
    table = BuildToneTable16(frame.toneBlocks[0], frame, 1, context,
                             {.length = 5, .gammaDivisor = 2.0});
    EXPECT_EQ(table, (std::vector<uint16_t>{0, 16383, 32767, 49151, 65535}));
    const Bytes bytes = BuildByteToneTable(frame.toneBlocks[0], frame, 1, context, {.length = 5});
    EXPECT_EQ(bytes, (Bytes{0, 127, 180, 221, 255}));

    // A picture with its own transfer function uses that, unless a profile describes it.
    context.picture.readTransferFunction = [](std::span<uint16_t> curve, int32_t range, int) {
        // One value everywhere makes the source of the curve plain: entry 1 is 65535 from this
        // function and 32767 from the gamma.
        std::fill(curve.begin(), curve.end(), static_cast<uint16_t>(range - 1));
        return true;
    };
    EXPECT_EQ(BuildToneTable16(frame.toneBlocks[0], frame, 1, context, {.length = 5})[1], 65535);
    context.inputProfileInEffect = true;
    EXPECT_EQ(BuildToneTable16(frame.toneBlocks[0], frame, 1, context, {.length = 5})[1], 32767);
}

// The scale changes its step at 5000 K: one unit is 2000 K on the negative side and 4000 K on the
// positive one, so 0.5 gives 5000 + 0.5 * 4000 = 7000.
TEST(TemperatureCurves, PositionsAndKelvin) {
    const std::pair<double, double> cases[] = {
        {-1, 3000}, {-0.5, 4000}, {0, 5000}, {0.5, 7000}, {1, 9000}};
    for (const auto& [position, kelvin] : cases) {
        EXPECT_DOUBLE_EQ(TemperatureFromPosition(position), kelvin);
        EXPECT_DOUBLE_EQ(PositionFromTemperature(kelvin), position);
    }
}

struct TemperatureCase {
    double position;
    int channel;
    double exposure;
    std::array<int, 5> bytes;  // at the levels 10, 64, 128, 200, 255 of an identity table
    std::array<int, 5> words;  // the same with values 257 times as high
};

// Exposure is limited before the temperature factor applies. With position 0.25, channel 1 and
// exposure 0.5, the levels 200 and 255 both reach the top first, and the channel's factor of about
// 0.975 then lowers both to 249.
TEST(TemperatureCurves, BendTablesOfBothDepths) {
    const TemperatureCase cases[] = {
        {-1, 1, 0, {11, 73, 146, 228, 255}, {2928, 18737, 37474, 58553, 65535}},
        {1, 3, 0, {14, 90, 181, 255, 255}, {3627, 23215, 46430, 65535, 65535}},
        {-0.75, 3, 0, {9, 56, 111, 174, 222}, {2234, 14295, 28590, 44672, 56957}},
        {0.25, 1, 0.5, {15, 95, 182, 249, 249}, {3912, 24291, 46817, 63919, 63919}},
        {0, 2, 1, {24, 143, 255, 255, 255}, {6235, 36683, 65535, 65535, 65535}},
        {0, 2, -1, {4, 27, 58, 96, 128}, {1053, 7067, 14910, 24659, 32768}},
        {0.25, 0, 0, {10, 64, 129, 201, 255}, {2581, 16520, 33040, 51625, 65535}}};
    for (const TemperatureCase& test : cases) {
        std::vector<uint8_t> bytes(256);
        std::vector<uint16_t> words(256);
        for (int i = 0; i < 256; ++i) {
            bytes[i] = static_cast<uint8_t>(i);
            words[i] = static_cast<uint16_t>(i * 257);
        }
        // The element type of the span selects the depth, and the table is changed in place. In
        // the first case the word at 64 becomes 18737, which is 72.9 byte levels, and the byte
        // table holds the rounded 73.
        ApplyTemperatureCurve(std::span(bytes), test.channel, test.position, test.exposure);
        ApplyTemperatureCurve(std::span(words), test.channel, test.position, test.exposure);
        const int levels[] = {10, 64, 128, 200, 255};
        for (int i = 0; i < 5; ++i) {
            EXPECT_EQ(bytes[levels[i]], test.bytes[i]) << test.position << " at " << levels[i];
            EXPECT_EQ(words[levels[i]], test.words[i]) << test.position << " at " << levels[i];
        }
    }
}

}  // namespace
}  // namespace qm
