#include "engine/settings/auto_contrast.h"

#include "engine/settings/general_settings.h"
#include "engine/settings/original_kind.h"

namespace qm {
namespace {

uint8_t& SettingOfOriginal() {
    GeneralSettings& settings = WritableGeneralSettings();
    return gOriginalKind.transparent ? settings.autoContrastTransp : settings.autoContrast;
}

}  // namespace

uint8_t GetAutoContrastForOriginal() { return SettingOfOriginal(); }
void SetAutoContrastForOriginal(uint8_t value) { SettingOfOriginal() = value; }

}  // namespace qm
