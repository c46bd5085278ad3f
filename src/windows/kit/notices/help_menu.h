// Tutorial movies and guides that the help buttons of dialogs offer.
#pragma once

#include <span>
#include <string>

#include "engine/support/help_catalog.h"
#include "platform/window.h"

namespace qm {

struct HelpTopic {
    HelpKind kind = HelpKind::kNothing;
    std::string key;     // in the catalogue, such as "MovieGradation"
    int menuTextId = 0;  // 0: none
};

// Whether the file of the topic is installed, in its full or its simple form.
bool HelpFileExists(HelpKind kind, const std::string& key);
// Lets the person choose among the topics that the catalogue knows and opens the chosen one; a
// single one opens at once. Says so when its file is gone.
void ShowHelpMenu(std::span<const HelpTopic> topics, POINT screenPoint, HWND owner);

// `DialogPanelBase` calls these for every dialog. Which buttons it has is said in
// resources/help/buttons.txt; the dialog itself has nothing to do for them.
void ShowHelpButtons(int dialogId, HWND dialog);
// True when the control is such a button, whose file then opens.
bool PressHelpButton(int dialogId, HWND dialog, int control);

}  // namespace qm
