// `RegionBuffer16` holds a rectangular piece of an image in 16 bits together with its place, in
// pixels of the image and in the units of frame rectangles. The patches of calibration charts are
// measured in it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/geometry/double_quad.h"
#include "engine/base/geometry/double_rect.h"
#include "engine/image/rows.h"
#include "platform/base/types.h"

namespace qm {

class RegionBuffer16 {
 public:
    // Planar rows of its own, filled with 0, or those of someone who keeps them longer; their first
    // pixel is the top left one of `bounds`.
    RegionBuffer16(const RECT& bounds, int32_t channels);
    RegionBuffer16(const RECT& bounds, const Rows<uint16_t>& samples);
    RegionBuffer16(const RegionBuffer16&) = delete;
    RegionBuffer16& operator=(const RegionBuffer16&) = delete;

    // False for empty bounds, without channels, and when there was no memory. Nothing else may be
    // called then.
    bool IsValid() const { return m_samples.data != nullptr; }

    const RECT& Bounds() const { return m_bounds; }
    int32_t Channels() const { return m_samples.planes; }
    const Rows<uint16_t>& Samples() const { return m_samples; }
    bool ContainsPoint(int32_t x, int32_t y) const;
    // Rectangles may end at the bounds' end and may be empty.
    bool ContainsRect(const RECT& rect) const;
    RECT ClampToBounds(RECT rect) const;

    // The part of the image that the bounds cover, in the units of frame rectangles. What answers
    // nothing below does so until this is set to a rectangle with a size.
    void SetPhysicalRect(const DoubleRect& rect) { m_physical = rect; }
    // Width and height of a pixel.
    std::optional<DoublePoint> PhysicalScale() const;
    std::optional<DoubleRect> ClipToPhysical(const DoubleRect& rect) const;
    // All pixels that the rectangle touches, also outside the bounds.
    std::optional<RECT> PhysicalToPixels(const DoubleRect& rect) const;

    // In coordinates of the image. False when they reach outside the bounds or the number of
    // channels differs.
    bool PutPixel(int32_t x, int32_t y, std::span<const uint16_t> samples);
    bool GetPixel(int32_t x, int32_t y, std::span<uint16_t> samples) const;
    bool PutRect(const RECT& rect, const Rows<const uint16_t>& samples);
    bool GetRect(const RECT& rect, const Rows<uint16_t>& samples) const;

    // Mean and variance of each channel over the pixels whose centres lie inside a quad (in the
    // units of the physical rectangle). Samples are divided by `divisor`. Nothing when no pixel
    // does.
    struct Measure {
        std::vector<double> means;
        std::vector<double> variances;
    };
    std::optional<Measure> MeasureQuad(const DoubleQuad& quad, double divisor = 65535) const;

    // For looking into a buffer: writes the part of `rect` inside the bounds, pixel by pixel and
    // little-endian, to "PREFIXwidthxheightcchannels_16.raw".
    bool DumpRect(const std::string& prefix, const RECT& rect) const;

 private:
    Rows<uint16_t> PartOf(const RECT& rect) const;

    RECT m_bounds;
    DoubleRect m_physical;
    std::vector<uint16_t> m_memory;  // empty when the samples are someone else's
    Rows<uint16_t> m_samples;
};

}  // namespace qm
