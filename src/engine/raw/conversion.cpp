#include "engine/raw/conversion.h"

namespace qm {

// Camera raw files can't be read yet.
std::optional<int64_t> GetRawConversionSize(const std::string&) { return std::nullopt; }
bool IsConvertedWithCameraProfile(const std::string&) { return false; }

}  // namespace qm
