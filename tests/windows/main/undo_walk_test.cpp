// Uses the tools and the preview at random, as an impatient person does, and looks whether Ctrl+Z
// in the main window still leads to where it must. QM_UNDO_STEPS makes the walk longer than the few
// steps of every day, QM_UNDO_SEED begins another one.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <random>

#include "dialogs/dust.h"
#include "dialogs/selective_color.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/session/picture_choices.h"
#include "main_session.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/main/commands.h"
#include "windows/main/palette/palette.h"
#include "windows/main/palette/palette_general_page.h"

namespace qm {
namespace {

// An unset variable gives the usual number. Text that is no number counts as 0 through atoi, so
// QM_UNDO_STEPS=abc would walk no step at all.
int ReadNumber(const char* variable, int usual) {
    const char* const text = std::getenv(variable);
    return text ? std::atoi(text) : usual;
}

// What two moments of the session are compared by. The defaulted comparison goes through the
// frames in their order, which is why PresentWork has to sort them.
struct Work {
    std::vector<FrameSettings> frames;
    PictureChoices picture;
    bool operator==(const Work&) const = default;
};

// All frames, whichever is selected. Marks on buttons, open tabs and what a tool has measured at
// its opening are no work.
Work PresentWork() {
    std::vector<FrameSettings> frames(gFrameList.begin(), gFrameList.end());
    for (FrameSettings& frame : frames) {
        frame.selectiveColorChanged = frame.curvesChanged = frame.rangesChanged = 0;
        frame.globalColorChanged = 0;
        frame.globalColorBase = {};
        frame.globalColorChannels = 0;
        frame.dustSetCurrent = 0;
    }
    // The place in the frame list doesn't count: a frame that Undo puts back elsewhere still gives
    // equal work. The sort comes after the clearing, or the cleared fields would still decide the
    // order.
    std::ranges::sort(frames, [](const FrameSettings& a, const FrameSettings& b) {
        const auto bytesA = RecordBytes(a), bytesB = RecordBytes(b);
        return std::ranges::lexicographical_compare(bytesA, bytesB);
    });
    return {frames, PictureChoices::Present()};
}

// Walks at random and remembers in m_before the state that Undo must lead to. Step makes a change
// and learns from Undo what that state is; Check then asks for it again. The choices come from
// m_random, so the seed that Steps prints begins the same walk again.
class UndoWalk : public MainWindowTest {
 protected:
    // Gives 0 to count - 1. The count must be at least 1, so UseControl looks for empty lists
    // first.
    int Pick(int count) { return std::uniform_int_distribution(0, count - 1)(m_random); }
    void Note(const std::string& step) {
        m_steps.push_back(step);
        // Flushed before the step is done, so the last line names the step in which a crash or a
        // hang happened.
        if (std::getenv("QM_UNDO_SHOW")) std::cerr << step << std::endl;
    }
    std::string Steps() const {
        std::string text = "seed " + std::to_string(m_seed) + ":";
        // The last 60 steps: of 75, those from index 15 on.
        const size_t first = m_steps.size() > 60 ? m_steps.size() - 60 : 0;
        for (size_t i = first; i < m_steps.size(); ++i) text += "\n  " + m_steps[i];
        return text;
    }

    POINT PointOn(HWND window) {
        RECT area;
        GetClientRect(window, &area);
        // A side without length counts as one pixel, since Pick can't draw from nothing.
        return {Pick(std::max(area.right, 1)), Pick(std::max(area.bottom, 1))};
    }
    // A press, some way with the button down, and the release; now and then Escape on the way.
    void Drag(HWND window, bool moves) {
        const POINT from = PointOn(window), to = moves ? PointOn(window) : from;
        const bool givesUp = moves && Pick(4) == 0;
        Note(std::string(moves ? "drag " : "click ") + std::to_string(GetDlgCtrlID(window)) + " " +
             std::to_string(from.x) + "," + std::to_string(from.y) +
             (moves ? " to " + std::to_string(to.x) + "," + std::to_string(to.y) : "") +
             (givesUp ? " and Escape" : ""));
        POINT onScreen = from, end = to;
        ClientToScreen(window, &onScreen);
        ClientToScreen(window, &end);
        std::vector<test::Input> script;
        for (int i = 0; i < 6; ++i) script.push_back({onScreen, {VK_LBUTTON}});
        for (int i = 0; i < 6; ++i) script.push_back({end, {VK_LBUTTON}});
        // The last entry has no button down, which ends a loop that follows the mouse until the
        // release.
        script.push_back({end});
        test::MoveCursor(onScreen);
        test::Move(window, from);
        test::Script(script);
        // Posted before the press, so the key already waits when the press starts a drag.
        if (givesUp) test::PostKey(VK_ESCAPE);
        m_gaveUp = givesUp;
        test::Press(window, from);
        // Handling the press may have destroyed the window, for example when Escape closed its
        // dialog.
        if (moves && IsWindow(window)) test::Move(window, to);
        // Replaces what is left of the script, so the button doesn't seem held after the drag.
        test::Script({{end}});
        if (IsWindow(window)) test::Release(window, to);
        test::Pump();
    }

    void UseControl(HWND dialog) {
        std::vector<HWND> controls;
        for (const HWND child : ChildWindows(dialog)) {
            const int id = GetDlgCtrlID(child);
            const bool closes = id == IDOK || id == IDCANCEL;
            // These wait until the person draws a mask on the preview.
            namespace colors = dialogs::selective_color;
            namespace dust = dialogs::dust;
            constexpr int kMaskItems[] = {colors::kMasks,      colors::kRedEyes, colors::kMaskTool,
                                          colors::kRedEyeTool, dust::kMasks,     dust::kMaskTool};
            const bool waits = std::ranges::find(kMaskItems, id) != std::end(kMaskItems);
            if (IsWindowVisible(child) && IsWindowEnabled(child) && !closes && !waits)
                controls.push_back(child);
        }
        if (controls.empty()) return;
        const HWND control = controls[Pick(static_cast<int>(controls.size()))];
        const int id = GetDlgCtrlID(control);
        switch (GetWindowType(control)) {
            case WindowType::Edit:
                Note("type " + std::to_string(id));
                SendMessage(control, EM_SETSEL, 0, -1);
                // From -10 to 109, so fields also get negative numbers and ones that may be too
                // large for them.
                test::Type(control, std::to_string(Pick(120) - 10).c_str());
                break;
            case WindowType::ComboBox: {
                const auto count = SendMessage(control, CB_GETCOUNT);
                if (count <= 0) break;
                const int entry = Pick(static_cast<int>(count));
                Note("choose " + std::to_string(id) + " " + std::to_string(entry));
                SendMessage(control, CB_SETCURSEL, static_cast<uintptr_t>(entry));
                // CB_SETCURSEL sends no CBN_SELCHANGE by itself, so the parent has to be told.
                SendMessage(GetParent(control), WM_COMMAND,
                            static_cast<uintptr_t>(MAKELONG(id, CBN_SELCHANGE)), control.Param());
                break;
            }
            default:
                Drag(control, Pick(2) == 0);
        }
    }

    // What a person does in a tool until they close it; other dialogs that it opens are cancelled.
    void UseDialog(HWND dialog) {
        // Set again at the start, so that a dialog opened from this one comes here too. m_isInTool
        // then tells that it is the inner one, which is closed at once.
        test::WhenModal([this](HWND next) { UseDialog(next); });
        if (m_isInTool) {
            Note("cancel dialog " + std::to_string(GetDialogId(dialog)));
            SendMessage(dialog, WM_CLOSE);
            return;
        }
        m_isInTool = true;
        Note("tool " + std::to_string(GetDialogId(dialog)));
        const int count = Pick(6);
        m_gaveUp = false;  // Escape closes a dialog in which nothing is being dragged
        for (int i = 0; i < count && IsWindow(dialog) && !m_gaveUp; ++i) {
            // One in ten undoes, one in ten uses the preview, the other eight use a control.
            const int what = Pick(10);
            if (what == 0) {
                Note("undo in the tool");
                test::Key(dialog, 'Z', MK_CONTROL);
            } else if (what == 1) {
                Drag(PreviewItem(), Pick(2) == 0);
            } else {
                UseControl(dialog);
            }
        }
        // Step reads this when the command has returned, to know whether the tool may leave a
        // change.
        m_keeps = Pick(2) == 0;
        Note(m_keeps ? "OK" : "Cancel");
        test::AnswerAlert(IDYES);  // whether to give up what was cloned
        // Three tries at most while the window still stands, so a dialog that refuses to close
        // doesn't keep the loop going.
        for (int i = 0; i < 3 && IsWindow(dialog); ++i)
            SendMessage(dialog, WM_COMMAND, static_cast<uintptr_t>(m_keeps ? IDOK : IDCANCEL));
        test::ForgetAlertAnswers();
        m_isInTool = false;
    }

    // Back and forward are one command: from B it leads to A, and from A to B again. Check and
    // Step count on this when they call it twice.
    void Undo() { RunCommand(kUndoCommand); }

    // Ctrl+Z leads to the state before the last change that was kept, and back.
    void Check() {
        const auto present = PresentWork();
        Undo();
        ASSERT_EQ(PresentWork() == m_before, true) << "Undo leads elsewhere. " << Steps();
        // Equal as long as nothing has changed since the start. Undo then had to leave everything
        // as it was, and a second one has nothing to prove.
        if (m_before == present) return;
        Undo();
        ASSERT_EQ(PresentWork() == present, true) << "There is no way forward. " << Steps();
    }

    void Step() {
        constexpr int kTools[] = {kHistogramCommand,      kGradationCommand,
                                  kGlobalColorsCommand,   kSelectiveColorsCommand,
                                  kExpertSettingsCommand, kContrastCommand,
                                  kOptionsCommand,        kCloningCommand,
                                  kRedEyesCommand,        kDustValuesCommand};
        const auto present = PresentWork();
        bool mayChange = true;
        // Of 16 numbers, seven open a tool, three use the preview, and six stand for one action
        // each.
        const int what = Pick(16);
        if (what < 7) {
            // UseDialog sets it, so a tool that opens no dialog counts as cancelled.
            m_keeps = false;
            const int tool = kTools[Pick(std::size(kTools))];
            const FrameSettings* const frame = &CurrentFrame();
            RunCommand(tool);
            // What was done to the first frame stays when a tool goes on to another one.
            mayChange = m_keeps || &CurrentFrame() != frame;
        } else if (what < 10) {
            Drag(PreviewItem(), Pick(2) == 0);
        } else if (what == 10) {
            Note("adjust");
            RunCommand(kAutoAdjustCommand);
        } else if (what == 11) {
            Note("turn");
            RunCommand(kRotateCommand);
        } else if (what == 12) {
            Note("mirror");
            RunCommand(kMirrorCommand);
        } else if (what == 13) {
            Note("other film");
            SetNegativeMode(gGeneralSettings.internalNegative == 0);
        } else if (what == 14) {
            Note("dust");
            RunCommand(kDustModeCommand);
        } else {
            Note("delete frame");
            if (gFrameList.size() > 1) RunCommand(kDeleteFrameCommand);
        }
        test::Pump();
        const auto now = PresentWork();
        // m_before stays as well, so Check asks whether an idle step has disturbed Undo.
        if (now == present) return;
        ASSERT_TRUE(mayChange) << "Cancel has left a trace. " << Steps();
        // Which of several changes in a tool was the last one only the tool knows.
        Undo();
        // If a tool went from A to B to C, B may belong here, while `present` is still A.
        // Therefore the state is read after Undo and not taken from `present`.
        m_before = PresentWork();
        ASSERT_EQ(m_before != now, true) << "The change can't be undone. " << Steps();
        Undo();
        ASSERT_EQ(PresentWork() == now, true) << "The way forward leads elsewhere. " << Steps();
    }

    const int m_seed = ReadNumber("QM_UNDO_SEED", 1);
    // Needs m_seed, which is declared before it and so set first.
    std::mt19937 m_random{static_cast<unsigned>(m_seed)};
    std::vector<std::string> m_steps;
    Work m_before;
    bool m_isInTool = false;
    bool m_gaveUp = false;
    bool m_keeps = false;
};

TEST_F(UndoWalk, LeadsToTheStateBeforeTheLastChangeThatWasKept) {
    RunSession([this](HWND) {
        test::WhenModal([this](HWND dialog) { UseDialog(dialog); });
        m_before = PresentWork();
        const int steps = ReadNumber("QM_UNDO_STEPS", 40);
        // ASSERT leaves just the method it stands in, so the loop itself has to look for failures.
        for (int i = 0; i < steps && !HasFatalFailure(); ++i) {
            Step();
            if (!HasFatalFailure()) Check();
        }
        test::ForgetInput();
    });
}

}  // namespace
}  // namespace qm
