// The general preferences as a document: every field that has a key becomes one element. The row of
// a key also says what a number can be. Loading and saving the file, defaults and repairs that
// depend on other things are in `general_preferences.h`.
#pragma once

#include <algorithm>

#include "engine/settings/general_settings.h"
#include "engine/settings/pref_document.h"
#include "engine/settings/pref_record.h"

namespace qm {

// Replaces the document's tree.
PrefResult writePreferences(PrefDocument& document, const GeneralSettings& settings);
// Fields whose keys are absent keep their values. A document of another kind changes nothing.
void readPreferences(const PrefDocument& document, GeneralSettings& settings);

// Brings numbers that are out of their ranges into a usable state.
void RepairSettingRanges(GeneralSettings& settings);

// A field of `gGeneralSettings`. Without a range in its row it can only be 0.
PrefRange GetRangeOfField(const void* field);
template <class Field>
PrefRange GetSettingRange(Field GeneralSettings::*setting) {
    return GetRangeOfField(&(gGeneralSettings.*setting));
}
// For calculations: numbers that are out of their range may stay stored, but would spoil pictures.
template <class Field>
Field UsableNumber(const GeneralSettings& settings, Field GeneralSettings::*setting) {
    const PrefRange range = GetSettingRange(setting);
    return static_cast<Field>(std::clamp<double>(settings.*setting, range.smallest, range.largest));
}

}  // namespace qm
