// Arithmetic on look-up tables: ramps, inverse look-up, composition, resampling, reversal. Tables
// are bytes or 16-bit values; the index is an input level, and length and range are independent.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace qm {

// Identity ramps over at least two entries.
void FillLinearBytes(std::span<uint8_t> table);
void FillLinearTable16(std::span<uint16_t> table, int32_t range);

// Fractional position at which a rising table reaches `value`, within 0 .. length - 1.
double InverseLookup(std::span<const uint8_t> rising, int32_t value);

// Evaluates `p` where the rising table `q` reaches each level. All tables have one length, except
// that the byte table of `ComposeByteWithInverse16` may be shorter or longer than `q`.
void ComposeWithInverse16(std::span<uint16_t> output, std::span<const uint16_t> p,
                          std::span<const uint16_t> q, int32_t levels);
void ComposeByteWithInverse16(std::span<uint8_t> output, std::span<const uint8_t> p,
                              std::span<const uint16_t> q, int32_t levels);
// The same, replacing the table; `rising` has `levels` output levels.
void ApplyInverseInPlace16(std::span<uint16_t> table, std::span<const uint16_t> rising,
                           int32_t levels);
void ApplyInverseInPlace8(std::span<uint8_t> table, std::span<const uint16_t> rising,
                          int32_t levels);

// output[i] = a at b[i], resampled where lengths and ranges differ.
void ComposeTables16(std::span<uint16_t> output, int32_t outputRange, std::span<const uint16_t> a,
                     int32_t rangeA, std::span<const uint16_t> b, int32_t rangeB);
void ResampleTable16(std::span<uint16_t> output, int32_t outputRange,
                     std::span<const uint16_t> input, int32_t inputRange);

void ReverseTable16(std::span<uint16_t> table);
void InvertBytes(std::span<uint8_t> table);

// Value at `position` 0 .. 1 of the whole table, between its entries.
double InterpolateTable(std::span<const double> table, double position);

// Lifts the middle tones of a finished table; black and white stay.
void ApplyContrastSCurve(std::span<uint16_t> table, int32_t range);

}  // namespace qm
