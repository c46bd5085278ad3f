// The program's name and version, as documents, written images and the about dialog show them.
#pragma once

#include <string>

namespace qm {

inline std::string GetFileVersionText() { return "1.0"; }
inline std::string GetVersionString() { return "Quillomere " + GetFileVersionText(); }

}  // namespace qm
