// What the conversion of negatives measures on a picture: the film base, that is the darkest and
// the brightest light that the film lets through in each colour, and the factors that take a cast
// out of the highlights. Each frame has its own, and the preview keeps it up to date unless it is
// set by hand. For deep pictures it stands in the frame. For those of 8 bits it stands in the
// general settings: that of the frame in work, with which the preview shows all of them, or the one
// that a person has chosen for the picture.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/tone/auto_levels.h"
#include "platform/base/types.h"

namespace qm {

struct FrameSettings;

// Where the light at a point of the preview lies between the ends of the film base, in each colour:
// 0 is the darkest of the scene, 1 the brightest.
std::optional<std::array<double, 3>> MeasureFilmPlace(const FrameSettings& frame, POINT shown);

// The part of the samples that may lie below the measured film base. For this session.
constexpr float kLargestFilmTolerance = 0.001F;
extern const float& gFilmTolerance;
void SetFilmTolerance(float part);

// Of 8 bits: low and high of master, red, green and blue.
using FilmLevels = std::array<uint8_t, 8>;
// What the person has chosen for all frames of the open picture; none: each has its own.
extern const std::optional<FilmLevels>& gChosenFilmBase;
void ChooseFilmBase(const std::optional<FilmLevels>& levels);

// Whether the current picture is a deep negative.
bool IsFilmMeasured();

// On the shown preview. What was measured before for the same place is kept.
void UpdateFilmBase(FrameSettings& frame);
// Of all frames of the session. True when pictures of 8 bits have got another film base, which
// shows in the whole preview.
bool UpdateFilmBases();
// What was measured for the frames that a picture is opened with stays until they move. On a
// preview of another size it would come out a little differently, and so would their colours.
void KeepStoredFilmBases();
// Before a frame is finished: what was never measured is measured, on the picture file where the
// preview doesn't tell. Makes it the frame in work. False when the file can't be read.
bool MeasureNewFilmBase(FrameSettings& frame);

// For pictures of 8 bits: how often each level of the file occurs in a frame, counted on a picture
// that shows little more than that; and the film base that follows, in levels. `insetPercent` of
// the frame's width and height is left out.
std::optional<LevelHistograms> ComputeFrameZoomHistograms(const FrameSettings& frame,
                                                          int insetPercent = 0);
// The same on the shown preview, which is quicker.
std::optional<LevelHistograms> CountFilmLevels(const FrameSettings& frame);
// `darkFraction` of the pixels may be darker, such as dust.
FilmLevels FindFilmBasePairs(const LevelHistograms& histograms, double darkFraction = 0);
// Puts the film base of this frame into the general settings, or the chosen one. True when it is
// another one than before; nothing when the file can't be read.
std::optional<bool> MeasureNewFilmBasePairs(const FrameSettings& frame);

// The film base of 8 bits as jobs keep it for their frames.
struct FilmBasePairs {
    FilmLevels levels{};    // zeros: still to be measured
    bool isChosen = false;  // by the person
};
FilmBasePairs GetFilmBasePairs(const FrameSettings& frame);
// The frame of the current picture was seen with it, so it isn't measured again until it moves.
void UseFilmBase(const FilmBasePairs& pairs, const FrameSettings& frame);

}  // namespace qm
