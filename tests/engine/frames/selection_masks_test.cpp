/*
 * Checks masks from their stored bytes to their use in jobs and previews: records are written and
 * read, named, scaled to an image, turned and used to darken pixels. Tests that need a store run
 * in a fixture that opens the two global resource files in a folder of their own and empties the
 * frame list. The mask functions find these files by themselves, so the fixture has to be set up
 * before the first call. The last test covers the snapshot that exchanges the current settings
 * with saved ones.
 */
#include "engine/frames/selection_masks.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/session_stores.h"
#include "support/data_home.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

const RECT kImage{0, 0, 400, 300};

// Gives each test empty stores and a fresh frame list, as these are globals that would otherwise
// carry records from one test into the next.
class SelectionMaskTest : public testing::Test {
 protected:
    // The members are built before this body runs, so the folder is there for the files. EXPECT is
    // used because ASSERT can't return from a constructor.
    SelectionMaskTest() {
        EXPECT_TRUE(gPreferenceFile.Open(folder.File("app.prf")));
        EXPECT_TRUE(gSessionFile.Open(folder.File("source.prf")));
        gFrameList.clear();
        ResetMasterTone();
    }
    // This body runs before the members are destroyed, so both files are closed while the folder
    // still exists.
    ~SelectionMaskTest() override {
        gPreferenceFile.Close();
        gSessionFile.Close();
        gFrameList.clear();
    }
    static RECT BoundsOf(std::string_view name) {
        return ReadMaskRegion(kMaskType, name)->region.Bounds();
    }

    test::DataHome m_home;
    test::TempFolder folder;
};

// Lets a test write a record as a list of 32-bit words, four bytes for each.
std::vector<uint8_t> Bytes(const std::vector<int32_t>& words) {
    std::vector<uint8_t> bytes;
    for (const int32_t word : words) AppendField(bytes, word);
    return bytes;
}

TEST_F(SelectionMaskTest, RecordIsTheImageRectangleAndTheRegion) {
    const SelectionMask mask{
        Region::FromRects(std::vector<RECT>{{10, 20, 30, 40}, {50, 20, 60, 40}}), kImage};
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 3, "Sky", mask));
    // After the image rectangle, the third word of the second group is the number of rectangles,
    // 2, and the fourth their size, 2 * 16 = 32 bytes. Then come the bounds around both, 10, 20,
    // 60, 40, and the rectangles themselves.
    const auto expected = Bytes({0,  0,  400, 300, 32, 1,  2,  32, 10, 20, 60, 40,  //
                                 10, 20, 30,  40,  50, 20, 60, 40});
    EXPECT_TRUE(std::ranges::equal(*ViewResource(gPreferenceFile, kMaskType, 3), expected));
    EXPECT_EQ(ReadMaskRegion(kMaskType, "Sky"), mask);
    // Names are compared with their case, and an empty name finds nothing.
    EXPECT_FALSE(ReadMaskRegion(kMaskType, "sky"));
    EXPECT_FALSE(ReadMaskRegion(kMaskType, ""));

    // The type decides on the store: masks of this type go into the session file, the others here
    // into the preferences.
    ASSERT_TRUE(WriteMaskRecord(kRedEyeType, 1, "Red_Eye.1", mask));
    EXPECT_EQ(CountResources(gSessionFile, kRedEyeType), 1);

    ASSERT_TRUE(InvertNamedMask(kMaskType, "Sky"));
    const Region inverted = ReadMaskRegion(kMaskType, 3)->region;
    EXPECT_FALSE(inverted.Contains(10, 20));
    // Right and bottom edges don't belong to a rectangle, so this is the last pixel of the image.
    EXPECT_TRUE(inverted.Contains(399, 299));
    EXPECT_TRUE(DeleteNamedMask(kMaskType, "Sky"));
    // Deleting a mask that is already gone counts as success.
    EXPECT_TRUE(DeleteNamedMask(kMaskType, "Sky"));
    EXPECT_EQ(CountResources(gPreferenceFile, kMaskType), 0);
}

// Without places in its store the program could open no other picture.
TEST_F(SelectionMaskTest, LeaveRoomForWhatTheProgramNeeds) {
    const SelectionMask mask{Region(RECT{10, 20, 30, 40}), kImage};
    ResourceBatch batch(gPreferenceFile);
    int32_t id = 1;
    while (id < 2000 && WriteMaskRecord(kMaskType, id, std::to_string(id), mask)) ++id;
    // The loop ends at the first refused mask, or at 2000 if none is refused. What follows needs
    // the store in that state.
    EXPECT_GT(id, 900);
    EXPECT_TRUE(WriteMaskRecord(kMaskType, 1, "Sky", mask)) << "in its own place";
    EXPECT_TRUE(AddResource(gPreferenceFile, MakeFourCharCode("test"), 1, {}, ""));
}

TEST_F(SelectionMaskTest, DamagedRecordsAreNoMasks) {
    // The first record ends within the image rectangle. The second claims 9 rectangles but has
    // bytes for one. In the last, the width from INT32_MIN to INT32_MAX doesn't fit into 32 bits.
    for (const std::vector<int32_t>& words : std::vector<std::vector<int32_t>>{
             {0, 0, 400},
             {0, 0, 400, 300, 32, 1, 9, 16, 1, 1, 2, 2, 1, 1, 2, 2},  // count
             {0, 0, 0, 300, 32, 1, 1, 16, 1, 1, 2, 2, 1, 1, 2, 2},    // image without width
             {INT32_MIN, 0, INT32_MAX, 9, 32, 1, 1, 16, 1, 1, 2, 2, 1, 1, 2, 2}}) {
        // The bytes go straight into the store, as WriteMaskRecord takes a mask and couldn't
        // produce these.
        ASSERT_TRUE(AddResource(gPreferenceFile, kMaskType, 1, Bytes(words), "Bad"));
        EXPECT_FALSE(ReadMaskRegion(kMaskType, "Bad"));
    }
}

TEST_F(SelectionMaskTest, NamesStayUniqueInStoredLength) {
    EXPECT_EQ(ProposeMask().name, "Mask_1");
    const SelectionMask mask{Region(kImage), kImage};
    const std::string longName(80, 'x');
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Sky", mask));
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 2, "Sky+", mask));
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 4, longName, mask));
    EXPECT_EQ(MakeMaskNameUnique("Sky"), "Sky++");
    // A name is stored with at most 63 characters. The long one already fills them, so its last
    // letter gives way to the plus; appended at the end, it would be cut off and the name would
    // still be taken.
    EXPECT_EQ(MakeMaskNameUnique(longName), std::string(62, 'x') + "+");
    // The number follows the highest one in use; the gap at 3 isn't filled.
    EXPECT_EQ(ProposeMask().id, 5);
    // With one more plus each time, the name would be full after 59 of these 95 rounds, at "Sky"
    // and 60 signs. The rest need a different way to become unique.
    for (int id = 5; id < 100; ++id) {
        const std::string name = MakeMaskNameUnique("Sky");
        ASSERT_FALSE(FindMaskIdByName(kMaskType, name)) << id << " " << name;
        ASSERT_TRUE(WriteMaskRecord(kMaskType, id, name, mask));
    }
}

TEST_F(SelectionMaskTest, ScalesToTheImage) {
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Sky", {Region(RECT{10, 20, 30, 40}), kImage}));
    EXPECT_EQ(LoadMaskForImage(kMaskType, "Sky", {0, 0, 800, 600}), Region(RECT{20, 40, 60, 80}));
    // The image starts at 100, 50 here, but the result is the same as above: regions are counted
    // from the corner of the image.
    EXPECT_EQ(LoadMaskForImage(kMaskType, "Sky", {100, 50, 900, 650}),
              Region(RECT{20, 40, 60, 80}));
    EXPECT_FALSE(LoadMaskForImage(kMaskType, "Sea", kImage));
    // No mask would mean that a correction acts everywhere.
    EXPECT_EQ(LoadMaskForImage(kMaskType, "Sky", {0, 0, 4, 3}), Region());
    // Turned by a quarter the image of 400 x 300 is shown 600 wide and 800 high.
    EXPECT_EQ(LoadMaskForPreview(kMaskType, "Sky", {5, 5, 605, 805}, {false, false, true}),
              Region(RECT{520, 20, 560, 60}));
}

TEST_F(SelectionMaskTest, JobsGetTheMasksThatTheirFrameNames) {
    for (const char* name : {"Frame", "Layer", "Dust", "Unused"})
        ASSERT_TRUE(WriteMaskRecord(kMaskType, NextResourceId(gPreferenceFile, kMaskType), name,
                                    {Region(RECT{10, 20, 30, 40}), kImage}));
    FrameSettings frame;
    StoreText(frame.maskName, "Frame");
    // Just two layers are in use, so the mask named in the third must not be loaded.
    frame.colorLayerCount = 2;
    StoreText(frame.colorLayers[0].maskName, "Missing");
    StoreText(frame.colorLayers[1].maskName, "Layer");
    StoreText(frame.colorLayers[2].maskName, "Unused");
    frame.dustSetCount = 1;
    StoreText(frame.dustSets[0].maskName, "Dust");
    const auto masks = LoadFrameMasks(frame, {800, 600});
    // The name "Missing" has no record and leaves no entry, so callers must be ready not to find a
    // name in the map.
    ASSERT_EQ(masks.size(), 3u);
    EXPECT_EQ(*masks.at("Layer"), Region(RECT{20, 40, 60, 80}));
    EXPECT_TRUE(masks.contains("Frame") && masks.contains("Dust"));
}

TEST(MaskOrientation, TurnsLikePixelsAndBack) {
    // An L shape in an image that is neither square nor at 0, 0: each of the eight orientations
    // puts it differently, so a mix-up can't go unnoticed.
    const Region drawn = Region::FromRects(std::vector<RECT>{{12, 21, 14, 22}, {12, 22, 18, 25}});
    const RECT image{10, 20, 30, 32};
    for (int bits = 0; bits < 8; ++bits) {
        const Orientation orientation{(bits & 1) != 0, (bits & 2) != 0, (bits & 4) != 0};
        Region region = drawn;
        RECT rect = image;
        OrientMaskRegion(region, rect, orientation);
        for (int32_t y = image.top; y < image.bottom; ++y)
            for (int32_t x = image.left; x < image.right; ++x) {
                POINT shown{x, y};
                MirrorPointInBounds(shown, image, orientation);
                ASSERT_EQ(region.Contains(shown.x, shown.y), drawn.Contains(x, y)) << bits;
            }
        // The rectangle has been turned along with the region, and the way back starts from it,
        // not from the first image.
        OrientMaskRegion(region, rect, InverseOrientation(orientation));
        EXPECT_EQ(region, drawn) << bits;
        EXPECT_EQ(rect, image);
    }
}

TEST(MaskShade, DarkensOnlyOutside) {
    std::vector<uint8_t> pixels(3 * 6 * 2, 50);
    pixels[0] = 10;
    DarkenOutsideRegion(InterleavedRows(pixels.data(), 6, 2, 3), 100, 7,
                        Region(RECT{102, 7, 104, 8}));
    // Outside, 40 is taken away: 50 becomes 10, and 10 stops at 0 instead of wrapping around.
    // Pixels 6, 8 and 11 lie in the second row, and 8 is right below the region.
    EXPECT_EQ(pixels[0], 0);
    for (const int x : {1, 4, 5, 6, 8, 11}) EXPECT_EQ(pixels[x * 3], 10) << x;
    for (const int x : {2, 3}) EXPECT_EQ(pixels[x * 3], 50) << x;
}

TEST_F(SelectionMaskTest, SnapshotGoesBackAndForth) {
    CurrentFrame().usmIntensity = 1;
    WritableMasterToneRecord().contrast = 1;
    SelectChannels(2);
    WritableTonePointLocks()[3] = 1;
    SaveFrameSnapshot();
    CurrentFrame().usmIntensity = 5;
    WritableMasterToneRecord().contrast = 5;
    SelectChannels(14);
    WritableTonePointLocks()[3] = 0;
    // The swap exchanges both sides, so the values of 5 aren't lost but wait in the snapshot and
    // the previous master tone. The second swap below depends on that.
    SwapFrameSnapshot();
    EXPECT_EQ(CurrentFrame().usmIntensity, 1);
    EXPECT_EQ(FrameSnapshot().usmIntensity, 5);
    EXPECT_EQ(gMasterToneRecord.contrast, 1);
    EXPECT_EQ(gPreviousMasterTone.contrast, 5);
    EXPECT_EQ(gChannelSelection, 2);
    EXPECT_EQ(gTonePointLocks[3], 1);
    SwapFrameSnapshot();
    EXPECT_EQ(CurrentFrame().usmIntensity, 5);
    EXPECT_EQ(gMasterToneRecord.contrast, 5);
    EXPECT_EQ(gPreviousMasterTone.contrast, 1);
    EXPECT_EQ(gChannelSelection, 14);
}

}  // namespace
}  // namespace qm
