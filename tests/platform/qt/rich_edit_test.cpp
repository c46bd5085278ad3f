/*
 * Checks that formatted text comes out alike whether it is measured, drawn on a bitmap or shown in
 * the editor control, and that the editor changes what is selected. The drawing tests paint on
 * white and look for the rectangle of dark pixels, so they compare places and not the shapes of
 * letters. The editor tests open a dialog from a small template, send messages to its control and
 * read the text back. Bitmaps and dialogs are freed by the test that made them.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/rich_text.h"
#include "platform/test.h"

namespace qm {
namespace {

RichText Sample() {
    const RichFormat plain{.face = "DejaVu Sans", .points = 9};
    RichFormat bold = plain;
    bold.bold = true;
    return {{{RichAlign::kLeft,
              {{"The quick brown fox jumps over ", plain}, {"the lazy dog", bold}, {".", plain}}},
             {RichAlign::kRight, {{"", plain}}}}};
}

// Columns and rows that have ink.
RECT InkOf(HBITMAP bitmap) {
    const BitmapPixels pixels = GetBitmapPixels(bitmap);
    // The rectangle starts inside out, so the first dark pixel sets all four sides. Without ink,
    // left and top stay at the size of the bitmap, and right and bottom at 0.
    RECT ink{pixels.width, pixels.height, 0, 0};
    for (int y = 0; y < pixels.height; ++y) {
        for (int x = 0; x < pixels.width; ++x) {
            if ((pixels.rows[y * pixels.rowStep + x] & 0xFF) > 128) continue;
            ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                   std::max(ink.bottom, y + 1)};
        }
    }
    return ink;
}

// The sheet is painted white before use, because InkOf takes whatever is dark for text. The caller
// owns both objects and deletes the DC before the bitmap that is selected into it.
HBITMAP Paper(int width, int height, HDC& dc) {
    const HBITMAP bitmap = CreateBitmap(width, height);
    dc = CreateCompatibleDC();
    SelectObject(dc, bitmap);
    FillRect(dc, {0, 0, width, height}, GetStockBrush(WHITE_BRUSH));
    return bitmap;
}

// A person sees on the screen where the lines of the print will break, also while typing.
TEST(RichTexts, LinesBreakAtTheSamePlacesAtEverySizeAndInTheEditor) {
    test::AddTemplate("dialog 90051 \"Text\"\n  richedit 5 300x300");
    const HWND dialog = CreateDialogParam(90051, nullptr, nullptr);
    ShowWindow(dialog, SW_SHOW);
    const HWND edit = GetDlgItem(dialog, 5);
    RichText text = Sample();
    // The last paragraph is empty: it would add height but no ink, and the two couldn't be
    // compared.
    text.paragraphs.pop_back();
    for (double width = 50; width < 150; width += 3.7) {
        const double height = MeasureRichText(text, width).height;
        for (const double zoom : {0.45, 1.0, 1.7}) {
            HDC dc;
            const HBITMAP bitmap = Paper(300, 300, dc);
            DrawRichText(dc, {0, 0, 300, 300}, text, zoom, 0, {}, width);
            // At zoom 1.7 the tolerance is 8.5 pixels, half of a line of 17. That allows for the
            // gap below the letters, but not for a line more or less.
            const int lineHeight = static_cast<int>(10 * zoom);
            EXPECT_NEAR(InkOf(bitmap).bottom, height * zoom, lineHeight * 0.5) << width;
            DeleteDC(dc);
            DeleteObject(bitmap);
            SetRichText(edit, text, zoom, width);
            // The text has 44 characters, so 1000 puts the caret behind the last one, and its
            // bottom tells where the last line ends.
            SendMessage(edit, EM_SETSEL, 1000, 1000);
            EXPECT_NEAR(GetRichCaret(edit).bottom, height * zoom, 2 * GetWindowScale(edit))
                << width << " " << zoom;
        }
    }
    DestroyWindow(dialog);
}

TEST(RichTexts, AreDrawnTurnedAboutAPoint) {
    const RichText text{{{RichAlign::kLeft, {{"IIIIIIIIII", {.face = "DejaVu Sans"}}}}}};
    RECT ink[2];
    for (int turned = 0; turned < 2; ++turned) {
        HDC dc;
        const HBITMAP bitmap = Paper(200, 200, dc);
        EXPECT_TRUE(DrawRichText(dc, {100, 100, 200, 120}, text, 1, turned * 90, {100, 100}));
        ink[turned] = InkOf(bitmap);
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    // What ran to the right of the point now runs down, to its left.
    EXPECT_GT(ink[0].right - ink[0].left, 2 * (ink[0].bottom - ink[0].top));
    EXPECT_NEAR(ink[1].top, ink[0].left, 1);
    EXPECT_NEAR(ink[1].bottom, ink[0].right, 1);
    // A point at (100 + a, 100 + b) goes to (100 - b, 100 + a). Ink that began at y = 103 thus
    // ends at x = 97, and 200 - 97 is 103 again.
    EXPECT_NEAR(200 - ink[1].right, ink[0].top, 1);
}

TEST(RichTexts, TheEditorFormatsWhatIsSelected) {
    test::AddTemplate("dialog 90050 \"Text\"\n  richedit 5 200x80\n  edit 6");
    // Static, so that the window procedure can reach it without a capture.
    static std::vector<int> codes;
    const HWND dialog = CreateDialogParam(
        90050, nullptr, [](HWND, unsigned message, uintptr_t wParam, intptr_t) -> intptr_t {
            if (message == WM_COMMAND && LOWORD(wParam) == 5) codes.push_back(HIWORD(wParam));
            return 0;
        });
    ShowWindow(dialog, SW_SHOW);
    const HWND edit = GetDlgItem(dialog, 5);
    SetRichText(edit, Sample(), 1.5);
    EXPECT_EQ(GetRichText(edit), Sample());
    SendMessage(edit, EM_SETSEL, 4, 9);
    EXPECT_FALSE(GetRichSelection(edit).format.bold);
    codes.clear();
    // The first argument names the one part to change. The other fields of the format hold
    // defaults here, which must not reach the text.
    FormatRichSelection(edit, RichPart::kBold, {.bold = true});
    FormatRichSelection(edit, RichPart::kPoints, {.points = 20});
    FormatRichSelection(edit, RichPart::kColor, {.color = RGB(200, 0, 0)});
    AlignRichSelection(edit, RichAlign::kCenter);
    EXPECT_NE(std::find(codes.begin(), codes.end(), EN_CHANGE), codes.end());

    RichText expected = Sample();
    RichParagraph& first = expected.paragraphs[0];
    first.align = RichAlign::kCenter;
    const RichFormat plain = first.runs[0].format;
    // Characters 4 to 8, "quick", become a run of their own. The old first run is shortened while
    // it still has index 0; the insertion then moves it to third place.
    first.runs[0].text = " brown fox jumps over ";
    RichFormat changed{.face = plain.face, .points = 20, .bold = true, .color = RGB(200, 0, 0)};
    first.runs.insert(first.runs.begin(), {{"The ", plain}, {"quick", changed}});
    EXPECT_EQ(GetRichText(edit), expected);
    SendMessage(edit, EM_SETSEL, 0, 9);
    EXPECT_TRUE(GetRichSelection(edit).format.bold) << "a part is bold";

    codes.clear();
    // Replaces the nine selected characters, "The quick". The line break counts as one character,
    // so the first nine now end with "brown".
    test::Type(edit, "A\nB");
    EXPECT_NE(std::find(codes.begin(), codes.end(), EN_SELCHANGE), codes.end());
    EXPECT_EQ(GetWindowText(edit).substr(0, 9), "A\nB brown");
    DestroyWindow(dialog);
}

}  // namespace
}  // namespace qm
