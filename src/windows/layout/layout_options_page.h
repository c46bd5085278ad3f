// The page of the layout's control panel with the soft proof, the grid and the colours of pictures
// that have no profile.
#pragma once

#include <optional>

#include "dialogs/layout_options_page.h"
#include "engine/color/profile_folders.h"
#include "windows/kit/dialogs/dialog_panel.h"
#include "windows/layout/open_layout.h"
#include "windows/proof/soft_proof_button.h"

namespace qm {

class LayoutOptionsPage : public DialogPanelBase {
 public:
    LayoutOptionsPage(HWND owner, OpenLayout& open, std::function<void()> colorsChanged)
        : DialogPanelBase(owner, dialogs::layout_options_page::kDialog),
          m_open(open),
          m_colorsChanged(std::move(colorsChanged)) {}

    void ShowLayout() const;

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;

    OpenLayout& m_open;
    std::function<void()> m_colorsChanged;
    std::vector<InstalledProfile> m_profiles;
    std::optional<ProoftorchButton> m_softProof;
};

}  // namespace qm
