// `DescreenedRows` are the rows of `ImageRows`, without the halftone screen of a printed original
// where the frame asks for that: the picture is then read at twice the output size and smoothed on
// its way down. The final image begins with it.
#pragma once

#include "engine/image/image_error.h"
#include "engine/pipeline/image_rows.h"

namespace qm {

class DescreenedRows {
 public:
    // The job must live as long as this.
    explicit DescreenedRows(const ImageJob& job);

    // Opens the picture file.
    ImageError Start() { return m_source.Start(); }

    int32_t Width() const { return m_job.outputWidth; }
    int32_t Height() const { return m_job.outputHeight; }
    int32_t Planes() const { return m_source.Planes(); }
    int SampleBytes() const { return m_source.SampleBytes(); }

    // Reads the next rows, at most so many; none at the end.
    ImageError Read(int32_t count, RowBlock& rows);

 private:
    ImageError ReadReduced(int32_t count);

    const ImageJob& m_job;
    const bool m_descreens;
    const ImageJob m_sourceJob;
    ImageRows m_source;
    RowBlock m_oversampled;
    // Rows at output size that aren't smoothed yet. The first of them was the last of the call
    // before.
    RowBlock m_reduced;
    RowBlock m_last;  // the last finished row
    int32_t m_rowsRead = 0;
};

}  // namespace qm
