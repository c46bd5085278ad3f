#include "engine/tone/contrast_optimisation.h"

#include <algorithm>
#include <limits>

#include "engine/base/math/cubic_b_spline.h"
#include "engine/base/threads/parallel.h"
#include "engine/base/threads/vector_code.h"
#include "engine/color/pixel_groups.h"
#include "engine/frames/frame_settings.h"
#include "engine/image/progress.h"

namespace qm {
namespace {

constexpr int kMostCells = 256;  // along each side
constexpr int kProgressText = 42800;
constexpr int32_t kRowsPerStep = 256;  // between two signs of progress

template <class Sample>
constexpr float kTop = std::numeric_limits<Sample>::max();

template <class Sample>
Sample Clamped(float value) {
    const float limited = std::min(std::max(value, 0.0f), kTop<Sample>);
    return static_cast<Sample>(static_cast<int32_t>(limited));
}

// Without the fraction, for levels, which are never negative.
float Whole(float level) { return static_cast<float>(static_cast<int32_t>(level)); }

// What single precision may lose where all cells around a place are equal. Such areas must keep one
// level: cut to the level below here and there, they would get a pattern.
template <class Sample>
constexpr float kRoundingLoss = kTop<Sample> * 1e-6f;

// A row of cells between the rows of the grid, with one more at the left and two at the right.
QM_WIDE_VECTORS void BlendCellRows(const uint16_t* const (&rows)[4], const float (&weights)[4],
                                   std::span<float> cells) {
    const size_t columns = cells.size() - 3;
    float* const out = cells.data() + 1;
    for (size_t i = 0; i < columns; ++i) {
        float sum = 0;
        for (int j = 0; j < 4; ++j) sum += weights[j] * rows[j][i];
        out[i] = sum;
    }
    cells.front() = out[0];
    out[columns] = out[columns + 1] = out[columns - 1];
}

}  // namespace

ContrastSettings GetContrastSettings(const FrameSettings& frame) {
    return {frame.contrastStrength, frame.contrastShadowWidth, frame.contrastSaturation};
}

LocalRange::Place LocalRange::FindPlace(int32_t pixel, int32_t pixels, int32_t cells) {
    const float position =
        static_cast<float>(pixel) * static_cast<float>(cells) / static_cast<float>(pixels);
    const auto cell = static_cast<int32_t>(position);
    const float fraction = position - static_cast<float>(cell);
    Place place{.cell = cell};
    float sum = 0;
    for (int k = 0; k < 4; ++k) {
        place.weights[k] = CubicBSpline(fraction - static_cast<float>(k - 1));
        sum += place.weights[k];
    }
    for (float& weight : place.weights) weight /= sum;
    return place;
}

template <class Sample>
LocalRange::LocalRange(const Rows<const Sample>& image, int cellGrowth) : m_height(image.count) {
    const int32_t cellWidth = image.width / kMostCells + cellGrowth;
    const int32_t cellHeight = image.count / kMostCells + cellGrowth;
    m_columns = std::max(image.width / cellWidth, 1);
    m_rows = std::max(image.count / cellHeight, 1);
    m_minima.assign(size_t{1} * m_columns * m_rows, std::numeric_limits<Sample>::max());
    m_maxima.assign(m_minima.size(), 0);
    ParallelRows(m_rows, [&](int64_t first, int64_t last) {
        for (auto cellRow = static_cast<int32_t>(first); cellRow < last; ++cellRow) {
            uint16_t* minima = &m_minima[size_t{1} * cellRow * m_columns];
            uint16_t* maxima = &m_maxima[size_t{1} * cellRow * m_columns];
            const int32_t start = cellRow * cellHeight;
            const int32_t end = std::min(start + cellHeight, image.count);
            for (int32_t row = start; row < end; ++row) {
                for (int32_t plane = 0; plane < std::min(image.planes, 3); ++plane) {
                    const Sample* samples = image.Row(row, plane);
                    for (int32_t cell = 0; cell < m_columns; ++cell) {
                        Sample low = static_cast<Sample>(minima[cell]);
                        Sample high = static_cast<Sample>(maxima[cell]);
                        const int32_t stop = std::min((cell + 1) * cellWidth, image.width);
                        for (int32_t x = cell * cellWidth; x < stop; ++x) {
                            const Sample sample = samples[x * image.pixelStep];
                            low = std::min(low, sample);
                            high = std::max(high, sample);
                        }
                        minima[cell] = low;
                        maxima[cell] = high;
                    }
                }
            }
        }
    });
    m_pixels.resize(image.width);
    for (int32_t x = 0; x < image.width; ++x) m_pixels[x] = FindPlace(x, image.width, m_columns);
}

template <class Sample>
void LocalRange::InterpolateRow(int32_t row, std::span<Sample> minima,
                                std::span<Sample> maxima) const {
    const Place place = FindPlace(row, m_height, m_rows);
    const uint16_t* minimaRows[4];
    const uint16_t* maximaRows[4];
    for (int j = 0; j < 4; ++j) {
        const size_t start = size_t{1} * std::clamp(place.cell + j - 1, 0, m_rows - 1) * m_columns;
        minimaRows[j] = &m_minima[start];
        maximaRows[j] = &m_maxima[start];
    }
    std::vector<float> cells(2 * (size_t{1} * m_columns + 3));
    const auto lows = std::span(cells).first(cells.size() / 2);
    const auto highs = std::span(cells).last(cells.size() / 2);
    BlendCellRows(minimaRows, place.weights, lows);
    BlendCellRows(maximaRows, place.weights, highs);
    for (size_t x = 0; x < minima.size(); ++x) {
        const auto& [cell, weights] = m_pixels[x];
        const auto blend = [&weights = weights](const float* cells) {
            return (weights[0] * cells[0] + weights[1] * cells[1]) +
                   (weights[2] * cells[2] + weights[3] * cells[3]);
        };
        minima[x] = Clamped<Sample>(blend(&lows[cell]) + kRoundingLoss<Sample>);
        maxima[x] = Clamped<Sample>(blend(&highs[cell]) + kRoundingLoss<Sample>);
    }
}

namespace {

template <class Sample>
QM_WIDE_VECTORS void StretchGroup(const PixelPlane<Sample>& minima,
                                  const PixelPlane<Sample>& maxima, PixelGroup<Sample>& pixels) {
    constexpr float kShare = 0.1f;
    constexpr float kMargin = sizeof(Sample) == 1 ? 10 : 2560;
    PixelPlane<float> low;
    PixelPlane<float> scale;
    for (int i = 0; i < kGroupPixels; ++i) {
        low[i] = std::max(0.0f, minima[i] - kMargin);
        scale[i] = kTop<Sample> / (std::min(kTop<Sample>, maxima[i] + kMargin) - low[i]);
    }
    for (PixelPlane<Sample>& plane : pixels) {
        for (int i = 0; i < kGroupPixels; ++i) {
            const float value = plane[i];
            plane[i] = Clamped<Sample>(value + kShare * ((value - low[i]) * scale[i] - value));
        }
    }
}

float Luminance(float red, float green, float blue) {
    return 0.299f * red + 0.587f * green + 0.114f * blue;
}

// 1 for black, 0 from `end` on.
float ShadowWeight(float level, float end) {
    const float part = level / end;
    const float weight = std::max(1 - part * part, 0.0f);
    return weight * weight;
}

struct ToneFactors {
    float strength;
    float end;        // of the shadows, as a level
    float greyShare;  // how far lifted colours are drawn towards grey
};

template <class Sample>
float LiftedLevel(float level) {
    return std::min(kTop<Sample>, Whole(1.5f * level));
}

template <class Sample>
QM_WIDE_VECTORS void LiftGrey(ToneFactors factors, PixelPlane<Sample>& pixels) {
    for (int i = 0; i < kGroupPixels; ++i) {
        const float level = pixels[i];
        const float weight = factors.strength * ShadowWeight(level, factors.end);
        pixels[i] = Clamped<Sample>(level + (LiftedLevel<Sample>(level) - level) * weight);
    }
}

// Scales all three samples alike, which keeps the hue. In 8 bits the luminance is a whole number.
template <class Sample>
QM_WIDE_VECTORS void LiftColors(ToneFactors factors, PixelGroup<Sample>& pixels) {
    constexpr bool kIsDeep = sizeof(Sample) > 1;
    auto& [reds, greens, blues] = pixels;
    PixelPlane<float> luminances;
    PixelPlane<float> lifted;
    PixelPlane<float> weights;
    PixelPlane<float> isLit;  // 0 for black pixels, which stay black, else 1
    for (int i = 0; i < kGroupPixels; ++i) {
        const float exact = Luminance(reds[i], greens[i], blues[i]);
        const float whole = Whole(exact);
        const float luminance = kIsDeep ? exact : whole;
        isLit[i] = luminance > 0 ? 1 : 0;
        luminances[i] = luminance > 0 ? luminance : 1;
        lifted[i] = LiftedLevel<Sample>(whole);
        weights[i] = factors.strength * ShadowWeight(luminance, factors.end);
    }
    PixelGroup<float> colors;
    for (int plane = 0; plane < 3; ++plane) {
        for (int i = 0; i < kGroupPixels; ++i) {
            const float value = pixels[plane][i];
            const float target = lifted[i] * value / luminances[i];
            colors[plane][i] = (value + (target - value) * weights[i]) * isLit[i];
        }
    }
    for (int i = 0; i < kGroupPixels; ++i) {
        const float exact = Luminance(colors[0][i], colors[1][i], colors[2][i]);
        luminances[i] = kIsDeep ? exact : Whole(exact);
    }
    for (int plane = 0; plane < 3; ++plane) {
        for (int i = 0; i < kGroupPixels; ++i) {
            const float value = colors[plane][i];
            pixels[plane][i] = Clamped<Sample>(value + factors.greyShare * (luminances[i] - value));
        }
    }
}

template <class Sample>
QM_WIDE_VECTORS void MixGroup(float end, bool isColor, PixelGroup<Sample> processed,
                              PixelGroup<Sample>& pixels) {
    PixelPlane<float> weights;
    for (int i = 0; i < kGroupPixels; ++i) {
        const float luminance = Whole(Luminance(pixels[0][i], pixels[1][i], pixels[2][i]));
        weights[i] = ShadowWeight(isColor ? luminance : pixels[0][i], end);
    }
    for (int plane = 0; plane < 3; ++plane) {
        for (int i = 0; i < kGroupPixels; ++i) {
            const int32_t sample = pixels[plane][i];
            const auto difference = static_cast<float>(processed[plane][i] - sample);
            pixels[plane][i] =
                static_cast<Sample>(sample + static_cast<int32_t>(difference * weights[i]));
        }
    }
}

}  // namespace

template <class Sample>
void StretchTileContrast(const Rows<const Sample>& in, const Rows<Sample>& out,
                         std::span<const Sample> minima, std::span<const Sample> maxima) {
    const int32_t width = std::min(in.width, out.width);
    PixelPlane<Sample> low{};
    PixelPlane<Sample> high{};
    PixelGroup<Sample> pixels{};
    for (int32_t x = 0; x < width; x += kGroupPixels) {
        const int32_t count = std::min(kGroupPixels, width - x);
        std::copy_n(&minima[x], count, low.begin());
        std::copy_n(&maxima[x], count, high.begin());
        LoadGroup(in, 0, x, count, pixels);
        StretchGroup(low, high, pixels);
        StoreGroup(pixels, out, 0, x, count);
    }
}

template <class Sample>
ShadowTone<Sample>::ShadowTone(const ContrastSettings& settings)
    : m_strength(static_cast<float>(settings.strength) / 50),
      m_width(settings.shadowWidth > 0 ? static_cast<float>(settings.shadowWidth) / 100 : 0.01f),
      m_greyShare(static_cast<float>(100 - settings.saturation) / 100) {}

template <class Sample>
void ShadowTone<Sample>::Apply(const Rows<const Sample>& in, const Rows<Sample>& out) const {
    const ToneFactors factors{m_strength, kTop<Sample> * m_width, m_greyShare};
    const bool isColor = in.planes >= 3;
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        ConvertGroups(in, out, row, [&](const auto& source, auto& result) {
            result = source;
            if (isColor) {
                LiftColors(factors, result);
            } else {
                LiftGrey(factors, result[0]);
            }
        });
    }
}

template <class Sample>
void ShadowTone<Sample>::MixIntoShadows(const Rows<const Sample>& processed,
                                        const Rows<Sample>& image, float reach) const {
    const float end = kTop<Sample> * m_width * reach;
    const int32_t width = std::min(processed.width, image.width);
    PixelGroup<Sample> toned{};
    PixelGroup<Sample> pixels{};
    for (int32_t row = 0; row < std::min(processed.count, image.count); ++row) {
        for (int32_t x = 0; x < width; x += kGroupPixels) {
            const int32_t count = std::min(kGroupPixels, width - x);
            LoadGroup(processed, row, x, count, toned);
            LoadGroup<Sample>(image, row, x, count, pixels);
            MixGroup(end, image.planes >= 3, toned, pixels);
            StoreGroup(pixels, image, row, x, count);
        }
    }
}

namespace {

template <class Sample>
class Optimiser {
 public:
    Optimiser(const Rows<Sample>& image, const ContrastSettings& settings, int cellGrowth)
        : m_image(image), m_range(Rows<const Sample>(image), cellGrowth), m_tone(settings) {}

    void Apply(int32_t start, int32_t count) const {
        constexpr float kReach = sizeof(Sample) == 1 ? 1.01f : 1;
        ParallelRows(count, [&](int64_t first, int64_t last) {
            std::vector<Sample> minima(m_image.width);
            std::vector<Sample> maxima(m_image.width);
            std::vector<Sample> samples(size_t{1} * m_image.width * m_image.planes);
            const Rows<Sample> work = PlanarRows(samples.data(), m_image.width, 1, m_image.planes);
            for (int64_t i = first; i < last; ++i) {
                const int32_t y = start + static_cast<int32_t>(i);
                const Rows<Sample> row = m_image.Part(y, 1);
                m_range.template InterpolateRow<Sample>(y, minima, maxima);
                StretchTileContrast<Sample>(row, work, minima, maxima);
                m_tone.Apply(work, work);
                m_tone.MixIntoShadows(work, row, kReach);
            }
        });
    }

 private:
    Rows<Sample> m_image;
    LocalRange m_range;
    ShadowTone<Sample> m_tone;
};

template <class Sample>
void Optimise(const Rows<Sample>& image, const ContrastSettings& settings) {
    // Measuring is quick beside the rest.
    const int64_t measuring = image.count / (sizeof(Sample) == 1 ? 20 : 10);
    const ProgressScope progress(kProgressText, 0, false);
    const Optimiser<Sample> optimiser(image, settings, 1);
    for (int32_t start = 0; start < image.count; start += kRowsPerStep) {
        StepProgress(start + measuring, image.count + measuring);
        optimiser.Apply(start, std::min(kRowsPerStep, image.count - start));
    }
}

}  // namespace

bool ApplyContrastOptimisation(const SpooledRows& image, const ContrastSettings& settings) {
    if (image.Planes() != 1 && image.Planes() != 3) return false;
    if (image.BytesPerSample() == 1) {
        Optimise(image.All<uint8_t>(), settings);
    } else {
        Optimise(image.All<uint16_t>(), settings);
    }
    return true;
}

template <class Sample>
bool ApplyPreviewContrast(const Rows<Sample>& image, const ContrastSettings& settings) {
    if (image.planes != 1 && image.planes != 3) return false;
    Optimiser<Sample>(image, settings, 2).Apply(0, image.count);
    return true;
}

template bool ApplyPreviewContrast(const Rows<uint8_t>&, const ContrastSettings&);
template bool ApplyPreviewContrast(const Rows<uint16_t>&, const ContrastSettings&);
template LocalRange::LocalRange(const Rows<const uint8_t>&, int);
template LocalRange::LocalRange(const Rows<const uint16_t>&, int);
template void LocalRange::InterpolateRow(int32_t, std::span<uint8_t>, std::span<uint8_t>) const;
template void LocalRange::InterpolateRow(int32_t, std::span<uint16_t>, std::span<uint16_t>) const;
template void StretchTileContrast(const Rows<const uint8_t>&, const Rows<uint8_t>&,
                                  std::span<const uint8_t>, std::span<const uint8_t>);
template void StretchTileContrast(const Rows<const uint16_t>&, const Rows<uint16_t>&,
                                  std::span<const uint16_t>, std::span<const uint16_t>);
template class ShadowTone<uint8_t>;
template class ShadowTone<uint16_t>;

}  // namespace qm
