// `FinalImage` makes the finished rows of one image, top to bottom, as the host, files and the
// printer get them, but for mirroring and turning. Everyone who delivers or previews an image pulls
// its rows from here.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/image/finished_rows.h"
#include "engine/image/image_error.h"
#include "engine/image/row_window.h"
#include "engine/image/spooled_rows.h"
#include "engine/pipeline/descreened_rows.h"
#include "engine/pipeline/pixel_corrections.h"
#include "engine/pipeline/retouch_pass.h"
#include "engine/sharpen/sharpen_stage.h"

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

    // Rows pass these in this order, Lab images `Finish` before `Sharpen`.
    ImageError ReadCorrected(int32_t count, RowBlock& rows);
    ImageError Sharpen(int32_t count, RowBlock& rows,
                       const std::function<ImageError(RowBlock&)>& read);
    ImageError Finish(RowBlock& rows);
    void PackLines(RowBlock& rows) const;

    // The selective corrections, a part of `Finish`.
    void CorrectColors(int32_t firstRow, RowBlock& rows) const;
    std::string ReduceCleanedImage();
    // Corrections that need the whole image see it with all colours corrected, not yet sharpened.
    ImageError RunPasses();
    ImageError ReadSpooled(int32_t count, RowBlock& rows);
    // Red eyes alone only need the rows with their marks at once.
    ImageError ReadWithoutRedEyes(int32_t count, RowBlock& rows);
    ImageError ReadRedEyeBand();
    ImageError ReadWithColors(int32_t count, RowBlock& rows);

    const ImageJob& m_job;
    // What the rows are made of before `RunPasses`: larger than the image where that descreens.
    const ImageJob m_scanJob;
    FinalImageFormat m_format;
    DescreenedRows m_source;
    // What `RunPasses` has made, when there was something to do for it.
    std::optional<SpooledRows> m_spooled;
    int32_t m_spooledRowsRead = 0;
    // For images that need nothing else of all this.
    std::optional<RowRange> m_redEyeRows;
    RowBlock m_redEyeBand;  // these rows, corrected
    int32_t m_rowsWithColors = 0;
    int32_t m_retouchedRowsRead = 0;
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
