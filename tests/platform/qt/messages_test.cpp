/*
 * Sends clicks, keys, timers and posted commands to dialogs and checks which messages reach their
 * procedures, and in which order. The fixture opens a dialog whose procedure notes what it is told
 * in gSeen; a test acts, lets test::Pump empty the queue where needed, and compares the notes.
 * Procedures of subclasses and hooks are lambdas without captures, so whatever they share with a
 * test lies in globals or statics. Several tests look at input that arrives while the program
 * polls the mouse or is busy, which must wait and keep its order.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <new>
#include <stdexcept>

#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/failures.h"
#include "platform/menu.h"
#include "platform/test.h"
#include "platform/test_waiting.h"

namespace qm {
namespace {

constexpr const char* kTemplate = R"(
dialog 90010 "Messages"
  row
    edit 10 w=100
    text 11 "Static"
    picture 12 100x60
    button 13 "Push" disabled
  row
    button 1 "OK" default
  combo 14 w=60
)";

// What the dialog was told, in order.
struct Seen {
    unsigned message;
    int id;
    POINT point;
};
std::vector<Seen> gSeen;

// Notes commands, left button messages and timers. Changes of focus also come as commands and are
// left out, because they would upset the counts that the tests expect. For a timer the id is its
// number; for the mouse it is wParam, the state of keys and buttons, so tests look at the message
// and the point instead.
intptr_t Proc(HWND, unsigned message, uintptr_t wParam, intptr_t lParam) {
    if (message == WM_INITDIALOG) return 1;
    const bool isFocus = HIWORD(wParam) == EN_SETFOCUS || HIWORD(wParam) == EN_KILLFOCUS;
    if (message == WM_COMMAND && !isFocus) gSeen.push_back({message, LOWORD(wParam), {}});
    if (message == WM_LBUTTONDOWN || message == WM_LBUTTONUP || message == WM_TIMER) {
        gSeen.push_back({message, static_cast<int>(wParam), PointOf(lParam)});
    }
    return 0;
}

class MessagesTest : public testing::Test {
 protected:
    void SetUp() override {
        test::AddTemplate(kTemplate);
        m_dialog = CreateDialogParam(90010, nullptr, Proc);
        ShowWindow(m_dialog, SW_SHOW);
        test::Pump();
        // Opening the dialog may already have caused messages; the notes start empty for the test
        // itself.
        gSeen.clear();
    }
    // The script and the held keys belong to the test layer, not to the dialog, and would last
    // into the next test.
    void TearDown() override {
        test::Script({});
        test::KeysDown({});
        DestroyWindow(m_dialog);
    }
    HWND Item(int id) const { return GetDlgItem(m_dialog, id); }
    HWND m_dialog;
};

int gFailures = 0;

TEST_F(MessagesTest, FailuresOfAPersonsCommandsAreTold) {
    // The handler counts first and then throws itself, so the test also shows that a failure while
    // telling of a failure doesn't get out of test::Pump or test::Click.
    InstallFailureHandler([](const std::exception&) {
        ++gFailures;
        throw std::bad_alloc();  // telling needs memory, too
    });
    const HWND dialog = CreateDialogParam(
        90010, nullptr, [](HWND, unsigned message, uintptr_t, intptr_t) -> intptr_t {
            if (message == WM_COMMAND || message == WM_TIMER) throw std::runtime_error("a test");
            return message == WM_INITDIALOG;
        });
    ShowWindow(dialog, SW_SHOW);
    // The procedure throws for the timer as well, but this isn't a command of a person: the count
    // stays 0 until OK is clicked.
    test::FireTimer(dialog, 1);
    test::Pump();
    EXPECT_EQ(gFailures, 0);
    test::Click(GetDlgItem(dialog, IDOK));
    test::Pump();
    EXPECT_EQ(gFailures, 1);
    InstallFailureHandler(nullptr);
    DestroyWindow(dialog);
}

WNDPROC gOld;
std::string gTextBefore;
std::string gTextAfter;

TEST_F(MessagesTest, SubclassActsBeforeAndAfterTheDefaultOrSwallowsIt) {
    gOld = SubclassWindow(
        Item(10), [](HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) -> intptr_t {
            // Other messages go straight on. Of "axb", the x is dropped before the old procedure
            // sees it, so the last character noted is b: the text is "a" before the call and "ab"
            // after it.
            if (message != WM_CHAR) return CallWindowProc(gOld, window, message, wParam, lParam);
            if (wParam == 'x') return 0;
            gTextBefore = GetWindowText(window);
            const intptr_t result = CallWindowProc(gOld, window, message, wParam, lParam);
            gTextAfter = GetWindowText(window);
            return result;
        });
    test::Type(Item(10), "axb");
    EXPECT_EQ(gTextBefore, "a");
    EXPECT_EQ(gTextAfter, "ab");
    EXPECT_EQ(GetWindowText(Item(10)), "ab");
}

TEST_F(MessagesTest, ClicksOnStaticsPicturesAndDisabledButtonsReachTheDialog) {
    for (int id : {11, 12, 13}) {
        gSeen.clear();
        RECT place;
        GetWindowRect(Item(id), &place);
        POINT corner{place.left + 3, place.top + 5};
        // The click is given in the item's coordinates, but the dialog must be told the place in
        // its own. The corner therefore goes from the item to the screen and from there to the
        // dialog.
        ScreenToClient(m_dialog, &corner);
        test::Click(Item(id), {3, 5});
        ASSERT_EQ(gSeen.size(), 2U) << id;
        EXPECT_EQ(gSeen[0].message, WM_LBUTTONDOWN);
        EXPECT_EQ(gSeen[0].point, corner);
        EXPECT_EQ(gSeen[1].message, WM_LBUTTONUP);
    }
}

TEST_F(MessagesTest, TheSecondHalfOfADoubleClickGoesToNoOtherWindow) {
    const HWND above = CreateDialogParam(90010, nullptr, nullptr);
    // Both dialogs lie at the same place, so picture 12 of one covers picture 12 of the other and
    // the two clicks hit the same point of the screen.
    for (const HWND window : {m_dialog, above})
        SetWindowPos(window, nullptr, 9, 9, 0, 0, SWP_NOSIZE);
    ShowWindow(above, SW_SHOW);
    test::Pump();
    test::SetClickTime(1000);
    test::Click(GetDlgItem(above, 12));
    DestroyWindow(above);
    // 150 ms after the first click this is the second half of a double click whose window is gone,
    // and neither its press nor its release may arrive. At 2000, which is 850 ms later, a click
    // counts as a new one.
    test::SetClickTime(1150);
    test::Click(Item(12));
    EXPECT_TRUE(gSeen.empty());
    test::SetClickTime(2000);
    test::Click(Item(12));
    EXPECT_EQ(gSeen.size(), 2U);
    test::Click(Item(12));
    EXPECT_EQ(gSeen.size(), 4U) << "the window that was clicked on gets both";
    test::SetClickTime(0);
}

TEST_F(MessagesTest, AClickAtOnceAfterTheOneThatClosedAListCounts) {
    SendMessage(Item(14), CB_ADDSTRING, 0, "One");
    test::Key(Item(14), VK_F4);
    test::SetClickTime(1000);
    test::Click(m_dialog, {2, 2});
    test::Pump();
    EXPECT_EQ(SendMessage(Item(14), CB_GETDROPPEDSTATE), 0);
    // The click that closed the list isn't the subject here, so its notes are dropped. Only the
    // one 150 ms later must arrive, as a press and a release.
    gSeen.clear();
    test::SetClickTime(1150);
    test::Click(m_dialog, {2, 2});
    test::SetClickTime(0);
    EXPECT_EQ(gSeen.size(), 2U);
}

TEST_F(MessagesTest, PollingLetsADragBeAPlainLoopAndKeepsOtherInputForLater) {
    // A drag of three steps, and a click on OK while it goes on.
    test::Script({{{10, 10}, {VK_LBUTTON}},
                  {{20, 15}, {VK_LBUTTON}},
                  {{30, 20}, {VK_LBUTTON}},
                  {{30, 20}, {}}});
    // This stands for the other input: a command with an id that no control of the dialog has,
    // queued before the loop starts. It must still be waiting when the loop ends, and come with
    // the next test::Pump.
    PostMessage(m_dialog, WM_COMMAND, 77);
    std::vector<POINT> path;
    while (IsKeyDown(VK_LBUTTON)) path.push_back(GetCursorPos());
    // The fourth step has the button up, so it ends the loop and adds no point.
    EXPECT_EQ(path, (std::vector<POINT>{{10, 10}, {20, 15}, {30, 20}}));
    EXPECT_TRUE(gSeen.empty()) << "messages must wait while the mouse is polled";
    test::Script({});
    test::Pump();
    ASSERT_EQ(gSeen.size(), 1U);
    EXPECT_EQ(gSeen[0].id, 77);
}

// Runs once while the layer looks for input, as if a person were quicker than the program.
std::function<void()> gMeanwhile;

// Runs act once, at the next WM_PAINT of the picture, which InvalidateRect asks for. The exchange
// empties gMeanwhile before the call, so a paint caused by act itself can't start it again, and
// loops that wait for gMeanwhile to become empty come to an end.
void WhilePolling(HWND picture, std::function<void()> act) {
    gMeanwhile = std::move(act);
    SubclassWindow(picture, [](HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
        if (message == WM_PAINT && gMeanwhile) std::exchange(gMeanwhile, nullptr)();
        return DefWindowProc(window, message, wParam, lParam);
    });
    InvalidateRect(picture);
}

TEST_F(MessagesTest, KeepsInputInOrderWhileTheMouseIsPolled) {
    WhilePolling(Item(12), [&] {
        test::Click(Item(IDOK));
        test::Click(Item(11), {2, 2});
    });
    while (gMeanwhile) IsKeyDown(VK_LBUTTON);
    EXPECT_TRUE(gSeen.empty());
    test::Pump();
    // One command from OK, then a press and a release on the static text, in the order of the
    // clicks.
    ASSERT_EQ(gSeen.size(), 3U);
    EXPECT_EQ(gSeen[0].id, IDOK);
    EXPECT_EQ(gSeen[1].message, WM_LBUTTONDOWN);
}

TEST_F(MessagesTest, ALongTaskTakesOnlyItsCancelButtonFromTheWaitingInput) {
    const HWND progress = CreateDialogParam(90010, nullptr, Proc);
    ShowWindow(progress, SW_SHOW);
    test::Pump();
    gSeen.clear();
    WhilePolling(Item(12), [&] {
        test::Click(Item(11), {2, 2});
        test::Click(GetDlgItem(progress, IDOK));
    });
    while (gMeanwhile) TakeMessages([](const MSG&) { return Take::Keep; });
    EXPECT_TRUE(gSeen.empty());
    // Both dialogs note into gSeen. Only messages for children of the progress dialog are let
    // through, so its OK arrives although the click on the other dialog was made earlier. That
    // click stays queued and adds two notes later.
    TakeMessages([&](const MSG& message) {
        return IsChild(progress, message.hwnd) ? Take::Dispatch : Take::Keep;
    });
    ASSERT_EQ(gSeen.size(), 1U);
    EXPECT_EQ(gSeen[0].id, IDOK);
    test::Pump();
    EXPECT_EQ(gSeen.size(), 3U) << "the other click comes afterwards";
    DestroyWindow(progress);
}

MSG gHooked;

TEST_F(MessagesTest, DisabledWindowsShowTheirMouseToToolsOnly) {
    EnableWindow(m_dialog, false);
    const HHOOK hook = SetWindowsHookEx(WH_MOUSE, [](int, uintptr_t, intptr_t lParam) -> intptr_t {
        const MSG& message = *reinterpret_cast<const MSG*>(lParam);
        // The hook gets the press as a non-client message for the picture itself, with the point
        // in screen coordinates, while the disabled dialog is told nothing.
        if (message.message == WM_NCLBUTTONDOWN) gHooked = message;
        return 0;
    });
    POINT screen{4, 6};
    ClientToScreen(Item(12), &screen);
    test::Click(Item(12), {4, 6});
    UnhookWindowsHookEx(hook);
    EXPECT_EQ(gHooked.message, WM_NCLBUTTONDOWN);
    EXPECT_EQ(PointOf(gHooked.lParam), screen);
    EXPECT_EQ(gHooked.hwnd, Item(12));
    EXPECT_TRUE(gSeen.empty());
}

TEST_F(MessagesTest, FilterHookSeesKeysFirstAndRunsAccelerators) {
    static HACCEL table;
    static HWND target;
    const ACCEL keys[] = {
        {FVIRTKEY | FCONTROL, 'D', 555}, {FVIRTKEY, VK_F5, 556}, {FVIRTKEY | FREPEAT, VK_F6, 557}};
    table = CreateAcceleratorTable(keys);
    target = m_dialog;
    const HHOOK hook = SetWindowsHookEx(WH_MSGFILTER, [](int, uintptr_t, intptr_t lParam) {
        // A result other than zero marks the key as used up, so it doesn't go on to the field.
        // That is why Ctrl+D leaves no text and the later plain D gives "d".
        return intptr_t(TranslateAccelerator(target, table, *reinterpret_cast<const MSG*>(lParam)));
    });
    test::Key(Item(10), 'D', MK_CONTROL);
    for (int times = 0; times < 2; ++times) test::Key(Item(10), VK_F5);
    test::Key(Item(10), 'D');
    for (const int key : {VK_F5, VK_F6}) {
        // One press and two repeats. F5 lacks FREPEAT and gives a single 556; F6 has it and gives
        // 557 three times.
        for (const bool isRepeated : {false, true, true}) test::HoldKey(Item(10), key, isRepeated);
        test::ReleaseKey(key);
    }
    UnhookWindowsHookEx(hook);
    std::vector<int> commands;
    for (const Seen& seen : gSeen) commands.push_back(seen.id);
    // 10: the text of the field. Only some go on while their key is held.
    EXPECT_EQ(commands, (std::vector<int>{555, 556, 556, 10, 556, 557, 557, 557}));
    EXPECT_EQ(GetWindowText(Item(10)), "d");
}

TEST_F(MessagesTest, TimersRepeatUntilTheyAreStopped) {
    constexpr int kTimer = 5011, kOther = 5012;
    const auto count = [](int id) { return std::ranges::count(gSeen, id, &Seen::id); };
    SetTimer(m_dialog, kTimer, 1);
    EXPECT_TRUE(test::PumpUntil([&] { return count(kTimer) >= 3; }));
    KillTimer(m_dialog, kTimer);
    const auto before = count(kTimer);
    SetTimer(m_dialog, kOther, 1);  // meanwhile the first one would come again
    EXPECT_TRUE(test::PumpUntil([&] { return count(kOther) >= 3; }));
    KillTimer(m_dialog, kOther);
    EXPECT_EQ(count(kTimer), before);
}

TEST_F(MessagesTest, TextsOfAFieldReportEveryChange) {
    SetWindowText(Item(10), "a");
    // Setting the same text again counts as a change, too, hence two notes.
    SetWindowText(Item(10), "a");
    EXPECT_EQ(gSeen.size(), 2U);
}

TEST_F(MessagesTest, AnExceptionInAProcedureStopsThere) {
    SubclassWindow(Item(12), [](HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
        if (message == WM_LBUTTONDOWN) throw std::runtime_error("no such picture");
        return DefWindowProc(window, message, wParam, lParam);
    });
    testing::internal::CaptureStderr();
    // The exception must not come out of this call; its text goes to the error stream, which is
    // captured from before the click.
    test::Click(Item(12));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("no such picture"), std::string::npos);
}

TEST_F(MessagesTest, PlacesComeBackExactly) {
    const int scale = GetWindowScale(m_dialog);
    MoveWindow(m_dialog, 100 * scale, 60 * scale, 300 * scale, 200 * scale);
    // Each round moves the window to the place just read. If reading or moving were off by even
    // one pixel, the error would show in the next round. The right edge is 100 + 300 and the lower
    // one 60 + 200, times the scale.
    for (int i = 0; i < 3; ++i) {
        RECT place;
        GetWindowRect(m_dialog, &place);
        EXPECT_EQ(place, (RECT{100 * scale, 60 * scale, 400 * scale, 260 * scale}));
        MoveWindow(m_dialog, place.left, place.top, place.right - place.left,
                   place.bottom - place.top);
    }
}

}  // namespace
}  // namespace qm
