// `PalettePanel` is what the pages of the control palette share. The palette opens them, places
// them inside its tabs and tells them to bring themselves up to date.
#pragma once

#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {

inline constexpr int kPageMargin = 8;  // around each page, in units of templates

// With its frame.
SIZE SizeOfWindow(HWND window);

class PalettePanel : public DialogPanelBase {
 public:
    PalettePanel(HWND owner, int dialogId) : DialogPanelBase(owner, dialogId), m_pageId(dialogId) {}

    // Brings everything up to date that depends on the session...
    virtual void Refresh() = 0;
    // ...and the lists of choices, which belong to the image source and the stores.
    virtual void FillLists() {}
    void RefreshAll() {
        FillLists();
        Refresh();
    }
    // Before the session changes in another way than by this page. True when something that was
    // typed had to be corrected.
    virtual bool FinishTyping() { return false; }

    // In the line of the main window, when the mouse is over one of the controls.
    bool ShowHelp() const;

 protected:
    void OnInitDone() override;

 private:
    int m_pageId;
};

}  // namespace qm
