// Profiles, tables and folders that the person has chosen and that can't be had at the moment:
// their disk may be away, or doesn't answer. Something else acts in their place, but the choice
// stays stored and counts again as soon as its file is back.
#pragma once

#include <string>

#include "engine/settings/general_settings.h"

namespace qm {

// `acting` is what the program can use of the stored `chosen`. The profiles, one a line, without
// which pictures get other colours than those chosen; empty when all are there.
std::string ListMissingProfiles(const GeneralSettings& chosen, const GeneralSettings& acting);
// The two from now on. A profile that is surely gone isn't kept.
void KeepChosenFiles(const GeneralSettings& chosen, const GeneralSettings& acting);
// What is to be stored of `settings`: the choices in whose place something else acts, unless the
// person has chosen anew.
GeneralSettings WithChosenFiles(const GeneralSettings& settings);
// The person wants what acts now, such as the factory's settings.
enum class ChosenFiles { kAll, kWorkingProfile, kGreyProfile, kOutputColors };
void ForgetChosenFiles(ChosenFiles which = ChosenFiles::kAll);

}  // namespace qm
