// Holds the densitometer while it isn't a page of the control palette. Closing it makes it one
// again.
#pragma once

#include <memory>

#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/main/palette/palette_densitometer.h"

namespace qm {

class DensitometerWindow : public DialogPanelBase {
 public:
    explicit DensitometerWindow(HWND owner);
    DensitometerPage& Page() { return *m_page; }

 private:
    bool OnInitDialog() override;
    void PlaceWindow() override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    bool OnMouse(const MouseInput& mouse) override;
    bool OnCommand(int control, int notification) override;

    std::unique_ptr<DensitometerPage> m_page;
};

}  // namespace qm
