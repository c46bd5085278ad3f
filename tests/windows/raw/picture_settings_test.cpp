/*
 * Works the picture settings panel next to a preview window and compares its controls with the
 * frame, the tone record, the raw settings and the pixels shown. The panel isn't modal, so the
 * tests act on it directly after opening it, and they pump messages where input has to take
 * effect. Delayed work hangs on timers, which are fired by hand instead of waited for. Raw tests
 * load their picture before they open the panel, since its form depends on the kind of picture.
 */
#include "windows/raw/picture_settings.h"

#include <gtest/gtest.h>

#include <cmath>

#include "dialogs/picture_advanced_page.h"
#include "dialogs/picture_navigator_page.h"
#include "dialogs/picture_settings.h"
#include "dialogs/picture_standard_page.h"
#include "engine/base/files/atomic_file.h"
#include "engine/raw/develop_scales.h"
#include "engine/session/develop_presets.h"
#include "engine/session/frame_snapshots.h"
#include "engine/source/raw_development.h"
#include "platform/controls.h"
#include "support/raw_fixture.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::picture_settings;
using namespace dialogs::picture_standard_page;
using namespace dialogs::picture_advanced_page;
namespace {

// OpenPanel has to run before Find and the helpers built on it, because m_panel has no value until
// then. The destructor closes the panel while m_preview still exists, as members are destroyed
// after its body.
class PictureSettingsTest : public testing::Test {
 protected:
    PictureSettingsTest() : m_preview(test::TestPicture(60, 40, 3, 8)) {}
    ~PictureSettingsTest() override { ClosePictureSettings(); }

    void OpenPanel() {
        showPictureSettings({});
        ASSERT_FALSE(CollectOwnWindows().empty());
        // The window opened last is taken to be the panel.
        m_panel = CollectOwnWindows().back();
        test::Pump();
    }
    // Makes a camera raw file of an evenly lit grey surface and shows it as the current frame.
    // With no detail in it, a shift of colour in the preview can come only from the settings.
    void OpenRaw() {
        test::DngFile dng;
        dng.matrix = {0.6018, -0.0617, -0.0965, -0.8645, 1.5881, 0.2975, -0.153, 0.1719, 0.7642};
        dng.neutral = {0.6, 1, 0.7};
        dng.sensor = test::SensorSamples(62, 42);
        for (int32_t y = 0; y < 42; ++y) {
            for (int32_t x = 0; x < 62; ++x) {
                // The pattern is a tile of 2 x 2 sites stored row by row: y = 1, x = 0 gives index
                // 2.
                const size_t color = dng.pattern[y % 2 * 2 + x % 2];
                // Each site gets what its colour receives from a neutral surface, about 720, 1200
                // and 840, so the picture is grey under the light as shot.
                dng.sensor.At(y, x) = static_cast<uint16_t>(1200 * dng.neutral[color]);
            }
        }
        const std::string path = m_folder.File("a.dng");
        ASSERT_TRUE(SaveFileAtomically(path, test::MakeDng(dng)));
        ASSERT_TRUE(SourceOpenImage(path));
        SetPreviewSize({60, 40});
        // The frame covers the whole image, and this must be set before ShowPreview draws it.
        CurrentFrame().frameRect = CurrentFrame().unrotatedRect = {
            0, 0, gFrameSource.preview.imageWidth, gFrameSource.preview.imageHeight};
        ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    }

    // On whichever page it is.
    HWND Find(int item) const {
        for (const HWND child : ChildWindows(m_panel)) {
            if (GetDlgCtrlID(child) == item) return child;
        }
        return {};
    }
    // The page is found as the parent of one of its controls, since the combo box belongs to the
    // page and not to the panel itself.
    HWND StandardPage() const { return GetParent(Find(kLights)); }
    void ChooseLight(int light) { test::ChooseEntry(StandardPage(), kLights, light); }
    int ChosenLight() const { return ComboGetSelection(StandardPage(), kLights); }
    std::string Text(int item) const { return GetWindowText(Find(item)); }
    void TypeInto(int item, const char* text) {
        SetFocus(Find(item));
        // With the old text selected, typing replaces it instead of adding to it.
        SelectText(Find(item));
        test::Type(Find(item), text);
        test::Pump();
    }
    // Samples the centre of the 60 x 40 preview.
    static COLORREF Shown() { return AverageDibColor(PreviewDisplay(), 30, 20, 1); }

    test::PreviewWindow m_preview;
    test::TempFolder m_folder;
    HWND m_panel;
};

TEST_F(PictureSettingsTest, BendsTheTonesOfOrdinaryPictures) {
    OpenPanel();
    // Tint and presets belong to the raw form and stay hidden for ordinary pictures.
    EXPECT_FALSE(IsWindowVisible(Find(kTint)));
    EXPECT_FALSE(IsWindowVisible(Find(kPresets)));
    EXPECT_EQ(Text(kExposure), "0.00");
    test::Key(Find(kExposureSlider), VK_END);
    // The frame stores the position of the slider, not the number in the text field: 50 is shown
    // as 3.03.
    EXPECT_EQ(CurrentFrame().pictureExposure, 50);
    EXPECT_EQ(Text(kExposure), "3.03");
    test::Click(Find(kResetExposure));
    EXPECT_EQ(CurrentFrame().pictureExposure, 0);
    // Brighter midtones are stored as a lower middle.
    test::Key(Find(kBrightnessSlider), VK_END);
    EXPECT_EQ(gMasterToneRecord.middle, -20);
    EXPECT_EQ(Text(kBrightness), "20");
}

TEST_F(PictureSettingsTest, HandsUndoToTheMainWindow) {
    // Both are static because a window procedure has to be a lambda without captures. They outlive
    // the test, so the count is set to 0 on each run.
    static int undone;
    static WNDPROC before;
    undone = 0;
    before = SubclassWindow(m_preview.Window(),
                            [](HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
                                if (message == WM_COMMAND && LOWORD(wParam) == kUndoCommand)
                                    ++undone;
                                return CallWindowProc(before, window, message, wParam, lParam);
                            });
    OpenPanel();
    TypeInto(kExposure, "1");
    // The text field has the focus and could take Ctrl+Z for its own typing; the count shows that
    // the command reaches the main window instead, and just once.
    test::Key(Find(kExposure), 'Z', MK_CONTROL);
    test::Pump();
    EXPECT_EQ(undone, 1);
    // Puts the old procedure back before the fixture takes the window down.
    SubclassWindow(m_preview.Window(), before);
}

TEST_F(PictureSettingsTest, DevelopsCameraRawPictures) {
    OpenRaw();
    OpenPanel();
    EXPECT_EQ(ChosenLight(), kAsShotLight);
    const COLORREF before = Shown();
    // A typed temperature is stored at once and turns the chosen light into the custom one, but
    // the preview is developed only when the timer fires.
    TypeInto(kTemperature, "9000");
    EXPECT_EQ(gRawDevelopEngine.settings.colorTemperature, 9000);
    EXPECT_EQ(ChosenLight(), kCustomLight);
    EXPECT_EQ(Shown(), before);  // until the person pauses
    test::FireTimer(m_panel, kPreviewTimer);
    // A higher temperature says that the light was bluer, so the development makes up for it with
    // more red and less blue.
    EXPECT_GT(GetRValue(Shown()), GetRValue(before));
    EXPECT_LT(GetBValue(Shown()), GetBValue(before));

    // Choosing a light redraws the preview at once, without the timer. 2850 is below the light as
    // shot, so red falls.
    ChooseLight(kTungstenLight);
    EXPECT_EQ(Text(kTemperature), "2850");
    EXPECT_LT(GetRValue(Shown()), GetRValue(before));
}

TEST_F(PictureSettingsTest, EachChangeOfTheDevelopmentIsAStepOfUndo) {
    OpenRaw();
    OpenPanel();
    const auto development = [] { return CaptureDevelopValues(); };
    // The changes build on each other: the reset comes last so that there is the tungsten light to
    // leave.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"a typed number", [this] { TypeInto(kExposure, "1"); }},
        {"a slider", [this] { test::Key(Find(kTemperatureSlider), VK_END); }},
        {"a light", [this] { ChooseLight(kTungstenLight); }},
        {"back to neutral", [this] { test::Click(Find(kResetTemperature)); }}};
    for (const auto& [name, change] : changes) {
        const DevelopPreset before = development();
        change();
        const DevelopPreset after = development();
        // Without a real change, the swaps below would compare equal values and prove nothing.
        EXPECT_FALSE(MatchesDevelopValues(before)) << name;
        // A swap exchanges the frame with its snapshot. The first therefore brings back the values
        // before the change and the second those after it, from which the next change starts.
        for (const DevelopPreset& expected : {before, after}) {
            EXPECT_TRUE(SwapFrameSnapshot()) << name;
            EXPECT_EQ(development().exposure, expected.exposure) << name;
            EXPECT_EQ(development().colorTemperature, expected.colorTemperature) << name;
        }
    }
}

TEST_F(PictureSettingsTest, TakesTheOtherFormWithAnotherKindOfPicture) {
    OpenPanel();
    OpenRaw();
    // The panel is already open in its ordinary form; asking for it again after the raw picture
    // has loaded must bring the raw one.
    OpenPanel();
    EXPECT_TRUE(IsWindowVisible(Find(kTint)));
    EXPECT_TRUE(IsWindowVisible(Find(kPresets)));
}

TEST_F(PictureSettingsTest, HasANavigatorWhileThePreviewIsZoomed) {
    OpenPanel();
    EXPECT_EQ(CountTabs(m_panel, kTabs), 2);
    const double width = gCurrentImage.width, height = gCurrentImage.height;
    ZoomPreviewTo({width / 4, height / 4, width / 2, height / 2}, ZoomMargin::kNone);
    // The panel notices zooming only when this timer fires, so the count of tabs is checked after
    // it. The third tab goes again once the whole picture is shown, and the standard page is back
    // in view.
    test::FireTimer(m_panel, kFollowTimer);
    EXPECT_EQ(CountTabs(m_panel, kTabs), 3);
    ZoomPreviewOut();
    test::FireTimer(m_panel, kFollowTimer);
    EXPECT_EQ(CountTabs(m_panel, kTabs), 2);
    EXPECT_TRUE(IsWindowVisible(Find(kExposure)));
}

TEST_F(PictureSettingsTest, NavigatorLeadsWhereItIsClicked) {
    constexpr int kNavigator = dialogs::picture_navigator_page::kPicture;
    // Turns the picture upright, which is why the preview becomes 40 x 60. A navigator that
    // ignored the orientation would lead to the wrong place.
    WritableFrameSource().preview.orientation = {false, false, true};
    SetPreviewSize({40, 60});
    ASSERT_EQ(ShowPreview(), PreviewResult::kDone);
    // Worked out while the whole picture is visible; after zooming, the same preview point would
    // mean another place in the image.
    const DoublePoint wanted = PreviewPointToImage(gFrameSource.preview, {20, 18});
    OpenPanel();
    const double width = gCurrentImage.width, height = gCurrentImage.height;
    // The visible fifth starts around the centre. The wanted point lies 30% from one edge, 20%
    // away from the centre, so the view has to move, yet it still fits into the image without
    // being stopped at the border.
    ZoomPreviewTo({width * 0.4, height * 0.4, width * 0.2, height * 0.2}, ZoomMargin::kNone);
    test::FireTimer(m_panel, kFollowTimer);
    RECT item;
    GetClientRect(Find(kNavigator), &item);
    // The whole height belongs to the upright picture.
    const POINT point{item.right / 2, item.bottom * 18 / 60};
    POINT onScreen = point;
    ClientToScreen(Find(kNavigator), &onScreen);
    test::Script({{onScreen}});  // the button is up at the next look
    test::Click(Find(kNavigator), point);
    // Clears the script so that later looks at the mouse don't use it.
    test::Script({});
    const DoubleRect shown = gFrameSource.preview.VisiblePart();
    // A thirtieth of the image allows for rounding to pixels in the small navigator picture, and
    // is far less than the distance the view has to travel.
    EXPECT_NEAR(shown.x + shown.width / 2, wanted.x, width / 30);
    EXPECT_NEAR(shown.y + shown.height / 2, wanted.y, height / 30);
}

}  // namespace
}  // namespace qm
