#include "engine/pipeline/descreened_rows.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/base/threads/parallel.h"
#include "engine/sharpen/sharpen_settings.h"

namespace qm {
namespace {

bool Descreens(const ImageJob& job) {
    if (job.frame.bitsPerChannel == 1) return false;
    const SharpenMode mode = SharpenSettings::FromJob(job).mode;
    return mode == SharpenMode::Descreen || mode == SharpenMode::UsmDescreen;
}

ImageJob MakeSourceJob(const ImageJob& job) {
    ImageJob source = job;
    if (Descreens(job)) {
        source.outputWidth *= 2;
        source.outputHeight *= 2;
    }
    return source;
}

// Each sample becomes the mean of a square of four.
template <class Sample>
void ReduceRows2x2(const Rows<const Sample>& in, const Rows<Sample>& out) {
    for (int32_t y = 0; y < out.count; ++y) {
        for (int plane = 0; plane < out.planes; ++plane) {
            const Sample* const upper = in.Row(2 * y, plane);
            const Sample* const lower = in.Row(2 * y + 1, plane);
            Sample* const to = out.Row(y, plane);
            for (int32_t x = 0; x < out.width; ++x) {
                const int sum = upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1];
                to[x] = static_cast<Sample>(sum >> 2);
            }
        }
    }
}

// Blends each row with the one below it, and each sample with the one to its right. `in` has one
// row more than `out`.
template <class Sample>
void SmoothRows(const Rows<const Sample>& in, const Rows<Sample>& out) {
    const int32_t last = out.width - 1;
    for (int32_t y = 0; y < out.count; ++y) {
        for (int plane = 0; plane < out.planes; ++plane) {
            const Sample* const row = in.Row(y, plane);
            const Sample* const next = in.Row(y + 1, plane);
            Sample* const to = out.Row(y, plane);
            for (int32_t x = 0; x < last; ++x)
                to[x] = static_cast<Sample>((row[x] + row[x + 1] + next[x] + next[x + 1]) >> 2);
            to[last] = last > 0 ? to[last - 1] : row[0];
        }
    }
}

void CopyRows(const RowBlock& from, int32_t firstFrom, int32_t count, RowBlock& to,
              int32_t firstTo) {
    std::memcpy(to.Data() + to.RowBytes() * firstTo, from.Data() + from.RowBytes() * firstFrom,
                from.RowBytes() * count);
}

// Calls `body(in, out)` with both blocks as rows of their kind of samples.
template <class Body>
void WithSamples(const RowBlock& in, RowBlock& out, const Body& body) {
    if (in.SampleBytes() == 2) {
        body(in.As<uint16_t>(), out.As<uint16_t>());
    } else {
        body(in.As<uint8_t>(), out.As<uint8_t>());
    }
}

}  // namespace

DescreenedRows::DescreenedRows(const ImageJob& job)
    : m_job(job),
      m_descreens(Descreens(job)),
      m_sourceJob(MakeSourceJob(job)),
      m_source(m_sourceJob) {}

// Puts so many rows behind the one that is left over.
ImageError DescreenedRows::ReadReduced(int32_t count) {
    const int32_t kept = std::min(m_reduced.Count(), 1);
    RowBlock reduced;
    reduced.Reset(Width(), kept + count, Planes(), SampleBytes());
    if (kept > 0) CopyRows(m_reduced, m_reduced.Count() - 1, 1, reduced, 0);
    if (const ImageError error = m_source.Read(2 * count, m_oversampled); error != kNoImageError)
        return error;
    WithSamples(m_oversampled, reduced, [&](const auto& in, const auto& out) {
        ParallelRows(
            count,
            [&](int64_t first, int64_t last) {
                const auto top = static_cast<int32_t>(first);
                const auto number = static_cast<int32_t>(last - first);
                ReduceRows2x2(in.Part(2 * top, 2 * number), out.Part(kept + top, number));
            },
            4);
    });
    m_reduced = std::move(reduced);
    return kNoImageError;
}

ImageError DescreenedRows::Read(int32_t count, RowBlock& rows) {
    if (!m_descreens) return m_source.Read(count, rows);
    count = std::clamp(count, 0, Height() - m_rowsRead);
    rows.Reset(Width(), count, Planes(), SampleBytes());
    if (count == 0) return kNoImageError;

    const int32_t reducedRows = m_rowsRead == 0 ? 0 : m_rowsRead + 1;
    const int32_t end = m_rowsRead + count;
    const ImageError error = ReadReduced(std::min(end + 1, Height()) - reducedRows);
    if (error != kNoImageError) return error;

    // The last row of the image has none below it.
    const int32_t smoothed = end == Height() ? count - 1 : count;
    WithSamples(m_reduced, rows, [&](const auto& in, const auto& out) {
        ParallelRows(
            smoothed,
            [&](int64_t first, int64_t last) {
                const auto top = static_cast<int32_t>(first);
                const auto number = static_cast<int32_t>(last - first);
                SmoothRows(in.Part(top, number + 1), out.Part(top, number));
            },
            4);
    });
    if (smoothed < count) {
        if (smoothed > 0) {
            CopyRows(rows, smoothed - 1, 1, rows, smoothed);
        } else {
            CopyRows(m_last.Count() > 0 ? m_last : m_reduced, 0, 1, rows, 0);
        }
    }
    m_last.Reset(Width(), 1, Planes(), SampleBytes());
    CopyRows(rows, count - 1, 1, m_last, 0);
    m_rowsRead = end;
    return kNoImageError;
}

}  // namespace qm
