#include "engine/settings/general_settings.h"

#include "engine/base/session_value.h"

namespace qm {
namespace {

GeneralSettings gSettings;

}  // namespace

const GeneralSettings& gGeneralSettings = gSettings;
const SessionValue kGeneralSettingsValue(gSettings);
GeneralSettings& WritableGeneralSettings() { return gSettings; }

}  // namespace qm
