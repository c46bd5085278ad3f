/*
 * Checks that cloning strokes painted on the preview end up at the right place in the finished
 * image, and that they can be undone, stored and taken up again. The picture is a map whose levels
 * tell the position of a pixel, so a cloned pixel shows where it was copied from. A test opens a
 * case, paints through a CloneSession with points converted by Shown, and calls Store, which ties
 * the strokes to the current frame. Only then do MakeImage and a refreshed preview contain them.
 */
#include "engine/session/clone_session.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/base/alerts.h"
#include "engine/frames/frame_defaults.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/pipeline/final_image.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_drags.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/session_job.h"
#include "engine/source/session_view.h"
#include "support/data_home.h"
#include "support/session_end.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

constexpr int kWidth = 230, kHeight = 170;
constexpr int kResolution = 100;
constexpr POINT kSource{60, 50}, kTarget{150, 110};  // in the picture
constexpr uint8_t kFlat = 9;

// Red tells the column and green the row.
test::TestPicture MakeMap(int channels, int bits) {
    test::TestPicture picture(kWidth, kHeight, channels, bits);
    const int unit = bits == 16 ? 257 : 1;
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x) {
            // Red runs from 10 to 239 and green from 40 to 209, so both fit into a byte, and one
            // level is one pixel of the picture at either depth.
            picture.At(x, y, 0) = uint16_t((x + 10) * unit);
            if (channels == 1) continue;
            picture.At(x, y, 1) = uint16_t((y + 40) * unit);
            picture.At(x, y, 2) = uint16_t(128 * unit);
        }
    }
    return picture;
}

struct Case {
    const char* name;
    OrientationChoice turned = {};
    int channels = 3;
    int bits = 8;
    float scale = 100;
    DoubleRect frame = {0, 0, double(kWidth) / kResolution, double(kHeight) / kResolution};
    double angle = 0;
    bool isZoomed = false;
};

class CloneSessionTest : public testing::Test {
 protected:
    // Members are made in the order of their declaration, so m_view exists when it is installed
    // here. The view that was installed before is kept to be given back.
    CloneSessionTest() : m_oldView(InstallSessionView(&m_view)) {
        OpenPreferenceFile();
        SuppressAlerts(true);
        EXPECT_TRUE(gSessionFile.Open(m_home.Folder().File("session.prf")));
    }
    // The image is closed and the session ended while m_view is still installed. The old view
    // comes back last, before m_view is destroyed.
    ~CloneSessionTest() override {
        CloseCurrentImage();
        SuppressAlerts(false);
        test::EndSession();
        InstallSessionView(m_oldView);
    }

    // A failing ASSERT in here leaves just this method, and the calling test goes on with whatever
    // is open.
    void Open(const Case& test) {
        const std::string path = m_home.Folder().File(std::to_string(test.channels) + ".tif");
        test::WriteTiff(path, MakeMap(test.channels, test.bits), kResolution);
        ASSERT_TRUE(SourceOpenImage(path));
        const Orientation orientation = ReduceOrientation(test.turned);
        WritableFrameSource().preview.orientation = orientation;
        // A zoomed case leaves a visible part behind, which would otherwise still apply to the
        // next case.
        WritableFrameSource().preview.visible.reset();
        // A quarter turn swaps the sides of the preview, so that it shows one pixel for each pixel
        // of the picture, 170 by 230 instead of 230 by 170.
        SetPreviewSize(orientation.swapAxes ? SIZE{kHeight, kWidth} : SIZE{kWidth, kHeight});
        gFrameList.clear();
        FrameSettings& frame = CurrentFrame();
        InitFrameSettings(frame, FrameDefaults::kNeutral, gGeneralSettings, gFrameSource);
        frame.lockPixelDimension = 0;
        frame.imageKind = test.channels == 3 ? kColorImageKind : 0;
        frame.bitsPerChannel = uint8_t(test.bits);
        frame.scaleX = frame.scaleY = test.scale;
        PlaceFrame(frame, test.frame, test.angle);
        if (test.isZoomed) {
            // In pixels this part goes from 120 to 180 and from 80 to 130. The target at 150, 110
            // is in it, the source at 60, 50 isn't, so these cases also set a source beyond the
            // visible part.
            ASSERT_EQ(ZoomPreviewTo({1.2, 0.8, 0.6, 0.5}, ZoomMargin::kNone), PreviewResult::kDone);
        } else {
            ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
        }
    }

    // Converts a pixel of the picture, taken at its middle, to a point on the preview. The result
    // holds for the preview as it is now and has to be computed again after a zoom.
    static POINT Shown(POINT pixel) {
        return ImagePointToPreview(gFrameSource.preview,
                                   {(pixel.x + 0.5) / kResolution, (pixel.y + 0.5) / kResolution});
    }

    // Returns two levels for each pixel, row by row: red and green, or the single grey one twice.
    // 16 bits are brought to the scale of 8, so the comparisons are the same for all cases.
    static std::vector<double> MakeImage(SIZE& size) {
        const ImageJob job = MakeImageJob(CurrentFrame(), ImagePurpose::Output);
        FinalImage image(job);
        EXPECT_EQ(image.Start(), "");
        RowBlock rows;
        EXPECT_EQ(image.Read(job.outputHeight, rows), "");
        size = {rows.Width(), rows.Count()};
        std::vector<double> levels;
        for (int32_t y = 0; y < rows.Count(); ++y) {
            for (int32_t x = 0; x < rows.Width(); ++x) {
                for (int32_t plane = 0; plane < 2; ++plane) {
                    const int32_t from = rows.Planes() == 1 ? 0 : plane;
                    levels.push_back(rows.SampleBytes() == 2
                                         ? rows.As<uint16_t>().At(x, y, from) / 257.0
                                         : rows.As<uint8_t>().At(x, y, from));
                }
            }
        }
        return levels;
    }

    test::DataHome m_home;
    SessionView m_view;
    SessionView* m_oldView;
};

std::vector<Case> Cases() {
    std::vector<Case> cases;
    for (int i = 0; i < 16; ++i) {
        // The two low bits of i choose the mirrors and i / 4 the quarter turns, which makes 16
        // different combinations: 13 is mirrorH with three turns.
        cases.push_back({"turned", {(i & 1) != 0, (i & 2) != 0, i / 4}});
    }
    const OrientationChoice quarter{true, false, 1};
    cases.push_back({"16 bits", quarter, 3, 16});
    cases.push_back({"grey", quarter, 1});
    cases.push_back({"half size", quarter, 3, 8, 50});
    cases.push_back({"double size", {}, 3, 8, 200});
    cases.push_back({"cropped", quarter, 3, 8, 100, {0.3, 0.2, 1.6, 1.3}});
    cases.push_back({"askew", quarter, 3, 8, 100, {0.3, 0.3, 1.6, 1.1}, 0.1});
    cases.push_back({.name = "zoomed", .isZoomed = true});
    cases.push_back({.name = "zoomed and turned", .turned = quarter, .isZoomed = true});
    return cases;
}

// What is painted on the preview is in the image at the same place, from the right source.
TEST_F(CloneSessionTest, PaintsWhereThePersonPoints) {
    for (const Case& test : Cases()) {
        SCOPED_TRACE(std::string(test.name) + " " + std::to_string(test.turned.rotation) +
                     (test.turned.mirrorH ? " H" : "") + (test.turned.mirrorV ? " V" : ""));
        Open(test);
        SIZE size;
        const std::vector<double> before = MakeImage(size);
        {
            CloneSession session;
            session.brush = {.shape = kFlat};
            session.size = {0.3, 0.16};
            EXPECT_FALSE(session.BeginStroke(Shown(kTarget))) << "there is no source yet";
            session.SetSource(Shown(kSource));
            EXPECT_TRUE(session.BeginStroke(Shown(kTarget)));
            session.EndStroke();
            EXPECT_EQ(session.CountStrokes(), 1u);
            EXPECT_TRUE(session.Store());
        }
        const std::vector<double> after = MakeImage(size);

        const double scale = test.scale / 100;
        const DoubleRect& frame = CurrentFrame().frameRect;
        const bool isTurned = ReduceOrientation(test.turned).swapAxes;
        // The brush of 0.3 by 0.16 inches is 30 by 16 pixels, half of which is 15 and 8. It is
        // laid out as seen on the preview, so in the picture its sides are swapped after a quarter
        // turn.
        const double halfWidth = (isTurned ? 8 : 15) * scale;
        const double halfHeight = (isTurned ? 15 : 8) * scale;
        // The middle of the stroke in pixels of the output: the cropped case starts at 0.3 inches,
        // which gives 150.5 - 30 = 120.5. The angle of a frame isn't reckoned with here and has to
        // stay within the slack.
        const double middleX = (kTarget.x + 0.5 - frame.x * kResolution) * scale;
        const double middleY = (kTarget.y + 0.5 - frame.y * kResolution) * scale;
        const double slack = 1.6 * std::max(scale, 1.0);
        double worst = 0;
        int changedOutside = 0;
        int unchangedInside = 0;
        for (int32_t y = 0; y < size.cy; ++y) {
            for (int32_t x = 0; x < size.cx; ++x) {
                const size_t i = 2 * (size_t{1} * y * size.cx + x);
                // Negative inside the brush and positive beyond its edge. Pixels within the slack
                // on either side of the edge may or may not have changed, so they aren't judged.
                const double awayX = std::abs(x + 0.5 - middleX) - halfWidth;
                const double awayY = std::abs(y + 0.5 - middleY) - halfHeight;
                const bool isChanged = after[i] != before[i] || after[i + 1] != before[i + 1];
                if (awayX > slack || awayY > slack) changedOutside += isChanged;
                if (awayX > -slack || awayY > -slack) continue;
                unchangedInside += !isChanged;
                // Levels are pixels of the picture.
                const double wayX = before[i] - after[i] - (kTarget.x - kSource.x);
                // Red has to drop by 150 - 60 = 90 and green by 110 - 50 = 60, whatever the scale.
                // Grey tells the column alone, so its second level is held against 90 as well.
                const double wayY =
                    before[i + 1] - after[i + 1] -
                    (test.channels == 3 ? kTarget.y - kSource.y : kTarget.x - kSource.x);
                worst = std::max({worst, std::abs(wayX), std::abs(wayY)});
            }
        }
        EXPECT_EQ(changedOutside, 0);
        EXPECT_EQ(unchangedInside, 0);
        EXPECT_LE(worst, 2.1);

        // The preview shows it too when it is computed again.
        RefreshPreviewFromStore();
        // The session is gone by now, so what the preview shows at the target comes from the
        // stored strokes.
        const COLORREF shown = MeasurePreviewDisplay(Shown(kTarget), 0).value_or(0);
        const size_t middle = 2 * (size_t{1} * size_t(middleY) * size_t(size.cx) + size_t(middleX));
        EXPECT_NEAR(GetRValue(shown), after[middle], 2.5);
        EXPECT_NEAR(GetGValue(shown), after[middle + 1], 2.5);
    }
}

TEST_F(CloneSessionTest, TakesStrokesBackAndGoesOnWithStoredOnes) {
    Open({"whole"});
    const auto level = [] {
        return GetRValue(MeasurePreviewDisplay(Shown(kTarget), 0).value_or(0));
    };
    const int plain = level();
    const auto paint = [](CloneSession& session) {
        session.SetSource(Shown(kSource));
        session.BeginStroke(Shown(kTarget));
        session.ContinueStroke(Shown({kTarget.x + 40, kTarget.y}));
        session.EndStroke();
    };
    {
        CloneSession session;
        paint(session);
        EXPECT_LT(level(), plain - 50);
        // This wipes the strokes off the display, as they aren't stored yet. The session still has
        // them, and FollowPreview paints them again.
        RefreshPreviewFromStore();  // as with less noise, or after the window was sized
        EXPECT_EQ(level(), plain);
        session.FollowPreview();
        EXPECT_LT(level(), plain - 50);
        // What is given up before it has painted anything doesn't take the one before with it.
        session.BeginStroke(Shown({5, 5}));  // its source is beside the picture
        // The source would be at 5 - 90, 5 - 60, outside the picture, so the stroke has painted
        // nothing. The first undo removes just that one, the second the real stroke.
        EXPECT_TRUE(session.UndoStroke());
        EXPECT_EQ(session.CountStrokes(), 1);
        EXPECT_TRUE(session.UndoStroke());
        EXPECT_EQ(level(), plain);
        EXPECT_FALSE(session.UndoStroke());
        EXPECT_TRUE(session.Store());
        // Storing a session without strokes gives the frame no cloning record.
        EXPECT_EQ(CurrentFrame().cloningRecordId, 0);
        paint(session);
        session.size = {0.4, 0.1};
        EXPECT_TRUE(session.Store());
    }
    const FrameSettings stored = CurrentFrame();
    EXPECT_EQ(stored.cloningRecordId, 128);
    EXPECT_TRUE(stored.cloningOn);
    // The new session takes up what the frame refers to: its stroke is on the preview at once, and
    // the brush has the size that was set last before storing.
    CloneSession session;
    EXPECT_LT(level(), plain - 50);
    EXPECT_EQ(session.CountStrokes(), 1u);
    EXPECT_FLOAT_EQ(float(session.size.width), 0.4f);
    paint(session);
    // Storing again has to make a new record instead of changing the old one, since copies of the
    // frame may still refer to that.
    EXPECT_TRUE(session.Store());
    // The frame as it was still has its own strokes.
    EXPECT_EQ(LoadCloning(stored)->strokes.size(), 1u);
    EXPECT_EQ(LoadCloning(CurrentFrame())->strokes.size(), 2u);
}

TEST_F(CloneSessionTest, TheSourceStaysAsFarAwayOnAnEnlargedPreview) {
    Open({"whole"});
    CloneSession session;
    session.SetSource(Shown(kSource));
    ASSERT_TRUE(session.BeginStroke(Shown(kTarget)));
    session.EndStroke();
    ASSERT_EQ(ZoomPreviewTo({1.2, 0.8, 0.6, 0.5}, ZoomMargin::kNone), PreviewResult::kDone);
    session.FollowPreview();
    // Both points are converted anew after the zoom. The source is now outside the visible part,
    // and its distance has to have grown with the enlargement instead of staying at 90 by 60
    // preview pixels.
    const auto source = session.SourceOf(Shown(kTarget));
    ASSERT_TRUE(source);
    EXPECT_NEAR(source->x, Shown(kSource).x, 3);
    EXPECT_NEAR(source->y, Shown(kSource).y, 3);
}

}  // namespace
}  // namespace qm
