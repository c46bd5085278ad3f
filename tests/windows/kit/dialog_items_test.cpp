/*
 * Checks the helpers that read, write, measure and place the controls of a dialog, and those that
 * place whole windows. Most tests share one small dialog that the fixture builds anew each time
 * from a text template, and they name its controls by the numbers given there. The number 999
 * belongs to none of them and shows what the helpers do without a control. Layout tests work in
 * two stages: a table collects and changes rectangles, and the controls move only when it is
 * applied.
 */
#include "windows/kit/controls/dialog_items.h"

#include <gtest/gtest.h>

#include "engine/base/geometry/rects.h"
#include "engine/base/text/number_text.h"
#include "platform/controls.h"
#include "platform/services.h"
#include "platform/test.h"
#include "windows/kit/controls/combo_boxes.h"
#include "windows/kit/controls/list_boxes.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/free_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

// The order matters: the layout tests rely on field 11 standing one row below field 10, and on the
// list and the text being the lowest.
constexpr const char* kTemplate = R"(
dialog 90102 "Items"
  edit 10 w=100
  edit 11 w=100
  combo 20
  slider 30
  list 40 several
  text 50 "" w=100
)";

class DialogItemsTest : public testing::Test {
 protected:
    void SetUp() override {
        // The dialog is created but not shown; tests that depend on visibility show it themselves.
        m_dialog = CreateDialogParam(test::AddTemplate(kTemplate), nullptr, nullptr);
    }
    void TearDown() override { DestroyWindow(m_dialog); }
    HWND m_dialog;
};

TEST_F(DialogItemsTest, ReadsTypedNumbers) {
    const struct {
        // Comma and point both serve as the decimal sign, but only one of them may occur, so
        // 1,234.5 is invalid. The value 7 is also the fallback passed to ReadNumberField, so the
        // two flags tell a typed 7 from an unreadable or empty field.
        const char* text;
        double value;
        bool isInvalid;
        bool isEmpty;
    } cases[] = {
        {"12,5", 12.5, false, false}, {"-3.25", -3.25, false, false}, {"-", 7, true, false},
        {"1-2", 7, true, false},      {"12x", 7, true, false},        {"", 7, false, true},
        {".5", 0.5, false, false},    {"7,", 7, false, false},        {"0.2.73", 7, true, false},
        {"1,234.5", 7, true, false},  {"1.234,5", 7, true, false},    {".", 7, true, false},
        {"-,", 7, true, false}};
    for (const auto& test : cases) {
        SetItemText(m_dialog, 10, test.text);
        const TypedNumber number = ReadNumberField(m_dialog, 10, 7);
        EXPECT_EQ(number.value, test.value) << test.text;
        EXPECT_EQ(number.isInvalid, test.isInvalid) << test.text;
        EXPECT_EQ(number.isEmpty, test.isEmpty) << test.text;
    }
}

TEST_F(DialogItemsTest, WritesOnlyWhatDiffers) {
    SetItemText(m_dialog, 10, "1.00");
    // At two decimals 1.004 reads 1.00, which the field already shows, so nothing is written and
    // the result is false.
    EXPECT_FALSE(SetItemFloatIfChanged(m_dialog, 10, 1.004F, 2));
    EXPECT_TRUE(SetItemFloatIfChanged(m_dialog, 10, 1.02F, 2));
    EXPECT_EQ(GetItemText(m_dialog, 10), "1.02");
    // A change of the last decimal alone must not pass for a rounding difference.
    EXPECT_TRUE(SetItemFloatIfChanged(m_dialog, 10, 1.03F, 2)) << "a single step";
    for (int step = 0; step < 300; ++step) {
        SetItemFloatIfChanged(m_dialog, 10, static_cast<float>(step) / 100, 2);
        // The values run from 0.00 to 2.99. The field gets a float and the expected text comes
        // from a double, so a float slightly off its decimal value must still give the same
        // digits.
        ASSERT_EQ(GetItemText(m_dialog, 10), FormatDecimal(step / 100.0, 2));
    }
    SetItemText(m_dialog, 10, "abc");
    // UpdateItemInt leaves a text alone that is not a number, while SetItemIntIfChanged writes
    // over it.
    EXPECT_FALSE(UpdateItemInt(m_dialog, 10, 5));
    EXPECT_EQ(GetItemText(m_dialog, 10), "abc");
    EXPECT_TRUE(SetItemIntIfChanged(m_dialog, 10, 5));
    EXPECT_EQ(GetItemText(m_dialog, 10), "5");
    EXPECT_FALSE(SetItemTextIfChanged(m_dialog, 999, "x"));
}

TEST_F(DialogItemsTest, SlidersKnowTheirFraction) {
    EXPECT_EQ(GetTrackbarFraction(m_dialog, 999), 0);
    SetTrackbarRange(m_dialog, 30, -100, 100);
    SetTrackbarFraction(m_dialog, 30, 0.75);
    // Three quarters of the way from -100 to 100 is -100 + 0.75 * 200 = 50.
    EXPECT_EQ(GetTrackbarPos(m_dialog, 30), 50);
    EXPECT_EQ(GetTrackbarFraction(m_dialog, 30), 0.75);
    SetTrackbarFraction(m_dialog, 30, 3);
    // A fraction above 1 stops at the upper end of the range.
    EXPECT_EQ(GetTrackbarPos(m_dialog, 30), 100);
}

TEST_F(DialogItemsTest, FindsSelectedEntries) {
    for (const char* text : {"a", "b", "c"})
        SendDlgItemMessage(m_dialog, 40, LB_ADDSTRING, 0, text);
    SendDlgItemMessage(m_dialog, 40, LB_SETSEL, true, 2);
    // List entries count from 0, so the third entry is 2. A search that starts at 3 is already
    // past the end and finds nothing.
    EXPECT_EQ(FindNextSelectedListItem(m_dialog, 40, 0), 2);
    EXPECT_EQ(FindNextSelectedListItem(m_dialog, 40, 0, true), std::nullopt);
    EXPECT_EQ(FindNextSelectedListItem(m_dialog, 40, 3), std::nullopt);
}

TEST_F(DialogItemsTest, CombosCountFromOne) {
    // Since entries count from one, 0 means that nothing is selected.
    EXPECT_EQ(ComboGetSelection(m_dialog, 20), 0);
    // Fitting the width has to work for a list without entries too.
    FitComboDroppedWidth(m_dialog, 20);
    ComboAddString(m_dialog, 20, "soft");
    ComboAddString(m_dialog, 20, "Soft");
    ComboSetItemData(m_dialog, 20, 2, 42);
    ComboSelect(m_dialog, 20, 1);
    ComboSelect(m_dialog, 20, 0);
    // Selecting 0 changes nothing: the first entry stays selected.
    EXPECT_EQ(ComboGetSelection(m_dialog, 20), 1);
    EXPECT_TRUE(ComboSelectByText(m_dialog, 20, "Soft"));
    // Upper and lower case count, as the two entries differ in nothing else.
    EXPECT_FALSE(ComboSelectByText(m_dialog, 20, "SOFT"));
    EXPECT_EQ(ComboGetSelection(m_dialog, 20), 2);
    EXPECT_TRUE(ComboEnableItemByData(m_dialog, 20, 42, false));
    // A disabled entry cannot be selected by its data until it is enabled again.
    EXPECT_FALSE(ComboSelectByItemData(m_dialog, 20, 42));
    EXPECT_TRUE(ComboEnableItemByData(m_dialog, 20, 42, true));
    EXPECT_TRUE(ComboSelectByItemData(m_dialog, 20, 42));
    // The place given here counts from 0, unlike in the other calls: 1 puts the text between the
    // two entries, where ComboGetItemText finds it as number 2.
    EXPECT_EQ(InsertStringResourceInCombo(m_dialog, 20, 1, 100), 1);
    EXPECT_EQ(InsertStringResourceInCombo(m_dialog, 20, 0, 9999999), -1);
    EXPECT_EQ(ComboGetItemText(m_dialog, 20, 2), "Error");
    // The text that does not exist returned -1 and added no entry, so there are two entries and
    // the inserted one.
    EXPECT_EQ(ComboGetCount(m_dialog, 20), 3);
}

// Both are fields in which a person types over what is proposed.
TEST(EditedTexts, AreReplacedOnceTheyAreSelected) {
    const int id = test::AddTemplate("dialog 90118 \"Name\"\n  edit 10\n  combo 11 editable\n");
    const HWND dialog = CreateDialogParam(id, nullptr, nullptr);
    // The fields can take the focus and typed keys only in a window that is shown.
    ShowWindow(dialog, SW_SHOW);
    for (const int field : {10, 11}) {
        SetItemText(dialog, field, "Proposed");
        FocusItemAndSelect(dialog, field);
        test::Type(GetDlgItem(dialog, field), "Film");
        // Had the proposal not been selected as a whole, parts of it would remain beside the typed
        // text.
        EXPECT_EQ(GetItemText(dialog, field), "Film");
    }
    DestroyWindow(dialog);
}

TEST_F(DialogItemsTest, TextsGetTheWidthThatTheyNeed) {
    const HWND text = GetDlgItem(m_dialog, 50);
    RECT before, after;
    GetItemRect(m_dialog, 50, &before);
    SetItemText(m_dialog, 50, "mmmmmmmmmm");
    ASSERT_TRUE(FitItemWidthToText(m_dialog, 50));
    GetItemRect(m_dialog, 50, &after);
    const int width = after.right - after.left;
    // Only the right edge moves. The width itself depends on the font, so it is taken from the
    // result instead of being written down.
    EXPECT_EQ(after, (RECT{before.left, before.top, before.left + width, before.bottom}));
    // The new width is just enough for the text, so nothing may be cut from it.
    EXPECT_EQ(CompactPathForItem(m_dialog, 50, GetWindowText(text)), "mmmmmmmmmm");
    SetItemText(m_dialog, 50, "mmmmm");
    FitItemWidthToText(m_dialog, 50);
    GetItemRect(m_dialog, 50, &after);
    // Half as many equal letters need half the width, give or take the rounding.
    EXPECT_NEAR(2 * (after.right - after.left), width, 2);
    EXPECT_FALSE(FitItemWidthToText(m_dialog, 999));
}

TEST_F(DialogItemsTest, HiddenControlsStandFarToTheRight) {
    LayoutTable table{10, 11, 20};
    table.CollectControlRects(m_dialog);
    const RECT second = table.GetRect(11), third = table.GetRect(20);
    // The height of a row is measured from one top to the next, which includes the gap between
    // them.
    const int row = second.top - table.GetRect(10).top;
    // This changes only the table: the rows below move up in it, and the dialog stays as it is
    // until Apply.
    table.HideRow({10});
    EXPECT_EQ(table.GetRect(11).top, second.top - row);
    table.Apply(m_dialog);
    EXPECT_TRUE(IsItemOffscreen(GetDlgItem(m_dialog, 10)));
    ShowWindow(m_dialog, SW_SHOW);
    for (const int item : {10, 11}) {
        ShowItemUnlessOffscreen(m_dialog, item, false);
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(m_dialog, item)));
        ShowItemUnlessOffscreen(m_dialog, item, true);
        // Field 10 was moved away with its row, so it stays hidden even when it is asked to show.
        EXPECT_EQ(IsWindowVisible(GetDlgItem(m_dialog, item)), item == 11);
    }
    RECT rect;
    GetItemRect(m_dialog, 11, &rect);
    EXPECT_EQ(rect.top, second.top - row);
    EXPECT_EQ(table.PullUp(20), 0);
    // Reset goes back to the rectangles that were collected, so applying the table again undoes
    // the hidden row.
    table.Reset();
    table.Apply(m_dialog);
    EXPECT_FALSE(IsItemOffscreen(GetDlgItem(m_dialog, 10)));
    GetItemRect(m_dialog, 20, &rect);
    EXPECT_EQ(rect, third);
    table.AdjustRect(10, 5000, 0, 0, 0);
    // Moving the left edge 5000 to the right would put it beyond the right one; the width ends at
    // zero instead of below it.
    EXPECT_EQ(table.GetRect(10).left, table.GetRect(10).right);
}

TEST_F(DialogItemsTest, WindowsFitTheirVisibleControls) {
    RECT before, after;
    GetClientRect(m_dialog, &before);
    // With the two lowest controls away the slider is the lowest one, so the client area must end
    // 10 below it. The width stays, as only the height is fitted.
    HideItemOffscreen(GetDlgItem(m_dialog, 40));
    HideItemOffscreen(GetDlgItem(m_dialog, 50));
    FitWindowToChildren(m_dialog, 10, Fit::kHeight);
    GetClientRect(m_dialog, &after);
    RECT slider;
    GetItemRect(m_dialog, 30, &slider);
    EXPECT_EQ(after.bottom, slider.bottom + 10);
    EXPECT_EQ(after.right, before.right);
}

// Their lowest row has the buttons.
TEST_F(DialogItemsTest, DialogsThatGrowStayOnTheMonitor) {
    MONITORINFO monitor;
    ASSERT_TRUE(GetMonitorInfo(MonitorFromWindow(m_dialog), &monitor));
    const RECT& screen = monitor.rcWork;
    LayoutTable rows = LayoutTable::OfVisibleChildren(m_dialog);
    // Without its two lowest rows the dialog is small at first and can grow later.
    rows.HideRow({40});
    rows.HideRow({50});
    rows.Apply(m_dialog);
    ShowWindow(m_dialog, SW_SHOW);
    FitDialogHeight(m_dialog);
    RECT low, high;
    GetWindowRect(m_dialog, &low);
    // The small dialog now touches the lower edge of the work area, so it has no room to grow
    // downwards.
    MoveWindowToRect(m_dialog,
                     {low.left, screen.bottom - GetRectHeight(low), low.right, screen.bottom});
    rows.Reset();
    rows.Apply(m_dialog);
    FitDialogHeight(m_dialog);
    GetWindowRect(m_dialog, &high);
    EXPECT_GT(GetRectHeight(high), GetRectHeight(low));
    // When the rows come back the dialog has to move up, or its lowest row would lie below the
    // edge.
    EXPECT_LE(high.bottom, screen.bottom);
}

TEST_F(DialogItemsTest, DialogsStandOverTheirOwnerOnItsMonitor) {
    MONITORINFO monitor;
    ASSERT_TRUE(GetMonitorInfo(Monitors().back(), &monitor));
    const RECT& screen = monitor.rcWork;
    // The middle of the owner is 35 pixels from the right edge, so a dialog wider than 70 would
    // stick out if it were simply centred.
    const HWND owner = CreateWindow(
        {.place = {screen.right - 60, screen.top + 50, screen.right - 10, screen.top + 90},
         .style = 0});
    ASSERT_TRUE(CenterWindowOnWindow(m_dialog, owner));
    RECT place;
    GetWindowRect(m_dialog, &place);
    EXPECT_EQ(place.right, GetRoomForWindows(owner).right);
    EXPECT_GE(place.top, screen.top);
    DestroyWindow(owner);
}

TEST(WindowPlaces, DraggedEdgesStayInside) {
    const RECT bounds{0, 0, 100, 100};
    RECT rect{-10, -10, 120, 130};
    // Only the dragged edge is corrected: 120 becomes 100, and the other edges stay outside until
    // the whole rectangle is clamped.
    ClampRectToBounds(rect, bounds, DragHandle::Right);
    EXPECT_EQ(rect, (RECT{-10, -10, 100, 130}));
    ClampRectToBounds(rect, bounds, DragHandle::Whole);
    EXPECT_EQ(rect, (RECT{0, 0, 100, 100}));
    rect = {150, 20, 160, 40};
    ClampRectToBounds(rect, bounds, DragHandle::TopLeft);
    // The left edge stops at 99, one short of the right bound, so that a pixel remains inside. The
    // right edge is not dragged and stays at 160.
    EXPECT_EQ(rect, (RECT{99, 20, 160, 40}));
}

}  // namespace
}  // namespace qm
