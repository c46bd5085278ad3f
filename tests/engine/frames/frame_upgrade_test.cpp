/*
 * Builds records of older versions byte by byte, upgrades them and looks up where the old bytes
 * ended. The first tests give single records in memory to UpgradeFrameRecord; the later ones fill
 * resource files with old types, run the conversions and read the results back through the current
 * types. OldRecord supplies the frame records, so an expected value can be computed from its
 * offset. What can't be converted has to stay in the store as it was.
 */
#include "engine/frames/frame_upgrade.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/frames/frame_sets.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// A record of an older version whose every byte tells its place.
std::vector<uint8_t> OldRecord(int32_t version, size_t size) {
    std::vector<uint8_t> record(size);
    // The factor 7 is odd, so the values repeat only after 256 bytes and a field read from a wrong
    // place nearby shows. Byte 8, for example, is 57.
    for (size_t i = 0; i < size; ++i) record[i] = static_cast<uint8_t>(i * 7 + 1);
    // The version takes the place of the first four bytes; shorter records are left without one.
    if (size >= 4) WriteField(std::span(record), 0, version);
    return record;
}

TEST(FrameUpgrade, TakesOverWhatTheOldVersionHeld) {
    const auto old = OldRecord(6, 2076);
    const auto result = UpgradeFrameRecord(old, false);
    ASSERT_TRUE(result);
    // The size is that of the old record. In a set, where records of different lengths follow each
    // other, it tells where the next one begins.
    EXPECT_EQ(result->size, 2076u);
    EXPECT_TRUE(result->changed);
    const FrameSettings& frame = result->frame;
    EXPECT_EQ(frame.version, 8);
    // The first four bytes are left out because the version there has changed from 6 to 8.
    EXPECT_TRUE(std::ranges::equal(RecordBytes(frame).subspan(4, 2072), std::span(old).subspan(4)));
    // The old record has no bytes for these fields, so they must get defaults instead of zeros.
    EXPECT_EQ(frame.dustSetCount, 1);
    EXPECT_EQ(frame.dustSets[0].detection, 25);
    EXPECT_EQ(frame.colorLayers[0].enabled, 1);
    EXPECT_EQ(frame.usmOversharpen, 20);
}

TEST(FrameUpgrade, MovesFieldsOfEarlyVersions) {
    auto old = OldRecord(3, 5536);
    // Version 3 keeps these values at other offsets, and the scale as a whole number of 16 bits.
    // They are set by hand so that the target fields can be told from the pattern around them.
    old[1557] = 4;
    old[1558] = 2;
    WriteField(std::span(old), 924, uint16_t{75});
    WriteField(std::span(old), 1494, int16_t{50});
    const auto result = UpgradeFrameRecord(old, false);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->frame.dustMode, 4);
    EXPECT_EQ(result->frame.multiScanLevel, 2);
    // The pattern has bytes other than zero almost everywhere, so a zero here means that the field
    // was cleared and not copied.
    EXPECT_EQ(result->frame.focusValue, 0);
    EXPECT_EQ(result->frame.scaleX, 75);
    // The percentage becomes a fixed point number with 16 bits after the point: 50 is stored as
    // 3276800.
    EXPECT_EQ(result->frame.devicePercentFixedY, 50 * 65536);
    EXPECT_EQ(result->frame.maskName[0], 0);
    EXPECT_EQ(result->frame.toneBlocks[3].greyBalance[2], GreyBalancePair{});
}

TEST(FrameUpgrade, RefusesUnknownAndShortRecords) {
    for (const int32_t version : {0, 2, 9, -1})
        EXPECT_FALSE(UpgradeFrameRecord(OldRecord(version, 5536), false));
    // Records of 0 and 3 bytes can't even hold the version; the other two hold it, but too little
    // of what follows.
    for (const size_t size : {0u, 3u, 4u, 1607u})
        EXPECT_FALSE(UpgradeFrameRecord(OldRecord(1, size), false));
    const auto current = UpgradeFrameRecord(OldRecord(8, 5536), false);
    ASSERT_TRUE(current);
    // A record of the current version is accepted too, and the flag tells the caller that nothing
    // has to be written back.
    EXPECT_FALSE(current->changed);
}

TEST(FrameUpgrade, MovesRecordsOfTheDeviceOnlyWhereTheyCanGo) {
    const test::TempFolder folder;
    ResourceFile session, preferences, busy;
    ASSERT_TRUE(session.Open(folder.File("device.prf")));
    ASSERT_TRUE(preferences.Open(folder.File("application.prf")));
    const FourCharCode curves = MakeFourCharCode("GRAD");
    ASSERT_TRUE(AddResource(session, curves, 128, std::vector<uint8_t>{1, 2}, "Soft"));
    busy.OpenCopy(folder.File("application.prf"));
    // True doesn't mean that the records have moved: with this target the call succeeds and the
    // record stays in the session file for a later try.
    EXPECT_TRUE(MoveDeviceRecords(session, busy));
    EXPECT_EQ(CountResources(session, curves), 1);
    EXPECT_TRUE(MoveDeviceRecords(session, preferences));
    EXPECT_EQ(CountResources(session, curves), 0);
    EXPECT_EQ(FindResourceByName(preferences, curves, "Soft"), 128);
}

TEST(FrameUpgrade, ConvertsStoresOnce) {
    const test::TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("a.prf")));
    // A failed ASSERT in a lambda leaves the lambda alone, not the test, so the test would go on
    // without that record.
    const auto add = [&](const char* type, int32_t id, const std::vector<uint8_t>& data) {
        ASSERT_TRUE(AddResource(store, MakeFourCharCode(type), id, data, "Name"));
    };
    // Further kind 2 of the oldest lists: the number is added to the first letter.
    add("GFRO", 16000, OldRecord(0, kOldFrameRecordSize));
    add("GFRO", 16001, OldRecord(0, 100));  // cut off
    // A set starts with its number of frames in two bytes, low byte first, and the records follow
    // without gaps.
    std::vector<uint8_t> set{2, 0};
    AppendBytes(set, OldRecord(0, kOldFrameRecordSize));
    AppendBytes(set, OldRecord(0, kOldFrameRecordSize));
    add("FRSD", 130, set);
    // A set of the current type with a frame of version 6 and one of version 7.
    std::vector<uint8_t> mixed{2, 0};
    AppendBytes(mixed, OldRecord(6, 2076));
    AppendBytes(mixed, OldRecord(7, 5536));
    add("FRsA", 140, mixed);
    std::vector<uint8_t> unknown{1, 0};
    AppendBytes(unknown, OldRecord(2, 5536));
    add("FRsA", 141, unknown);

    GeneralSettings settings;
    settings.internalCMTypeUsed = 2;
    ASSERT_TRUE(ConvertOldFrameLists(store, settings));
    ASSERT_TRUE(ConvertFrameSettingSets(store, settings));
    ASSERT_TRUE(UpgradeAllFrameSets(store, false));
    ASSERT_TRUE(UpgradeAllFrameLists(store, false));

    FrameSettings frame;
    ASSERT_TRUE(ReadResourceRecord(store, MakeFourCharCode("Gfr0"), 16000, frame));
    const auto old = OldRecord(0, kOldFrameRecordSize);
    EXPECT_EQ(frame.version, 8);
    EXPECT_EQ(frame.selectiveKind, 2);
    EXPECT_EQ(frame.saturation[0], old[8]);
    EXPECT_EQ(frame.colorMatrix[8], old[4416]);
    EXPECT_EQ(frame.invert, old[4417]);
    EXPECT_EQ(frame.focusMode, old[4422]);
    EXPECT_EQ(frame.mirrorV, old[4457]);
    EXPECT_EQ(frame.imageType, old[4463]);
    // Fields of 16 bits have the low byte first: 203 + 256 * 210 = 53963.
    EXPECT_EQ(frame.pixelOriginY, old[870] + 256 * old[871]);
    // Bytes 137 and 144 make 37001, which is -28535 in a signed field; without the cast the
    // comparison would fail.
    EXPECT_EQ(frame.toneBlocks[1].shadowPoint,
              static_cast<int16_t>(old[1816 + 32] + 256 * old[1816 + 33]));
    EXPECT_EQ(CountResources(store, MakeFourCharCode("Gfr0")), 1);
    EXPECT_FALSE(ViewResource(store, MakeFourCharCode("GFRO"), 16000));

    // The set was stored under 130 in the old type and is found under 128 in the new one, so
    // callers can't rely on the old number.
    const auto converted = ReadFrameSet(store, MakeFourCharCode("FRsD"), 128);
    ASSERT_TRUE(converted);
    EXPECT_EQ(converted->size(), 2u);
    EXPECT_EQ(CountResources(store, MakeFourCharCode("FRSD")), 0);
    EXPECT_EQ(ReadFrameSet(store, MakeFourCharCode("FRsA"), 140)->size(), 2u);
    // What nobody can read stays for a program that can.
    EXPECT_TRUE(ViewResource(store, MakeFourCharCode("GFRO"), 16001));
    EXPECT_TRUE(std::ranges::equal(*ViewResource(store, MakeFourCharCode("FRsA"), 141), unknown));
}

TEST(FrameUpgrade, OldGradationsBecomePresets) {
    const test::TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store")));
    constexpr FourCharCode kOldType = MakeFourCharCode("GRAD"), kType = MakeFourCharCode("Grad");
    // Three whole channels are 2592 bytes, and 64 bytes of the fourth make 2656. The field at
    // offset 62 of blue is thus the last one in the shortest record, and a record one byte shorter
    // cuts through it.
    constexpr size_t kShortest = 2656, kChannel = 864;
    std::vector<uint8_t> old(kShortest);
    WriteField(std::span(old), 3 * kChannel + 18, uint16_t{77});  // first output of blue
    WriteField(std::span(old), 3 * kChannel + 62, int16_t{200});
    AddResource(store, kOldType, 5, old, "Old curves");
    const std::vector<uint8_t> cut(kShortest - 1, 3);
    AddResource(store, kOldType, 6, cut, "Cut");

    ASSERT_TRUE(ConvertGradationPresets(store));
    std::array<ToneChannelBlock, 4> curves;
    const auto id = FindResourceByName(store, kType, "Old curves");
    ASSERT_TRUE(id && ReadResourceRecord(store, kType, *id, curves));
    // The old record is zero except for the two fields of blue, so this 1 comes from the
    // conversion.
    EXPECT_EQ(curves[0].curveVersion, 1);
    EXPECT_EQ(curves[3].outputs[0], 77);
    EXPECT_EQ(curves[3].compressionHighlight, 200);
    EXPECT_EQ(CountResources(store, kOldType), 1) << "what can't be converted isn't lost";
    EXPECT_TRUE(ViewResource(store, kOldType, 6));
}

}  // namespace
}  // namespace qm
