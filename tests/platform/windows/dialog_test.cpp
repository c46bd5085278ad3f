/*
 * Runs dialogs made from text templates through their whole life: opening, typing, tab order,
 * closing, blocking the owner, and the cost in time and memory. A modal dialog keeps its caller
 * waiting, so Ask hands over the actions first and then opens it. NameProc leaves its traces in
 * two globals, the name and the list of clicked buttons, which the tests read afterwards. Opening
 * a dialog with NameProc clears the list, the owner's opening included.
 */
#include "platform/dialog.h"

#include <gtest/gtest.h>

#include <chrono>
#include <fstream>

#include "platform/controls.h"
#include "platform/test.h"

namespace qm {
namespace {

constexpr int kName = 90001;
// The numbers 1 and 2 are IDOK and IDCANCEL, which the tests and NameProc rely on.
constexpr const char* kNameTemplate = R"(
dialog 90001 "Name"
  text 1227 "Name of the new preset:"
  edit 1108 w=240
  row
    space
    button 1 "OK" default
    button 2 "Cancel"
)";

// Takes a name; an empty one is not accepted.
std::string gName;
std::vector<int> gCommands;

// Receives the first text of the field through lParam when the dialog opens. A click on Cancel
// ends the dialog in any case, another button only when the field isn't empty; the id of the
// button becomes the result of DialogBoxParam.
intptr_t NameProc(HWND dialog, unsigned message, uintptr_t wParam, intptr_t lParam) {
    if (message == WM_INITDIALOG) {
        gCommands.clear();
        SetDlgItemText(dialog, 1108, reinterpret_cast<const char*>(lParam));
        return 1;
    }
    // The field sends WM_COMMAND too. Without the test for a click, typing would be recorded as a
    // command and could end the dialog.
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return 0;
    gCommands.push_back(LOWORD(wParam));
    gName = GetDlgItemText(dialog, 1108);
    if (LOWORD(wParam) == IDCANCEL || !gName.empty()) EndDialog(dialog, LOWORD(wParam));
    return 1;
}

class DialogTest : public testing::Test {
 protected:
    void SetUp() override { test::AddTemplate(kNameTemplate); }

    intptr_t Ask(const char* name, std::function<void(HWND)> act) {
        test::WhenModal(std::move(act));
        return DialogBoxParam(kName, m_owner, NameProc, reinterpret_cast<intptr_t>(name));
    }
    HWND m_owner;
};

TEST_F(DialogTest, RefusesAnEmptyNameAndTakesTheNextOne) {
    EXPECT_EQ(Ask("Soft",
                  [](HWND dialog) {
                      EXPECT_EQ(GetDlgItemText(dialog, 1108), "Soft");
                      SetDlgItemText(dialog, 1108, "");
                      test::Click(GetDlgItem(dialog, IDOK));
                      EXPECT_TRUE(IsWindow(dialog));
                      test::Type(GetDlgItem(dialog, 1108), "Warm\n");
                  }),
              IDOK);
    EXPECT_EQ(gName, "Warm");
    // The first OK met an empty field and left the dialog open. The second came from the Enter
    // key, which presses the default button.
    EXPECT_EQ(gCommands, (std::vector<int>{IDOK, IDOK}));
}

TEST_F(DialogTest, EscapeAndTheCloseBoxCancel) {
    EXPECT_EQ(Ask("a", [](HWND dialog) { test::Type(GetDlgItem(dialog, 1108), "\x1b"); }),
              IDCANCEL);
    EXPECT_EQ(Ask("a", [](HWND dialog) { PostMessage(dialog, WM_CLOSE); }), IDCANCEL);
    // There is no template with this number, and -1 can't be mistaken for a button.
    EXPECT_EQ(DialogBoxParam(99999, nullptr, NameProc), -1);
}

TEST_F(DialogTest, TabWalksTheTemplateInItsOrder) {
    Ask("a", [](HWND dialog) {
        EXPECT_EQ(GetFocus(), GetDlgItem(dialog, 1108));
        test::Type(GetDlgItem(dialog, 1108), "\t");
        EXPECT_EQ(GetFocus(), GetDlgItem(dialog, IDOK));
        test::Type(GetDlgItem(dialog, IDOK), "\t");
        EXPECT_EQ(GetFocus(), GetDlgItem(dialog, IDCANCEL));
        // Enter presses the button that has the focus, here Cancel, and not the default one.
        test::Type(GetDlgItem(dialog, IDCANCEL), "\n");
    });
    EXPECT_EQ(gCommands, std::vector<int>{IDCANCEL});
}

TEST_F(DialogTest, HoldsBackTheOwnerAndReleasesIt) {
    m_owner = CreateDialogParam(kName, nullptr, NameProc, reinterpret_cast<intptr_t>("owner"));
    ShowWindow(m_owner, SW_SHOW);
    Ask("a", [&](HWND dialog) {
        EXPECT_FALSE(IsWindowEnabled(m_owner));
        // The owner uses NameProc as well, so a click that got through to it would show up in this
        // list.
        gCommands.clear();
        test::Click(GetDlgItem(m_owner, IDOK));
        EXPECT_TRUE(gCommands.empty());
        test::Click(GetDlgItem(dialog, IDCANCEL));
    });
    EXPECT_TRUE(IsWindowEnabled(m_owner));
    DestroyWindow(m_owner);
    EXPECT_FALSE(IsWindow(m_owner));
    // A handle may outlive its window: messages to it do nothing and give 0.
    EXPECT_EQ(SendMessage(m_owner, WM_CLOSE), 0);
}

TEST_F(DialogTest, EndsWhenItsWindowIsDestroyedFromOutside) {
    // EndDialog isn't called in either case, and yet the modal loop has to return, or the test
    // would hang.
    Ask("a", [](HWND dialog) { DestroyWindow(dialog); });
    Ask("a", [](HWND) { PostQuitMessage(3); });
    // The dialog's loop ends because of the quit but leaves it pending, so that an outer loop
    // would learn of it and of its code.
    EXPECT_TRUE(IsQuitting());
    EXPECT_EQ(TakeQuit(), 3);
}

// Forty controls of all kinds.
std::string BigTemplate() {
    std::string text = "dialog 90002 \"Big\"\n  grid 4\n";
    const char* kinds[] = {"text",  "edit",   "combo", "check",  "button",
                           "radio", "slider", "list",  "picture"};
    // The nine kinds take turns, so each occurs four or five times, with ids from 100 to 139.
    for (int i = 0; i < 40; ++i) {
        text += "    " + std::string(kinds[i % 9]) + " " + std::to_string(100 + i) + " \"Control " +
                std::to_string(i) + "\" h=24\n";
    }
    return text;
}

TEST_F(DialogTest, OpensFortyControlsWithinTenMilliseconds) {
    test::AddTemplate(BigTemplate().c_str());
    double best = 1e9;
    for (int i = 0; i < 10; ++i) {
        const auto start = std::chrono::steady_clock::now();
        const HWND dialog = CreateDialogParam(90002, nullptr, nullptr);
        ShowWindow(dialog, SW_SHOW);
        UpdateWindow(dialog);
        test::Pump();
        const std::chrono::duration<double, std::milli> time =
            std::chrono::steady_clock::now() - start;
        // The best of ten counts, because other work on the machine can only make a round slower.
        // Destroying the window isn't timed.
        best = std::min(best, time.count());
        DestroyWindow(dialog);
    }
    RecordProperty("milliseconds", std::to_string(best));
    std::printf("40 controls created, shown and painted in %.2f ms\n", best);
    EXPECT_LT(best, 10);
}

long ResidentKilobytes() {
    std::ifstream status("/proc/self/statm");
    long pages = 0;
    // The second number in the file is the memory in use, so the first, the whole address space,
    // is read and overwritten. Pages are taken as 4 KiB.
    status >> pages >> pages;
    return pages * 4;
}

TEST_F(DialogTest, LeavesNothingBehindAfterAThousandOpenings) {
    test::AddTemplate(BigTemplate().c_str());
    const auto open = [](int times) {
        for (int i = 0; i < times; ++i) {
            const HWND dialog = CreateDialogParam(90002, nullptr, nullptr);
            SendMessage(GetDlgItem(dialog, 100), WM_GETFONT);
            ShowWindow(dialog, SW_SHOW);
            test::Pump();
            DestroyWindow(dialog);
        }
    };
    // The first hundred rounds fill caches that stay. What grows after them is lost with each
    // opening: the handles may not grow at all, and the memory by less than 1 KiB for each dialog.
    open(100);
    const int handles = test::LiveHandles();
    const long memory = ResidentKilobytes();
    open(1000);
    EXPECT_EQ(test::LiveHandles(), handles);
    std::printf("memory grew by %ld KiB\n", ResidentKilobytes() - memory);
    EXPECT_LT(ResidentKilobytes() - memory, 1000);
}

}  // namespace
}  // namespace qm
