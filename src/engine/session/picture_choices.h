// What a person chooses for a picture as a whole and not for one of its frames: which film it is a
// scan of, and how a camera raw file is developed. Undo brings it back together with the frames.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/raw/develop_engine.h"

namespace qm {

using FilmLevels = std::array<uint8_t, 8>;  // as `GeneralSettings::filmBasePairs`

// The marks of the film base of pictures of 8 bits, which a person moves before they are applied.
FilmLevels GetFilmMarks();
void SetFilmMarks(const FilmLevels& levels);

struct PictureChoices {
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

    static PictureChoices Present();
    void BringBack() const;
    // Whether a person has chosen the same; the rest is found out by the program.
    bool operator==(const PictureChoices& other) const;
};

}  // namespace qm
