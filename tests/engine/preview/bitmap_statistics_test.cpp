/*
 * Checks histograms and average colours on one-row bitmaps whose results can be worked out by
 * hand. MakeRow paints the colours, FramePixels picks the pixels of a frame, and the statistics
 * run over these. The last test looks at FramePixels alone.
 */
#include "engine/preview/bitmap_statistics.h"

#include <gtest/gtest.h>

#include <numeric>

#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

PackedDib MakeRow(const std::vector<COLORREF>& colors) {
    PackedDib dib = CreateDib({static_cast<int32_t>(colors.size()), 1});
    const Rows<uint8_t> rows = GetDibRows(dib);
    for (size_t x = 0; x < colors.size(); ++x) {
        rows.At(int32_t(x), 0, 0) = uint8_t(GetRValue(colors[x]));
        rows.At(int32_t(x), 0, 1) = uint8_t(GetGValue(colors[x]));
        rows.At(int32_t(x), 0, 2) = uint8_t(GetBValue(colors[x]));
    }
    return dib;
}

TEST(BitmapStatistics, CountsLevelsInsideTheFrame) {
    const PackedDib dib = MakeRow({RGB(9, 9, 9), RGB(10, 20, 60), RGB(10, 20, 61), RGB(0, 0, 0)});
    // Right and bottom are exclusive, so pixels 1 and 2 count; the rows below the bitmap are cut
    // off.
    const LevelHistograms levels = CountDibRectHistograms(dib, FramePixels(RECT{1, 0, 3, 5}));
    using H = LevelHistograms;
    EXPECT_EQ(levels.counts[H::kRed][10], 2);
    EXPECT_EQ(levels.counts[H::kBlue][60], 1);
    EXPECT_EQ(levels.counts[H::kMean][30], 2);
    for (const auto& histogram : levels.counts) {
        EXPECT_EQ(std::accumulate(histogram.begin(), histogram.end(), 0), 2);
    }
}

TEST(BitmapStatistics, SortsPixelsByHueAndColourfulness) {
    struct Case {
        COLORREF color;
        // Hue goes in steps of 60 degrees from red at 0. Grey has no hue and is counted in sector
        // 3 with bin 0.
        int sector;
        int bin;
    };
    // Colourfulness of pure colours: the root of 510^2 + 255^2 + 255^2 is 624.6, a third of it 208.
    const Case cases[] = {{RGB(255, 0, 0), 0, 208}, {RGB(255, 255, 0), 1, 208},
                          {RGB(0, 255, 0), 2, 208}, {RGB(0, 255, 255), 3, 208},
                          {RGB(0, 0, 255), 4, 208}, {RGB(255, 0, 255), 5, 208},
                          {RGB(90, 90, 90), 3, 0}};
    for (const Case& c : cases) {
        const HueSectorHistograms sectors =
            CountDibRectChromaHistograms(MakeRow({c.color}), FramePixels(RECT{0, 0, 1, 1}));
        EXPECT_EQ(sectors.pixels[c.sector], 1) << std::hex << c.color;
        EXPECT_EQ(sectors.counts[c.sector][c.bin], 1) << std::hex << c.color;
    }
}

TEST(BitmapStatistics, AveragesARangeOfLevels) {
    const PackedDib dib =
        MakeRow({RGB(10, 10, 10), RGB(21, 20, 19), RGB(20, 20, 20), RGB(90, 0, 0)});
    const FramePixels place(RECT{0, 0, 4, 1});
    // The two middle pixels lie in 11 to 29. Their red averages 20.5 and their blue 19.5, and
    // halves round up.
    EXPECT_EQ(AverageDibRectColorInRange(dib, place, 11, 29, false),
              (std::array<uint8_t, 3>{21, 20, 20}));
    EXPECT_EQ(AverageDibRectColorInRange(dib, place, 100, 200, false), (std::array<uint8_t, 3>{}));
}

TEST(FramePixels, LeaveOutTheInsetAndTheCornersOfTurnedFrames) {
    PreviewGeometry preview;
    preview.area = {0, 0, 200, 200};
    preview.imageWidth = preview.imageHeight = 2;
    FrameSettings frame;
    frame.frameRect = frame.unrotatedRect = {0.5, 0.5, 1, 2};
    EXPECT_EQ(FramePixels(frame, preview).Bounds(), (RECT{50, 50, 150, 200}));
    // A unit is 200 / 2 = 100 pixels. An inset of 20 takes a tenth off each side, 10 of the width
    // and 20 of the height; the bottom, 250 - 20 = 230, is then cut to 200 by the area.
    EXPECT_EQ(FramePixels(frame, preview, 20).Bounds(), (RECT{60, 70, 140, 200}));
    frame.frameRect = {0.5, 0.5, 1, 1};
    frame.unrotatedRect = {0, 0, 0.7071, 0.7071};
    frame.fineRotation = 0.7854F;
    const FramePixels turned(frame, preview);
    // A square of 0.7071 turned by 45 degrees is a diamond with a diagonal of 1, from 50 to 150.
    // Row 60 is 10 below its top corner, so it spans 100 - 10 to 100 + 10; row 10 lies above it
    // and is empty.
    EXPECT_NEAR(turned.Row(60).first, 90, 2);
    EXPECT_NEAR(turned.Row(60).last, 110, 2);
    EXPECT_NEAR(turned.Row(100).first, 50, 2);
    EXPECT_EQ(turned.Row(10).first, turned.Row(10).last);
}

}  // namespace
}  // namespace qm
