#include "windows/main/dialogs/flow_guide.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "dialogs/assistant.h"
#include "dialogs/assistant_preferences.h"
#include "engine/base/alerts.h"
#include "engine/base/scoped_value.h"
#include "engine/frames/frame_list.h"
#include "engine/preview/preview.h"
#include "engine/session/host_identity.h"
#include "engine/settings/flow_guide_prefs.h"
#include "platform/message_depth.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/frames/output_size_dialog.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/notices/help_texts.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/own_windows.h"
#include "windows/kit/places/window_places.h"
#include "windows/main/commands.h"
#include "windows/main/main_busy.h"
#include "windows/main/main_commands.h"
#include "windows/main/palette/frame_fields.h"
#include "windows/main/palette/palette.h"
#include "windows/tone/gradation_dialog.h"

namespace qm {
namespace {

namespace assistant = dialogs::assistant;
namespace preferences = dialogs::assistant_preferences;

struct StepItems {
    int button;    // in the assistant
    int checkBox;  // in its preferences
    int helpText;
};
constexpr StepItems kSteps[kFlowGuideSteps] = {
    {assistant::kOpenImage, preferences::kOpenImage, 1817},
    {assistant::kDrawFrame, preferences::kDrawFrame, 1807},
    {assistant::kMagnify, preferences::kMagnify, 1808},
    {assistant::kAdjust, preferences::kAdjust, 1809},
    {assistant::kHistogram, preferences::kHistogram, 1810},
    {assistant::kGradation, preferences::kGradation, 1811},
    {assistant::kColorBalance, preferences::kColorBalance, 1812},
    {assistant::kSelectiveColors, preferences::kSelectiveColors, 1813},
    {assistant::kOutputSize, preferences::kOutputSize, 1819},
    {assistant::kSharpness, preferences::kSharpness, 1820},
    {assistant::kProcess, preferences::kProcess, 1818}};

// Steps count from 1.
const StepItems& ItemsOf(int step) { return kSteps[step - 1]; }

// 0: the control belongs to no step.
int StepOf(int control, int StepItems::*item) {
    const auto found = std::ranges::find(kSteps, control, item);
    return found == std::end(kSteps) ? 0 : static_cast<int>(found - std::begin(kSteps)) + 1;
}

// --- Preferences ----------------------------------------------------------------------------

class FlowGuidePrefsDialog : public DialogPanelBase {
 public:
    FlowGuidePrefsDialog(HWND owner, const FlowGuidePrefs& prefs)
        : DialogPanelBase(owner, preferences::kDialog), m_prefs(prefs) {
        RememberPlace(DialogPlace::kAssistantPreferences, FirstPlace::kOwner);
    }
    bool IsAccepted() const { return m_isAccepted; }
    const FlowGuidePrefs& Prefs() const { return m_prefs; }

 private:
    bool OnInitDialog() override {
        for (int step = 1; step <= kFlowGuideSteps; ++step)
            SetItemCheck(m_window, ItemsOf(step).checkBox, m_prefs.IsOn(step));
        SetItemCheck(m_window, preferences::kOpenAtStartup, m_prefs.openAtStartup != 0);
        SetItemCheck(m_window, preferences::kShowHelp, m_prefs.showHelp != 0);
        return true;
    }
    bool OnCommand(int control, int) override {
        const bool isOn = IsItemChecked(m_window, control);
        if (const int step = StepOf(control, &StepItems::checkBox)) {
            uint8_t& enabled = m_prefs.stepEnabled[step - 1];
            enabled = isOn;
            if (m_prefs.CountEnabledSteps() >= kFewestFlowGuideSteps) return true;
            enabled = 1;
            SetItemCheck(m_window, control, true);
            MessageBeep();
            return true;
        }
        switch (control) {
            case preferences::kOpenAtStartup:
                m_prefs.openAtStartup = isOn;
                return true;
            case preferences::kShowHelp:
                m_prefs.showHelp = isOn;
                return true;
            case IDOK:
                m_isAccepted = true;
                return m_done = true;
            default:
                return false;
        }
    }

    FlowGuidePrefs m_prefs;
    bool m_isAccepted = false;
};

// --- The assistant --------------------------------------------------------------------------

class FlowGuideWindow : public DialogPanelBase, private SessionView {
 public:
    explicit FlowGuideWindow(HWND owner) : DialogPanelBase(owner, assistant::kDialog) {
        RememberPlace(DialogPlace::kAssistant);
    }
    ~FlowGuideWindow() override { Close(); }

    bool IsWaiting() const { return m_state == State::kPaused || m_state == State::kByHand; }
    bool IsWaitingOnNote() const { return IsWaiting() && m_isNoteShown; }
    void Resume();
    void Reset();
    void StartAt(int step);

 private:
    enum class State {
        kIdle,
        kRunning,  // the next step begins soon
        kPaused,   // a step of a run waits for the person
        kByHand,   // so does one that the person has begun
    };
    static constexpr unsigned kStepDelay = 3000;  // ms

    bool OnInitDialog() override;
    bool OnDestroy() override;
    bool OnCommand(int control, int notification) override;
    bool OnTimer(uintptr_t id) override;
    bool OnKey(const KeyInput& key) override;
    void SessionChanged() override { ShowState(); }

    void Stop();
    int FindStep(int from) const;
    void SetStep(int step);
    void SetState(State state);
    void ShowState();
    void FitHeight();
    void PressStep(int step);
    void RunCurrentStep();
    void RunTool(int step);
    void ChoosePrefs();

    FlowGuidePrefs m_prefs = LoadFlowGuidePrefs();
    State m_state = State::kIdle;
    bool m_isBusy = false;       // a step is being carried out
    bool m_isNoteShown = false;  // the person was asked to draw the frame
    int m_shownItems = 0;
    bool m_beginsAgain = false;  // the step that is being carried out has lost the picture
};
std::unique_ptr<FlowGuideWindow> gFlowGuide;

bool FlowGuideWindow::OnInitDialog() {
    AddOwnWindow(m_window, {.hasMainKeys = true});
    AddSessionWindow(this);
    SetHelpOverride([this]() -> std::optional<HelpText> {
        constexpr int kDrawAndPressEnter = 37012;
        if (!IsWaitingOnNote()) return std::nullopt;
        return HelpText{LoadString(kDrawAndPressEnter), true};
    });
    SetStep(m_prefs.currentStep);
    return true;
}

bool FlowGuideWindow::OnDestroy() {
    KillTimer(m_window, kRunTimer);
    SetHelpOverride({});
    RemoveSessionWindow(this);
    m_state = State::kIdle;
    SaveFlowGuidePrefs(m_prefs);
    return true;
}

// Two steps are about colours only.
bool IsUseful(int step) {
    const bool isForColors = step == kGlobalColorsStep || step == kSelectiveColorsStep;
    return !isForColors || (!gFrameList.empty() && CurrentFrame().imageKind == kColorImageKind);
}

// The next one that is on and has something to do; 0 when there is none.
int FlowGuideWindow::FindStep(int from) const {
    int step = m_prefs.FindEnabledStep(from);
    while (step != 0 && !IsUseful(step)) step = m_prefs.FindEnabledStep(step + 1);
    return step;
}

// Behind the last step a run ends, and the first one comes again.
void FlowGuideWindow::SetStep(int step) {
    if (m_isBusy) return;
    int next = FindStep(std::max(step, 1));
    if (next == 0) {
        if (m_state == State::kRunning || m_state == State::kPaused) SetState(State::kIdle);
        next = FindStep(1);
    }
    m_prefs.currentStep = next != 0 ? next : m_prefs.FindEnabledStep(1);
    ShowState();
}

void FlowGuideWindow::SetState(State state) {
    m_state = state;
    KillTimer(m_window, kRunTimer);
    if (state == State::kRunning) SetTimer(m_window, kRunTimer, kStepDelay);
    ShowState();
}

void FlowGuideWindow::ShowState() {
    if (!m_window) return;
    const bool isRunning = m_state == State::kRunning || m_state == State::kPaused;
    for (int step = 1; step <= kFlowGuideSteps; ++step) {
        const int button = ItemsOf(step).button;
        ShowItemUnlessOffscreen(m_window, button, m_prefs.IsOn(step));
        EnableItem(m_window, button, IsUseful(step) && !IsEditingJobEntry());
        SetItemCheck(m_window, button, step == m_prefs.currentStep);
    }
    ShowItemUnlessOffscreen(m_window, assistant::kHelpText, m_prefs.showHelp);
    SetItemTextIfChanged(m_window, assistant::kHelpText,
                         LoadString(ItemsOf(m_prefs.currentStep).helpText));
    FitHeight();
    EnableItem(m_window, assistant::kStart, !isRunning && !IsEditingJobEntry());
    EnableItem(m_window, assistant::kStop, isRunning);
    EnableItem(m_window, assistant::kPreferences, !isRunning);
}

// No lower than its controls need, which are more or fewer with the steps.
void FlowGuideWindow::FitHeight() {
    const int shown = 2 * m_prefs.CountEnabledSteps() + (m_prefs.showHelp ? 1 : 0);
    if (std::exchange(m_shownItems, shown) == shown) return;
    RECT client;
    GetClientRect(m_window, &client);
    ResizeWindow(m_window, client.right, 1);
    Tasks()->Post([this] { ShowAllOfWindow(m_window); });  // once it has grown
}

void FlowGuideWindow::Resume() {
    if (!IsWaiting()) return;
    const bool isFrameDrawn = std::exchange(m_isNoteShown, false);
    SetState(m_state == State::kPaused ? State::kRunning : State::kIdle);
    if (isFrameDrawn) SetStep(kDrawFrameStep + 1);
    SetForegroundWindow(m_window);
}

void FlowGuideWindow::Stop() {
    m_isNoteShown = false;
    SetState(State::kIdle);
}

// The picture is missing that the further steps are for.
void FlowGuideWindow::Reset() {
    Stop();
    m_beginsAgain = m_isBusy;
    SetStep(kOpenImageStep);
}

void FlowGuideWindow::StartAt(int step) {
    if (m_state == State::kIdle) SetStep(step);
}

// --- Steps ----------------------------------------------------------------------------------

// The first click chooses a step, the second one takes it.
void FlowGuideWindow::PressStep(int step) {
    if (m_state != State::kIdle) {
        IsWaiting() ? Resume() : MessageBeep();
        ShowState();
    } else if (step != m_prefs.currentStep) {
        SetStep(step);
    } else {
        SetState(State::kByHand);
        RunCurrentStep();
    }
}

void FlowGuideWindow::RunCurrentStep() {
    constexpr int kDrawFrameText = 1805;
    const int step = m_prefs.currentStep;
    FlushPendingFieldCorrection();
    {
        const ScopedValue busy(m_isBusy, true);
        if (m_state == State::kRunning) SetState(State::kPaused);
        if (step == kDrawFrameStep) {
            MessageBox(m_window, LoadString(kDrawFrameText), LoadString(kNoteTitle),
                       MB_ICONINFORMATION);
            m_isNoteShown = true;
            SetActiveWindow(GetMainWindow());
        } else {
            // It is the last one, and may end the session.
            if (step == kProcessStep) SetState(State::kIdle);
            RunTool(step);
        }
    }
    if (step == kDrawFrameStep) return;  // until the frame is drawn
    // Tools come back when the person is done with them, or when they have refused to open.
    if (IsWaiting()) Resume();
    SetStep(std::exchange(m_beginsAgain, false) ? int{kOpenImageStep} : step + 1);
}

void FlowGuideWindow::RunTool(int step) {
    if (!IsUseful(step)) return;
    switch (step) {
        case kOpenImageStep:
            ChooseImage();
            break;
        case kZoomStep:
            // The tool would lead back to the whole picture.
            if (!IsPreviewZoomed()) RunCommand(kFrameZoomCommand);
            break;
        case kAutoAdjustStep:
            RunCommand(kAutoAdjustCommand);
            break;
        case kHistogramStep:
            RunCommand(kHistogramCommand);
            break;
        case kGradationStep:
            RunGradationDialog(GetControlPalette(), true);
            break;
        case kGlobalColorsStep:
            RunCommand(kGlobalColorsCommand);
            break;
        case kSelectiveColorsStep:
            RunCommand(kSelectiveColorsCommand);
            break;
        case kOutputSizeStep:
            RunOutputSizeDialog(m_window, ItemsOf(step).button);
            break;
        case kSharpenStep:
            ChooseFrameFilter(SharpenMode::Usm);
            break;
        case kProcessStep:
            RunCommand(kProcessCommand);
            break;
        default:
            break;
    }
}

bool FlowGuideWindow::OnTimer(uintptr_t id) {
    if (id != kRunTimer) return false;
    // The person may have opened something else meanwhile: a dialog, a menu, the light table or an
    // entry of a job.
    const bool isFree = MainBusyState() == MainBusy::kIdle && !IsInsideOtherMessage() &&
                        !IsEditingJobEntry() && IsWindowEnabled(m_window) &&
                        IsWindowVisible(m_window) && !IsIconic(GetMainWindow());
    if (m_state == State::kRunning && isFree) RunCurrentStep();
    return true;
}

// Enter says that the frame is drawn, as it does in the windows where that is done.
bool FlowGuideWindow::OnKey(const KeyInput& key) {
    if (!key.IsPress(VK_RETURN) || !IsWaiting()) return false;
    Resume();
    return true;
}

void FlowGuideWindow::ChoosePrefs() {
    FlowGuidePrefsDialog dialog(m_window, m_prefs);
    dialog.Run();
    if (!dialog.IsAccepted()) return;
    m_prefs = dialog.Prefs();
    SetStep(m_prefs.currentStep);
}

bool FlowGuideWindow::OnCommand(int control, int notification) {
    if (MainBusyState() != MainBusy::kIdle) {
        ShowState();
        return true;
    }
    if (const int step = StepOf(control, &StepItems::button)) {
        if (notification == BN_CLICKED) PressStep(step);
        return true;
    }
    switch (control) {
        case assistant::kStart:
            SetState(State::kRunning);
            SetFocus(GetDlgItem(m_window, assistant::kStop));
            return true;
        case assistant::kStop:
            Stop();
            SetFocus(GetDlgItem(m_window, assistant::kStart));
            return true;
        case assistant::kPreferences:
            ChoosePrefs();
            return true;
        case IDCANCEL:
        case kCloseCommand:
            SetActiveWindow(GetMainWindow());
            return false;  // closes it
        default:
            return RunCommand(control);
    }
}

}  // namespace

void ToggleFlowGuide() {
    if (GetFlowGuideWindow()) return CloseFlowGuide();
    // Its steps lead to the palette.
    if (IsBasicMode()) return;
    gFlowGuide = std::make_unique<FlowGuideWindow>(GetMainWindow());
    gFlowGuide->Open();
}

void OpenFlowGuideAtStart() {
    if (IsHostLightTableLauncher() || IsHostHotFolderLauncher()) return;
    if (LoadFlowGuidePrefs().openAtStartup) ToggleFlowGuide();
}

void CloseFlowGuide() { gFlowGuide.reset(); }

HWND GetFlowGuideWindow() { return gFlowGuide ? gFlowGuide->Window() : HWND(); }

bool IsFlowGuideWaiting() { return GetFlowGuideWindow() && gFlowGuide->IsWaiting(); }

void ResumeFlowGuide() {
    if (GetFlowGuideWindow()) gFlowGuide->Resume();
}

void FlowGuideImageRead() {
    if (!GetFlowGuideWindow()) return;
    gFlowGuide->IsWaiting() ? gFlowGuide->Resume() : gFlowGuide->StartAt(kDrawFrameStep);
}

void ResetFlowGuide() {
    if (GetFlowGuideWindow()) gFlowGuide->Reset();
}

}  // namespace qm
