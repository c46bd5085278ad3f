#include "engine/retouch/dust/scratches.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/frames/dust_settings.h"
#include "engine/retouch/dust/defect_map.h"
#include "engine/retouch/dust/edge_pairs.h"

namespace qm {
namespace {

constexpr int32_t kStripWidth = 256;

// Weights of the pixels along a scratch. They always span the same part of the bell curve.
std::vector<float> MakeGaussianKernel(int32_t reach) {
    std::vector<float> weights;
    float sum = 0;
    for (int32_t i = 0; i <= 2 * reach; ++i) {
        const double x = reach == 0 ? 0 : -1 + double(i) / reach;
        weights.push_back(static_cast<float>(std::exp(-2 * x * x)));
        sum += weights.back();
    }
    for (float& weight : weights) weight /= sum;
    return weights;
}

template <class Sample>
class ScratchSearch {
 public:
    ScratchSearch(const Rows<const Sample>& image, const ScratchSettings& settings,
                  const Rows<uint8_t>& found)
        : m_image(image), m_found(found), m_bell(MakeGaussianKernel(settings.smoothing)) {
        m_rules.threshold =
            image.planes * settings.stepPerChannel * (sizeof(Sample) == 2 ? 256 : 1);
        m_rules.maximumWidth = settings.maximumWidth;
        m_rules.findsBright = settings.isBright;
        m_rules.findsDark = !settings.isBright;
    }

    // Lines across vertical scratches: the rows first .. last - 1.
    void SearchRows(int32_t first, int32_t last) const {
        const int32_t width = m_image.width;
        std::vector<float> smoothed(width);
        std::vector<int32_t> profile(width);
        for (int32_t y = first; y < last; ++y) {
            std::ranges::fill(profile, 0);
            for (int32_t plane = 0; plane < m_image.planes; ++plane) {
                std::ranges::fill(smoothed, 0.0f);
                const float scale = ForTaps(y, m_image.count, [&](int32_t row, float weight) {
                    AddScaled(m_image.Row(row, plane), width, weight, smoothed.data());
                });
                AddRounded(smoothed.data(), width, scale, profile.data());
            }
            uint8_t* found = m_found.Row(y);
            const auto mark = [&](int32_t from, int32_t to) {
                std::fill(found + from, found + to + 1, uint8_t{1});
            };
            EdgePairs pairs;
            ForLargeSteps(profile.data(), profile.data() + 1, width - 1, m_rules.threshold,
                          [&](int32_t x, int32_t step) { pairs.Add(m_rules, x, step, mark); });
            pairs.FinishEdge(m_rules, mark);
        }
    }

    // Lines across horizontal scratches: the columns left .. right - 1.
    void SearchColumns(int32_t left, int32_t right) const {
        const int32_t lines = right - left;
        std::vector<float> smoothed(lines);
        std::vector<int32_t> profile(lines);
        std::vector<int32_t> before(lines);
        std::vector<EdgePairs> pairs(lines);
        const auto marker = [&](int32_t line) {
            return [this, column = left + line](int32_t from, int32_t to) {
                for (int32_t y = from; y <= to; ++y) m_found.Row(y)[column] = 1;
            };
        };
        for (int32_t y = 0; y < m_image.count; ++y) {
            std::swap(profile, before);
            std::ranges::fill(profile, 0);
            for (int32_t plane = 0; plane < m_image.planes; ++plane) {
                SmoothAcrossColumns(m_image.Row(y, plane), left, smoothed);
                AddRounded(smoothed.data(), lines, 1, profile.data());
            }
            if (y == 0) continue;
            ForLargeSteps(before.data(), profile.data(), lines, m_rules.threshold,
                          [&](int32_t line, int32_t step) {
                              pairs[line].Add(m_rules, y - 1, step, marker(line));
                          });
        }
        for (int32_t line = 0; line < lines; ++line) {
            pairs[line].FinishEdge(m_rules, marker(line));
        }
    }

 private:
    int32_t Reach() const { return static_cast<int32_t>(m_bell.size()) / 2; }

    // Calls `take(position, weight)` for the taps around a position that lie inside 0 .. end - 1.
    // Answers what the weighted sum is to be multiplied by.
    template <class Take>
    float ForTaps(int32_t position, int32_t end, const Take& take) const {
        const int32_t reach = Reach();
        const int32_t first = std::max(position - reach, 0);
        const int32_t last = std::min(position + reach, end - 1);
        float sum = 0;
        for (int32_t tap = first; tap <= last; ++tap) {
            const float weight = m_bell[tap - position + reach];
            take(tap, weight);
            sum += weight;
        }
        return last - first == 2 * reach ? 1 : 1 / sum;
    }

    static void AddScaled(const Sample* in, int32_t count, float weight, float* sums) {
        for (int32_t i = 0; i < count; ++i) sums[i] += weight * in[i];
    }

    static void AddRounded(const float* in, int32_t count, float scale, int32_t* profile) {
        for (int32_t i = 0; i < count; ++i) profile[i] += int32_t(in[i] * scale + 0.5f);
    }

    void SmoothAcrossColumns(const Sample* row, int32_t left, std::vector<float>& smoothed) const {
        const auto lines = static_cast<int32_t>(smoothed.size());
        const int32_t reach = Reach();
        std::ranges::fill(smoothed, 0.0f);
        const int32_t first = std::clamp(reach - left, 0, lines);
        const int32_t last = std::clamp(m_image.width - reach - left, first, lines);
        for (int32_t tap = -reach; tap <= reach; ++tap) {
            AddScaled(row + left + first + tap, last - first, m_bell[tap + reach],
                      smoothed.data() + first);
        }
        const auto smoothBorder = [&](int32_t line) {
            float& sum = smoothed[line];
            const float scale = ForTaps(left + line, m_image.width,
                                        [&](int32_t x, float weight) { sum += weight * row[x]; });
            sum *= scale;
        };
        for (int32_t line = 0; line < first; ++line) smoothBorder(line);
        for (int32_t line = last; line < lines; ++line) smoothBorder(line);
    }

    const Rows<const Sample> m_image;
    const Rows<uint8_t> m_found;
    const std::vector<float> m_bell;
    EdgePairRules m_rules;
};

// Marks what was found on `length` lines or more that follow each other, a little wider than it was
// found. A line is a row for vertical scratches, else a column. False: stopped.
bool MarkScratchRuns(const Rows<const uint8_t>& found, const ScratchSettings& settings,
                     const Rows<uint8_t>& labels, const PassProgress& progress) {
    const bool isVertical = settings.isVertical;
    const int32_t lines = isVertical ? found.count : found.width;
    const int32_t positions = isVertical ? found.width : found.count;
    const ptrdiff_t lineStep = isVertical ? found.rowStep : 1;
    const ptrdiff_t step = isVertical ? 1 : found.rowStep;
    // No more lines than there are, and enough for the smoothing to mean something.
    int32_t length = settings.length;
    if (length < settings.smoothing + 1) length = settings.smoothing + 2;
    length = std::max(std::min(length, lines - settings.smoothing - 1), 1);

    const auto markRun = [&](int32_t line, int32_t first, int32_t last) {
        const int32_t margin = (last - first) / 3 + 1;
        first = std::max(first - margin, 0);
        last = std::min(last + margin, positions - 1);
        for (int32_t marked = line - length + 1; marked <= line; ++marked) {
            uint8_t* label = labels.data + marked * (isVertical ? labels.rowStep : 1);
            const ptrdiff_t labelStep = isVertical ? 1 : labels.rowStep;
            for (int32_t i = first; i <= last; ++i) label[i * labelStep] = kDefectPixel;
        }
    };
    std::vector<int32_t> runs(positions);
    constexpr int32_t kLinesTogether = 256;
    for (int32_t line = 0; line < lines; ++line) {
        if (line % kLinesTogether == 0 && !progress.Step(lines + line, 2 * lines)) return false;
        const uint8_t* marks = found.data + line * lineStep;
        bool hasLongRun = false;
        for (int32_t i = 0; i < positions; ++i) {
            int32_t& run = runs[i];
            run = marks[i * step] ? run + 1 : 0;
            hasLongRun |= run >= length;
        }
        if (!hasLongRun) continue;
        for (int32_t i = 0; i < positions; ++i) {
            if (runs[i] < length) continue;
            const int32_t first = i;
            while (i + 1 < positions && runs[i + 1] >= length) ++i;
            markRun(line, first, i);
        }
    }
    return true;
}

}  // namespace

ScratchSettings ScratchSettings::From(const DustSettings& settings, bool isTurned) {
    return {.isVertical = (settings.verticalScratches != 0) != isTurned,
            .isBright = settings.whiteScratches != 0,
            .maximumWidth = settings.scratchWidth,
            .stepPerChannel = settings.scratchContrast,
            .length = settings.scratchLength,
            .smoothing = settings.scratchContinuity};
}

template <class Sample>
bool MarkScratches(const Rows<const Sample>& image, const ScratchSettings& settings,
                   const Region* area, const Rows<uint8_t>& found, const Rows<uint8_t>& labels,
                   const PassProgress& progress) {
    const ScratchSearch<Sample> search(image, settings, found);
    const int32_t columns = (image.width + kStripWidth - 1) / kStripWidth;
    // Searching is half of the stage.
    if (settings.isVertical) {
        ParallelRows(
            image.count,
            [&](int64_t first, int64_t last) {
                search.SearchRows(static_cast<int32_t>(first), static_cast<int32_t>(last));
            },
            16);
    } else {
        ParallelRows(columns, [&](int64_t first, int64_t last) {
            search.SearchColumns(static_cast<int32_t>(first) * kStripWidth,
                                 std::min(static_cast<int32_t>(last) * kStripWidth, image.width));
        });
    }
    ClearLabelsOutsideDustArea(found, area);
    return MarkScratchRuns(found, settings, labels, progress);
}

template bool MarkScratches(const Rows<const uint8_t>&, const ScratchSettings&, const Region*,
                            const Rows<uint8_t>&, const Rows<uint8_t>&, const PassProgress&);
template bool MarkScratches(const Rows<const uint16_t>&, const ScratchSettings&, const Region*,
                            const Rows<uint8_t>&, const Rows<uint8_t>&, const PassProgress&);

}  // namespace qm
