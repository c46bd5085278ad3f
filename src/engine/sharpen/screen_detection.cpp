/*
 * Looks for the regular dots of a printed page in a scan and measures how closely they stand.
 * `DetectScreen` runs the steps in a fixed order: `CellTones` averages the planes in small cells,
 * `FindBestBlocks` uses those means to pick a block for each plane and tone band, and `ChooseBand`
 * settles on one band for all planes. A `Spectrum` of each plane's block then gives the strongest
 * wave, which counts only if a print scanned at that resolution could have it. Of the planes that
 * pass, the lowest frequency is the answer.
 */
#include "engine/sharpen/screen_detection.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "engine/base/threads/parallel.h"

namespace qm {
namespace {

// The picture is rated in blocks. Everything about them follows from the sums of small cells.
constexpr int32_t kBlock = kSmallestScreenPicture;
// Neighbouring blocks overlap by half. Block and step must stay multiples of the cell, because
// blocks are addressed in whole cells: 10 cells a side, 5 cells a step.
constexpr int32_t kBlockStep = 100;
constexpr int32_t kCell = 20;
constexpr int32_t kCellsPerBlock = kBlock / kCell;
constexpr int32_t kCellsPerStep = kBlockStep / kCell;

// Parts of the full range. Dots show best in tones that are neither paper nor full ink.
struct Band {
    double darkest;
    double brightest;
};
constexpr Band kLowBand{0.25, 0.4};
constexpr Band kHighBand{0.3, 0.5};
constexpr size_t kLow = 0;
constexpr size_t kHigh = 1;

// Upper left corner in pixels. The default, the corner of the picture with rating 0, stays where
// no block of a band qualified.
struct Block {
    int32_t x = 0;
    int32_t y = 0;
    double rating = 0;
};

// The mean tones of the cells of one plane, as parts of the full range.
class CellTones {
 public:
    // Whole cells only: pixels left over at the right and lower edges are ignored, so a width of
    // 250 gives 12 columns. A sum of 16-bit samples is at most 400 * 65535 = 26,214,000 and fits
    // `uint32_t`.
    template <class Sample>
    CellTones(const Rows<const Sample>& image, int plane)
        : m_columns(image.width / kCell),
          m_tones(size_t{1} * m_columns * static_cast<size_t>(image.count / kCell)) {
        // `Sample(-1)` is the largest sample value, so a fully white cell gives 1.
        constexpr double kFull = double{kCell} * kCell * Sample(-1);
        ParallelRows(image.count / kCell, [&](int64_t first, int64_t last) {
            std::vector<uint32_t> sums(m_columns);
            for (auto row = static_cast<int32_t>(first); row < last; ++row) {
                std::ranges::fill(sums, 0);
                for (int32_t y = row * kCell; y < (row + 1) * kCell; ++y) {
                    const Sample* const samples = image.Row(y, plane);
                    for (int32_t column = 0; column < m_columns; ++column) {
                        uint32_t sum = 0;
                        for (int32_t x = 0; x < kCell; ++x)
                            sum += samples[(column * kCell + x) * image.pixelStep];
                        sums[column] += sum;
                    }
                }
                for (int32_t column = 0; column < m_columns; ++column)
                    m_tones[Index(column, row)] = sums[column] / kFull;
            }
        });
    }

    // Of a square of cells.
    double Mean(int32_t column, int32_t row, int32_t side) const {
        double sum = 0;
        for (int32_t y = row; y < row + side; ++y) {
            for (int32_t x = column; x < column + side; ++x) sum += m_tones[Index(x, y)];
        }
        return sum / (side * side);
    }

 private:
    size_t Index(int32_t column, int32_t row) const {
        return static_cast<size_t>(row) * static_cast<size_t>(m_columns) +
               static_cast<size_t>(column);
    }

    // Must be declared before `m_tones`, whose size is computed from it during initialisation.
    int32_t m_columns;
    std::vector<double> m_tones;
};

// How much of a block has an even tone: the share of its squares of 40 pixels that lie in the band.
double RateUniformity(const CellTones& tones, int32_t column, int32_t row) {
    constexpr int32_t kSquares = 8;     // a side
    constexpr double kAllSquares = 81;  // the rating of an even block stays a little below 1
    // The squares are 2 cells wide and start one cell apart, so they overlap. Eight starts reach 9
    // of the block's 10 cells a side; if all 64 squares count, the result is 64 / 81 = 0.79.
    int uniform = 0;
    for (int32_t y = row; y < row + kSquares; ++y) {
        for (int32_t x = column; x < column + kSquares; ++x) {
            const double tone = tones.Mean(x, y, 2);
            uniform += tone >= kLowBand.darkest && tone <= kLowBand.brightest;
        }
    }
    return uniform / kAllSquares;
}

// Of each band the best block of each plane.
using BestBlocks = std::array<std::vector<Block>, 2>;

template <class Sample>
BestBlocks FindBestBlocks(const Rows<const Sample>& image) {
    std::vector<CellTones> tones;
    for (int plane = 0; plane < image.planes; ++plane) tones.emplace_back(image, plane);
    BestBlocks best;
    best[kLow].resize(tones.size());
    best[kHigh].resize(tones.size());
    for (size_t plane = 0; plane < tones.size(); ++plane) {
        for (int32_t y = 0; y < image.count - kBlock; y += kBlockStep) {
            for (int32_t x = 0; x < image.width - kBlock; x += kBlockStep) {
                const int32_t column = x / kBlockStep * kCellsPerStep;
                const int32_t row = y / kBlockStep * kCellsPerStep;
                const double tone = tones[plane].Mean(column, row, kCellsPerBlock);
                const bool isLow = tone >= kLowBand.darkest && tone <= kLowBand.brightest;
                const bool isHigh = tone >= kHighBand.darkest && tone <= kHighBand.brightest;
                if (!isLow && !isHigh) continue;
                // Bright other planes raise the rating: a mean of 0.65 gives 0.65 / 1.3 = 0.5,
                // whose cube root is 0.79. A grey picture has no other planes; `max` then prevents
                // a division by zero, and uniformity alone decides.
                double others = 0;
                for (size_t other = 0; other < tones.size(); ++other) {
                    if (other != plane) others += tones[other].Mean(column, row, kCellsPerBlock);
                }
                const double level =
                    others / static_cast<double>(std::max<size_t>(tones.size() - 1, 1)) / 1.3;
                const double rating =
                    std::cbrt(level) + std::cbrt(RateUniformity(tones[plane], column, row));
                // The bands overlap from 0.3 to 0.4, and there the low one wins: a tone of 0.35
                // competes as low, 0.45 as high. Of equal ratings the first block stays.
                Block& leader = best[isLow ? kLow : kHigh][plane];
                if (rating > leader.rating) leader = {x, y, rating};
            }
        }
    }
    return best;
}

struct Liveliness {
    double entropy;
    double deviation;
};

// Counts every sample value once and then works from the counts alone. A block half at level 100
// and half at 200 has a mean of 150, a deviation of 50 and an entropy of ln 2 = 0.69.
template <class Sample>
Liveliness MeasureBlock(const Rows<const Sample>& image, const Block& block, int plane) {
    std::vector<int32_t> histogram(size_t{Sample(-1)} + 1);
    for (int32_t y = 0; y < kBlock; ++y) {
        for (int32_t x = 0; x < kBlock; ++x) ++histogram[image.At(block.x + x, block.y + y, plane)];
    }
    constexpr double kPixels = double{kBlock} * kBlock;
    double mean = 0;
    for (size_t level = 0; level < histogram.size(); ++level)
        mean += static_cast<double>(level) * histogram[level] / kPixels;
    Liveliness result{};
    for (size_t level = 0; level < histogram.size(); ++level) {
        // The logarithm of 0 is minus infinity, and 0 times that would turn the entropy into NaN.
        if (histogram[level] == 0) continue;
        const double share = histogram[level] / kPixels;
        const double distance = static_cast<double>(level) - mean;
        result.entropy -= share * std::log(share);
        result.deviation += share * distance * distance;
    }
    result.deviation = std::sqrt(result.deviation);
    return result;
}

template <class Sample>
size_t ChooseBand(const Rows<const Sample>& image, const BestBlocks& best) {
    std::array<Liveliness, 2> bands{};
    for (const size_t band : {kLow, kHigh}) {
        int leader = 0;
        for (int plane = 1; plane < image.planes; ++plane) {
            const auto& blocks = best[band];
            if (blocks[plane].rating >= blocks[leader].rating) leader = plane;
        }
        bands[band] = MeasureBlock(image, best[band][leader], leader);
    }
    constexpr double kClearly = 0.8;
    // The low band must win on both counts by a margin: entropies of 5 and 3.9 pass, since 0.8 * 5
    // = 4, but 5 and 4.1 do not. Otherwise the high band is used.
    const bool isLowLivelier = kClearly * bands[kLow].entropy > bands[kHigh].entropy &&
                               kClearly * bands[kLow].deviation > bands[kHigh].deviation;
    return isLowLivelier ? kLow : kHigh;
}

// The strengths of the waves in a block that fall from left to right. Row and column are waves in
// the block along each side; the others mirror these.
class Spectrum {
 public:
    static constexpr int32_t kSide = kBlock / 2;

    // A Fourier transform in two passes: for each number of waves down the block the columns are
    // summed first, and these sums are then combined along the row for each number of waves
    // across. That takes far fewer steps than summing all 40000 pixels anew for each of the 10000
    // waves.
    template <class Sample>
    Spectrum(const Rows<const Sample>& image, const Block& block, int plane) {
        // Levels on the scale of 8 bits, so that noise counts the same for all pictures.
        constexpr float kScale = sizeof(Sample) == 2 ? 1.0F / 256 : 1;
        std::array<float, kBlock> cosines;
        std::array<float, kBlock> sines;
        // One turn in 200 steps serves all waves, because angles repeat after a full turn: 3 waves
        // at y = 70 use entry 210 % 200 = 10.
        for (int32_t i = 0; i < kBlock; ++i) {
            const double angle = 2 * std::numbers::pi * i / kBlock;
            cosines[i] = static_cast<float>(std::cos(angle));
            sines[i] = static_cast<float>(std::sin(angle));
        }
        std::vector<float> levels(size_t{kBlock} * kBlock);
        for (int32_t y = 0; y < kBlock; ++y) {
            for (int32_t x = 0; x < kBlock; ++x) {
                levels[y * kBlock + x] =
                    static_cast<float>(image.At(block.x + x, block.y + y, plane)) * kScale - 128;
            }
        }
        ParallelRows(kSide, [&](int64_t first, int64_t last) {
            for (auto wave = static_cast<int32_t>(first); wave < last; ++wave) {
                // Down the columns, against the direction of the waves along rows.
                std::array<float, kBlock> real{};
                std::array<float, kBlock> imaginary{};
                for (int32_t y = 0; y < kBlock; ++y) {
                    const auto angle = static_cast<size_t>((wave + 1) * y % kBlock);
                    const float* const row = levels.data() + size_t{kBlock} * y;
                    for (size_t x = 0; x < kBlock; ++x) {
                        real[x] += row[x] * cosines[angle];
                        imaginary[x] += row[x] * sines[angle];
                    }
                }
                for (int32_t column = 0; column < kSide; ++column) {
                    float re = 0;
                    float im = 0;
                    for (int32_t x = 0; x < kBlock; ++x) {
                        const auto i = static_cast<size_t>(x);
                        const auto angle = static_cast<size_t>(column * x % kBlock);
                        // The angle across is subtracted from the angle down. Adding it would
                        // measure the waves that rise from left to right instead.
                        re += real[i] * cosines[angle] + imaginary[i] * sines[angle];
                        im += imaginary[i] * cosines[angle] - real[i] * sines[angle];
                    }
                    // Divided by the number of pixels, a pure wave of 30 across and 40 down that
                    // swings 10 levels either way gives 5; the other half belongs to its mirror
                    // frequency.
                    m_strengths[wave * kSide + column] = std::hypot(re, im) / (kBlock * kBlock);
                }
            }
        });
        m_strengths[0] = 0;  // a slope of the tone across the block
    }

    struct Peak {
        int32_t rowWaves = 0;
        int32_t columnWaves = 0;
    };
    // The strongest wave, without so many columns at the left and as many of the finest rows. None
    // where all is even but for noise.
    std::optional<Peak> FindPeak(int32_t leftOut) const {
        constexpr float kNoise = 0.0352F;  // levels; a twentieth for both parts of a wave together
        std::optional<Peak> peak;
        float strongest = kNoise;
        // Row index 0 holds 1 wave, hence `row - 1` below. With `leftOut` 10, rows 90 to 1 and
        // columns 10 to 99 are searched. Of equally strong waves the first one met stays, which is
        // the one with more waves down the block.
        for (int32_t row = kSide - leftOut; row >= 1; --row) {
            for (int32_t column = leftOut; column < kSide; ++column) {
                const float strength = m_strengths[(row - 1) * kSide + column];
                if (strength <= strongest) continue;
                strongest = strength;
                peak = {row, column};
            }
        }
        return peak;
    }

 private:
    std::array<float, size_t{kSide} * kSide> m_strengths;
};

// Frequencies that a print can have, as `colorFrequency` below.
struct Plausible {
    int32_t resolution;
    std::array<Band, 2> bands;
};
constexpr Plausible kPlausible[] = {{450, {{{0.14, 0.35}, {0.15, 0.6}}}},
                                    {600, {{{0.08, 0.2}, {0.1, 0.4}}}},
                                    {800, {{{0.048, 0.15}, {0.06, 0.3}}}},
                                    {1200, {{{0.04, 0.1}, {0.05, 0.2}}}},
                                    {1600, {{{0.04, 0.1}, {0.05, 0.2}}}}};

bool IsPlausible(double frequency, int32_t resolution, size_t band) {
    const auto* const entry = std::ranges::find(kPlausible, resolution, &Plausible::resolution);
    if (entry == std::end(kPlausible)) return true;
    return frequency >= entry->bands[band].darkest && frequency <= entry->bands[band].brightest;
}

}  // namespace

template <class Sample>
std::optional<DetectedScreen> DetectScreen(const Rows<const Sample>& image, int32_t resolution) {
    // Blocks are read without further bounds checks, and even a default block at 0, 0 needs its
    // full 200 pixels each way.
    if (image.width < kBlock || image.count < kBlock) return std::nullopt;
    const BestBlocks best = FindBestBlocks(image);
    const size_t band = ChooseBand(image, best);
    std::optional<DetectedScreen> screen;
    for (int plane = 0; plane < image.planes; ++plane) {
        // What changes slowly belongs to the picture.
        constexpr int32_t kSlow = 10;
        const Spectrum spectrum(image, best[band][plane], plane);
        auto peak = spectrum.FindPeak(0);
        // A peak of 4 by 7 waves, or one without waves across, is set aside and the search
        // repeated. The second result has at least 10 waves across, so it needs no such test.
        if (peak &&
            ((peak->rowWaves < kSlow && peak->columnWaves < kSlow) || peak->columnWaves == 0)) {
            peak = spectrum.FindPeak(kSlow);
        }
        if (!peak) continue;
        const double waves = std::hypot(peak->rowWaves, peak->columnWaves);
        // With 30 and 40 waves, `waves` is 50: 50 / 200 = 0.25 lines per pixel, and a filter
        // frequency of 50 / 250 = 0.2 for colour or 50 / 350 = 0.14 for grey. Plausibility is
        // tested on the colour value in both cases.
        const double colorFrequency = waves / 250;
        if (!IsPlausible(colorFrequency, resolution, band)) continue;
        const double frequency = image.planes == 1 ? waves / 350 : colorFrequency;
        if (!screen || frequency < screen->filterFrequency) screen = {waves / kBlock, frequency};
    }
    return screen;
}

// The template is defined in this source file, so another sample type needs its own line here to
// link.
template std::optional<DetectedScreen> DetectScreen(const Rows<const uint8_t>&, int32_t);
template std::optional<DetectedScreen> DetectScreen(const Rows<const uint16_t>&, int32_t);

}  // namespace qm
