#include "windows/kit/dialogs/tool_dialog.h"

#include <utility>

#include "engine/base/scoped_value.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/master_tone_record.h"
#include "engine/preview/preview.h"
#include "engine/session/measured_colors.h"
#include "engine/settings/general_settings.h"
#include "engine/source/session_view.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr unsigned kAltInterval = 100;  // ms
constexpr int kResetAllText = 401;

bool gIsToolOpen = false;
HWND gOpenTool;

}  // namespace

const bool& gToolDialogOpen = gIsToolOpen;
HWND GetOpenTool() { return IsWindow(gOpenTool) ? gOpenTool : HWND(); }

bool ToolDialog::RunTool() {
    if (gToolDialogOpen) return false;
    m_accepted = false;
    MeasureFixedPipettes();
    {
        // Ends also when the tool fails for lack of memory, so that others can open.
        const ScopedValue open(gIsToolOpen, true);
        const PreviewMouseWatch watch([this](const MouseInput& mouse, bool isOver) {
            return HandlePreviewMouse(mouse, isOver);
        });
        m_undo.emplace();
        Run();
        m_undo.reset();
    }
    // Until now only the preview has followed.
    TheSessionView().FrameChanged();
    return m_accepted;
}

void ToolDialog::BeginAgain(const std::function<void()>& select) {
    m_undo.reset();
    select();
    m_undo.emplace();
    SaveForCancel();
    ForgetFrameSnapshots(PresentState());
}

// --- The dialog -----------------------------------------------------------------------------

bool ToolDialog::OnInitDialog() {
    gOpenTool = m_window;
    SaveForCancel();
    InitTool();
    // What opening the tool has changed is taken back by Cancel, or when the tool is closed.
    ForgetFrameSnapshots(PresentState());
    if (m_offersResetAll) {
        m_resetName = GetItemText(m_window, kReset);
        SetTimer(m_window, kAltTimer, kAltInterval);
    }
    return true;
}

void ToolDialog::OnInitDone() {
    m_fields.Show();
    ShowValues();
}

void ToolDialog::ShowControls() {
    m_fields.EndTyping();
    OnInitDone();
}

bool ToolDialog::OnCommand(int control, int notification) {
    if (m_fields.HandleCommand(control, notification)) {
        if (notification == EN_SETFOCUS) OnFieldFocused(control);
        return true;
    }
    switch (control) {
        case IDOK:
            m_fields.Correct();
            if (!CanClose(true)) return true;
            m_accepted = true;
            return m_done = true;
        case IDCANCEL:
            if (!CanClose(false)) return true;
            RestoreForCancel();
            UpdateToolPreview();
            return m_done = true;
        case kReset:
            TakeUndoPoint();
            m_offersResetAll&& IsKeyDown(VK_ALT) ? ResetAllValues() : ResetValues();
            Changed();
            return true;
        case kUndoCommand:
            Undo();
            return true;
        default:
            return OnToolCommand(control, notification);
    }
}

bool ToolDialog::OnScroll(int control, int code) {
    return m_fields.HandleScroll(control, code) || OnToolScroll(control, code);
}

bool ToolDialog::OnTimer(uintptr_t id) {
    if (id == kAltTimer) NameResetButton();
    return m_fields.HandleTimer(id) || OnToolTimer(id);
}

void ToolDialog::NameResetButton() {
    SetItemTextIfChanged(m_window, kReset,
                         IsKeyDown(VK_ALT) ? LoadString(kResetAllText) : m_resetName);
}

bool ToolDialog::OnDestroy() {
    ShowPreviewCursor(false);
    OnToolClosed();
    return true;
}

// --- Values, undo and preview ---------------------------------------------------------------

void ToolDialog::SetFields(std::vector<NumberField> fields) {
    m_fields.Attach(m_window, std::move(fields),
                    {.beforeChange =
                         [this] {
                             BeginChange();
                             m_beforeTyping = PresentSettings();
                         },
                     .restart = [this] { Restore(m_beforeTyping); },
                     .changed = [this](bool isMoving) { ShowChange(isMoving); }});
}

void ToolDialog::TakeUndoPoint() {
    m_fields.EndTyping();
    BeginChange();
}

void ToolDialog::BeginChange() {
    // What the mouse does with a control until it is released is one step, begun by its press.
    if (!m_isOneStep && !IsControlHeld()) SaveFrameSnapshot(PresentState());
}

void ToolDialog::TakeBackChange() { BringBackState(RestoreFrameSnapshot()); }

void ToolDialog::GiveUpDrag() {
    TakeBackChange();
    Changed();
}

void ToolDialog::Undo() {
    const auto state = SwapFrameSnapshot(PresentState());
    if (!state) return MessageBeep();
    BringBackState(*state);
    Changed();
}

void ToolDialog::Changed() {
    m_fields.EndTyping();
    ShowChange(false);
}

void ToolDialog::Changing() {
    m_fields.EndTyping();
    ShowChange(true);
}

bool ToolDialog::Change(const std::function<void()>& change) {
    TakeUndoPoint();
    change();
    Changed();
    return true;
}

void ToolDialog::ShowChange(bool isMoving) {
    OnInitDone();
    if (isMoving) {
        // Comes behind all slider moves that wait, so that one new preview serves them all.
        if (!std::exchange(m_previewIsWaiting, true)) {
            Tasks()->Post([this] {
                if (std::exchange(m_previewIsWaiting, false)) OnPreviewUpdate(true);
            });
        }
    } else {
        m_previewIsWaiting = false;
        UpdateToolPreview();
    }
}

void ToolDialog::OnPreviewUpdate(bool isMoving) {
    if (!HasPreview() || (isMoving && gGeneralSettings.generalNoRealtime)) return;
    UpdatePreview(CurrentFrame());
}

void ToolDialog::ResetValues() { RestoreForCancel(); }

void ToolDialog::SaveForCancel() { m_saved = PresentSettings(); }

void ToolDialog::RestoreForCancel() { Restore(m_saved); }

ToolDialog::Settings ToolDialog::PresentSettings() { return {CurrentFrame(), gMasterToneRecord}; }

void ToolDialog::Restore(const Settings& settings) {
    CurrentFrame() = settings.frame;
    WritableMasterToneRecord() = settings.tone;
}

// --- The mouse on the preview ---------------------------------------------------------------

bool ToolDialog::HandlePreviewMouse(const MouseInput& mouse, bool isOver) {
    // While the tool itself waits for another dialog, the preview is out of reach.
    if (IsOver() || !IsWindowEnabled(m_window)) return false;
    ShowPreviewCursor(isOver);
    if (HasGivenUp() && mouse.kind == MouseInput::Move) return true;
    if (!isOver && !m_isDragging) return false;
    // The press of a double click has come before it.
    if (mouse.kind == MouseInput::DoubleClick && m_isDragging) return true;
    const bool isPress = mouse.kind == MouseInput::Press || mouse.kind == MouseInput::DoubleClick;
    if (isPress) HoldMouse(true);
    const bool used = OnPreviewMouse(mouse);
    if (isPress) m_isDragging = used;
    if (mouse.kind == MouseInput::Release) m_isDragging = false;
    HoldMouse(m_isDragging);
    return used;
}

void ToolDialog::UpdatePreviewCursor() { ShowPreviewCursor(IsPreviewUnderMouse()); }

void ToolDialog::ShowPreviewCursor(bool isOver) {
    const int cursor = isOver ? PreviewCursor() : 0;
    if (cursor == std::exchange(m_shownCursor, cursor)) return;
    if (cursor == kNoCursor) {
        SetCursor(nullptr);
    } else {
        SetCursorShape(cursor != 0 ? cursor : IDC_ARROW);
    }
}

}  // namespace qm
