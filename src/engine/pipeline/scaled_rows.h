// `ScaledRows` reads the area of a picture file that a job asks for and scales it to the job's
// output size; tones and colours are still those of the file. The final image and the acquisition
// of previews begin with it.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "engine/image/image_error.h"
#include "engine/image/image_info.h"
#include "engine/image/row_block.h"
#include "engine/pipeline/source_rows.h"
#include "engine/pipeline/strip_resampler.h"

namespace qm {

class ImageReader;
struct ImageJob;

// The picture of a job with its rows started.
struct JobPicture {
    std::unique_ptr<ImageReader> reader;  // null after an error
    ImageInfo info;                       // of the picture as it is read
    ImageError error = kNoImageError;
};
// `readsDeep`: deep pictures deliver 16 bits a sample. `smallestSide`, where it isn't 0, lets a
// JPEG be decoded at a lower scale that has at least so many pixels along its longer side.
JobPicture OpenJobPicture(const ImageJob& job, bool readsDeep, int32_t smallestSide = 0);

class ScaledRows {
 public:
    // `prepare` is called with rows of 8-bit samples before they are scaled; it may be empty.
    ScaledRows(const ImageJob& job, std::unique_ptr<ImageReader> reader, const RECT& area,
               std::vector<int> channels, std::function<void(const Rows<uint8_t>&)> prepare = {});

    int SampleBytes() const { return m_resampler16 ? 2 : 1; }
    // The next rows, at most so many.
    ImageError Read(int32_t count, RowBlock& rows);

 private:
    const int32_t m_width;
    const int32_t m_height;
    const int32_t m_planes;
    std::function<void(const Rows<uint8_t>&)> m_prepare;
    std::optional<StripResampler<uint8_t>> m_resampler8;
    std::optional<StripResampler<uint16_t>> m_resampler16;
    std::unique_ptr<SourceRows> m_source;
    int32_t m_rowsRead = 0;
};

}  // namespace qm
