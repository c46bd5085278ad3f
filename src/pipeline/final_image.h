// `FinalImage` makes the finished rows of one image, top to bottom, as the host, files and the
// printer get them, but for mirroring and turning. Everyone who delivers or previews an image pulls
// its rows from here.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "pipeline/descreened_rows.h"
#include "pipeline/finished_rows.h"
#include "pipeline/pixel_corrections.h"
#include "pipeline/row_window.h"
#include "pipeline/spooled_rows.h"
#include "sharpen/sharpen_stage.h"

namespace qm {

FinalImageFormat GetFinalImageFormat(const ImageJob& job);

class FinalImage : public FinishedRows {
 public:
    // The job must live as long as the image.
    explicit FinalImage(const ImageJob& job);
    ~FinalImage() override;

    // Opens the picture. Answers why the image can't be made, as a text for the person; empty: rows
    // can be read.
    std::string Start();

    const FinalImageFormat& Format() const override { return m_format; }
    std::string Read(int32_t count, RowBlock& rows) override;
    int32_t RowsRead() const { return m_rowsRead; }

    const ProgressImage& Pictures() const override { return m_pictures; }

 private:
    class OutputColors;

    int RunPasses();
    int ReadSource(int32_t count, RowBlock& rows);
    // These answer an ImageError. Rows pass them in this order, Lab images `Finish` before
    // `Sharpen`.
    int ReadCorrected(int32_t count, RowBlock& rows);
    int Sharpen(int32_t count, RowBlock& rows, const std::function<int(RowBlock&)>& read);
    int Finish(RowBlock& rows);
    void PackLines(RowBlock& rows) const;

    const ImageJob& m_job;
    FinalImageFormat m_format;
    DescreenedRows m_source;
    // The whole image, when a correction needs all of it before the first row is finished.
    std::optional<SpooledRows> m_spooled;
    int32_t m_spooledRowsRead = 0;
    ProgressImage m_pictures;
    std::optional<PixelCorrections> m_corrections;
    std::unique_ptr<OutputColors> m_outputColors;
    SharpenStage m_sharpen;
    RowWindow m_window;
    RowBlock m_converted;
    int32_t m_rowsFinished = 0;
    int32_t m_rowsRead = 0;
};

// Why settings of this job can't be carried out, as a text; empty when they can.
std::string FindOutputObstacle(const ImageJob& job);

}  // namespace qm
