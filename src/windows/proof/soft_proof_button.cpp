#include "windows/proof/soft_proof_button.h"

#include "engine/base/alerts.h"
#include "engine/proof/soft_proof.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/proof/soft_proof_dialog.h"

namespace qm {

bool ProoftorchButton::CanOpen() const {
    return !m_needsPrinter || TheSoftProof().PrinterProfileExists();
}

void ProoftorchButton::UpdateImage() const {
    constexpr int kOff = 542;
    constexpr int kOn = 543;
    const bool isOn = CanOpen() && TheSoftProof().IsSoftProofActive();
    SetButtonImageIfChanged(m_window, m_picture, LoadBitmap(isOn ? kOn : kOff));
}

void ProoftorchButton::OpenSettings() const {
    constexpr int kChoosePrinterFirst = 2154;
    if (!CanOpen()) {
        ShowError(kChoosePrinterFirst);
        return;
    }
    RunSoftProofDialog(m_window, m_needsPrinter);
    UpdateImage();
}

}  // namespace qm
