/*
 * Samples a smooth curve through control points into a look-up table. The public functions differ
 * in their element types and in the precision they compute with; they share one template, which
 * builds the curve, then walks the table from the first to the last point. Building copies the
 * points, repairs inputs that don't rise, adds a reflected point at each end and solves for the
 * second derivatives, in that order, since each step needs the one before. The curve remembers its
 * current segment, so it serves one rising pass.
 */
#include "engine/base/math/spline.h"

#include <algorithm>
#include <type_traits>
#include <vector>

namespace qm {
namespace {

// The curve through the control points 1 .. n. Points 0 and n + 1 are reflections, which bend the
// ends of the curve as if it went on.
template <class Real>
class Spline {
 public:
    template <class Input>
    Spline(std::span<const Input> inputs, std::span<const Input> outputs)
        : m_last(std::min(inputs.size(), outputs.size())),
          m_x(m_last + 2),
          m_y(m_last + 2),
          m_bend(m_last + 2) {
        const size_t n = m_last;
        std::copy_n(inputs.begin(), n, m_x.begin() + 1);
        std::copy_n(outputs.begin(), n, m_y.begin() + 1);
        Real apart = 1;
        if constexpr (std::is_floating_point_v<Input>) {
            // Floating-point inputs may span a small range such as 0 to 1, where a step of 1 would
            // be too large; they move by 1/65535 of the span.
            if (m_x[n] > m_x[1]) apart = (m_x[n] - m_x[1]) / 65535;
        }
        for (size_t j = 2; j <= n; ++j) {
            // Each comparison uses the neighbour already moved, so whole inputs 5, 5, 5 become 5,
            // 6, 7.
            if (!(m_x[j] > m_x[j - 1])) m_x[j] = m_x[j - 1] + apart;
        }
        m_x[0] = 2 * m_x[1] - m_x[2];
        m_y[0] = 2 * m_y[1] - m_y[2];
        m_x[n + 1] = 2 * m_x[n] - m_x[n - 1];
        m_y[n + 1] = 2 * m_y[n] - m_y[n - 1];
        ComputeBends();
    }

    Real First() const { return m_x[1]; }
    Real Last() const { return m_x[m_last]; }

    // Samples must be asked for in rising order.
    Real At(Real x) {
        // From the last point on its value holds; below it, segment + 1 is still a control point.
        if (x >= m_x[m_last]) return m_y[m_last];
        while (m_segment + 1 < m_last && x >= m_x[m_segment + 1]) ++m_segment;
        const size_t i = m_segment;
        const Real width = m_x[i + 1] - m_x[i];
        const Real t = x - m_x[i];
        const Real cubic = (m_bend[i + 1] - m_bend[i]) * t / (6 * width);
        const Real slope =
            (m_y[i + 1] - m_y[i]) / width - (2 * m_bend[i] + m_bend[i + 1]) * width / 6;
        return ((m_bend[i] / 2 + cubic) * t + slope) * t + m_y[i];
    }

 private:
    // Second derivatives at the points, from the tridiagonal system of the spline.
    void ComputeBends() {
        const size_t n = m_last;
        std::vector<Real> h(n + 1);
        std::vector<Real> d(n + 1);
        std::vector<Real> r(n + 1);
        for (size_t j = 1; j <= n; ++j) {
            h[j] = m_x[j + 1] - m_x[j];
            d[j] = 2 * (m_x[j + 1] - m_x[j - 1]);
            r[j] =
                6 * ((m_y[j + 1] - m_y[j]) / h[j] - (m_y[j] - m_y[j - 1]) / (m_x[j] - m_x[j - 1]));
        }
        h[0] = h[1];
        d[0] = d[2];
        r[0] = 0;
        // By reflection the slopes on both sides of an end point are equal, so the right side
        // there is 0.
        r[n] = 0;
        for (size_t j = 1; j <= n; ++j) {
            const Real factor = h[j - 1] / d[j - 1];
            r[j] -= factor * r[j - 1];
            d[j] -= factor * h[j - 1];
        }
        m_bend[n + 1] = r[n] / d[n];
        // Each bend is computed from the one after it, so the value past the end has to be set
        // first.
        for (size_t k = n + 1; k-- > 0;) m_bend[k] = (r[k] - h[k] * m_bend[k + 1]) / d[k];
    }

    size_t m_last;
    size_t m_segment = 1;
    std::vector<Real> m_x;
    std::vector<Real> m_y;
    std::vector<Real> m_bend;
};

template <class Real, class Input, class Value>
void BuildTable(std::span<const Input> inputs, std::span<const Input> outputs,
                std::span<Value> table) {
    if (inputs.size() < 2 || outputs.size() < 2 || table.empty()) return;
    constexpr Real kTop = std::is_same_v<Value, uint8_t> ? 255 : 65535;
    Spline<Real> spline(inputs, outputs);
    const auto sample = [&](double position) {
        const Real value = spline.At(static_cast<Real>(position));
        // The cast drops the fraction after the clamp: in a byte table 254.9 becomes 254 and 300
        // becomes 255.
        return static_cast<Value>(std::clamp(value, Real{0}, kTop));
    };
    // Positions in double, so that whole ones stay whole: the results are cut, not rounded.
    const double span = static_cast<double>(spline.Last()) - spline.First();
    const auto last = static_cast<double>(table.size() - 1);
    // With one entry the step would divide by 0, so the loop is skipped and the entry gets the
    // last point's value.
    if (table.size() == 1) table[0] = sample(spline.Last());
    // Inputs 0 to 65535 in 256 entries put entry 1 at 65535 / 255 = 257.
    for (size_t k = 0; k < table.size() && last > 0; ++k)
        table[k] = sample(spline.First() + static_cast<double>(k) * span / last);
}

}  // namespace

void BuildSplineTable(std::span<const uint16_t> inputs, std::span<const uint16_t> outputs,
                      std::span<uint8_t> table) {
    BuildTable<float>(inputs, outputs, table);
}

void BuildSplineTable16(std::span<const int32_t> inputs, std::span<const int32_t> outputs,
                        std::span<uint16_t> table) {
    BuildTable<float>(inputs, outputs, table);
}

void EvaluateFilmCurveSpline(std::span<const double> inputs, std::span<const double> outputs,
                             std::span<uint16_t> table) {
    BuildTable<double>(inputs, outputs, table);
}

}  // namespace qm
