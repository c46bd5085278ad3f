// The CMYK profile that the soft proof stands for.
#pragma once

#include <string>

namespace qm {

struct GeneralSettings;

// Its path; empty when the preferences name none or it isn't there.
std::string GetProofProfilePath(const GeneralSettings& settings);

}  // namespace qm
