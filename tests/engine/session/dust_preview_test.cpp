/*
 * Compares what DustPreview shows with the rows that FinalImage delivers for the same frame. The
 * fixture writes a scan with random specks in its colours and its infrared channel and borrows it
 * as the current image, which has to happen before a preview reads a frame. The tests then draw
 * parts of the preview with sets of dust settings, look at the infrared channel and ask for
 * suggested values. One of them makes files of two sizes, to show that cleaning doesn't depend on
 * the scale of the output.
 */
#include "engine/session/dust_preview.h"

#include <cmath>
#include <random>

#include "engine/base/text/text_cut.h"
#include "engine/frames/selection_masks.h"
#include "engine/pipeline/final_image.h"
#include "engine/retouch/dust/dust_sets.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/session_job.h"
#include "support/delivered_picture.h"
#include "support/session_end.h"

namespace qm {
namespace {

using test::TestPicture;

class DustPreviewTest : public test::DeliveryTest {
 protected:
    DustPreviewTest() {
        OpenPreferenceFile();
        TestPicture picture(500, 380, 3, 8);
        // The fixed seed puts the specks in the same places on each run. One pixel in 300 makes
        // about 630 of them.
        std::mt19937 random(3);
        for (int32_t y = 0; y < 380; ++y) {
            for (int32_t x = 0; x < 500; ++x) {
                const bool isSpeck = random() % 300 == 0;
                for (int c = 0; c < 3; ++c) {
                    // The waves keep the level between 60 and 180, so a speck, at a sixth of it,
                    // lies between 10 and 30 and stands out everywhere.
                    const double level = 120 + 60 * std::sin(x * 0.03 + c) * std::cos(y * 0.02);
                    picture.At(x, y, c) = static_cast<uint16_t>(isSpeck ? level / 6 : level);
                }
                // Dust holds back infrared light, so a speck is low here at the very pixel where
                // the colours are dark. The values are appended row by row, in the order of the
                // loops.
                picture.infrared.push_back(isSpeck ? 900 : 47000);
            }
        }
        test::WriteTiff(File("scan.tif"), picture, 2400);
        BorrowImage(File("scan.tif"));
        m_frame = WholeFrame(picture, 2400);
        m_frame.frameRect.width *= 0.8;  // not the whole picture
        m_frame.sharpenMode = 1;         // isn't shown here
        m_frame.usmIntensity = 200;
    }
    ~DustPreviewTest() override { test::EndSession(); }

    FrameSettings m_frame;
};

TEST_F(DustPreviewTest, ShowsWhatTheFileWillHold) {
    WritableGeneralSettings().internalDSCExpertModeOn = 1;
    const Region circle = Region(RECT{60, 40, 300, 260});
    // The second dust set finds this record by its name: the same text is stored as its maskName
    // below.
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 128, "Part", {circle, {0, 0, 500, 380}}));
    m_frame.dustSetCount = 2;
    SetDefaultDustSettings(m_frame.dustSets[0], 1, true);
    SetDefaultDustSettings(m_frame.dustSets[1], 2, true);
    m_frame.dustSets[1].defectSize = 5;
    m_frame.dustSets[1].detection = 70;
    m_frame.dustSets[1].scratchRemoval = 1;
    StoreText(m_frame.dustSets[1].maskName, "Part");
    DustPreview preview;
    ASSERT_EQ(preview.Read(m_frame), "");
    ASSERT_TRUE(preview.HasInfrared());
    const SIZE size = preview.Size();

    // The file is made without sharpening because the preview doesn't show it, while the preview
    // itself gets the frame with sharpening on. Otherwise the pixels couldn't be equal.
    FrameSettings final = m_frame;
    final.sharpenMode = 0;
    final.dustMode = kInfraredDust;
    const ImageJob job = MakeImageJob(final, ImagePurpose::Output);
    FinalImage image(job);
    ASSERT_EQ(image.Start(), "");
    RowBlock rows;
    ASSERT_EQ(image.Read(size.cy, rows), "");
    ASSERT_EQ(rows.Count(), size.cy);

    const std::vector<DustSettings> sets = PrepareDustSets(m_frame, true, true);
    // Reaches past the right and lower edges of the mask, at 300 and 260, so that pixels inside
    // and outside of it are compared.
    const RECT part{130, 90, 370, 300};
    const PackedDib shown = preview.Draw(part, sets, DustView::kCorrected);
    // The marks are drawn for the first set alone, the one without a mask name.
    const PackedDib marked = preview.Draw(part, std::span(sets).first(1), DustView::kMarked);
    const PackedDib plain = preview.Draw(part, {}, DustView::kUncorrected);
    int corrected = 0;
    for (int32_t y = part.top; y < part.bottom; ++y) {
        for (int32_t x = part.left; x < part.right; ++x) {
            const int32_t column = x - part.left;
            const int32_t row = y - part.top;
            for (int32_t plane = 0; plane < 3; ++plane) {
                // The drawn part starts at its own corner and the delivered rows at that of the
                // frame: x 130 of the file is column 0 here. The assertion ends the test at the
                // first difference instead of reporting thousands.
                ASSERT_EQ(GetDibRows(shown).At(column, row, plane),
                          rows.As<uint8_t>().At(x, y, plane))
                    << x << " " << y;
            }
            const Rows<uint8_t> marks = GetDibRows(marked);
            // A mark has something in plane 0 and nothing in the others. The picture can't be
            // taken for one, as even its specks have a level of about 10 or more in each plane.
            corrected += marks.At(column, row, 0) != 0 && marks.At(column, row, 1) == 0 &&
                         marks.At(column, row, 2) == 0;
        }
    }
    // Without this, a preview and a file that both corrected nothing would pass the comparison
    // above.
    EXPECT_GT(corrected, 50);
    EXPECT_LT(GetDibRows(plain).width, size.cx);
}

// Specks and the strokes of small writing have the same size on a reduced picture.
TEST_F(DustPreviewTest, SmallFilesAreCleanedLikeLargeOnes) {
    constexpr int32_t kWidth = 600, kHeight = 400;
    for (const int bits : {8, 16}) {
        TestPicture picture(kWidth, kHeight, 3, bits);
        // 257 spreads a level of 8 bits over 16, as 255 * 257 is 65535. The same limits can then
        // be used for both depths.
        for (uint16_t& sample : picture.samples) sample = bits == 16 ? 150 * 257 : 150;
        const auto fill = [&](const RECT& area, int level) {
            for (int32_t y = area.top; y < area.bottom; ++y) {
                for (int32_t x = area.left; x < area.right; ++x) {
                    for (int c = 0; c < 3; ++c)
                        picture.At(x, y, c) =
                            static_cast<uint16_t>(bits == 16 ? level * 257 : level);
                }
            }
        };
        // At 25 percent these squares of 24 pixels shrink to 6, less than the defect size of 8 set
        // below. Cleaning that ran on the reduced picture could take them for dust.
        for (int32_t x = 40; x < 500; x += 60) fill({x, 300, x + 24, 324}, 250);  // writing
        for (int32_t y = 30; y < 270; y += 40) {
            for (int32_t x = 30; x < 570; x += 45) fill({x, y, x + 5, y + 5}, 20);  // dust
        }
        test::WriteTiff(File("print.tif"), picture, 300);
        ASSERT_TRUE(BorrowImage(File("print.tif")));
        FrameSettings frame = WholeFrame(picture, 300);
        frame.dustMode = kVisibleDust;
        frame.dustSets[0].detection = 22;
        frame.dustSets[0].defectSize = 8;
        // Changes the scale of the shared frame, so the order of the calls matters: after the
        // second one the frame stays at 25 percent.
        const auto make = [&](float percent, RowBlock& rows) {
            frame.scaleX = frame.scaleY = percent;
            const ImageJob job = MakeImageJob(frame, ImagePurpose::Output);
            FinalImage image(job);
            EXPECT_EQ(image.Start(), "");
            EXPECT_EQ(image.Read(job.outputHeight, rows), "");
        };
        RowBlock large, small;
        make(100, large);
        make(25, small);
        ASSERT_EQ(small.Width(), kWidth / 4);
        ASSERT_EQ(small.Count(), kHeight / 4);
        const auto at = [&](const RowBlock& rows, int32_t x, int32_t y) {
            return bits == 16 ? rows.As<uint16_t>().At(x, y) / 257 : rows.As<uint8_t>().At(x, y);
        };
        for (int32_t x = 40; x < 500; x += 60) {
            EXPECT_GT(at(large, x + 12, 312), 240) << bits;
            // The same spot as in the large file: 312 / 4 is 78, and the middle of a square, 12
            // pixels in, is now 3 pixels in.
            EXPECT_GT(at(small, x / 4 + 3, 78), 240) << bits;
        }
        int darkest = 255;
        // Rows 0 to 69 stand for 0 to 279 of the original, which hold the dust but none of the
        // writing. Left in and averaged over 4 by 4 pixels, a speck that covers 9 of the 16 would
        // pull the level from 150 down to about 77.
        for (int32_t y = 0; y < 70; ++y) {
            for (int32_t x = 0; x < kWidth / 4; ++x) darkest = std::min(darkest, at(small, x, y));
        }
        EXPECT_GT(darkest, 130) << bits;

        // The window shows what all of them are made from.
        DustPreview preview;
        ASSERT_EQ(preview.Read(frame), "");
        // The frame still asks for 25 percent here, but the preview keeps the size and resolution
        // of the scan.
        EXPECT_EQ(preview.Size().cx, kWidth);
        EXPECT_EQ(preview.Resolution(), 300);
    }
}

// Scanners take the channel with a line of their own.
TEST_F(DustPreviewTest, ShowsTheInfraredChannelBelowThePicture) {
    constexpr int32_t kWidth = 500, kHeight = 380, kShift = 4;
    TestPicture picture(kWidth, kHeight, 3, 8);
    std::mt19937 random(5);
    std::vector<POINT> specks;
    picture.infrared.assign(size_t{kWidth} * kHeight, 47000);
    for (int32_t y = 0; y < kHeight; ++y) {
        for (int32_t x = 0; x < kWidth; ++x) {
            // Specks start at row 4, because their infrared trace is written 4 rows higher and
            // would otherwise fall before the start of the channel.
            const bool isSpeck = random() % 300 == 0 && y >= kShift;
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = isSpeck ? 20 : 150;
            if (!isSpeck) continue;
            specks.push_back({x, y});
            picture.infrared[size_t{1} * (y - kShift) * kWidth + x] = 900;
        }
    }
    test::WriteTiff(File("shifted.tif"), picture, 2400);
    ASSERT_TRUE(BorrowImage(File("shifted.tif")));
    DustPreview preview;
    ASSERT_EQ(preview.Read(WholeFrame(picture, 2400)), "");
    const PackedDib shown = preview.DrawInfrared({100, 50, 300, 200});
    int count = 0;
    for (const POINT& speck : specks) {
        if (speck.x < 100 || speck.x >= 300 || speck.y < 50 || speck.y >= 200) continue;
        // The trace has to show at the row of the visible speck. With the shift left in, this
        // pixel would be as bright as its clean surroundings, since 47000 is about 182 in 8 bits.
        EXPECT_LT(GetDibRows(shown).At(speck.x - 100, speck.y - 50), 100);
        ++count;
    }
    // The part has 200 by 150 pixels, so about 100 specks are expected; a loop that skipped them
    // all would prove nothing.
    EXPECT_GT(count, 50);
}

TEST_F(DustPreviewTest, ProposesValues) {
    DustPreview preview;
    ASSERT_EQ(preview.Read(m_frame), "");
    DustSettings settings;
    preview.SuggestValues({0, 0, 200, 200}, settings);
    EXPECT_EQ(settings.defectSize, 6);  // for 2400 pixels an inch
    EXPECT_GT(settings.detection, 25);
    EXPECT_GT(preview.SuggestStrength().detection, 10);
}

}  // namespace
}  // namespace qm
