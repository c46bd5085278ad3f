// `ImageRows` is the first half of an image's road: it reads the frame's area of the picture file,
// scales it to the output size, and brings tones and input colours to the working space. What comes
// out is RGB or grey at the frame's own number of bits; 1-bit images are still grey here.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "pipeline/image_job.h"
#include "pipeline/row_block.h"
#include "pipeline/row_window.h"
#include "pipeline/source_rows.h"
#include "pipeline/strip_resampler.h"
#include "sharpen/noise_reduction_stage.h"
#include "tone/tone_chain.h"

namespace qm {

class ImageReader;
struct ToneContext;

// Texts that say why an image can't be made.
enum ImageError : int {
    kNoImageError = 0,
    kOutOfMemoryError = 119,
    kImageFileError = 142,
    kCannotOpenImageFile = 143,
    kImageFileDeleted = 144,
    kImageConversionFailed = 60102,
    kImageCancelled = 60103,
};

class ImageRows {
 public:
    explicit ImageRows(const ImageJob& job);
    ~ImageRows();

    // Opens the picture file. Answers an ImageError.
    int Start();

    int32_t Width() const { return m_job.outputWidth; }
    int32_t Height() const { return m_job.outputHeight; }
    int32_t Planes() const { return m_isGrey ? 1 : 3; }
    int SampleBytes() const { return m_outputBits == 16 ? 2 : 1; }

    // Reads the next rows, at most so many; none at the end. Answers an ImageError.
    int Read(int32_t count, RowBlock& rows);

 private:
    std::unique_ptr<ImageReader> OpenReader(int& error) const;
    void BuildSourceTables(ImageReader& reader, const ToneContext& context);
    void ApplySourceTables(RowBlock& rows) const;
    int ReadScaled(int32_t count, RowBlock& rows);
    int ReadQuiet(int32_t count, RowBlock& rows);
    void MakeGrey(const RowBlock& color, RowBlock& grey) const;

    ImageJob m_job;  // its frame is changed to how the picture is read
    const bool m_isGrey;
    const int m_outputBits;
    bool m_greyFromColor = false;
    std::optional<ToneChain> m_deepTones;
    std::vector<int> m_channels;
    std::vector<std::vector<uint8_t>> m_tables;  // for 8-bit samples of each plane

    std::unique_ptr<SourceRows> m_source;
    std::optional<StripResampler<uint8_t>> m_resampler8;
    std::optional<StripResampler<uint16_t>> m_resampler16;
    int32_t m_rowsScaled = 0;
    // Camera raw pictures only.
    std::optional<NoiseReductionStage> m_noiseReduction;
    std::optional<RowWindow> m_noiseWindow;
    int32_t m_rowsRead = 0;
    RowBlock m_scaled;
};

}  // namespace qm
