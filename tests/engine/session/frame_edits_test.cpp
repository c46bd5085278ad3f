/*
 * Checks what happens to a frame's records and masks when frames are copied, removed, brought
 * back, added or given another frame's corrections. The fixture opens the session and preference
 * stores in a temporary folder and prepares one frame with a cloning record and a red-eye mask.
 * The frame refers to its cloning by number and to its mask by name, so a copy gets a new number
 * but shares the mask. Stores, frame source and gFrameList are shared state, which the
 * destructor's end of the session follows up.
 */
#include "engine/session/frame_edits.h"

#include <gtest/gtest.h>

#include "engine/base/text/text_cut.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/sharpen/sharpen_settings.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr FourCharCode kCloning = kCloningType;

class FrameEdits : public testing::Test {
 protected:
    FrameEdits() {
        EXPECT_TRUE(gSessionFile.Open(folder.File("session.prf")));
        EXPECT_TRUE(gPreferenceFile.Open(folder.File("preferences.prf")));
        WritableFrameSource().preview = preview;
        FrameSettings frame;
        StoreText(frame.redEyeName, "Red_Eye.1");
        PlaceFrame(frame, {1, 1, 1, 1});
        const CloneStroke stroke{{.width = 100, .height = 100}, {{{800, 900}, {1000, 700}}}};
        EXPECT_TRUE(StoreCloning(frame, {.frameRect = {1, 1, 1, 1}, .strokes = {stroke}}));
        EXPECT_TRUE(
            WriteMaskRecord(kRedEyeType, 1, "Red_Eye.1", {Region(RECT{0, 0, 5, 5}), {0, 0, 9, 9}}));
        frames = {frame};
    }
    // Ends the session while the folders still exist, because members are destroyed after this
    // body has run.
    ~FrameEdits() override { test::EndSession(); }

    test::DataHome m_home;
    test::TempFolder folder;
    PreviewGeometry preview = MakePreviewGeometry({0, 0, 600, 400}, {}, 6, 4);
    FrameList frames;
};

TEST_F(FrameEdits, CopiesHaveTheirOwnRecordsAndShareMasks) {
    // The copy starts at (1.5, 1.5) inches and overlaps the original, so its stamps move half an
    // inch, or 600 units, the other way: 800 - 600 = 200 and 900 - 600 = 300. The later copy at
    // (3, 2) covers no part of the original and gets no cloning.
    const FrameSettings& copy = DuplicateFrame(frames, preview, {150, 150});
    EXPECT_EQ(frames.front().cloningRecordId, 128);  // the original stays in front
    EXPECT_EQ(copy.cloningRecordId, 129);
    EXPECT_EQ(FindClonedFrame(copy), copy.frameRect);
    EXPECT_EQ(GetResourceName(gSessionFile, kCloning, 129), "PixelCloning_129");
    // The same pixels of the picture.
    EXPECT_EQ(LoadCloning(copy)->strokes[0].stamps[0].target, (POINT{200, 300}));
    // Another print on the same scan.
    EXPECT_FALSE(HasCloning(DuplicateFrame(frames, preview, {300, 200})));
}

TEST_F(FrameEdits, RecordsStayAsLongAsAFrameCanComeBack) {
    DuplicateFrame(frames, preview, {150, 150});
    gFrameList = frames;
    const auto remove = [] {
        // The snapshot has to be taken before the removal; it is what keeps record 128 in use when
        // the unused ones are cleared.
        SaveFrameSnapshot();
        EXPECT_TRUE(RemoveHeadFrame(gFrameList));
        RemoveUnusedFrameRecords();
    };
    remove();
    SwapFrameSnapshot();
    EXPECT_EQ(gFrameList, frames);
    EXPECT_TRUE(ViewResource(gSessionFile, kCloning, 128));
    EXPECT_TRUE(ReadMaskRegion(kRedEyeType, 1));

    remove();
    ForgetFrameSnapshots();
    // Needed again, because the call within remove still found the snapshot.
    RemoveUnusedFrameRecords();
    EXPECT_FALSE(ViewResource(gSessionFile, kCloning, 128));
    EXPECT_TRUE(ViewResource(gSessionFile, kCloning, 129)) << "of the copy";
    EXPECT_TRUE(ReadMaskRegion(kRedEyeType, 1)) << "which names the same red eyes";
    EXPECT_FALSE(RemoveHeadFrame(gFrameList)) << "the last frame";

    // Film has frames of its own in the same store.
    SaveFrameList(gFrameList, gSessionFile, GetFrameListType({.transparent = true}));
    // The frames in memory no longer name record 129, but the film list just stored does, which
    // keeps the record until that list is removed.
    gFrameList = {FrameSettings()};
    ForgetFrameSnapshots();
    RemoveUnusedFrameRecords();
    EXPECT_EQ(CountResources(gSessionFile, kCloning), 1);
    RemoveResourceRange(gSessionFile, GetFrameListType({.transparent = true}), 0, 0);
    RemoveUnusedFrameRecords();
    EXPECT_EQ(CountResources(gSessionFile, kCloning), 0);
    EXPECT_FALSE(ReadMaskRegion(kRedEyeType, 1));
}

TEST_F(FrameEdits, NewFramesKeepThePixelsOfThePicture) {
    FrameSettings defaults;
    defaults.inputResolution = 150;
    defaults.scaleX = defaults.scaleY = 30;
    WritableFrameSource().xResolution = 300;
    // 300 pixels an inch at a resolution of 150 give 200 %, in place of the 30 % among the
    // defaults.
    const FrameSettings frame = AddFrame(frames, defaults, {0, 0, 1, 1});
    EXPECT_EQ(frame.lockPixelDimension, 1);
    EXPECT_EQ(frame.scaleX, 200);
    WritableFrameSource() = {};
}

TEST_F(FrameEdits, CorrectionsGoToAnotherPlace) {
    FrameSettings from = frames.front();
    from.toneBlocks[2].contrast = 12;
    from.scaleX = 50;
    from.colorLayerCount = 3;
    from.dustSetCount = 2;
    from.hasOwnName = 1;
    StoreText(from.outputName, "own");
    StoreText(from.maskName, "mask");
    ChooseSharpenMode(from, SharpenMode::AutoDescreenRetainText);
    FrameSettings plain;
    // Turned by 0.2, so frameRect, the box around it, differs from unrotatedRect and the checks
    // can tell which of the two was kept.
    PlaceFrame(plain, {1.5, 1, 1, 1}, 0.2);
    plain.rotation = 1;

    FrameSettings some = plain;
    CopyFrameCorrections(from, some, false);
    EXPECT_EQ(some.toneBlocks, from.toneBlocks);
    EXPECT_EQ(some.scaleX, 50);
    EXPECT_EQ(some.maskName, from.maskName);
    EXPECT_TRUE(some.descreenAfterScan && some.descreenAutomatic && some.retainText);
    EXPECT_EQ(some.frameRect, plain.frameRect);
    EXPECT_EQ(some.fineRotation, plain.fineRotation);
    EXPECT_EQ(some.rotation, plain.rotation) << "prints lie on a scan as they fell";
    EXPECT_EQ(some.outputName, plain.outputName);
    EXPECT_EQ(some.colorLayerCount, 0);
    EXPECT_EQ(some.cloningRecordId, 0);

    FrameSettings all = plain;
    from.hdrInfrared = 1;  // frames with an infrared channel aren't turned
    from.savedDustMode = 1;
    // With true, layers, dust sets and cloning come along. The cloning is stored anew as 129,
    // since 128 belongs to the source frame.
    CopyFrameCorrections(from, all, true);
    EXPECT_EQ(all.colorLayerCount, 3);
    EXPECT_EQ(all.dustSetCount, 2);
    EXPECT_EQ(all.savedDustMode, 1);
    EXPECT_EQ(all.cloningRecordId, 129);
    EXPECT_EQ(all.fineRotation, 0);
    EXPECT_EQ(all.frameRect, plain.unrotatedRect);

    FrameSettings lineArt = plain;
    from = {};
    from.bitsPerChannel = 1;  // nor is line art
    CopyFrameCorrections(from, lineArt, false);
    EXPECT_EQ(lineArt.frameRect, plain.unrotatedRect);
}

}  // namespace
}  // namespace qm
