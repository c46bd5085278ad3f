// `ToolDialog` is what all correction dialogs share: only one is open at a time, it stands where it
// stood last time, shows its effect on the preview while values change, lets the person work on
// the preview, undoes the last change with Ctrl+Z, and takes everything back on Cancel.
//
// A tool derives from it, names its number fields in `InitTool` and does the rest in the operations
// below. Buttons 1, 2 and 3 are OK, Cancel and Reset. docs/windows.md shows examples.
#pragma once

#include <functional>
#include <optional>

#include "engine/frames/frame_settings.h"
#include "engine/frames/tone_channel_block.h"
#include "engine/session/frame_snapshots.h"
#include "windows/kit/controls/number_fields.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {

// Set while a correction dialog is open; others don't open then.
extern const bool& gToolDialogOpen;
HWND GetOpenTool();  // null without one

class ToolDialog : public DialogPanelBase {
 public:
    ToolDialog(HWND owner, int dialogId, DialogPlace place) : DialogPanelBase(owner, dialogId) {
        RememberPlace(place);
        m_takesUndoKey = true;
    }

    // Opens the tool and waits. True when the person kept the changes; false also when another tool
    // is open.
    bool RunTool();

 protected:
    // --- What a tool does -------------------------------------------------------------------

    // Prepares the controls and names the number fields (`SetFields`).
    virtual void InitTool() {}
    // Brings the controls up to date; number fields do it by themselves. Called at the start, after
    // every change of a number field, after undo and Reset.
    virtual void ShowValues() {}
    // A button, check box or list. Take an undo point before changing anything.
    virtual bool OnToolCommand(int /*control*/, int /*notification*/) { return false; }
    // A person has gone to one of the number fields.
    virtual void OnFieldFocused(int /*edit*/) {}
    virtual bool OnToolScroll(int /*control*/, int /*code*/) { return false; }
    virtual bool OnToolTimer(uintptr_t /*id*/) { return false; }
    virtual void OnToolClosed() {}
    // Shows the changed settings on the preview. Base: computes the current frame again.
    // `isMoving`: a slider is being dragged and more changes follow.
    virtual void OnPreviewUpdate(bool isMoving);

    // Button 3. Base: all settings as they were when the tool was opened.
    virtual void ResetValues();
    // The same with Alt held, where the tool has set `m_offersResetAll`.
    virtual void ResetAllValues() { ResetValues(); }

    // Asked on OK (`keepsChanges`) and on Cancel, before anything is taken back: false leaves the
    // tool open. What is stored elsewhere is stored here, and may fail.
    virtual bool CanClose(bool /*keepsChanges*/) { return true; }

    // Base: the current frame with its master tones. A tool that changes other settings too saves
    // and restores them here, for Cancel...
    virtual void SaveForCancel();
    virtual void RestoreForCancel();
    // ...and here for Ctrl+Z, which brings back the frame before it calls `BringBackState`.
    virtual ToolState PresentState() { return {}; }
    virtual void BringBackState(const ToolState& /*state*/) {}
    // Ctrl+Z. Base: the last change, or the way back to it.
    virtual void Undo();
    // The current frame as it was when the tool was opened.
    const FrameSettings& SavedFrame() const { return m_saved.frame; }

    // The mouse on the preview, in its pixels. True when the tool used it. After a used press,
    // moves and the release come here wherever the mouse is.
    virtual bool OnPreviewMouse(const MouseInput& /*mouse*/) { return false; }
    // The cursor over the preview; 0: the arrow.
    virtual int PreviewCursor() { return 0; }
    // Escape while the mouse is held down, on the dialog or on the preview. Base: takes back all
    // that has changed since it was pressed.
    void GiveUpDrag() override;

    // --- What a tool calls ------------------------------------------------------------------

    void SetFields(std::vector<NumberField> fields);
    // Before a change that the person can undo; nothing has to change. Number fields do it by
    // themselves.
    void TakeUndoPoint();
    // Gives up what has changed since then, such as by a drag that ended with Escape.
    void TakeBackChange();
    // Shows a change that was made outside the number fields, in the controls and on the preview.
    void Changed();
    // The same for each step of a drag; `Changed` comes at its end.
    void Changing();
    // All of it: a change that is one step for Ctrl+Z. Answers true, as `OnToolCommand` does then.
    bool Change(const std::function<void()>& change);
    // Brings all controls up to date when only what they show is another, not the settings.
    void ShowControls();
    // For another frame, which `select` makes the current one: as OK, and opening the tool for it.
    void BeginAgain(const std::function<void()>& select);
    // When only what the preview shows is another.
    void UpdateToolPreview() { OnPreviewUpdate(false); }
    // Asks for `PreviewCursor` again, when a key has changed it while the mouse rests.
    void UpdatePreviewCursor();

    static constexpr int kReset = 3;
    static constexpr int kNoCursor = -1;  // for `PreviewCursor`: the tool draws its own

    bool m_offersResetAll = false;  // button 3 reads "Reset All" while Alt is held
    bool m_isOneStep = false;       // all changes until it is off again are one for Ctrl+Z

 private:
    // These are the frame's own; tools have those above.
    // What was done in the tool is work, too.
    void OnQuit() final { OnCommand(IDOK, BN_CLICKED); }
    void MousePressed() final { BeginChange(); }
    bool OnInitDialog() final;
    void OnInitDone() final;
    bool OnCommand(int control, int notification) final;
    bool OnScroll(int control, int code) final;
    bool OnTimer(uintptr_t id) final;
    bool OnDestroy() final;

    // What number fields change, and what Cancel brings back.
    struct Settings {
        FrameSettings frame;
        ToneChannelBlock tone;
    };
    static Settings PresentSettings();
    static void Restore(const Settings& settings);

    void ShowChange(bool isMoving);
    void NameResetButton();
    void ShowPreviewCursor(bool isOver);

    bool HandlePreviewMouse(const MouseInput& mouse, bool isOver);
    void BeginChange();

    std::optional<ToolUndo> m_undo;  // while the tool is open
    NumberFields m_fields;
    Settings m_saved;
    Settings m_beforeTyping;
    std::string m_resetName;  // empty where "Reset All" isn't offered
    bool m_accepted = false;
    bool m_previewIsWaiting = false;
    bool m_isDragging = false;  // on the preview
    int m_shownCursor = 0;      // over the preview; 0: it isn't ours
};

}  // namespace qm
