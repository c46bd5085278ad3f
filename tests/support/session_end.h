// The session of a person stands in globals. Tests that use it end with this, so that the next one
// finds it as the program does when it starts.
#pragma once

#include "engine/base/session_value.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"

namespace qm::test {

inline void EndSession() {
    CloseCurrentImage();
    gPreferenceFile.Close();
    ResetSession();
}

}  // namespace qm::test
