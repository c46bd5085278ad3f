#include "engine/sharpen/descreening.h"

#include <algorithm>
#include <array>
#include <new>
#include <utility>
#include <vector>

#include "engine/base/math/cubic_b_spline.h"
#include "engine/base/threads/parallel.h"
#include "engine/frames/frame_settings.h"
#include "engine/image/progress.h"
#include "engine/sharpen/adaptive_descreen.h"
#include "engine/sharpen/descreen_kernel.h"
#include "engine/sharpen/mirror_index.h"
#include "engine/sharpen/old_descreen_filter.h"
#include "engine/sharpen/screen_detection.h"
#include "engine/sharpen/sharpen_settings.h"

namespace qm {
namespace {

constexpr int kDescreeningText = 12;
constexpr int kInterpolatingText = 43217;

// The resolutions that the detector knows the rulings of prints for.
int32_t GetNominalResolution(int32_t scanResolution) {
    return scanResolution <= 700 ? 600 : scanResolution < 1000 ? 800 : 1200;
}

template <class Sample>
bool Measure(const Rows<const Sample>& scan, DescreenSettings& settings) {
    const auto screen = DetectScreen(scan, GetNominalResolution(settings.scanResolution));
    if (!screen) return false;
    settings.SetRuling(screen->linesPerPixel * settings.scanResolution);
    settings.frequency = screen->filterFrequency;
    return true;
}

// The samples that a place between them is mixed from.
struct SplinePlace {
    SplinePlace(int32_t pixel, float scale, int32_t count) {
        const float place = static_cast<float>(pixel) * scale;
        const auto first = static_cast<int32_t>(place);
        const float rest = place - static_cast<float>(first);
        for (int32_t i = 0; i < 4; ++i) {
            // Sums in single precision may end a little below the value of an even area.
            constexpr float kAboveRounding = 1 + 1e-6F;
            samples[i] = MirrorIndex(first + i - 1, count);
            weights[i] = CubicBSpline(rest + 1 - static_cast<float>(i)) * kAboveRounding;
        }
    }
    std::array<int32_t, 4> samples;
    std::array<float, 4> weights;
};

template <class Sample>
void ResampleBSpline(const Rows<const Sample>& in, const Rows<Sample>& out) {
    const float stepX = static_cast<float>(in.width) / static_cast<float>(out.width);
    const float stepY = static_cast<float>(in.count) / static_cast<float>(out.count);
    std::vector<SplinePlace> columns;
    for (int32_t x = 0; x < out.width; ++x) columns.emplace_back(x, stepX, in.width);
    ParallelRows(
        out.count,
        [&](int64_t first, int64_t last) {
            std::vector<float> mixed(in.width);
            for (auto y = static_cast<int32_t>(first); y < last; ++y) {
                const SplinePlace row(y, stepY, in.count);
                for (int plane = 0; plane < in.planes; ++plane) {
                    std::ranges::fill(mixed, 0);
                    for (size_t i = 0; i < 4; ++i) {
                        const Sample* const samples = in.Row(row.samples[i], plane);
                        for (size_t x = 0; x < mixed.size(); ++x)
                            mixed[x] += row.weights[i] * samples[x];
                    }
                    Sample* const to = out.Row(y, plane);
                    for (size_t x = 0; x < columns.size(); ++x) {
                        const auto& [samples, weights] = columns[x];
                        float sum = 0;
                        for (size_t i = 0; i < 4; ++i) sum += weights[i] * mixed[samples[i]];
                        to[x] = static_cast<Sample>(sum);
                    }
                }
            }
        },
        4);
}

// The rows or columns of the smoothed scan that those of the image are made of: single ones where
// the image has at most half the size or all of it, means of two elsewhere.
class SourcePairs {
 public:
    SourcePairs(int32_t from, int32_t to, bool isMean) : m_from(from), m_to(to), m_isMean(isMean) {}

    std::pair<int32_t, int32_t> At(int32_t place) const {
        const auto first = static_cast<int32_t>(int64_t{place} * m_from / m_to);
        return {first, m_isMean && first + 1 < m_from ? first + 1 : first};
    }

 private:
    int32_t m_from;
    int32_t m_to;
    bool m_isMean;
};

// Smooths the scan and makes the image of it, band by band. Only rows that the image needs are
// smoothed, and only a band of them is held. False when the person stopped it.
template <class Sample>
bool SmoothAndReduce(const Rows<const Sample>& scan, const OldDescreenFilter& filter,
                     const Rows<Sample>& image) {
    constexpr int32_t kRowsPerStep = 512;
    const bool isMean = (image.width > scan.width / 2 || image.count > scan.count / 2) &&
                        (image.width != scan.width || image.count != scan.count);
    const SourcePairs columns(scan.width, image.width, isMean);
    const SourcePairs rows(scan.count, image.count, isMean);
    const ProgressScope progress(kDescreeningText);
    std::vector<int32_t> needed;
    std::vector<Sample> memory;
    for (int32_t top = 0; top < image.count; top += kRowsPerStep) {
        const int32_t count = std::min(kRowsPerStep, image.count - top);
        needed.clear();
        for (int32_t y = top; y < top + count; ++y) {
            const auto [upper, lower] = rows.At(y);
            if (needed.empty() || upper > needed.back()) needed.push_back(upper);
            if (lower > needed.back()) needed.push_back(lower);
        }
        memory.resize(needed.size() * static_cast<size_t>(scan.width) *
                      static_cast<size_t>(scan.planes));
        const auto smoothed =
            PlanarRows(memory.data(), scan.width, static_cast<int32_t>(needed.size()), scan.planes);
        filter.Apply<Sample>(scan, needed, smoothed);
        const auto placeOf = [&](int32_t row) {
            return static_cast<int32_t>(std::ranges::lower_bound(needed, row) - needed.begin());
        };
        ParallelRows(
            count,
            [&](int64_t first, int64_t last) {
                for (auto y = top + static_cast<int32_t>(first); y < top + last; ++y) {
                    const auto [upperRow, lowerRow] = rows.At(y);
                    for (int plane = 0; plane < scan.planes; ++plane) {
                        const Sample* const upper = smoothed.Row(placeOf(upperRow), plane);
                        const Sample* const lower = smoothed.Row(placeOf(lowerRow), plane);
                        Sample* const to = image.Row(y, plane);
                        for (int32_t x = 0; x < image.width; ++x) {
                            const auto [left, right] = columns.At(x);
                            to[x] = static_cast<Sample>(
                                (upper[left] + upper[right] + lower[left] + lower[right]) / 4);
                        }
                    }
                }
            },
            16);
        if (StepProgress(top + count, image.count)) return false;
    }
    return true;
}

template <class Sample>
DescreenedImage Remove(SpooledRows scan, SIZE size, const DescreenSettings& settings,
                       const std::string& folder) {
    if (settings.retainsEdges) {
        AdaptiveDescreenSettings filter{.frequency = settings.frequency,
                                        .protectsText = settings.retainsText,
                                        .sensitivity = settings.sensitivity,
                                        .adaptation = settings.adaptation};
        // Far fewer pixels can't show the finest edges anyway.
        if (scan.Count() > 2 * size.cy || scan.Width() > 2 * size.cx) filter.frequency /= 1.2;
        if (!DescreenAdaptively(scan.All<Sample>(), filter)) return {{}, kImageCancelled};
    }
    std::optional<SpooledRows> image =
        SpooledRows::Create(size.cx, size.cy, scan.Planes(), sizeof(Sample), folder);
    if (!image) return {{}, kOutOfMemoryError};
    if (settings.retainsEdges) {
        SetProgressMessage(kInterpolatingText);
        ResampleBSpline<Sample>(scan.All<Sample>(), image->All<Sample>());
    } else {
        const std::vector<double> kernel =
            MakeWindowedKernel(settings.frequency, settings.window, KernelWindow::Hann);
        const OldDescreenFilter filter(BuildKernel2D(kernel), static_cast<int>(kernel.size()));
        if (!SmoothAndReduce<Sample>(scan.All<Sample>(), filter, image->All<Sample>()))
            return {{}, kImageCancelled};
    }
    return {std::move(image), kNoImageError};
}

}  // namespace

DescreenSettings DescreenSettings::FromFrame(const FrameSettings& frame, int32_t scanResolution) {
    DescreenSettings settings{
        .scanResolution = scanResolution,
        .outputResolution = double{frame.scaleX} / 100 * frame.inputResolution,
        .window = frame.descreenWindow,
        .retainsEdges = frame.retainEdges != 0,
        .retainsText = frame.retainText != 0,
        .sensitivity = std::clamp(frame.descreenSensitivity, 1.0F, 100.0F),
        .adaptation = std::clamp(frame.descreenAdaptation, 1.0F, 100.0F),
    };
    if (!frame.descreenAutomatic) settings.SetRuling(frame.screenFrequency);
    return settings;
}

void DescreenSettings::SetRuling(double linesPerInch) {
    constexpr double kFilterFactor = 1.25;  // of the ruling to the cut-off
    ruling = linesPerInch;
    frequency = ruling / scanResolution / kFilterFactor;
}

bool MeasureRuling(const SpooledRows& scan, DescreenSettings& settings) {
    return scan.BytesPerSample() == 2 ? Measure<uint16_t>(scan.All<uint16_t>(), settings)
                                      : Measure<uint8_t>(scan.All<uint8_t>(), settings);
}

DescreenedImage RemoveScreen(SpooledRows scan, SIZE size, DescreenSettings settings,
                             const std::string& temporaryFolder) {
    try {
        if (settings.ruling <= 0 && !MeasureRuling(scan, settings))
            settings.SetRuling(kMagazineRuling);
        // The image must not show finer waves than its pixels can.
        const double finest = settings.outputResolution / 1.2;
        if (!settings.retainsEdges && finest > 0 && settings.ruling > finest) {
            const double measured = settings.frequency;
            settings.SetRuling(finest);
            settings.frequency = std::min(settings.frequency, measured);
        }
        return scan.BytesPerSample() == 2
                   ? Remove<uint16_t>(std::move(scan), size, settings, temporaryFolder)
                   : Remove<uint8_t>(std::move(scan), size, settings, temporaryFolder);
    } catch (const std::bad_alloc&) {
        return {{}, kOutOfMemoryError};
    }
}

}  // namespace qm
