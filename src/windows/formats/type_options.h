// The options that a type of output has, wherever a person chooses the type.
#pragma once

#include "engine/formats/format_options.h"
#include "platform/window.h"

namespace qm {

bool HasTypeOptions(OutputType type);
// Lets the person change those of this type.
void ShowTypeOptions(HWND parent, OutputType type, FormatOptions& options);

}  // namespace qm
