#include "windows/raw/settings_page.h"

#include "engine/frames/frame_list.h"
#include "engine/session/frame_snapshots.h"
#include "engine/source/current_image.h"
#include "windows/kit/controls/dialog_items.h"

namespace qm {

bool SettingsPage::OnInitDialog() {
    std::vector<NumberField> fields;
    for (const SettingRow& row : m_rows) fields.push_back(row.field);
    m_fields.Attach(m_window, std::move(fields),
                    {.beforeChange = [] { SaveFrameSnapshot(); },
                     .changed =
                         [this](bool isMoving) {
                             if (!m_inWork) return;
                             m_changed(*m_inWork, isMoving    ? Change::kMoving
                                                  : m_isTyped ? Change::kTyped
                                                              : Change::kDone);
                         }});
    return false;
}

// Line art has no tones, and unprocessed pictures keep theirs.
bool SettingsPage::IsUsable(const SettingRow& row) {
    if (gFrameList.empty()) return true;
    const FrameSettings& frame = gFrameList.front();
    if (IsUnprocessed(frame)) return false;
    if (frame.bitsPerChannel == 1 && !gCurrentImage.isRawCameraKnown) return false;
    return !row.needsColor || frame.imageKind == kColorImageKind;
}

void SettingsPage::Show() {
    for (const SettingRow& row : m_rows) {
        for (const int control : {row.field.edit, row.field.slider, row.reset})
            EnableItem(m_window, control, IsUsable(row));
    }
    m_fields.Show();
}

const SettingRow* SettingsPage::FindRow(int control) const {
    for (const SettingRow& row : m_rows) {
        if (control == row.field.edit || control == row.field.slider || control == row.reset)
            return &row;
    }
    return nullptr;
}

void SettingsPage::Reset(const SettingRow& row) {
    SaveFrameSnapshot();
    row.field.setValue(row.neutral);
    m_fields.EndTyping();
    m_changed(row, Change::kDone);
}

bool SettingsPage::OnCommand(int control, int notification) {
    const SettingRow* const row = FindRow(control);
    if (!row) return false;
    if (control == row->reset) {
        Reset(*row);
        return true;
    }
    m_inWork = row;
    m_isTyped = true;
    const bool isHandled = m_fields.HandleCommand(control, notification);
    m_isTyped = false;
    return isHandled;
}

bool SettingsPage::OnScroll(int control, int code) {
    m_inWork = FindRow(control);
    return m_inWork && m_fields.HandleScroll(control, code);
}

bool SettingsPage::OnTimer(uintptr_t id) { return m_fields.HandleTimer(id) != 0; }

}  // namespace qm
