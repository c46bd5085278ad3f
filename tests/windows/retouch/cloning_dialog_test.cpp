/*
 * Drives the pixel cloning dialog with simulated mouse, key and timer input over a preview of a
 * grey picture with a dark square in it. Run queues a function that acts inside the dialog's modal
 * loop and then presses the closing button, so what a test checks after Run is what the dialog
 * left behind. Results are read from preview colours, the stroke counter, the current frame and
 * the session file. The fixture opens that file before a dialog runs and closes it at the end.
 */
#include "windows/retouch/cloning_dialog.h"

#include <gtest/gtest.h>

#include "dialogs/cloning.h"
#include "dialogs/picture_settings.h"
#include "engine/frames/cloning_record.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/raw/picture_settings.h"

namespace qm {
using namespace dialogs::cloning;
namespace {

// Used both as pixels of the picture and as points of the preview, which agree as long as the
// preview isn't zoomed. The test that zooms has to convert them first.
constexpr POINT kStain{100, 60}, kClean{200, 60};

test::TestPicture MakeStain() {
    test::TestPicture picture(300, 120, 3, 8);
    for (int32_t y = 0; y < 120; ++y) {
        for (int32_t x = 0; x < 300; ++x) {
            // The stain is 7 by 7 pixels, from 97 to 103 across and from 57 to 63 down.
            const bool isStain = std::abs(x - kStain.x) < 4 && std::abs(y - kStain.y) < 4;
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = isStain ? 20 : 180;
        }
    }
    return picture;
}

class CloningDialogTest : public testing::Test {
 protected:
    CloningDialogTest() : preview(MakeStain()) {
        SetMainAccelerators(nullptr);
        EXPECT_TRUE(gSessionFile.Open(folder.File("session.prf")));
    }
    ~CloningDialogTest() override { gSessionFile.Close(); }

    // The function must be handed to WhenModal first, because RunPixelCloningDialog returns only
    // when the dialog has ended. Alerts that the closing button brings up have to be answered in
    // advance, within act.
    void Run(const std::function<void(HWND)>& act, int end = IDOK) {
        test::WhenModal([&](HWND dialog) {
            MoveWindow(dialog, 400, 0, 400, 500);  // beside the preview
            act(dialog);
            test::ClickItem(dialog, end);
        });
        RunPixelCloningDialog(preview.Window());
    }
    // Alt and Ctrl turn the click into the choice of a source. They are let go afterwards, or the
    // next press would choose again instead of painting.
    static void ChooseSource(POINT point) {
        test::KeysDown({VK_ALT, VK_CONTROL});
        test::Click(PreviewItem(), point);
        test::KeysDown({});
    }
    // A stroke of 20 pixels to the right: from kStain it runs from 100 to 120 and so passes the
    // right edge of the stain at 103.
    static void Paint(POINT point) {
        test::Press(PreviewItem(), point);
        test::Move(PreviewItem(), {point.x + 20, point.y});
        test::Release(PreviewItem(), {point.x + 20, point.y});
    }
    int LevelAt(POINT point) const { return GetRValue(preview.ColorAt(point)); }

    const test::PreviewWindow preview;
    // The destructor closes the session file in its body, thus before the folder that holds the
    // file is destroyed.
    test::TempFolder folder;
};

TEST_F(CloningDialogTest, PaintsWithPixelsFromElsewhere) {
    Run([&](HWND dialog) {
        test::TypeInto(dialog, kWidth, "0.1");
        EXPECT_EQ(GetItemText(dialog, kHeight), "0.10");
        // The answer is set before the click, since the menu opens during the click.
        test::AnswerMenu(9);  // flat
        test::ClickItem(dialog, kBrushPicture);
        Paint(kStain);
        EXPECT_NEAR(LevelAt(kStain), 20, 1) << "there is no source";
        EXPECT_EQ(GetItemText(dialog, kCounter), "0");

        // The source lies 100 pixels to the right of the stain, so the stroke from 100 to 120
        // takes pixels from 200 to 220, where the picture is 180 throughout.
        ChooseSource(kClean);
        Paint(kStain);
        EXPECT_NEAR(LevelAt(kStain), 180, 3);
        EXPECT_EQ(GetItemText(dialog, kCounter), "1");
        test::ClickItem(dialog, kUndoStroke);
        EXPECT_NEAR(LevelAt(kStain), 20, 1);
        Paint(kStain);  // the way to the source has stayed
        EXPECT_NEAR(LevelAt(kStain), 180, 3);
    });
    EXPECT_NEAR(LevelAt(kStain), 180, 3);
    const auto cloning = LoadCloning(CurrentFrame());
    ASSERT_TRUE(cloning);
    EXPECT_EQ(cloning->strokes.size(), 1u);

    // The second run starts from the stored stroke, hence a counter of 1 before anything is
    // painted. Undo can take back that older stroke too, but Cancel has to restore it.
    const FrameSettings retouched = CurrentFrame();
    const auto undo = [&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kCounter), "1");
        test::ClickItem(dialog, kUndoStroke);
        EXPECT_NEAR(LevelAt(kStain), 20, 1);
        // The first answer belongs to the Cancel clicked here and keeps the dialog open. The
        // second, IDYES, waits for the Cancel that Run clicks after this function.
        test::AnswerAlert(IDNO);
        test::ClickItem(dialog, IDCANCEL);
        EXPECT_TRUE(IsWindow(dialog)) << "the person doesn't want to lose the work";
        test::AnswerAlert(IDYES);
    };
    Run(undo, IDCANCEL);
    EXPECT_EQ(CurrentFrame(), retouched) << "Cancel keeps what was there before";
    EXPECT_NEAR(LevelAt(kStain), 180, 3);
}

TEST_F(CloningDialogTest, QuickClicksPaintOnceEach) {
    int shown = 0;
    Run([&](HWND dialog) {
        // Below full opacity a further stroke over the same place still changes its level, so a
        // stroke painted twice or left out would show.
        test::TypeInto(dialog, kOpacity, "30");
        test::AnswerMenu(9);  // flat
        test::ClickItem(dialog, kBrushPicture);
        ChooseSource(kClean);
        test::Click(PreviewItem(), kStain);
        // Click makes the first stroke, PressTwice and Release together the second, which gives a
        // counter of 2.
        test::PressTwice(PreviewItem(), kStain);
        test::Release(PreviewItem(), kStain);
        EXPECT_EQ(GetItemText(dialog, kCounter), "2");
        shown = LevelAt(kStain);
    });
    // The level must be exactly the same when the closed dialog's strokes are painted anew from
    // the frame.
    EXPECT_EQ(LevelAt(kStain), shown) << "as it is painted again";
}

TEST_F(CloningDialogTest, TakesPixelsFromAPartThatIsSeenNoMore) {
    // A reference, so that whereIs follows each zoom, while width and height are copied once.
    const PreviewGeometry& geometry = gFrameSource.preview;
    const double width = geometry.imageWidth, height = geometry.imageHeight;
    const auto showHalf = [&](double left) {
        // Shows half the width and the middle half of the height. With left at width / 2 these are
        // pixels 150 to 300 across, which hold kClean but not kStain; with left at 0 it is the
        // other way round.
        ZoomPreviewTo({left, height / 4, width / 2, height / 2}, ZoomMargin::kNone);
    };
    const auto whereIs = [&](POINT pixel) {
        return ImagePointToPreview(geometry, {pixel.x * width / 300, pixel.y * height / 120});
    };
    showHalf(width / 2);
    showPictureSettings({});
    const HWND settings = PictureSettingsWindow();
    const HWND tabs = GetDlgItem(settings, dialogs::picture_settings::kTabs);
    MoveWindow(settings, 400, 0, 400, 500);
    test::FireTimer(settings, kFollowTimer);
    Run([&](HWND dialog) {
        test::FireTimer(dialog, kFollowTimer);
        EXPECT_TRUE(IsWindowEnabled(settings)) << "its navigator moves the view";
        EXPECT_FALSE(IsWindowEnabled(tabs));
        ChooseSource(whereIs(kClean));
        showHalf(0);
        // The view has just moved, so the dialog gets a tick before the stroke begins.
        test::FireTimer(dialog, kFollowTimer);
        Paint(whereIs(kStain));
        // Beside the outline of the brush.
        EXPECT_GT(LevelAt(whereIs({kStain.x - 2, kStain.y})), 160);
    });
    EXPECT_TRUE(IsWindowEnabled(tabs));
    ClosePictureSettings();

    const auto cloning = LoadCloning(CurrentFrame());
    ASSERT_TRUE(cloning);
    const CloneStamp& stamp = cloning->strokes.at(0).stamps.at(0);
    // Converts a distance in clone units to pixels of the picture. The result should be 200 - 100
    // = 100 although source and target were clicked in different views, so the offset can't have
    // been taken from preview coordinates.
    const double unitsPerPixel = width * kCloneUnitsPerInch / 300;
    EXPECT_NEAR((stamp.source.x - stamp.target.x) / unitsPerPixel, kClean.x - kStain.x, 1);
}

TEST_F(CloningDialogTest, KeepsStrokesForTheStartAfterACrash) {
    // Reads the session file into a list of its own, as a new start would, so strokes that exist
    // only in memory don't count. A frame without cloning gives 0.
    const auto storedStrokes = [] {
        FrameList frames;
        LoadFrameList(frames, gSessionFile, GetFrameListType(gOriginalKind), {}, gFrameSource);
        const auto cloning = LoadCloning(frames.front());
        return cloning ? cloning->strokes.size() : 0;
    };
    const auto paint = [&](HWND dialog) {
        ChooseSource(kClean);
        for (const size_t strokes : {1, 2}) {
            Paint(kStain);
            // Strokes reach the file by way of the timer; the ticks are sent at once instead of
            // being waited for.
            for (int tick = 0; tick < 50; ++tick) test::FireTimer(dialog, kFollowTimer);
            EXPECT_EQ(storedStrokes(), strokes);
        }
        EXPECT_FALSE(HasCloning(CurrentFrame())) << "it isn't done yet";
    };
    const auto paintForNothing = [&](HWND dialog) {
        paint(dialog);
        test::AnswerAlert(IDYES);
    };
    Run(paintForNothing, IDCANCEL);
    // Strokes stored along the way have to leave the file on Cancel, together with their resource.
    // After OK both strokes share one resource.
    EXPECT_EQ(storedStrokes(), 0U);
    EXPECT_EQ(CountResources(gSessionFile, kCloningType), 0);
    Run(paint);
    EXPECT_EQ(storedStrokes(), 2U);
    EXPECT_EQ(CountResources(gSessionFile, kCloningType), 1);
}

TEST_F(CloningDialogTest, SaysWhenStrokesCantBeStored) {
    Run([&](HWND dialog) {
        ChooseSource(kClean);
        Paint(kStain);
        // With the file closed, OK can't store the strokes: it shows an alert and the dialog stays
        // open. The file is opened again below so that the OK from Run succeeds with the same
        // strokes.
        gSessionFile.Close();
        test::AnswerAlert(IDOK);
        test::ClickItem(dialog, IDOK);
        EXPECT_TRUE(IsWindow(dialog));
        EXPECT_TRUE(gSessionFile.Open(folder.File("session.prf")));
    });
    EXPECT_TRUE(LoadCloning(CurrentFrame()));
}

}  // namespace
}  // namespace qm
