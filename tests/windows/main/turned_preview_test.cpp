// What a person measures, marks and picks on the preview belongs to the place where they see it,
// however they have turned, mirrored and zoomed the picture in the running window.
#include <array>

#include "dialogs/densitometer_page.h"
#include "dialogs/picture_navigator_page.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/tone/fixed_pipettes.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "platform/test_waiting.h"
#include "support/tiff_fixture.h"
#include "windows/frames/preview_markers.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/main/commands.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette.h"
#include "windows/main/preview/preview_zoom.h"
#include "windows/raw/picture_settings.h"
#include "windows/tone/pipette_picks.h"

namespace qm {
using namespace dialogs::densitometer_page;
namespace {

// Parts of the width and height, from the top left corner.
struct Place {
    double x;
    double y;
};

// Red tells the column and green the row; all of it is bright enough for a highlight.
constexpr double kDarkest = 160, kRange = 90;
// The colour of a pixel gives away its place: in a map 1500 wide, column 0 has red 160 and column
// 750 has red 205. The conversion cuts off the fraction, which costs less than one level and stays
// within the tolerance of the checks.
test::TestPicture MakeMap(int width, int height) {
    test::TestPicture picture(width, height, 3, 8);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            picture.At(x, y, 0) = static_cast<uint16_t>(kDarkest + kRange * x / width);
            picture.At(x, y, 1) = static_cast<uint16_t>(kDarkest + kRange * y / height);
            picture.At(x, y, 2) = 200;
        }
    }
    return picture;
}

// Where a place of the picture is seen that was mirrored left-right and then turned clockwise.
Place Turned(Place place, int turns, bool isMirrored) {
    // The mirroring has to come first. {0.2, 0.3} becomes {0.8, 0.3} and after one turn {0.7,
    // 0.8}; the other order would end at {0.3, 0.2}.
    if (isMirrored) place.x = 1 - place.x;
    // One clockwise turn takes the top left corner {0, 0} to the top right one {1, 0}.
    for (int i = 0; i < turns; ++i) place = {1 - place.y, place.x};
    return place;
}

// The result is in client coordinates of the preview. Its size is asked for at each call, because
// turning the picture changes the shape of the preview.
POINT OnPreview(Place place) {
    RECT client{};
    GetClientRect(PreviewItem(), &client);
    return {static_cast<int32_t>(client.right * place.x),
            static_cast<int32_t>(client.bottom * place.y)};
}

// The densitometer is a page of the palette or a window of its own.
std::string Reading(int item) {
    // Hidden items are passed over, so a page that isn't shown counts as absent. The "none" for
    // that case becomes 0 in atoi, far from the 160 and more that the map holds, and the
    // comparison fails.
    for (const HWND window : {GetControlPalette(), GetMainWindow()}) {
        for (const HWND child : ChildWindows(window)) {
            if (GetDlgCtrlID(child) == item && IsWindowVisible(child)) return GetWindowText(child);
        }
    }
    return "none";
}

// Checks two independent ways from the screen to the picture: the densitometer under the cursor
// and a pick with the highlight pipette. The point is where the place is seen, the place belongs
// to the unturned picture. For {0.2, 0.3} both must find red 178 and green 187.
void ExpectMeasuredAt(POINT shown, Place place) {
    constexpr double kTolerance = 3;
    const double red = kDarkest + kRange * place.x, green = kDarkest + kRange * place.y;
    POINT cursor = shown;
    // The cursor is set in screen coordinates, while the pick below takes the point within the
    // preview; hence the copy.
    ClientToScreen(PreviewItem(), &cursor);
    test::MoveCursor(cursor);
    UpdateDensitometer();
    EXPECT_NEAR(std::atoi(Reading(kBefore1).c_str()), red, kTolerance);
    EXPECT_NEAR(std::atoi(Reading(kBefore2).c_str()), green, kTolerance);

    ApplyPipettePick(Pipette::kHighlight, shown);
    EXPECT_NEAR(CurrentFrame().toneBlocks[1].highlightPoint, red, kTolerance);
    EXPECT_NEAR(CurrentFrame().toneBlocks[2].highlightPoint, green, kTolerance);
}

class TurnedPreviewTest : public MainWindowTest {
 protected:
    void OpenMap() {
        WritableGeneralSettings().cmsInputToInternal = kPlainInput;  // its numbers stay
        const std::string path = m_home.Folder().File("map.tif");
        test::WriteTiff(path, MakeMap(1500, 900));
        // A failed ASSERT leaves just this helper; the test that called it goes on.
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        DockDensitometer();
        // With the old pipettes gone, the one that a test adds is number 0, whose marker it asks
        // for.
        ClearFixedPipettes();
    }
    static void DockDensitometer() {
        SelectPaletteTab(PalettePage::kDensitometer);
        // No visible reading means that the page isn't in the palette now. After the toggle the
        // tab has to be selected again, since the first selection came before it.
        if (Reading(kBefore1) == "none") ToggleDensitometerWindow();
        SelectPaletteTab(PalettePage::kDensitometer);
        test::Pump();
    }
};

TEST_F(TurnedPreviewTest, MeasuresWhatIsSeenInAllOrientations) {
    constexpr Place kPlaces[] = {{0.2, 0.3}, {0.85, 0.1}, {0.6, 0.9}};
    RunSession([&](HWND window) {
        OpenMap();
        // The pipette is set once, on the upright picture. Its marker has to follow through the
        // turns and the mirroring below without being set again.
        AddFixedPipette(gFrameSource.preview, OnPreview(kPlaces[0]));
        // Four turns lead back to the upright picture, and there it is mirrored for the second
        // round. So the picture goes through the same order as Turned(): mirrored first, then
        // turned.
        for (const bool isMirrored : {false, true}) {
            for (int turns = 0; turns < 4; ++turns) {
                SCOPED_TRACE(testing::Message() << turns << " turns, mirrored " << isMirrored);
                for (const Place& place : kPlaces) {
                    ExpectMeasuredAt(OnPreview(Turned(place, turns, isMirrored)), place);
                }
                const RECT marker = MakePipetteMarkers().GetMarkerRect(0);
                const POINT seen = OnPreview(Turned(kPlaces[0], turns, isMirrored));
                EXPECT_NEAR((marker.left + marker.right) / 2, seen.x, 3);
                EXPECT_NEAR((marker.top + marker.bottom) / 2, seen.y, 3);

                // The map is 5 by 3 inches, so this part begins at 1/5 of the width and 1/6 of the
                // height. The point {0.2, 0.7} of what is seen then lies at 0.3 and about 0.517 of
                // the picture, with red 187 and green 206.5.
                const DoubleRect part{1, 0.5, 2.5, 1.5};  // half of the width and height, in inches
                ZoomPreviewTo(part, ZoomMargin::kNone);
                ExpectMeasuredAt(OnPreview(Turned({0.2, 0.7}, turns, isMirrored)),
                                 {0.2 + 0.2 / 2, 1 / 6.0 + 0.7 / 2});
                // The next round measures places of the whole picture again, so the zoom must end
                // before the turn.
                ZoomPreviewOut();
                test::Click(GetDlgItem(window, kRotateCommand));
            }
            if (isMirrored) break;
            RECT mirror{};
            GetWindowRect(GetDlgItem(window, kMirrorCommand), &mirror);
            test::MoveCursor({mirror.left + 5, mirror.top + 3});
            test::Click(GetDlgItem(window, kMirrorCommand), {5, 3});
        }
    });
}

TEST_F(TurnedPreviewTest, TheNavigatorShowsThePictureAsItStands) {
    // Looks for the navigator's picture anew at each call and reads the red at half its height.
    // While it isn't visible the result is 0 on both sides, which meets neither condition below,
    // so the waiting goes on.
    const auto redAt = [](double part) {
        for (const HWND child : ChildWindows(PictureSettingsWindow())) {
            RECT place{};
            if (GetDlgCtrlID(child) != dialogs::picture_navigator_page::kPicture ||
                !IsWindowVisible(child) || !GetClientRect(child, &place))
                continue;
            const POINT point{static_cast<int32_t>(place.right * part), place.bottom / 2};
            return static_cast<int>(GetRValue(test::PixelOf(child, point)));
        }
        return 0;
    };
    constexpr double kLeft = 0.1, kRight = 0.9;
    // In the numbers of the map the whole width gives 241 against 169, a difference of 72. If the
    // navigator showed just the zoomed half, the difference would be 36 and the test would fail.
    constexpr int kDifference = 40;
    RunSession([&](HWND window) {
        OpenMap();
        ZoomToImageRect({1, 0.5, 2.5, 1.5});
        EXPECT_TRUE(test::PumpUntil([&] { return redAt(kRight) > redAt(kLeft) + kDifference; }));
        test::Click(GetDlgItem(window, kMirrorCommand), {5, 3});
        // After the mirroring red falls from left to right, so the two sides change places in the
        // comparison.
        EXPECT_TRUE(test::PumpUntil([&] { return redAt(kLeft) > redAt(kRight) + kDifference; }));
    });
}

}  // namespace
}  // namespace qm
