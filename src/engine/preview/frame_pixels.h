// The pixels of a preview that belong to a frame, also when the frame is turned. The preview draws
// its corrections there, and automatic levels and histograms measure there.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/frames/preview_geometry.h"
#include "platform/base/types.h"

namespace qm {

struct FrameSettings;

class FramePixels {
 public:
    // On the unturned picture, cut to the preview's area. `insetPercent` of its width and height is
    // left out, half of it on each side, at most 80.
    FramePixels(const FrameSettings& frame, const PreviewGeometry& preview, int insetPercent = 0);
    explicit FramePixels(const RECT& area) : m_bounds(area) {}

    const RECT& Bounds() const { return m_bounds; }
    bool IsEmpty() const;
    // The pixels `first` up to `last` of a row; none when they are equal.
    struct Span {
        int32_t first = 0;
        int32_t last = 0;
    };
    Span Row(int32_t row) const;

 private:
    RECT m_bounds;
    std::vector<POINT> m_quad;  // of a turned frame
};

}  // namespace qm
