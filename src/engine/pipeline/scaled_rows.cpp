#include "engine/pipeline/scaled_rows.h"

#include <algorithm>

#include "engine/base/threads/parallel.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/reader_colors.h"
#include "engine/formats/unopened_file.h"
#include "engine/frames/image_job.h"
#include "engine/tone/final_tone.h"

namespace qm {
namespace {

constexpr int64_t kReaderBufferBytes = 100'000;

ResampleSizes MakeResampleSizes(const ImageJob& job, const RECT& area, int32_t planes) {
    const bool isPreview = job.purpose == ImagePurpose::Preview;
    ResampleSizes sizes;
    sizes.planes = planes;
    sizes.sourceWidth = area.right - area.left;
    sizes.sourceHeight = area.bottom - area.top;
    sizes.outputWidth = job.outputWidth;
    sizes.outputHeight = job.outputHeight;
    sizes.useKernels = job.settings.generalInterpolation != 0;
    sizes.widthTolerance = isPreview ? 0 : 8;
    return sizes;
}

// Most answers of readers have texts of their own.
ImageError ImageErrorOf(ImageError readResult) {
    return readResult == kNoImageError || readResult == kReadFailed ? kImageFileError : readResult;
}

}  // namespace

JobPicture OpenJobPicture(const ImageJob& job, bool readsDeep, int32_t smallestSide) {
    auto reader = OpenImageFile(job.source.path, smallestSide, job.source.useReducedImage);
    if (!reader || !reader->IsOpen()) return {.error = ExplainUnopenedFile(job.source.path)};
    auto colors = std::make_shared<ReaderColors>(
        MakeReaderColors(job.settings, DescribeTonePicture(job.source)));
    // The road matches the colours itself, after scaling.
    colors->matchLater = true;
    reader->SetColors(std::move(colors));
    reader->AllowDeepSamples();
    reader->SetOutputBits(readsDeep ? 16 : 8);
    ImageFileInfo info;
    ImageError result = reader->ReadImageInfo(&info);
    if (result == kNoImageError) result = reader->StartRows(kReaderBufferBytes);
    if (result != kNoImageError) return {.error = ImageErrorOf(result)};
    // Another file has taken its place, and the job's tables are for the samples of the old one.
    if (reader->HasDeepSamples() != job.source.isDeep) return {.error = kImageFileError};
    return {std::move(reader), info.info};
}

ScaledRows::ScaledRows(const ImageJob& job, std::unique_ptr<ImageReader> reader, const RECT& area,
                       std::vector<int> channels, std::function<void(const Rows<uint8_t>&)> prepare)
    : m_width(job.outputWidth),
      m_height(job.outputHeight),
      m_planes(static_cast<int32_t>(channels.size())),
      m_prepare(std::move(prepare)) {
    const ResampleSizes sizes = MakeResampleSizes(job, area, m_planes);
    if (reader->SampleBytes() == 2) {
        m_resampler16.emplace(sizes);
    } else {
        m_resampler8.emplace(sizes);
    }
    m_source = std::make_unique<SourceRows>(std::move(reader), area, std::move(channels));
}

ImageError ScaledRows::Read(int32_t count, RowBlock& rows) {
    count = std::min(count, m_height - m_rowsRead);
    const auto read = [&](auto& resampler, auto sample) {
        using Sample = decltype(sample);
        while (resampler.AddedRows() < resampler.SourceRowsNeeded(m_rowsRead + count)) {
            ImageError error = kNoImageError;
            std::unique_ptr<RowBlock> block = m_source->Next(error);
            if (!block) return ImageErrorOf(error);
            const Rows<Sample> added = block->As<Sample>();
            if constexpr (sizeof(Sample) == 1) {
                if (m_prepare) {
                    const auto prepare = [&](int64_t first, int64_t last) {
                        m_prepare(added.Part(static_cast<int32_t>(first),
                                             static_cast<int32_t>(last - first)));
                    };
                    ParallelRows(added.count, prepare, 16);
                }
            }
            resampler.AddRows(added);
            m_source->Recycle(std::move(block));
        }
        rows.Reset(m_width, count, m_planes, sizeof(Sample));
        resampler.TakeRows(rows.As<Sample>());
        m_rowsRead += count;
        return kNoImageError;
    };
    return m_resampler16 ? read(*m_resampler16, uint16_t{}) : read(*m_resampler8, uint8_t{});
}

}  // namespace qm
