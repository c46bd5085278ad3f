// The densitometer beside a preview: what it shows for the place under the mouse.
#include "dialogs/densitometer_page.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/color/color_transform_set.h"
#include "engine/color/standard_profiles.h"
#include "engine/preview/display_colors.h"
#include "engine/preview/preview.h"
#include "engine/source/session_view.h"
#include "palette_session.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::densitometer_page;
namespace {

// The fixture looks up kPreviewItem in this window, so the template needs just that one picture
// item. Its client size also becomes the size of the preview, and the points of the tests are
// counted from its upper left corner.
constexpr const char* kMainWindow = R"(
dialog 90367 "Preview"
  picture 1047 300x150
)";

// Each test starts with a finished preview in a window of its own and with the densitometer docked
// and in front. The window has to be given to the preview before its size is set and ShowPreview
// runs.
class DensitometerTest : public PaletteSession {
 protected:
    DensitometerTest() {
        WritableGeneralSettings().internalShowRotate = 0;
        // The fixture is built anew for each test; the static keeps the template from being added
        // more than once.
        static const int id = test::AddTemplate(kMainWindow);
        m_main = CreateDialogParam(id, nullptr, nullptr);
        ShowWindow(m_main, SW_SHOW);
        SetPreviewWindow(m_main);
        RECT preview;
        GetItemClientRect(m_main, kPreviewItem, &preview);
        // A client rectangle starts at 0, 0, so right and bottom are the width and height.
        SetPreviewSize({preview.right, preview.bottom});
        EXPECT_EQ(ShowPreview(), PreviewResult::kDone);
        DockDensitometer(true);
        SelectPaletteTab(PalettePage::kDensitometer);
    }
    ~DensitometerTest() override {
        // The preview lets go of its buffers and of the window while the window still exists.
        FreePreviewBuffers();
        SetPreviewWindow(nullptr);
        DestroyWindow(m_main);
    }
    // Takes a point of the preview item; mapping to a null window turns it into the screen
    // position that the cursor needs. The densitometer is updated by a direct call, so no test has
    // to wait for a timer. A negative x lies left of the preview.
    void PointAt(POINT place) const {
        MapWindowPoints(GetDlgItem(m_main, kPreviewItem), nullptr, &place, 1);
        test::MoveCursor(place);
        UpdateDensitometer();
    }
    HWND m_main;
};

TEST_F(DensitometerTest, ShowsTheColorUnderTheMouseBeforeAndAfterTheCorrections) {
    PointAt({75, 75});
    EXPECT_EQ(Text(kBefore1), "0");
    // The output of black is raised.
    for (ToneChannelBlock& block : CurrentFrame().toneBlocks) block.minimumOutput = 51;
    TheSessionView().FrameChanged();
    PointAt({80, 75});
    EXPECT_EQ(Text(kBefore1), "0");
    // Black goes in as 0 and comes out at the raised minimum of 51; one step either way is left
    // for rounding.
    EXPECT_NEAR(std::atoi(Text(kAfter1).c_str()), 51, 1);
    RECT swatch;
    GetClientRect(Item(kSwatch), &swatch);
    // Three quarters of the width lies in the right half, which holds the corrected colour: in a
    // swatch 40 wide this is x = 30.
    const COLORREF after = test::PixelOf(Item(kSwatch), {swatch.right * 3 / 4, 5});
    EXPECT_NEAR(GetRValue(after), 51, 1);

    // A click on a number shows the next colour model: four inks and their sum.
    test::Click(Item(kBefore1));
    EXPECT_EQ(Text(kTotalBefore), "300");
    // With the click above these make five, which lead to a model with a single number: black is
    // 100 there, and the item for a second number is gone.
    for (int i = 0; i < 4; ++i) test::Click(Item(kBefore1));
    EXPECT_EQ(Text(kBefore1), "100");
    EXPECT_FALSE(Item(kBefore2));
}

TEST_F(DensitometerTest, ShowsColorsAsTheMonitorNeedsThem) {
    const std::string working = m_home.Folder().File("wide.icc");
    SaveFileAtomically(working, GetStandardProfile(StandardSpace::kWideRgb).GetProfileBytes());
    StoreText(WritableGeneralSettings().cmsProfileInternal, working);
    WritableGeneralSettings().cmsInternalToMonitor = 1;
    // Only red is raised, so black becomes a pure red of about 128, and the expected colour can be
    // built from the first number alone.
    CurrentFrame().toneBlocks[kRedTone].minimumOutput = 128;
    PointAt({80, 75});
    const int red = std::atoi(Text(kAfter1).c_str());
    RECT swatch;
    GetClientRect(Item(kSwatch), &swatch);
    const COLORREF shown = test::PixelOf(Item(kSwatch), {swatch.right * 3 / 4, 5});
    EXPECT_EQ(shown, ToDisplayColor(RGB(red, 0, 0)));
    // Without this check the test would also pass if ToDisplayColor changed nothing.
    EXPECT_NE(shown, RGB(red, 0, 0));
}

TEST_F(DensitometerTest, TellsWhichColorsThePreviewShowsOfTheOutput) {
    const auto save = [&](const char* name, StandardSpace space) {
        const std::string path = m_home.Folder().File(name);
        SaveFileAtomically(path, GetStandardProfile(space).GetProfileBytes());
        return path;
    };
    StoreText(WritableGeneralSettings().cmsProfileInternal,
              save("wide.icc", StandardSpace::kWideRgb));
    StoreText(WritableGeneralSettings().cmsProfilePrinter,
              save("output.icc", StandardSpace::kSrgb));
    WritableGeneralSettings().cmsInternalToOutput = kProfileOutput;
    // The profiles and the switch must be in the settings by now, as the transforms are set up
    // from them.
    SetupColorTransforms();
    TheSessionView().SettingsChanged();
    test::Click(Item(kInkPreview));
    // The output profile is sRGB, so the title names three colour channels, not inks. Hiding the
    // first of them then leaves green and blue.
    EXPECT_TRUE(GetWindowText(m_main).ends_with("(RGB)")) << GetWindowText(m_main);
    test::Click(Item(kChannel1));
    EXPECT_TRUE(GetWindowText(m_main).ends_with("(Green,Blue)")) << GetWindowText(m_main);
    // Preview colours and transforms are not members of the fixture, so the test puts them back
    // itself.
    SetPreviewColors({});
    ReleaseColorTransformSet();
}

TEST_F(DensitometerTest, TitlesTellWhenAllChannelsAreShownAgain) {
    test::Click(Item(kChannel2));
    EXPECT_TRUE(GetWindowText(m_main).ends_with("(Red,Blue)")) << GetWindowText(m_main);
    // The colours are reset by a call and not by a click: the title has to follow this way too.
    SetPreviewColors({});
    EXPECT_FALSE(GetWindowText(m_main).ends_with(")")) << GetWindowText(m_main);
}

TEST_F(DensitometerTest, ShowsTheFrameOfAPictureThatHasJustBeenRead) {
    WritableGeneralSettings().internalShowRotate = 1;
    RECT view;
    GetClientRect(Item(kView), &view);
    const auto shown = [&] {
        return test::PixelOf(Item(kView), {view.right / 2, view.bottom / 2});
    };
    // Without buffers the view has nothing to show, which gives the colour to compare with.
    FreePreviewBuffers();
    TheSessionView().ImageChanged();
    const COLORREF empty = shown();
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    // The palette catches up with the new preview on this timer; firing it saves the wait.
    test::FireTimer(GetControlPalette(), kFollowTimer);
    EXPECT_NE(shown(), empty);
}

TEST_F(DensitometerTest, StandsBesideAButtonThatTellsOfTheZoom) {
    const HWND zoom = GetDlgItem(GetControlPalette(), kFrameZoomCommand);
    // Fires the timer before it asks, since the button follows the zoom only from there.
    const auto isPressed = [&] {
        test::FireTimer(GetControlPalette(), kFollowTimer);
        return (SendMessage(zoom, BM_GETSTATE) & BST_PUSHED) != 0;
    };
    EXPECT_FALSE(isPressed());
    ZoomPreviewTo({0, 0, 0.5, 0.25}, ZoomMargin::kNone);
    EXPECT_TRUE(isPressed());
    ZoomPreviewOut();
    EXPECT_FALSE(isPressed());
}

TEST_F(DensitometerTest, HidesChannelsOfThePreview) {
    test::Click(Item(kChannel2));
    // One bit for each channel: 5 is 1 + 4, with the 2 of green missing, and 7 is all three.
    EXPECT_EQ(GetPreviewColors().plates.rgb, 5);
    EXPECT_TRUE(GetWindowText(m_main).ends_with("(Red,Blue)")) << GetWindowText(m_main);
    test::DoubleClick(Item(kChannel2), {3, 3});
    EXPECT_EQ(GetPreviewColors().plates.rgb, 7);
    EXPECT_FALSE(Item(kInkPreview)) << "there is no output profile";
}

TEST_F(DensitometerTest, KeepsItsReadingWhenTheMouseLeavesThePreview) {
    PointAt({75, 75});
    // This point is 50 pixels left of the preview. The "0" read from the black picture has to stay
    // instead of giving way to an empty text.
    PointAt({-50, 75});
    EXPECT_EQ(Text(kBefore1), "0");
}

}  // namespace
}  // namespace qm
