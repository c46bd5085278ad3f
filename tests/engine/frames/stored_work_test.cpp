/*
 * Follows stored frames while their picture changes its resolution, size, orientation or name, and
 * frames of sets that are applied to another picture. FitStoredFrames and StorePictureIdentity
 * keep in the store what they were last told about the picture, and the next call compares with
 * that. The order of the calls in each test therefore matters: a first call sets the starting
 * point, frames are saved, and later calls adapt them. FitPlaces needs no store and gets both
 * pictures as arguments.
 */
#include "engine/frames/stored_work.h"

#include <gtest/gtest.h>

#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/other_picture.h"
#include "engine/frames/picture_record.h"
#include "engine/settings/original_kind.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// Other programs write another resolution into a picture, or resize it.
TEST(StoredWork, KeepsFramesInTheirPlaceWhenThePictureGetsAnotherSize) {
    const test::TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store.prf")));
    const FourCharCode kinds[] = {GetFrameListType({}), GetFrameListType({.transparent = true})};
    FrameSettings frame;
    frame.version = kFrameSettingsVersion;
    frame.frameRect = frame.unrotatedRect = frame.rotationBaseRect = {1, 2, 3, 4};
    frame.scaleX = frame.scaleY = 50;
    const FramedPicture picture{3000, 2400, 300, 300};
    // The store is still empty, so this call just records the picture of 10 by 8 inches that later
    // ones are compared with.
    ASSERT_TRUE(FitStoredFrames(store, picture));
    for (const FourCharCode kind : kinds) ASSERT_TRUE(SaveFrameList({frame, frame}, store, kind));

    const auto check = [&](double factorX, double factorY) {
        int frames = 0;
        VisitStoredFrames(store, [&](const FrameSettings& stored) {
            ++frames;
            for (const DoubleRect& rect :
                 {stored.frameRect, stored.unrotatedRect, stored.rotationBaseRect}) {
                EXPECT_DOUBLE_EQ(rect.x, factorX);
                EXPECT_DOUBLE_EQ(rect.y, 2 * factorY);
                EXPECT_DOUBLE_EQ(rect.width, 3 * factorX);
                EXPECT_DOUBLE_EQ(rect.height, 4 * factorY);
            }
            // The image has as many pixels as before.
            EXPECT_FLOAT_EQ(stored.scaleX, static_cast<float>(50 / factorX));
            EXPECT_FLOAT_EQ(stored.scaleY, static_cast<float>(50 / factorY));
        });
        // Two lists with two frames each. The count also makes sure that the checks inside have
        // run at all.
        EXPECT_EQ(frames, 4);
    };
    // The same pixels now cover 5 by 2 inches, so places shrink to 0.5 and 0.25, and the scale
    // grows from 50 to 100 and 200.
    ASSERT_TRUE(FitStoredFrames(store, {3000, 2400, 600, 1200}));
    check(0.5, 0.25);
    // A repeated call must change nothing, since the store already knows this picture; otherwise
    // each opening would shrink the frames again.
    ASSERT_TRUE(FitStoredFrames(store, {3000, 2400, 600, 1200}));
    check(0.5, 0.25);
    ASSERT_TRUE(FitStoredFrames(store, {picture, true}));  // older records don't tell
    check(1, 1);
    // Half the pixels at half the resolution are still 10 by 8 inches.
    ASSERT_TRUE(FitStoredFrames(store, {1500, 1200, 150, 150}));
    check(1, 1);
    // At a width of 1001 the exact height would be 800.8, so 801 still counts as the same picture
    // resized, while 790 below doesn't.
    ASSERT_TRUE(FitStoredFrames(store, {1001, 801, 300, 300}));  // sides are rounded
    check(1001 / 3000.0, 801 / 2400.0);
    // Cut off: nobody knows where frames belong.
    ASSERT_TRUE(FitStoredFrames(store, {1001, 790, 300, 300}));
    check(1001 / 3000.0, 801 / 2400.0);
}

TEST(StoredWork, AFrameAroundTheWholePictureStaysAroundIt) {
    const test::TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store.prf")));
    FrameSettings frame;
    frame.version = kFrameSettingsVersion;
    frame.frameRect = {0, 0, 10, 8};
    ASSERT_TRUE(FitStoredFrames(store, {3000, 2400, 300, 300}));
    ASSERT_TRUE(SaveFrameList({frame}, store, GetFrameListType({})));
    const FramedPicture turned{2400, 3000, 300, 300};
    FrameSettings masked = frame;
    StoreText(masked.maskName, "Sky");
    // Saving replaces the list of this kind, so each question below is about a single frame.
    ASSERT_TRUE(SaveFrameList({masked}, store, GetFrameListType({})));
    EXPECT_TRUE(HaveFramesLostTheirPlace(store, turned)) << "the mask lies elsewhere";
    ASSERT_TRUE(SaveFrameList({frame}, store, GetFrameListType({})));
    EXPECT_FALSE(HaveFramesLostTheirPlace(store, turned));
    ASSERT_TRUE(FitStoredFrames(store, turned));
    int frames = 0;
    VisitStoredFrames(store, [&](const FrameSettings& stored) {
        ++frames;
        // The frame takes the new sides, 8 by 10 inches, and isn't left at 10 by 8, which would
        // reach beyond the picture.
        EXPECT_EQ(stored.frameRect, (DoubleRect{0, 0, 8, 10}));
    });
    EXPECT_EQ(frames, 1);
}

TEST(StoredWork, FramesOfSetsKeepTheirInchesExceptOnPhotographs) {
    const FramedPicture camera{6000, 4000, 300, 300};
    struct Case {
        FramedPicture picture;
        DoubleRect place;
        float scale;
    };
    const DoubleRect place{5, 2, 10, 8};
    // The camera picture is 20 inches wide. At 75 per inch it is 80 wide, so places grow by 4 and
    // the scale falls to 12.5. For the phone the widths decide, 50 / 20 = 2.5, also for y,
    // although the heights would give 2.8125.
    const Case cases[] = {
        {{6000, 4000, 75, 75}, {20, 8, 40, 32}, 12.5f},          // another camera
        {{4000, 3000, 80, 80}, {12.5, 5, 25, 20}, 20},           // a phone
        {{1350, 900, 75, 75}, {4.5, 1.8, 9, 7.2}, 500 / 9.0f},   // small, as people send them
        {{{12000, 8000, 300, 300}, true}, {10, 4, 20, 16}, 25},  // it says that it is one
        {{12000, 8000, 300, 300}, place, 50},                    // scans
        {{1200, 800, 75, 75}, place, 50},
        {{}, place, 50},
    };
    FrameSettings part;
    part.frameRect = place;
    part.scaleX = part.scaleY = 50;
    part.inputResolution = 300;
    for (const Case& one : cases) {
        std::list frames{part};
        FitPlaces(frames, {camera, {}}, {one.picture, {}});
        EXPECT_EQ(frames.front().frameRect, one.place) << one.picture.width;
        EXPECT_FLOAT_EQ(frames.front().scaleX, one.scale) << one.picture.width;
        // The way back must restore the place and the scale, so moving a set to another picture
        // and back loses nothing.
        FitPlaces(frames, {one.picture, {}}, {camera, {}});
        EXPECT_EQ(frames.front().frameRect, place) << one.picture.width;
        EXPECT_FLOAT_EQ(frames.front().scaleX, 50) << one.picture.width;
    }
    // All of a picture, with all its pixels, is so on others.
    FrameSettings all = part;
    all.frameRect = {0, 0, 20, 4000 / 300.0};
    all.scaleX = all.scaleY = 100;
    std::list frames{all};
    FitPlaces(frames, {camera, {}}, {{4000, 3000, 80, 80}, {}});
    EXPECT_EQ(frames.front().frameRect, (DoubleRect{0, 0, 50, 37.5}));
    // The frame still has 300 as its resolution, so a scale of about 26.67 percent yields the 80
    // pixels per inch of the phone: 50 inches make all 4000.
    EXPECT_FLOAT_EQ(frames.front().scaleX * 300, 100 * 80);
    frames = {all};
    // A picture of this width without the mark of a photograph keeps places in inches in the table
    // above, yet a frame around everything still grows with it.
    FitPlaces(frames, {camera, {}}, {{12000, 9000, 300, 300}, {}});
    EXPECT_EQ(frames.front().frameRect, (DoubleRect{0, 0, 40, 30}));
    EXPECT_EQ(frames.front().scaleX, 100);
}

TEST(StoredWork, FramesThatAreNamedAfterTheirPictureFollowItsNewName) {
    const test::TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store.prf")));
    FrameSettings named, typed;
    named.version = typed.version = kFrameSettingsVersion;
    // Both frames have the flag, so it can't tell a typed name from one taken from the file. The
    // stored path does: "IMG_1" matches it and "Goal" doesn't.
    named.hasOwnName = typed.hasOwnName = 1;
    StoreText(named.outputName, "IMG_1");
    StoreText(typed.outputName, "Goal");
    const FourCharCode kind = GetFrameListType({});
    ASSERT_TRUE(StorePictureIdentity(store, {.path = "/card/IMG_1.JPG"}));
    ASSERT_TRUE(SaveFrameList({named}, store, kind) && RememberUntouchedFrame(store, named));
    // The remembered frame has to get the new name as well; if just the list were renamed, the two
    // would differ and look like work.
    ASSERT_TRUE(StorePictureIdentity(store, {.path = "/archive/Cup final 1.jpg"}));
    EXPECT_FALSE(HoldsWork(store)) << "nobody has done anything";
    // The local copy still has the first name, so it is brought to the current one before it is
    // saved again.
    StoreText(named.outputName, "Cup final 1");
    ASSERT_TRUE(SaveFrameList({named, typed}, store, kind));
    ASSERT_TRUE(StorePictureIdentity(store, {.path = "/archive/Cup final 2.jpg"}));
    std::vector<std::string> names;
    VisitStoredFrames(
        store, [&](const FrameSettings& frame) { names.push_back(LoadText(frame.outputName)); });
    EXPECT_EQ(names, (std::vector<std::string>{"Cup final 2", "Goal"}));
}

}  // namespace
}  // namespace qm
