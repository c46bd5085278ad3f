#include "engine/retouch/dust/pass_progress.h"

#include <algorithm>
#include <numeric>

#include "engine/base/threads/parallel.h"

namespace qm {

PassProgress::PassProgress(Report report, std::vector<double> weights, int run, int runCount)
    : m_report(std::move(report)),
      m_weights(std::move(weights)),
      m_runStart(double(run) / runCount),
      m_runShare(1.0 / runCount) {}

bool PassProgress::Step(int64_t done, int64_t total) const {
    if (!m_report) return true;
    const auto current = m_weights.begin() + ptrdiff_t(std::min(m_stage, m_weights.size()));
    const double all = std::accumulate(m_weights.begin(), m_weights.end(), 0.0);
    double passed = std::accumulate(m_weights.begin(), current, 0.0);
    if (current != m_weights.end() && total > 0) passed += *current * double(done) / double(total);
    return !m_report(m_runStart + (all > 0 ? m_runShare * passed / all : 0));
}

bool PassProgress::ForRows(int64_t count, int64_t pixelsPerRow,
                           const std::function<void(int64_t first, int64_t last)>& body,
                           int64_t rowsPerTask) const {
    const int64_t slice =
        std::max(kPixelsTogether / std::max<int64_t>(pixelsPerRow, 1), 16 * rowsPerTask);
    for (int64_t start = 0; start < count; start += slice) {
        const int64_t number = std::min(slice, count - start);
        ParallelRows(
            number, [&](int64_t first, int64_t last) { body(start + first, start + last); },
            rowsPerTask);
        if (!Step(start + number, count)) return false;
    }
    return true;
}

}  // namespace qm
