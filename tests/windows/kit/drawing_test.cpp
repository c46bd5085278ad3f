/*
 * Draws into the picture items of a small dialog and reads single pixels back to see what arrived.
 * Each test starts from a new dialog with both pictures filled white, so a pixel of another colour
 * was put there by the test. Small bitmaps of known colours go through the drawing functions, and
 * the corners and edges of the result tell how they were placed, turned and cut off. The preview
 * orientation and the monitor profile outlast a drawing call and are put back afterwards.
 */
#include "windows/kit/drawing/drawing.h"

#include <gtest/gtest.h>

#include <cstring>

#include "engine/base/geometry/rects.h"
#include "engine/color/profile_folders.h"
#include "engine/color/standard_profiles.h"
#include "engine/image/orientation.h"
#include "engine/source/preview_orientation.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/test.h"
#include "windows/kit/controls/menu_buttons.h"
#include "windows/kit/drawing/draw_dib.h"

namespace qm {
namespace {

constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255), kWhite = RGB(255, 255, 255);

class DrawingTest : public testing::Test {
 protected:
    void SetUp() override {
        m_dialog = CreateDialogParam(test::AddTemplate(R"(
dialog 90130 "Drawing"
  picture 10 30x20
  picture 11 20x30
  button 12 "Menu"
)"),
                                     nullptr, nullptr);
        FillItem(m_dialog, 10, kWhite);
        FillItem(m_dialog, 11, kWhite);
    }
    void TearDown() override {
        // The orientation belongs to the program, not to the dialog; left turned, it would turn
        // the pictures of the tests that follow.
        SetPreviewOrientation({});
        DestroyWindow(m_dialog);
    }
    COLORREF At(int item, int x, int y) {
        return test::PixelOf(GetDlgItem(m_dialog, item), {x, y});
    }
    // Red with a blue pixel at its left top.
    static PackedDib Marked(int height, int width) {
        // Marked takes the height first but CreateDib the width: Marked(20, 30) is 30 wide and 20
        // high, just the size of picture 10.
        PackedDib dib = CreateDib({width, height}, 24);
        FillDib(dib, kRed);
        // A pixel of 24 bits is stored as blue, green, red, so setting byte 0 and clearing byte 2
        // turns the first red pixel blue.
        GetDibBits(dib)[0] = 255;
        GetDibBits(dib)[2] = 0;
        return dib;
    }
    HWND m_dialog;
};

TEST_F(DrawingTest, InvertingTwiceRestoresThePicture) {
    const RECT rect{5, 5, 15, 12};
    DrawInvertedRect(m_dialog, 10, rect);
    EXPECT_EQ(At(10, 5, 5), 0U);
    // The right side is drawn on x 15 itself, while the inside stays white: this is an outline
    // that includes the right edge of the rect.
    EXPECT_EQ(At(10, 15, 8), 0U);
    EXPECT_EQ(At(10, 8, 8), kWhite);
    DrawInvertedRect(m_dialog, 10, rect);
    for (int x = 0; x < 20; ++x) EXPECT_EQ(At(10, x, 5), kWhite) << x;
}

TEST_F(DrawingTest, MasksLetThePictureBelowThrough) {
    const HBITMAP picture = CreateBitmap(4, 1), mask = CreateBitmap(4, 1);
    // Bitmap pixels have red in the high byte, whereas a COLORREF has it in the low one; 0xFF0000
    // here is read back as kRed.
    for (int x = 0; x < 4; ++x) GetBitmapPixels(picture).rows[x] = 0xFF0000;
    // White in the mask keeps the picture out. Drawn from 2, 3, pixel 1 falls on x 3, where the
    // white of the item remains.
    GetBitmapPixels(mask).rows[1] = 0xFFFFFF;
    DrawMaskedBitmap(DrawingContext(GetDlgItem(m_dialog, 10)), picture, mask, {2, 3});
    EXPECT_EQ(At(10, 2, 3), kRed);
    EXPECT_EQ(At(10, 3, 3), kWhite);
    EXPECT_EQ(At(10, 4, 3), kRed);
    DeleteObject(picture);
    DeleteObject(mask);
}

TEST_F(DrawingTest, SunkenFramesHaveTheirShadowAtTheLeftTop) {
    FillItem(m_dialog, 10, kRed);
    DrawSunkenRect(m_dialog, 10, {2, 3, 12, 9});
    const COLORREF shadow = GetSysColor(COLOR_BTNSHADOW), light = GetSysColor(COLOR_BTNHIGHLIGHT);
    // Here right and bottom lie outside the frame: for 2, 3, 12, 9 the light sides are at x 11 and
    // y 8. The second line of places checks that the pixels just outside and the inside keep their
    // red.
    const struct {
        int x, y;
        COLORREF color;
    } places[] = {{2, 5, shadow}, {6, 3, shadow}, {11, 5, light}, {6, 8, light},
                  {1, 5, kRed},   {6, 5, kRed},   {12, 5, kRed},  {6, 9, kRed}};
    for (const auto& [x, y, color] : places) EXPECT_EQ(At(10, x, y), color) << x << ", " << y;
}

TEST_F(DrawingTest, TransparentBitmapsLeaveOutTheirKeyColour) {
    const HBITMAP picture = CreateBitmap(2, 1);
    GetBitmapPixels(picture).rows[0] = 0xFF0000;
    GetBitmapPixels(picture).rows[1] = 0x00FF00;
    AlphaBlendBitmap(DrawingContext(GetDlgItem(m_dialog, 10)), picture, {4, 2}, 128, 0x00FF00);
    EXPECT_EQ(GetRValue(At(10, 4, 2)), 255);
    // Red at 128 of 255 over white leaves 255 * 127 / 255 = 127 of the green, while the red
    // channel is 255 in both. The second pixel equals the key colour and is left out.
    EXPECT_NEAR(GetGValue(At(10, 4, 2)), 127, 1);
    EXPECT_EQ(At(10, 5, 2), kWhite);
    DeleteObject(picture);
}

TEST_F(DrawingTest, BitmapsFillAVisibleItem) {
    constexpr int kPicture = 246;  // 16 x 16, transparent at its edges
    const auto drawn = [this] {
        RECT area;
        DrawStretchedBitmapResource(m_dialog, 10, kPicture);
        for (int y = 0; y < 20; ++y)
            for (int x = 0; x < 30; ++x) {
                // Grows the area by each pixel that is no longer white, so the result is the
                // smallest rect around what was drawn.
                if (At(10, x, y) != kWhite) area = JoinRects(area, {x, y, x + 1, y + 1});
            }
        return area;
    };
    EXPECT_EQ(drawn(), RECT());
    ShowWindow(m_dialog, SW_SHOW);
    test::Pump();
    const RECT area = drawn();
    // The bitmap is 16 wide, so more than 18 drawn columns show that it was stretched to the item.
    EXPECT_GT(area.right - area.left, 18);
    EXPECT_GT(area.bottom - area.top, 10);
}

TEST_F(DrawingTest, ItemsHaveVariantsOfTheWindowsFont) {
    const auto fontOf = [this](int item) {
        LOGFONT font;
        GetLogFont(HFONT::FromParam(SendMessage(GetDlgItem(m_dialog, item), WM_GETFONT)), &font);
        return font;
    };
    const LOGFONT plain = fontOf(12);
    // CreateItemFont also puts the font into the item, as WM_GETFONT shows, but the caller has to
    // delete it.
    const HFONT bold = CreateItemFont(m_dialog, 12, {.bold = true});
    EXPECT_EQ(fontOf(12).lfWeight, 700);
    EXPECT_EQ(fontOf(12).lfHeight, plain.lfHeight);
    EXPECT_EQ(fontOf(12).lfFaceName, plain.lfFaceName);
    const HFONT large = CreateItemFont(m_dialog, 12, {.points = 36, .italic = true});
    // The item still had the bold font when the italic one was made, and its weight must not be
    // carried over.
    EXPECT_LT(fontOf(12).lfWeight, 700);
    EXPECT_TRUE(fontOf(12).lfItalic);
    // 36 points are half an inch, for example 48 pixels at 96 per inch. A negative lfHeight means
    // the height of the characters without the leading above them.
    EXPECT_EQ(fontOf(12).lfHeight, -GetPixelsPerInch(DrawingContext(m_dialog)) / 2);
    DeleteObject(bold);
    DeleteObject(large);
}

TEST_F(DrawingTest, BitmapsOfThePreviewAreTurnedAsThePersonChose) {
    const PackedDib dib = Marked(20, 30);
    DrawDib(dib, m_dialog, 10);
    EXPECT_EQ(At(10, 0, 0), kBlue);
    SetPreviewOrientation({.mirrorH = true});
    DrawDib(dib, m_dialog, 10);
    EXPECT_EQ(At(10, 29, 0), kBlue);
    EXPECT_EQ(At(10, 0, 0), kRed);
    // Turned clockwise the first pixel is at the right top.
    SetPreviewOrientation({.rotation = 1});
    // Turned clockwise, the pixel x, y of the 30 x 20 picture goes to 19 - y, x. The rect, given
    // in the unturned picture, covers x 0 to 4 and y 0 to 3, which become y 0 to 4 and x 16 to 19;
    // the pixels beside them stay white.
    DrawDibRect(dib, m_dialog, 11, {0, 0, 5, 4});
    EXPECT_EQ(At(11, 19, 0), kBlue);
    EXPECT_EQ(At(11, 16, 4), kRed);
    EXPECT_EQ(At(11, 15, 0), kWhite);
    EXPECT_EQ(At(11, 19, 5), kWhite);
}

TEST_F(DrawingTest, PicturesKeepTheirProportions) {
    // The width limits the first picture: 52 wide makes 26 high, with (52 - 26) / 2 = 13 above it.
    // The second would be 51 / 1000 of a pixel high and is kept at one.
    EXPECT_EQ(FitPictureInRect({200, 100}, {0, 0, 52, 52}), (RECT{0, 13, 52, 39}));
    EXPECT_EQ(FitPictureInRect({1000, 1}, {0, 0, 51, 51}), (RECT{0, 25, 51, 26}));
}

TEST_F(DrawingTest, MenuButtonsRememberWhatWasChosen) {
    CreateMenuButton(m_dialog, 12);
    AppendMenu(GetMenuButtonMenu(m_dialog, 12), MF_STRING, 300, "Soft");
    EXPECT_EQ(GetMenuItemText(GetMenuButtonMenu(m_dialog, 12), 1), "Soft");
    test::AnswerMenu(300);
    EXPECT_TRUE(TrackMenuButton(m_dialog, 12));
    // An answer of 0 closes the menu without a choice; the button reports false and keeps the 300
    // chosen before.
    test::AnswerMenu(0);
    EXPECT_FALSE(TrackMenuButton(m_dialog, 12));
    EXPECT_EQ(GetMenuButtonSelection(m_dialog, 12), 300);
    SetMenuButtonSelection(m_dialog, 12, 301);
    EXPECT_EQ(GetMenuButtonSelection(m_dialog, 12), 301);
    SetMenuButtonTitle(m_dialog, 12, "Softness");
    EXPECT_EQ(GetMenuButtonTitle(m_dialog, 12), "Softness");
    DestroyMenuButton(m_dialog, 12);
    EXPECT_EQ(GetMenuButtonTitle(m_dialog, 12), "");
    EXPECT_FALSE(TrackMenuButton(m_dialog, 12));
}

// A monitor with strong colours would show them too colourful.
TEST_F(DrawingTest, ThumbnailsHaveTheColoursOfTheMonitor) {
    const PackedDib picture = Marked(10, 10);
    const HDC dc = GetDC(GetDlgItem(m_dialog, 10));
    const auto draw = [&] {
        DrawThumbnail(dc, picture, {0, 0, 10, 10}, {});
        return At(10, 5, 5);
    };
    EXPECT_EQ(draw(), kRed);
    // The profile is in use until it is set again, so {} below brings back plain drawing for this
    // test and those after it.
    SetMonitorProfile(GetStandardProfile(StandardSpace::kWideRgb));
    EXPECT_NEAR(GetRValue(draw()), 219, 1);  // as much of its red as sRGB's has
    SetMonitorProfile({});
    EXPECT_EQ(draw(), kRed);
    ReleaseDC(GetDlgItem(m_dialog, 10), dc);
}

TEST_F(DrawingTest, PicturesOfOtherOrientationsFitIntoTheirPlace) {
    // Twice as wide as high; a quarter turn clockwise puts the blue corner at the right top.
    const PackedDib picture = Marked(10, 20);
    const HDC dc = GetDC(GetDlgItem(m_dialog, 10));
    // The 20 x 10 picture becomes 10 x 20 and is centred in a place 20 wide: it starts at 5 + (20
    // - 10) / 2 = 10 and ends before 20.
    DrawOrientedDib(dc, picture, {0, 0, 20, 10}, {5, 0, 25, 20}, {.swapAxes = true});
    EXPECT_EQ(At(10, 9, 5), kWhite);
    EXPECT_EQ(At(10, 10, 5), kRed);
    EXPECT_EQ(At(10, 19, 0), kBlue);
    EXPECT_EQ(At(10, 19, 19), kRed);
    EXPECT_EQ(At(10, 20, 5), kWhite);
    const PackedDib turned =
        OrientDib(picture, {0, 0, 20, 10}, {.mirrorX = true, .swapAxes = true});
    const PackedDib back = OrientDib(turned, GetDibRect(turned),
                                     InverseOrientation({.mirrorX = true, .swapAxes = true}));
    // A row has 20 * 3 = 60 bytes, already a multiple of 4 and so without padding; 10 rows make
    // the 600 bytes compared.
    EXPECT_EQ(std::memcmp(GetDibBits(back), GetDibBits(picture), 600), 0);
    ReleaseDC(GetDlgItem(m_dialog, 10), dc);
}

}  // namespace
}  // namespace qm
