/*
 * Pulls rows on demand through a chain: `Read` asks `ReadQuiet`, which asks `ReadDeveloped`, which
 * takes scaled rows from `m_source`; tone conversion comes last. `Start` must succeed before the
 * first `Read`, because it creates the source and settles the path. `m_develops` decides whether
 * the tone tables act before the scaled rows arrive or only after the camera matrix.
 */
#include "engine/pipeline/image_rows.h"

#include <algorithm>
#include <atomic>

#include "engine/base/math/table_math.h"
#include "engine/base/threads/parallel.h"
#include "engine/formats/image_reader.h"
#include "engine/raw/camera_color.h"

namespace qm {
namespace {

// Readers deliver deep pictures with 8 bits only after a curve of their own, which the tables undo.
void SetReaderTables(const InputTones& tones, const ImageJob& job, ImageReader& reader) {
    for (size_t plane = 0; plane < tones.Tables().size(); ++plane) {
        const int channel = tones.Channels()[plane];
        std::vector<uint8_t> table = tones.Tables()[plane];
        // Pictures without three channels have their curve under channel 0, whichever channel the
        // tones name.
        const ChannelCurve& curve =
            reader.GetChannelCurve(job.source.info.info.channels == 3 ? channel : 0);
        // Only a 16-bit curve is composed into the table, through its inverse over 65536 values;
        // otherwise the table goes to the reader unchanged.
        if (curve.bits == 16) {
            std::vector<uint8_t> composed(table.size());
            ComposeByteWithInverse16(composed, table, curve.values, 65536);
            table = std::move(composed);
        }
        reader.SetChannelTable(std::move(table), channel);
    }
}

}  // namespace

ImageRows::ImageRows(const ImageJob& job) : m_job(job) {}

ImageRows::~ImageRows() = default;

ImageError ImageRows::Start() {
    const JobSource& source = m_job.source;
    // The tones come first, since the choices below ask them whether they convert deep samples.
    m_tones.emplace(m_job);
    // Unprocessed grey is that of the camera.
    m_develops =
        source.cameraColor && (m_tones->ConvertsDeepSamples() || m_job.frame.bitsPerChannel < 16);
    const bool readsDeep =
        m_develops || m_tones->ConvertsDeepSamples() || m_job.frame.bitsPerChannel == 16;
    JobPicture picture = OpenJobPicture(m_job, readsDeep);
    if (!picture.reader) return picture.error;

    // Stays empty when the reader gets the tables itself or the rows are developed, so that tables
    // act in one place only.
    std::function<void(const Rows<uint8_t>&)> applyTables;
    if (m_develops) {
        // Tables come after the development.
    } else if (source.isDeep) {
        // This has to happen before the reader is moved into `m_source` below.
        SetReaderTables(*m_tones, m_job, *picture.reader);
    } else {
        applyTables = [this](const Rows<uint8_t>& rows) { m_tones->ApplyTables(rows); };
    }
    // The camera matrix works on three channels, so developing reads all of them even for a grey
    // frame.
    const std::vector<int> channels = m_develops ? std::vector{0, 1, 2} : m_tones->Channels();
    m_source.emplace(m_job, std::move(picture.reader), source.area, channels,
                     std::move(applyTables));

    if (source.isCameraRaw && m_job.purpose != ImagePurpose::Preview &&
        m_source->SampleBytes() == 2 && channels.size() == 3) {
        m_noiseReduction.emplace(NoiseReductionSettings::FromJob(m_job));
        // A neutral stage is dropped again, and `ReadQuiet` then passes rows on without a window.
        if (m_noiseReduction->IsNeutral()) {
            m_noiseReduction.reset();
        } else {
            m_noiseWindow.emplace(m_noiseReduction->ContextRows(), m_job.outputHeight);
        }
    }
    return kNoImageError;
}

ImageError ImageRows::ReadDeveloped(int32_t count, RowBlock& rows) {
    const ImageError error = m_source->Read(count, rows);
    if (error != kNoImageError || !m_develops) return error;
    const Rows<uint16_t> samples = rows.As<uint16_t>();
    // The matrix is applied in place, and each strip touches only its own rows, so strips can run
    // in parallel.
    ParallelRows(samples.count, [&](int64_t first, int64_t last) {
        const Rows<uint16_t> part =
            samples.Part(static_cast<int32_t>(first), static_cast<int32_t>(last - first));
        ApplyCameraMatrixLine16(*m_job.source.cameraColor, part, part);
    });
    return kNoImageError;
}

ImageError ImageRows::ReadQuiet(int32_t count, RowBlock& rows) {
    if (!m_noiseReduction) return ReadDeveloped(count, rows);
    // The stage needs neighbouring rows as context, so one turn may not make `count` rows ready.
    // `rows` serves as the input buffer here, and the source can run ahead of `m_rowsRead`.
    while (m_noiseWindow->ReadyRows() < count) {
        if (const ImageError error = ReadDeveloped(count, rows); error != kNoImageError)
            return error;
        m_noiseWindow->Add(rows);
    }
    RowBlock& all = m_noiseWindow->All();
    // Only now can `rows` be reshaped for the result, as its last input has gone into the window.
    rows.Reset(all.Width(), count, all.Planes(), all.SampleBytes());
    if (!m_noiseReduction->Apply(all.As<uint16_t>(), m_noiseWindow->NextRow(),
                                 rows.As<uint16_t>())) {
        return kImageConversionFailed;
    }
    // The window moves on only after `Apply`, which still needs `NextRow` to point at the first
    // row of this block.
    m_noiseWindow->Advance(count);
    return kNoImageError;
}

ImageError ImageRows::Read(int32_t count, RowBlock& rows) {
    // With a height of 100 and 96 rows read, a request for 16 gives 4. At the end, or for a count
    // of zero or less, the caller gets an empty block and no error.
    count = std::min(count, m_job.outputHeight - m_rowsRead);
    if (count <= 0) {
        rows.Reset(m_job.outputWidth, 0, Planes(), SampleBytes());
        return kNoImageError;
    }
    const bool converts = m_develops || m_tones->Converts();
    // Without a conversion the rows land straight in the caller's block, and `m_scaled` stays
    // unused.
    RowBlock& scaled = converts ? m_scaled : rows;
    if (const ImageError error = ReadQuiet(count, scaled); error != kNoImageError) return error;
    m_rowsRead += count;
    if (!converts) return kNoImageError;

    // The smaller sample size wins: 16-bit rows shrink for an 8-bit frame, but 8-bit rows are
    // never widened here. That leaves just the three pairings below.
    rows.Reset(scaled.Width(), count, Planes(), std::min(scaled.SampleBytes(), SampleBytes()));
    // Strips on several threads may clear this flag; none sets it again, so one failure fails the
    // whole block.
    std::atomic<bool> isDone = true;
    const auto convert = [&]<class In, class Out>(const Rows<In>& in, const Rows<Out>& out) {
        ParallelRows(count, [&](int64_t first, int64_t last) {
            const auto number = static_cast<int32_t>(last - first);
            const auto top = static_cast<int32_t>(first);
            const Rows<const In> from = in.Part(top, number);
            const Rows<Out> to = out.Part(top, number);
            if (!(m_develops ? m_tones->ApplyAll<In, Out>(from, to)
                             : m_tones->Convert<In, Out>(from, to)))
                isDone = false;
        });
    };
    if (scaled.SampleBytes() == 1) {
        convert(scaled.As<uint8_t>(), rows.As<uint8_t>());
    } else if (rows.SampleBytes() == 1) {
        convert(scaled.As<uint16_t>(), rows.As<uint8_t>());
    } else {
        convert(scaled.As<uint16_t>(), rows.As<uint16_t>());
    }
    return isDone ? kNoImageError : kImageConversionFailed;
}

}  // namespace qm
