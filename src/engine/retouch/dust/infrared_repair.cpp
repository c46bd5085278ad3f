#include "engine/retouch/dust/infrared_repair.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "engine/base/threads/parallel.h"
#include "engine/base/threads/vector_code.h"

namespace qm {
namespace {

constexpr int32_t kDarkest = 80;  // of 255: the film around a defect is brighter
constexpr int32_t kStripWidth = 1024;
constexpr int32_t kGroup = 32;  // pixels that are compared together
constexpr int kTableSize = 65536;
constexpr double kFaintGain = 1.05;

template <class Sample>
constexpr int32_t kScale = sizeof(Sample) == 2 ? 256 : 1;  // from levels of 8 bits to samples

// Sums of 2 x 2 infrared samples: they fit into 16 bits, signed, when the samples have 8.
template <class Sample>
using BlockSum = std::conditional_t<sizeof(Sample) == 1, int16_t, int32_t>;

template <class Sample>
QM_WIDE_VECTORS void AddBlocks(const Sample* __restrict above, const Sample* __restrict below,
                               int32_t count, BlockSum<Sample>* __restrict sums) {
    for (int32_t x = 0; x < count; ++x) {
        sums[x] = static_cast<BlockSum<Sample>>(above[x] + above[x + 1] + below[x] + below[x + 1]);
    }
}

// Blocks around each pixel of a group that differ from it, and those of them that are brighter.
template <class Sum>
struct BlockCounts {
    std::array<Sum, kGroup> different;
    std::array<Sum, kGroup> brighter;
};

// `blocks` are the sums around the first pixel, every second one from -radius + 1 on in both
// directions.
template <class Sum>
QM_WIDE_VECTORS void CountBlocks(const Sum* const* blockRows, int32_t rowCount, int32_t column,
                                 int32_t radius, const std::array<Sum, kGroup>& samples,
                                 Sum tolerance, BlockCounts<Sum>& counts) {
    std::array<Sum, kGroup> bright, dark, different{}, brighter{};
    for (int i = 0; i < kGroup; ++i) {
        const Sum own = static_cast<Sum>(4 * samples[i]);
        bright[i] = static_cast<Sum>(own + 4 * tolerance - 1);
        dark[i] = static_cast<Sum>(own - 4 * tolerance + 1);
    }
    for (int32_t row = 0; row < rowCount; ++row) {
        const Sum* blocks = blockRows[row] + column;
        for (int32_t dx = 1 - radius; dx < radius; dx += 2) {
            const Sum* __restrict block = blocks + dx;
            for (int i = 0; i < kGroup; ++i) {
                brighter[i] = static_cast<Sum>(brighter[i] - (block[i] > bright[i] ? -1 : 0));
                different[i] = static_cast<Sum>(different[i] - (block[i] < dark[i] ? -1 : 0));
            }
        }
    }
    for (int i = 0; i < kGroup; ++i) {
        counts.brighter[i] = brighter[i];
        counts.different[i] = static_cast<Sum>(different[i] + brighter[i]);
    }
}

std::vector<uint16_t> BuildPowerTable(double exponent) {
    std::vector<uint16_t> table(kTableSize);
    for (int i = 0; i < kTableSize; ++i) {
        const double value = std::pow(double(i) / kTableSize, exponent) * kTableSize + 0.5;
        table[i] = static_cast<uint16_t>(std::min(value, 65535.0));
    }
    return table;
}

}  // namespace

// The film around a pixel.
template <class Sample>
struct InfraredRepair<Sample>::Surroundings {
    int32_t infrared = 0;  // level of clean film
    int32_t visible = 0;   // mean of the second channel there
    int32_t deviation = 0;
};

template <class Sample>
struct InfraredRepair<Sample>::Means {
    std::array<double, 3> values{};
    bool isEven = false;
};

template <class Sample>
InfraredRepair<Sample>::InfraredRepair(const InfraredRemoval& removal,
                                       const Rows<const Sample>& infrared,
                                       const Rows<uint8_t>& states, const Rows<uint8_t>& deficits)
    : m_infrared(infrared),
      m_states(states),
      m_deficits(deficits),
      m_picture(*removal.picture),
      m_offset(removal.offset) {
    const bool isGrainy = IsGrainy(m_picture, removal.model);
    const InfraredThresholds thresholds =
        ComputeInfraredThresholds(removal.strength, m_picture.resolution, isGrainy);
    const auto level = static_cast<int32_t>(thresholds.level + 0.5);
    m_radius = static_cast<int32_t>(2 * thresholds.radius + 0.5);
    m_deepest = level + 3;
    m_tolerance = static_cast<int32_t>(level * kScale<Sample> / (isGrainy ? 1.0 : 2.5));
    // Negatives have been stretched.
    const bool isStretched = m_picture.isNegative && !m_picture.isUnprocessed;
    const double spread = thresholds.spread * kScale<Sample> * (isStretched ? 2 : 1);
    m_spreadLimit = spread * spread;
    m_leastTexture = (isStretched ? 3.0 : 6.0) * kScale<Sample>;
    m_largestGain = thresholds.largestGain;

    // Clean pixels count fully, the rim of a defect a little, defects not at all.
    for (int32_t deficit = 0; deficit <= m_deepest; ++deficit) {
        const double beyond = std::max(deficit - level, 0);
        m_deficitWeights.push_back(deficit < m_deepest ? std::exp(-beyond * beyond / 2) : 0);
    }
    for (int32_t distance = 0; distance <= m_radius; ++distance) {
        m_distanceWeights.push_back(
            std::exp(-double(distance) * distance / (2 * thresholds.radius * thresholds.radius)));
    }
    if (m_picture.gamma > 0 && sizeof(Sample) == 2) {
        m_gamma = BuildPowerTable(1 / m_picture.gamma);
        m_inverseGamma = BuildPowerTable(m_picture.gamma);
    }
}

template <class Sample>
bool InfraredRepair<Sample>::HasPartner(int32_t x, int32_t y) const {
    return x - m_offset.x >= 0 && x - m_offset.x < m_infrared.width && y - m_offset.y >= 0 &&
           y - m_offset.y < m_infrared.count;
}

template <class Sample>
int32_t InfraredRepair<Sample>::Partner(int32_t x, int32_t y) const {
    return m_infrared.At(x - m_offset.x, y - m_offset.y);
}

template <class Sample>
bool InfraredRepair<Sample>::HasPartnerAbove(int32_t level, int32_t firstColumn, int32_t lastColumn,
                                             int32_t firstRow, int32_t lastRow) const {
    for (int32_t y = firstRow; y < lastRow; ++y) {
        for (int32_t x = firstColumn; x < lastColumn; ++x) {
            if (HasPartner(x, y) && Partner(x, y) > level) return true;
        }
    }
    return false;
}

template <class Sample>
void InfraredRepair<Sample>::ExcludeDarkBorders() const {
    const int32_t width = m_states.width;
    const int32_t height = m_states.count;
    const int32_t darkest = kDarkest * kScale<Sample> / 4;
    const auto exclude = [&](int32_t left, int32_t right, int32_t top, int32_t bottom) {
        for (int32_t y = top; y < bottom; ++y) {
            for (int32_t x = left; x < right; ++x) {
                uint8_t& state = m_states.At(x, y);
                if (state != kOutsideArea) state = kFilmEdge;
            }
        }
    };
    const auto excludeRow = [&](int32_t y) {
        if (HasPartnerAbove(darkest, 0, width, y, y + 1)) return false;
        exclude(0, width, y, y + 1);
        return true;
    };
    const auto excludeColumn = [&](int32_t x) {
        if (HasPartnerAbove(darkest, x, x + 1, 0, height)) return false;
        exclude(x, x + 1, 0, height);
        return true;
    };
    for (int32_t y = height - 1; y >= 0 && excludeRow(y); --y) {
    }
    for (int32_t y = 0; y < height && excludeRow(y); ++y) {
    }
    for (int32_t x = width - 1; x >= 0 && excludeColumn(x); --x) {
    }
    for (int32_t x = 0; x < width && excludeColumn(x); ++x) {
    }
}

template <class Sample>
int32_t InfraredRepair<Sample>::ToLevel(int32_t sample) const {
    return m_gamma.empty() ? sample : m_gamma[sample];
}

// Looks at every second block of 2 x 2 pixels in both directions.
template <class Sample>
typename InfraredRepair<Sample>::Surroundings InfraredRepair<Sample>::Measure(
    const Rows<const Sample>& image, int32_t x, int32_t y) const {
    const int32_t own = Partner(x, y);
    const int32_t top = std::max({y - m_radius, m_offset.y, 0});
    const int32_t bottom = std::min({y + m_radius, image.count - 1, image.count - 1 + m_offset.y});
    const int32_t left = std::max({x - m_radius, m_offset.x, 0});
    const int32_t right = std::min({x + m_radius, image.width - 1, image.width - 1 + m_offset.x});
    const int32_t plane = image.planes == 3 ? 1 : 0;
    int64_t different = 0;
    int64_t brighter = 0;
    int64_t infrared = 0;
    int64_t visible = 0;
    double squares = 0;
    for (int32_t row = top; row < bottom - 1; row += 2) {
        for (int32_t column = left + 1; column < right; column += 2) {
            const int32_t sum = Partner(column, row) + Partner(column + 1, row) +
                                Partner(column, row + 1) + Partner(column + 1, row + 1);
            if (sum < 4 * (own + m_tolerance) && sum > 4 * (own - m_tolerance)) continue;
            ++different;
            if (sum <= 4 * own) continue;
            ++brighter;
            infrared += sum / 4;
            const int32_t level =
                (ToLevel(image.At(column, row, plane)) + ToLevel(image.At(column + 1, row, plane)) +
                 ToLevel(image.At(column, row + 1, plane)) +
                 ToLevel(image.At(column + 1, row + 1, plane))) /
                4;
            visible += level;
            squares += double(level) * level;
        }
    }
    const int64_t area = int64_t{right - left + 1} * (bottom - top + 1);
    if (brighter < 1 || different + brighter <= area / 4) {
        return {own, ToLevel(image.At(x, y, plane)), 0};
    }
    const double mean = double(visible) / double(brighter);
    const double variance = std::max(squares / double(brighter) - mean * mean, 0.0);
    return {static_cast<int32_t>(infrared / brighter), static_cast<int32_t>(mean),
            static_cast<int32_t>(std::sqrt(variance))};
}

template <class Sample>
void InfraredRepair<Sample>::JudgePixel(const Rows<const Sample>& image, int32_t x, int32_t y,
                                        bool isShaded) const {
    uint8_t& state = m_states.At(x, y);
    uint8_t& deficit = m_deficits.At(x, y);
    deficit = static_cast<uint8_t>(m_deepest);
    if (state != kCleanFilm) return;
    if (!HasPartner(x, y)) {
        state = kNoPartner;
        return;
    }
    const int32_t own = Partner(x, y);
    if (own <= kDarkest * kScale<Sample>) {
        state = kOpaque;
        return;
    }
    deficit = 0;
    if (!isShaded) return;
    const int32_t around = Measure(image, x, y).infrared;
    if (around == own) return;
    state = kShaded;
    deficit = static_cast<uint8_t>(std::min(std::abs(around - own) / kScale<Sample>, m_deepest));
}

// Most pixels are as bright as what is around them. That is found out for many at once; `Measure`
// then looks at the few others.
template <class Sample>
void InfraredRepair<Sample>::FindShadesInStrip(const Rows<const Sample>& image, int32_t left,
                                               int32_t right, int32_t top, int32_t bottom) const {
    using Sum = BlockSum<Sample>;
    // Pixels whose surroundings, and their partners, lie inside the image.
    const int32_t firstInside = std::max(m_offset.x, 0) + m_radius;
    const int32_t lastInside = std::min(image.width, image.width + m_offset.x) - m_radius;
    const int32_t insideLeft = std::clamp(firstInside, left, right);
    const int32_t insideRight = std::clamp(lastInside, insideLeft, right);

    // Sums of the blocks around the strip, by rows of the infrared channel.
    const int32_t room = insideRight - insideLeft + 2 * m_radius + kGroup;
    const int32_t ring = 2 * m_radius + 2;
    std::vector<Sum> sums(size_t{1} * room * ring);
    const auto sumsOf = [&](int32_t row) { return sums.data() + size_t{1} * room * (row % ring); };
    const int32_t firstColumn = insideLeft - m_radius - m_offset.x;  // that `sums` begins with
    int32_t summedRows = 0;
    std::vector<const Sum*> blockRows;

    for (int32_t y = top; y < bottom; ++y) {
        for (int32_t x = left; x < insideLeft; ++x) JudgePixel(image, x, y, true);
        for (int32_t x = insideRight; x < right; ++x) JudgePixel(image, x, y, true);
        const int32_t partnerRow = y - m_offset.y;
        if (partnerRow < 0 || partnerRow >= m_infrared.count) {
            for (int32_t x = insideLeft; x < insideRight; ++x) JudgePixel(image, x, y, false);
            continue;
        }
        const int32_t firstRow = std::max({y - m_radius, m_offset.y, 0});
        const int32_t lastRow =
            std::min({y + m_radius, image.count - 1, image.count - 1 + m_offset.y});
        summedRows = std::max(summedRows, firstRow - m_offset.y);
        const int32_t summedColumns = std::min(room - kGroup, m_infrared.width - firstColumn) - 1;
        for (; summedRows < lastRow - m_offset.y; ++summedRows) {
            if (insideLeft == insideRight) break;
            AddBlocks(m_infrared.Row(summedRows) + firstColumn,
                      m_infrared.Row(summedRows + 1) + firstColumn, summedColumns,
                      sumsOf(summedRows));
        }
        blockRows.clear();
        for (int32_t row = firstRow; row < lastRow - 1; row += 2) {
            blockRows.push_back(sumsOf(row - m_offset.y));
        }
        const int32_t area = (2 * m_radius + 1) * (lastRow - firstRow + 1);
        for (int32_t x = insideLeft; x < insideRight; x += kGroup) {
            const int32_t count = std::min(kGroup, insideRight - x);
            std::array<Sum, kGroup> samples{};
            const Sample* partners = m_infrared.Row(partnerRow) + (x - m_offset.x);
            for (int32_t i = 0; i < count; ++i) samples[i] = partners[i];
            BlockCounts<Sum> counts;
            CountBlocks<Sum>(blockRows.data(), static_cast<int32_t>(blockRows.size()),
                             x - insideLeft + m_radius, m_radius, samples,
                             static_cast<Sum>(m_tolerance), counts);
            for (int32_t i = 0; i < count; ++i) {
                const int32_t brighter = counts.brighter[i];
                const int32_t different = counts.different[i];
                JudgePixel(image, x + i, y, brighter > 0 && different + brighter > area / 4);
            }
        }
    }
}

template <class Sample>
bool InfraredRepair<Sample>::FindShades(const Rows<const Sample>& image,
                                        const PassProgress& progress) const {
    return progress.ForRows(
        image.count, image.width,
        [&](int64_t first, int64_t last) {
            for (int32_t left = 0; left < image.width; left += kStripWidth) {
                FindShadesInStrip(image, left, std::min(left + kStripWidth, image.width),
                                  static_cast<int32_t>(first), static_cast<int32_t>(last));
            }
        },
        64);
}

template <class Sample>
typename InfraredRepair<Sample>::Means InfraredRepair<Sample>::Average(
    const Rows<const Sample>& original, int32_t x, int32_t y) const {
    double weights = 0;
    std::array<double, 3> sums{};
    std::array<double, 3> squares{};
    for (int32_t row = std::max(y - m_radius, 0); row <= std::min(y + m_radius, original.count - 1);
         ++row) {
        const double rowWeight = m_distanceWeights[std::abs(row - y)];
        const uint8_t* deficits = m_deficits.Row(row);
        for (int32_t column = std::max(x - m_radius, 0);
             column <= std::min(x + m_radius, original.width - 1); ++column) {
            const double weight = m_deficitWeights[deficits[column]] * rowWeight *
                                  m_distanceWeights[std::abs(column - x)];
            if (weight <= 0) continue;
            weights += weight;
            for (int32_t plane = 0; plane < original.planes; ++plane) {
                const double level = ToLevel(original.At(column, row, plane));
                sums[plane] += weight * level;
                squares[plane] += weight * level * level;
            }
        }
    }
    Means means;
    if (weights <= 0) return means;
    means.isEven = true;
    for (int32_t plane = 0; plane < original.planes; ++plane) {
        const auto i = static_cast<size_t>(plane);
        const double mean = sums[i] / weights;
        means.isEven = means.isEven && squares[i] / weights - mean * mean < m_spreadLimit;
        means.values[i] =
            m_inverseGamma.empty()
                ? mean
                : m_inverseGamma[static_cast<size_t>(std::clamp(mean + 0.5, 0.0, 65535.0))];
    }
    return means;
}

template <class Sample>
uint8_t InfraredRepair<Sample>::RepairPixel(const Rows<const Sample>& original,
                                            const Rows<Sample>* image, int32_t x, int32_t y) const {
    constexpr double kTop = std::numeric_limits<Sample>::max();
    constexpr int kShift = sizeof(Sample) == 1 ? 8 : 0;  // to the levels of the tone tables
    if (m_deficits.At(x, y) >= m_deepest) {
        const Means means = Average(original, x, y);
        if (means.isEven) {
            for (int32_t plane = 0; image && plane < original.planes; ++plane) {
                image->At(x, y, plane) =
                    static_cast<Sample>(std::clamp(means.values[plane] + 0.5, 0.0, kTop));
            }
            return kAveraged;
        }
    }
    const int32_t own = Partner(x, y);
    const Surroundings around = Measure(original, x, y);
    if (own == 0 || own >= around.infrared) return kCleanFilm;
    const auto levelOf = [&](int32_t plane) {
        const auto& table = m_picture.tones.toLevels[plane];
        return table[static_cast<size_t>(original.At(x, y, plane)) << kShift] >> kShift;
    };
    double gain = double(around.infrared) / own;
    // Where the visible picture agrees, it knows better.
    const int32_t level = levelOf(original.planes == 3 ? 1 : 0);
    const double visibleGain = double(around.visible) / (level > 0 ? level : level + 1);
    const double agreement = (visibleGain - 1) / (gain - 1);
    if (agreement > 0.3 && agreement < 2.0) gain = visibleGain;
    if (gain > m_largestGain || around.deviation < m_leastTexture) return kHidden;
    for (int32_t plane = 0; image && plane < original.planes; ++plane) {
        const auto& table = m_picture.tones.toSamples[plane];
        const auto brightened =
            static_cast<size_t>(std::clamp(gain * levelOf(plane) + 0.5, 0.0, kTop));
        image->At(x, y, plane) = static_cast<Sample>(table[brightened << kShift] >> kShift);
    }
    return gain >= kFaintGain ? kBrightened : kFaint;
}

template <class Sample>
bool InfraredRepair<Sample>::Repair(const Rows<const Sample>& original, const Rows<Sample>* image,
                                    const PassProgress& progress) const {
    return progress.ForRows(
        original.count, original.width,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                uint8_t* states = m_states.Row(y);
                for (int32_t x = 0; x < original.width; ++x) {
                    if (states[x] == kShaded) states[x] = RepairPixel(original, image, x, y);
                }
            }
        },
        4);
}

template <class Sample>
void InfraredRepair<Sample>::ExtendHidden() const {
    const int32_t width = m_states.width;
    ParallelRows(
        m_states.count,
        [&](int64_t first, int64_t last) {
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                uint8_t* states = m_states.Row(y);
                const auto extend = [&](int32_t from, int32_t to) {
                    const bool isBrightened = states[to] == kBrightened || states[to] == kFaint;
                    if (states[from] == kHidden && isBrightened &&
                        Partner(from, y) >= Partner(to, y)) {
                        states[to] = kHidden;
                    }
                };
                for (int32_t x = 0; x + 1 < width; ++x) extend(x, x + 1);
                for (int32_t x = width - 1; x > 0; --x) extend(x, x - 1);
            }
        },
        64);
}

template class InfraredRepair<uint8_t>;
template class InfraredRepair<uint16_t>;

}  // namespace qm
