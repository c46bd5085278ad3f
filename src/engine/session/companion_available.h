// Whether there is a companion library, without which stored preferences can't ask for Basic mode.
#pragma once

namespace qm {

void SetCompanionAvailable(bool isAvailable);

}  // namespace qm
