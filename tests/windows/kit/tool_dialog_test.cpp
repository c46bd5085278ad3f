/*
 * Runs small tools on a template of their own through the modal loop of ToolDialog, and checks
 * what becomes of the settings. Run queues an action and then calls RunTool, which comes back when
 * the action has closed the dialog; the answer tells whether the changes were kept. Tools that
 * change a value by a button take an undo point first and call Changed afterwards. The frame list
 * and the preview window are global, so the fixture sets them up before each test and puts them
 * away after it.
 */
#include "windows/kit/dialogs/tool_dialog.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/frames/frame_list.h"
#include "engine/frames/view_records.h"
#include "platform/base/string_table.h"
#include "platform/test.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"

namespace qm {
namespace {

constexpr const char* kMainTemplate = R"(
dialog 90110 "Main window"
  picture 1047 200x150
  text 1214 "" w=200
)";
constexpr const char* kToolTemplate = R"(
dialog 90111 "Tool"
  grid 2
    slider 1200 w=120
    edit 1201 w=60
    space
    edit 1202 w=60
  button 50 "Set to 60"
  row
    button 1 "OK" default
    button 3 "Reset"
    button 2 "Cancel"
)";

// These repeat the ids in the templates above. OK and Cancel have 1 and 2 there, which are IDOK
// and IDCANCEL.
constexpr int kTool = 90111, kSlider = 1200, kStrength = 1201, kOtherField = 1202, kSetTo60 = 50,
              kReset = 3;

// Edits one setting of the frame, 10 to 90 percent.
class Tool : public ToolDialog {
 public:
    // Place 9 is the entry of the position table that SetUp fills with 500, 200.
    explicit Tool(HWND owner) : ToolDialog(owner, kTool, static_cast<DialogPlace>(9)) {}
    std::vector<std::string> log;
    bool usesMouse = true;

 private:
    // A reference into the frame, asked for anew at each use, so the field, the button and the log
    // work on the same byte.
    static uint8_t& Strength() { return CurrentFrame().contrastStrength; }
    void InitTool() override {
        // The limits hold for the edit and the slider alike: a typed 500 arrives in setValue as
        // 90. They also keep the value within a byte for the cast.
        SetFields({{.edit = kStrength,
                    .slider = kSlider,
                    .smallest = 10,
                    .largest = 90,
                    .value = [] { return Strength(); },
                    .setValue = [](double value) { Strength() = static_cast<uint8_t>(value); }}});
    }
    bool OnToolCommand(int control, int) override {
        // False leaves the command to the base class, which is how Reset, OK and Cancel keep
        // working.
        if (control != kSetTo60) return false;
        // The undo point has to come before the assignment, or undo would bring back the 60
        // itself. Changed comes last, so that the edit and the slider show the new value.
        TakeUndoPoint();
        Strength() = 60;
        Changed();
        return true;
    }
    void OnPreviewUpdate(bool isMoving) override {
        // The value is logged as it is at the moment of the update, so the log shows whether the
        // preview was told before or after a value was put back.
        log.push_back((isMoving ? "moving " : "preview ") + std::to_string(Strength()));
    }
    bool OnPreviewMouse(const MouseInput& mouse) override {
        // mouse.kind is the index here, so the words must stand in the order of its values.
        constexpr const char* kKinds[] = {"press ", "double ", "move ", "release "};
        log.push_back(kKinds[mouse.kind] + std::to_string(mouse.point.x) + "," +
                      std::to_string(mouse.point.y));
        return usesMouse;
    }
};

class ToolDialogTest : public testing::Test {
 protected:
    void SetUp() override {
        gFrameList.clear();
        CurrentFrame().contrastStrength = 50;
        m_main = CreateDialogParam(test::AddTemplate(kMainTemplate), nullptr, nullptr);
        test::AddTemplate(kToolTemplate);
        MoveWindow(m_main, 0, 0, 400, 300);
        ShowWindow(m_main, SW_SHOW);
        SetPreviewWindow(m_main);
        WritableDialogPositions()[9] = {500, 200};
    }
    void TearDown() override {
        SetPreviewWindow(nullptr);
        DestroyWindow(m_main);
        gFrameList.clear();
    }
    // Answers whether the changes were kept.
    bool Run(ToolDialog& tool, std::function<void(HWND)> act) {
        // The action has to be queued first, because RunTool keeps control until the dialog is
        // closed.
        test::WhenModal(std::move(act));
        return tool.RunTool();
    }
    static int Strength() { return CurrentFrame().contrastStrength; }

    HWND m_main;
};

TEST_F(ToolDialogTest, CancelTakesEverythingBackAndOkKeepsIt) {
    Tool tool(m_main);
    EXPECT_FALSE(Run(tool, [](HWND dialog) {
        test::ClickItem(dialog, kSetTo60);
        EXPECT_EQ(GetItemText(dialog, kStrength), "60");
        EXPECT_EQ(GetTrackbarPos(dialog, kSlider), 60);
        test::ClickItem(dialog, IDCANCEL);
    }));
    EXPECT_EQ(Strength(), 50);
    // The last update came after the 50 was restored; otherwise the preview would go on showing
    // 60.
    EXPECT_EQ(tool.log.back(), "preview 50");
    EXPECT_TRUE(Run(tool, [](HWND dialog) {
        EXPECT_TRUE(gToolDialogOpen);
        // One tool at a time: the second RunTool answers false at once, without a modal loop of
        // its own.
        Tool second(dialog);
        EXPECT_FALSE(second.RunTool());
        test::ClickItem(dialog, kSetTo60);
        test::ClickItem(dialog, IDOK);
    }));
    EXPECT_FALSE(gToolDialogOpen);
    EXPECT_EQ(Strength(), 60);
}

TEST_F(ToolDialogTest, TypedValuesCountAtOnceAndAreCorrectedLater) {
    Tool tool(m_main);
    Run(tool, [&](HWND dialog) {
        const auto type = [&](const char* text) { test::TypeInto(dialog, kStrength, text); };
        type("70");
        EXPECT_EQ(Strength(), 70);
        type("500");
        // The setting is limited to 90 at once, but the text stays as typed until the timer, so
        // that nobody is corrected in the middle of a number.
        EXPECT_EQ(Strength(), 90);
        EXPECT_EQ(GetItemText(dialog, kStrength), "500");
        test::FireTimer(dialog, kFieldTimer);
        EXPECT_EQ(GetItemText(dialog, kStrength), "90");
        // Text that is no number leaves the setting at its last value.
        type("x");
        EXPECT_EQ(Strength(), 90);
        test::ClickItem(dialog, kReset);
        EXPECT_EQ(Strength(), 50);
        test::ClickItem(dialog, IDOK);
    });
}

TEST_F(ToolDialogTest, UndoesTheLastChangeAndDoesItAgain) {
    Tool tool(m_main);
    Run(tool, [](HWND dialog) {
        test::ClickItem(dialog, kSetTo60);
        // No setting is tied to this edit, and nothing has been typed into it, so Ctrl+Z there
        // means the undo of the tool.
        const HWND edit = GetDlgItem(dialog, kOtherField);
        test::Key(edit, 'Z', MK_CONTROL);
        EXPECT_EQ(Strength(), 50);
        EXPECT_EQ(GetItemText(dialog, kStrength), "50");
        // There is one step, and undo changes places with it: 60 to 50, then back to 60.
        test::Key(edit, 'Z', MK_CONTROL);
        EXPECT_EQ(Strength(), 60);
        // A whole slider move is one change.
        const HWND slider = GetDlgItem(dialog, kSlider);
        test::Key(slider, VK_RIGHT);
        EXPECT_EQ(Strength(), 61);
        test::Key(slider, 'Z', MK_CONTROL);
        EXPECT_EQ(Strength(), 60);

        // Who only looks at a field changes nothing, and what is typed after an undo is a new
        // change.
        const HWND field = GetDlgItem(dialog, kStrength);
        SetFocus(field);
        test::Key(field, 'Z', MK_CONTROL);
        // The undo above left 60, so this one does the slider move again. Had the focus alone
        // taken an undo point, the value would stay 60.
        EXPECT_EQ(Strength(), 61);
        for (const char* typed : {"70", "80"}) {
            test::TypeInto(dialog, kStrength, typed);
            test::Key(field, 'Z', MK_CONTROL);
            EXPECT_EQ(Strength(), 61) << typed;
        }
        test::ClickItem(dialog, IDOK);
    });
}

TEST_F(ToolDialogTest, GetsTheMouseOfThePreviewOnly) {
    Tool tool(m_main);
    Run(tool, [&](HWND dialog) {
        // Drops the entries that opening the tool has made, so that the whole log can be compared.
        tool.log.clear();
        const HWND preview = GetDlgItem(m_main, kPreviewItem);
        test::Press(preview, {10, 20});
        test::Move(preview, {30, 40});
        test::Release(preview, {30, 40});
        test::Click(GetDlgItem(m_main, kHelpLineItem), POINT{2, 2});
        EXPECT_EQ(tool.log,
                  (std::vector<std::string>{"press 10,20", "move 30,40", "release 30,40"}));
        test::ClickItem(dialog, IDOK);
    });
}

TEST_F(ToolDialogTest, StandsWhereItStoodLastTime) {
    Tool tool(m_main);
    const auto placeOf = [](HWND dialog) {
        RECT rect;
        GetWindowRect(dialog, &rect);
        return POINT{rect.left, rect.top};
    };
    Run(tool, [&](HWND dialog) {
        EXPECT_EQ(placeOf(dialog), (POINT{500, 200}));
        // With SWP_NOSIZE the two zeros for width and height are ignored.
        SetWindowPos(dialog, nullptr, 320, 240, 0, 0, SWP_NOSIZE);
        test::ClickItem(dialog, IDOK);
    });
    Run(tool, [&](HWND dialog) {
        EXPECT_EQ(placeOf(dialog), (POINT{320, 240}));
        test::ClickItem(dialog, IDOK);
    });
}

// A tool that changes something outside the frame, refuses to close, and paints.
class OwnSettings : public ToolDialog {
 public:
    explicit OwnSettings(HWND owner) : ToolDialog(owner, kTool, static_cast<DialogPlace>(9)) {}
    int grey = 1;
    bool storeFails = true;
    int painted = 0;

 private:
    // Lets Reset become the button for ResetAllValues while Alt is down.
    void InitTool() override { m_offersResetAll = true; }
    bool OnToolCommand(int control, int) override {
        if (control != kSetTo60) return false;
        TakeUndoPoint();
        ++grey;
        Changed();
        return true;
    }
    void OnPaint() override { ++painted; }
    void ResetValues() override { grey = 10; }
    void ResetAllValues() override { grey = 100; }
    // Cancel goes through in any case; OK is refused as long as storing fails.
    bool CanClose(bool keepsChanges) override { return !keepsChanges || !storeFails; }
    // The copy for Cancel is apart from the undo state, so undoing a step doesn't disturb what
    // Cancel restores.
    void SaveForCancel() override { m_cancelled = grey; }
    void RestoreForCancel() override { grey = m_cancelled; }
    // BringBackState reads the state as an int, so an int has to go in here.
    ToolState PresentState() override { return ToolState(grey); }
    void BringBackState(const ToolState& state) override { grey = *state.As<int>(); }
    int m_cancelled = 0;
};

TEST_F(ToolDialogTest, LetsAToolKeepItsOwnSettings) {
    OwnSettings tool(m_main);
    EXPECT_TRUE(Run(tool, [&](HWND dialog) {
        const HWND field = GetDlgItem(dialog, kOtherField);
        test::ClickItem(dialog, kSetTo60);
        test::ClickItem(dialog, kSetTo60);
        // Two clicks went from 1 over 2 to 3; undo takes back the second one alone.
        test::Key(field, 'Z', MK_CONTROL);
        EXPECT_EQ(tool.grey, 2);
        test::ClickItem(dialog, kReset);
        EXPECT_EQ(tool.grey, 10);
        test::KeysDown({VK_ALT});
        test::FireTimer(dialog, kAltTimer);
        EXPECT_EQ(GetItemText(dialog, kReset), LoadString(401));
        test::ClickItem(dialog, kReset);
        EXPECT_EQ(tool.grey, 100);
        test::KeysDown({});
        test::FireTimer(dialog, kAltTimer);
        EXPECT_EQ(GetItemText(dialog, kReset), "Reset");

        InvalidateRect(dialog);
        test::Pump();
        EXPECT_GT(tool.painted, 0);

        test::ClickItem(dialog, IDOK);
        EXPECT_TRUE(IsWindow(dialog));
        tool.storeFails = false;
        test::ClickItem(dialog, IDOK);
    }));
    EXPECT_EQ(tool.grey, 100);
    EXPECT_FALSE(Run(tool, [](HWND dialog) {
        test::ClickItem(dialog, kSetTo60);
        test::ClickItem(dialog, IDCANCEL);
    }));
    EXPECT_EQ(tool.grey, 100);
}

// Who types 65 has typed 6 before: what that would push aside has to come back.
TEST_F(ToolDialogTest, CountsATypedNumberFromWhereTypingBegan) {
    class Pushing : public ToolDialog {
     public:
        using ToolDialog::ToolDialog;

     private:
        void InitTool() override {
            SetFields({{.edit = kStrength,
                        .value = [] { return CurrentFrame().contrastStrength; },
                        .setValue =
                            [](double value) {
                                FrameSettings& frame = CurrentFrame();
                                // The other value moves by the same difference and is cut off at 0
                                // and 100, so going back by the opposite difference doesn't always
                                // restore it.
                                const double other =
                                    frame.contrastShadowWidth + value - frame.contrastStrength;
                                frame.contrastShadowWidth =
                                    static_cast<uint8_t>(std::clamp(other, 0.0, 100.0));
                                frame.contrastStrength = static_cast<uint8_t>(value);
                            }}});
        }
    };
    CurrentFrame().contrastShadowWidth = 20;
    Pushing tool(m_main, kTool, static_cast<DialogPlace>(9));
    Run(tool, [](HWND dialog) {
        const HWND edit = GetDlgItem(dialog, kStrength);
        test::TypeInto(dialog, kStrength, "6");
        // 20 + 6 - 50 is -24, which is cut off at 0.
        EXPECT_EQ(CurrentFrame().contrastShadowWidth, 0);
        test::Type(edit, "5");
        EXPECT_EQ(Strength(), 65);
        // Counted from the start of typing, 20 + 65 - 50 gives 35. Counted from the 6 it would be
        // 0 + 65 - 6, or 59.
        EXPECT_EQ(CurrentFrame().contrastShadowWidth, 35);
        test::Key(edit, 'Z', MK_CONTROL);
        EXPECT_EQ(Strength(), 50);
        EXPECT_EQ(CurrentFrame().contrastShadowWidth, 20);
        test::ClickItem(dialog, IDOK);
    });
}

}  // namespace
}  // namespace qm
