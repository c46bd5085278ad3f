// Cubic splines through rising control points, sampled into tables. The gradation curves, their
// drawing, film curves and calibration are made of them.
#pragma once

#include <cstdint>
#include <span>

namespace qm {

// Each fills `table` with samples from the first to the last control point, whatever its length.
// At least two points are needed. Inputs should rise; where they don't they are moved up to 1 above
// the one before. Results are cut off at 0 and at the top of the output type.
void BuildSplineTable(std::span<const uint16_t> inputs, std::span<const uint16_t> outputs,
                      std::span<uint8_t> table);
void BuildSplineTable16(std::span<const int32_t> inputs, std::span<const int32_t> outputs,
                        std::span<uint16_t> table);
void EvaluateFilmCurveSpline(std::span<const double> inputs, std::span<const double> outputs,
                             std::span<uint16_t> table);

}  // namespace qm
