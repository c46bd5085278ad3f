#include "programs/quillomere/received_image.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "engine/base/math/samples.h"
#include "engine/base/threads/parallel.h"
#include "engine/host/entry_point.h"
#include "engine/host/host_session.h"
#include "engine/image/oriented_rows.h"
#include "engine/pipeline/grey_rows.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kNoMemoryText = 210;
constexpr int kCancelledText = 60103;

PixelKind FindPixelKind(int32_t mode) {
    switch (mode) {
        case kHostBitmap:
            return PixelKind::LineArt;
        case kHostGrey:
        case kHostGrey16:
            return PixelKind::Grey;
        case kHostCmyk:
        case kHostCmyk64:
            return PixelKind::Cmyk;
        case kHostLab:
        case kHostLab48:
            return PixelKind::Lab;
        default:
            return PixelKind::Rgb;
    }
}

template <class Sample>
Rows<const Sample> BandRows(const AcquireRecord& record) {
    constexpr int64_t kBytes = sizeof(Sample);
    const HostRect& band = record.band;
    return {static_cast<const Sample*>(record.data),
            band.right - band.left,
            band.bottom - band.top,
            record.planes,
            static_cast<ptrdiff_t>(record.rowBytes / kBytes),
            static_cast<ptrdiff_t>(record.columnBytes / kBytes),
            static_cast<ptrdiff_t>(record.planeBytes / kBytes)};
}

// In bands the highest value is no ink.
template <class Sample>
void InvertInks(const Rows<Sample>& rows) {
    ParallelRows(rows.count, [&](int64_t first, int64_t last) {
        Sample* const end = rows.Row(static_cast<int32_t>(last));
        for (Sample* sample = rows.Row(static_cast<int32_t>(first)); sample < end; ++sample) {
            *sample = static_cast<Sample>(~*sample);
        }
    });
}

}  // namespace

ReceivedImage::ReceivedImage(std::string temporaryFolder, uint32_t signature)
    : m_temporaryFolder(std::move(temporaryFolder)) {
    m_record.hostSignature = signature;
    m_record.canUseProfiles = 1;
}

ReceivedImage::~ReceivedImage() {
    Finish();
    std::free(m_data);
}

bool ReceivedImage::Finish() {
    if (!std::exchange(m_isStarted, false)) return false;
    Call(kFinishStep);
    return m_record.acquireAgain != 0;
}

int16_t ReceivedImage::Call(HostStep step) {
    int16_t result = kHostDone;
    ENTRYPOINT(step, &m_record, &m_data, &result);
    return result;
}

bool ReceivedImage::Start() {
    m_isStarted = Call(kStartStep) == kHostDone;
    if (!m_isStarted) return false;
    m_format = {m_record.columns, m_record.rows, FindPixelKind(m_record.imageMode), m_record.depth};
    const bool isShown = m_format.kind == PixelKind::Rgb || m_format.kind == PixelKind::Grey;
    m_pictures.emplace(SIZE{m_format.width, m_format.height}, isShown ? m_format.Planes() : 0,
                       Orientation{});
    return true;
}

std::vector<uint8_t> ReceivedImage::Profile() const {
    const auto* const bytes = static_cast<const uint8_t*>(m_record.profile);
    return {bytes, bytes + m_record.profileSize};
}

std::string ReceivedImage::ReceiveBand() {
    if (Call(kContinueStep) == kHostDone && m_record.data) return {};
    const std::string& problem = GetDeliveryProblem();
    return problem.empty() ? LoadString(kCancelledText) : problem;
}

bool ReceivedImage::HoldsNextRows() const {
    const HostRect& band = m_record.band;
    return m_record.data && band.left == 0 && band.right == m_format.width &&
           band.top <= m_rowsRead && m_rowsRead < band.bottom;
}

template <class Sample>
void ReceivedImage::PlaceBand() {
    const HostRect& band = m_record.band;
    const Rows<Sample> place =
        m_whole->Tile<Sample>(band.left, band.top, band.right - band.left, band.bottom - band.top);
    if (m_format.bits != 1) {
        CopyRows(BandRows<Sample>(m_record), place);
        return;
    }
    for (int32_t row = 0; row < place.count; ++row) {
        const auto* const bits =
            static_cast<const uint8_t*>(m_record.data) + row * m_record.rowBytes;
        ExpandBitRow(
            {bits, static_cast<size_t>(m_record.rowBytes)},
            {reinterpret_cast<uint8_t*>(place.Row(row)), static_cast<size_t>(place.width)});
    }
}

std::string ReceivedImage::CollectBands() {
    m_whole = SpooledRows::Create(m_format.width, m_format.height, m_format.Planes(),
                                  m_format.SampleBytes(), m_temporaryFolder);
    if (!m_whole) return LoadString(kNoMemoryText);
    int64_t missing = int64_t{m_format.width} * m_format.height;
    for (;;) {
        if (m_format.bits == 16) {
            PlaceBand<uint16_t>();
        } else {
            PlaceBand<uint8_t>();
        }
        const HostRect& band = m_record.band;
        missing -= int64_t{band.right - band.left} * (band.bottom - band.top);
        if (missing <= 0) return {};
        if (std::string problem = ReceiveBand(); !problem.empty()) return problem;
    }
}

template <class Sample>
void ReceivedImage::TakeRows(int32_t count, RowBlock& rows) {
    const int32_t firstOfBand = m_record.band.top;
    const Rows<const Sample> from =
        m_whole ? m_whole->Strip<Sample>(m_rowsRead, count)
                : BandRows<Sample>(m_record).Part(m_rowsRead - firstOfBand, count);
    rows.Reset(m_format.width, count, m_format.Planes(), sizeof(Sample));
    CopyRows(from, rows.As<Sample>());
    if (m_format.kind == PixelKind::Cmyk) InvertInks(rows.As<Sample>());
}

void ReceivedImage::TakeBitRows(int32_t count, RowBlock& rows) {
    rows.Reset((m_format.width + 7) / 8, count, 1, 1);
    const auto rowBytes = static_cast<ptrdiff_t>(rows.RowBytes());
    if (m_whole) {
        ConvertGreyToBits<uint8_t>(m_whole->Strip<uint8_t>(m_rowsRead, count), rows.Data(),
                                   rowBytes);
        return;
    }
    const auto* from = static_cast<const uint8_t*>(m_record.data) +
                       (m_rowsRead - m_record.band.top) * m_record.rowBytes;
    for (int32_t row = 0; row < count; ++row, from += m_record.rowBytes) {
        std::memcpy(rows.Data() + row * rowBytes, from, static_cast<size_t>(rowBytes));
    }
}

std::string ReceivedImage::Read(int32_t count, RowBlock& rows) {
    rows.Shorten(0);
    if (m_rowsRead == m_format.height) return {};
    if (!m_whole && !HoldsNextRows()) {
        if (std::string problem = ReceiveBand(); !problem.empty()) return problem;
        if (!HoldsNextRows()) {
            if (std::string problem = CollectBands(); !problem.empty()) return problem;
        }
    }
    count = std::min(count, (m_whole ? m_format.height : m_record.band.bottom) - m_rowsRead);
    if (m_format.bits == 1) {
        TakeBitRows(count, rows);
    } else if (m_format.bits == 16) {
        TakeRows<uint16_t>(count, rows);
    } else {
        TakeRows<uint8_t>(count, rows);
    }
    if (m_format.kind == PixelKind::Rgb || m_format.kind == PixelKind::Grey)
        m_pictures->AddRows(m_rowsRead, rows);
    m_rowsRead += count;
    return {};
}

}  // namespace qm
