/*
 * Picks the preference that holds the gamma for a kind of picture, and gathers the settings that
 * tone tables depend on into a ToneContext.
 */
#include "engine/tone/tone_context.h"

#include <algorithm>

#include "engine/frames/image_job.h"
#include "engine/settings/general_settings.h"

namespace qm {
namespace {

// Returns a reference, const when the settings are, so that reading and writing share one choice.
// Transparent originals come first, even if `fromCamera` is set, too.
template <class Settings>
auto& GammaField(Settings& settings, const TonePicture& picture) {
    if (picture.transparent) return settings.generalGammaT;
    return picture.fromCamera ? settings.generalGammaDC : settings.generalGammaR;
}

}  // namespace

double GetCurrentGamma(const GeneralSettings& settings, const TonePicture& picture) {
    return GammaField(settings, picture);
}

void SetCurrentGamma(GeneralSettings& settings, const TonePicture& picture, double gamma) {
    GammaField(settings, picture) = gamma;
}

ToneContext MakeToneContext(const GeneralSettings& settings, const TonePicture& picture) {
    ToneContext context;
    const double gamma = GetCurrentGamma(settings, picture);
    // Only the context replaces a gamma of 0 or less by 1; GetCurrentGamma returns it as stored.
    context.gamma = gamma > 0 ? gamma : 1.0;
    context.limitGammaSlope = settings.specialLimitGammaslope != 0;
    context.negative = settings.internalNegative != 0;
    context.negativeFromNikon = settings.internalNegativeNikon != 0;
    context.inputToInternal = settings.cmsInputToInternal;
    std::copy_n(settings.filmBasePairs, context.filmBase.size(), context.filmBase.begin());
    context.picture = picture;
    return context;
}

}  // namespace qm
