// What the picture readers need to know of the colour settings: how deep samples become 8 bits, and
// whether rows are matched to the working colours while they are read. An image gets its own copy
// when it starts.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/color/icm_transform.h"
#include "engine/selective/grey_conversion.h"

namespace qm {

struct GeneralSettings;
struct TonePicture;

struct ReaderColors {
    int inputMode = 0;  // an InputColorMode of the general settings
    std::string workingProfile;
    int32_t renderingIntent = kPerceptual;

    // Deep samples are brought from the gamma of 16-bit data to the one in force.
    double gamma = 2.2;
    double deepGamma = 2.2;
    bool limitGammaSlope = false;

    // The picture that the session works with, when a profile is assigned to it: its users match
    // it.
    std::string assignedPicture;
    // The final image's tone transform takes over all matching.
    bool matchLater = false;

    std::shared_ptr<const GreyConversion> grey;  // null: the mean of the channels
};

// The picture that `ReaderColors::assignedPicture` names from now on; empty: none.
void SetAssignedPicture(const std::string& path);

// The colours as they are in the file, whatever the session's settings say. For all that is read on
// other threads or kept for later sessions.
std::shared_ptr<const ReaderColors> PlainReaderColors();

// From the preferences and the colour transforms of this session. On the window's thread.
ReaderColors MakeReaderColors(const GeneralSettings& settings, const TonePicture& picture);

}  // namespace qm
