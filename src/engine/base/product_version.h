// The program's name and version, as documents, written images and the about dialog show them.
#pragma once

#include <string>

namespace qm {

inline std::string ProductVersionText() { return "Quillomere 1.0"; }

}  // namespace qm
