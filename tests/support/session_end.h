// The session of a person stands in globals. Tests that use it end with this, so that the next one
// finds it as the program does when it starts.
#pragma once

#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/source_list.h"

namespace qm::test {

inline void EndSession() {
    CloseCurrentImage();
    gSessionFile.Close();
    gPreferenceFile.Close();
    gFrameList.clear();
    gFrameSource = {};
    gSourceList = {};
    gOriginalKind = {};
    gGeneralSettings = {};
}

}  // namespace qm::test
