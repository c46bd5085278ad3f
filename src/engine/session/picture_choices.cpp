#include "engine/session/picture_choices.h"

#include <algorithm>
#include <tuple>

#include "engine/base/session_value.h"
#include "engine/frames/frame_list.h"
#include "engine/preview/film_base.h"
#include "engine/session/develop_presets.h"
#include "engine/settings/general_settings.h"
#include "engine/source/image_profile.h"

namespace qm {
namespace {

std::optional<PictureChoices::Marks> gMarks;
const SessionValue kMarksValue(gMarks, WhileLent::kNew);

FilmLevels AppliedLevels() { return std::to_array(gGeneralSettings.filmBasePairs); }

}  // namespace

FilmLevels GetFilmMarks() {
    const FilmLevels applied = AppliedLevels();
    return gMarks && gMarks->applied == applied ? gMarks->levels : applied;
}

void SetFilmMarks(const FilmLevels& levels) { gMarks = {levels, AppliedLevels()}; }

PictureChoices PictureChoices::Present() {
    const GeneralSettings& settings = gGeneralSettings;
    PictureChoices choices{.isNegative = settings.internalNegative != 0,
                           .isFromNikon = settings.internalNegativeNikon != 0,
                           .isKodachrome = settings.internalKodachrome != 0,
                           .filmTolerance = gFilmTolerance,
                           .filmMarks = gMarks,
                           .development = gRawDevelopEngine.settings,
                           .waitsForWhiteBalance = gAutoWhiteBalancePending};
    if (!gFrameList.empty()) {
        const FilmBasePairs base = GetFilmBasePairs(gFrameList.front());
        if (base.isChosen) choices.filmBase = base.levels;
    }
    return choices;
}

void PictureChoices::BringBack() const {
    const PictureChoices present = Present();
    GeneralSettings& settings = WritableGeneralSettings();
    settings.internalNegative = isNegative;
    settings.internalNegativeNikon = isFromNikon;
    if (isKodachrome != present.isKodachrome) SetKodachromeMode(isKodachrome);
    SetFilmTolerance(filmTolerance);
    // That of a frame is then measured again, or known from before.
    if (filmBase != present.filmBase)
        std::ranges::copy(filmBase.value_or(kDefaultFilmBase), settings.filmBasePairs);
    gMarks = filmMarks;
    gRawDevelopEngine.settings = development;
    SetAutoWhiteBalancePending(waitsForWhiteBalance);
}

bool PictureChoices::operator==(const PictureChoices& other) const {
    const auto chosen = [](const PictureChoices& choices) {
        const RawDevelopSettings& raw = choices.development;
        return std::tuple(choices.isNegative, choices.isFromNikon, choices.isKodachrome,
                          choices.filmTolerance, choices.filmBase, raw.exposure,
                          raw.colorTemperature, raw.tint, raw.brightness, raw.contrast);
    };
    return chosen(*this) == chosen(other) && filmMarks == other.filmMarks;
}

}  // namespace qm
