#include "engine/retouch/dust/infrared_model.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>

#include "engine/base/math/polynomial_model.h"
#include "engine/base/threads/parallel.h"

namespace qm {
namespace {

constexpr double kRoot = 1.0 / 3;
constexpr double kLeastCorrelation = 0.7;

// Cube roots of all levels of a sample.
template <class Sample>
std::vector<double> BuildRoots() {
    std::vector<double> roots(std::numeric_limits<Sample>::max() + size_t{1});
    for (size_t level = 0; level < roots.size(); ++level) {
        roots[level] = std::pow(static_cast<double>(level), kRoot);
    }
    return roots;
}

// Whether the neighbours of a visible pixel, and their infrared partners, are nearly equal.
template <class Sample>
bool IsFlat(const Rows<const Sample>& visible, const Rows<const Sample>& infrared,
            InfraredOffset offset, int32_t x, int32_t y) {
    constexpr int kScale = sizeof(Sample) == 2 ? 256 : 1;
    constexpr int kLargestRange = 14 * kScale;
    for (int32_t plane = 0; plane <= visible.planes; ++plane) {
        int lowest = std::numeric_limits<int>::max();
        int highest = 0;
        for (int32_t row = std::max(y - 1, 0); row <= std::min(y + 1, visible.count - 1); ++row) {
            const int32_t partnerRow = row - offset.y;
            if (partnerRow < 0 || partnerRow >= infrared.count) continue;
            for (int32_t column = std::max(x - 1, 0); column <= std::min(x + 1, visible.width - 1);
                 ++column) {
                const int32_t partner = column - offset.x;
                if (partner < 0 || partner >= infrared.width) continue;
                const int sample = plane == visible.planes ? infrared.At(partner, partnerRow)
                                                           : visible.At(column, row, plane);
                lowest = std::min(lowest, sample);
                highest = std::max(highest, sample);
            }
        }
        if (highest - lowest >= kLargestRange) return false;
    }
    return true;
}

}  // namespace

bool InfraredModel::IsNeutral() const {
    return std::ranges::all_of(slopes, [](double slope) { return slope == 0; });
}

double InfraredModel::Gain() const { return std::accumulate(slopes.begin(), slopes.end(), 1.0); }

template <class Sample>
InfraredModel FitInfraredModel(const Rows<const Sample>& visible,
                               const Rows<const Sample>& infrared, InfraredOffset offset) {
    constexpr int32_t kGrid = 10;  // pixels between two samples
    constexpr int kDarkest = 100 * (sizeof(Sample) == 2 ? 256 : 1);
    const std::vector<double> roots = BuildRoots<Sample>();
    const int planes = visible.planes == 3 ? 3 : 1;

    // One table for each row of the grid, joined from the top down: the sums of the fit have to be
    // the same with any number of threads.
    std::vector<SampleTable> tables((visible.count + kGrid - 1) / kGrid, SampleTable(planes));
    ParallelRows(static_cast<int64_t>(tables.size()), [&](int64_t first, int64_t last) {
        for (auto line = static_cast<int32_t>(first); line < last; ++line) {
            const int32_t y = line * kGrid;
            if (y - offset.y < 0 || y - offset.y >= infrared.count) continue;
            for (int32_t x = 0; x < visible.width; x += kGrid) {
                if (x - offset.x < 0 || x - offset.x >= infrared.width) continue;
                const Sample sample = infrared.At(x - offset.x, y - offset.y);
                if (sample <= kDarkest || !IsFlat(visible, infrared, offset, x, y)) continue;
                std::array<double, 3> inputs{};
                for (int plane = 0; plane < planes; ++plane) {
                    inputs[plane] = roots[visible.At(x, y, plane)];
                }
                tables[line].Append(std::span(inputs).first(planes), roots[sample]);
            }
        }
    });
    SampleTable samples(planes);
    for (const SampleTable& table : tables) {
        for (size_t i = 0; i < table.Count(); ++i) samples.Append(table.Inputs(i), table.values[i]);
    }
    PolynomialModel model(0, 1, planes);
    if (!model.Fit(samples) || !(model.Correlate(samples) >= kLeastCorrelation)) return {};
    return {{model.Coefficients().begin() + 1, model.Coefficients().end()}};
}

bool IsInfraredGrainy(const InfraredModel& model, const ScannerModel& scanner) {
    const double limit = GetGrainLimit(scanner);
    return std::ranges::any_of(model.slopes, [&](double slope) { return std::abs(slope) > limit; });
}

template <class Sample>
bool RemoveInfraredCrosstalk(const Rows<const Sample>& visible, const Rows<Sample>& infrared,
                             InfraredOffset offset, const InfraredModel& model,
                             const PassProgress& progress) {
    if (model.IsNeutral()) return true;
    constexpr double kTop = std::numeric_limits<Sample>::max();
    const std::vector<double> roots = BuildRoots<Sample>();
    const double gain = model.Gain();
    // What each level of a channel explains.
    std::vector<std::vector<double>> shares;
    for (const double slope : model.slopes) {
        std::vector<double>& share = shares.emplace_back(roots);
        for (double& value : share) value *= slope;
    }
    const int32_t left = std::max(-offset.x, 0);
    const int32_t right = std::min(infrared.width, visible.width - offset.x);
    return progress.ForRows(
        infrared.count, infrared.width,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                if (y + offset.y < 0 || y + offset.y >= visible.count) continue;
                Sample* row = infrared.Row(y);
                for (int32_t x = left; x < right; ++x) {
                    double value = roots[row[x]];
                    for (size_t plane = 0; plane < shares.size(); ++plane) {
                        value -= shares[plane][visible.At(x + offset.x, y + offset.y,
                                                          static_cast<int32_t>(plane))];
                    }
                    value = std::max(value * gain, 0.0);
                    value = std::min(value * value * value, kTop - 0.5);
                    row[x] = static_cast<Sample>(value + 0.5);
                }
            }
        },
        16);
}

template InfraredModel FitInfraredModel(const Rows<const uint8_t>&, const Rows<const uint8_t>&,
                                        InfraredOffset);
template InfraredModel FitInfraredModel(const Rows<const uint16_t>&, const Rows<const uint16_t>&,
                                        InfraredOffset);
template bool RemoveInfraredCrosstalk(const Rows<const uint8_t>&, const Rows<uint8_t>&,
                                      InfraredOffset, const InfraredModel&, const PassProgress&);
template bool RemoveInfraredCrosstalk(const Rows<const uint16_t>&, const Rows<uint16_t>&,
                                      InfraredOffset, const InfraredModel&, const PassProgress&);

}  // namespace qm
