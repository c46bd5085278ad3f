/*
 * Checks that saved gradations and curve files reach the tone blocks of a frame. A preset goes
 * through ReadGradationPreset and ApplyGradationPreset, and ImportGradationPresets may copy it
 * between stores first; a curve file goes through ParseCurveFile and ApplyCurveFile. Both kinds of
 * input may be damaged, so two tests flip random bits, with a fixed seed that repeats the same
 * damage in each run, and what isn't refused must still be usable.
 */
#include "engine/tone/gradation_presets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "engine/base/files/atomic_file.h"
#include "engine/frames/frame_list.h"
#include "engine/tone/gradation_tables.h"
#include "platform/base/files.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// Words are big-endian; each curve is a count and (output, input) pairs.
std::vector<uint8_t> MakeFile(std::initializer_list<int> words) {
    std::vector<uint8_t> file;
    for (const int word : words) AppendField(file, static_cast<uint16_t>(word), std::endian::big);
    return file;
}

TEST(GradationPresets, BringCurvesButKeepTheRangeOfTheFrame) {
    GradationPreset saved;
    saved[kRedTone].outputs[3] = 150;
    saved[kRedTone].contrast = 12;
    saved[kRedTone].shadowPoint = 33;
    const auto preset = ReadGradationPreset(RecordBytes(saved));
    ASSERT_TRUE(preset);
    EXPECT_FALSE(ReadGradationPreset(RecordBytes(saved).first(sizeof(saved) - 1)));

    FrameSettings frame;
    frame.toneBlocks[kRedTone].shadowPoint = 7;
    frame.globalColorOffsets.fill(30);
    // Bit n stands for tone block n: 14 = 2 + 4 + 8 covers red, green and blue. The preset changes
    // only red, so green alone already matches.
    constexpr uint8_t kAll = 14, kGreen = 4;
    EXPECT_FALSE(HasGradation(frame, *preset, kAll));
    EXPECT_TRUE(HasGradation(frame, *preset, kGreen)) << "only selected channels count";
    ApplyGradationPreset(*preset, frame);
    EXPECT_EQ(frame.toneBlocks[kRedTone].outputs[3], 150);
    EXPECT_EQ(frame.toneBlocks[kRedTone].shadowPoint, 7);
    EXPECT_EQ(frame.globalColorOffsets, FrameSettings().globalColorOffsets)
        << "the colour balance would take away what isn't there";
    // The shadow points still differ, 7 against 33, and must not count here, as a preset doesn't
    // bring them.
    EXPECT_TRUE(HasGradation(frame, *preset, kAll));
}

// They were picked on another picture.
TEST(GradationPresets, BringTheirNeutralPoints) {
    GradationPreset saved;
    for (ToneChannelBlock& block : saved) block.greyBalance[0] = {100, 130};
    FrameSettings frame;
    ApplyGradationPreset(saved, frame);
    EXPECT_EQ(frame.toneBlocks[kRedTone].greyBalance[0], (GreyBalancePair{100, 130}));
    RepairFrameValues(frame);
    EXPECT_EQ(frame.toneBlocks[kRedTone].greyBalance[0], (GreyBalancePair{100, 130}));
    EXPECT_TRUE(HasGradation(frame, saved, 14));
}

TEST(GradationPresets, AreTakenOverFromOtherStores) {
    const test::TempFolder folder;
    ResourceFile source, store;
    ASSERT_TRUE(source.Open(folder.File("source")));
    ASSERT_TRUE(store.Open(folder.File("store")));
    GradationPreset curves;
    curves[1].contrast = 9;
    AddResource(source, kGradationPresetType, 1, RecordBytes(curves), "Soft");
    AddResource(source, kGradationPresetType, 2, std::vector<uint8_t>{1, 0}, "Cut");
    AddResource(source, kGradationPresetType, 3, std::vector<uint8_t>(480, 2), "Other");
    AddResource(store, kGradationPresetType, 128, RecordBytes(GradationPreset{}), "Soft");
    // Only the complete record is taken over, not the one of two bytes or the one filled with 2.
    // Id 128 and the name Soft are in use in the target store, so the preset gets id 129 and that
    // number is added to its name.
    EXPECT_EQ(ImportGradationPresets(source, store, {}), 1);
    EXPECT_EQ(GetResourceName(store, kGradationPresetType, 129), "Soft129");
    EXPECT_EQ(ReadGradationPreset(*ViewResource(store, kGradationPresetType, 129)), curves);
}

TEST(GradationPresets, DamagedStoresDoNoHarm) {
    const test::TempFolder folder;
    const std::string path = folder.File("source.prf"), damagedPath = folder.File("damaged.prf");
    {
        // The inner block ends the life of source before its file is read back.
        ResourceFile source;
        ASSERT_TRUE(source.Open(path));
        AddResource(source, kGradationPresetType, 1, RecordBytes(GradationPreset{}), "Straight");
    }
    const std::vector<uint8_t> good = *ReadWholeFile(path);
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store")));
    const ToneContext context;
    std::mt19937 random(1);
    for (int i = 0; i < 300; ++i) {
        std::vector<uint8_t> damaged = good;
        // Flips a bit of the directory or of the record at the end of the file, or cuts that.
        const bool isDirectory = i % 2;
        // Odd rounds hit one of the first 64 bytes, even rounds one of the last 560.
        const size_t place = isDirectory ? random() % 64 : good.size() - 1 - random() % 560;
        damaged[place] ^= static_cast<uint8_t>(1 << random() % 8);
        // Multiples of 10 are even, so the cut falls within the last 560 bytes, and the flipped
        // byte goes with the rest.
        if (i % 10 == 0) damaged.resize(place);
        ASSERT_TRUE(SaveFileAtomically(damagedPath, damaged));
        ResourceFile source;
        if (!source.OpenReadOnly(damagedPath)) continue;
        ASSERT_TRUE(ImportGradationPresets(source, store, {}));
        for (int index = CountResources(store, kGradationPresetType); index > 0; --index) {
            const auto id = GetResourceIdByIndex(store, kGradationPresetType, index);
            const auto preset =
                ReadGradationPreset(*ViewResource(store, kGradationPresetType, *id));
            ASSERT_TRUE(preset);
            FrameSettings frame;
            ApplyGradationPreset(*preset, frame);
            // No table is compared; the values that came through only have to be processed without
            // a crash.
            BuildChannelGradationTable(frame, kRedTone, context);
        }
        RemoveResourceRange(store, kGradationPresetType, 0, 0);
    }
}

TEST(CurveFiles, MoveTheCurvePoints) {
    FrameSettings frame;
    frame.toneBlocks[kBlueTone].contrast = 20;
    // A single composite curve: constant.
    auto curves = ParseCurveFile(MakeFile({4, 1, 1, 128, 128}));
    ASSERT_TRUE(curves);
    ApplyCurveFile(*curves, frame);
    // A file with a single curve sets every block, and the contrast given above is cleared, since
    // it would bend the curve again.
    for (const ToneChannelBlock& block : frame.toneBlocks) {
        EXPECT_EQ(block.outputs, (std::array<uint16_t, 7>{128, 128, 128, 128, 128, 128, 128}));
        EXPECT_EQ(block.contrast, 0);
    }
    // Inverted composite, red raised to 64 at the black end, green and blue straight.
    curves = ParseCurveFile(MakeFile({1, 5,   2,   255, 0, 0, 255, 2,   64, 0, 255, 255, 2,  0,
                                      0, 255, 255, 2,   0, 0, 255, 255, 2,  0, 0,   255, 255}));
    ASSERT_TRUE(curves);
    ApplyCurveFile(*curves, frame);
    EXPECT_EQ(frame.toneBlocks[kMasterTone].outputs[0], 255);
    // The red curve comes first and the composite is applied to its result: 0 becomes 64 and then
    // 255 - 64 = 191. The block of red thus holds both.
    EXPECT_EQ(frame.toneBlocks[kRedTone].outputs[0], 255 - 64);
    EXPECT_EQ(frame.toneBlocks[kGreenTone].outputs[6], 0);
}

TEST(CurveFiles, DamagedOnesAreRefused) {
    const std::vector<uint8_t> good = MakeFile({1,   5,   2, 0, 0, 255, 255, 3, 0, 0, 90,  128,
                                                255, 255, 2, 0, 0, 255, 255, 2, 0, 0, 255, 255});
    ASSERT_TRUE(ParseCurveFile(good));
    // Every shorter beginning must be refused, whether the cut falls inside a word, inside a point
    // or between curves.
    for (size_t length = 0; length < good.size(); ++length)
        EXPECT_FALSE(ParseCurveFile(std::span(good).first(length))) << length;
    // The count promises 60000 points, but only one follows.
    EXPECT_FALSE(ParseCurveFile(MakeFile({4, 1, 60000, 0, 0})));
    EXPECT_FALSE(ParseCurveFile(MakeFile({4, 1, 2, 0, 0, 300, 255})));
    EXPECT_FALSE(ParseCurveFile(MakeFile({4, 1, 2, 0, 9, 255, 9}))) << "two outputs for one input";
    std::mt19937 random(1);
    for (int i = 0; i < 2000; ++i) {
        std::vector<uint8_t> flipped = good;
        flipped[random() % flipped.size()] ^= static_cast<uint8_t>(1 << random() % 8);
        // A flip may leave a valid file, for instance with another output value; such curves need
        // only be applied without a crash.
        if (const auto curves = ParseCurveFile(flipped)) {
            FrameSettings frame;
            ApplyCurveFile(*curves, frame);
        }
    }
}

}  // namespace
}  // namespace qm
