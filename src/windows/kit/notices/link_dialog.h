// Says that something is missing, with up to two addresses where it can be had.
#pragma once

#include <string>

#include "platform/window.h"

namespace qm {

struct LabelledLink {
    int labelId = 0;  // text above the link; 0: none
    std::string address;
};
// Returns when the person has opened a link or closed the dialog.
void RunLinkDialog(HWND owner, int titleId, const LabelledLink& first,
                   const LabelledLink& second = {});

}  // namespace qm
