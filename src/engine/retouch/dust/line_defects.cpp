#include "engine/retouch/dust/line_defects.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/base/threads/vector_code.h"
#include "engine/frames/dust_settings.h"
#include "engine/retouch/dust/defect_map.h"
#include "engine/retouch/dust/edge_pairs.h"

namespace qm {
namespace {

constexpr int32_t kLargestHalfWidth = 5;
constexpr int32_t kMaximumTaps = 2 * kLargestHalfWidth + 1;
constexpr int32_t kStripWidth = 256;
constexpr double kDiagonalStep = 0.707;  // pixels of a defect for each position of a diagonal

// Weights across a line, by half-width. They are scaled to a sum of 1 before use.
constexpr std::array<std::array<int, kMaximumTaps>, kLargestHalfWidth + 1> kWeights{{
    {1},
    {1, 2, 1},
    {1, 2, 4, 2, 1},
    {2, 4, 5, 10, 5, 4, 2},
    {1, 2, 4, 5, 10, 5, 4, 2, 1},
    {1, 2, 4, 5, 6, 10, 6, 5, 4, 2, 1},
}};

struct Smoothing {
    explicit Smoothing(int32_t halfWidth) : half(halfWidth) {
        int sum = 0;
        for (const int weight : kWeights[half]) sum += weight;
        for (size_t i = 0; i < weights.size(); ++i) {
            weights[i] = static_cast<float>(kWeights[half][i]) / float(sum);
        }
    }
    int32_t Taps() const { return 2 * half + 1; }

    int32_t half;
    std::array<float, kMaximumTaps> weights{};
};

template <class Sample>
QM_WIDE_VECTORS void AddPlanes(const Sample* __restrict red, const Sample* __restrict green,
                               const Sample* __restrict blue, int32_t count,
                               float* __restrict sums) {
    for (int32_t i = 0; i < count; ++i) sums[i] = float(int(red[i]) + int(green[i]) + int(blue[i]));
}

QM_WIDE_VECTORS void AddTaps(const float* const* taps, const float* weights, int32_t tapCount,
                             int32_t count, float* __restrict sums, int32_t* __restrict profile) {
    const float* __restrict first = taps[0];
    for (int32_t i = 0; i < count; ++i) sums[i] = weights[0] * first[i];
    for (int32_t tap = 1; tap < tapCount; tap += 2) {
        const float* __restrict one = taps[tap];
        const float* __restrict two = taps[tap + 1];
        const float weightOne = weights[tap];
        const float weightTwo = weights[tap + 1];
        for (int32_t i = 0; i < count; ++i) {
            sums[i] = (sums[i] + weightOne * one[i]) + weightTwo * two[i];
        }
    }
    for (int32_t i = 0; i < count; ++i) profile[i] = int32_t(sums[i]);
}

template <class Sample>
class LineSearch {
 public:
    LineSearch(const Rows<const Sample>& image, const LineDefectSettings& settings,
               const Rows<uint8_t>& labels)
        : m_image(image), m_labels(labels), m_smoothing(settings.halfWidth) {
        m_rules.threshold = 3 * settings.stepPerChannel * (sizeof(Sample) == 2 ? 256 : 1);
        m_rules.maximumWidth = settings.maximumWidth;
        m_rules.findsBright = settings.findsBright;
        m_rules.findsDark = settings.findsDark;
    }

    // Lines along the rows first .. last - 1; their smoothing takes pixels above and below.
    void SearchRows(int32_t first, int32_t last) const {
        const int32_t half = m_smoothing.half;
        const int32_t width = m_image.width;
        std::vector<float> sums(size_t{1} * width * (m_smoothing.Taps() + 1));
        const auto sumsOf = [&](int32_t row) {
            return sums.data() + size_t{1} * width * (row % m_smoothing.Taps());
        };
        float* const smoothed = sums.data() + size_t{1} * width * m_smoothing.Taps();
        std::vector<int32_t> profile(width);
        std::array<const float*, kMaximumTaps> taps{};
        first = std::max(first, half);
        last = std::min(last, m_image.count - half);
        for (int32_t y = first; y < last; ++y) {
            for (int32_t row = y == first ? y - half : y + half; row <= y + half; ++row) {
                Sum(row, 0, width, sumsOf(row));
            }
            for (int32_t k = 0; k < m_smoothing.Taps(); ++k) {
                taps[k] = sumsOf(y - half + k);
            }
            AddTaps(taps.data(), m_smoothing.weights.data(), m_smoothing.Taps(), width, smoothed,
                    profile.data());
            uint8_t* labels = m_labels.Row(y);
            const auto mark = [&](int32_t from, int32_t to) {
                std::fill(labels + from, labels + to + 1, uint8_t{kDefectPixel});
            };
            EdgePairs pairs;
            ForLargeSteps(profile.data(), profile.data() + 1, width - 1, m_rules.threshold,
                          [&](int32_t x, int32_t step) { pairs.Add(m_rules, x, step, mark); });
            pairs.FinishEdge(m_rules, mark);
        }
    }

    // Lines from the top down, which move `slope` columns a row: 0 or, on diagonals, 1 and -1. Line
    // k is in column k + slope * y. Their smoothing takes pixels of the same row, or along the
    // crossing diagonal. All pixels that it takes lie inside the image.
    void SearchLines(int32_t slope, int32_t firstLine, int32_t lastLine) const {
        EdgePairRules rules = m_rules;
        if (slope != 0) rules.maximumWidth = int32_t(kDiagonalStep * rules.maximumWidth + 0.5);
        const int32_t half = m_smoothing.half;
        const int32_t lines = lastLine - firstLine;
        const int32_t rowsAround = slope == 0 ? 0 : half;
        // Room for the columns that a row serves while the lines pass it.
        const int32_t margin = 2 * half;
        const int32_t room = lines + 2 * margin;
        const int32_t ring = 2 * rowsAround + 1;
        std::vector<float> sums(size_t{1} * room * (ring + 1));
        float* const smoothed = sums.data() + size_t{1} * room * ring;
        const auto sumsOf = [&](int32_t row) {
            return sums.data() + size_t{1} * room * (row % ring);
        };
        std::vector<int32_t> profiles(size_t{2} * lines);
        std::vector<EdgePairs> pairs(lines);
        const auto marker = [&](int32_t line) {
            return [this, slope, column = firstLine + line](int32_t from, int32_t to) {
                for (int32_t y = from; y <= to; ++y) {
                    m_labels.Row(y)[column + slope * y] = kDefectPixel;
                }
            };
        };

        int32_t summedRows = 0;  // the next one to sum up
        int32_t firstBefore = 0, lastBefore = 0;
        std::array<const float*, kMaximumTaps> taps{};
        for (int32_t y = rowsAround; y < m_image.count - rowsAround; ++y) {
            const int32_t column = firstLine + slope * y;
            const int32_t from = std::clamp(half - column, 0, lines);
            const int32_t to = std::clamp(m_image.width - half - column, from, lines);
            if (from == to) {
                firstBefore = lastBefore = 0;
                continue;
            }
            summedRows = std::max(summedRows, y - rowsAround);
            for (; summedRows <= y + rowsAround; ++summedRows) {
                const int32_t start = firstLine + slope * summedRows - margin;
                const int32_t left = std::clamp(start, 0, m_image.width);
                const int32_t right = std::clamp(start + room, left, m_image.width);
                Sum(summedRows, left, right, sumsOf(summedRows) + (left - start));
            }
            for (int32_t k = -half; k <= half; ++k) {
                taps[k + half] = slope == 0 ? sumsOf(y) + margin + k + from
                                            : sumsOf(y + k) + margin - 2 * slope * k + from;
            }
            int32_t* profile = profiles.data() + (y % 2) * lines;
            const int32_t* before = profiles.data() + ((y + 1) % 2) * lines;
            AddTaps(taps.data(), m_smoothing.weights.data(), m_smoothing.Taps(), to - from,
                    smoothed, profile + from);
            const int32_t start = std::max(from, firstBefore);
            ForLargeSteps(before + start, profile + start, std::min(to, lastBefore) - start,
                          rules.threshold, [&](int32_t i, int32_t step) {
                              const int32_t line = start + i;
                              pairs[line].Add(rules, y - 1, step, marker(line));
                          });
            firstBefore = from;
            lastBefore = to;
        }
        for (int32_t line = 0; line < lines; ++line) {
            pairs[line].FinishEdge(rules, marker(line));
        }
    }

 private:
    // The three channels of the pixels left .. right - 1; grey counts three times.
    void Sum(int32_t row, int32_t left, int32_t right, float* sums) const {
        const Sample* red = m_image.Row(row) + left;
        const ptrdiff_t step = m_image.planes == 3 ? m_image.planeStep : 0;
        AddPlanes(red, red + step, red + 2 * step, right - left, sums);
    }

    const Rows<const Sample> m_image;
    const Rows<uint8_t> m_labels;
    const Smoothing m_smoothing;
    EdgePairRules m_rules;
};

}  // namespace

LineDefectSettings LineDefectSettings::From(const DustSettings& settings) {
    // A higher sensitivity finds weaker edges.
    const double sensitivity = settings.detection / 100.0;
    const double share =
        0.01 + 0.79 * (1 - std::exp((1 - sensitivity) / 0.2)) / (1 - std::exp(5.0));
    return {.findsBright = settings.defectType != kBlackDefects,
            .findsDark = settings.defectType == kBlackDefects || settings.defectType == kAllDefects,
            .maximumWidth = settings.defectSize,
            .stepPerChannel = static_cast<int32_t>(255 * share),
            .halfWidth = std::min(settings.defectSize / 3 + 1, kLargestHalfWidth)};
}

template <class Sample>
bool MarkLineDefects(const Rows<const Sample>& image, const LineDefectSettings& settings,
                     const Rows<uint8_t>& labels, const PassProgress& progress) {
    constexpr int kDirections = 4;
    const LineSearch<Sample> search(image, settings, labels);
    int directionsDone = 0;
    const auto isStopped = [&] { return !progress.Step(++directionsDone, kDirections); };

    ParallelRows(
        image.count,
        [&](int64_t first, int64_t last) {
            search.SearchRows(static_cast<int32_t>(first), static_cast<int32_t>(last));
        },
        64);
    if (isStopped()) return false;
    for (const int32_t slope : {0, 1, -1}) {
        // Diagonals also start at the side that they lead away from.
        const int32_t firstLine = slope == 1 ? 1 - image.count : 0;
        const int32_t lines = image.width + (slope == 0 ? 0 : image.count - 1);
        const int32_t strips = (lines + kStripWidth - 1) / kStripWidth;
        ParallelRows(strips, [&](int64_t first, int64_t last) {
            for (auto strip = static_cast<int32_t>(first); strip < last; ++strip) {
                const int32_t start = strip * kStripWidth;
                search.SearchLines(slope, firstLine + start,
                                   firstLine + std::min(start + kStripWidth, lines));
            }
        });
        if (isStopped()) return false;
    }
    return true;
}

template bool MarkLineDefects(const Rows<const uint8_t>&, const LineDefectSettings&,
                              const Rows<uint8_t>&, const PassProgress&);
template bool MarkLineDefects(const Rows<const uint16_t>&, const LineDefectSettings&,
                              const Rows<uint8_t>&, const PassProgress&);

}  // namespace qm
