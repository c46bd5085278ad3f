// `RedEyeFilter` darkens red pupils: pixels that are red enough, and their neighbours, are pulled
// towards a darkened copy of their green value. The red-eye tool, previews and the final image use
// it, with a selection that says where eyes are.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/image/rows.h"
#include "engine/selective/layer_mask.h"
#include "platform/base/types.h"

namespace qm {

class IcmTransform;
struct FrameSettings;

// Levels and ratio are those of sRGB samples.
struct RedEyeSettings {
    double redLevel = 0.31;  // share of the full scale that red must exceed
    double redRatio = 2.0;   // red must be so many times green
    double darkening = 0.7;  // of the green value that replaces all three
    double gain = 1.8;       // of the smoothed detection
    int radius = 1;

    static RedEyeSettings FromFrame(const FrameSettings& frame);
};

class RedEyeFilter {
 public:
    // Without a region in the mask the whole picture is corrected. `toSrgb` leads there from the
    // colours of the rows; without it they are taken for sRGB.
    RedEyeFilter(const RedEyeSettings& settings, LayerMask mask,
                 std::shared_ptr<const IcmTransform> toSrgb = nullptr);

    int ContextRows() const { return m_settings.radius; }
    // The part of `bounds` that can change; all of it without a region.
    RECT AffectedRect(const RECT& bounds) const;

    // Filters the rows of `in` from `firstRow` on into `out`, which lies elsewhere. `in` holds
    // `ContextRows()` more rows on both sides; where there are fewer, the last one counts for the
    // missing ones. `place` is where the first output pixel lies in the coordinates of the mask.
    template <class Sample>
    void Apply(const Rows<const Sample>& in, int32_t firstRow, const Rows<Sample>& out,
               PixelPlace place) const;

 private:
    // 1 for each pixel that counts as red, row by row.
    template <class Sample>
    std::vector<uint8_t> FindRed(const Rows<const Sample>& in) const;

    RedEyeSettings m_settings;
    LayerMask m_mask;
    std::shared_ptr<const IcmTransform> m_toSrgb;
};

}  // namespace qm
