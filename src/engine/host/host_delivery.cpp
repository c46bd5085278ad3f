/*
 * Turns the rows of one finished image into bands that the host reads through the acquire record.
 * `Start` settles format and orientation and describes the whole image; each `Continue` then reads
 * some rows, and `PlaceBand` finds where they lie in the turned image and points the record at
 * them. Samples that must be turned or interleaved are rearranged in a second buffer, otherwise
 * the host reads the row buffer itself. Both buffers are used again for the next band, so a band
 * is valid only until the next `Continue`.
 */
#include "engine/host/host_delivery.h"

#include <algorithm>

#include "engine/base/bytes/pstring.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/threads/parallel.h"
#include "engine/image/image_error.h"
#include "engine/image/oriented_rows.h"
#include "engine/session/host_identity.h"

namespace qm {
namespace {

constexpr int kProcessingText = 16028;

HostImageMode FindImageMode(const FinalImageFormat& format) {
    const bool isDeep = format.bits == 16;
    switch (format.kind) {
        case PixelKind::LineArt:
            return kHostBitmap;
        case PixelKind::Grey:
            return isDeep ? kHostGrey16 : kHostGrey;
        case PixelKind::Lab:
            return isDeep ? kHostLab48 : kHostLab;
        case PixelKind::Cmyk:
            return isDeep ? kHostCmyk64 : kHostCmyk;
        case PixelKind::Rgb:
            break;
    }
    return isDeep ? kHostRgb48 : kHostRgb;
}

// Tells the host how the samples of such rows lie in memory.
void SetSpacing(AcquireRecord& record, int32_t width, int32_t count, const FinalImageFormat& format,
                bool isInterleaved) {
    const int32_t planes = format.Planes();
    record.columnBytes = format.SampleBytes();
    // Rows of single bits are rounded up to whole bytes: 10 pixels take 2.
    record.planeBytes =
        format.bits == 1 ? (int64_t{width} + 7) / 8 : int64_t{width} * format.SampleBytes();
    record.rowBytes = record.planeBytes * planes;
    // With one plane, the step to a next plane spans the whole band.
    if (planes == 1) record.planeBytes = record.rowBytes * count;
    // Planar 8-bit RGB, 100 pixels wide, has steps of 1 byte per column, 100 per plane and 300 per
    // row. Interleaved, the plane step becomes 1 and the column step 3, while the row step stays
    // 300.
    if (isInterleaved) {
        record.planeBytes = format.SampleBytes();
        record.columnBytes = record.planeBytes * planes;
    }
}

void DescribeImageToHost(AcquireRecord& record, const FinalImageFormat& format, SIZE size,
                         const FrameSettings& frame) {
    record.imageMode = FindImageMode(format);
    record.rows = size.cy;
    record.columns = size.cx;
    record.depth = format.bits;
    record.planes = format.Planes();
    // The whole number goes into the upper 16 bits, so 300 becomes 19660800.
    record.horizontalResolution = record.verticalResolution = frame.inputResolution << 16;
    const PString<256> name(frame.hasOwnName ? LoadText(frame.outputName) : std::string());
    static_assert(sizeof record.documentName == sizeof name);
    std::copy_n(reinterpret_cast<const uint8_t*>(&name), sizeof name, record.documentName);

    // There are no samples yet, so the band covers no rows.
    record.data = nullptr;
    record.band = {0, 0, 0, size.cx};
    record.firstPlane = 0;
    record.lastPlane = record.planes - 1;
    SetSpacing(record, size.cx, size.cy, format, false);
}

template <class Sample>
void InvertSamples(RowBlock& rows) {
    Sample* const samples = rows.As<Sample>().data;
    ParallelRows(
        int64_t{rows.Width()} * rows.Planes() * rows.Count(),
        [&](int64_t first, int64_t last) {
            // `~` works on a promoted int, so the cast cuts the result back to the sample's width:
            // 0 becomes 255 in 8 bits.
            for (int64_t i = first; i < last; ++i) samples[i] = static_cast<Sample>(~samples[i]);
        },
        1 << 16);
}

template <class Sample>
void TurnBand(const RowBlock& rows, Orientation orientation, bool interleaves, RowBlock& band) {
    const Rows<Sample> out = interleaves ? InterleavedRows(band.As<Sample>().data, band.Width(),
                                                           band.Count(), band.Planes())
                                         : band.As<Sample>();
    TransformImageRows<Sample>(rows.As<Sample>(), out, orientation);
}

}  // namespace

// The orientation is taken from `m_output`, so that member must stay declared before
// `m_orientation`.
HostDelivery::HostDelivery(const FrameSettings& frame, int index, int count)
    : m_output(frame, index, count), m_orientation(m_output.Turn().orientation) {}

std::string HostDelivery::Start(AcquireRecord& record) {
    // Some images are worked on from here on. The level also forgets the wish to stop earlier work.
    m_progress.emplace(kProcessingText);
    if (std::string problem = m_output.Start(); !problem.empty()) return problem;
    m_format = m_output.Image().Format();
    SetProgressDetail(GetColorModeStringId(m_format));
    // Straightened rows arrive already turned. The orientation is cleared, or `PlaceBand` would
    // turn them a second time.
    if (m_output.Turn().Straightens(m_format)) {
        m_turned.emplace(m_output.Image(), m_output.Turn());
        m_format = m_turned->Format();
        m_orientation = {};
    }
    m_interleaves = IsHostPicturePublisher() && m_format.Planes() > 1;
    // The host learns the size after turning, while `m_rowsDelivered` goes on counting rows as
    // they are read.
    const SIZE size = m_orientation.swapAxes ? SIZE{m_format.height, m_format.width}
                                             : SIZE{m_format.width, m_format.height};
    DescribeImageToHost(record, m_format, size, m_output.Job().frame);
    return {};
}

std::string HostDelivery::Continue(AcquireRecord& record) {
    record.data = nullptr;
    // The call after the last band ends here, with no data and the progress closed.
    if (m_rowsDelivered == m_format.height) {
        m_progress.reset();
        return {};
    }
    // An 8-bit RGB row of 3000 pixels has 9000 bytes, which gives 111 rows a band. The lower
    // limits keep a tiny one-bit row from dividing by zero and let a row larger than a band
    // through alone.
    const int64_t rowBytes =
        std::max<int64_t>(1, int64_t{m_format.width} * m_format.Planes() * m_format.bits / 8);
    const auto count = static_cast<int32_t>(std::max<int64_t>(1, kBandBytes / rowBytes));
    FinishedRows& source = m_turned ? static_cast<FinishedRows&>(*m_turned) : m_output.Image();
    if (std::string problem = source.Read(count, m_rows); !problem.empty()) return problem;
    // Asked before the test for missing rows, so that a stop isn't reported as a file error.
    if (IsProgressAborted()) return {};
    if (m_rows.Count() == 0)
        return GetImageErrorReason(kImageFileError);  // the image ended too early

    PlaceBand(record, m_rowsDelivered);
    m_rowsDelivered += m_rows.Count();
    // Straightened images have steps of their own.
    const RowsTurn& turn = m_output.Turn();
    if (!m_turned && StepProgress(m_rowsDelivered, m_format.height, turn.itemIndex, turn.itemCount))
        record.data = nullptr;
    return {};
}

void HostDelivery::PlaceBand(AcquireRecord& record, int32_t firstRow) {
    // Inverts in place, before any turning, so both ways out below deliver inverted samples.
    if (m_format.kind == PixelKind::Cmyk) {
        if (m_format.bits == 16) {
            InvertSamples<uint16_t>(m_rows);
        } else {
            InvertSamples<uint8_t>(m_rows);
        }
    }
    RECT place{0, firstRow, m_format.width, firstRow + m_rows.Count()};
    MirrorRectInBounds(place, {0, 0, m_format.width, m_format.height}, m_orientation);
    // When the axes are swapped, the rows read become columns, so both sizes come from the
    // mirrored place and not from the format.
    const int32_t width = place.right - place.left;
    const int32_t count = place.bottom - place.top;
    record.band = {place.top, place.left, place.bottom, place.right};
    SetSpacing(record, width, count, m_format, m_interleaves);

    if (m_orientation.IsIdentity() && !m_interleaves) {
        record.data = m_rows.Data();
        return;
    }
    // For single bits the block's width counts bytes, while `TransformBitRows` gets the width in
    // pixels.
    m_band.Reset(m_format.bits == 1 ? (width + 7) / 8 : width, count, m_format.Planes(),
                 m_rows.SampleBytes());
    if (m_format.bits == 1) {
        TransformBitRows({std::as_const(m_rows).Data(), m_format.width, m_rows.Count(),
                          static_cast<ptrdiff_t>(m_rows.RowBytes())},
                         {m_band.Data(), width, count, static_cast<ptrdiff_t>(m_band.RowBytes())},
                         m_orientation);
    } else if (m_format.bits == 16) {
        TurnBand<uint16_t>(m_rows, m_orientation, m_interleaves, m_band);
    } else {
        TurnBand<uint8_t>(m_rows, m_orientation, m_interleaves, m_band);
    }
    record.data = m_band.Data();
}

}  // namespace qm
