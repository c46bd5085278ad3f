#include "windows/kit/help_menu.h"

namespace qm {

// No guides are installed yet.
bool HelpFileExists(HelpKind, std::string_view) { return false; }

void ShowHelpMenu(std::span<const HelpTopic>, POINT, HWND) {}

}  // namespace qm
