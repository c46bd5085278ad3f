/*
 * Ties an edit field and a slider to one number and checks how typing, sliding and changes from
 * elsewhere act on it. Open() builds the dialog and attaches the field, Forward() passes the
 * dialog's commands on to NumberFields, and Slide() reports slider moves by hand. The value itself
 * lives in the fixture and is reached through callbacks. Correct() then tells which field had to
 * be put right, or 0.
 */
#include "windows/kit/controls/number_fields.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/windows/dialog_input.h"
#include "windows/kit/controls/dialog_items.h"

namespace qm {
namespace {

constexpr int kDialog = 90112, kEdit = 1201, kSlider = 1200;
constexpr const char* kTemplate = R"(
dialog 90112 "Numbers"
  slider 1200 w=120
  edit 1201 w=60
)";

// One field in a dialog of its own.
class NumberFieldsTest : public testing::Test {
 protected:
    // The field is a copy, so a test gives only its range and options, while the ids and the
    // access to m_value are filled in here.
    void Open(NumberField field) {
        test::AddTemplate(kTemplate);
        m_dialog = CreateDialogParam(kDialog, nullptr, Forward, reinterpret_cast<intptr_t>(this));
        ShowWindow(m_dialog, SW_SHOW);
        field.edit = kEdit;
        field.slider = kSlider;
        field.value = [this] { return m_value; };
        field.setValue = [this](double value) { m_value = value; };
        // Showing again after a change lets the slider follow what was typed and the text follow
        // the slider.
        m_fields.Attach(m_dialog, {field}, {.changed = [this](bool) { m_fields.Show(); }});
        m_fields.Show();
    }
    void TearDown() override { DestroyWindow(m_dialog); }

    void Slide(int position) {
        SetTrackbarPos(m_dialog, kSlider, position);
        // Setting the position from code isn't reported as a person's move would be, so the end of
        // the movement is passed on here.
        m_fields.HandleScroll(kSlider, TB_ENDTRACK);
    }
    void Type(const char* text) { test::TypeInto(m_dialog, kEdit, text); }
    std::string Shown() const { return GetItemText(m_dialog, kEdit); }

    HWND m_dialog;
    NumberFields m_fields;
    double m_value = 0;

 private:
    // Keeps the fixture, which comes as lParam of WM_INITDIALOG, in the dialog's user data, so
    // that later commands find its m_fields.
    static intptr_t Forward(HWND dialog, unsigned message, uintptr_t wParam, intptr_t lParam) {
        if (message == WM_INITDIALOG) SetWindowLongPtr(dialog, DWL_USER, lParam);
        auto* test = reinterpret_cast<NumberFieldsTest*>(GetWindowLongPtr(dialog, DWL_USER));
        if (message != WM_COMMAND || !test || !test->m_dialog) return 0;
        return test->m_fields.HandleCommand(LOWORD(wParam), HIWORD(wParam));
    }
};

TEST_F(NumberFieldsTest, SlidersGoInStepsAndKeepWhatLiesBetween) {
    m_value = 35;
    Open({.smallest = -100, .largest = 100, .sliderStep = 2});
    // With steps of 2 no slider position stands for 35, as 17 is 34 and 18 is 36. A slider that
    // ends where it was must leave the value alone. Position -50 then means -50 * 2 = -100.
    Slide(GetTrackbarPos(m_dialog, kSlider));
    EXPECT_EQ(m_value, 35);
    Slide(-50);
    EXPECT_EQ(m_value, -100);
    EXPECT_EQ(Shown(), "-100");
}

TEST_F(NumberFieldsTest, ScaledSlidersAreFinerWhereValuesAreSmall) {
    // The first list holds slider positions, the second their values, with straight lines between
    // them. Position 80 is a quarter of the way from 75 to 95, so 200 + 50 = 250. Back again, 150
    // lies halfway between 50 and 75, and 62.5 is rounded to 63.
    Open({.largest = 500, .sliderScale = {{0, 50, 75, 95, 100}, {0, 100, 200, 400, 500}}});
    for (const auto& [position, value] : {std::pair{25, 50}, {80, 250}, {100, 500}}) {
        Slide(position);
        EXPECT_EQ(m_value, value);
    }
    Type("150");
    EXPECT_EQ(GetTrackbarPos(m_dialog, kSlider), 63);
}

TEST_F(NumberFieldsTest, MoreCanBeTypedThanAScaleShows) {
    // The slider covers only -50 to 50, but the field takes up to 3000. Sliding far below the
    // start stops at the scale's own end, -50, and not at the smallest value.
    Open({.smallest = -3000, .largest = 3000, .sliderScale = {{0, 100}, {-50, 50}}});
    Type("200");
    EXPECT_EQ(m_value, 200);
    Slide(GetTrackbarPos(m_dialog, kSlider));
    EXPECT_EQ(m_value, 200) << "it wasn't moved";
    Slide(-1000);
    EXPECT_EQ(m_value, -50);
}

TEST_F(NumberFieldsTest, LimitsFollowOtherValues) {
    double shadow = 200;
    // The limits are asked for anew with each change. With shadow at 200 the least value is 220,
    // so sliding to 100 gives 220; with 50 it is 70, so typing 60 stores 70, and Correct() brings
    // the text into line.
    Open({.largest = 255, .limits = [&] { return NumberRange{shadow + 20, 255}; }});
    Slide(100);
    EXPECT_EQ(m_value, 220);
    shadow = 50;
    Type("100");
    EXPECT_EQ(m_value, 100);
    Type("60");
    EXPECT_EQ(m_value, 70);
    EXPECT_EQ(m_fields.Correct(), kEdit);
    EXPECT_EQ(Shown(), "70");
}

TEST_F(NumberFieldsTest, AnEmptyFieldMayStandForZero) {
    Open({.smallest = -999, .largest = 999, .emptyIsZero = true});
    EXPECT_EQ(Shown(), "");
    Type("-3");
    EXPECT_EQ(m_value, -3);
    // The first key leaves a lone minus sign, the second nothing, and here nothing counts as 0
    // without needing correction.
    test::Key(GetDlgItem(m_dialog, kEdit), VK_BACK);
    test::Key(GetDlgItem(m_dialog, kEdit), VK_BACK);
    EXPECT_EQ(m_value, 0);
    EXPECT_EQ(m_fields.Correct(), 0);
}

TEST_F(NumberFieldsTest, AnEmptiedFieldShowsItsValueAgainWhenThePersonGoesOn) {
    m_value = 30;
    Open({});
    Type("4");
    test::Key(GetDlgItem(m_dialog, kEdit), VK_BACK);
    // Without emptyIsZero the value stays 4 while the field is empty. Show() mustn't write it back
    // under the person's hands; only leaving the field does.
    m_fields.Show();
    EXPECT_EQ(Shown(), "");
    SetFocus(GetDlgItem(m_dialog, kSlider));
    EXPECT_EQ(Shown(), "4");
}

TEST_F(NumberFieldsTest, AWrongNumberGoesWhenTheValueIsSetElsewhere) {
    Open({});
    Type("300");
    m_value = 7;
    // Ends the protection of half-typed text, so that Show() may replace the 300 by the new value.
    m_fields.EndTyping();
    m_fields.Show();
    EXPECT_EQ(Shown(), "7");
    EXPECT_EQ(m_fields.Correct(), 0);
}

// What the settings made of a number shows in the end.
TEST_F(NumberFieldsTest, ShowsWhatASettingHasRounded) {
    Open({});
    // This setter drops the fraction and the changed callback shows nothing, so the text still
    // says 12.6 when the value is already 12. Correct() finds the difference, writes 12 and names
    // the field.
    m_fields.Attach(m_dialog,
                    {{.edit = kEdit,
                      .value = [this] { return m_value; },
                      .setValue = [this](double value) { m_value = static_cast<int>(value); }}},
                    {.changed = [](bool) {}});
    Type("12.6");
    EXPECT_EQ(Shown(), "12.6");
    EXPECT_EQ(m_fields.Correct(), kEdit);
    EXPECT_EQ(Shown(), "12");
}

TEST_F(NumberFieldsTest, ACoarseSettingShowsItsStepWhenThePersonGoesOn) {
    Open({.decimals = 2, .isCoarse = true});
    m_fields.Attach(m_dialog,
                    {{.edit = kEdit,
                      .decimals = 2,
                      .value = [this] { return m_value * 0.0606; },
                      .setValue = [this](double value) { m_value = std::round(value / 0.0606); },
                      .isCoarse = true}},
                    {.changed = [](bool) {}});
    Type("1");
    // For a coarse field the gap between 1 and 1.03 is no mistake, unlike in the test above; the
    // real step appears once the focus moves on.
    EXPECT_EQ(m_fields.Correct(), 0);
    EXPECT_EQ(Shown(), "1");
    SetFocus(GetDlgItem(m_dialog, kSlider));
    EXPECT_EQ(Shown(), "1.03");
}

}  // namespace
}  // namespace qm
