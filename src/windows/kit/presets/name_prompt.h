// Asks for a name: in a dialog of its own, or in a field that lies over the name it changes.
#pragma once

#include <optional>
#include <string>

#include "platform/window.h"

namespace qm {

// `promptId` is the text above the field; 0: "Name:". Nothing when the person cancelled; an empty
// name is not accepted. Names have at most 63 bytes, as stores keep them.
std::optional<std::string> PromptForName(HWND owner, const std::string& name, int promptId = 0);
// Whether what has this name already may go.
bool ConfirmReplacing(HWND owner, const std::string& name);

// `target` is the place on the screen of what is edited; with an empty one the field stands over
// its owner. With `severalLines` Enter begins a new line; else it is the name of a file. Nothing
// when the person cancelled.
std::optional<std::string> RunInlineEditBox(HWND owner, const RECT& target, const std::string& text,
                                            bool severalLines = false);

}  // namespace qm
