// The dialog in which people compose the names of a batch and choose its folder and type.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/batch/file_name_template.h"
#include "engine/formats/format_options.h"
#include "engine/formats/output_types.h"
#include "platform/window.h"

namespace qm {

// Answers the name that the next file will get with what is chosen so far.
using ExampleMaker = std::function<std::string(const BatchNamingOptions& chosen)>;

// The names of a batch. `options` gets the full path as its name. `format` is what the person
// chooses for the type. False, and nothing changed, when the person cancelled.
bool RunSaveDialog(HWND owner, const std::vector<OutputTypeEntry>& types, const std::string& folder,
                   const ExampleMaker& makeExample, BatchNamingOptions& options,
                   FormatOptions& format);

}  // namespace qm
