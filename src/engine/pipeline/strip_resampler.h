// Scales an image while it is read, strip by strip, so that it never exists at source size in
// memory. `ScaledRows` adds the rows of the frame's area in order and takes output rows as soon as
// they are there; rows that later output rows need are kept.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/image/resample_kernel.h"
#include "engine/image/rows.h"

namespace qm {

struct ResampleSizes {
    int32_t planes = 1;
    int32_t sourceWidth = 0;
    int32_t sourceHeight = 0;
    int32_t outputWidth = 0;
    int32_t outputHeight = 0;
    // Sinc and cubic kernels instead of linear interpolation.
    bool useKernels = true;
    // Without kernels, a source up to so many pixels wider than the output is cropped, not scaled.
    int32_t widthTolerance = 0;
};

// Sample is uint8_t or uint16_t.
template <class Sample>
class StripResampler {
 public:
    explicit StripResampler(const ResampleSizes& sizes);

    // Source rows that must have been added before so many output rows can have been taken.
    int32_t SourceRowsNeeded(int32_t outputRows) const;
    int32_t AddedRows() const { return m_added; }
    int32_t TakenRows() const { return m_taken; }

    void AddRows(const Rows<const Sample>& rows);
    // Fills `rows` with the next output rows.
    void TakeRows(const Rows<Sample>& rows);

 private:
    void ScaleWidth(const Rows<const Sample>& source, const Rows<Sample>& output) const;
    void ScaleHeight(int32_t outputRow, const Rows<Sample>& output) const;
    int32_t FirstSourceRow(int32_t outputRow) const;
    int32_t LastSourceRow(int32_t outputRow) const;
    // Rows that are scaled to the output width, with their planes one behind the other.
    const Sample* KeptRow(int32_t sourceRow, int32_t plane) const;

    ResampleSizes m_sizes;
    double m_rowRatio;  // source rows for each output row
    std::optional<ResampleKernel> m_horizontal;
    std::optional<ResampleKernel> m_vertical;
    std::vector<Sample> m_kept;
    int32_t m_firstKept = 0;  // source row at the start of m_kept
    int32_t m_added = 0;
    int32_t m_taken = 0;
};

}  // namespace qm
