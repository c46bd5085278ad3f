/*
 * Reads and combines look-up tables with linear interpolation between entries. A forward read
 * takes a fractional index; the inverse look-up finds, by bisection, the fractional index at which
 * a rising table reaches a value. Composition with an inverse chains the two: the position found
 * in one table is read in another. The in-place forms first copy the table, and functions with
 * separate ranges stretch index and value so that first and last entries meet. No state is kept
 * between calls, and reading needs tables with at least one entry.
 */
#include "engine/base/math/table_math.h"

#include <algorithm>
#include <cmath>

namespace qm {
namespace {

template <class Value>
double At(std::span<const Value> table, double position) {
    const size_t last = table.size() - 1;
    // Answering the last position here guarantees that index + 1 exists below. Positions must not
    // be negative, as the unsigned index can't hold them.
    if (position >= static_cast<double>(last)) return table[last];
    const auto index = static_cast<size_t>(position);
    const double fraction = position - static_cast<double>(index);
    if (fraction == 0) return table[index];
    return table[index] * (1 - fraction) + table[index + 1] * fraction;
}

template <class Value>
Value Rounded(double value, double top) {
    return static_cast<Value>(std::clamp(std::floor(value + 0.5), 0.0, top));
}

template <class Value>
double Inverse(std::span<const Value> rising, int32_t value) {
    const size_t last = rising.size() - 1;
    if (rising[0] >= value) return 0;
    if (value >= rising[last]) return static_cast<double>(last);
    size_t low = 0;
    size_t high = last;
    // rising[low] < value <= rising[high] holds throughout, so the divisor below is never 0 and a
    // flat run below the top yields its first entry: in 0, 10, 10, 20 the value 10 gives 1 and 15
    // gives 2.5.
    while (low + 1 < high) {
        const size_t middle = (low + high) / 2;
        (rising[middle] < value ? low : high) = middle;
    }
    return static_cast<double>(low) +
           static_cast<double>(value - rising[low]) / (rising[high] - rising[low]);
}

template <class Value, class Rising>
void ComposeInverse(std::span<Value> output, std::span<const Value> p, std::span<const Rising> q,
                    int32_t levels) {
    const auto length = static_cast<int32_t>(output.size());
    for (int32_t i = 0; i < length; ++i) {
        double position;
        if (length == levels) {
            position = Inverse(q, i);
        } else {
            // Entries are stretched over the levels: with 5 entries and 4 levels, entry 2 is level
            // 2 * 3 / 4 = 1.5, half way between the positions of levels 1 and 2.
            const double level = static_cast<double>(i) * (levels - 1) / (length - 1);
            const auto whole = static_cast<int32_t>(level);
            position = Inverse(q, std::min(whole, levels - 1));
            if (whole < levels - 1) {
                const double fraction = level - whole;
                position = position * (1 - fraction) + Inverse(q, whole + 1) * fraction;
            }
        }
        if (p.size() != q.size()) {
            position =
                position * static_cast<double>(p.size() - 1) / static_cast<double>(q.size() - 1);
        }
        // The value lies between two entries of p, so rounding can't leave the output type.
        output[i] = static_cast<Value>(At(p, position) + 0.5);
    }
}

template <class Value>
void FillLinear(std::span<Value> table, int64_t top) {
    const auto last = static_cast<int64_t>(table.size()) - 1;
    if (last < 1) return;
    for (int64_t i = 0; i <= last; ++i) {
        // Adding half the divisor rounds to nearest: three entries up to 255 have (255 + 1) / 2 =
        // 128 in the middle.
        table[i] = static_cast<Value>((top * i + last / 2) / last);
    }
}

}  // namespace

void FillLinearBytes(std::span<uint8_t> table) { FillLinear(table, 255); }
void FillLinearTable16(std::span<uint16_t> table, int32_t range) { FillLinear(table, range - 1); }

double InverseLookup(std::span<const uint8_t> rising, int32_t value) {
    return Inverse(rising, value);
}

void ComposeWithInverse16(std::span<uint16_t> output, std::span<const uint16_t> p,
                          std::span<const uint16_t> q, int32_t levels) {
    ComposeInverse(output, p, q, levels);
}
void ComposeByteWithInverse16(std::span<uint8_t> output, std::span<const uint8_t> p,
                              std::span<const uint16_t> q, int32_t levels) {
    ComposeInverse(output, p, q, levels);
}

void ApplyInverseInPlace16(std::span<uint16_t> table, std::span<const uint16_t> rising,
                           int32_t levels) {
    // Composition reads entries out of step with those it writes, so the old table must be kept
    // apart.
    const std::vector<uint16_t> old(table.begin(), table.end());
    ComposeWithInverse16(table, old, rising, levels);
}
void ApplyInverseInPlace8(std::span<uint8_t> table, std::span<const uint16_t> rising,
                          int32_t levels) {
    const std::vector<uint8_t> old(table.begin(), table.end());
    ComposeByteWithInverse16(table, old, rising, levels);
}

void ComposeTables16(std::span<uint16_t> output, int32_t outputRange, std::span<const uint16_t> a,
                     int32_t rangeA, std::span<const uint16_t> b, int32_t rangeB) {
    const double stepB = output.size() == b.size() ? 1
                                                   : static_cast<double>(b.size() - 1) /
                                                         static_cast<double>(output.size() - 1);
    // Values of b become indexes of a: with rangeB 256 and 65536 entries in a, value 1 reads entry
    // 257.
    const double stepA = static_cast<double>(a.size() - 1) / (rangeB - 1);
    const double scale = static_cast<double>(outputRange - 1) / (rangeA - 1);
    for (size_t i = 0; i < output.size(); ++i) {
        const double value = At(b, static_cast<double>(i) * stepB);
        output[i] = Rounded<uint16_t>(At(a, value * stepA) * scale, outputRange - 1);
    }
}

void ResampleTable16(std::span<uint16_t> output, int32_t outputRange,
                     std::span<const uint16_t> input, int32_t inputRange) {
    const auto lastIn = static_cast<double>(input.size() - 1);
    const auto lastOut = static_cast<double>(output.size() - 1);
    const double scale = static_cast<double>(outputRange - 1) / (inputRange - 1);
    for (size_t i = 0; i < output.size(); ++i) {
        const double position = static_cast<double>(i) * lastIn / lastOut;
        output[i] = Rounded<uint16_t>(At(input, position) * scale, outputRange - 1);
    }
}

void ReverseTable16(std::span<uint16_t> table) { std::reverse(table.begin(), table.end()); }
void InvertBytes(std::span<uint8_t> table) {
    for (uint8_t& value : table) value = static_cast<uint8_t>(~value);
}

double InterpolateTable(std::span<const double> table, double position) {
    // The negation also sends a position that is not a number to the first entry.
    if (!(position > 0)) return table.front();
    return At(table, position * static_cast<double>(table.size() - 1));
}

void ApplyContrastSCurve(std::span<uint16_t> table, int32_t range) {
    const auto top = static_cast<float>(range - 1);
    for (uint16_t& value : table) {
        const float level = static_cast<float>(value) / top;
        const float square = level * level;
        // The lift is 0 at levels 0 and 1. Level 0.5 gets 0.2625 + 0.0625 = 0.325, half of which
        // makes it 0.6625.
        const float lift = level * (1 - square) * 0.7f + square * (1 - level) * 0.5f;
        const float bright = std::clamp(level + lift * 0.5f, 0.0f, 1.0f);
        const float offset = bright - 0.5f;
        // Pushes values away from 0.5, but not at all at 0, 0.5 and 1, so the ends stay: 0.6625
        // becomes about 0.69.
        const float result = bright + offset * (0.5f - std::abs(offset)) * 0.5f;
        value = static_cast<uint16_t>(top * std::clamp(result, 0.0f, 1.0f) + 0.5f);
    }
}

}  // namespace qm
