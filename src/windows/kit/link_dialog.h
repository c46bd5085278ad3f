// Says that something is missing, with two addresses where it can be had.
#pragma once

#include <string>

#include "windows/kit/dialog_panel.h"
#include "windows/kit/hyperlink.h"

namespace qm {

class LinkDialog : public DialogPanelBase {
 public:
    struct Link {
        int labelId = 0;  // text above the link; 0: none
        std::string address;
    };
    LinkDialog(HWND owner, int titleId, Link first, Link second);

 private:
    bool OnInitDialog() override;
    bool OnCommand(int control, int notification) override;
    intptr_t OnMessage(unsigned message, uintptr_t wParam, intptr_t lParam) override;

    int m_titleId;
    Link m_links[2];
    HyperlinkStatic m_hyperlinks[2];
};

}  // namespace qm
