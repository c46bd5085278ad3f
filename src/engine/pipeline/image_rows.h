// `ImageRows` is the first half of an image's road: it reads the frame's area of the picture file,
// scales it to the output size, and brings tones and input colours to the working space. What comes
// out is RGB or grey at the frame's own number of bits; 1-bit images are still grey here.
#pragma once

#include <optional>

#include "engine/frames/image_job.h"
#include "engine/image/row_block.h"
#include "engine/image/row_window.h"
#include "engine/pipeline/input_tones.h"
#include "engine/pipeline/scaled_rows.h"
#include "engine/sharpen/noise_reduction_stage.h"

namespace qm {

class ImageRows {
 public:
    // The job must live as long as this.
    explicit ImageRows(const ImageJob& job);
    ~ImageRows();

    // Opens the picture file.
    ImageError Start();

    int32_t Width() const { return m_job.outputWidth; }
    int32_t Height() const { return m_job.outputHeight; }
    int32_t Planes() const { return m_job.IsColor() ? 3 : 1; }
    int SampleBytes() const { return m_job.frame.bitsPerChannel == 16 ? 2 : 1; }

    // Reads the next rows, at most so many; none at the end.
    ImageError Read(int32_t count, RowBlock& rows);

 private:
    ImageError ReadDeveloped(int32_t count, RowBlock& rows);
    ImageError ReadQuiet(int32_t count, RowBlock& rows);

    const ImageJob& m_job;
    std::optional<InputTones> m_tones;

    std::optional<ScaledRows> m_source;
    // Camera raw pictures only.
    bool m_develops = false;
    std::optional<NoiseReductionStage> m_noiseReduction;
    std::optional<RowWindow> m_noiseWindow;
    int32_t m_rowsRead = 0;
    RowBlock m_scaled;
};

}  // namespace qm
