// The dialog in which people compose the names of a batch and choose its folder and type.
#pragma once

#include <string>
#include <vector>

#include "engine/batch/file_name_template.h"
#include "engine/formats/format_options.h"
#include "engine/formats/output_types.h"
#include "engine/frames/frame_list.h"
#include "platform/window.h"

namespace qm {

// The names of a batch. `options` gets the full path as its name. The example shows the name that
// the first one of `frames` will get. `format` is what the person chooses for the type. False, and
// nothing changed, when the person cancelled.
bool RunSaveDialog(HWND owner, const std::vector<OutputTypeEntry>& types, const std::string& folder,
                   const FrameList& frames, BatchNamingOptions& options, FormatOptions& format);

}  // namespace qm
