/*
 * Reads pictures through `TurnedRows` block by block and traces each result pixel back to the
 * source with `SourceOfPixel`. Quarter turns and mirrors must give exact samples, while
 * straightening by a small angle may be off by less than two pixels. The last test covers sources
 * that fail or end early. Reading follows one protocol throughout: a text that is not empty
 * reports a problem, and a block without rows marks the end.
 */
#include "engine/image/turned_rows.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/finished_picture.h"
#include "support/temp_folder.h"

namespace qm::test {
namespace {

int SampleOf(const RowBlock& rows, const FinalImageFormat& format, int32_t x, int32_t y,
             int32_t plane) {
    // Line art packs eight pixels into a byte with the leftmost in the highest bit, so x = 9 is
    // bit 6 of byte 1. Its single plane makes `plane` irrelevant.
    if (format.bits == 1) return rows.As<uint8_t>().At(x / 8, y) >> (7 - x % 8) & 1;
    return format.bits == 16 ? rows.As<uint16_t>().At(x, y, plane)
                             : rows.As<uint8_t>().At(x, y, plane);
}

TEST(TurnedRows, GiveTheLetterInAll16Orientations) {
    const TempFolder folder;
    for (const FinalImageFormat& format : {FinalImageFormat{333, 201, PixelKind::Rgb, 8},
                                           {75, 1000, PixelKind::Rgb, 16},
                                           {1021, 350, PixelKind::LineArt, 1},
                                           {64, 129, PixelKind::Cmyk, 8},
                                           {1, 5, PixelKind::Grey, 16}}) {
        for (const OrientationChoice& choice : AllOrientations()) {
            // The small budget is below the size of every picture here except the one of five
            // pixels; the result must not depend on it.
            for (const int64_t budget : {SpooledRows::kMemoryBudget, int64_t{1000}}) {
                SCOPED_TRACE(testing::Message()
                             << format.width << " x " << format.height << ", mirrors "
                             << choice.mirrorH << choice.mirrorV << ", turns " << choice.rotation);
                // Reading uses a source up, so each case needs a fresh one.
                FinishedPicture picture(format);
                RowsTurn turn;
                turn.orientation = ReduceOrientation(choice);
                turn.temporaryFolder = folder.Path().string();
                turn.memoryBudget = budget;
                TurnedRows turned(picture, turn);
                const SIZE size{turned.Format().width, turned.Format().height};
                // An odd number of quarter turns exchanges width and height.
                ASSERT_EQ(size.cx, choice.rotation % 2 != 0 ? format.height : format.width);

                RowBlock rows;
                int32_t top = 0;
                // Errors are counted and checked once, which gives one message for a case instead
                // of one for each sample.
                int wrong = 0;
                // Blocks of 37 do not fit evenly into most heights: 201 rows end with a block of
                // 16.
                while (turned.Read(37, rows).empty() && rows.Count() > 0) {
                    for (int32_t y = 0; y < rows.Count(); ++y) {
                        for (int32_t x = 0; x < size.cx; ++x) {
                            // `y` counts within the block, so the rows already read are added to
                            // get the place in the whole result.
                            const POINT from =
                                SourceOfPixel(x, top + y, {format.width, format.height}, choice);
                            for (int32_t plane = 0; plane < format.Planes(); ++plane) {
                                wrong += SampleOf(rows, format, x, y, plane) !=
                                         picture.Sample(from.x, from.y, plane);
                            }
                        }
                    }
                    top += rows.Count();
                }
                // A problem ends the loop early, and then too few rows have been counted.
                EXPECT_EQ(top, size.cy);
                EXPECT_EQ(wrong, 0);
            }
        }
    }
}

// A frame that was turned by a few degrees: its picture must come out upright, in whatever way the
// person mirrored and turned it.
TEST(TurnedRows, StraightenFramesThatStandAskew) {
    const TempFolder folder;
    constexpr double kAngle = 0.1;
    constexpr int32_t kWidth = 300;
    constexpr int32_t kHeight = 200;
    // The upright box around the turned frame: 300 * cos 0.1 + 200 * sin 0.1 is about 318.5, and
    // the height about 229.0. Both are cut to whole pixels below, giving 318 x 228.
    const double boxWidth = kWidth * std::cos(kAngle) + kHeight * std::sin(kAngle);
    const double boxHeight = kWidth * std::sin(kAngle) + kHeight * std::cos(kAngle);
    // Shows how far right and down a point of the frame lies in it.
    class Askew : public FinishedRows {
     public:
        explicit Askew(SIZE size)
            : m_format{size.cx, size.cy, PixelKind::Rgb, 16}, m_pictures(size, 3, {}) {}
        const FinalImageFormat& Format() const override { return m_format; }
        const ProgressImage& Pictures() const override { return m_pictures; }
        std::string Read(int32_t count, RowBlock& rows) override {
            // At the end of the picture no rows remain, and the empty block tells the reader so.
            rows.Reset(m_format.width, std::min(count, m_format.height - m_next), 3, 2);
            for (int32_t row = 0; row < rows.Count(); ++row) {
                for (int32_t x = 0; x < m_format.width; ++x) {
                    // The division is one of integers, so the centre is a whole pixel, here column
                    // 159.
                    const double dx = x - m_format.width / 2;
                    const double dy = m_next + row - m_format.height / 2;
                    // The frame is turned anticlockwise, so its upper edge rises to the right.
                    const double along = dx * std::cos(kAngle) - dy * std::sin(kAngle);
                    const double down = dx * std::sin(kAngle) + dy * std::cos(kAngle);
                    // A pixel lies at most about 170 from the centre along either axis, so values
                    // stay between 21500 and 38500. The factor 50 keeps fractions of a pixel, and
                    // the offset keeps negative distances above zero.
                    rows.As<uint16_t>().At(x, row, 0) = uint16_t(30000 + 50 * along);
                    rows.As<uint16_t>().At(x, row, 1) = uint16_t(30000 + 50 * down);
                    rows.As<uint16_t>().At(x, row, 2) = 0;
                }
            }
            m_next += rows.Count();
            return {};
        }

     private:
        FinalImageFormat m_format;
        ProgressImage m_pictures;
        int32_t m_next = 0;
    };
    for (const OrientationChoice& choice : AllOrientations()) {
        SCOPED_TRACE(testing::Message() << "mirrors " << choice.mirrorH << choice.mirrorV
                                        << ", turns " << choice.rotation);
        Askew picture({int32_t(boxWidth), int32_t(boxHeight)});
        RowsTurn turn;
        turn.orientation = ReduceOrientation(choice);
        turn.fineRotation = kAngle;
        turn.frame = {kWidth, kHeight};
        // The box must have the size the source really has after cutting, not the exact one.
        turn.box = {picture.Format().width, picture.Format().height};
        turn.temporaryFolder = folder.Path().string();
        TurnedRows turned(picture, turn);
        const bool swaps = choice.rotation % 2 != 0;
        const SIZE size{turned.Format().width, turned.Format().height};
        // With the quarter turn undone, what is left is the frame itself without the corners of
        // the box.
        EXPECT_EQ(swaps ? size.cy : size.cx, kWidth);
        EXPECT_EQ(swaps ? size.cx : size.cy, kHeight);

        RowBlock rows;
        int32_t top = 0;
        double worst = 0;
        // `SourceOfPixel` needs the size before the quarter turn, so swapped sides are put back.
        const SIZE upright = swaps ? SIZE{size.cy, size.cx} : size;
        while (turned.Read(50, rows).empty() && rows.Count() > 0) {
            for (int32_t y = 0; y < rows.Count(); ++y) {
                for (int32_t x = 0; x < size.cx; ++x) {
                    const POINT from = SourceOfPixel(x, top + y, upright, choice);
                    // Undoes the coding in `Askew::Read`: 30500 means 10 pixels to the right of
                    // the centre.
                    const double along = (rows.As<uint16_t>().At(x, y, 0) - 30000) / 50.0;
                    const double down = (rows.As<uint16_t>().At(x, y, 1) - 30000) / 50.0;
                    // In an upright picture, the distance stored in a pixel equals its own
                    // distance from the centre.
                    worst = std::max({worst, std::abs(along - (from.x - upright.cx / 2)),
                                      std::abs(down - (from.y - upright.cy / 2))});
                }
            }
            top += rows.Count();
        }
        EXPECT_EQ(top, size.cy);
        // Centres are whole pixels, which a mirror moves by one.
        EXPECT_LT(worst, 2);
    }
}

TEST(TurnedRows, PassProblemsOnAndFillMissingRows) {
    FinishedPicture failing({40, 300, PixelKind::Rgb, 8});
    failing.failsAtRow = 100;
    failing.mostRows = 50;
    RowsTurn turn;
    // A vertical mirror starts with the last source row, so even a first read of ten rows has to
    // get past row 100, where the source fails.
    turn.orientation.mirrorY = true;
    RowBlock rows;
    EXPECT_EQ(TurnedRows(failing, turn).Read(10, rows), "The source has failed.");

    // Promises the rows of its format but gives only seven in all; after that its blocks are
    // empty.
    class Short : public FinishedPicture {
     public:
        using FinishedPicture::FinishedPicture;
        std::string Read(int32_t count, RowBlock& rows) override {
            std::string problem = FinishedPicture::Read(std::min(count, 7 - m_given), rows);
            m_given += rows.Count();
            return problem;
        }

     private:
        int32_t m_given = 0;
    };
    Short shortened({40, 10, PixelKind::Grey, 8});
    TurnedRows turned(shortened, {});
    ASSERT_EQ(turned.Read(100, rows), "");
    EXPECT_EQ(rows.Count(), 7);
    ASSERT_EQ(turned.Read(100, rows), "");
    // The three rows that the source left out are supplied, so the result still has the promised
    // ten.
    EXPECT_EQ(rows.Count(), 3);
    // Row 2 of this block is row 9 of the picture, which the source never gave; it is expected to
    // equal the source's first row in this column.
    EXPECT_EQ(rows.As<uint8_t>().At(5, 2), shortened.Sample(5, 0, 0));
    // Once the promised height is reached, reading ends without a problem, although the source
    // fell short.
    ASSERT_EQ(turned.Read(100, rows), "");
    EXPECT_EQ(rows.Count(), 0);
}

}  // namespace
}  // namespace qm::test
