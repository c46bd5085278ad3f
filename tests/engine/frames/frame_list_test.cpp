/*
 * Checks how lists of frames are stored, read back, repaired, renamed, reordered and kept as named
 * sets. Frames go into a resource file under consecutive ids from 16000, and loading drops
 * unreadable records, corrects the values of the others and falls back to a given frame when none
 * is left. Sets are single resources holding a count and the records. The fixture supplies an open
 * store, an image of 6 x 4 inches and a plain frame made for it, which serves as that fallback.
 */
#include "engine/frames/frame_list.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_sets.h"
#include "engine/session/frame_set_import.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr FourCharCode kType = MakeFourCharCode("EFrA");
constexpr FourCharCode kSetType = MakeFourCharCode("FRsA");

class FrameListTest : public testing::Test {
 protected:
    FrameListTest() {
        // EXPECT and not ASSERT, because a fatal assertion returns from its function and can't be
        // used in a constructor.
        EXPECT_TRUE(store.Open(folder.File("source.prf")));
        source.preview = MakePreviewGeometry({0, 0, 600, 400}, {}, 6, 4);
        source.xResolution = 300;
        source.displayName = "picture.one.tif";
        // Comes last because it reads the source filled in above. Tests that change the source
        // later don't change this frame with it.
        InitFrameSettings(plain, FrameDefaults::kNeutral, {}, source);
    }
    // False means that nothing was stored under the type; the list then still gets one frame made
    // from the fallback. Records that are all unusable also lead to the fallback, but with true.
    bool Load() { return LoadFrameList(frames, store, kType, plain, source); }
    FrameSettings Named(const char* name) const {
        FrameSettings frame = plain;
        StoreText(frame.outputName, name);
        frame.hasOwnName = 1;
        return frame;
    }
    // Writes the bytes as they are, so that tests can store damaged frames. A failed ASSERT here
    // leaves only this helper, not the test that called it.
    void Store(int32_t id, const FrameSettings& frame) {
        ASSERT_TRUE(AddResource(store, kType, id, RecordBytes(frame), "Frame"));
    }
    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        for (const FrameSettings& frame : frames) names.push_back(LoadText(frame.outputName));
        return names;
    }

    // Has to stay before the store: members are destroyed in reverse order, so the store goes
    // before the folder its file lies in.
    test::TempFolder folder;
    ResourceFile store;
    FrameSource source;
    FrameSettings plain;
    FrameList frames;
};

TEST_F(FrameListTest, KeepsEveryByteOfSoundFrames) {
    FrameSettings full = Named("a");
    // Also the bytes that nobody knows.
    full.reserved96.fill(0xAB);
    full.reserved4000.fill(0xCD);
    full.reserved5528.fill(0xEF);
    full.filmMask = {0.25f, 1, 0, 1, 0, 1, 0, 1};
    const FrameList saved{full, Named("b"), Named("c")};
    ASSERT_TRUE(SaveFrameList(saved, store, kType));
    // Indexes count from 1 while ids begin at 16000, so the third frame has the id 16002.
    EXPECT_EQ(GetResourceIdByIndex(store, kType, 1), 16000);
    EXPECT_EQ(GetResourceName(store, kType, 16002), "Frame");
    ASSERT_TRUE(Load());
    EXPECT_EQ(frames, saved);
    // A shorter list leaves nothing of the longer one.
    ASSERT_TRUE(SaveFrameList({frames.front()}, store, kType));
    EXPECT_EQ(CountResources(store, kType), 1);
    // Compares the stored bytes themselves, without the reading and repairing that Load does.
    EXPECT_TRUE(std::ranges::equal(*ViewResource(store, kType, 16000), RecordBytes(full)));
}

TEST_F(FrameListTest, LeavesOutWhatItCannotReadAndKeepsTheRest) {
    FrameSettings old = Named("old");
    old.version = 7;
    Store(16000, Named("a"));
    Store(16001, old);
    // One byte short of the 5536 a record has, which is enough to leave it out.
    ASSERT_TRUE(AddResource(store, kType, 16002, RecordBytes(plain).first(5535), "Frame"));
    Store(16003, Named("b"));
    ASSERT_TRUE(Load());
    EXPECT_EQ(Names(), (std::vector<std::string>{"a", "b"}));
    // Makes a gap in the ids. Loading must go on past it, or "b" at 16003 would be lost.
    ASSERT_TRUE(RemoveResource(store, kType, 16001));
    ASSERT_TRUE(Load());
    EXPECT_EQ(Names(), (std::vector<std::string>{"a", "b"})) << "with one missing between them";

    ASSERT_TRUE(RemoveResource(store, kType, 16000));
    ASSERT_TRUE(RemoveResource(store, kType, 16003));
    ASSERT_TRUE(Load());  // nothing usable: the fallback
    EXPECT_EQ(frames, FrameList{plain});
}

// Puts many bad values into one frame and expects each to be repaired by itself, without the frame
// being dropped. Some go to the nearest limit, others to a fixed or substitute value, and a few
// depend on another field.
TEST_F(FrameListTest, RepairsDamagedFrames) {
    constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
    FrameSettings bad = plain;
    bad.frameRect = {1, 1, kNan, 1};
    bad.fineRotation = kNan;
    bad.scaleX = kNan;
    bad.legacyScaleX = 80;
    bad.lockPixelDimension = 0;
    // A count of 5 isn't believed and becomes 1, after which the set at index 3 is unused and is
    // reset instead of being limited.
    bad.dustSetCount = 5;
    bad.dustSets[0].intensity = -9;
    bad.dustSets[3].intensity = 99;
    bad.toneBlocks[2].inputs[3] = 999;
    // Read as signed, this is below the range and becomes 0; taken as unsigned it would have ended
    // at 255 like the 999 above.
    bad.toneBlocks[2].inputs[1] = 65535;  // -1
    bad.toneBlocks[2].highlightPoint = 999;
    // Only point 1 is set. Its grey balance is therefore limited to 0 to 255, while that of point
    // 0 is cleared although its values are in range.
    bad.measuringPoints[1] = {0.5, 0.5};
    bad.toneBlocks[1].greyBalance[0] = {10, 20};  // of a point that isn't set
    bad.toneBlocks[1].greyBalance[1] = {300, -5};
    bad.redEyeDetection = 200;
    bad.filmProfileId = 9;
    bad.luminanceSmoothing = 7;
    bad.multiExposure = 3;
    bad.multiScanLevel = 2;
    bad.bitsPerChannel = 7;
    bad.inputResolution = 0;
    bad.rotation = -1;
    bad.pictureExposure = 127;
    Store(16000, bad);
    FrameSettings turned = plain;
    turned.fineRotation = 7;
    turned.unrotatedRect = {0, 0, 1, 1};
    Store(16001, turned);
    // Even for a source that can do both, the two values are treated differently: 3 for
    // multiExposure becomes 1, but 2 for multiScanLevel falls to 0.
    source.canMultiExpose = source.canMultiScan = true;
    ASSERT_TRUE(Load());

    const FrameSettings& frame = frames.front();
    const DoubleRect whole{0, 0, 6, 4};
    EXPECT_EQ(frame.frameRect, whole);
    EXPECT_EQ(frame.unrotatedRect, whole);
    EXPECT_EQ(frame.rotationBaseRect, whole);
    EXPECT_EQ(frame.fineRotation, 0);
    // The NaN is replaced by legacyScaleX and not by a general default.
    EXPECT_EQ(frame.scaleX, 80);
    EXPECT_EQ(frame.dustSetCount, 1);
    // -9 becomes 100 and not the nearer limit, unlike the tone values below.
    EXPECT_EQ(frame.dustSets[0].intensity, 100);
    EXPECT_EQ(frame.dustSets[3], DustSettings{});
    EXPECT_EQ(frame.toneBlocks[2].inputs[3], 255);
    EXPECT_EQ(frame.toneBlocks[2].inputs[1], 0);
    EXPECT_EQ(frame.toneBlocks[2].highlightPoint, 255);
    EXPECT_EQ(frame.toneBlocks[1].greyBalance[0], GreyBalancePair{});
    EXPECT_EQ(frame.toneBlocks[1].greyBalance[1], (GreyBalancePair{255, 0}));
    EXPECT_EQ(frame.redEyeDetection, 100);
    EXPECT_EQ(frame.filmProfileId, 9) << "it can be missing, but isn't another one";
    EXPECT_EQ(frame.luminanceSmoothing, 0);
    EXPECT_EQ(frame.multiExposure, 1);
    EXPECT_EQ(frame.multiScanLevel, 0);
    EXPECT_EQ(frame.bitsPerChannel, 8);
    EXPECT_EQ(frame.inputResolution, source.xResolution);
    EXPECT_EQ(frame.rotation, 0);
    EXPECT_EQ(frame.pictureExposure, 50);
    EXPECT_EQ(frames.back().unrotatedRect, whole);
}

TEST_F(FrameListTest, BearsAnyBytes) {
    // A fixed start value gives the same bytes in each run, so a failing round can be repeated.
    uint32_t state = 1;
    for (int round = 0; round < 50; ++round) {
        FrameSettings frame;
        std::array<uint8_t, sizeof(FrameSettings)> bytes;
        for (uint8_t& byte : bytes)
            byte = static_cast<uint8_t>((state = state * 1664525 + 1013904223) >> 24);
        RecordFromBytes(bytes, frame);
        // With a random version the record would most likely be left out, and the repairs would
        // never be reached.
        frame.version = kFrameSettingsVersion;
        Store(16000, frame);
        ASSERT_TRUE(Load());
        ASSERT_EQ(frames.size(), 1u);
        const DoubleRect& rect = frames.front().frameRect;
        // Comparisons with NaN are false, so a NaN that survived would fail here too. The least
        // size is 1 % of the image, 0.06 x 0.04, less a little for rounding.
        EXPECT_TRUE(rect.x >= 0 && rect.x + rect.width <= 6.0001) << round;
        EXPECT_TRUE(rect.width >= 0.0599 && rect.height >= 0.0399) << round;
    }
}

TEST_F(FrameListTest, FirstFrameOfAnImageIsNamedAfterIt) {
    source.margins = ScanMargins{1, 1, 0.5, 0.5};
    EXPECT_FALSE(Load());
    ASSERT_EQ(frames.size(), 1u);
    // Only the last extension is cut off; the dot inside the name stays.
    EXPECT_EQ(LoadText(frames.front().outputName), "picture.one");
    EXPECT_TRUE(frames.front().hasOwnName);
    // The margins are left, right, top and bottom: 6 - 1 - 1 = 4 wide and 4 - 0.5 - 0.5 = 3 high.
    EXPECT_EQ(frames.front().frameRect, (DoubleRect{1, 0.5, 4, 3}));
}

// Settings kept from the picture before may have them.
TEST_F(FrameListTest, OnlyDevelopedPicturesKeepTheirNoiseSettings) {
    plain.luminanceSmoothing = 50;
    for (const bool isDeveloped : {true, false}) {
        source.isDeveloped = isDeveloped;
        // Nothing is stored, so the result comes from the plain frame, and it is fitted to the
        // source like a loaded one.
        Load();
        EXPECT_EQ(frames.front().luminanceSmoothing, isDeveloped ? 50 : 0);
    }
}

TEST_F(FrameListTest, OnlyDeepPicturesStayUnprocessed) {
    FrameSettings unprocessed = plain;
    unprocessed.bitsPerChannel = 16;
    unprocessed.hdrOutput = unprocessed.hdrInfrared = 1;
    for (const bool isDeep : {false, true}) {
        for (const bool hasInfrared : {false, true}) {
            FrameSource picture;
            picture.xResolution = 300;
            picture.isDeep = isDeep;
            picture.infraredChannelCode = hasInfrared;
            FrameSettings frame = unprocessed;
            FitToChannels(frame, picture);
            EXPECT_EQ(frame.hdrOutput, isDeep);
            // Needs both: an infrared channel alone doesn't keep the setting when the picture
            // isn't deep.
            EXPECT_EQ(frame.hdrInfrared, isDeep && hasInfrared);
        }
    }
}

TEST_F(FrameListTest, DustIsRemovedAsBeforeWhereNoInfraredChannelGoesIntoTheFile) {
    FrameSource scan;
    scan.xResolution = 300;
    scan.isDeep = true;
    scan.infraredChannelCode = 1;
    FrameSettings frame = plain;
    frame.bitsPerChannel = 16;
    frame.hdrOutput = 1;
    SetTakesInfraredAlong(frame, true);
    frames = {frame, frame};
    frames.back().hdrOutput = 0;  // as older versions have left it
    // The list is changed in place and the second pass works on the result of the first. True
    // therefore has to come first: once dustMode is 0 there would be nothing left to show that
    // saving to files keeps it.
    for (const bool savesToFiles : {true, false}) {
        ValidateFrameList(frames, scan, savesToFiles);
        EXPECT_EQ(frames.front().dustMode != 0, savesToFiles);
        EXPECT_EQ(frames.back().dustMode, 0);
    }
}

TEST_F(FrameListTest, OutputNamesAreUniqueAndOrderCanChange) {
    frames = {Named("a"), Named("b"), Named("a"), Named("c")};
    // Refers to "b" itself and not to the second place. It is used again after the list has been
    // reordered, so moving must relink the elements and not copy their contents.
    const FrameSettings& second = *std::next(frames.begin());
    ClearDuplicateOutputNames(frames);
    EXPECT_EQ(Names(), (std::vector<std::string>{"a", "b", "", "c"}));
    // 9 is past the end of four frames, and the last one is moved instead.
    MoveFrameToFront(frames, 9);
    EXPECT_EQ(Names(), (std::vector<std::string>{"c", "a", "b", ""}));
    MoveFrameToFront(frames, second);
    EXPECT_EQ(Names(), (std::vector<std::string>{"b", "c", "a", ""}));
}

TEST_F(FrameListTest, FrameSetsAreStoredAndImported) {
    frames = {Named("a"), Named("b")};
    EXPECT_EQ(ProposeFrameSetName(store, kSetType), "Frame_128");
    EXPECT_EQ(SaveFrameSet(store, kSetType, "Strip", frames), 128);
    const auto data = *ViewResource(store, kSetType, 128);
    // A 16-bit count, low byte first, followed by the records without gaps.
    ASSERT_EQ(data.size(), 2 + 2 * 5536u);
    EXPECT_EQ(data[0], 2);
    EXPECT_EQ(data[1], 0);
    EXPECT_TRUE(std::ranges::equal(data.subspan(2, 5536), RecordBytes(frames.front())));
    EXPECT_EQ(ReadFrameSet(store, kSetType, 128), frames);
    // Saving under the same name replaces the set.
    EXPECT_TRUE(SaveFrameSet(store, kSetType, "Strip", {plain}));
    EXPECT_EQ(ListFrameSets(store, kSetType), std::vector<std::string>{"Strip"});

    // Claims 9 frames but has only 4 bytes after the count, so the whole set is refused.
    const std::vector<uint8_t> lying{9, 0, 8, 0, 0, 0};
    ASSERT_TRUE(AddResource(store, kSetType, 500, lying, "Lying"));
    EXPECT_FALSE(ReadFrameSet(store, kSetType, 500));

    const std::string longest(63, 'n');
    ASSERT_TRUE(SaveFrameSet(store, kSetType, longest, frames));

    // The import below opens this same file by its path.
    store.Close();
    ResourceFile other;
    ASSERT_TRUE(other.Open(folder.File("other.prf")));
    ASSERT_TRUE(SaveFrameSet(other, kSetType, "Strip", frames));
    ASSERT_TRUE(SaveFrameSet(other, kSetType, longest, frames));
    // The file holds three sets, but the one with the false count isn't taken over.
    EXPECT_EQ(ImportFrameSets(other, kSetType, folder.File("source.prf")), 2);
    // Both names are taken already, so the new id is appended: 128 and 129 are in use, which
    // leaves 130 and 131. The long name has 63 characters and no room for three more, so it loses
    // three at the front and the id stays whole.
    EXPECT_EQ(ListFrameSets(other, kSetType),
              (std::vector<std::string>{"Strip", longest, "Strip130", longest.substr(3) + "131"}));
    EXPECT_FALSE(ImportFrameSets(other, kSetType, folder.File("missing.prf")));
}

}  // namespace
}  // namespace qm
