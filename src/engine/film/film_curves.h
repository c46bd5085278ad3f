// The tone curves of negative film, taken from the film profile that a frame names. The tone tables
// call them where a negative is turned into a positive.
#pragma once

#include <cstdint>
#include <span>

namespace qm {

struct FrameSettings;

// True when film profiles can be read. Without them nothing below changes a table, and a negative
// must be refused where its final image begins.
bool FilmCurvesAvailable();

// Fills the entries inLow .. inHigh of `table` with the film curve of channel 0-3, between outLow
// and outHigh. Gamma 0 leaves the curve as the profile has it. Answers false, and changes nothing,
// when the frame has no profile.
bool ComputeFilmCurve(std::span<uint16_t> table, double inLow, double inHigh, double outLow,
                      double outHigh, int channel, const FrameSettings* frame, double gamma);

// Puts the film curve in front of a finished tone table of the channel.
void ApplyFilmCurveToTable16(std::span<uint16_t> table, const FrameSettings& frame, int channel);

}  // namespace qm
