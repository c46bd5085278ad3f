/*
 * Draws lines, fills, bitmaps and texts and compares the resulting pixels and sizes with what is
 * expected. Tests without a window mostly use Sheet, a bitmap already selected into its own device
 * context, whose Show turns the pixels into text. PictureTest shows a real dialog and looks at its
 * picture control in two ways: GetPixel reads what was drawn, test::PixelOf what the window shows.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "platform/base/region.h"
#include "platform/dialog.h"
#include "platform/gdi.h"
#include "platform/test.h"

namespace qm {
namespace {

constexpr COLORREF kRed = RGB(255, 0, 0);
constexpr COLORREF kGreen = RGB(0, 200, 0);

// A bitmap to draw on, black at first.
class Sheet {
 public:
    Sheet(int width, int height) : bitmap(CreateBitmap(width, height)), dc(CreateCompatibleDC()) {
        SelectObject(dc, bitmap);
    }
    // The context goes first, while the bitmap selected into it still exists.
    ~Sheet() {
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    // Rows of '#' for white and '.' for black.
    std::string Show() const {
        const BitmapPixels pixels = GetBitmapPixels(bitmap);
        std::string text;
        for (int y = 0; y < pixels.height; ++y) {
            for (int x = 0; x < pixels.width; ++x) {
                // rowStep counts pixels and need not equal the width. The top byte is masked off;
                // any colour other than black gives '#'.
                text += pixels.rows[y * pixels.rowStep + x] & 0xFFFFFF ? '#' : '.';
            }
            text += '\n';
        }
        return text;
    }
    HBITMAP bitmap;
    HDC dc;
};

TEST(Drawing, AnInvertedOutlineInvertsEachCornerOnceAndGoesAway) {
    Sheet sheet(6, 5);
    SetROP2(sheet.dc, R2_NOT);
    // The corners are shared by two lines. Each line leaves out its last pixel, so a corner is
    // inverted once; twice would turn it black again. The closing point is the first corner, which
    // the first line has already drawn.
    const POINT outline[] = {{1, 1}, {4, 1}, {4, 3}, {1, 3}, {1, 1}};
    Polyline(sheet.dc, outline);
    EXPECT_EQ(sheet.Show(), "......\n.####.\n.#..#.\n.####.\n......\n");
    Polyline(sheet.dc, outline);
    EXPECT_EQ(sheet.Show(), "......\n......\n......\n......\n......\n");
}

TEST(Drawing, LinesLeaveOutTheirLastPixel) {
    Sheet sheet(6, 3);
    SetROP2(sheet.dc, R2_NOT);
    MoveToEx(sheet.dc, 1, 1);
    LineTo(sheet.dc, 4, 1);
    EXPECT_EQ(sheet.Show(), "......\n.###..\n......\n");
}

TEST(Drawing, ClipsToARegionWithHoles) {
    Sheet sheet(6, 4);
    // The two parts leave columns 2 and 3 out, and the second covers y from 1 to 3. The fill ends
    // above y = 3, so the last row stays black though the region has a piece of it.
    const RECT parts[] = {{0, 0, 2, 2}, {4, 1, 6, 4}};
    const Region region = Region::FromRects(parts);
    SelectClipRgn(sheet.dc, &region);
    FillRect(sheet.dc, {0, 0, 10, 3}, GetStockBrush(WHITE_BRUSH));
    EXPECT_EQ(sheet.Show(), "##....\n##..##\n....##\n......\n");
}

TEST(Drawing, CopiesWithAMask) {
    // A picture, a mask that is white where the picture is transparent, and a ground.
    Sheet ground(3, 1), picture(3, 1), mask(3, 1);
    FillRect(ground.dc, {0, 0, 3, 1}, GetStockBrush(GRAY_BRUSH));
    SetPixel(picture.dc, 1, 0, kRed);
    SetPixel(mask.dc, 0, 0, RGB(255, 255, 255));
    SetPixel(mask.dc, 2, 0, RGB(255, 255, 255));
    // SRCAND keeps the ground where the mask is white and blackens pixel 1; SRCPAINT then adds the
    // picture, whose black pixels change nothing. The other way round the AND would wipe out the
    // red.
    BitBlt(ground.dc, 0, 0, 3, 1, mask.dc, 0, 0, SRCAND);
    BitBlt(ground.dc, 0, 0, 3, 1, picture.dc, 0, 0, SRCPAINT);
    EXPECT_EQ(GetPixel(ground.dc, 0, 0), RGB(128, 128, 128));
    EXPECT_EQ(GetPixel(ground.dc, 1, 0), kRed);
    EXPECT_EQ(GetPixel(ground.dc, 2, 0), RGB(128, 128, 128));
    EXPECT_EQ(GetPixel(ground.dc, 3, 0), 0xFFFFFFFF);
}

// Blue, green, red; rows of 2 pixels padded to 8 bytes. Upper row red, green; lower row blue,
// white.
constexpr uint8_t kTopDown[] = {0,   0, 255, 0,   200, 0,   0, 0,  //
                                255, 0, 0,   255, 255, 255, 0, 0};
constexpr uint8_t kBottomUp[] = {255, 0, 0,   255, 255, 255, 0, 0,  //
                                 0,   0, 255, 0,   200, 0,   0, 0};

TEST(Drawing, ReadsPackedRowsInBothOrders) {
    for (bool topDown : {true, false}) {
        BITMAPINFOHEADER header{.biWidth = 2, .biHeight = topDown ? -2 : 2, .biBitCount = 24};
        const uint8_t* rows = topDown ? kTopDown : kBottomUp;
        Sheet sheet(4, 4);
        EXPECT_EQ(SetDIBitsToDevice(sheet.dc, 1, 1, 2, 2, 0, 0, &header, rows), 2);
        EXPECT_EQ(GetPixel(sheet.dc, 1, 1), kRed);
        EXPECT_EQ(GetPixel(sheet.dc, 2, 1), kGreen);
        EXPECT_EQ(GetPixel(sheet.dc, 1, 2), RGB(0, 0, 255));
        // Only the lower row, which begins at the picture's y = 1.
        Sheet lower(4, 4);
        // Five rows are asked for, but from y = 1 the picture has one left, and the count returned
        // says so.
        EXPECT_EQ(SetDIBitsToDevice(lower.dc, 0, 0, 2, 5, 0, 1, &header, rows), 1);
        EXPECT_EQ(GetPixel(lower.dc, 0, 0), RGB(0, 0, 255));

        std::vector<uint8_t> back(16);
        Sheet whole(2, 2);
        SetDIBitsToDevice(whole.dc, 0, 0, 2, 2, 0, 0, &header, rows);
        EXPECT_TRUE(GetDIBits(whole.bitmap, header, back));
        // Two pixels take 6 bytes and 2 of padding, which makes 16 for both rows. The padding is
        // compared too, so it must come back as 0.
        EXPECT_TRUE(std::equal(back.begin(), back.end(), rows));
    }
    const BITMAPINFOHEADER bad{.biWidth = 2, .biHeight = 0, .biBitCount = 24};
    EXPECT_EQ(SetDIBitsToDevice(Sheet(1, 1).dc, 0, 0, 1, 1, 0, 0, &bad, kTopDown), 0);
}

TEST(Drawing, ADeletedObjectStaysWhileItIsSelected) {
    Sheet sheet(2, 1);
    const HPEN pen = CreatePen(PS_SOLID, 1, kGreen);
    SelectObject(sheet.dc, pen);
    // The context still holds the pen, so the line below can be drawn with it.
    DeleteObject(pen);
    MoveToEx(sheet.dc, 0, 0);
    LineTo(sheet.dc, 1, 0);
    EXPECT_EQ(GetPixel(sheet.dc, 0, 0), kGreen);
}

TEST(Drawing, TextsGrowWithTheDesktop) {
    const Sheet sheet(8, 8);
    LOGFONT font;
    GetLogFont(GetStockFont(), &font);
    font.lfHeight = -GetPixelsPerInch(sheet.dc);  // an inch
    const HFONT created = CreateFontIndirect(font);
    SelectObject(sheet.dc, created);
    EXPECT_GE(GetTextExtent(sheet.dc, "H").cy, UnitsToPixels({}, 96));
    DeleteObject(created);
}

TEST(Drawing, MeasuresAndFitsTexts) {
    const HDC dc = GetDC(nullptr);
    RECT rect{0, 0, 60, 0};
    const std::string text = "several words that need lines";
    const SIZE line = GetTextExtent(dc, text);
    // DT_CALCRECT draws nothing. It takes the width of 60 as the limit for breaking and writes the
    // size needed back into rect, whose bottom was 0.
    DrawText(dc, text, &rect, DT_CALCRECT | DT_WORDBREAK);
    EXPECT_LE(rect.right, 60 * GetWindowScale(nullptr));
    EXPECT_GE(rect.bottom, 2 * line.cy);
    const std::string fitted = FitText(dc, "/home/anna/pictures/2026/beach.tif", line.cx, true);
    EXPECT_LE(GetTextExtent(dc, fitted).cx, line.cx);
    EXPECT_EQ(fitted.substr(0, 5), "/home");
    EXPECT_EQ(fitted.substr(fitted.size() - 4), ".tif");
    ReleaseDC(nullptr, dc);
}

constexpr const char* kPicture = "dialog 90020 \"Picture\"\n  picture 5 40x30\n  text 6 \"Text\"";

class PictureTest : public testing::Test {
 protected:
    void SetUp() override {
        test::AddTemplate(kPicture);
        m_dialog = CreateDialogParam(90020, nullptr, nullptr);
        ShowWindow(m_dialog, SW_SHOW);
        test::Pump();
        m_picture = GetDlgItem(m_dialog, 5);
    }
    void TearDown() override { DestroyWindow(m_dialog); }
    HWND m_dialog;
    HWND m_picture;
};

TEST_F(PictureTest, KeepsEveryDevicePixelThatWasDrawn) {
    RECT client;
    GetClientRect(m_picture, &client);
    EXPECT_EQ(client.right, 40 * GetWindowScale(m_picture));
    const HDC dc = GetDC(m_picture);
    // Neighbouring pixels differ, so scaling or smoothing between the drawing and the window would
    // blend them and show.
    for (int x = 0; x < client.right; ++x) SetPixel(dc, x, 7, x % 2 ? kRed : kGreen);
    ReleaseDC(m_picture, dc);
    test::Pump();
    for (int x = 0; x < client.right; ++x) {
        ASSERT_EQ(test::PixelOf(m_picture, {x, 7}), x % 2 ? kRed : kGreen) << x;
    }
}

TEST_F(PictureTest, TheOverlayLeavesThePictureUntouched) {
    const HDC dc = GetDC(m_picture);
    FillRect(dc, {0, 0, 40, 30}, GetStockBrush(GRAY_BRUSH));
    const HDC overlay = GetOverlayDC(m_picture);
    FillRect(overlay, {2, 2, 6, 6}, GetStockBrush(WHITE_BRUSH));
    // The window shows both layers, while GetPixel on dc reads the picture below alone.
    EXPECT_EQ(test::PixelOf(m_picture, {3, 3}), RGB(255, 255, 255));
    EXPECT_EQ(test::PixelOf(m_picture, {8, 8}), RGB(128, 128, 128));
    EXPECT_EQ(GetPixel(dc, 3, 3), RGB(128, 128, 128));
    ClearOverlay(m_picture);
    EXPECT_EQ(test::PixelOf(m_picture, {3, 3}), RGB(128, 128, 128));
    ReleaseDC(m_picture, overlay);
    ReleaseDC(m_picture, dc);
}

int gPaints;
RECT gPainted;

TEST_F(PictureTest, PaintsWhatIsInvalidOnce) {
    gPaints = 0;
    SubclassWindow(m_picture, [](HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
        if (message != WM_PAINT) return DefWindowProc(window, message, wParam, lParam);
        PAINTSTRUCT paint;
        const HDC dc = BeginPaint(window, &paint);
        ++gPaints;
        gPainted = paint.rcPaint;
        // Far more than the invalid part is filled, but the context clips to it: (10, 5) turns
        // black and (9, 5) beside it stays white.
        FillRect(dc, {0, 0, 1000, 1000}, GetStockBrush(BLACK_BRUSH));
        EndPaint(window, paint);
        return intptr_t(0);
    });
    const HDC dc = GetDC(m_picture);
    FillRect(dc, {0, 0, 40, 30}, GetStockBrush(WHITE_BRUSH));
    test::Pump();
    // Drawing through GetDC makes nothing invalid and so asks for no WM_PAINT.
    EXPECT_EQ(gPaints, 0);
    const RECT part{10, 5, 20, 15};
    InvalidateRect(m_picture, &part);
    UpdateWindow(m_picture);
    // UpdateWindow has painted at once; the pump must not find the same part invalid again.
    test::Pump();
    EXPECT_EQ(gPaints, 1);
    EXPECT_EQ(gPainted, part);
    EXPECT_EQ(GetPixel(dc, 10, 5), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(dc, 9, 5), RGB(255, 255, 255));
    ReleaseDC(m_picture, dc);
}

// With several threads it could wait for ever for one of them (serial_painting.cpp).
TEST(Drawing, PaintsWithOneThread) {
    // Looks the function up in the default search order of the loaded libraries. The definition
    // that wins must be in libplatform_qt and not in Qt's own library.
    void* const asked = dlsym(RTLD_DEFAULT, "_ZNK11QThreadPool8containsEPK7QThread");
    Dl_info place{};
    ASSERT_TRUE(asked && dladdr(asked, &place));
    EXPECT_NE(std::string(place.dli_fname).find("libplatform_qt"), std::string::npos);
}

}  // namespace
}  // namespace qm
