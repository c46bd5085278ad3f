/*
 * Opens the program's alerts, warnings and notices and checks their answers, layout and texts.
 * These dialogs return only once they are closed, so each test first hands WhenModal an act that
 * presses or types in the dialog, and then opens it. Message boxes of the desktop are answered
 * through AnswerAlert instead, and their text is read back afterwards. The language and the alert
 * windows are shared by all tests, so the fixture sets them back after each one.
 */
#include "windows/kit/notices/alert_dialogs.h"

#include <gtest/gtest.h>

#include <set>

#include "dialogs/alert.h"
#include "dialogs/warning.h"
#include "engine/settings/session_stores.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "platform/test.h"
#include "support/temp_folder.h"
#include "support/windows/dialog_input.h"

namespace qm {
using namespace dialogs::alert;
namespace {

class AlertDialogsTest : public testing::Test {
 protected:
    void SetUp() override { InstallAlertWindows(); }
    void TearDown() override {
        // One test goes through all languages, and others compare English button texts.
        SetLanguage("en");
        InstallAlertSink(nullptr);
    }

    // Presses a button of the program's own alert.
    static int Ask(AlertButtons buttons, std::function<void(HWND)> act) {
        // The act has to be armed before the alert opens, because RunCustomAlert does not return
        // until the act has closed it.
        test::WhenModal(std::move(act));
        return RunCustomAlert(0, AlertIcon::Question, "Replace it?", "", buttons);
    }
    static std::function<void(HWND)> Press(int item) {
        // The item is captured by value, as the act runs after Press has returned.
        return [item](HWND dialog) { test::ClickItem(dialog, item); };
    }
    static void Escape(HWND dialog) { test::Type(GetDlgItem(dialog, kFirstButton), "\x1b"); }
};

TEST_F(AlertDialogsTest, AnswersCountTheButtons) {
    EXPECT_EQ(Ask(AlertButtons::NewCancelOverlap, Press(kFirstButton)), 1);
    EXPECT_EQ(Ask(AlertButtons::NewCancelOverlap, Press(IDCANCEL)), 2);
    EXPECT_EQ(Ask(AlertButtons::NewCancelOverlap, Press(kThirdButton)), 3);
    // Escape gives 2 even where OK is the only button, so a caller that compares with 1 does not
    // take it for a yes.
    EXPECT_EQ(Ask(AlertButtons::Ok, Escape), 2);
    EXPECT_EQ(Ask(AlertButtons::YesNo, Escape), 2);
}

// The place on the screen differs from the count: Cancel answers 2 but stands to the right of the
// button that answers 3.
TEST_F(AlertDialogsTest, CancelComesLast) {
    for (const AlertButtons buttons : {AlertButtons::YesCancelNo, AlertButtons::NewCancelOverlap}) {
        Ask(buttons, [](HWND dialog) {
            RECT first, third, cancel;
            GetWindowRect(GetDlgItem(dialog, kFirstButton), &first);
            GetWindowRect(GetDlgItem(dialog, kThirdButton), &third);
            GetWindowRect(GetDlgItem(dialog, IDCANCEL), &cancel);
            EXPECT_EQ(GetDlgItemText(dialog, IDCANCEL), "Cancel");
            EXPECT_LE(first.right, third.left);
            EXPECT_LE(third.right, cancel.left);
            // The act has to close the dialog itself, or Ask would not return.
            Escape(dialog);
        });
    }
}

TEST_F(AlertDialogsTest, StayOnTheScreenWithLongFileNames) {
    test::WhenModal([](HWND dialog) {
        RECT text;
        GetWindowRect(GetDlgItem(dialog, kText), &text);
        EXPECT_GT(text.bottom - text.top, 50);  // three lines at least
        Escape(dialog);
    });
    // The name is one word of 255 letters with no space to break at, so the height of the text
    // shows whether it was wrapped.
    RunCustomAlert(0, AlertIcon::Question, "Delete it?\n" + std::string(255, 'n'), "",
                   AlertButtons::YesNo);
}

// A question may come while somebody types, and takes the key that was meant for another window.
TEST_F(AlertDialogsTest, EnterAndEscapeLoseNothing) {
    const struct {
        AlertButtons buttons;
        // The answers that give something up, counted as Ask returns them. With CancelReplace,
        // Cancel is 1 and Replace is 2, so 2 is the one that neither key may give.
        std::set<int> losing;
    } kinds[] = {{AlertButtons::Ok, {}},
                 {AlertButtons::OkCancel, {1}},
                 {AlertButtons::YesNo, {1}},
                 {AlertButtons::NewCancelOverlap, {3}},
                 {AlertButtons::YesCancelNo, {3}},
                 {AlertButtons::RetryCancel, {1}},
                 {AlertButtons::CancelReplace, {2}}};
    // Enter goes to whatever has the focus as the dialog opens, so this also checks which button
    // starts with it.
    const auto enter = [](HWND) { test::Type(GetFocus(), "\n"); };
    for (const auto& [buttons, losing] : kinds) {
        EXPECT_FALSE(losing.contains(Ask(buttons, enter))) << static_cast<int>(buttons);
        EXPECT_FALSE(losing.contains(Ask(buttons, Escape))) << static_cast<int>(buttons);
    }
    // A lambda and a static function have different types, so both are wrapped to stand in one
    // list.
    for (const auto& key : {std::function<void(HWND)>(enter), std::function<void(HWND)>(Escape)}) {
        bool checked = false;
        test::WhenModal(key);
        EXPECT_FALSE(RunWarningDialog(nullptr, {.messageId = 702, .canCancel = true}, checked));
    }
}

TEST_F(AlertDialogsTest, AnswersHaveTheirOwnButtons) {
    const auto press = [](const char* text) {
        return [text](HWND dialog) {
            // The button is found by its text, because the item that carries a text differs
            // between the kinds. If no text matches, nothing is pressed.
            for (int item : {kFirstButton, kThirdButton, IDCANCEL}) {
                if (GetDlgItemText(dialog, item) == text) return test::ClickItem(dialog, item);
            }
        };
    };
    // Here Cancel answers 1, unlike in NewCancelOverlap, where it answers 2.
    EXPECT_EQ(Ask(AlertButtons::CancelReplace, press("Cancel")), 1);
    EXPECT_EQ(Ask(AlertButtons::CancelReplace, press("Replace")), 2);
}

TEST_F(AlertDialogsTest, MessagesAreBoxesOfTheDesktop) {
    test::AnswerAlert(IDYES);
    EXPECT_EQ(ShowAlert(100, 162, AlertButtons::YesNo), kAlertYes);
    EXPECT_EQ(test::LastAlert(), LoadString(162));
    test::AnswerAlert(IDNO);
    EXPECT_EQ(ShowAlert(100, 162, AlertButtons::YesNo), kAlertNo);
    // The answer prepared last was IDNO, yet an alert with its default buttons reports OK.
    EXPECT_EQ(ShowAlert(100, 162), kAlertOk);
    constexpr int kNoText = 9999999;
    EXPECT_EQ(ShowAlertFromStrings(100, 162, 0, kNoText, 100), kAlertOk);
    // The texts are joined in order. Zero and a number without a string add nothing between 162
    // and 100.
    EXPECT_EQ(test::LastAlert(), LoadString(162) + LoadString(100));
}

TEST_F(AlertDialogsTest, FitTheirTextsInEveryLanguage) {
    const std::string longText =
        "The colour profile of the image could not be read, so that the colours of the preview and "
        "of the finished image may differ from what was seen before.";
    for (const std::string& language : Languages()) {
        SetLanguage(language);
        const auto look = [&](HWND dialog) {
            // Faults are reported without ending the test, so one run lists them for all dialogs
            // and languages.
            for (const std::string& fault : test::FindDialogFaults(dialog)) {
                ADD_FAILURE() << GetDialogId(dialog) << " in " << language << ": " << fault;
            }
            Escape(dialog);
            // A dialog that Escape leaves open would hold up the loop for good. The message is
            // posted, so it is handled after this act has returned.
            if (IsWindow(dialog)) PostMessage(dialog, WM_CLOSE);
        };
        for (const std::string& text : {std::string("Done."), longText}) {
            // The cast takes the kinds to be numbered 0 to 6 without a gap; a kind added beyond
            // that needs a higher limit here.
            for (int buttons = 0; buttons <= 6; ++buttons) {
                test::WhenModal(look);
                // Odd kinds get a long second text and even ones none, which with both first texts
                // makes 14 alerts for each language.
                RunCustomAlert(0, AlertIcon::Error, text, buttons % 2 ? longText : "",
                               static_cast<AlertButtons>(buttons));
            }
        }
        bool checked = false;
        // The four differ in size, title, check box and Cancel button, as each of these changes
        // the layout.
        for (const Warning& warning :
             {Warning{.messageId = 184, .large = true, .isNarrow = true},
              Warning{.messageId = 195, .titleId = 194, .large = true, .canCancel = true},
              Warning{.messageId = 162, .checkBoxId = kNoCheckBox, .canCancel = true},
              Warning{.messageId = 702}}) {
            test::WhenModal(look);
            RunWarningDialog(nullptr, warning, checked);
        }
        test::WhenModal(look);
        RunBatchEndDialog(nullptr, checked);
        // A notice is not modal: the call returns its window at once, and the test has to destroy
        // it.
        const HWND notice = ShowPopupNotice(nullptr, 184, {100, 100, 200, 120});
        EXPECT_EQ(test::FindDialogFaults(notice), std::vector<std::string>());
        DestroyWindow(notice);
    }
}

TEST_F(AlertDialogsTest, LeaveNothingBehind) {
    const auto showSome = [](int times) {
        for (int i = 0; i < times; ++i) {
            Ask(AlertButtons::YesCancelNo, Press(kThirdButton));
            bool checked = false;
            test::WhenModal(Press(IDOK));
            RunWarningDialog(nullptr, {.messageId = 195, .titleId = 194, .large = true}, checked);
        }
    };
    // Two rounds come before the count, so that whatever is made once and then kept is already in
    // it. The hundred rounds after it may not add a single handle.
    showSome(2);
    const int handles = test::LiveHandles();
    showSome(100);
    EXPECT_EQ(test::LiveHandles(), handles);
}

TEST_F(AlertDialogsTest, WarningsAnswerAndRememberTheirBox) {
    bool checked = false;
    test::WhenModal(Escape);
    // Without a Cancel button Escape counts as agreement; with one, the next call returns false.
    EXPECT_TRUE(RunWarningDialog(nullptr, {.messageId = 702}, checked));
    test::WhenModal([](HWND dialog) {
        test::ClickItem(dialog, dialogs::warning::kDontShowAgain);
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_FALSE(RunWarningDialog(nullptr, {.messageId = 702, .canCancel = true}, checked));
    // The tick is handed back even though the dialog was cancelled.
    EXPECT_TRUE(checked);
}

TEST_F(AlertDialogsTest, NoticesComeUntilTheirBoxIsTicked) {
    const test::TempFolder folder;
    ASSERT_TRUE(gPreferenceFile.Open(folder.File("store")));
    int shown = 0;
    const auto close = [&shown](bool tick) {
        // The act runs after close has returned, so tick is copied, while shown is a reference to
        // the test's own counter.
        test::WhenModal([&shown, tick](HWND dialog) {
            ++shown;
            if (tick) test::ClickItem(dialog, dialogs::warning::kDontShowAgain);
            test::ClickItem(dialog, IDOK);
        });
    };
    close(false);
    EXPECT_FALSE(ShowPrescanFocusNotice());
    close(true);
    EXPECT_TRUE(ShowPrescanFocusNotice());
    // No act is armed for this third call: the notice must answer true without opening, which
    // leaves the count at 2.
    EXPECT_TRUE(ShowPrescanFocusNotice());
    EXPECT_EQ(shown, 2);
    // The folder goes away at the end of the test, so the file in it is closed first.
    gPreferenceFile.Close();
}

}  // namespace
}  // namespace qm
