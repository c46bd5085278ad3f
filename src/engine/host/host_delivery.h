// Hands one finished image to the host: first its description, then band after band, mirrored and
// turned as the person wants it.
#pragma once

#include <optional>
#include <string>

#include "engine/image/progress.h"
#include "engine/session/acquire_record.h"
#include "engine/session/frame_output.h"

namespace qm {

class HostDelivery {
 public:
    // Bytes of a band; hosts count on it.
    static constexpr int64_t kBandBytes = 1'000'000;

    HostDelivery(const FrameSettings& frame, int index, int count);

    // Opens the picture and describes the image in the record. Answers a text when that fails.
    std::string Start(AcquireRecord& record);

    // Puts the next band into the record; none when all were delivered or the person stopped it,
    // which `IsProgressAborted` tells. Answers a text when it failed.
    std::string Continue(AcquireRecord& record);

    const std::vector<uint8_t>& Profile() const { return m_output.Profile(); }
    double Gamma() const { return m_output.Gamma(); }
    const ImageJob& Job() const { return m_output.Job(); }

 private:
    void PlaceBand(AcquireRecord& record, int32_t firstRow);

    FrameOutput m_output;
    // Straightens the frame. Without it bands are turned one by one.
    std::optional<TurnedRows> m_turned;
    Orientation m_orientation;
    FinalImageFormat m_format;  // of the rows as they are read
    int32_t m_rowsDelivered = 0;
    bool m_interleaves = false;
    RowBlock m_rows;
    RowBlock m_band;
    std::optional<ProgressScope> m_progress;  // from the start to the last band
};

}  // namespace qm
