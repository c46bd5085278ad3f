// Exceptions end where a window has been handed a message, since Qt must not see them. Without more
// the person would have pressed a button, and nothing would have happened.
#pragma once

#include <exception>

namespace qm {

// Is told of what failed after a command, a key or a button of the mouse, as soon as the message is
// over. Not of what windows do by themselves, like painting, which would fail again and again.
using FailureHandler = void (*)(const std::exception& problem);
void InstallFailureHandler(FailureHandler handler);

}  // namespace qm
