/*
 * Checks the byte layout of a written cloning, what a reader still gets from cut or damaged bytes,
 * and how the geometry stretches. MakeCloning gives the tests the same two strokes, the first with
 * three stamps and the second with none, so offsets can be worked out by hand.
 */
#include "engine/frames/cloning_record.h"

#include <gtest/gtest.h>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

Cloning MakeCloning() {
    CloneStroke stroke{{.width = 480, .height = 240, .shape = 9, .opacity = 80}, {}};
    for (int i = 0; i < 3; ++i) {
        stroke.stamps.push_back({{100 + i, 200}, {-30, 40 + i}, {int16_t(i), -2, 3}});
    }
    return {.frameRect = {0.5, 1, 3, 2},
            .imageRect = {0, 0, 5, 4},
            .lastBrush = {.width = 40, .height = 20, .shape = 12, .matchesTexture = true},
            .lastWidth = 0.4f,
            .lastHeight = 0.2f,
            .strokes = {stroke, {{.width = 12, .height = 12, .shape = 1}, {}}}};
}

TEST(CloningRecord, HasItsPlacesInTheRecord) {
    const std::vector<uint8_t> data = WriteCloningRecord(MakeCloning());
    // 90 bytes stand before the strokes, a stroke takes 26 and a stamp 24: 90 + 26 + 3 * 24 + 26 =
    // 214.
    ASSERT_EQ(data.size(), 214u);
    EXPECT_EQ(ReadField<int32_t>(data, 0), 2);
    EXPECT_EQ(ReadField<double>(data, 20), 3);  // width of the frame
    EXPECT_EQ(ReadField<int32_t>(data, 68), 1200);
    EXPECT_EQ(ReadField<uint16_t>(data, 72), 20);  // the height comes first
    EXPECT_EQ(ReadField<uint16_t>(data, 80), 12);
    EXPECT_EQ(ReadField<float>(data, 82), 0.4f);
    EXPECT_EQ(ReadField<int16_t>(data, 90), 240);
    EXPECT_EQ(ReadField<uint8_t>(data, 98), 9);
    EXPECT_EQ(ReadField<int32_t>(data, 100), 3);
    EXPECT_EQ(ReadField<int32_t>(data, 116 + 24 + 8), -30);  // source of the second stamp
    EXPECT_EQ(ReadField<int16_t>(data, 116 + 24 + 16), 1);
    EXPECT_EQ(ReadCloningRecord(data), MakeCloning());
}

TEST(CloningRecord, KeepsTheStrokesBeforeTheDamage) {
    const std::vector<uint8_t> whole = WriteCloningRecord(MakeCloning());
    // The last stroke has no stamps, so it is just its 26 bytes and starts at 188.
    const size_t secondStroke = whole.size() - 26;
    // One byte short of the 90 that precede the strokes, nothing is returned at all.
    EXPECT_FALSE(ReadCloningRecord(std::span(whole).first(89)));
    EXPECT_EQ(ReadCloningRecord(std::span(whole).first(secondStroke + 5))->strokes.size(), 1u);
    // Offset 8 is the shape, where 0 and 16 are refused. Offsets 10 to 13 hold the stamp count,
    // low byte first: 255 in the top byte makes it negative, and 127 in the next claims 127 *
    // 65536 stamps.
    for (const auto& [offset, value] : {std::pair{secondStroke + 8, 16},
                                        {secondStroke + 8, 0},
                                        {secondStroke + 13, 255},
                                        {secondStroke + 12, 127}}) {
        std::vector<uint8_t> damaged = whole;
        damaged[offset] = uint8_t(value);
        EXPECT_EQ(ReadCloningRecord(damaged)->strokes.size(), 1u) << offset;
    }
}

TEST(CloningRecord, FollowsThePixelsToAnotherResolution) {
    Cloning cloning = MakeCloning();
    StretchCloning(cloning, 0.5, 2);
    EXPECT_EQ(cloning.frameRect, (DoubleRect{0.25, 2, 1.5, 4}));
    EXPECT_EQ(cloning.strokes[0].brush.width, 240);
    EXPECT_EQ(cloning.strokes[0].brush.height, 480);
    EXPECT_EQ(cloning.strokes[0].stamps[0].target, (POINT{50, 400}));
    EXPECT_EQ(cloning.strokes[0].stamps[0].source, (POINT{-15, 80}));
}

}  // namespace
}  // namespace qm
