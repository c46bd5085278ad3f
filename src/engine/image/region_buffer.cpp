#include "engine/image/region_buffer.h"

#include <algorithm>
#include <cmath>
#include <exception>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/geometry/rects.h"
#include "engine/image/oriented_rows.h"

namespace qm {

RegionBuffer16::RegionBuffer16(const RECT& bounds, int32_t channels) : m_bounds(bounds) {
    if (IsRectEmpty(bounds) || channels < 1) return;
    const int32_t width = bounds.right - bounds.left;
    const int32_t height = bounds.bottom - bounds.top;
    try {
        m_memory.resize(size_t(width) * height * channels);
    } catch (const std::exception&) {  // too long or no memory
        return;
    }
    m_samples = PlanarRows(m_memory.data(), width, height, channels);
}

RegionBuffer16::RegionBuffer16(const RECT& bounds, const Rows<uint16_t>& samples)
    : m_bounds(bounds) {
    const bool fits = samples.width >= bounds.right - bounds.left &&
                      samples.count >= bounds.bottom - bounds.top && samples.planes > 0;
    if (fits && bounds.left < bounds.right && bounds.top < bounds.bottom) m_samples = samples;
}

bool RegionBuffer16::ContainsPoint(int32_t x, int32_t y) const {
    return x >= m_bounds.left && x < m_bounds.right && y >= m_bounds.top && y < m_bounds.bottom;
}

bool RegionBuffer16::ContainsRect(const RECT& rect) const {
    return m_bounds.left <= rect.left && rect.left <= rect.right && rect.right <= m_bounds.right &&
           m_bounds.top <= rect.top && rect.top <= rect.bottom && rect.bottom <= m_bounds.bottom;
}

RECT RegionBuffer16::ClampToBounds(RECT rect) const {
    return {std::max(rect.left, m_bounds.left), std::max(rect.top, m_bounds.top),
            std::min(rect.right, m_bounds.right), std::min(rect.bottom, m_bounds.bottom)};
}

std::optional<DoublePoint> RegionBuffer16::PhysicalScale() const {
    if (!(m_physical.width > 0 && m_physical.height > 0)) return {};
    return DoublePoint{m_physical.width / (m_bounds.right - m_bounds.left),
                       m_physical.height / (m_bounds.bottom - m_bounds.top)};
}

std::optional<DoubleRect> RegionBuffer16::ClipToPhysical(const DoubleRect& rect) const {
    if (!PhysicalScale()) return {};
    const double right = std::min(rect.x + rect.width, m_physical.x + m_physical.width);
    const double bottom = std::min(rect.y + rect.height, m_physical.y + m_physical.height);
    const double left = std::max(rect.x, m_physical.x);
    const double top = std::max(rect.y, m_physical.y);
    return DoubleRect{left, top, right - left, bottom - top};
}

std::optional<RECT> RegionBuffer16::PhysicalToPixels(const DoubleRect& rect) const {
    const std::optional<DoublePoint> scale = PhysicalScale();
    if (!scale) return {};
    const auto pixel = [](double position, int32_t origin) {
        constexpr double kFar = 1 << 30;
        return int32_t(std::clamp(position, -kFar, kFar)) + origin;
    };
    const double left = (rect.x - m_physical.x) / scale->x;
    const double top = (rect.y - m_physical.y) / scale->y;
    const double right = (rect.x + rect.width - m_physical.x) / scale->x;
    const double bottom = (rect.y + rect.height - m_physical.y) / scale->y;
    return RECT{pixel(left, m_bounds.left), pixel(top, m_bounds.top),
                pixel(std::ceil(right), m_bounds.left), pixel(std::ceil(bottom), m_bounds.top)};
}

Rows<uint16_t> RegionBuffer16::PartOf(const RECT& rect) const {
    Rows<uint16_t> part = m_samples.Part(rect.top - m_bounds.top, rect.bottom - rect.top);
    part.data += (rect.left - m_bounds.left) * part.pixelStep;
    part.width = rect.right - rect.left;
    return part;
}

bool RegionBuffer16::PutPixel(int32_t x, int32_t y, std::span<const uint16_t> samples) {
    if (!ContainsPoint(x, y) || std::ssize(samples) != Channels()) return false;
    const Rows<uint16_t> pixel = PartOf({x, y, x + 1, y + 1});
    for (int i = 0; i < Channels(); ++i) pixel.At(0, 0, i) = samples[i];
    return true;
}

bool RegionBuffer16::GetPixel(int32_t x, int32_t y, std::span<uint16_t> samples) const {
    if (!ContainsPoint(x, y) || std::ssize(samples) != Channels()) return false;
    const Rows<uint16_t> pixel = PartOf({x, y, x + 1, y + 1});
    for (int i = 0; i < Channels(); ++i) samples[i] = pixel.At(0, 0, i);
    return true;
}

bool RegionBuffer16::PutRect(const RECT& rect, const Rows<const uint16_t>& samples) {
    if (!ContainsRect(rect) || samples.planes != Channels()) return false;
    CopyRows(samples, PartOf(rect));
    return true;
}

bool RegionBuffer16::GetRect(const RECT& rect, const Rows<uint16_t>& samples) const {
    if (!ContainsRect(rect) || samples.planes != Channels()) return false;
    CopyRows<uint16_t>(PartOf(rect), samples);
    return true;
}

std::optional<RegionBuffer16::Measure> RegionBuffer16::MeasureQuad(const DoubleQuad& quad,
                                                                   double divisor) const {
    const DoubleRect box = QuadBounds(quad);
    const std::optional<RECT> touched = PhysicalToPixels(box);
    if (!touched) return {};
    const DoublePoint scale = *PhysicalScale();
    const RECT area = ClampToBounds(*touched);
    const bool otherWinding = !IsPointInQuad(QuadCentroid(quad), quad);
    const int channels = Channels();
    std::vector<double> sums(channels);
    std::vector<double> squares(channels);
    int64_t count = 0;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        for (int32_t x = area.left; x < area.right; ++x) {
            const DoublePoint centre{box.x + (x - touched->left + 0.5) * scale.x,
                                     box.y + (y - touched->top + 0.5) * scale.y};
            if (!IsPointInQuad(centre, quad, otherWinding)) continue;
            ++count;
            for (int i = 0; i < channels; ++i) {
                const double sample = m_samples.At(x - m_bounds.left, y - m_bounds.top, i);
                sums[i] += sample;
                squares[i] += sample * sample;
            }
        }
    }
    if (count == 0) return {};
    Measure measure;
    for (int i = 0; i < channels; ++i) {
        const double sum = sums[i] / divisor;
        const double square = squares[i] / (divisor * divisor);
        measure.means.push_back(sum / double(count));
        measure.variances.push_back(
            count < 2 ? 0 : (square - sum * sum / double(count)) / double(count - 1));
    }
    return measure;
}

bool RegionBuffer16::DumpRect(const std::string& prefix, const RECT& rect) const {
    const RECT area = ClampToBounds(rect);
    if (prefix.empty() || IsRectEmpty(area)) return false;
    const Rows<uint16_t> part = PartOf(area);
    std::vector<uint8_t> bytes;
    bytes.reserve(size_t(part.width) * part.count * Channels() * 2);
    for (int32_t y = 0; y < part.count; ++y) {
        for (int32_t x = 0; x < part.width; ++x) {
            for (int i = 0; i < Channels(); ++i) AppendField(bytes, part.At(x, y, i));
        }
    }
    const std::string name = prefix + std::to_string(part.width) + "x" +
                             std::to_string(part.count) + "c" + std::to_string(Channels()) +
                             "_16.raw";
    return SaveFileAtomically(name, bytes);
}

}  // namespace qm
