#include "engine/settings/auto_contrast.h"

#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"

namespace qm {
namespace {

uint8_t& SettingOfOriginal() {
    return gOriginalKind.transparent ? gGeneralSettings.autoContrastTransp
                                     : gGeneralSettings.autoContrast;
}

}  // namespace

uint8_t GetAutoContrastForOriginal() { return SettingOfOriginal(); }
void SetAutoContrastForOriginal(uint8_t value) { SettingOfOriginal() = value; }

}  // namespace qm
