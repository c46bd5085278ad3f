// Addresses and files that a person opens by clicking on their text, as on a web page.
#pragma once

#include <string>

#include "platform/controls.h"

namespace qm {

// Belongs to the dialog with the link and draws an `ownerdraw` item of its template, so that keys
// reach it too. The dialog forwards `OnDrawItem` and the item's command.
class HyperlinkStatic {
 public:
    // `link` is an address or a path, and is shown as the text when there is no other.
    void Attach(HWND dialog, int item, std::string link, std::string text = {});

    // Hands the link to the desktop, as one argument and never to a shell. False when nothing could
    // open it.
    bool Open();

    // True when the item is this link.
    bool Draw(const DRAWITEMSTRUCT& draw) const;
    // Opens the link when it was clicked. True when the command came from this link.
    bool HandleCommand(int control);

 private:
    HWND m_dialog;
    int m_item = 0;
    std::string m_link;
    std::string m_text;
    bool m_visited = false;
};

}  // namespace qm
