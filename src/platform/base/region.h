// `Region` is a set of pixels kept as rectangles in bands. Selection masks, clip areas and the
// red-eye tool use it; its stored form is the one inside mask records. Copying rows through a
// region costs one lookup for each row, see `Spans`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/base/types.h"

namespace qm {

class Region {
 public:
    enum class FillRule { kAlternate, kWinding };

    Region() = default;
    explicit Region(const RECT& rect);

    // The union of rectangles in any order, overlapping or not. Much faster than single unions.
    static Region FromRects(std::span<const RECT> rects);
    // The pixels whose centres lie inside the closed polygon.
    static Region FromPolygon(std::span<const POINT> points, FillRule rule = FillRule::kAlternate);

    // Stored form: a header of 32 bytes, then the rectangles. Data with a wrong header, a count
    // that doesn't fit or rectangles out of order is refused.
    static std::optional<Region> FromStored(std::span<const uint8_t> data);
    std::vector<uint8_t> ToStored() const;

    bool IsEmpty() const { return m_rects.empty(); }
    RECT Bounds() const;
    bool Contains(int32_t x, int32_t y) const;
    bool Intersects(const RECT& rect) const;

    // Sorted by top, then left. Rectangles of one band share top and bottom and don't touch.
    const std::vector<RECT>& Rects() const& { return m_rects; }
    std::vector<RECT> Rects() && { return std::move(m_rects); }
    // The rectangles that cross a row, from left to right: everything a loop over that row needs.
    std::span<const RECT> Spans(int32_t y) const;

    Region& operator|=(const Region& other);
    Region& operator&=(const Region& other);
    Region& operator-=(const Region& other);
    Region& operator^=(const Region& other);
    friend Region operator|(Region a, const Region& b) { return a |= b; }
    friend Region operator&(Region a, const Region& b) { return a &= b; }
    friend Region operator-(Region a, const Region& b) { return a -= b; }
    friend Region operator^(Region a, const Region& b) { return a ^= b; }
    bool operator==(const Region&) const = default;

    void Offset(int32_t dx, int32_t dy);
    // Scales about (0, 0). Edges are rounded, so neighbours stay neighbours. Factors are above 0.
    void Scale(float factorX, float factorY);
    // Mirror inside bounds that keep their place.
    void MirrorX(int32_t left, int32_t right);
    void MirrorY(int32_t top, int32_t bottom);
    // Exchanges x and y of every pixel.
    void SwapAxes();

    // What remains when everything closer than `width` pixels to the outside is taken away.
    Region Shrunk(int32_t width) const;
    // The pixels that `Shrunk` takes away.
    Region InnerFrame(int32_t width) const { return *this - Shrunk(width); }

 private:
    friend class RegionBuilder;
    std::vector<RECT> m_rects;
};

}  // namespace qm
