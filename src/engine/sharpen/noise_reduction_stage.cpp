#include "engine/sharpen/noise_reduction_stage.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "engine/base/text/text_cut.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/color_matrix.h"
#include "engine/color/pixel_layout.h"
#include "engine/color/profile_inspection.h"
#include "engine/frames/image_job.h"
#include "engine/image/oriented_rows.h"
#include "engine/sharpen/noise_rows.h"

namespace qm {
namespace {

constexpr int kRowsPerTask = 4;

// Rows of L, a and b with room for `pad` more pixels on both sides.
class LabRows {
 public:
    LabRows(int32_t width, int32_t count, int32_t pad)
        : m_pad(pad),
          m_planeStep(((width + 2 * pad + kNoiseBlock - 1) / kNoiseBlock + 1) * kNoiseBlock),
          m_memory(size_t(m_planeStep) * 3 * count) {
        m_rows = {m_memory.data() + pad,      width, count,      3,
                  ptrdiff_t{m_planeStep} * 3, 1,     m_planeStep};
    }

    const Rows<float>& All() const { return m_rows; }
    // Repeats the first and the last pixel of a row on its sides.
    void FillSides(int32_t row) const {
        for (int plane = 0; plane < 3; ++plane) {
            float* first = m_rows.Row(row, plane);
            std::fill_n(first - m_pad, m_pad, first[0]);
            std::fill_n(first + m_rows.width, m_pad, first[m_rows.width - 1]);
        }
    }
    LabTap Tap(int32_t row, int32_t distance, float weight) const {
        return {m_rows.Row(row, 0) + distance, m_rows.Row(row, 1) + distance,
                m_rows.Row(row, 2) + distance, weight};
    }

 private:
    int32_t m_pad;
    int32_t m_planeStep;
    std::vector<float> m_memory;
    Rows<float> m_rows;
};

// Falls from 1 at the pixel itself.
std::vector<float> BuildWeights(float sigma, int radius) {
    std::vector<float> weights;
    for (int i = 0; i <= radius; ++i) weights.push_back(std::exp(-i * i / (2 * sigma * sigma)));
    return weights;
}

}  // namespace

NoiseReductionSettings NoiseReductionSettings::FromJob(const ImageJob& job) {
    NoiseReductionSettings settings;
    if (!job.source.isCameraRaw || job.purpose == ImagePurpose::Preview) return settings;
    settings.colorAmount = job.frame.colorNoiseReduction;
    settings.luminanceAmount = job.frame.luminanceSmoothing;
    settings.exposureFactor = job.source.rawExposure;
    if (settings.colorAmount > 0 || settings.luminanceAmount > 0) {
        settings.colorants = GetWorkingColorants(LoadText(job.settings.cmsProfileInternal));
    }
    return settings;
}

NoiseReductionStage::NoiseReductionStage(const NoiseReductionSettings& settings)
    : m_settings(settings) {
    const double exposure = std::cbrt(settings.exposureFactor);
    const auto makeFilter = [&](double range, int amount, double sigma, double rounding) {
        Filter filter;
        filter.amount = float(range * amount / 100 * exposure);
        filter.sigma = float(sigma * settings.scale);
        filter.step = std::max(1, int(settings.scale + 0.5));
        filter.radius = int(2 * filter.sigma + rounding) / filter.step * filter.step;
        return filter;
    };
    m_chroma = makeFilter(25, settings.colorAmount, 7, 0);
    m_luminance = makeFilter(4, settings.luminanceAmount, 2, 0.5);
}

bool NoiseReductionStage::IsNeutral() const {
    return m_settings.colorAmount <= 0 && m_settings.luminanceAmount <= 0;
}

int NoiseReductionStage::ContextRows() const {
    return std::max(m_settings.colorAmount > 0 ? m_chroma.radius : 0,
                    m_settings.luminanceAmount > 0 ? m_luminance.radius : 0);
}

bool NoiseReductionStage::Apply(const Rows<const uint16_t>& in, int32_t firstRow,
                                const Rows<uint16_t>& out, const std::atomic<bool>* cancel) const {
    const auto isCancelled = [&] { return cancel && *cancel; };
    const int32_t width = out.width;
    if (IsNeutral()) {
        if (in.Row(firstRow) != out.data) CopyRows(in.Part(firstRow, out.count), out);
        return true;
    }
    // Only the rows that take part.
    const int32_t context = ContextRows();
    const int32_t begin = std::max(firstRow - context, 0);
    const int32_t end = std::min(firstRow + out.count + context, in.count);
    const Rows<const uint16_t> source = in.Part(begin, end - begin);
    const int32_t start = firstRow - begin;

    const ColorMatrix converter(m_settings.colorants, 65535, 100);
    if (!converter.IsValid()) return false;
    const LabRows lab(width, source.count, context);
    ParallelRows(
        source.count,
        [&](int64_t first, int64_t last) {
            if (isCancelled()) return;
            const int32_t number = int32_t(last - first);
            const Rows<float> rows = lab.All().Part(int32_t(first), number);
            Channels16ToFloat(source.Part(int32_t(first), number), rows);
            converter.ConvertRgbToLab(rows, rows);
            for (int32_t row = int32_t(first); row < last; ++row) lab.FillSides(row);
        },
        kRowsPerTask);

    const std::vector<float> chromaWeights = BuildWeights(m_chroma.sigma, m_chroma.radius);
    const std::vector<float> lightWeights = BuildWeights(m_luminance.sigma, m_luminance.radius);
    const auto neighbour = [&](int32_t row, int distance) {
        return std::clamp(row + distance, 0, source.count - 1);
    };
    // Results wait here until all are there, because `out` may be the memory of `in`.
    std::vector<uint16_t> memory(size_t(width) * out.count * 3);
    const Rows<uint16_t> result = PlanarRows(memory.data(), width, out.count, 3);
    ParallelRows(
        out.count,
        [&](int64_t first, int64_t last) {
            const LabRows columns(width, 1, context);  // the colour after the vertical pass
            const LabRows filtered(width, 1, 0);
            std::vector<LabTap> taps;
            for (int32_t y = int32_t(first); y < last && !isCancelled(); ++y) {
                const int32_t row = start + y;
                const Rows<float>& to = filtered.All();
                const LabTap centre = lab.Tap(row, 0, 1);
                std::copy_n(centre.lightness, width, to.Row(0, 0));
                if (m_settings.colorAmount > 0) {
                    taps.clear();
                    for (int k = -m_chroma.radius; k <= m_chroma.radius; k += m_chroma.step) {
                        taps.push_back(lab.Tap(neighbour(row, k), 0, chromaWeights[std::abs(k)]));
                    }
                    const Rows<float>& turned = columns.All();
                    AverageColor(centre, taps, m_chroma.amount, width, turned.Row(0, 1),
                                 turned.Row(0, 2));
                    std::copy_n(centre.lightness, width, turned.Row(0, 0));
                    columns.FillSides(0);
                    taps.clear();
                    for (int j = -m_chroma.radius; j <= m_chroma.radius; j += m_chroma.step) {
                        taps.push_back(columns.Tap(0, j, chromaWeights[std::abs(j)]));
                    }
                    AverageColor(columns.Tap(0, 0, 1), taps, m_chroma.amount, width, to.Row(0, 1),
                                 to.Row(0, 2));
                } else {
                    std::copy_n(centre.a, width, to.Row(0, 1));
                    std::copy_n(centre.b, width, to.Row(0, 2));
                }
                if (m_settings.luminanceAmount > 0) {
                    const int radius = m_luminance.radius;
                    taps.clear();
                    for (int k = -radius; k <= radius; k += m_luminance.step) {
                        for (int j = -radius; j <= radius; j += m_luminance.step) {
                            const float weight =
                                lightWeights[std::abs(k)] * lightWeights[std::abs(j)];
                            taps.push_back(lab.Tap(neighbour(row, k), j, weight));
                        }
                    }
                    PullLightness(centre, taps, m_luminance.amount, width, to.Row(0, 0));
                }
                converter.ConvertLabToRgb(to, to);
                FloatToChannels16(to, result.Part(y, 1));
            }
        },
        kRowsPerTask);
    if (isCancelled()) return false;
    CopyRows<uint16_t>(result, out);
    return true;
}

}  // namespace qm
