// The infrared channel of a job's picture at the size of its image. It is cut and scaled as the
// visible picture is, but keeps its linear tones.
#pragma once

#include <optional>

#include "engine/image/finished_rows.h"
#include "engine/image/spooled_rows.h"
#include "engine/pipeline/scaled_rows.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

// For writers, which put it beside the picture.
class InfraredChannel : public FinishedRows {
 public:
    // The job must live as long as this.
    explicit InfraredChannel(const ImageJob& job);

    // Opens the picture file.
    ImageError Start();
    ImageError ReadRows(int32_t count, RowBlock& rows);

    const FinalImageFormat& Format() const override { return m_format; }
    std::string Read(int32_t count, RowBlock& rows) override;
    const ProgressImage& Pictures() const override { return m_pictures; }

 private:
    const ImageJob& m_job;
    const FinalImageFormat m_format;
    const ProgressImage m_pictures;  // stays empty: the visible picture is shown
    std::optional<ScaledRows> m_rows;
    int32_t m_rowsRead = 0;
};

// For the removal of dust: with the gamma that the preferences have for it, and as many bits as the
// image. Leaves its own message in the progress.
ImageError ReadInfraredPlane(const ImageJob& job, const PassProgress& progress,
                             std::optional<SpooledRows>& plane);

}  // namespace qm
