/*
 * Copies the colour preferences and the session's present state into one ReaderColors. The
 * transforms, the grids and `matchWhileReading` keep their defaults here.
 */
#include "formats/reader_colors.h"

#include "base/text_cut.h"
#include "pipeline/current_image.h"
#include "settings/general_settings.h"
#include "tone/tone_context.h"

namespace qm {

ReaderColors MakeReaderColors(const GeneralSettings& settings, const TonePicture& picture) {
    ReaderColors colors;
    colors.inputMode = settings.cmsInputToInternal;
    colors.workingProfile = LoadText(settings.cmsProfileInternal);
    colors.renderingIntent = settings.cmsRenderingIntent;
    colors.gamma = GetCurrentGamma(settings, picture);
    colors.deepGamma = settings.generalGamma48Bit;
    colors.limitGammaSlope = settings.specialLimitGammaslope != 0;
    if (gCurrentImage.profile.kind != ImageProfileKind::kNone)
        colors.assignedPicture = gCurrentImage.path;
    colors.grey = CurrentGreyConversion();
    // Without a current conversion one is made from the global settings, so a result of this
    // function has `grey` set.
    if (!colors.grey) colors.grey = std::make_shared<GreyConversion>(gGreyConversionSettings);
    return colors;
}

}  // namespace qm
