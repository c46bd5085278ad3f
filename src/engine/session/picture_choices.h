// What a person chooses for a picture as a whole and not for one of its frames: how it stands,
// which film it is a scan of, how a camera raw file is developed, how grey is mixed from its
// colours. Undo brings it back together with the frames, and the picture's store keeps it for the
// next time.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/image/orientation.h"
#include "engine/preview/film_base.h"
#include "engine/raw/develop_engine.h"
#include "engine/selective/grey_conversion.h"
#include "engine/settings/resource_file.h"

namespace qm {

// The marks of the film base of pictures of 8 bits, which a person moves before they are applied.
FilmLevels GetFilmMarks();
void SetFilmMarks(const FilmLevels& levels);

// Preferences of which each picture keeps its own. New pictures begin with what was chosen last.
struct SharedChoices {
    GreyConversionSettings grey;
    uint8_t usesExpertDust = 0;  // whether the expert values of the dust window have an effect

    static SharedChoices Present();
    void Use() const;
    bool operator==(const SharedChoices&) const = default;
};
// Right after the preferences were loaded.
void RememberSharedChoices();
// Those of the preferences, unless the person has chosen anew on the open picture.
SharedChoices ChoicesForNewPictures();

struct PictureChoices {
    OrientationChoice orientation;
    bool isNegative = false;
    bool isFromNikon = false;
    bool isKodachrome = false;
    float filmTolerance = 0;
    std::optional<FilmLevels> filmBase;  // none: each frame has its own
    struct Marks {
        FilmLevels levels{};
        FilmLevels applied{};  // those that they were moved away from, and with which they end
        bool operator==(const Marks&) const = default;
    };
    std::optional<Marks> filmMarks;
    RawDevelopSettings development;
    bool waitsForWhiteBalance = false;
    SharedChoices shared;

    static PictureChoices Present();
    void BringBack() const;
    // The open picture is a new one that gets frames of the picture with these choices.
    void ComeAlong() const;
    // Whether a person has chosen the same; the rest is found out by the program.
    bool operator==(const PictureChoices& other) const;
};

// Between the session and the store of the open picture. How it is developed has a record of its
// own. What the store doesn't tell stays as it is, and the film base is measured.
void UseChoicesOfPicture(const ResourceFile& store);
bool KeepChoicesOfPicture(ResourceFile& store);

}  // namespace qm
