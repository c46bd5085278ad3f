/*
 * Builds small bitmaps in memory, changes them with one operation and compares single pixels or
 * raw bytes with values worked out by hand. Most checks go through `PixelAt`, which reads colours
 * by plane, while those of the layout and of alpha look at the bytes themselves. Many rectangles
 * reach over the border on purpose, to show that an operation is cut to the bitmap and leaves the
 * pixels around it alone.
 */
#include "engine/image/packed_bitmap.h"

#include <gtest/gtest.h>

#include <vector>

namespace qm {
namespace {

// Planes count red, green, blue here, although the bytes in memory start with blue.
COLORREF PixelAt(const PackedDib& dib, int x, int y) {
    const Rows<uint8_t> rows = GetDibRows(dib);
    return RGB(rows.At(x, y, 0), rows.At(x, y, 1), rows.At(x, y, 2));
}

void SetPixel(const PackedDib& dib, int x, int y, COLORREF color) {
    // The view refers to the bitmap's own bits, so writing through it changes the bitmap even
    // though `dib` is const.
    const Rows<uint8_t> rows = GetDibRows(dib);
    rows.At(x, y, 0) = uint8_t(GetRValue(color));
    rows.At(x, y, 1) = uint8_t(GetGValue(color));
    rows.At(x, y, 2) = uint8_t(GetBValue(color));
}

TEST(PackedDib, HasTheStandardLayout) {
    PackedDib dib = CreateDib({5, 3}, 24);
    ASSERT_TRUE(dib);
    EXPECT_EQ(dib.Header().biSize, 40U);
    // A negative height marks rows stored from top to bottom.
    EXPECT_EQ(dib.Header().biHeight, -3);
    // Five pixels of 3 bytes make 15, rounded up to 16 for whole 32 bit words; three such rows
    // make 48.
    EXPECT_EQ(dib.Header().biSizeImage, 48U);
    EXPECT_EQ(GetDibRowBytes(dib), 16);
    EXPECT_EQ(GetDibBits(dib) - dib.Block(), 40);
    FillDib(dib, RGB(1, 2, 3));
    // Blue comes first, and the fourth byte is already the blue of the second pixel.
    EXPECT_EQ(std::vector<uint8_t>(GetDibBits(dib), GetDibBits(dib) + 4),
              (std::vector<uint8_t>{3, 2, 1, 3}));
    EXPECT_FALSE(CreateDib({5, 3}, 16));
    EXPECT_FALSE(CreateDib({5, 0}, 24));
    EXPECT_FALSE(CreateDib({65535, 65535}));  // no such size fits into the header
}

TEST(FillDibGradient, StopsAStepShort) {
    // The change is 255 * x / width, cut to a whole number before it is added or subtracted. At
    // width 256, x = 1 gives 0 and x = 255 gives 254, so the end colour is not reached.
    const struct {
        int width;
        COLORREF from, to;
        std::vector<int> firstThree, lastTwo;
    } cases[] = {{256, RGB(0, 0, 0), RGB(255, 0, 0), {0, 0, 1}, {253, 254}},
                 {256, RGB(255, 0, 0), RGB(0, 0, 0), {255, 255, 254}, {2, 1}},
                 {255, RGB(0, 0, 0), RGB(255, 0, 0), {0, 1, 2}, {253, 254}}};
    for (const auto& c : cases) {
        PackedDib dib = CreateDib({c.width, 2});
        FillDibGradient(dib, c.from, c.to);
        const auto red = [&](int x) { return GetRValue(PixelAt(dib, x, 1)); };
        EXPECT_EQ((std::vector<int>{red(0), red(1), red(2)}), c.firstThree);
        EXPECT_EQ((std::vector<int>{red(c.width - 2), red(c.width - 1)}), c.lastTwo);
    }
}

TEST(PackedDib, ChangesOnlyTheRectangleInsideTheBitmap) {
    PackedDib dib = CreateDib({4, 4});
    FillDib(dib, RGB(255, 128, 1));
    // Right and bottom are exclusive and the rectangle is cut to columns 0 and 1, rows 2 and 3.
    // Dark halves each sample, rounding down.
    ShadeDibRect(dib, {-5, 2, 2, 99}, PreviewLight::kDark);
    EXPECT_EQ(PixelAt(dib, 1, 2), RGB(127, 64, 0));
    EXPECT_EQ(PixelAt(dib, 2, 2), RGB(255, 128, 1));
    EXPECT_EQ(PixelAt(dib, 1, 1), RGB(255, 128, 1));
    ShadeDibRect(dib, {3, 0, 4, 1}, PreviewLight::kLight);
    // Light goes halfway to 255: (128 + 255) / 2 is 191 and (1 + 255) / 2 is 128.
    EXPECT_EQ(PixelAt(dib, 3, 0), RGB(255, 191, 128));
    ShadeDib(dib, PreviewLight::kOff);
    // This rectangle starts just past the last pixel, so nothing may be inverted.
    InvertDibRect(dib, {4, 4, 9, 9});
    EXPECT_EQ(PixelAt(dib, 3, 3), RGB(255, 128, 1));
    InvertDibRect(dib, {3, 3, 9, 9});
    EXPECT_EQ(PixelAt(dib, 3, 3), RGB(0, 127, 254));
}

TEST(PackedDib, CopiesBetweenBitmapsOfOneForm) {
    PackedDib source = CreateDib({3, 3}, 24);
    FillDib(source, RGB(9, 8, 7));
    PackedDib copy = DuplicateDib(source);
    EXPECT_EQ(PixelAt(copy, 2, 2), RGB(9, 8, 7));
    FillDib(copy, 0);
    // Only column 1 of rows 1 and 2 is left after the cut.
    CopyDibRect(source, copy, {1, 1, 2, 9});
    EXPECT_EQ(PixelAt(copy, 1, 2), RGB(9, 8, 7));
    EXPECT_EQ(PixelAt(copy, 2, 2), 0U);
    // The default depth differs from 24 bits, and then no pixels are copied.
    PackedDib other = CreateDib({3, 3});
    FillDib(other, 0);
    CopyDibPixels(source, other);
    EXPECT_EQ(PixelAt(other, 0, 0), 0U);
}

TEST(AverageDibColor, LeavesOutWhatLiesOutside) {
    PackedDib dib = CreateDib({5, 5}, 24);
    FillDib(dib, RGB(200, 200, 200));
    SetPixel(dib, 0, 0, RGB(20, 110, 200));
    // Of the 5 x 5 square around the corner 9 pixels lie inside: red is (20 + 8 * 200) / 9 = 180.
    EXPECT_EQ(AverageDibColor(dib, 0, 0, 2), RGB(180, 190, 200));
    // A centre too far to the right and below still gives a colour, whereas a square wholly to the
    // left gives 0.
    EXPECT_EQ(AverageDibColor(dib, 99, 99, 0), RGB(200, 200, 200));
    EXPECT_EQ(AverageDibColor(dib, -10, 0, 2), 0U);
}

TEST(StretchBitmap, AveragesWhatAPixelCovers) {
    // A row of 0, 30, 60, 90, 120, 150 on four pixels: each covers one and a half.
    PackedDib source = CreateDib({6, 1}, 24);
    for (int x = 0; x < 6; ++x) SetPixel(source, x, 0, RGB(x * 30, 0, 255 - x * 30));
    PackedDib target = CreateDib({6, 3});
    FillDib(target, RGB(1, 1, 1));
    StretchDibIntoDib(source, {0, 0, 6, 1}, target, {1, 1, 5, 2});
    // The first pixel takes all of 0 and half of 30: 15 / 1.5 = 10. The second takes half of 30
    // and all of 60: 75 / 1.5 = 50.
    const int expected[] = {10, 50, 100, 140};
    for (int x = 0; x < 4; ++x) {
        EXPECT_EQ(PixelAt(target, x + 1, 1), RGB(expected[x], 0, 255 - expected[x]));
    }
    EXPECT_EQ(PixelAt(target, 0, 1), RGB(1, 1, 1));
    EXPECT_EQ(PixelAt(target, 5, 1), RGB(1, 1, 1));
    EXPECT_EQ(PixelAt(target, 1, 0), RGB(1, 1, 1));
}

TEST(StretchBitmap, KeepsTheScaleWhenARectangleReachesOutside) {
    PackedDib source = CreateDib({4, 4}, 24);
    FillDib(source, 0);
    SetPixel(source, 1, 1, RGB(255, 255, 255));
    for (const Scaling scaling : {Scaling::kAverage, Scaling::kNearest}) {
        PackedDib target = CreateDib({4, 4}, 24);
        FillDib(target, RGB(5, 5, 5));
        // Twice as large; only its lower right part falls onto the target.
        StretchBitmap(source, {0, 0, 4, 4}, target, {-2, -2, 6, 6}, scaling);
        // The white source pixel (1, 1) covers target columns and rows 0 and 1, since -2 + 1 * 2 =
        // 0. Cutting the rectangle first and scaling afterwards would move it.
        EXPECT_EQ(PixelAt(target, 0, 0), RGB(255, 255, 255));
        EXPECT_EQ(PixelAt(target, 1, 1), RGB(255, 255, 255));
        EXPECT_EQ(PixelAt(target, 2, 2), 0U);
        // A source rectangle that starts outside leaves that part of the target alone.
        FillDib(target, RGB(5, 5, 5));
        StretchBitmap(source, {-2, 0, 2, 4}, target, {0, 0, 4, 4}, scaling);
        EXPECT_EQ(PixelAt(target, 1, 1), RGB(5, 5, 5));
        // The scale is 1 and the shift 2, so source column 1 lands in column 3.
        EXPECT_EQ(PixelAt(target, 3, 1), RGB(255, 255, 255));
    }
}

TEST(PrepareAlphaBits, MakesTheKeyTransparent) {
    PackedDib dib = CreateDib({2, 1});
    FillDib(dib, RGB(255, 0, 255));
    SetPixel(dib, 1, 0, RGB(200, 100, 50));
    // Pixels of the key colour become zero in all four bytes. Others are multiplied by the
    // opacity, 50 * 128 / 255 giving 25, and get 128 as their alpha.
    PrepareAlphaBits(dib, 128, 0x00FF00FF);
    EXPECT_EQ(std::vector<uint8_t>(GetDibBits(dib), GetDibBits(dib) + 8),
              (std::vector<uint8_t>{0, 0, 0, 0, 25, 50, 100, 128}));
}

}  // namespace
}  // namespace qm
