// What people type about a frame's size and resolution, and what becomes of it.
#include "engine/session/frame_numbers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/frames/frame_geometry.h"
#include "engine/frames/frame_pixel_area.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/resolution_steps.h"

namespace qm {
namespace {

// A picture of 10 x 8 inches at 300 dpi.
FrameNumberContext MakeContext() {
    // The limits apply to resolution times scale: from 50 dpi at 10 % to 600 dpi at 200 %. At a
    // scale of 100 % that allows 5 to 1200 dpi, and at 300 dpi it allows scales of about 1.7 to
    // 400 %.
    FrameNumberContext context;
    context.imageWidth = 10;
    context.imageHeight = 8;
    context.area = {0, 0, 10, 8};
    context.sourceResolution = 300;
    context.lowestStep = 50;
    context.highestStep = 600;
    context.smallestScale = 10;
    context.largestScale = 200;
    return context;
}

FrameSettings MakeFrame() {
    // The frame starts at (1, 1), which leaves room for a width of 9 and a height of 7 inches. The
    // resolutions belong together: outputResolution 200 times qFactor 1.5 is inputResolution 300.
    FrameSettings frame;
    frame.frameRect = frame.unrotatedRect = frame.rotationBaseRect = {1, 1, 4, 2};
    frame.inputResolution = 300;
    frame.outputResolution = 200;
    frame.qFactor = 1.5;
    frame.scaleX = frame.scaleY = 100;
    frame.bitsPerChannel = 8;
    frame.imageKind = kColorImageKind;
    return frame;
}

TEST(FrameNumbers, AreTakenOrCorrected) {
    using enum FrameNumber;
    // Where isTaken is false, a permitted number replaces the typed one. An output height of 100
    // ends at 8, which is 2 inches at 400 %; a ruling of 5000 ends at 800, because 1200 dpi
    // divided by 1.5 is 800. NaN ends at the lower limit.
    const struct {
        FrameNumber number;
        double typed;
        bool isTaken;
        double shown;  // afterwards, in the same field
    } cases[] = {
        {kOriginalWidth, 5, true, 5},
        {kOriginalWidth, 9.5, false, 9},  // up to the edge of the image
        {kOriginalHeight, 0, false, 0.1},
        {kOriginalHeight, -3, false, 0.1},
        {kScaleX, 50, true, 50},
        {kScaleX, 0, false, 500 / 300.0},       // 10 % of 50 dpi
        {kScaleY, 1e9, false, 120000 / 300.0},  // 200 % of 600 dpi
        {kOutputWidth, 8, true, 8},
        {kOutputHeight, 100, false, 8},
        {kResolution, 72, true, 72},
        {kResolution, 5000, false, 1200},
        {kResolution, 0, false, 5},
        {kScreenRuling, 133, true, 133},
        {kScreenRuling, 5000, false, 800},
        {kQFactor, 2, true, 2},
        {kQFactor, 3, false, 2.5},
        {kQFactor, 0.3, false, 1},
        {kResolution, std::numeric_limits<double>::quiet_NaN(), false, 5},
    };
    const FrameNumberContext context = MakeContext();
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::Message() << int(test.number) << " typed " << test.typed);
        FrameSettings frame = MakeFrame();
        EXPECT_EQ(SetFrameNumber(frame, test.number, test.typed, context), test.isTaken);
        EXPECT_NEAR(GetFrameNumber(frame, test.number, context), test.shown, 0.005);
    }
}

TEST(FrameNumbers, CarryTheOthersAlong) {
    const FrameNumberContext context = MakeContext();
    FrameSettings frame = MakeFrame();
    SetFrameNumber(frame, FrameNumber::kOutputWidth, 2, context);
    EXPECT_FLOAT_EQ(frame.scaleX, 50);
    EXPECT_FLOAT_EQ(frame.scaleY, 50);

    // A typed resolution carries the output resolution down to 150 / 1.5 = 100, while a typed
    // factor keeps that 100 and raises the input to 100 * 2 = 200.
    SetFrameNumber(frame, FrameNumber::kResolution, 150, context);
    EXPECT_EQ(frame.inputResolution, 150);
    EXPECT_EQ(frame.outputResolution, 100);

    SetFrameNumber(frame, FrameNumber::kQFactor, 2, context);
    EXPECT_EQ(frame.inputResolution, 200);
    EXPECT_EQ(frame.outputResolution, 100);
    EXPECT_FLOAT_EQ(frame.scaleX, 50);
}

TEST(FrameNumbers, FollowTheUnits) {
    FrameNumberContext context = MakeContext();
    FrameSettings frame = MakeFrame();
    frame.scaleX = 50;
    context.lengthUnit = 1;
    context.resolutionUnit = 1;
    // 4 inches are 10.16 cm, whatever the scale, and 300 dpi are 118.1 per centimetre, shown as
    // 118.
    EXPECT_DOUBLE_EQ(GetFrameNumber(frame, FrameNumber::kOriginalWidth, context), 10.16);
    EXPECT_EQ(GetFrameNumber(frame, FrameNumber::kResolution, context), 118);
    SetFrameNumber(frame, FrameNumber::kResolution, 100, context);
    EXPECT_EQ(frame.inputResolution, 254);
    // 118 * 2.54 is 299.72; rounding to a whole number brings back the 300 that was shown as 118.
    SetFrameNumber(frame, FrameNumber::kResolution, 118, context);
    EXPECT_EQ(frame.inputResolution, 300);

    context.lengthUnit = 4;  // pixels
    frame = MakeFrame();
    // At 300 dpi the 4 inches hold 1200 pixels, so 600 means 50 %. The width can reach 9 inches,
    // or 2700 pixels, which is why 2710 is refused below.
    EXPECT_TRUE(SetFrameNumber(frame, FrameNumber::kOutputWidth, 600, context));
    EXPECT_FLOAT_EQ(frame.scaleX, 50);
    EXPECT_EQ(GetFrameNumber(frame, FrameNumber::kOriginalWidth, context), 1200);
    EXPECT_FALSE(SetFrameNumber(frame, FrameNumber::kOriginalWidth, 2710, context));
    EXPECT_DOUBLE_EQ(frame.unrotatedRect.width, 9);
}

TEST(FrameNumbers, KeepTheOutputSizeThatIsLocked) {
    FrameNumberContext context = MakeContext();
    context.keepsOutputWidth = context.keepsOutputHeight = true;
    context.equalScales = false;
    FrameSettings frame = MakeFrame();
    // Twice the width also doubles the height here, and both scales drop to 50 %, so that 4 x 2
    // inches come out as before.
    SetFrameNumber(frame, FrameNumber::kOriginalWidth, 8, context);
    EXPECT_DOUBLE_EQ(frame.unrotatedRect.height, 4);
    EXPECT_NEAR(GetFrameNumber(frame, FrameNumber::kOutputWidth, context), 4, 1e-5);
    EXPECT_NEAR(GetFrameNumber(frame, FrameNumber::kOutputHeight, context), 2, 1e-5);
    // Who types one of them means that one.
    SetFrameNumber(frame, FrameNumber::kOutputWidth, 5, context);
    SetFrameNumber(frame, FrameNumber::kOutputHeight, 3, context);
    EXPECT_NEAR(GetFrameNumber(frame, FrameNumber::kOutputWidth, context), 5, 1e-5);
    EXPECT_NEAR(GetFrameNumber(frame, FrameNumber::kOutputHeight, context), 3, 1e-5);

    // Close to an edge there is no room for the smallest side.
    frame = MakeFrame();
    // Only 0.05 inches are left below y = 7.95, less than the smallest side of 0.1. Doubling the
    // height along with the width would make it 0.08 and cross the edge at 8.
    frame.frameRect = frame.unrotatedRect = {1, 7.95, 2, 0.04};
    SetFrameNumber(frame, FrameNumber::kOriginalWidth, 4, context);
    EXPECT_LE(frame.frameRect.y + frame.frameRect.height, 8 + 1e-9);

    // A ruling limits the output only where the filter uses it.
    for (const SharpenMode mode : {SharpenMode::AutoDescreen, SharpenMode::Descreen}) {
        frame = MakeFrame();
        frame.sharpenMode = static_cast<uint8_t>(mode);
        frame.screenFrequency = 30;
        // Holding the output at 4 inches takes 50 %. With Descreen the result is 20 % instead, and
        // 300 dpi at 20 % is 60, twice the ruling of 30.
        SetFrameNumber(frame, FrameNumber::kOriginalWidth, 8, context);
        EXPECT_NEAR(frame.scaleX, mode == SharpenMode::Descreen ? 20 : 50, 1e-4);
    }
}

TEST(FrameNumbers, KeepThePixelsOfThePicture) {
    const FrameNumberContext context = MakeContext();
    FrameSettings frame = MakeFrame();
    frame.lockPixelDimension = 1;
    // With the pixels locked, resolution times scale stays at the picture's 300 dpi: 200 % goes
    // with 150 dpi, and 600 dpi with 50 %.
    EXPECT_TRUE(SetFrameNumber(frame, FrameNumber::kScaleX, 200, context));
    EXPECT_EQ(frame.inputResolution, 150);
    EXPECT_FLOAT_EQ(frame.scaleY, 200);
    // Corrected numbers must change scale and resolution together as well, or the product would
    // leave 300.
    for (const double typed : {0.0, -5.0, 1e6}) {
        EXPECT_FALSE(SetFrameNumber(frame, FrameNumber::kScaleX, typed, context));
        // One pixel of the picture stays one pixel of the output.
        EXPECT_NEAR(frame.scaleX * frame.inputResolution / 100, 300, 1) << typed;
    }
    SetFrameNumber(frame, FrameNumber::kResolution, 600, context);
    EXPECT_FLOAT_EQ(frame.scaleX, 50);
}

// Otherwise all of them are computed anew at nearly the same size, which blurs fine detail.
TEST(FrameNumbers, TypedSizesKeepEveryPixelOfThePicture) {
    FrameNumberContext context = MakeContext();
    context.lengthUnit = 1;  // centimetres
    for (const double typed : {10.0, 13.0, 15.1, 20.0, 29.7}) {
        SCOPED_TRACE(typed);
        FrameSettings frame = MakeFrame();
        frame.lockPixelDimension = 1;
        // The resolution is a whole number, so a size can be off by half a step of it. 10 cm would
        // take 304.8 dpi; 305 gives about 9.99 cm, within the tolerance of 0.51 steps.
        EXPECT_TRUE(SetFrameNumber(frame, FrameNumber::kOutputWidth, typed, context));
        // As near as a whole resolution comes.
        EXPECT_NEAR(GetFrameNumber(frame, FrameNumber::kOutputWidth, context), typed,
                    typed * 0.51 / frame.inputResolution);
        const OutputScale scale = GetOutputScale(frame);
        EXPECT_NEAR(scale.x, 300, 1e-4);
        EXPECT_NEAR(scale.y, 300, 1e-4);
    }
}

TEST(FrameNumbers, TypedPixelsComeInPlaceOfThoseOfThePicture) {
    FrameNumberContext context = MakeContext();
    context.lengthUnit = 4;  // pixels
    FrameSettings frame = MakeFrame();
    frame.lockPixelDimension = 1;
    // A typed number of pixels takes precedence over the lock: 600 pixels for 4 inches leave 150
    // for each inch, and the resolution isn't touched.
    EXPECT_TRUE(SetFrameNumber(frame, FrameNumber::kOutputWidth, 600, context));
    EXPECT_EQ(GetFrameNumber(frame, FrameNumber::kOutputWidth, context), 600);
    EXPECT_EQ(frame.inputResolution, MakeFrame().inputResolution);
    EXPECT_NEAR(GetOutputScale(frame).x, 150, 1e-4);  // pixels for each inch of the picture
}

TEST(FrameNumbers, ShowThePixelsThatTheFileGets) {
    FrameNumberContext context = MakeContext();
    context.lengthUnit = 4;  // pixels
    context.imageWidth = 5998 / 300.0;
    context.imageHeight = 3999 / 300.0;
    // Tries each width in turn, so that the rounding in the field and in ComputeFramePixelArea
    // can't drift apart unnoticed. ASSERT ends the test at the first difference instead of
    // reporting thousands.
    for (int typed = 200; typed < 6000; ++typed) {
        FrameSettings frame = MakeFrame();
        frame.frameRect = frame.unrotatedRect = {0, 0, context.imageWidth, context.imageHeight};
        SetFrameNumber(frame, FrameNumber::kOutputWidth, typed, context);
        ASSERT_EQ(GetFrameNumber(frame, FrameNumber::kOutputWidth, context), typed);
        ComputeFramePixelArea(frame, frame.frameRect, {1, 1}, {65535, 65535},
                              FrameScaling::kResolutionAndScale);
        ASSERT_EQ(frame.outputWidth, typed);
        ASSERT_EQ(GetFrameNumber(frame, FrameNumber::kOutputHeight, context), frame.outputHeight)
            << typed;
    }
    // Halves of a pixel, too.
    for (int pixels = 201; pixels < 5998; pixels += 2) {
        FrameSettings frame = MakeFrame();
        frame.frameRect = frame.unrotatedRect = {0, 0, pixels / 300.0, 1};
        // An odd number at 50 % ends in a half, such as 201 giving 100.5, and both sides have to
        // round it the same way.
        frame.scaleX = 50;
        ComputeFramePixelArea(frame, frame.frameRect, {1, 1}, {65535, 65535},
                              FrameScaling::kResolutionAndScale);
        ASSERT_EQ(GetFrameNumber(frame, FrameNumber::kOutputWidth, context), frame.outputWidth);
    }
}

TEST(FrameNumbers, KeepTurnedFramesInsideTheImage) {
    const FrameNumberContext context = MakeContext();
    for (const float angle : {-0.5F, -0.1F, 0.1F, 0.5F}) {
        FrameSettings frame = MakeFrame();
        frame.unrotatedRect = {3, 3, 3, 2};
        frame.fineRotation = angle;
        frame.frameRect = RotateFrameRect(frame.unrotatedRect, angle);
        for (const FrameNumber number :
             {FrameNumber::kOriginalWidth, FrameNumber::kOriginalHeight}) {
            // 50 inches can't fit, so the side grows until the box around the turned frame meets
            // an edge. The width is typed first, and the height then starts from that changed
            // frame.
            EXPECT_FALSE(SetFrameNumber(frame, number, 50, context));
            const DoubleRect& box = frame.frameRect;
            EXPECT_GE(box.x, -1e-9);
            EXPECT_GE(box.y, -1e-9);
            EXPECT_LE(box.x + box.width, 10 + 1e-9);
            EXPECT_LE(box.y + box.height, 8 + 1e-9);
        }
        // It now touches an edge.
        const DoubleRect& box = frame.frameRect;
        // The smallest of the four distances to the edges is practically zero, which shows that
        // the frame wasn't cut short earlier.
        EXPECT_LT(std::min({box.x, box.y, 10 - box.x - box.width, 8 - box.y - box.height}), 1e-9);
    }
}

TEST(FrameNumbers, StayInTheirFieldsForPicturesOfHighResolution) {
    FrameNumberContext context = MakeContext();
    // 6400 dpi at 1000 % would permit 64000, so what holds back the typed 60000 is the largest
    // value of the field, 32767.
    context.sourceResolution = context.highestStep = 6400;
    context.largestScale = 1000;
    FrameSettings frame = MakeFrame();
    EXPECT_FALSE(SetFrameNumber(frame, FrameNumber::kResolution, 60000, context));
    EXPECT_EQ(frame.inputResolution, 32767);
    SetFrameNumber(frame, FrameNumber::kScreenRuling, 60000, context);
    EXPECT_GT(frame.inputResolution, 32000);
    // A value that wrapped around in its field could show up as zero or negative here.
    EXPECT_GT(frame.outputResolution, 0);
}

}  // namespace
}  // namespace qm
