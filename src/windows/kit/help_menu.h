// Tutorial movies and guides that the help buttons of dialogs offer.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/support/help_catalog.h"
#include "platform/window.h"

namespace qm {

struct HelpTopic {
    HelpKind kind = HelpKind::kNothing;
    std::string key;          // in the catalogue, such as "MovieGradation"
    int fileNameId = 0;       // text with the usual name of the file
    int menuTextId = 0;       // 0: none
    bool hasVariants = true;  // the catalogue may hold a simple form beside it
};

// Whether the file of the topic is installed.
bool HelpFileExists(HelpKind kind, std::string_view key);
// Lets the person choose among the topics that the catalogue knows and opens the chosen one; a
// single one opens at once. Says so when its file is gone.
void ShowHelpMenu(std::span<const HelpTopic> topics, POINT screenPoint, HWND owner);

// Shows the button that offers a topic only where its file is installed.
void ShowGuideButton(HWND window, int button, const HelpTopic& topic);

}  // namespace qm
