#include "windows/formats/jpeg_options_dialog.h"

#include "dialogs/jpeg_options.h"
#include "engine/formats/jpeg_options.h"
#include "engine/settings/session_stores.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {
using namespace dialogs::jpeg_options;
namespace {

class JpegOptionsDialog : public DialogPanelBase {
 public:
    JpegOptionsDialog(HWND parent, JpegOptions* options)
        : DialogPanelBase(parent, kDialog), m_options(options) {}

    bool IsChosen() const { return m_isChosen; }

 protected:
    bool OnInitDialog() override {
        const JpegOptions options = m_options ? *m_options : LoadJpegOptions(gPreferenceFile);
        SetTrackbarRange(m_window, kQuality, 1, 10);
        SetTrackbarPos(m_window, kQuality, JpegSliderFromQuality(options.quality));
        CheckRadioButton(m_window, kBaseline, kProgressive,
                         options.isBaseline    ? kBaseline
                         : options.isOptimized ? kOptimized
                                               : kProgressive);
        return true;
    }

    bool OnCommand(int control, int) override {
        if (control != IDOK && control != IDCANCEL) return false;
        m_done = true;
        if (control == IDOK) {
            const auto chosen = [this](int item) -> uint8_t {
                return IsItemChecked(m_window, item);
            };
            const int quality = JpegQualityFromSlider(GetTrackbarPos(m_window, kQuality));
            const JpegOptions options{.quality = static_cast<int16_t>(quality),
                                      .isBaseline = chosen(kBaseline),
                                      .isOptimized = chosen(kOptimized),
                                      .isProgressive = chosen(kProgressive)};
            if (m_options) {
                *m_options = options;
            } else {
                SaveJpegOptions(gPreferenceFile, options);
            }
            m_isChosen = true;
        }
        return true;
    }

 private:
    JpegOptions* const m_options;
    bool m_isChosen = false;
};

}  // namespace

bool ShowJpegOptionsDialog(HWND parent, JpegOptions* options) {
    JpegOptionsDialog dialog(parent, options);
    return dialog.Run() && dialog.IsChosen();
}

}  // namespace qm
