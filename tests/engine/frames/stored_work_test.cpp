#include "engine/frames/stored_work.h"

#include <gtest/gtest.h>

#include "engine/frames/frame_list.h"
#include "engine/settings/original_kind.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

// Other programs write another resolution into a picture without changing its pixels.
TEST(StoredWork, KeepsFramesOnTheirPixelsWhenThePictureGetsAnotherResolution) {
    const test::TempFolder folder;
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store.prf")));
    const FourCharCode kinds[] = {GetFrameListType({}), GetFrameListType({.transparent = true})};
    FrameSettings frame;
    frame.version = kFrameSettingsVersion;
    frame.frameRect = frame.unrotatedRect = frame.rotationBaseRect = {1, 2, 3, 4};
    frame.scaleX = frame.scaleY = 50;
    const FramedPicture picture{3000, 2400, 300, 300};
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
        EXPECT_EQ(frames, 4);
    };
    ASSERT_TRUE(FitStoredFrames(store, {3000, 2400, 600, 1200}));
    check(0.5, 0.25);
    ASSERT_TRUE(FitStoredFrames(store, {3000, 2400, 600, 1200}));
    check(0.5, 0.25);
    ASSERT_TRUE(FitStoredFrames(store, picture));
    check(1, 1);
    // Other pixels: nobody knows where frames belong.
    ASSERT_TRUE(FitStoredFrames(store, {1500, 1200, 150, 150}));
    check(1, 1);
}

}  // namespace
}  // namespace qm
