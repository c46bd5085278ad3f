// The work-flow assistant leads a person who does nothing but answer.
#include "windows/main/dialogs/flow_guide.h"

#include <set>

#include "dialogs/assistant.h"
#include "dialogs/assistant_preferences.h"
#include "dialogs/gradation.h"
#include "dialogs/output_size.h"
#include "engine/preview/preview.h"
#include "engine/settings/flow_guide_prefs.h"
#include "engine/source/current_image.h"
#include "engine/source/session_view.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/main/commands.h"

namespace qm {
using namespace dialogs::assistant;
namespace {

class FlowGuideTest : public MainWindowTest {
 protected:
    // Opens the guide with its button in the main window. The check is an EXPECT because an ASSERT
    // can't be used in a function that returns a value; a null handle is passed on to the caller.
    static HWND OpenGuide() {
        test::Click(GetDlgItem(GetMainWindow(), kAssistantCommand));
        EXPECT_TRUE(GetFlowGuideWindow());
        return GetFlowGuideWindow();
    }
    // What happens when the person waits.
    static void Wait() {
        // Fires the timer that drives the run instead of waiting for it, then handles what this
        // has caused. The tests count on one call for each step of the run.
        test::FireTimer(GetFlowGuideWindow(), kRunTimer);
        test::Pump();
    }
    static void AcceptDialog(int id) {
        // The dialog opens inside Wait() and holds it up until it is closed, so the answer must be
        // in place before.
        test::WhenModal([id](HWND dialog) {
            EXPECT_EQ(GetDialogId(dialog), id);
            test::Click(GetDlgItem(dialog, IDOK));
        });
        Wait();
    }
};

TEST_F(FlowGuideTest, LeadsFromThePictureToTheFile) {
    const std::string picture = CopySample("lake.jpg");
    const std::string finished = m_home.Folder().File("finished.tif");
    RunSession([&](HWND) {
        test::Click(GetDlgItem(OpenGuide(), kStart));
        // Like the dialogs, the file question comes up during the next Wait(), so its answer is
        // given ahead.
        test::AnswerFile({picture});
        Wait();
        EXPECT_EQ(gCurrentImage.path, picture);

        Wait();
        EXPECT_FALSE(test::LastAlert().empty()) << "asks for the frame";
        // A further tick must not carry the guide past a frame that nobody has drawn. Return in
        // the preview then confirms the frame and lets the run go on.
        Wait();
        EXPECT_TRUE(IsFlowGuideWaiting()) << "until the person has drawn it";
        test::Key(PreviewItem(), VK_RETURN);
        EXPECT_FALSE(IsFlowGuideWaiting());

        Wait();  // adjusts the frame
        AcceptDialog(dialogs::gradation::kDialog);
        AcceptDialog(dialogs::output_size::kDialog);
        test::AnswerFile({finished});
        Wait();
        EXPECT_TRUE(std::filesystem::exists(finished));
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(GetFlowGuideWindow(), kStop))) << "the run is over";
    });
}

// With all steps on, for a person who cancels every dialog.
class AllSteps : public FlowGuideTest, public testing::WithParamInterface<bool> {
 protected:
    // The language is global. Resetting it here also works when a test has stopped at a failed
    // ASSERT.
    ~AllSteps() override { SetLanguage("en"); }

    // Cancels this dialog and all that follow.
    void Cancel(HWND dialog) {
        // The handler for the next dialog is set before this one closes, since the click may open
        // the next at once. One handler is therefore always left over, which ForgetInput removes
        // at the end of the test.
        test::WhenModal([this](HWND next) { Cancel(next); });
        const HWND cancel = GetDlgItem(dialog, IDCANCEL);
        // Notices that have no visible "Cancel" are closed with "OK".
        test::Click(IsWindowVisible(cancel) ? cancel : GetDlgItem(dialog, IDOK));
    }
};
INSTANTIATE_TEST_SUITE_P(ColorAndGrey, AllSteps, testing::Bool());

TEST_P(AllSteps, NeverWaitForWhatWasCancelled) {
    const bool isGrey = GetParam();
    RunSession([&](HWND) {
        FlowGuidePrefs prefs;
        prefs.stepEnabled.fill(1);
        EXPECT_TRUE(SaveFlowGuidePrefs(prefs));
        if (isGrey) {
            // Kind 0 makes the frame grey, which takes two steps out of the run.
            CurrentFrame().imageKind = 0;
            TheSessionView().FrameChanged();
        }
        const HWND guide = OpenGuide();
        test::Click(GetDlgItem(guide, kStart));
        test::WhenModal([this](HWND dialog) { Cancel(dialog); });
        std::set<std::string> helpTexts;
        // "Stop" is enabled for as long as the run lasts. The limit inside ends a run that hangs
        // at a step instead of looping forever.
        for (int step = 0; IsWindowEnabled(GetDlgItem(guide, kStop)); ++step) {
            ASSERT_LT(step, kFlowGuideSteps) << "the run doesn't end";
            // Read before the tick, while the text still belongs to the current step. As a set it
            // counts different texts, not ticks.
            helpTexts.insert(GetItemText(guide, kHelpText));
            // An empty answer cancels the file question.
            test::AnswerFile({});
            Wait();
            if (!IsFlowGuideWaiting()) continue;
            // Drawing the frame is the only step that may wait for the person. The loop counts
            // from 0 and the steps from 1, hence the + 1.
            EXPECT_EQ(step + 1, int{kDrawFrameStep}) << GetItemText(guide, kHelpText);
            test::Key(PreviewItem(), VK_RETURN);
        }
        EXPECT_EQ(helpTexts.size(), isGrey ? 9u : 11u);
        EXPECT_FALSE(IsFlowGuideWaiting());
        test::ForgetInput();
    });
}

TEST_F(FlowGuideTest, StaysAtItsStepWhenNoOtherPictureIsChosen) {
    RunSession([](HWND) {
        const HWND guide = OpenGuide();
        test::Click(GetDlgItem(guide, kOutputSize));
        test::AnswerFile({});
        // The command succeeds although the file question is cancelled, but without a new picture
        // the guide must not move on from the step chosen above.
        EXPECT_TRUE(RunCommand(kOpenImageCommand));
        EXPECT_TRUE(IsItemChecked(guide, kOutputSize));
    });
}

TEST_F(FlowGuideTest, IsAsHighAsItsStepsNeed) {
    RunSession([](HWND) {
        const auto height = [] {
            RECT rect;
            GetWindowRect(GetFlowGuideWindow(), &rect);
            return rect.bottom - rect.top;
        };
        const HWND guide = OpenGuide();
        const int before = height();
        // Switches one step on or off in the preferences. The handler comes first, because the
        // click on the button opens a modal dialog.
        const auto toggle = [&](int box) {
            test::WhenModal([box](HWND dialog) {
                test::Click(GetDlgItem(dialog, box));
                test::Click(GetDlgItem(dialog, IDOK));
            });
            test::Click(GetDlgItem(guide, kPreferences));
            test::Pump();
        };
        toggle(dialogs::assistant_preferences::kGradation);
        EXPECT_LT(height(), before);
        // At the edge of the screen its "Start" would be out of reach.
        RECT place;
        MONITORINFO monitor;
        GetWindowRect(guide, &place);
        ASSERT_TRUE(GetMonitorInfo(MonitorFromWindow(guide), &monitor));
        // Puts the lower edge of the guide on that of the work area, so that it can grow only by
        // moving up.
        SetWindowPos(guide, nullptr, place.left, monitor.rcWork.bottom - height(), 0, 0,
                     SWP_NOSIZE);
        // The histogram step was off, so one step more makes up for the one taken away, and the
        // first height returns.
        toggle(dialogs::assistant_preferences::kHistogram);
        EXPECT_EQ(height(), before);
        GetWindowRect(guide, &place);
        EXPECT_LE(place.bottom, monitor.rcWork.bottom);
    });
}

TEST_F(AllSteps, CanBeReadInEveryLanguage) {
    for (const char* const language : {"en", "ja", "pl", "zh_CN", "zh_TW"}) {
        SetLanguage(language);
        RunSession([&](HWND) {
            FlowGuidePrefs prefs;
            prefs.stepEnabled.fill(1);
            EXPECT_TRUE(SaveFlowGuidePrefs(prefs));
            const HWND guide = OpenGuide();
            for (const int step :
                 {kOpenImage, kDrawFrame, kMagnify, kAdjust, kHistogram, kGradation, kColorBalance,
                  kSelectiveColors, kOutputSize, kSharpness}) {
                // A click on a step that is already chosen would carry it out, so only the others
                // are clicked.
                if (!IsItemChecked(guide, step)) test::Click(GetDlgItem(guide, step));
                EXPECT_TRUE(IsItemChecked(guide, step));
                for (const std::string& fault : test::FindDialogFaults(guide))
                    ADD_FAILURE() << language << " " << step << ": " << fault;
            }
        });
    }
}

TEST_F(FlowGuideTest, OpensAndMagnifiesWhateverTheViewIs) {
    const std::string picture = CopySample("lake.jpg");
    RunSession([&](HWND) {
        FlowGuidePrefs prefs;
        prefs.stepEnabled.fill(1);
        EXPECT_TRUE(SaveFlowGuidePrefs(prefs));
        const HWND guide = OpenGuide();
        DoubleRect& frame = CurrentFrame().frameRect;
        // The frame is made a third as wide and high, so that there is something to magnify.
        frame.width /= 3;
        frame.height /= 3;
        test::Click(GetDlgItem(guide, kMagnify));
        // The first round starts from the whole picture, the second from a preview that is already
        // zoomed. In each, the click before chose the step and this one carries it out.
        for (int i = 0; i < 2; ++i) {
            test::WhenModal([](HWND notice) { test::Click(GetDlgItem(notice, IDOK)); });
            test::Click(GetDlgItem(guide, kMagnify));
            // A notice need not appear; an unused handler would otherwise answer some later
            // dialog.
            test::ForgetInput();
            EXPECT_TRUE(IsPreviewZoomed());
            test::Click(GetDlgItem(guide, kMagnify));  // chooses it again
        }
        test::Click(GetDlgItem(guide, kOpenImage));
        test::AnswerFile({picture});
        test::Click(GetDlgItem(guide, kOpenImage));
        EXPECT_EQ(gCurrentImage.path, picture);
        EXPECT_FALSE(IsPreviewZoomed());
    });
}

TEST_F(FlowGuideTest, RestsWhileTheLightTableIsOpen) {
    RunSession([&](HWND) {
        const HWND guide = OpenGuide();
        const std::string first = GetItemText(guide, kHelpText);
        test::Click(GetDlgItem(guide, kStart));
        // The same command opens the light table and, further down, closes it.
        RunCommand(kLightTableCommand);
        EXPECT_FALSE(IsWindowVisible(guide));
        // The timer may still fire while the guide is hidden, but the run must not go on: the help
        // text shows that the step is the same.
        Wait();
        EXPECT_EQ(GetItemText(guide, kHelpText), first);
        RunCommand(kLightTableCommand);
        EXPECT_TRUE(IsWindowVisible(guide));
    });
}

TEST_F(FlowGuideTest, OpensAtStartupWhenThePersonWantsIt) {
    RunSession([](HWND) {
        EXPECT_FALSE(GetFlowGuideWindow());
        FlowGuidePrefs prefs;
        prefs.openAtStartup = 1;
        prefs.currentStep = kGradationStep;
        EXPECT_TRUE(SaveFlowGuidePrefs(prefs));
    });
    RunSession([](HWND) { EXPECT_TRUE(GetFlowGuideWindow()); });
    RunSession([](HWND) {
        FlowGuidePrefs damaged;
        // There is no such step. Saving doesn't object; loading has to notice it and return the
        // defaults as a whole.
        damaged.currentStep = 99;
        EXPECT_TRUE(SaveFlowGuidePrefs(damaged));
        EXPECT_EQ(LoadFlowGuidePrefs(), FlowGuidePrefs());
    });
}

}  // namespace
}  // namespace qm
