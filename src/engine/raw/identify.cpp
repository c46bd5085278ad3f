#include "engine/raw/identify.h"

namespace qm {

// Camera raw files can't be read yet, so no file counts as one.
bool IsCameraRawFile(const std::string&) { return false; }

}  // namespace qm
