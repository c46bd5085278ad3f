#include "windows/proof/confirm_printing.h"

#include "dialogs/confirm_printing.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/kit/places/control_places.h"

namespace qm {
using namespace dialogs::confirm_printing;
namespace {

class ConfirmPrintingDialog : public DialogPanelBase {
 public:
    ConfirmPrintingDialog(HWND owner, bool* dontAskAgain)
        : DialogPanelBase(owner, kDialog), m_dontAskAgain(dontAskAgain) {}

    bool WasConfirmed() const { return m_isConfirmed; }

 private:
    bool OnInitDialog() override {
        if (!m_dontAskAgain) {
            ShowItemUnlessOffscreen(m_window, kDontAsk, false);
        } else {
            SetItemCheck(m_window, kDontAsk, *m_dontAskAgain);
        }
        SetFocus(GetDlgItem(m_window, kNo));
        return false;  // keeps that focus
    }

    bool OnCommand(int control, int) override {
        if (control == kDontAsk && m_dontAskAgain)
            *m_dontAskAgain = IsItemChecked(m_window, kDontAsk);
        m_isConfirmed = control == kYes;
        if (control == kYes || control == kNo || control == IDCANCEL) m_done = true;
        return true;
    }

    bool* const m_dontAskAgain;
    bool m_isConfirmed = false;
};

}  // namespace

bool ConfirmPrinting(HWND owner, bool* dontAskAgain) {
    ConfirmPrintingDialog dialog(owner, dontAskAgain);
    dialog.Run();
    return dialog.WasConfirmed();
}

}  // namespace qm
