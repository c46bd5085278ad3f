// The program's name and version, as documents, written images and the about dialog show them.
#pragma once

#include <string>

namespace qm {

inline std::string GetFileVersionText() { return "6.6.2r5"; }
inline std::string GetVersionString() { return "Quillomere v" + GetFileVersionText(); }

}  // namespace qm
