// Colours in the numbers of the densitometer, and the small picture of a frame beside them.
#include "engine/session/densitometer.h"

#include <gtest/gtest.h>

#include <numbers>

#include "engine/color/color_transform_set.h"
#include "engine/session/frame_thumbnail.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

TEST(Densitometer, ReadsEveryColorModel) {
    ReleaseColorTransformSet();
    const GeneralSettings settings;
    using enum ColorModel;
    const struct {
        ByteColor color;
        ColorModel model;
        std::array<int, 4> values;
    } cases[] = {
        {{10, 20, 30}, kRgb, {10, 20, 30}},     {{255, 128, 0}, kCmy, {0, 49, 100}},
        {{255, 0, 0}, kHsl, {0, 100, 50}},      {{0, 128, 128}, kHsl, {180, 100, 25}},
        {{255, 255, 255}, kLab, {100, 0, 0}},   {{0, 0, 0}, kLab, {0, 0, 0}},
        {{255, 255, 255}, kLch, {100, 0, 0}},   {{51, 51, 51}, kGrey, {80}},
        {{0, 255, 255}, kCmyk, {100, 0, 0, 0}},  // without a profile and a host: the complement
    };
    for (const auto& test : cases) {
        const ColorReading reading = ReadColor(test.color, test.model, settings);
        EXPECT_EQ(reading.values, test.values) << "model " << static_cast<int>(test.model);
        EXPECT_FALSE(reading.isOutOfGamut);
    }
    // Blue takes full cyan and full magenta as its complement, so the inks add up to 100 + 100 + 0
    // + 0.
    EXPECT_EQ(ReadColor({0, 0, 255}, kCmyk, settings).total, 200);
}

TEST(Densitometer, GreyFramesHaveGreyReadings) {
    ReleaseColorTransformSet();
    // Grey is the plain mean, rounded: (10 + 20 + 32) / 3 is 20.7, so 21. Either the flag or the
    // grey model is enough to get it.
    EXPECT_EQ(GetMeasuredColor({10, 20, 32}, ColorModel::kRgb, true), (ByteColor{21, 21, 21}));
    EXPECT_EQ(GetMeasuredColor({10, 20, 32}, ColorModel::kGrey, false), (ByteColor{21, 21, 21}));
    EXPECT_EQ(GetMeasuredColor({10, 20, 32}, ColorModel::kRgb, false), (ByteColor{10, 20, 32}));
}

TEST(Densitometer, ShowsAndHidesChannels) {
    // Starts with three channels shown, bits 1, 2 and 4, and feeds each result into the next call.
    // Taking away channel 1 gives 7 - 2 = 5, then channel 0 gives 4.
    const auto toggle = [](std::initializer_list<int> channels) {
        uint8_t shown = 7;
        for (int channel : channels) shown = ToggleShownChannel(shown, 7, channel);
        return int{shown};
    };
    EXPECT_EQ(toggle({1}), 5);
    EXPECT_EQ(toggle({1, 1}), 7);
    EXPECT_EQ(toggle({1, 0}), 4);
    EXPECT_EQ(toggle({1, 0, 2}), 7);  // never none
}

// Four fields: 1 and 2 above, 3 and 4 below.
PackedDib MakeFields(int32_t width, int32_t height) {
    PackedDib picture = CreateDib({width, height});
    const Rows<uint8_t> rows = GetDibRows(picture);
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
            rows.At(x, y, 0) =
                static_cast<uint8_t>(50 * (1 + (x >= width / 2) + 2 * (y >= height / 2)));
        }
    }
    return picture;
}

// Reads the middle of each field, away from borders that scaling may blur. The division drops the
// remainder, so a level may come back up to 49 too high, but 99 would already count as field 1.
std::array<int, 4> FieldsOf(const PackedDib& picture) {
    const Rows<uint8_t> rows = GetDibRows(picture);
    const int32_t right = rows.width * 3 / 4, bottom = rows.count * 3 / 4;
    const int32_t left = rows.width / 4, top = rows.count / 4;
    return {rows.At(left, top) / 50, rows.At(right, top) / 50, rows.At(left, bottom) / 50,
            rows.At(right, bottom) / 50};
}

// 100 preview pixels stand for one unit of the image, so a frame of {0, 0, 4, 2} covers the whole
// picture.
PreviewGeometry MakePreview() {
    PreviewGeometry preview;
    preview.area = {0, 0, 400, 200};
    preview.imageWidth = 4;
    preview.imageHeight = 2;
    return preview;
}

TEST(FrameThumbnail, StandsAsTheFinishedImage) {
    const PackedDib picture = MakeFields(400, 200);
    FrameSettings frame;
    frame.frameRect = frame.unrotatedRect = {0, 0, 4, 2};
    for (int turns = 0; turns < 4; ++turns) {
        for (int mirrors = 0; mirrors < 4; ++mirrors) {
            // Turned clockwise first, then mirrored.
            std::array<int, 4> expected{1, 2, 3, 4};
            for (int i = 0; i < turns; ++i) {
                // One turn makes {3, 1, 4, 2} of {1, 2, 3, 4}: the lower left field comes to the
                // upper left.
                expected = {expected[2], expected[0], expected[3], expected[1]};
            }
            if (mirrors & 1) expected = {expected[1], expected[0], expected[3], expected[2]};
            if (mirrors & 2) expected = {expected[2], expected[3], expected[0], expected[1]};

            frame.rotation = static_cast<int16_t>(turns);
            frame.mirrorH = mirrors & 1;
            frame.mirrorV = mirrors >> 1;
            const PackedDib small = MakeFrameThumbnail(picture, MakePreview(), frame, {100, 100});
            EXPECT_EQ(FieldsOf(small), expected) << turns << " turns, mirrors " << mirrors;
            // The frame of 4 by 2 becomes 100 by 50 in the box, and an odd number of turns swaps
            // the sides.
            EXPECT_EQ(GetDibWidth(small), turns % 2 ? 50 : 100);
        }
    }
}

TEST(FrameThumbnail, PutsTurnedFramesUpright) {
    const PackedDib picture = MakeFields(400, 200);
    FrameSettings frame;
    // A quarter turn anticlockwise about the middle of the picture.
    frame.unrotatedRect = {1, 0, 2, 2};
    frame.fineRotation = static_cast<float>(std::numbers::pi / 2);
    // Standing the frame upright turns its contents back clockwise, so the fields come out as
    // after one clockwise turn.
    const PackedDib small = MakeFrameThumbnail(picture, MakePreview(), frame, {64, 64});
    EXPECT_EQ(FieldsOf(small), (std::array{3, 1, 4, 2}));
    EXPECT_FALSE(MakeFrameThumbnail({}, MakePreview(), frame, {64, 64}));
}

}  // namespace
}  // namespace qm
