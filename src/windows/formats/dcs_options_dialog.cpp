#include "windows/formats/dcs_options_dialog.h"

#include "dialogs/dcs_options.h"
#include "engine/formats/output_options.h"
#include "engine/settings/session_stores.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {
using namespace dialogs::dcs_options;
namespace {

class DcsOptionsDialog : public DialogPanelBase {
 public:
    DcsOptionsDialog(HWND parent, DcsOptions* options)
        : DialogPanelBase(parent, kDialog), m_options(options) {}

    bool IsChosen() const { return m_isChosen; }

 protected:
    bool OnInitDialog() override {
        const auto options =
            m_options ? *m_options : LoadOutputOptions<DcsOptions>(gPreferenceFile);
        CheckRadioButton(m_window, kSingleFile, kMultiFile,
                         options.isMultiFile ? kMultiFile : kSingleFile);
        return true;
    }

    bool OnCommand(int control, int) override {
        if (control != IDOK && control != IDCANCEL) return false;
        m_done = true;
        if (control == IDOK) {
            const DcsOptions options{.isMultiFile = IsItemChecked(m_window, kMultiFile)};
            if (m_options) {
                *m_options = options;
            } else {
                SaveOutputOptions(gPreferenceFile, options);
            }
            m_isChosen = true;
        }
        return true;
    }

 private:
    DcsOptions* const m_options;
    bool m_isChosen = false;
};

}  // namespace

bool ShowDcsOptionsDialog(HWND parent, DcsOptions* options) {
    DcsOptionsDialog dialog(parent, options);
    return dialog.Run() && dialog.IsChosen();
}

}  // namespace qm
