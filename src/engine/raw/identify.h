// Tells camera raw files from all others.
#pragma once

#include <string>

namespace qm {

// By the contents of the file, not by its name.
bool IsCameraRawFile(const std::string& path);

}  // namespace qm
