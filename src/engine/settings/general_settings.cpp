#include "engine/settings/general_settings.h"

#include "engine/base/session_value.h"

namespace qm {

GeneralSettings gGeneralSettings;
const SessionValue kGeneralSettingsValue(gGeneralSettings);

}  // namespace qm
