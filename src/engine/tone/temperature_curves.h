// Exposure and colour temperature of ordinary images: both bend the gradation tables of a frame, in
// place of the raw development that camera raw images have. The Picture Settings panel shows the
// temperature in kelvin.
#pragma once

#include <cstdint>
#include <span>

namespace qm {

// A position -1 .. 1 is the lowest temperature, the reference of 5000 K at 0, the highest.
double TemperatureFromPosition(double position);
double PositionFromTemperature(double kelvin);

// Re-maps a tone table of channel 0-3 (0 counts as green). `exposure` -1 .. 1 is in stops.
template <class Sample>
void ApplyTemperatureCurve(std::span<Sample> table, int channel, double position, double exposure);

}  // namespace qm
