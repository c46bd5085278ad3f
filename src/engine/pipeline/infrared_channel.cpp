/*
 * Delivers the infrared plane of a job's picture as rows of 16-bit grey, cut and scaled to the
 * output size. `Start` has to succeed before any rows are read, because it fills `m_rows`, which
 * `ReadRows` uses without a check. `ReadInfraredPlane` drives the same channel from top to bottom,
 * but sends the rows through a gamma table into spooled rows of 8 or 16 bits.
 */
#include "engine/pipeline/infrared_channel.h"

#include <algorithm>

#include "engine/formats/infrared_reader.h"
#include "engine/frames/image_job.h"
#include "engine/image/progress.h"
#include "engine/tone/channel_tables.h"
#include "engine/tone/gamma_tables.h"

namespace qm {
namespace {

constexpr int kReadingText = 16052;
constexpr int64_t kReaderBufferBytes = 100'000;
constexpr int32_t kRowsTogether = 100;
// One table entry for each value that a 16-bit sample can have.
constexpr int32_t kLevels = 65536;

}  // namespace

InfraredChannel::InfraredChannel(const ImageJob& job)
    : m_job(job),
      m_format{job.outputWidth, job.outputHeight, PixelKind::Grey, 16},
      m_pictures({job.outputWidth, job.outputHeight}, 1, {}) {}

ImageError InfraredChannel::Start() {
    auto reader = std::make_unique<InfraredReader>(m_job.source.path);
    if (!reader->IsOpen()) return kImageFileDeleted;
    reader->SetOutputBits(16);
    if (reader->ReadImageInfo(nullptr) != kNoImageError ||
        reader->StartRows(kReaderBufferBytes) != kNoImageError) {
        return kImageFileError;
    }
    // The reader is handed over only after its rows have started, so after an error `m_rows` stays
    // empty.
    m_rows.emplace(m_job, std::move(reader), m_job.source.area, std::vector<int>{0});
    return kNoImageError;
}

ImageError InfraredChannel::ReadRows(int32_t count, RowBlock& rows) {
    // Asking past the end is allowed. With a height of 250, requests for 100 rows give 100, 100
    // and 50, then 0 rows without an error.
    count = std::min(count, m_format.height - m_rowsRead);
    if (count <= 0) {
        rows.Shorten(0);
        return kNoImageError;
    }
    const ImageError error = m_rows->Read(count, rows);
    if (error == kNoImageError) m_rowsRead += rows.Count();
    return error;
}

std::string InfraredChannel::Read(int32_t count, RowBlock& rows) {
    const ImageError error = ReadRows(count, rows);
    return error == kNoImageError ? std::string() : GetImageErrorText(m_job.source.path, error);
}

ImageError ReadInfraredPlane(const ImageJob& job, const PassProgress& progress,
                             std::optional<SpooledRows>& plane) {
    SetProgressMessage(kReadingText);
    const bool isDeep = job.frame.bitsPerChannel == 16;
    InfraredChannel channel(job);
    if (const ImageError error = channel.Start(); error != kNoImageError) return error;
    plane = SpooledRows::Create(job.outputWidth, job.outputHeight, 1, isDeep ? 2 : 1,
                                job.temporaryFolder);
    if (!plane) return kOutOfMemoryError;

    const double gamma = job.settings.internalNegative ? job.settings.specialIPLXIRGammaNegative
                                                       : job.settings.specialIPLXIRGammaPositive;
    std::vector<uint16_t> table(kLevels);
    // A gamma of zero or less in the settings counts as 1.
    BuildGammaTable(table, kLevels, gamma > 0 ? gamma : 1);
    std::vector<uint8_t> narrowTable(kLevels);
    // Rounds to the nearest of 256 levels: 65535 becomes 255 and 32768, at 127.502, becomes 128.
    std::ranges::transform(table, narrowTable.begin(), [](uint16_t level) {
        return static_cast<uint8_t>(level * 255.0 / (kLevels - 1) + 0.5);
    });

    RowBlock rows;
    for (int32_t row = 0; row < job.outputHeight; row += rows.Count()) {
        if (const ImageError error = channel.ReadRows(kRowsTogether, rows); error != kNoImageError)
            return error;
        // The loop advances by the rows it got, so an empty block before the last row would keep
        // it running forever.
        if (rows.Count() == 0) return kImageFileError;
        const Rows<const uint16_t> linear = std::as_const(rows).As<uint16_t>();
        if (isDeep) {
            ApplyChannelTables<uint16_t, uint16_t>({&table, 1}, linear,
                                                   plane->Strip<uint16_t>(row, rows.Count()));
        } else {
            ApplyChannelTables<uint16_t, uint8_t>({&narrowTable, 1}, linear,
                                                  plane->Strip<uint8_t>(row, rows.Count()));
        }
        if (!progress.Step(row, job.outputHeight)) return kImageCancelled;
    }
    return kNoImageError;
}

}  // namespace qm
