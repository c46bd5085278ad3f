// The tone curves of negative film, taken from a film profile. The tone tables call them where a
// negative is turned into a positive, on several threads at once.
#pragma once

#include <cstdint>
#include <span>

#include "engine/film/film_profile.h"

namespace qm {

struct FrameSettings;

// The part of a table that a curve fills, and the levels that it has there.
struct FilmTableRange {
    double inLow = 0;
    double inHigh = 0;
    double outLow = 0;
    double outHigh = 0;
};

// Fills the entries inLow .. inHigh with one curve; channel 0 has the mean of the colours. `gamma`
// lifts the outputs; 0 leaves them as they are. A curve that can't be used gives a straight line.
void EvaluateFilmCurve(const FilmCurve& curve, std::span<uint16_t> table,
                       const FilmTableRange& range, int channel, double gamma);

// The same with the two curves between which the exposure position (0..1) lies. Answers false, and
// changes nothing, for a profile without curves.
bool ComputeFilmCurve(std::span<uint16_t> table, const FilmTableRange& range, int channel,
                      const FilmProfile& profile, float position, double gamma);

// Puts the film curve in front of a finished tone table of the channel, between its set points.
void ApplyFilmCurveToTable16(std::span<uint16_t> table, const FrameSettings& frame, int channel,
                             const FilmProfile& profile, double gamma);

}  // namespace qm
