// `SharpenStage` sharpens finished rows by unsharp masking, or smooths their grain, as the frame's
// sharpening mode says. The final image and the previews use it.
#pragma once

#include <cstdint>

#include "engine/image/rows.h"
#include "engine/sharpen/sharpen_settings.h"

namespace qm {

class SharpenStage {
 public:
    // Lab pictures are sharpened plane by plane, and their grain stays.
    explicit SharpenStage(const SharpenSettings& settings, bool isLab = false);

    // True when rows would come out unchanged.
    bool IsNeutral() const { return m_contextRows == 0; }
    int ContextRows() const { return m_contextRows; }

    // Filters the rows of `in` from `firstRow` on into `out`, which lies elsewhere. Rows have 1 or
    // 3 planes. `in` holds `ContextRows()` more rows on both sides; a row with fewer is one at the
    // upper or lower border of the image and is copied.
    template <class Sample>
    void Apply(const Rows<const Sample>& in, int32_t firstRow, const Rows<Sample>& out) const;

 private:
    SharpenSettings m_settings;
    bool m_isLab;
    int m_contextRows;
};

}  // namespace qm
