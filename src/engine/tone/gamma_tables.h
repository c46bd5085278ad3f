// Gamma curves as 16-bit look-up tables: plain, calibrated and for negative film. Readers, colour
// profiles, film conversion and all tone tables build on them. A table's length is its number of
// input levels; its values lie in 0 .. range - 1.
#pragma once

#include <cstdint>
#include <span>

#include "engine/tone/tone_context.h"

namespace qm {

struct FrameSettings;

// Fills `table` with x^(1/gamma). With `limitSlope` (preference "Special_Limit_Gammaslope") and a
// gamma of at least 1.1 the curve leaves 0 with a finite slope. `gamma` must be above 0.
void BuildGammaTable(std::span<uint16_t> table, int32_t range, double gamma,
                     bool limitSlope = false);

// The curve of the scanner calibration for channel 0-3 (0 counts as blue); `range` 0 means the
// table's length. Answers the number of curve points; without a calibration 0, and the identity.
int BuildCalibrationCurve(std::span<uint16_t> table, int channel, int32_t range = 0);

// Gamma followed by the calibration curve; the range is the table's length.
void BuildCalibratedGammaTable(std::span<uint16_t> table, double gamma, int channel,
                               bool limitSlope);

// The falling curve of one channel of a negative; the range is the table's length. `frame` brings
// film base and gains and may be null.
void BuildNegativeGammaCurve(std::span<uint16_t> table, double gamma, int channel,
                             const FrameSettings* frame, const ToneContext& context);

// The gamma curve that fits the context: plain, calibrated or negative. The range is the table's
// length. `useFilm` false leaves a negative unturned.
void BuildGammaCurve(std::span<uint16_t> table, double gamma, int channel, bool useFilm,
                     const FrameSettings* frame, const ToneContext& context);

// Keeps four (low, high) pairs at least 5 levels apart.
void ClampShadowHighlightPairs(std::span<uint8_t, 8> pairs);

}  // namespace qm
