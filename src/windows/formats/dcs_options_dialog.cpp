#include "windows/formats/dcs_options_dialog.h"

#include "engine/formats/output_options.h"
#include "engine/settings/session_stores.h"
#include "windows/kit/dialog_items.h"
#include "windows/kit/dialog_panel.h"

namespace qm {
namespace {

enum Item { kSingleFile = 1475, kMultiFile = 1476 };

class DcsOptionsDialog : public DialogPanelBase {
 public:
    explicit DcsOptionsDialog(HWND parent) : DialogPanelBase(parent, 433, true) {}

    bool IsSaved() const { return m_isSaved; }

 protected:
    bool OnInitDialog() override {
        const auto options = LoadOutputOptions<DcsOptions>(gPreferenceFile);
        CheckRadioButton(m_window, kSingleFile, kMultiFile,
                         options.isMultiFile ? kMultiFile : kSingleFile);
        return true;
    }

    bool OnCommand(int control, int) override {
        if (control != IDOK && control != IDCANCEL) return false;
        m_done = true;
        if (control == IDOK) {
            const uint8_t isMultiFile = IsItemChecked(m_window, kMultiFile);
            m_isSaved = SaveOutputOptions(gPreferenceFile, DcsOptions{.isMultiFile = isMultiFile});
        }
        return true;
    }

 private:
    bool m_isSaved = false;
};

}  // namespace

bool ShowDcsOptionsDialog(HWND parent) {
    DcsOptionsDialog dialog(parent);
    return dialog.Run() && dialog.IsSaved();
}

}  // namespace qm
