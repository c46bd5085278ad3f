// The two stores that are open for a whole session: the application's and that of the current
// device. Windows and engine keep their presets, frame lists and switches in them.
#pragma once

#include "settings/record_store.h"

namespace qm {

extern ResourceFile gPreferenceFile;
extern ResourceFile gSessionFile;

}  // namespace qm
