// The program's name and version, as documents, written images and the about dialog show them.
#pragma once

#include <string>

namespace qm {

inline std::string FileVersionText() { return "1.0"; }
inline std::string ProductVersionText() { return "Quillomere " + FileVersionText(); }

}  // namespace qm
