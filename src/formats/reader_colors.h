// What the picture readers need to know of the colour settings: how deep samples become 8 bits, and
// whether rows are matched to the working colours while they are read. An image gets its own copy
// when it starts.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "color/icm_transform.h"
#include "selective/color_grid.h"
#include "selective/grey_conversion.h"

namespace qm {

struct GeneralSettings;
struct TonePicture;

// Values of the preference "CMS_Input_to_Internal" that concern readers.
enum InputMatching : int { kMatchInputProfile = 2, kMatchCalibration = 3, kMatchEmbedded = 4 };

struct ReaderColors {
    int inputMode = 0;  // an InputMatching, or a value that leaves rows as they are
    std::string workingProfile;
    int32_t renderingIntent = kPerceptual;

    // Deep samples are brought from the gamma of 16-bit data to the one in force.
    double gamma = 2.2;
    double deepGamma = 2.2;
    bool limitGammaSlope = false;

    // The modes 2 and 3 act here only while this is set; otherwise the pipeline does their work.
    bool matchWhileReading = false;
    std::shared_ptr<const IcmTransform> inputTransform;
    std::shared_ptr<const ColorGrid8> calibrationGrid8;
    std::shared_ptr<const ColorGrid16> calibrationGrid16;

    // The picture that has a profile of its own, assigned by the person; the pipeline matches it.
    std::string assignedPicture;
    // The final image's tone transform takes over all matching.
    bool matchLater = false;

    std::shared_ptr<const GreyConversion> grey;  // null: the mean of the channels
};

// From the preferences and the colour transforms of this session.
ReaderColors MakeReaderColors(const GeneralSettings& settings, const TonePicture& picture);

}  // namespace qm
