#include "windows/kit/help_menu.h"

#include "platform/dialog.h"

namespace qm {

// No guides are installed yet.
bool HelpFileExists(HelpKind, std::string_view) { return false; }

void ShowHelpMenu(std::span<const HelpTopic>, POINT, HWND) {}

void ShowGuideButton(HWND window, int button, const HelpTopic& topic) {
    ShowWindow(GetDlgItem(window, button),
               HelpFileExists(topic.kind, topic.key) ? SW_SHOW : SW_HIDE);
}

}  // namespace qm
