/*
 * Checks the base class of the dialogs through a small panel that logs each call it gets. Open
 * shows a panel and returns, while Run returns only when the panel has ended, so a test that uses
 * Run arms its acts with WhenModal beforehand. Acts can open further panels, which shows how
 * nested dialogs hold back the other windows and release them again. The remaining tests cover the
 * ways a panel ends, the order of its calls and its deletion from within a command.
 */
#include "windows/kit/dialogs/dialog_panel.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "platform/front.h"
#include "platform/test.h"
#include "support/windows/dialog_input.h"

namespace qm {
namespace {

constexpr int kPanel = 90101, kEdit = 1108, kSlider = 1200;
constexpr const char* kPanelTemplate = R"(
dialog 90101 "Panel"
  edit 1108 w=240
  slider 1200
  row
    space
    button 1 "OK" default
    button 2 "Cancel"
)";

class Panel : public DialogPanelBase {
 public:
    explicit Panel(HWND owner = nullptr, int id = kPanel) : DialogPanelBase(owner, id) {}
    std::vector<std::string> log;
    // When set, this takes the place of the usual answer to a command.
    std::function<void(int)> onCommand;

 private:
    bool OnInitDialog() override {
        log.push_back("init");
        return true;
    }
    void OnInitDone() override { log.push_back("done"); }
    bool OnCommand(int control, int) override {
        log.push_back("command " + std::to_string(control));
        // The function is copied first, because it may delete the panel and with it the member.
        // For the same reason nothing of the panel is touched after the call.
        if (const auto act = onCommand) {
            act(control);
            return false;
        }
        if (control == IDOK) m_done = true;
        // Answering true to OK closes the panel; other commands are logged and leave it open.
        return control == IDOK;
    }
    bool OnScroll(int control, int code) override {
        log.push_back("scroll " + std::to_string(control) + " " + std::to_string(code));
        return true;
    }
    bool OnWindowPosChanged(const WINDOWPOS&) override {
        log.push_back("moved");
        return true;
    }
    bool OnDestroy() override {
        log.push_back("destroy");
        return true;
    }
};

class DialogPanelTest : public testing::Test {
 protected:
    void SetUp() override { test::AddTemplate(kPanelTemplate); }
};

TEST_F(DialogPanelTest, HoldsBackAllOtherWindowsWhileItRuns) {
    Panel owner, other;
    ASSERT_TRUE(owner.Open() && other.Open());
    Panel panel(owner.Window());
    test::WhenModal([&](HWND dialog) {
        EXPECT_FALSE(IsWindowEnabled(owner.Window()));
        // This window has no tie to the panel, yet it is held back just like the owner.
        EXPECT_FALSE(IsWindowEnabled(other.Window()));
        Panel inner(dialog);
        test::WhenModal([](HWND window) { test::ClickItem(window, IDOK); });
        EXPECT_TRUE(inner.Run());
        // The inner dialog has ended but the outer one still runs, so the end of the inner one may
        // not release the other windows.
        EXPECT_FALSE(IsWindowEnabled(other.Window()));
        test::ClickItem(dialog, IDOK);
    });
    EXPECT_TRUE(panel.Run());
    EXPECT_TRUE(IsWindowEnabled(owner.Window()));
    EXPECT_TRUE(IsWindowEnabled(other.Window()));
    EXPECT_FALSE(panel.Window());
}

// Such as the main window while a tool is open: the question would lie behind the tool, which could
// be used meanwhile.
TEST_F(DialogPanelTest, BelongsToTheWindowInFrontWhenItsOwnerWaitsOrIsHidden) {
    Panel owner;
    ASSERT_TRUE(owner.Open());
    Panel tool(owner.Window());
    // In the first round the owner is visible but held back by the tool, and in the second it is
    // hidden as well.
    for (const bool isHidden : {false, true}) {
        if (isHidden) ShowWindow(owner.Window(), SW_HIDE);
        test::WhenModal([&](HWND toolWindow) {
            Panel beside(toolWindow), question(owner.Window());
            ASSERT_TRUE(beside.Open());
            // The second panel was opened last, so the tool is made the active window again before
            // the question looks for the one in front.
            SetActiveWindow(toolWindow);
            test::Pump();
            test::WhenModal([&](HWND window) {
                // The question names the held back owner but must attach itself to the tool.
                EXPECT_EQ(GetParent(window), toolWindow);
                EXPECT_FALSE(IsWindowEnabled(toolWindow));
                EXPECT_FALSE(IsWindowEnabled(beside.Window()));
                test::ClickItem(window, IDOK);
            });
            EXPECT_TRUE(question.Run());
            // The end of the question releases what the question itself held back, and the tool
            // can be used again.
            EXPECT_TRUE(IsWindowEnabled(toolWindow));
            EXPECT_TRUE(IsWindowEnabled(beside.Window()));
            test::ClickItem(toolWindow, IDOK);
        });
        EXPECT_TRUE(tool.Run());
    }
}

// While the first click is at work, the second one waits.
TEST_F(DialogPanelTest, HearsADoubleClickOnOkOnce) {
    Panel panel;
    test::WhenModal([](HWND dialog) {
        test::ClickItem(dialog, IDOK);
        test::ClickItem(dialog, IDOK);
        // Cancel after the two clicks on OK shows that a different button is not heard either.
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_TRUE(panel.Run());
    EXPECT_EQ(std::ranges::count(panel.log, "command 1"), 1);
    EXPECT_EQ(std::ranges::count(panel.log, "command 2"), 0);
}

TEST_F(DialogPanelTest, EndsByEscapeByItsWindowAndByQuitting) {
    Panel panel;
    test::WhenModal([](HWND dialog) { test::Type(GetDlgItem(dialog, kEdit), "\x1b"); });
    // Run is true here although OK was not pressed: it tells that the panel ran, not how it was
    // answered. The last line of this test gets false, as no template has that number.
    EXPECT_TRUE(panel.Run());
    test::WhenModal([](HWND dialog) { DestroyWindow(dialog); });
    // The same panel runs again after each end, so a finished run may leave nothing behind that
    // stops the next one.
    EXPECT_TRUE(panel.Run());
    test::WhenModal([](HWND) { PostQuitMessage(3); });
    EXPECT_TRUE(panel.Run());
    // The request to quit ends the panel but is not used up by it: its code 3 is still there for
    // whoever runs the outer loop.
    EXPECT_EQ(TakeQuit(), 3);
    EXPECT_FALSE(Panel(nullptr, 90199).Run());
}

TEST_F(DialogPanelTest, TurnsMessagesIntoCalls) {
    Panel panel;
    ASSERT_TRUE(panel.Open());
    EXPECT_EQ(panel.log[0], "init");
    EXPECT_EQ(panel.log[1], "done");
    panel.log.clear();
    test::Key(GetDlgItem(panel.Window(), kSlider), VK_RIGHT);
    // One press of the key gives two calls: 1 is the step to the right, and 8 marks the end of the
    // movement.
    EXPECT_EQ(panel.log, (std::vector<std::string>{"scroll 1200 1", "scroll 1200 8"}));
    panel.log.clear();
    MoveWindow(panel.Window(), 50, 60, 300, 200);
    // The log must have an entry before the next line reads its first one. Later entries are not
    // compared, as a move may cause more than one.
    ASSERT_FALSE(panel.log.empty());
    EXPECT_EQ(panel.log[0], "moved");
    panel.log.clear();
    test::ClickItem(panel.Window(), IDOK);
    // An opened panel closes during the click on OK, without a loop of its own.
    EXPECT_EQ(panel.log, (std::vector<std::string>{"command 1", "destroy"}));
    EXPECT_FALSE(panel.Window());
}

TEST_F(DialogPanelTest, MayBeDeletedByItsOwnCommand) {
    auto panel = std::make_unique<Panel>();
    ASSERT_TRUE(panel->Open());
    // The handle is kept apart, because the panel can no longer be asked for it afterwards.
    const HWND window = panel->Window();
    // The panel is destroyed while its own OnCommand is still running, and its window has to go
    // with it.
    panel->onCommand = [&](int) { panel = nullptr; };
    test::ClickItem(window, IDCANCEL);
    EXPECT_FALSE(IsWindow(window));
}

TEST(HeldBackWindows, LeaveAloneWhatSomethingElseHoldsBack) {
    const int id = test::AddTemplate("dialog 90981 \"Own\"\n  button 1 \"OK\"\n");
    const HWND free = CreateDialogParam(id, nullptr, nullptr);
    const HWND waiting = CreateDialogParam(id, nullptr, nullptr);
    // This window is disabled before the holder exists, so the holder is not the one that held it
    // back.
    EnableWindow(waiting, false);
    {
        const HeldBackWindows dialog;
        EXPECT_FALSE(IsWindowEnabled(free));
    }
    // The end of the block destroys the holder, which enables only the windows it had disabled
    // itself.
    EXPECT_TRUE(IsWindowEnabled(free));
    EXPECT_FALSE(IsWindowEnabled(waiting));
    DestroyWindow(free);
    DestroyWindow(waiting);
}

}  // namespace
}  // namespace qm
