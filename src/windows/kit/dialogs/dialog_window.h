// `DialogWindow` is the thin form of a dialog for those that are asked for a number: its command
// operation answers the result that ends it. It remembers its place as long as the object lives,
// and brings shortcuts to its items.
#pragma once

#include <optional>
#include <string>

#include "dialogs/links.h"
#include "windows/kit/controls/hyperlink.h"
#include "windows/kit/dialogs/dialog_panel.h"

namespace qm {

class DialogWindow : public DialogPanelBase {
 public:
    DialogWindow(HWND owner, int dialogId) : DialogPanelBase(owner, dialogId, true) {}

    // -1 when there is no such template.
    int RunModal();

 protected:
    // 0 or more ends the dialog with this result. Escape and the close box come as IDCANCEL.
    virtual int OnDialogCommand(int /*control*/, int /*notification*/) { return 0; }

    void SetString(int item, int stringId);

    void PlaceWindow() override;
    bool OnWindowPosChanged(const WINDOWPOS& place) override;
    bool OnCommand(int control, int notification) final;
    bool OnScroll(int control, int code) override;

 private:
    std::optional<POINT> m_place;  // where it stood last
    int m_result = 0;
};

// Says that something is missing, with two addresses where it can be had.
class LinkDialog : public DialogWindow {
 public:
    explicit LinkDialog(HWND owner) : DialogWindow(owner, dialogs::links::kDialog) {}

    struct Link {
        int labelId = 0;  // text above the link; 0: none
        std::string address;
    };
    // Answers 1.
    int Show(int titleId, Link first, Link second);

 private:
    bool OnInitDialog() override;
    int OnDialogCommand(int control, int notification) override;
    bool OnDrawItem(const DRAWITEMSTRUCT& item) override;

    int m_titleId = 0;
    Link m_links[2];
    HyperlinkStatic m_hyperlinks[2];
};

}  // namespace qm
