/*
 * Moves the mouse over a dialog's controls, fires the help timer by hand and reads the text that
 * reaches the help line in a separate main window. Tooltips are asked for directly at a point, and
 * news, variants and overrides are set through free functions whose state lies outside the dialog.
 * The fixture therefore creates and registers the main window before it opens the panel, and puts
 * the shared settings back afterwards. The last test needs no dialog: it takes saved dialog
 * positions through a store file and back.
 */
#include "windows/kit/notices/help_texts.h"

#include <gtest/gtest.h>

#include "dialogs/auto_options.h"
#include "dialogs/contrast.h"
#include "engine/settings/session_stores.h"
#include "platform/dialog.h"
#include "platform/front.h"
#include "platform/resources.h"
#include "platform/test.h"
#include "support/temp_folder.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/dialog_places.h"

namespace qm {
namespace {

namespace auto_options = dialogs::auto_options;

// The tests rely on kWithoutText being a control of this dialog that has no help text, so that
// pointing at it can empty the line.
constexpr int kContrast = dialogs::contrast::kDialog, kOk = 1, kCancel = 2, kWithoutText = 1648;

class Panel : public DialogPanelBase {
 public:
    Panel() : DialogPanelBase(nullptr, kContrast) {}
};

class HelpTextsTest : public testing::Test {
 protected:
    // HelpLine() reads kHelpLineItem from this window, so the template's single text item has to
    // carry that id.
    void SetUp() override {
        m_main = CreateDialogParam(
            test::AddTemplate("dialog 90140 \"Main\"\n  text 1214 \"\" w=300\n"), nullptr, nullptr);
        SetPreviewWindow(m_main);
        m_panel.Open();
        SetActiveWindow(m_panel.Window());
        test::Pump();
    }
    // The variant and the override would outlast the test, so the identity function and an empty
    // override bring the plain texts back.
    void TearDown() override {
        SetHelpVariant(kContrast, [](int control) { return control; });
        SetHelpOverride({});
        SetPreviewWindow(nullptr);
        DestroyWindow(m_main);
    }
    // Points 3 pixels inside the control's upper left corner and fires the timer at once, so that
    // no test has to wait for it.
    void PutCursorOn(int control) {
        RECT rect;
        GetWindowRect(GetDlgItem(m_panel.Window(), control), &rect);
        test::MoveCursor({rect.left + 3, rect.top + 3});
        test::FireTimer(m_panel.Window(), kHelpLineTimer);
    }
    std::string HelpLine() { return GetDlgItemText(m_main, kHelpLineItem); }

    HWND m_main;
    Panel m_panel;
};

TEST_F(HelpTextsTest, ShowWhatIsUnderTheMouse) {
    PutCursorOn(kOk);
    EXPECT_EQ(HelpLine(), "Keep changes");
    EXPECT_EQ(test::TipAt(GetDlgItem(m_panel.Window(), kOk), {3, 3}), "Keep changes");
    PutCursorOn(kWithoutText);
    EXPECT_EQ(HelpLine(), "");
}

TEST_F(HelpTextsTest, TooltipsCanBelongToAPart) {
    const HWND dialog = m_panel.Window(), ok = GetDlgItem(dialog, kOk);
    RemoveItemTooltip(dialog, kOk);
    EXPECT_EQ(test::TipAt(ok, {3, 3}), "");
    // The tip now covers x from 10 up to 20 within the button: a point at x = 3 misses it and one
    // at x = 12 finds it.
    AddItemTooltipInRect(dialog, kOk, {10, 0, 20, 20});
    EXPECT_EQ(test::TipAt(ok, {3, 3}), "");
    EXPECT_EQ(test::TipAt(ok, {12, 3}), "Keep changes");
    RemoveItemTooltip(dialog, kOk);
    EXPECT_EQ(test::TipAt(ok, {12, 3}), "");
    // Removing the tip of one item leaves those of its neighbours; only RemoveDialogTooltips()
    // takes this one too.
    EXPECT_NE(test::TipAt(GetDlgItem(dialog, kCancel), {3, 3}), "");
    RemoveDialogTooltips(dialog);
    EXPECT_EQ(test::TipAt(GetDlgItem(dialog, kCancel), {3, 3}), "");
}

TEST_F(HelpTextsTest, PagesTellAboutTheirOwnControls) {
    class Page : public DialogPanelBase {
     public:
        explicit Page(HWND dialog) : DialogPanelBase(dialog, auto_options::kDialog) {}
    };
    Page page(m_panel.Window());
    ASSERT_TRUE(page.OpenAsPage());
    ShowWindow(page.Window(), SW_SHOW);
    RECT rect;
    GetWindowRect(GetDlgItem(page.Window(), auto_options::kHighlightThreshold), &rect);
    test::MoveCursor({rect.left + 3, rect.top + 3});
    // Page and panel both get timer messages while the cursor rests on a control of the page.
    // Whichever comes last, the panel mustn't replace the page's text with one of its own or with
    // nothing.
    for (const HWND window : {page.Window(), m_panel.Window(), page.Window(), m_panel.Window()}) {
        test::FireTimer(window, kHelpLineTimer);
        EXPECT_EQ(HelpLine(), LoadString(60430));
    }
}

TEST_F(HelpTextsTest, DependOnTheStateOfTheDialog) {
    // OK borrows the text of Cancel here, so pointing at OK gives string 32003, which the news
    // test below gets from Cancel itself.
    SetHelpVariant(kContrast, [](int control) { return control == kOk ? kCancel : control; });
    PutCursorOn(kOk);
    EXPECT_EQ(HelpLine(), LoadString(32003));
    // A hidden control has no tooltip text, even when it is asked for by its own id.
    ShowWindow(GetDlgItem(m_panel.Window(), kCancel), SW_HIDE);
    EXPECT_EQ(GetTooltipText(kContrast, m_panel.Window(), kCancel).text, "");
    // The override wins over the variant, which is still set. The flag beside the text makes the
    // line take the warning color.
    SetHelpOverride([] { return HelpText{"Press Return", true}; });
    PutCursorOn(kOk);
    EXPECT_EQ(HelpLine(), "Press Return");
    EXPECT_EQ(GetHelpLineColor(), GetWarningColor());
}

// News give way only to a control whose text differs from the one shown before them. OK, pointed
// at before the news, and a control without text both leave them; Cancel replaces them, and from
// then on a control without text empties the line as usual.
TEST_F(HelpTextsTest, NewsStayUntilTheMouseComesToAnotherText) {
    PutCursorOn(kOk);
    ShowNews("Written");
    EXPECT_EQ(HelpLine(), "Written");
    PutCursorOn(kOk);  // the button that was pressed for it
    EXPECT_EQ(HelpLine(), "Written");
    PutCursorOn(kWithoutText);
    EXPECT_EQ(HelpLine(), "Written");
    PutCursorOn(kCancel);
    EXPECT_EQ(HelpLine(), LoadString(32003));
    PutCursorOn(kWithoutText);
    EXPECT_EQ(HelpLine(), "");
    EXPECT_EQ(LatestNews(), "Written");

    ShowNews("Written again");
    // Emptying the line directly ends the news as well: LatestNews() forgets them, whereas above
    // it still had them after the mouse had moved on.
    SetHelpLine("");
    PutCursorOn(kWithoutText);
    EXPECT_EQ(HelpLine(), "");
    EXPECT_EQ(LatestNews(), "");
}

TEST(DialogPlaces, LieOnScreensThatExist) {
    const test::TempFolder folder;
    ASSERT_TRUE(gPreferenceFile.Open(folder.File("store")));
    LoadDialogPositions();
    EXPECT_EQ(gDialogPositions[0], (POINT{282, 10}));
    EXPECT_EQ(gDialogPositions[1], (POINT{10, 10}));
    // Positions are corrected when they are loaded, each coordinate by itself: {100000, 50} comes
    // back as {10, 50} and {50, -3000} as {50, 10}, while {60, 70} stays.
    WritableDialogPositions()[1] = {100000, 50};
    WritableDialogPositions()[2] = {50, -3000};
    WritableDialogPositions()[3] = {60, 70};
    // Where nobody knows where windows stand, the places of another desktop stay.
    const WINDOWPOS moved{.x = 1, .y = 2};
    test::HideWindowPlaces(true);
    RememberDialogPlace(DialogPlace::kOptions, moved);
    test::HideWindowPlaces(false);
    RememberDialogPlace(DialogPlace::kHistogram, moved);
    EXPECT_EQ(gDialogPositions[4], (POINT{1, 2}));
    ASSERT_TRUE(SaveDialogPositions(gPreferenceFile));
    LoadDialogPositions();
    EXPECT_EQ(gDialogPositions[1], (POINT{10, 50}));
    EXPECT_EQ(gDialogPositions[2], (POINT{50, 10}));
    EXPECT_EQ(gDialogPositions[3], (POINT{60, 70}));
    gPreferenceFile.Close();
}

}  // namespace
}  // namespace qm
