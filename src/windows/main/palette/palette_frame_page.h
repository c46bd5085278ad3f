// The second page of the control palette: what becomes of the current frame. Kind of image, filter,
// motive and stored settings, its name, and the numbers of its size and resolution.
#pragma once

#include <optional>
#include <string>

#include "dialogs/frame_page.h"
#include "engine/session/frame_numbers.h"
#include "engine/sharpen/sharpen_settings.h"
#include "windows/main/palette/palette_page.h"

namespace qm {

class FramePage : public PalettePanel {
 public:
    explicit FramePage(HWND palette) : PalettePanel(palette, dialogs::frame_page::kDialog) {}
    void Refresh() override;
    void FillLists() override;
    // False when no typed value waited for its correction.
    bool FinishTyping() override;
    // For `ShowOtherResolution` of the palette.
    void ShowOtherResolution(std::optional<int> resolution);
    // With the dialog of the filter, where it has one.
    void TakeFilter(SharpenMode mode);
    // Enter ends the typing in a field.
    bool TakeEnter();
    bool IsTyping() const { return m_typed != 0; }

 private:
    void OnInitDone() override;
    bool OnCommand(int control, int notification) override;
    bool OnScroll(int control, int code) override;
    bool OnTimer(uintptr_t id) override;

    // --- Lists
    void ShowLists();
    void ShowImageTypes();
    void ShowFilters();
    bool ChooseFromList(int control);
    void ChooseImageType();
    void ChooseFilter();
    void ChooseMotive();
    void ChooseSettingsSet();
    void SaveNewSettingsSet();

    // --- Numbers and name
    static std::optional<FrameNumber> NumberOf(int control);
    void ShowNumbers();
    void ShowNumber(int control, const FrameSettings& frame);
    void ShowUnits();
    void ShowLocks();
    void ShowName();
    bool HandleField(int control, int notification);
    void TakeTypedNumber(int control);
    void ApplyTypedFrameName();
    void ShowTaken(int control, bool isTaken);
    bool ApplyPendingFieldCorrection();
    void ShowOutputResolutionMenu();
    bool ChooseSwitch(int control);

    // What is typed from the focus on counts as one change for undo.
    void TakeUndoPointOnce();

    int m_writing = 0;    // setting a text notifies like typing it
    int m_typed = 0;      // the field that a person is typing in
    int m_toCorrect = 0;  // the field whose text isn't its value
    bool m_hasUndoPoint = false;
    std::string m_oldName;  // of the frame, before the person began to type another one
    NumberEdit m_edit;
};

}  // namespace qm
