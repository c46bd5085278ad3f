#include "engine/sharpen/red_eye_filter.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/color/icm_transform.h"
#include "engine/frames/frame_settings.h"
#include "engine/image/row_views.h"
#include "platform/base/region.h"

namespace qm {

RedEyeSettings RedEyeSettings::FromFrame(const FrameSettings& frame) {
    RedEyeSettings settings;
    settings.redRatio = 2.25 - frame.redEyeDetection / 100.0;
    settings.darkening = 1 - frame.redEyeDarkness / 100.0;
    return settings;
}

RedEyeFilter::RedEyeFilter(const RedEyeSettings& settings, LayerMask mask,
                           std::shared_ptr<const IcmTransform> toSrgb)
    : m_settings(settings), m_mask(std::move(mask)), m_toSrgb(std::move(toSrgb)) {}

RECT RedEyeFilter::AffectedRect(const RECT& bounds) const {
    if (!m_mask.region) return bounds;
    const RECT box = m_mask.region->Bounds();
    const int radius = m_settings.radius;
    return {std::max(box.left - radius, bounds.left), std::max(box.top - radius, bounds.top),
            std::min(box.right + radius, bounds.right),
            std::min(box.bottom + radius, bounds.bottom)};
}

template <class Sample>
std::vector<uint8_t> RedEyeFilter::FindRed(const Rows<const Sample>& in) const {
    constexpr double kFullScale = Sample(-1);
    std::vector<uint8_t> found(size_t{1} * in.width * in.count);
    ParallelRows(in.count, [&](int64_t first, int64_t last) {
        std::vector<Sample> converted(size_t{3} * in.width);
        const Rows<Sample> srgb = PlanarRows(converted.data(), in.width, 1, 3);
        for (auto y = static_cast<int32_t>(first); y < last; ++y) {
            Rows<const Sample> row = CutRows(in, {0, y, in.width, y + 1});
            if (m_toSrgb && m_toSrgb->TranslateIcmBits<Sample, Sample>(row, srgb)) row = srgb;
            uint8_t* const marks = &found[size_t{1} * in.width * y];
            for (int32_t x = 0; x < in.width; ++x) {
                const double red = row.At(x, 0, 0);
                const double green = row.At(x, 0, 1);
                marks[x] = red / kFullScale > m_settings.redLevel &&
                           (red + 1) / (green + 1) >= m_settings.redRatio;
            }
        }
    });
    return found;
}

template <class Sample>
void RedEyeFilter::Apply(const Rows<const Sample>& in, int32_t firstRow, const Rows<Sample>& out,
                         PixelPlace place) const {
    const int32_t width = in.width;
    const int radius = m_settings.radius;
    const int side = 2 * radius + 1;
    // Strength for each number of red pixels in the block around a pixel.
    std::vector<double> strengths;
    double share = 0;
    for (int count = 0; count <= side * side; ++count) {
        strengths.push_back(std::clamp(share * m_settings.gain, 0.0, 1.0));
        share += 1.0 / (side * side);
    }

    const std::vector<uint8_t> found = FindRed(in);
    ParallelRows(out.count, [&](int64_t first, int64_t last) {
        std::vector<uint8_t> coverage(width);
        std::vector<int> columns(width);  // red pixels above each other
        for (int32_t y = int32_t(first); y < last; ++y) {
            const int32_t row = firstRow + y;
            for (int plane = 0; plane < in.planes; ++plane) {
                for (int32_t x = 0; x < width; ++x) {
                    out.At(x, y, plane) = in.At(x, row, plane);
                }
            }
            if (!m_mask.FillCoverage({place.x, place.y + y}, coverage)) continue;
            std::fill(columns.begin(), columns.end(), 0);
            for (int k = -radius; k <= radius; ++k) {
                const uint8_t* const marks =
                    &found[size_t{1} * width * std::clamp(row + k, 0, in.count - 1)];
                for (int32_t x = 0; x < width; ++x) columns[x] += marks[x];
            }
            for (int32_t x = 0; x < width; ++x) {
                int count = 0;
                for (int j = -radius; j <= radius; ++j) {
                    count += columns[std::clamp(x + j, 0, width - 1)];
                }
                if (count == 0 || coverage[x] == 0) continue;
                const double strength = strengths[count];
                const double weight = coverage[x] / 255.0;
                const double dark = in.At(x, row, 1) * m_settings.darkening * strength;
                for (int plane = 0; plane < 3; ++plane) {
                    const double own = in.At(x, row, plane);
                    double value = own * (1 - strength) + dark;
                    if (weight < 1) value = own * (1 - weight) + value * weight;
                    out.At(x, y, plane) = Sample(value);
                }
            }
        }
    });
}

template void RedEyeFilter::Apply(const Rows<const uint8_t>&, int32_t, const Rows<uint8_t>&,
                                  PixelPlace) const;
template void RedEyeFilter::Apply(const Rows<const uint16_t>&, int32_t, const Rows<uint16_t>&,
                                  PixelPlace) const;

}  // namespace qm
