#include "engine/preview/preview_levels.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

// 100 x 100 pixels or one inch a side; red rises by rows, green is half of it, blue a quarter.
class PreviewLevelsTest : public testing::Test {
 protected:
    PreviewLevelsTest() : m_picture(100, 100, 3, 16) {
        OpenPreferenceFile();
        for (int32_t y = 0; y < 100; ++y) {
            for (int32_t x = 0; x < 100; ++x) {
                m_picture.At(x, y, 0) = static_cast<uint16_t>(8000 + 400 * y);
                m_picture.At(x, y, 1) = static_cast<uint16_t>(4000 + 200 * y);
                m_picture.At(x, y, 2) = static_cast<uint16_t>(2000 + 100 * y);
            }
        }
    }
    ~PreviewLevelsTest() override { test::EndSession(); }
    void Show() {
        const std::string path = m_home.Folder().File("picture.tif");
        test::WriteTiff(path, m_picture, 100);
        ASSERT_TRUE(SourceOpenImage(path));
        SetPreviewSize({100, 100});
        gFrameList.clear();
        InitFrameSettings(CurrentFrame(), FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        ASSERT_EQ(RebuildPreview(), PreviewResult::kDone);
    }
    test::TestPicture m_picture;
    test::DataHome m_home;
};

TEST_F(PreviewLevelsTest, FindsTheLevelsOfAFrame) {
    EXPECT_FALSE(MeasureFrameMinMax(nullptr));
    Show();
    FrameSettings frame = CurrentFrame();
    frame.frameRect = frame.unrotatedRect = {0.2, 0.1, 0.5, 0.4};  // rows 10 to 49
    const auto levels = MeasureFrameMinMax(&frame);
    ASSERT_TRUE(levels);
    EXPECT_EQ(levels->lows, (DeepColor{12000, 6000, 3000}));
    EXPECT_EQ(levels->highs, (DeepColor{27600, 13800, 6900}));
    // 40 rows with three samples a pixel: a tenth of the samples are 12 rows of each channel.
    const auto inner = MeasureFrameMinMax(&frame, {.dark = 0.1, .bright = 0.1});
    EXPECT_EQ(inner->lows[0], 12000 + 12 * 400);
    EXPECT_EQ(inner->highs[0], 27600 - 12 * 400);
    frame.frameRect.x = 0.7;
    EXPECT_FALSE(MeasureFrameMinMax(&frame));  // reaches beyond the preview

    const auto extremes = FindPreviewExtremes(nullptr, {{10000, 0, 0}, {30000, 65535, 65535}});
    ASSERT_TRUE(extremes);
    EXPECT_EQ(extremes->darkest[0], 10000);
    EXPECT_EQ(extremes->brightest[0], 30000);
}

TEST_F(PreviewLevelsTest, LeavesOutBluishBands) {
    // The edge of a holder: a band of dark blue down the left side, which gets narrower.
    for (int32_t y = 0; y < 100; ++y) {
        for (int32_t x = 0; x < (y < 50 ? 10 : 5); ++x) {
            m_picture.At(x, y, 0) = 100;
            m_picture.At(x, y, 1) = 100;
            m_picture.At(x, y, 2) = 60000;
        }
    }
    m_picture.At(8, 80, 0) = 200;  // where the band was wider
    Show();
    const auto levels = MeasureFrameMinMax(nullptr);
    ASSERT_TRUE(levels);
    EXPECT_EQ(levels->lows[0], 8000);
    EXPECT_EQ(levels->highs[2], 11900);
}

// Film for black and white has no orange base, and its scans are often a little blue.
TEST_F(PreviewLevelsTest, MeasuresAllOfAGreyFilm) {
    for (const bool isBlueInShadows : {false, true}) {
        for (int32_t y = 0; y < 100; ++y) {
            for (int32_t x = 0; x < 100; ++x) {
                const int level = 8000 + 400 * y;
                const bool isBlue = !isBlueInShadows || y < 30;
                m_picture.At(x, y, 0) = m_picture.At(x, y, 1) = static_cast<uint16_t>(level);
                m_picture.At(x, y, 2) = static_cast<uint16_t>(level + (isBlue ? 100 : -100));
            }
        }
        Show();
        const auto levels = MeasureFrameMinMax(nullptr);
        ASSERT_TRUE(levels);
        EXPECT_EQ(levels->lows[0], 8000);
        EXPECT_EQ(levels->highs[0], 8000 + 400 * 99);
    }
}

TEST_F(PreviewLevelsTest, CountsHistogramsAndAverages) {
    Show();
    const auto plain = BuildPreviewHistograms(nullptr, {.bins = 11});
    ASSERT_TRUE(plain);
    EXPECT_EQ(plain->pixels, 10000);
    EXPECT_EQ(plain->red[0], 0);      // the lowest is 0.122
    EXPECT_EQ(plain->blue[2], 2100);  // from 0.15 on: rows 79 to 99
    const auto stretched = BuildPreviewHistograms(nullptr, {.bins = 3, .stretches = true});
    for (const auto* histogram : {&stretched->red, &stretched->green, &stretched->blue}) {
        EXPECT_EQ(*histogram, (std::vector<int32_t>{2500, 5000, 2500}));
    }
    const auto reversed = BuildPreviewHistograms(nullptr, {.bins = 11, .isReversed = true});
    EXPECT_TRUE(std::equal(plain->red.begin(), plain->red.end(), reversed->red.rbegin()));

    const auto cells = MeasurePreviewGrid({0, 0, 1, 1}, 2, 2, 0, 0.5);
    ASSERT_TRUE(cells);
    ASSERT_EQ(cells->size(), 4U);
    // Rows 13 to 37 (rounded) of the first half, and the same of the second.
    EXPECT_NEAR((*cells)[0].means[0], 8000 + 400 * 24.5, 300);
    EXPECT_NEAR((*cells)[3].means[2], 2000 + 100 * 74.5, 75);

    const auto film =
        MeasureFrameWhiteBlack(CurrentPreviewPicture(), GetPreviewGeometry(), CurrentFrame(), 0);
    ASSERT_TRUE(film);
    EXPECT_LT((*film)[2], (*film)[3]);
    EXPECT_GT((*film)[3], (*film)[5]);
    EXPECT_GT((*film)[1], (*film)[7]);
    EXPECT_LT((*film)[1], (*film)[3]);
}

}  // namespace
}  // namespace qm
