// Tells work that comes from outside whether the program is in the middle of something.
#pragma once

namespace qm {

// The message that is being handled came while another one was: under a modal dialog, an open menu
// or a drag.
bool IsInsideOtherMessage();

}  // namespace qm
