// Loads the general preferences with sound defaults and repairs, and saves them: the document, the
// small records that travel with it, and the settings of the conversion to grey.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "engine/settings/general_settings.h"

namespace qm {

// What the preferences depend on beside the stored ones: who started the program, and what the
// image source brings along.
struct PreferenceContext {
    bool isOwnHost = false;  // one of the program's own launchers
    bool isPicturePublisher = false;
    bool hostManagesColor = false;
    bool hasCompanionService = false;

    bool fastScan = false;
    bool fastPrescan = false;
    uint8_t colourFilter = 0;
    std::array<uint16_t, 4> lampLightness{};  // main, red, green, blue
    bool autoFocusPrescanOff = false;
    bool switchesLampOff = false;
    // Low and high of master, red, green and blue: the mask of usual colour negatives.
    std::array<uint8_t, 8> filmBase = kDefaultFilmBase;
};

// Switches of tools that are stored beside the general settings.
struct ToolPreferences {
    int16_t colorBalanceGear = 1;
};
extern const ToolPreferences& gToolPreferences;
ToolPreferences& WritableToolPreferences();

// A grey preview is made through a coloured filter. Finished grey images are then, too, so white
// comes back with the colours.
void SetMonochromePreview(GeneralSettings& settings, bool isOn);

// The defaults for a session, before anything stored is read.
GeneralSettings MakeDefaultSettings(const PreferenceContext& context);
// Brings values that are out of range, or name what isn't there, into a usable state. Answers the
// profiles, one a line, without which pictures get other colours than the settings say.
std::string RepairGeneralSettings(GeneralSettings& settings, const PreferenceContext& context);

// Between the session's `gGeneralSettings`, `gToolPreferences` and `gGreyConversionSettings` and
// the open application store. Missing records and documents leave the defaults. Choices whose files
// can't be had now stay stored; the person hears of those that change colours.
void LoadGeneralPreferences(const PreferenceContext& context);
// False when something couldn't be written; what was stored before is then still there.
bool SaveGeneralPreferences(const PreferenceContext& context);

}  // namespace qm
