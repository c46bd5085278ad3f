/*
 * Checks the painting of copied patches against values worked out here or against a second way to
 * the same result. Images get random pixels from a fixed seed and are handed over as pieces, views
 * of rows with the place of their corner. PlaceCloning ties the units of strokes to pixels of a
 * frame, and a BrushMask weighs each pixel of a patch. The last test damages a written record and
 * paints whatever the reader still accepts.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

#include "engine/image/row_block.h"
#include "engine/image/row_views.h"
#include "engine/retouch/cloning/clone_painter.h"

namespace qm {
namespace {

constexpr uint8_t kFlat = 9;

// Random, so that every pixel tells where it comes from.
template <class Sample>
RowBlock MakeImage(int32_t width, int32_t height, int32_t planes) {
    RowBlock image;
    image.Reset(width, height, planes, sizeof(Sample));
    std::mt19937 random(5);
    for (int32_t i = 0; i < width * height * planes; ++i) {
        reinterpret_cast<Sample*>(image.Data())[i] = static_cast<Sample>(random());
    }
    return image;
}

// Paints one stamp with a flat brush and works out each pixel again. `strength` is the weight that
// the opacity should give, with 16384 for a whole; even an opacity of 100 reaches only 16320, so a
// trace of the old pixel stays.
template <class Sample>
void CheckFlatStamp(int opacity, int strength) {
    RowBlock image = MakeImage<Sample>(60, 40, 3);
    const RowBlock before = image;
    const ClonePiece<Sample> piece{image.As<Sample>(), {0, 0}};
    const CloneStamp stamp{{30, 20}, {5, 8}, {10, -20, 0}};
    const BrushMask mask({.width = 7, .height = 5, .shape = kFlat, .opacity = uint8_t(opacity)});
    ASSERT_TRUE(BlendClonePatch<Sample>({&piece, 1}, {0, 0, 60, 40}, stamp, mask));
    const int64_t top = std::numeric_limits<Sample>::max();
    for (int32_t y = 0; y < 40; ++y) {
        for (int32_t x = 0; x < 60; ++x) {
            for (int plane = 0; plane < 3; ++plane) {
                const bool isPainted = x >= 30 && x < 37 && y >= 20 && y < 25;
                int64_t expected = before.As<Sample>().At(x, y, plane);
                if (isPainted) {
                    // The source lies 25 pixels to the left and 12 above and doesn't overlap the
                    // target, so the image from before has the right values. Offsets count in
                    // steps of 8 bits; in 16 bits a step is 257. Only the blended result is
                    // clamped, not this sum.
                    const int64_t source = before.As<Sample>().At(x - 25, y - 12, plane) +
                                           stamp.offsets[plane] * (top / 255);
                    // With a strength of 8160, 200 over 100 gives 2454400 >> 14, which is 149: the
                    // fraction is dropped.
                    expected = (strength * source + (16384 - strength) * expected) >> 14;
                }
                ASSERT_EQ(image.As<Sample>().At(x, y, plane), std::clamp<int64_t>(expected, 0, top))
                    << x << " " << y << " " << plane;
            }
        }
    }
}

TEST(Cloning, CopiesAPatchThroughItsBrush) {
    CheckFlatStamp<uint8_t>(100, 16320);
    CheckFlatStamp<uint8_t>(50, 8160);
    CheckFlatStamp<uint16_t>(100, 16320);
    CheckFlatStamp<uint8_t>(0, 0);
}

TEST(Cloning, TrimsPatchesAtTheFrame) {
    RowBlock image = MakeImage<uint16_t>(60, 40, 1);
    const RowBlock before = image;
    const ClonePiece<uint16_t> piece{image.As<uint16_t>(), {0, 0}};
    const BrushMask mask({.width = 10, .height = 10, .shape = kFlat});
    const RECT frame{10, 10, 50, 30};
    // Of the target the right half lies in the frame, of the source the lower half.
    ASSERT_TRUE(BlendClonePatch<uint16_t>({&piece, 1}, frame, {{5, 15}, {30, 5}}, mask));
    for (int32_t y = 0; y < 40; ++y) {
        for (int32_t x = 0; x < 60; ++x) {
            // The target covers columns 5 to 14, but the frame begins at 10. The source covers
            // rows 5 to 14, and its first five lie above the frame, so the painted rows begin at
            // 20 instead of 15.
            const bool isPainted = x >= 10 && x < 15 && y >= 20 && y < 25;
            EXPECT_EQ(image.As<uint16_t>().At(x, y) != before.As<uint16_t>().At(x, y), isPainted)
                << x << " " << y;
        }
    }
    // Columns 0 to 9 lie wholly outside the frame, so there is nothing to paint.
    EXPECT_FALSE(BlendClonePatch<uint16_t>({&piece, 1}, frame, {{0, 15}, {30, 15}}, mask));
}

// At 300 pixels an inch every fourth unit lies on half a pixel.
TEST(Cloning, LiesOnTheSamePixelsInPreviewAndFile) {
    constexpr int kResolution = 300;
    constexpr int32_t kWidth = 1800, kHeight = 1200;
    const DoubleRect all{0, 0, double(kWidth) / kResolution, double(kHeight) / kResolution};
    for (int32_t left = 0; left < 700; left += 7) {
        const DoubleRect frame{double(left) / kResolution, 0.37, 331.0 / kResolution, 1};
        const ClonePlace inFile = PlaceCloning(frame, frame, {331, kResolution});
        const ClonePlace shown = PlaceCloning(frame, all, {kWidth, kHeight});
        ASSERT_EQ(shown.frame.left, left);
        for (int32_t unit = 0; unit < 1300; ++unit) {
            const POINT corner{shown.frame.left, shown.frame.top};
            const POINT expected = inFile.ToPixel({unit, unit});
            const POINT place = shown.ToPixel({unit, unit});
            // Measured from the frame's corner, both must round alike. If the corner went into the
            // rounding, a unit on half a pixel could fall to either side.
            ASSERT_EQ(place.x - corner.x, expected.x) << left << ": " << unit;
            ASSERT_EQ(place.y - corner.y, expected.y) << left << ": " << unit;
        }
    }
}

TEST(BrushMask, HasItsShapes) {
    for (uint8_t shape = 1; shape <= kCloneShapes; ++shape) {
        for (const SIZE size : {SIZE{1, 1}, {2, 3}, {3, 1}, {20, 12}, {13, 21}}) {
            const BrushMask mask(
                {.width = size.cx, .height = size.cy, .shape = shape, .softness = 0});
            for (int32_t y = 0; y < size.cy; ++y) {
                for (int32_t x = 0; x < size.cx; ++x) ASSERT_LE(mask.At(x, y), 254);
            }
        }
        // Turned with the picture, it is the mask of another shape.
        const BrushMask mask({.width = 61, .height = 41, .shape = shape});
        const BrushMask turned(
            {.width = 41, .height = 61, .shape = OrientBrushShape(shape, {false, true, true})});
        for (int32_t y = 0; y < 41; ++y) {
            for (int32_t x = 0; x < 61; ++x) {
                // Upside down, then a quarter clockwise.
                ASSERT_NEAR(mask.At(x, y), turned.At(y, x), 40)
                    << int(shape) << ": " << x << " " << y;
            }
        }
    }
    const BrushMask cone({.width = 11, .height = 11, .shape = 1});
    EXPECT_EQ(cone.At(5, 5), 254);
    // Two of the five steps from the middle to the edge: 254 - 101 is 153.
    EXPECT_EQ(cone.At(7, 5), 254 - 2 * 254 / 5);
    EXPECT_EQ(cone.At(0, 5), 0);
    const BrushMask pyramid({.width = 11, .height = 7, .shape = 6});
    EXPECT_EQ(pyramid.At(5, 3), 254);
}

// Sides are 3 to 11 pixels long and corners lie anywhere below the limits, so some patches hang
// over the edge of the picture and have to be trimmed.
CloneStroke RandomStroke(std::mt19937& random, int32_t width, int32_t height) {
    const auto pick = [&](int32_t limit) {
        return static_cast<int32_t>(random() % unsigned(limit));
    };
    CloneStroke stroke{
        {.width = 3 + pick(9), .height = 3 + pick(9), .shape = uint8_t(1 + pick(15))}, {}};
    for (int i = 0; i < 6; ++i) {
        stroke.stamps.push_back({{pick(width), pick(height)}, {pick(width), pick(height)}});
    }
    return stroke;
}

// A zoomed preview has only a part of the frame, and gets what else it needs in further pieces.
TEST(Cloning, LooksTheSameInAPartOfThePicture) {
    const RECT view{40, 30, 90, 80};
    std::mt19937 random(7);
    const DoubleRect inches{0, 0, 120.0 / kCloneUnitsPerInch, 100.0 / kCloneUnitsPerInch};
    const ClonePlace place = PlaceCloning(inches, inches, {120, 100});  // a unit is a pixel
    for (int round = 0; round < 30; ++round) {
        std::vector<CloneStroke> strokes;
        for (int i = 0; i < 4; ++i) strokes.push_back(RandomStroke(random, 115, 95));
        RowBlock whole = MakeImage<uint8_t>(120, 100, 3);
        std::vector<RowBlock> parts;
        std::vector<RECT> areas = FindOutsideSources(place, strokes, view);
        // The view has to be first, because pieces[0] is what gets compared at the end.
        areas.insert(areas.begin(), view);
        std::vector<ClonePiece<uint8_t>> pieces;
        // Room for all of them, so that no block moves while `pieces` holds views of its rows.
        parts.reserve(areas.size());
        for (const RECT& area : areas) {
            const Rows<uint8_t> from = CutRows(whole.As<uint8_t>(), area);
            RowBlock& part = parts.emplace_back();
            part.Reset(from.width, from.count, 3, 1);
            for (int32_t y = 0; y < from.count; ++y) {
                for (int plane = 0; plane < 3; ++plane) {
                    std::copy_n(from.Row(y, plane), from.width, part.As<uint8_t>().Row(y, plane));
                }
            }
            pieces.push_back({part.As<uint8_t>(), {area.left, area.top}});
        }
        const ClonePiece<uint8_t> all{whole.As<uint8_t>(), {0, 0}};
        // The parts were cut while the picture was still unpainted. Strokes may copy what earlier
        // ones painted, so the further pieces need that painting too for the view to come out the
        // same.
        PaintStrokes<uint8_t>({&all, 1}, place, strokes);
        PaintStrokes<uint8_t>(pieces, place, strokes);
        const Rows<uint8_t> expected = CutRows(whole.As<uint8_t>(), view);
        for (int32_t y = 0; y < expected.count; ++y) {
            for (int32_t x = 0; x < expected.width; ++x) {
                ASSERT_EQ(pieces[0].rows.At(x, y), expected.At(x, y))
                    << round << ": " << x << " " << y;
            }
        }
    }
}

TEST(Cloning, FitsNewStampsToTheirSurroundings) {
    // Stripes across: only a source in the same phase continues them.
    RowBlock image;
    image.Reset(120, 60, 3, 1);
    for (int32_t y = 0; y < 60; ++y) {
        for (int32_t x = 0; x < 120; ++x) {
            const int level = 100 + 60 * std::sin(x * 0.4) + (x < 60 ? 0 : 10);
            for (int plane = 0; plane < 3; ++plane)
                image.As<uint8_t>().At(x, y, plane) = uint8_t(level);
        }
    }
    const ClonePiece<uint8_t> piece{image.As<uint8_t>(), {0, 0}};
    const RECT frame{0, 0, 120, 60};
    const CloneStamp stamp{{20, 20}, {42, 20}};
    const POINT source = FindBestSourcePatch(piece, frame, stamp, {15, 15});
    // The stripes repeat every 15.7 pixels. The given source, 22 pixels away, is 8.8 radians on,
    // so 2.5 out of phase; the one found must be less than 0.7 out, which is under two pixels.
    const double phase = std::remainder((source.x - 20) * 0.4, 2 * 3.14159265);
    EXPECT_LT(std::abs(phase), 0.7);
    // The given source comes back unchanged when the target leaves the frame, as 110 + 15 is above
    // 120, or when the brush is wider than the frame.
    EXPECT_EQ(FindBestSourcePatch(piece, frame, {{110, 20}, {42, 20}}, {15, 15}), (POINT{42, 20}));
    EXPECT_EQ(FindBestSourcePatch(piece, frame, stamp, {255, 15}), stamp.source);

    for (int32_t x = 90; x < 100; ++x) {
        for (int32_t y = 0; y < 60; ++y) image.As<uint8_t>().At(x, y, 1) = 77;
    }
    for (int32_t x = 0; x < 10; ++x) {
        for (int32_t y = 0; y < 60; ++y) image.As<uint8_t>().At(x, y, 1) = 87;
    }
    // In the middle plane the target has 87 and the source 77, so 10 has to be added to what is
    // copied.
    const auto offsets = ComputeAutoColorOffsets(piece, frame, {{0, 5}, {90, 5}}, {10, 10});
    EXPECT_EQ(offsets[1], 10);
}

// Records of other programs and damaged ones.
TEST(Cloning, EndsWithAnyRecord) {
    std::mt19937 random(11);
    Cloning cloning{.frameRect = {0, 0, 1, 1}, .strokes = {}};
    for (int i = 0; i < 3; ++i) cloning.strokes.push_back(RandomStroke(random, 1200, 1200));
    cloning.strokes[1].brush.width = cloning.strokes[1].brush.height = kLargestCloneBrush;
    const std::vector<uint8_t> record = WriteCloningRecord(cloning);
    RowBlock image = MakeImage<uint8_t>(40, 30, 3);
    const ClonePiece<uint8_t> piece{image.As<uint8_t>(), {0, 0}};
    const double nan = std::numeric_limits<double>::quiet_NaN();
    // Besides a plain frame, these are one without size, one with places that aren't numbers, and
    // one extremely thin and high, to strain the way from units to pixels.
    const DoubleRect frames[] = {{0, 0, 1, 1}, {0, 0, 0, 0}, {nan, 0, 1, nan}, {0, 0, 1e-6, 1e9}};
    for (int round = 0; round < 400; ++round) {
        std::vector<uint8_t> damaged = record;
        for (int i = 0; i < 3; ++i) damaged[random() % damaged.size()] = uint8_t(random());
        const auto read = ReadCloningRecord(damaged);
        // Refusing a record is a good answer. An accepted one has to be painted to the end,
        // whatever it says; the pixels aren't compared.
        if (!read) continue;
        const DoubleRect& frame = frames[random() % std::size(frames)];
        const ClonePlace place = PlaceCloning(frame, frame, {40, 30});
        PaintStrokes<uint8_t>({&piece, 1}, place, read->strokes);
        FindOutsideSources(place, read->strokes, {0, 0, 40, 30});
    }
}

}  // namespace
}  // namespace qm
