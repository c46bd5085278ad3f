#include "windows/kit/presets/name_prompt.h"

#include <algorithm>

#include "dialogs/edit_box.h"
#include "dialogs/name.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/text/text_cut.h"
#include "engine/settings/resource_file.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/file_name_edit.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::name;
using namespace dialogs::edit_box;
namespace {

constexpr size_t kLongestText = 255;

// Of a longer text the person sees what there is room for, and words it anew.
bool TakeText(HWND window, int field, size_t longest, std::string& text) {
    const std::string typed = GetItemText(window, field);
    text = CutText(typed, longest);
    if (text == typed) return true;
    SetItemText(window, field, text);
    MessageBeep();
    return false;
}

class NamePrompt : public DialogPanelBase {
 public:
    NamePrompt(HWND owner, const std::string& name, int promptId)
        : DialogPanelBase(owner, dialogs::name::kDialog), m_name(name), m_promptId(promptId) {}
    std::optional<std::string> Ask() {
        Run();
        return m_accepted ? std::optional(m_name) : std::nullopt;
    }

 private:
    bool OnInitDialog() override {
        if (m_promptId != 0) SetItemString(m_window, kPrompt, m_promptId);
        SetItemText(m_window, kName, m_name);
        FocusItemAndSelect(m_window, kName);
        return true;
    }
    void PlaceWindow() override { CenterWindowOnWindow(m_window, GetTopWindow(m_owner)); }
    bool OnCommand(int control, int) override {
        if (control != IDOK) return false;
        if (!TakeText(m_window, kName, kLongestResourceName, m_name)) return true;
        m_accepted = m_done = !m_name.empty();
        if (!m_accepted) MessageBeep();
        return true;
    }

    std::string m_name;
    int m_promptId;
    bool m_accepted = false;
};

class InlineEditBox : public DialogPanelBase {
 public:
    InlineEditBox(HWND owner, const RECT& target, const std::string& text, bool severalLines)
        : DialogPanelBase(owner, dialogs::edit_box::kDialog),
          m_target(target),
          m_text(text),
          m_edit(severalLines ? kSeveralLines : kOneLine) {}
    std::optional<std::string> Ask() {
        Run();
        return m_accepted ? std::optional(m_text) : std::nullopt;
    }

 private:
    bool OnInitDialog() override {
        ShowItemUnlessOffscreen(m_window, kOneLine, m_edit == kOneLine);
        ShowItemUnlessOffscreen(m_window, kSeveralLines, m_edit != kOneLine);
        SetItemText(m_window, m_edit, m_text);
        if (m_edit == kOneLine) GuardFileNameEdit(GetDlgItem(m_window, kOneLine));
        return true;
    }
    void OnInitDone() override { FocusItemAndSelect(m_window, m_edit); }

    // The field lies exactly over the target, the buttons below its right end.
    void PlaceWindow() override {
        const int gap = UnitsToPixels(m_window, 4);
        const bool hasTarget = GetRectWidth(m_target) > 0 && GetRectHeight(m_target) > 0;
        RECT edit, ok, cancel;
        GetItemRect(m_window, m_edit, &edit);
        GetItemRect(m_window, kOk, &ok);
        GetItemRect(m_window, kCancel, &cancel);
        const int buttons = cancel.right - ok.left;
        const int width =
            std::max(hasTarget ? GetRectWidth(m_target) : GetRectWidth(edit), buttons);
        const int height = std::max(hasTarget ? GetRectHeight(m_target) : 0, GetRectHeight(edit));
        MoveItemToRect(m_window, m_edit, {gap, gap, gap + width, gap + height});
        const int top = 2 * gap + height;
        const auto place = [&](int item, RECT rect) {
            const int left = gap + width - (cancel.right - rect.left);
            MoveItemToRect(m_window, item,
                           {left, top, left + GetRectWidth(rect), top + GetRectHeight(rect)});
        };
        place(kOk, ok);
        place(kCancel, cancel);
        ResizeWindow(m_window, 2 * gap + width, top + GetRectHeight(ok) + gap);
        if (!hasTarget) {
            CenterWindowOnWindow(m_window, m_owner);
            return;
        }
        RECT box;
        GetClientRect(m_window, &box);
        OffsetToTarget(box, gap);
        MoveWindowToRect(m_window, box);
    }
    void OffsetToTarget(RECT& box, int gap) const {
        MONITORINFO monitor;
        GetMonitorInfo(MonitorFromPoint({m_target.left, m_target.top}), &monitor);
        const int x = m_target.left - gap, y = m_target.top - gap;
        box = {x, y, x + box.right, y + box.bottom};
        MoveRectInside(box, monitor.rcWork);
    }

    bool OnCommand(int control, int) override {
        if (control == kOk || control == IDOK) {
            m_accepted = m_done = TakeText(m_window, m_edit, kLongestText, m_text);
            return true;
        }
        m_done = control == kCancel || control == IDCANCEL;
        return m_done;
    }

    RECT m_target;
    std::string m_text;
    int m_edit;
    bool m_accepted = false;
};

}  // namespace

std::optional<std::string> PromptForName(HWND owner, const std::string& name, int promptId) {
    return NamePrompt(owner, name, promptId).Ask();
}

bool ConfirmReplacing(HWND owner, const std::string& name) {
    constexpr int kReplaceQuestion = 501;
    return Confirm(owner, LoadString(kReplaceQuestion) + "\n\n" + name);
}

std::optional<std::string> RunInlineEditBox(HWND owner, const RECT& target, const std::string& text,
                                            bool severalLines) {
    return InlineEditBox(owner, target, text, severalLines).Ask();
}

}  // namespace qm
