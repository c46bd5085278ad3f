// The first page of the Picture Settings panel: exposure and light, with the histogram of the
// frame. Ordinary pictures have no light sources to choose from.
#pragma once

#include <functional>

#include "windows/raw/settings_page.h"

namespace qm {

class StandardPage : public SettingsPage {
 public:
    // `developed`: the raw development has changed, and the preview is to follow.
    StandardPage(HWND owner, bool isRaw, Changed changed, std::function<void()> developed);

    void Show();
    void ShowHistogram();

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;

    void ChooseLight(int light);
    void TogglePipette();

    bool m_isRaw;
    std::function<void()> m_developed;
};

}  // namespace qm
