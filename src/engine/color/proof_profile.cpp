#include "engine/color/proof_profile.h"

namespace qm {

// The soft proof isn't built yet, so no profile is ever there.
std::string GetProofProfilePath(const GeneralSettings&) { return {}; }

}  // namespace qm
