/*
 * Interpolates in tables of points, picks middle or k-th values and masks bytes with a
 * pseudo-random stream, sharing no state between calls and sorting copies so that the caller's
 * values keep their order.
 */
#include "engine/base/math/numeric_helpers.h"

#include <algorithm>
#include <cmath>

namespace qm {

LinearTable::LinearTable(std::span<const double> xs, std::span<const double> ys) {
    const size_t count = std::min(xs.size(), ys.size());
    m_xs.assign(xs.begin(), xs.begin() + count);
    m_ys.assign(ys.begin(), ys.begin() + count);
}

double LinearTable::Evaluate(double x) const {
    constexpr double kSameX = 1e-10;
    if (m_xs.size() < 2) return x;
    // Leaving the first and last points out of the search keeps k and k + 1 inside the table, and
    // an x beyond either end falls to the outer line.
    const auto inner = std::lower_bound(m_xs.begin() + 1, m_xs.end() - 1, x);
    const auto k = static_cast<size_t>(inner - m_xs.begin()) - 1;
    const double dx = m_xs[k + 1] - m_xs[k];
    const double slope = std::abs(dx) < kSameX ? 0 : (m_ys[k + 1] - m_ys[k]) / dx;
    return m_ys[k] + (x - m_xs[k]) * slope;
}

int MedianOfInts(std::span<const int> values) {
    if (values.empty()) return 0;
    std::vector<int> sorted(values.begin(), values.end());
    std::sort(sorted.begin(), sorted.end());
    const int64_t sum = int64_t{sorted[sorted.size() / 2]} + sorted[(sorted.size() - 1) / 2];
    // Division drops the fraction, so an odd sum first moves one away from zero: 3 and 4 give (7 +
    // 1) / 2 = 4, -3 and -4 give -4.
    return static_cast<int>((sum + (sum < 0 ? -1 : 1) * (sum % 2 != 0)) / 2);
}

double SelectNthDouble(std::span<const double> values, size_t k) {
    if (k >= values.size()) return 0;
    std::vector<double> copy(values.begin(), values.end());
    std::nth_element(copy.begin(), copy.begin() + k, copy.end());
    return copy[k];
}

int IntegerLog2(double value) { return value >= 1 && std::isfinite(value) ? std::ilogb(value) : 0; }

void ScrambleBytes(std::span<uint8_t> bytes, int32_t seed) {
    // The "minimal standard" generator: 16807 * state modulo 2^31 - 1, without large products.
    int64_t state = seed;
    for (uint8_t& byte : bytes) {
        state = 16807 * (state % 127773) - 2836 * (state / 127773);
        if (state <= 0) state += INT32_MAX;
        byte ^= static_cast<uint8_t>(state & 255);
    }
}

}  // namespace qm
