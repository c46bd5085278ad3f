/*
 * Checks a colour control made of a field and a bar, and the colour choice behind it. Clicks at
 * places on the screen change the colour, and the marker is then looked for where the click was,
 * so the ways from place to colour and back have to agree. The tests of ColorChoice need no window
 * and compare limits, hues and positions with known numbers.
 */
#include "windows/kit/controls/drawn_color_control.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/dialog.h"
#include "platform/test.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kField = 10, kBar = 11;

class DrawnColorControlTest : public testing::Test {
 protected:
    DrawnColorControlTest() {
        m_window = CreateDialogParam(
            test::AddTemplate(
                "dialog 90910 \"Colour\"\n  row\n    picture 10 200x100\n    picture 11 20x100\n"),
            nullptr, nullptr);
        ShowWindow(m_window, SW_SHOW);
        test::Pump();
    }
    ~DrawnColorControlTest() override { DestroyWindow(m_window); }
    // The control takes places on the screen, as the mouse has them, while the tests name places
    // within an item.
    POINT OnScreen(int item, POINT place) const {
        ClientToScreen(GetDlgItem(m_window, item), &place);
        return place;
    }
    HWND m_window;
};

// The marker lies under the mouse after every click, at every zoom.
TEST_F(DrawnColorControlTest, ShowsTheColourWhereItWasClicked) {
    for (const double gamma : {1.0, 2.0}) {
        DrawnColorControl control;
        control.Attach(m_window, kField, kBar, gamma);
        control.Color().SetRgb({0.3, 0.5, 0.4});
        for (int zoom = 0; zoom <= 4; ++zoom) {
            SCOPED_TRACE(testing::Message() << "gamma " << gamma << ", zoom " << zoom);
            for (const POINT place : {POINT{60, 40}, POINT{100, 60}, POINT{140, 30}}) {
                control.ClickWheel(OnScreen(kField, place));
                EXPECT_TRUE(control.HitWheelMarker(OnScreen(kField, place))) << place.x;
            }
            for (const int y : {40, 50, 60}) {
                control.ClickBar(OnScreen(kBar, {10, y}));
                EXPECT_TRUE(control.HitBarMarker(OnScreen(kBar, {10, y}))) << y;
            }
            control.Draw();
            // Zooming in comes last in the round, so the first round sees the unzoomed field and
            // the fifth four steps of zoom.
            control.Color().ZoomIn();
        }
    }
}

TEST_F(DrawnColorControlTest, KeepsTheHueWhileTheMouseLeavesTheFieldAtItsSide) {
    // The field is 200 wide: 0 and 199 are its outermost columns, -50 and 250 lie beside it.
    for (const int x : {-50, 0, 199, 250}) {
        SCOPED_TRACE(x);
        DrawnColorControl control;
        control.Attach(m_window, kField, kBar, 1);
        control.Color().SetRgb({0.3, 0.5, 0.4});
        control.ClickWheel(OnScreen(kField, {x, 40}));
        const RgbColor chosen = control.Color().Rgb();
        // Clicking again at the same place must not make the colour creep, as it would if each
        // click started from a slightly shifted result of the last.
        for (int i = 0; i < 3; ++i) control.ClickWheel(OnScreen(kField, {x, 40}));
        EXPECT_NEAR(control.Color().Rgb().red, chosen.red, 0.02);
        EXPECT_NEAR(control.Color().Rgb().green, chosen.green, 0.02);
        EXPECT_NEAR(control.Color().Rgb().blue, chosen.blue, 0.02);
    }
}

TEST(ColorChoice, StaysWithinItsLimits) {
    ColorChoice color(2);
    color.SetRgb({2, -1, 0.5});
    // Each channel is clipped by itself: 2 becomes 1 and -1 becomes 0.
    EXPECT_EQ(color.Rgb().red, 1);
    EXPECT_EQ(color.Rgb().green, 0);
    color.SetMinimum({0.2, 0.2, 0.2});
    color.SetMaximum({0.8, 0.9, 0.7});
    for (double hue = 0; hue < 1; hue += 0.13) {
        for (const double lightness : {0.0, 0.4, 1.0}) {
            color.SetHsl(hue, 1, lightness);
            const RgbColor& rgb = color.Rgb();
            EXPECT_GE(std::min({rgb.red, rgb.green, rgb.blue}), 0.2);
            EXPECT_LE(rgb.red, 0.8);
            EXPECT_LE(rgb.green, 0.9);
            EXPECT_LE(rgb.blue, 0.7);
        }
    }
    const RgbColor before = color.Rgb();
    color.SetHsl(std::nan(""), {}, {});
    // Values that are not finite are dropped, not clipped. Clipping would bring green down to its
    // minimum of 0.2, which the comparison of green would notice.
    color.SetRgb({std::numeric_limits<double>::infinity(), 0, 0});
    EXPECT_EQ(color.Rgb().red, before.red);
    EXPECT_EQ(color.Rgb().green, before.green);
}

// Expected colours: colorsys.hls_to_rgb of Python.
TEST(ColorChoice, KnowsHuesAndPlaces) {
    ColorChoice color(2);
    color.SetHsl(0.6, 0.5, 0.4);
    // With saturation 0.5 and lightness 0.4 the largest channel is 0.4 * 1.5 = 0.6 and the
    // smallest 0.8 - 0.6 = 0.2. Hue 0.6 lies between cyan and blue, so green is 0.2 + 0.4 * (4 -
    // 3.6) = 0.36.
    EXPECT_NEAR(color.Rgb().red, 0.2, 1e-6);
    EXPECT_NEAR(color.Rgb().green, 0.36, 1e-6);
    EXPECT_NEAR(color.Rgb().blue, 0.6, 1e-6);
    color.CentreOn({1, 0.3, 0});  // hue 0.05
    // The centre, position 0.5, now has hue 0.05. Hue 0.95 is 0.1 before it round the circle,
    // hence 0.4.
    EXPECT_NEAR(color.HueToPosition(0.95), 0.4, 1e-9);
    EXPECT_NEAR(color.PositionToHue(0.4), 0.95, 1e-9);
    // The choice was made with gamma 2: position 0.5 gives 0.5 * 0.5 = 0.25, and the way back
    // takes the root.
    EXPECT_NEAR(color.PositionToLightness(0.5), 0.25, 1e-9);
    EXPECT_NEAR(color.LightnessToPosition(0.25), 0.5, 1e-9);
}

}  // namespace
}  // namespace qm
