/*
 * Collects the colour settings that readers need into a value of their own, so that later changes
 * of the preferences don't reach an image that has started.
 */
#include "engine/formats/reader_colors.h"

#include "engine/base/text/text_cut.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/tone_context.h"

namespace qm {
namespace {

// No lock guards this, so it must be set on the thread that calls MakeReaderColors.
std::string gAssignedPicture;

}  // namespace

void SetAssignedPicture(const std::string& path) { gAssignedPicture = path; }

std::shared_ptr<const ReaderColors> PlainReaderColors() {
    // One unchanging object serves all callers, on whatever thread they are.
    static const auto colors = std::make_shared<const ReaderColors>();
    return colors;
}

ReaderColors MakeReaderColors(const GeneralSettings& settings, const TonePicture& picture) {
    ReaderColors colors;
    colors.inputMode = settings.cmsInputToInternal;
    colors.workingProfile = LoadText(settings.cmsProfileInternal);
    colors.renderingIntent = settings.cmsRenderingIntent;
    colors.gamma = GetCurrentGamma(settings, picture);
    colors.deepGamma = settings.generalGamma48Bit;
    colors.limitGammaSlope = settings.specialLimitGammaslope != 0;
    colors.assignedPicture = gAssignedPicture;
    colors.grey = CurrentGreyConversion();
    return colors;
}

}  // namespace qm
