#include "engine/session/picture_choices.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "engine/base/session_value.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/stored_work.h"
#include "engine/session/develop_presets.h"
#include "engine/settings/general_settings.h"
#include "engine/source/current_image.h"
#include "engine/source/image_profile.h"
#include "engine/source/preview_orientation.h"
#include "engine/source/source_session.h"
#include "engine/tone/gamma_tables.h"

namespace qm {
namespace {

// Zeros: there is nothing of this kind.
struct StoredChoices {
    FilmLevels filmBase{};
    uint8_t hasGrey = 0;
    uint8_t hasDust = 0;
    uint8_t usesExpertDust = 0;
    std::array<uint8_t, 5> reserved11{};
    GreyConversionSettings grey;
};
static_assert(sizeof(StoredChoices) == 4072);

std::optional<PictureChoices::Marks> gMarks;
const SessionValue kMarksValue(gMarks, WhileLent::kNew);

// The preferences, and what the open picture had in their place when it was opened.
struct PreferredAndOwn {
    SharedChoices preferred, own;
};
PreferredAndOwn gShared;
const SessionValue kSharedValue(gShared);

FilmLevels AppliedLevels() { return std::to_array(gGeneralSettings.filmBasePairs); }

}  // namespace

FilmLevels GetFilmMarks() {
    const FilmLevels applied = AppliedLevels();
    return gMarks && gMarks->applied == applied ? gMarks->levels : applied;
}

void SetFilmMarks(const FilmLevels& levels) { gMarks = {levels, AppliedLevels()}; }

SharedChoices SharedChoices::Present() {
    return {gGreyConversionSettings, gGeneralSettings.internalDSCExpertModeOn};
}

void SharedChoices::Use() const {
    WritableGeneralSettings().internalDSCExpertModeOn = usesExpertDust;
    if (gGreyConversionSettings == grey) return;
    WritableGreyConversionSettings() = grey;
    PrepareGreyConversion();
}

void RememberSharedChoices() { gShared.preferred = gShared.own = SharedChoices::Present(); }

SharedChoices ChoicesForNewPictures() {
    const auto& [preferred, own] = gShared;
    SharedChoices choices = SharedChoices::Present();
    if (choices.grey == own.grey) choices.grey = preferred.grey;
    if (choices.usesExpertDust == own.usesExpertDust)
        choices.usesExpertDust = preferred.usesExpertDust;
    return choices;
}

PictureChoices PictureChoices::Present() {
    const GeneralSettings& settings = gGeneralSettings;
    return {.orientation = GetPreviewOrientation(),
            .isNegative = settings.internalNegative != 0,
            .isFromNikon = settings.internalNegativeNikon != 0,
            .isKodachrome = settings.internalKodachrome != 0,
            .filmTolerance = gFilmTolerance,
            .filmBase = gChosenFilmBase,
            .filmMarks = gMarks,
            .development = gRawDevelopEngine.settings,
            .waitsForWhiteBalance = gAutoWhiteBalancePending,
            .shared = SharedChoices::Present()};
}

void PictureChoices::BringBack() const {
    if (orientation != GetPreviewOrientation()) {
        SetPreviewOrientation(orientation);
        UpdateFrameSource();
    }
    GeneralSettings& settings = WritableGeneralSettings();
    settings.internalNegative = isNegative;
    settings.internalNegativeNikon = isFromNikon;
    if (isKodachrome != (settings.internalKodachrome != 0)) SetKodachromeMode(isKodachrome);
    SetFilmTolerance(filmTolerance);
    // That of a frame is then measured again, or known from before.
    if (filmBase != gChosenFilmBase) ChooseFilmBase(filmBase);
    gMarks = filmMarks;
    gRawDevelopEngine.settings = development;
    SetAutoWhiteBalancePending(waitsForWhiteBalance);
    shared.Use();
}

void PictureChoices::ComeAlong() const {
    ChooseFilmBase(filmBase);
    shared.Use();
    gShared.own = shared;
}

bool PictureChoices::operator==(const PictureChoices& other) const {
    const auto chosen = [](const PictureChoices& choices) {
        const RawDevelopSettings& raw = choices.development;
        return std::tuple(choices.orientation, choices.isNegative, choices.isFromNikon,
                          choices.isKodachrome, choices.filmTolerance, choices.filmBase,
                          raw.exposure, raw.colorTemperature, raw.tint, raw.brightness,
                          raw.contrast);
    };
    return chosen(*this) == chosen(other) && filmMarks == other.filmMarks && shared == other.shared;
}

void UseChoicesOfPicture(const ResourceFile& store) {
    UseFilmOfPicture(store);
    StoredChoices stored;
    ReadResourceRecord(store, kPictureChoicesType, kWholePictureId, stored);
    const bool hasFilmBase = stored.filmBase != FilmLevels{};
    ClampShadowHighlightPairs(stored.filmBase);
    ChooseFilmBase(hasFilmBase ? std::optional(stored.filmBase) : std::nullopt);
    SharedChoices shared = SharedChoices::Present();
    if (stored.hasGrey) shared.grey = stored.grey;
    if (stored.hasDust) shared.usesExpertDust = stored.usesExpertDust != 0;
    RepairGreyConversionSettings(shared.grey);
    shared.Use();
    gShared.own = shared;
}

bool KeepChoicesOfPicture(ResourceFile& store) {
    StoredChoices stored;
    // Frames of the other kind of original may need them, which aren't loaded now.
    ReadResourceRecord(store, kPictureChoicesType, kWholePictureId, stored);
    stored.filmBase = gChosenFilmBase.value_or(FilmLevels{});
    const SharedChoices shared = SharedChoices::Present();
    const auto isGrey = [](const FrameSettings& frame) {
        return frame.imageKind != kColorImageKind;
    };
    if (std::ranges::any_of(gFrameList, isGrey)) {
        stored.hasGrey = 1;
        stored.grey = shared.grey;
    }
    if (std::ranges::any_of(gFrameList, &FrameSettings::dustMode)) {
        stored.hasDust = 1;
        stored.usesExpertDust = shared.usesExpertDust;
    }
    return KeepFilmOfPicture(store) &&
           AddResource(store, kPictureChoicesType, kWholePictureId, RecordBytes(stored), "");
}

}  // namespace qm
