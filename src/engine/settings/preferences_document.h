// The general preferences as a document: every field that has a key becomes one element. Loading
// and saving the file, defaults and repairs are in `general_preferences.h`.
#pragma once

#include "engine/settings/general_settings.h"
#include "engine/settings/pref_document.h"

namespace qm {

// Replaces the document's tree.
PrefResult writePreferences(PrefDocument& document, const GeneralSettings& settings);
// Fields whose keys are absent keep their values. A document of another kind changes nothing.
void readPreferences(const PrefDocument& document, GeneralSettings& settings);

}  // namespace qm
