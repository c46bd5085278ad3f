// A page of the Picture Settings panel with rows of values: each has a field, a slider and a button
// that makes it neutral.
#pragma once

#include <functional>
#include <vector>

#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/raw/setting_rows.h"

namespace qm {

class SettingsPage : public DialogPanelBase {
 public:
    enum class Change { kMoving, kTyped, kDone };
    using Changed = std::function<void(const SettingRow& row, Change change)>;

    SettingsPage(HWND owner, int dialogId, std::vector<SettingRow> rows, Changed changed)
        : DialogPanelBase(owner, dialogId),
          m_rows(std::move(rows)),
          m_changed(std::move(changed)) {}

    // Brings the controls up to date.
    void Show();

 protected:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    bool OnScroll(int control, int code) override;
    bool OnTimer(uintptr_t id) override;

 private:
    void Reset(const SettingRow& row);
    static bool IsUsable(const SettingRow& row);
    const SettingRow* FindRow(int control) const;

    std::vector<SettingRow> m_rows;
    Changed m_changed;
    NumberFields m_fields;
    const SettingRow* m_inWork = nullptr;  // whose control has sent the message
    bool m_isTyped = false;
};

}  // namespace qm
