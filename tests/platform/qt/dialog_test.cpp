/*
 * Runs dialogs from text templates and checks how they take input, hold back their owner, lay out
 * and colour their controls, and clean up. The modal tests go through Ask: it leaves a function to
 * be run once the dialog is up, then blocks in DialogBoxParam until the dialog has ended. NameProc
 * meanwhile records the buttons in gCommands and the text in gName, which can be read after Ask
 * returns. Other tests create a dialog without blocking and destroy it themselves.
 */
#include "platform/dialog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

#include "platform/controls.h"
#include "platform/gdi.h"
#include "platform/test.h"
#include "support/processor_time.h"

namespace qm {
namespace {

constexpr int kName = 90001;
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
// Emptied when a dialog opens and not when it ends, so it can be read afterwards. A second dialog
// with the same procedure empties it too.
std::vector<int> gCommands;

intptr_t NameProc(HWND dialog, unsigned message, uintptr_t wParam, intptr_t lParam) {
    if (message == WM_INITDIALOG) {
        gCommands.clear();
        SetDlgItemText(dialog, 1108, reinterpret_cast<const char*>(lParam));
        return 1;
    }
    // An edit field reports by WM_COMMAND as well, with other codes in the high word; without this
    // test its changes would count as buttons.
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return 0;
    gCommands.push_back(LOWORD(wParam));
    gName = GetDlgItemText(dialog, 1108);
    // The text is read above while the window still exists. With an empty one OK leaves the dialog
    // open, but Cancel closes it whatever the field holds.
    if (LOWORD(wParam) == IDCANCEL || !gName.empty()) EndDialog(dialog, LOWORD(wParam));
    return 1;
}

class DialogTest : public testing::Test {
 protected:
    void SetUp() override { test::AddTemplate(kNameTemplate); }

    // The action has to be left behind first, since DialogBoxParam does not return before the
    // dialog has ended. The action must therefore see to it that the dialog ends, or the test
    // hangs.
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
                      // The line break stands for Enter, which presses the default button.
                      // gCommands thus holds two IDOK, the refused one and the accepted one.
                      test::Type(GetDlgItem(dialog, 1108), "Warm\n");
                  }),
              IDOK);
    EXPECT_EQ(gName, "Warm");
    EXPECT_EQ(gCommands, (std::vector<int>{IDOK, IDOK}));
}

TEST_F(DialogTest, EscapeAndTheCloseBoxCancel) {
    EXPECT_EQ(Ask("a", [](HWND dialog) { test::Type(GetDlgItem(dialog, 1108), "\x1b"); }),
              IDCANCEL);
    EXPECT_EQ(Ask("a", [](HWND dialog) { PostMessage(dialog, WM_CLOSE); }), IDCANCEL);
    EXPECT_EQ(DialogBoxParam(99999, nullptr, NameProc), -1);
}

// Else a question would be answered before anybody has read it.
TEST_F(DialogTest, AKeyThatIsStillHeldAnswersNothing) {
    Ask("a", [](HWND dialog) {
        for (const int key : {VK_RETURN, VK_ESCAPE}) {
            test::HoldKey(GetDlgItem(dialog, 1108), key, true);
            test::ReleaseKey(key);
        }
        EXPECT_TRUE(gCommands.empty());
        test::Key(GetDlgItem(dialog, 1108), VK_RETURN);
    });
    EXPECT_EQ(gCommands, std::vector<int>{IDOK});
}

TEST_F(DialogTest, TabWalksTheTemplateInItsOrder) {
    Ask("a", [](HWND dialog) {
        EXPECT_EQ(GetFocus(), GetDlgItem(dialog, 1108));
        test::Type(GetDlgItem(dialog, 1108), "\t");
        EXPECT_EQ(GetFocus(), GetDlgItem(dialog, IDOK));
        test::Type(GetDlgItem(dialog, IDOK), "\t");
        EXPECT_EQ(GetFocus(), GetDlgItem(dialog, IDCANCEL));
        test::Type(GetDlgItem(dialog, IDCANCEL), "\n");
    });
    EXPECT_EQ(gCommands, std::vector<int>{IDCANCEL});
}

TEST_F(DialogTest, HoldsBackTheOwnerAndReleasesIt) {
    m_owner = CreateDialogParam(kName, nullptr, NameProc, reinterpret_cast<intptr_t>("owner"));
    ShowWindow(m_owner, SW_SHOW);
    Ask("a", [&](HWND dialog) {
        EXPECT_FALSE(IsWindowEnabled(m_owner));
        gCommands.clear();
        // The owner uses NameProc too and its name is not empty, so a click that got through would
        // add IDOK to gCommands.
        test::Click(GetDlgItem(m_owner, IDOK));
        EXPECT_TRUE(gCommands.empty());
        test::Click(GetDlgItem(dialog, IDCANCEL));
    });
    EXPECT_TRUE(IsWindowEnabled(m_owner));
    DestroyWindow(m_owner);
    EXPECT_FALSE(IsWindow(m_owner));
    EXPECT_EQ(SendMessage(m_owner, WM_CLOSE), 0);
}

TEST_F(DialogTest, PagesAreDialogsInsideDialogs) {
    test::AddTemplate("dialog 90003 \"Page\"\n  edit 50\n  button 51 \"Inner\"");
    Ask("a", [](HWND dialog) {
        // The lambda below becomes a plain function pointer and can capture nothing, so the record
        // has to be static. It would keep its content if the test were repeated.
        static std::vector<int> inner;
        inner.clear();
        const DLGPROC proc = [](HWND, unsigned message, uintptr_t wParam, intptr_t) -> intptr_t {
            if (message == WM_COMMAND && HIWORD(wParam) == BN_CLICKED)
                inner.push_back(LOWORD(wParam));
            return 0;
        };
        const HWND page = CreateDialogParam(90003, dialog, proc, 0, true);
        MoveWindow(page, 5, 5, 300, 100);
        ShowWindow(page, SW_SHOW);
        EXPECT_EQ(GetParent(page), dialog);
        EXPECT_EQ(GetDlgItem(dialog, 50), nullptr) << "its controls belong to the page alone";
        test::Click(GetDlgItem(page, 51));
        EXPECT_EQ(inner, std::vector<int>{51});
        // Enter in a page presses the default button of the dialog around it.
        test::Type(GetDlgItem(page, 50), "x\n");
        EXPECT_EQ(GetDlgItemText(page, 50), "x");
    });
    EXPECT_EQ(gCommands, std::vector<int>{IDOK});
}

TEST_F(DialogTest, TabLeadsFromTheTabsToTheShownPageAndThenOn) {
    const DLGPROC proc = [](HWND, unsigned, uintptr_t, intptr_t) -> intptr_t { return 0; };
    test::AddTemplate(
        "dialog 90060 \"Tabs\"\n  button 4 \"Before\"\n  tabs 5\n  button 6 \"After\"");
    test::AddTemplate("dialog 90061 \"Page\"\n  edit 50\n  combo 51 editable\n  check 52 \"C\"");
    const HWND dialog = CreateDialogParam(90060, nullptr, proc);
    // Both pages come after button 6 in the order of creation and share the ids 50 to 52. Tab must
    // still visit them between the tabs and button 6, and pass over the hidden one.
    const HWND pages[] = {CreateDialogParam(90061, dialog, proc, 0, true),
                          CreateDialogParam(90061, dialog, proc, 0, true)};
    for (const HWND page : pages) ShowWindow(page, SW_HIDE);
    SendDlgItemMessage(dialog, 5, TCM_INSERTITEM, 0, "General");
    ShowWindow(dialog, SW_SHOW);
    for (const HWND page : pages) {
        ShowWindow(page, SW_SHOW);
        SetFocus(GetDlgItem(dialog, 4));
        std::vector<int> order;
        for (int i = 0; i < 6; ++i) {
            test::Key(GetFocus(), VK_TAB);
            order.push_back(GetDlgCtrlID(GetFocus()));
        }
        EXPECT_EQ(order, (std::vector<int>{5, 50, 51, 52, 6, 4}));
        ShowWindow(page, SW_HIDE);
    }
    DestroyWindow(dialog);
}

// How far the picture of a button stands out from what is behind it.
int ContrastOf(HWND button) {
    const auto brightness = [&](int x, int y) {
        const COLORREF color = test::PixelOf(button, {x, y});
        return GetRValue(color) + GetGValue(color) + GetBValue(color);
    };
    // The pixel near the corner is taken for the background. Brightness is the sum of three
    // channels, from 0 to 765, and the scan starts 5 pixels in to leave out the edge.
    const int behind = brightness(1, 1);
    int most = 0;
    for (int y = 5; y < 25; ++y) {
        for (int x = 5; x < 25; ++x) most = std::max(most, std::abs(brightness(x, y) - behind));
    }
    return most;
}

TEST_F(DialogTest, GreyedPicturesStandOutLessThanOthersOnEveryDesktop) {
    test::AddTemplate(
        "dialog 90062 \"Tools\"\n  button 5 \"\" flat image=480 30x30\n"
        "  button 6 \"\" flat image=480 30x30 disabled\n  button 7 \"\" flat image=262 30x30");
    for (bool isDark : {false, true}) {
        test::UseDarkDesktop(isDark);
        const HWND dialog = CreateDialogParam(
            90062, nullptr, [](HWND, unsigned, uintptr_t, intptr_t) -> intptr_t { return 0; });
        ShowWindow(dialog, SW_SHOW);
        const int greyed = ContrastOf(GetDlgItem(dialog, 6));
        EXPECT_GT(greyed, 30) << isDark;
        // The same picture is used for 5 and 6. If the enabled one reaches 600, the greyed one
        // must stay below 400, yet above 30 to be seen at all.
        EXPECT_LT(greyed, ContrastOf(GetDlgItem(dialog, 5)) * 2 / 3) << isDark;
        // An icon of lines alone reads like a text.
        EXPECT_GT(ContrastOf(GetDlgItem(dialog, 7)), 400) << isDark;
        DestroyWindow(dialog);
    }
    // The setting outlives the dialogs. The checks above are EXPECTs, which go on after a failure,
    // so this line is still reached.
    test::UseDarkDesktop(false);
}

TEST_F(DialogTest, TheParentChoosesTheColoursOfATextAndNoticesItsClicks) {
    test::AddTemplate(
        "dialog 90004 \"Colours\"\n  text 5 \"MMMMMMMMMM\" notify\n  text 6 \"MMMMMMMMMM\"");
    static int clicks;
    clicks = 0;
    const HWND dialog = CreateDialogParam(
        90004, nullptr, [](HWND, unsigned message, uintptr_t wParam, intptr_t lParam) -> intptr_t {
            if (message == WM_COMMAND) ++clicks;
            // wParam is the device context and lParam the control. Text 6 gets a 0, which leaves
            // its colours as they are; the brush returned for text 5 fills the ground behind its
            // letters.
            if (message != WM_CTLCOLORSTATIC || GetDlgCtrlID(HWND::FromParam(lParam)) != 5)
                return 0;
            SetTextColor(HDC::FromParam(static_cast<intptr_t>(wParam)), RGB(255, 0, 0));
            return GetStockBrush(BLACK_BRUSH).Param();
        });
    ShowWindow(dialog, SW_SHOW);
    test::Pump();
    // Thin letters are darker than the colour that was set.
    const auto isRed = [](COLORREF color) {
        return GetRValue(color) > 99 && GetGValue(color) == 0;
    };
    const auto isBlack = [](COLORREF color) { return color == RGB(0, 0, 0); };
    const auto count = [&](int id, auto isWanted) {
        RECT client;
        GetClientRect(GetDlgItem(dialog, id), &client);
        int found = 0;
        for (int x = 0; x < client.right; ++x) {
            found += isWanted(test::PixelOf(GetDlgItem(dialog, id), {x, client.bottom / 2}));
        }
        return found;
    };
    EXPECT_GT(count(5, isRed), 0);
    EXPECT_GT(count(5, isBlack), 5);
    EXPECT_EQ(count(6, isRed), 0);
    test::Click(GetDlgItem(dialog, 5));
    test::Click(GetDlgItem(dialog, 6));
    EXPECT_EQ(clicks, 1);
    DestroyWindow(dialog);
}

// However a template is written, people find things in the same places.
TEST_F(DialogTest, AllDialogsAreLaidOutAlike) {
    const int id = test::AddTemplate(R"(
dialog 90120 "Look"
  grid 4
    text 101 "Width:"
    edit 102 w=50
    text 103 "Height:"
    edit 104 w=50
    text 105 "Steps:"
    row
      edit 106 w=50
      updown 107 for=106
  group 108 "Tone"
    check 109 "On"
  row
    button 110 "" flat image=60002
    space
    button 2 "Cancel"
    button 1 "OK" default
    button 3 "Reset"
    button 111 "Apply"
)");
    const HWND dialog = CreateDialogParam(id, nullptr, nullptr);
    const auto place = [dialog](int item) {
        RECT rect;
        GetWindowRect(GetDlgItem(dialog, item), &rect);
        return rect;
    };
    // The template writes Cancel, OK, Reset, Apply, yet from left to right the dialog must show
    // the icon, Reset, Apply, OK, Cancel. Each button may touch the next one but not overlap it.
    const int order[] = {110, 3, 111, 1, 2};
    for (size_t i = 1; i < std::size(order); ++i) {
        EXPECT_LE(place(order[i - 1]).right, place(order[i]).left) << order[i];
    }
    const int toField = place(102).left - place(101).right;
    const int toNextPair = place(103).left - place(102).right;
    EXPECT_GE(toField, 0);
    // A label has to stand visibly nearer to its own field than to the one before it: with 6
    // pixels to the field, more than 12 must separate the pairs.
    EXPECT_GT(toNextPair, 2 * toField);
    const RECT field = place(106), arrows = place(107);
    EXPECT_TRUE(arrows.left > field.left && arrows.right <= field.right &&
                arrows.top >= field.top && arrows.bottom <= field.bottom);
    // Four cells fill a row of the grid, so 106 stands right below 102 and this is the gap between
    // two rows. The group must keep a wider one.
    const int toNextRow = place(106).top - place(102).bottom;
    EXPECT_GT(place(108).top - place(106).bottom, toNextRow);
    // An icon has no room for a text beside it, and one that is hidden leaves no gap.
    const RECT icon = place(110);
    EXPECT_LE(icon.right - icon.left, icon.bottom - icon.top + UnitsToPixels(dialog, 4));
    const int reset = place(3).left;
    ShowWindow(dialog, SW_SHOW);
    ShowWindow(GetDlgItem(dialog, 110), SW_HIDE);
    test::Pump();
    EXPECT_LT(place(3).left, reset);
    EXPECT_EQ(test::FindDialogFaults(dialog), std::vector<std::string>());
    DestroyWindow(dialog);
}

TEST_F(DialogTest, HasRoomForTextsThatAreSetWhenItOpens) {
    test::AddTemplate(R"(
dialog 90063 "Question"
  text 5 "" bold wrap w=200
  text 6 "What happens then is told here, in a text that takes more than one line." wrap w=200
)");
    const HWND dialog = CreateDialogParam(
        90063, nullptr, [](HWND window, unsigned message, uintptr_t, intptr_t) -> intptr_t {
            // The right side runs for WM_INITDIALOG alone. The template leaves text 5 empty, so a
            // height measured before this moment would be too small for the text set here.
            return message == WM_INITDIALOG &&
                   SetDlgItemText(window, 5, "A question that takes more than one line as well?");
        });
    ShowWindow(dialog, SW_SHOW);
    test::Pump();
    EXPECT_EQ(test::FindDialogFaults(dialog), std::vector<std::string>());
    DestroyWindow(dialog);
}

TEST_F(DialogTest, EndsWhenItsWindowIsDestroyedFromOutside) {
    Ask("a", [](HWND dialog) { DestroyWindow(dialog); });
    // The quit ends the modal loop but stays pending for the caller, so it can still be found,
    // with its code 3, after Ask has returned.
    Ask("a", [](HWND) { PostQuitMessage(3); });
    EXPECT_TRUE(IsQuitting());
    EXPECT_EQ(TakeQuit(), 3);
}

// Forty controls of all kinds.
std::string BigTemplate() {
    std::string text = "dialog 90002 \"Big\"\n  grid 4\n";
    const char* kinds[] = {"text",  "edit",   "combo", "check",  "button",
                           "radio", "slider", "list",  "picture"};
    // The kinds repeat after nine: 100 is a text, 101 an edit field, 109 a text again. For i = 1
    // the line reads edit 101 "Control 1" h=24.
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
        const double start = test::ProcessorSeconds();
        const HWND dialog = CreateDialogParam(90002, nullptr, nullptr);
        ShowWindow(dialog, SW_SHOW);
        UpdateWindow(dialog);
        test::Pump();
        // The best of ten runs counts, since other load can make a run slower but hardly faster.
        // Destroying the dialog is not part of the time.
        best = std::min(best, (test::ProcessorSeconds() - start) * 1000);
        DestroyWindow(dialog);
    }
    std::printf("40 controls created, shown and painted in %.2f ms\n", best);
    EXPECT_LT(best, 10);
}

long ResidentKilobytes() {
    std::ifstream status("/proc/self/statm");
    long pages = 0;
    // The first number in statm is the total size and the second the resident part, both in pages,
    // so the second reading overwrites the first. The factor below takes a page for 4 KiB.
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
    // The first hundred openings fill whatever is kept for good. After them no handle may be
    // added, and memory may grow by less than 1000 KiB over 1000 openings.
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
