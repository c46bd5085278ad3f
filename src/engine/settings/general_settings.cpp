#include "engine/settings/general_settings.h"

namespace qm {

GeneralSettings gGeneralSettings;

}  // namespace qm
