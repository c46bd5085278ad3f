#include "engine/sharpen/adaptive_descreen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <optional>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/base/threads/vector_code.h"
#include "engine/image/progress.h"
#include "engine/sharpen/descreen_kernel.h"
#include "engine/sharpen/mirror_index.h"
#include "engine/sharpen/text_tiles.h"

namespace qm {
namespace {

// Sums in single precision may end a little below the value of an even area, which cutting off
// decimals would then darken.
constexpr double kAboveRounding = 1 + 1e-6;

// What follows from the settings for all steps.
struct Strengths {
    explicit Strengths(const AdaptiveDescreenSettings& settings) {
        float adaptation = settings.adaptation / 10;
        frequency = settings.frequency * 1.2;
        if (adaptation < 2) frequency /= 1.1;
        adaptation = std::max(adaptation, 1.0F);
        spread = std::sqrt(adaptation);
    }
    double frequency;
    float spread;
};

// --- How much happens around each pixel

constexpr int32_t kWindowRadius = 5;

// Of the smoothing that keeps the screen itself out of the map. It spans a whole dot: else a coarse
// screen would pass for texture, and on grey pages for text.
int32_t FindLowPassRadius(double frequency) {
    constexpr double kFilterFactor = 1.25;  // of the cut-off to lines per pixel
    constexpr int32_t kSmallest = 2;
    constexpr int32_t kLargest = 20;
    return static_cast<int32_t>(
        std::clamp<double>(std::round(0.5 / (frequency * kFilterFactor)), kSmallest, kLargest));
}

// The high bytes of one plane's rows, slightly smoothed so that the screen itself counts less.
template <class Sample>
void SmoothPlane(const Rows<const Sample>& image, int plane, const std::vector<float>& kernel,
                 int32_t first, int32_t last, std::vector<uint8_t>& smooth) {
    const int32_t width = image.width;
    const size_t taps = kernel.size();
    const auto radius = static_cast<int32_t>(taps / 2);
    constexpr int kShift = sizeof(Sample) == 2 ? 8 : 0;
    std::vector<float> padded(static_cast<size_t>(width) + taps - 1);
    std::vector<std::vector<float>> lines(taps, std::vector<float>(width));
    const auto filterLine = [&](int32_t y, std::vector<float>& line) {
        const Sample* const row = image.Row(MirrorIndex(y, image.count), plane);
        for (int32_t x = 0; x < width; ++x) padded[x + radius] = row[x * image.pixelStep];
        for (int32_t i = 1; i <= radius; ++i) {
            padded[radius - i] = row[MirrorIndex(-i, width) * image.pixelStep];
            padded[radius + width - 1 + i] =
                row[MirrorIndex(width - 1 + i, width) * image.pixelStep];
        }
        for (size_t x = 0; x < line.size(); ++x) {
            float sum = 0;
            for (size_t k = 0; k < taps; ++k) sum += kernel[k] * padded[x + k];
            line[x] = static_cast<float>(static_cast<int32_t>(sum));
        }
    };
    for (size_t k = 1; k < taps; ++k)
        filterLine(first - radius + static_cast<int32_t>(k) - 1, lines[k]);
    smooth.resize(static_cast<size_t>(last - first) * static_cast<size_t>(width));
    uint8_t* to = smooth.data();
    for (int32_t y = first; y < last; ++y, to += width) {
        std::rotate(lines.begin(), lines.begin() + 1, lines.end());
        filterLine(y + radius, lines.back());
        for (size_t x = 0; x < static_cast<size_t>(width); ++x) {
            float sum = 0;
            for (size_t k = 0; k < taps; ++k) sum += kernel[k] * lines[k][x];
            to[x] = static_cast<uint8_t>(static_cast<int32_t>(sum) >> kShift);
        }
    }
}

// Adds the deviation within the window around each pixel of some rows to `texture`.
void AddDeviations(const std::vector<uint8_t>& smooth, int32_t width, int32_t count, int planes,
                   uint8_t* texture) {
    constexpr int32_t kSide = 2 * kWindowRadius + 1;
    constexpr int32_t kPixels = kSide * kSide;
    const size_t step = static_cast<size_t>(width);
    std::vector<int32_t> sums(step);
    std::vector<int32_t> squares(step);
    const auto addRow = [&](int32_t row, int32_t sign) {
        const uint8_t* const values = smooth.data() + step * static_cast<size_t>(row);
        for (size_t x = 0; x < step; ++x) {
            sums[x] += sign * values[x];
            squares[x] += sign * values[x] * values[x];
        }
    };
    for (int32_t row = 0; row < kSide - 1; ++row) addRow(row, 1);
    for (int32_t y = 0; y < count; ++y, texture += width) {
        addRow(y + kSide - 1, 1);
        int32_t sum = 0;
        int32_t square = 0;
        const auto addColumn = [&](int32_t column, int32_t sign) {
            const auto x = static_cast<size_t>(MirrorIndex(column, width));
            sum += sign * sums[x];
            square += sign * squares[x];
        };
        for (int32_t x = -kWindowRadius; x < kWindowRadius; ++x) addColumn(x, 1);
        for (int32_t x = 0; x < width; ++x) {
            addColumn(x + kWindowRadius, 1);
            const int32_t mean = sum / kPixels;
            const int32_t variance = std::max(square / kPixels - mean * mean, 0);
            const auto deviation = static_cast<int32_t>(std::sqrt(static_cast<float>(variance)));
            texture[x] = static_cast<uint8_t>(texture[x] + deviation / planes);
            addColumn(x - kWindowRadius, -1);
        }
        addRow(y, -1);
    }
}

// The deviation around each pixel in 8-bit levels, row by row. Nothing when it was stopped.
template <class Sample>
std::vector<uint8_t> MapTexture(const Rows<const Sample>& image, double cutOff, int32_t radius) {
    std::vector<float> kernel;
    for (const double weight :
         MakeWindowedKernel(cutOff / 5, 2 * radius + 1, KernelWindow::Gaussian)) {
        kernel.push_back(static_cast<float>(weight * kAboveRounding));
    }
    std::vector<uint8_t> texture(static_cast<size_t>(image.count) *
                                 static_cast<size_t>(image.width));
    constexpr int32_t kRowsPerStep = 512;
    for (int32_t start = 0; start < image.count; start += kRowsPerStep) {
        if (StepProgress(start / 4, image.count)) return {};
        ParallelRows(
            std::min(kRowsPerStep, image.count - start),
            [&](int64_t first, int64_t last) {
                const int32_t top = start + static_cast<int32_t>(first);
                const int32_t bottom = start + static_cast<int32_t>(last);
                // Beyond the border the smoothed picture is mirrored, as the picture itself is.
                std::vector<uint8_t> smooth;
                for (int plane = 0; plane < image.planes; ++plane) {
                    SmoothPlane(image, plane, kernel, top - kWindowRadius, bottom + kWindowRadius,
                                smooth);
                    AddDeviations(smooth, image.width, bottom - top, image.planes,
                                  texture.data() + size_t{1} * top * image.width);
                }
            },
            4 * kWindowRadius);
    }
    return texture;
}

// --- The filter

constexpr int32_t kRadius = 12;
constexpr int32_t kPaddedTaps = 32;  // whole vectors; the rest is 0
constexpr int kKernels = 200;        // from strong to weak
constexpr int kFirstTextKernel = 100;

using Eight = float __attribute__((vector_size(32)));
using KernelBank = std::array<std::array<float, kPaddedTaps>, kKernels>;

void BuildKernels(const Strengths& strengths, KernelBank& bank) {
    const double lowest = strengths.frequency / std::sqrt(strengths.spread);
    const double highest = strengths.frequency * strengths.spread;
    const double textStep = (3 * highest - lowest) / kFirstTextKernel;
    double step = 2 * (highest - lowest) / kFirstTextKernel;
    double cutOff = lowest;
    for (int k = 0; k < kKernels; ++k) {
        cutOff += k < kFirstTextKernel ? step : textStep;
        step /= 1.03;
        const std::vector<double> kernel =
            MakeWindowedKernel(cutOff, 2 * kRadius, KernelWindow::Gaussian);
        auto& weights = bank[k];
        weights.fill(0);
        for (size_t i = 0; i < kernel.size(); ++i)
            weights[i] = static_cast<float>(kernel[i] * kAboveRounding);
    }
}

// By how much the kernel changes from pixel to pixel where a line enters a picture or text.
struct RampSteps {
    std::optional<int32_t> intoPicture;
    std::optional<int32_t> intoText;
};

// Chooses the kernel for each pixel of a line by the texture there. Between text and picture the
// choice changes in steps over 20 pixels. A ramp that begins near the end of a line takes the step
// of the one before it, in `steps`, which may belong to an earlier line: false when it isn't there.
// `highest` is the weakest kernel for pictures.
template <class IsProtected>
bool ChooseLine(const uint8_t* texture, int32_t length, int highest, const IsProtected& isProtected,
                RampSteps& steps, uint8_t* choice) {
    constexpr int32_t kRamp = 20;
    int32_t pictureRamp = kRamp;
    int32_t textRamp = kRamp;
    int32_t kernel = 0;
    bool isComplete = true;
    const auto take = [&](const std::optional<int32_t>& step) {
        isComplete = isComplete && step;
        return step.value_or(0);
    };
    for (int32_t i = 0; i < length; ++i) {
        const int32_t here = texture[i];
        const bool canLookAhead = i + kRamp < length;
        if (!isProtected(i)) {
            textRamp = 0;
            if (pictureRamp >= kRamp) {
                kernel = here;
            } else {
                if (pictureRamp == 0 && canLookAhead)
                    steps.intoPicture = (kernel - texture[i + kRamp]) / kRamp;
                kernel = std::max(kernel - take(steps.intoPicture), 1);
            }
            ++pictureRamp;
            kernel = std::min(kernel, highest);
        } else {
            pictureRamp = 0;
            if (textRamp >= kRamp) {
                kernel = here + kFirstTextKernel;
            } else {
                if (textRamp == 0 && canLookAhead)
                    steps.intoText = (texture[i + kRamp] - kernel + kFirstTextKernel) / kRamp;
                kernel += take(steps.intoText);
            }
            ++textRamp;
        }
        kernel = std::clamp(kernel, 0, kKernels - 1);
        choice[i] = static_cast<uint8_t>(kernel);
    }
    return isComplete;
}

// Chooses the kernels for lines that lie one behind the other in `texture` and `choice`. `steps`
// goes on from call to call. No line changes the steps by those of an earlier one, so all are
// chosen at once, and the few that lacked a step again in order.
template <class IsProtected>
void ChooseLines(const uint8_t* texture, int32_t count, int32_t length, int highest,
                 const IsProtected& isProtected, RampSteps& steps, uint8_t* choice) {
    const auto choose = [&](int32_t line, RampSteps& own) {
        const ptrdiff_t start = ptrdiff_t{line} * length;
        return ChooseLine(
            texture + start, length, highest, [&](int32_t i) { return isProtected(line, i); }, own,
            choice + start);
    };
    struct Line {
        RampSteps steps;
        bool isComplete = false;
    };
    std::vector<Line> lines(count);
    ParallelRows(count, [&](int64_t first, int64_t last) {
        for (auto i = static_cast<int32_t>(first); i < last; ++i) {
            Line& line = lines[i];
            line.isComplete = choose(i, line.steps);
        }
    });
    for (int32_t i = 0; i < count; ++i) {
        const Line& line = lines[i];
        if (!line.isComplete) choose(i, steps);
        if (line.steps.intoPicture) steps.intoPicture = line.steps.intoPicture;
        if (line.steps.intoText) steps.intoText = line.steps.intoText;
    }
}

// Filters a line of samples that begins `kRadius` pixels before the first result.
QM_WIDE_VECTORS void FilterLine(const float* line, int32_t length, const uint8_t* choice,
                                const KernelBank& bank, float* result) {
    for (int32_t x = 0; x < length; ++x) {
        const float* const weights = bank[choice[x]].data();
        Eight sum = {};
        for (int32_t i = 0; i < kPaddedTaps; i += 8) {
            Eight samples;
            Eight factors;
            std::memcpy(&samples, line + x + i, sizeof(samples));
            std::memcpy(&factors, weights + i, sizeof(factors));
            sum += samples * factors;
        }
        result[x] =
            ((sum[0] + sum[4]) + (sum[1] + sum[5])) + ((sum[2] + sum[6]) + (sum[3] + sum[7]));
    }
}

// Room for a line with all that its filter reads, and the filtered line.
class Line {
 public:
    explicit Line(int32_t length)
        : m_length(length),
          m_samples(static_cast<size_t>(length) + kPaddedTaps + kRadius),
          m_result(length) {}

    float& operator[](int32_t i) { return m_samples[i + kRadius]; }
    const std::vector<float>& Filter(const uint8_t* choice, const KernelBank& bank) {
        for (int32_t i = 1; i <= kRadius; ++i) {
            (*this)[-i] = (*this)[MirrorIndex(-i, m_length)];
            (*this)[m_length - 1 + i] = (*this)[MirrorIndex(m_length - 1 + i, m_length)];
        }
        FilterLine(m_samples.data(), m_length, choice, bank, m_result.data());
        return m_result;
    }

 private:
    int32_t m_length;
    std::vector<float> m_samples;
    std::vector<float> m_result;
};

template <class Sample>
bool FilterRows(const Rows<Sample>& image, const std::vector<uint8_t>& texture,
                const TextTiles& text, const KernelBank& bank) {
    constexpr int32_t kRowsPerStep = 256;
    const int32_t width = image.width;
    RampSteps steps;
    std::vector<uint8_t> choice(size_t{kRowsPerStep} * static_cast<size_t>(width));
    for (int32_t start = 0; start < image.count; start += kRowsPerStep) {
        if (StepProgress(image.count + int64_t{3} * start / 2, int64_t{4} * image.count))
            return false;
        const int32_t rows = std::min(kRowsPerStep, image.count - start);
        ChooseLines(
            texture.data() + size_t{1} * start * width, rows, width, kKernels - 1,
            [&](int32_t y, int32_t x) { return text.IsProtected(x, start + y); }, steps,
            choice.data());
        ParallelRows(
            rows,
            [&](int64_t first, int64_t last) {
                Line line(width);
                for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                    for (int plane = 0; plane < image.planes; ++plane) {
                        for (int32_t x = 0; x < width; ++x) line[x] = image.At(x, start + y, plane);
                        const auto& result =
                            line.Filter(choice.data() + size_t{1} * y * width, bank);
                        for (int32_t x = 0; x < width; ++x)
                            image.At(x, start + y, plane) = static_cast<Sample>(result[x]);
                    }
                }
            },
            4);
    }
    return true;
}

template <class Sample>
bool FilterColumns(const Rows<Sample>& image, const std::vector<uint8_t>& texture,
                   const TextTiles& text, const KernelBank& bank) {
    constexpr int32_t kColumnsPerStep = 256;
    constexpr int32_t kTogether = 16;  // columns that lie side by side in memory
    const int32_t height = image.count;
    RampSteps steps;
    std::vector<uint8_t> choice(size_t{kColumnsPerStep} * static_cast<size_t>(height));
    std::vector<uint8_t> turned(choice.size());  // the texture of each column in one piece
    for (int32_t start = 0; start < image.width; start += kColumnsPerStep) {
        if (StepProgress(int64_t{5} * image.width + int64_t{3} * start, int64_t{8} * image.width))
            return false;
        const int32_t columns = std::min(kColumnsPerStep, image.width - start);
        ParallelRows(
            height,
            [&](int64_t first, int64_t last) {
                for (int64_t x = 0; x < columns; ++x) {
                    const uint8_t* const from = texture.data() + start + x;
                    for (int64_t y = first; y < last; ++y)
                        turned[x * height + y] = from[y * image.width];
                }
            },
            64);
        ChooseLines(
            turned.data(), columns, height, kFirstTextKernel - 1,
            [&](int32_t x, int32_t y) { return text.IsProtected(start + x, y); }, steps,
            choice.data());
        ParallelRows((columns + kTogether - 1) / kTogether, [&](int64_t first, int64_t last) {
            std::vector<Line> lines(kTogether, Line(height));
            for (auto group = static_cast<int32_t>(first); group < last; ++group) {
                const int32_t left = group * kTogether;
                const int32_t number = std::min(kTogether, columns - left);
                for (int plane = 0; plane < image.planes; ++plane) {
                    for (int32_t y = 0; y < height; ++y) {
                        for (int32_t x = 0; x < number; ++x)
                            lines[x][y] = image.At(start + left + x, y, plane);
                    }
                    std::array<const float*, kTogether> results{};
                    for (int32_t x = 0; x < number; ++x) {
                        const auto i = static_cast<size_t>(x);
                        results[i] =
                            lines[i]
                                .Filter(choice.data() + size_t{1} * (left + x) * height, bank)
                                .data();
                    }
                    for (int32_t y = 0; y < height; ++y) {
                        for (int32_t x = 0; x < number; ++x)
                            image.At(start + left + x, y, plane) =
                                static_cast<Sample>(results[x][y]);
                    }
                }
            }
        });
    }
    return true;
}

}  // namespace

template <class Sample>
bool DescreenAdaptively(const Rows<Sample>& image, const AdaptiveDescreenSettings& settings) {
    const Strengths strengths(settings);
    const std::vector<uint8_t> texture =
        MapTexture<Sample>(image, strengths.frequency, FindLowPassRadius(settings.frequency));
    if (texture.empty()) return false;
    const TextTiles text = settings.protectsText ? TextTiles(Rows<const Sample>(image),
                                                             texture.data(), settings.sensitivity)
                                                 : TextTiles();
    KernelBank bank;
    BuildKernels(strengths, bank);
    return FilterRows(image, texture, text, bank) && FilterColumns(image, texture, text, bank);
}

template bool DescreenAdaptively(const Rows<uint8_t>&, const AdaptiveDescreenSettings&);
template bool DescreenAdaptively(const Rows<uint16_t>&, const AdaptiveDescreenSettings&);

}  // namespace qm
