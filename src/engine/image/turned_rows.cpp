#include "engine/image/turned_rows.h"

#include <algorithm>
#include <cstring>

#include "engine/image/image_error.h"
#include "engine/image/oriented_rows.h"
#include "engine/image/rotated_rows.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kMirroringText = 16016;
constexpr int kRotatingText = 16017;
constexpr int kNothingReadText = 215;

// Rows that are read together on the way into a spool, and how large a strip may be.
constexpr int32_t kSpoolRows = 128;
constexpr int64_t kStripBytes = 8 << 20;
constexpr int32_t kStripStep = 64;  // samples

void ResetRows(RowBlock& rows, const FinalImageFormat& format, int32_t count) {
    rows.Reset(format.RowSamples(), count, format.Planes(), format.SampleBytes());
}

template <class Block>
auto BitRowsOf(Block& rows, const FinalImageFormat& format) {
    using Byte = std::remove_pointer_t<decltype(rows.Data())>;
    return BitRows<Byte>{rows.Data(), format.width, rows.Count(), ptrdiff_t(rows.RowBytes())};
}

// Of the image, or of a small one of it.
SIZE StraightenedSize(SIZE size, const RowsTurn& turn) {
    const double scale =
        double{1} * std::max(size.cx, size.cy) / std::max({turn.box.cx, turn.box.cy, 1});
    const auto side = [=](int32_t pixels) {
        return static_cast<int32_t>(std::clamp(pixels * scale + 0.5, 1.0, 65535.0));
    };
    const SIZE result{side(turn.frame.cx), side(turn.frame.cy)};
    return turn.orientation.swapAxes ? SIZE{result.cy, result.cx} : result;
}

// Frames count anticlockwise on the unmirrored image, so the picture has to be turned the other way
// round to stand upright; a single mirror exchanges both.
float ClockwiseAngle(const RowsTurn& turn) {
    return turn.orientation.mirrorX != turn.orientation.mirrorY ? -turn.fineRotation
                                                                : turn.fineRotation;
}

// Fills `out`, whose first row is `firstRow` of the straightened image.
template <class Sample>
void StraightenRows(const Rows<const Sample>& image, SIZE size, int32_t firstRow,
                    const RowsTurn& turn, const Rows<Sample>& out) {
    const RotatedTile tile{
        .centre = {size.cx / 2, size.cy / 2},
        .offset = {(image.width - size.cx) / 2, (image.count - size.cy) / 2},
        .sourceOrigin = {0, 0},
        .destinationOrigin = {0, firstRow},
        .angle = ClockwiseAngle(turn),
        .aspect = static_cast<float>(turn.orientation.swapAxes ? 1 / turn.aspect : turn.aspect),
    };
    RotateRowsAnyAngle(image, out, tile, {0, firstRow, size.cx, firstRow + out.count});
}

// Width and height of the image that is delivered.
SIZE GetTurnedSize(const FinalImageFormat& format, const RowsTurn& turn) {
    const SIZE size = turn.orientation.swapAxes ? SIZE{format.height, format.width}
                                                : SIZE{format.width, format.height};
    return turn.Straightens(format) ? StraightenedSize(size, turn) : size;
}

}  // namespace

TurnedRows::TurnedRows(FinishedRows& source, const RowsTurn& turn)
    : m_source(source), m_turn(turn), m_oriented(source.Format()), m_format(source.Format()) {
    if (turn.orientation.swapAxes) std::swap(m_oriented.width, m_oriented.height);
    const SIZE size = GetTurnedSize(source.Format(), turn);
    m_format.width = size.cx;
    m_format.height = size.cy;
}

std::string TurnedRows::Read(int32_t count, RowBlock& rows) {
    const bool straightens = m_turn.Straightens(m_format);
    std::string problem = straightens ? ReadStraightened(count, rows) : ReadOriented(count, rows);
    // What was read before the person stopped must not be taken for the end of the image.
    if (IsProgressAborted()) rows.Shorten(0);
    return problem;
}

std::string TurnedRows::ReadSource(int32_t count, RowBlock& rows) {
    const FinalImageFormat& format = m_source.Format();
    count = std::min(count, format.height - m_rowsRead);
    if (count <= 0 || IsProgressAborted()) {
        rows.Shorten(0);
        return {};
    }
    if (std::string problem = m_source.Read(count, rows); !problem.empty()) return problem;
    if (rows.Count() > 0) {
        m_filler.Reset(rows.Width(), 1, rows.Planes(), rows.SampleBytes());
        std::memcpy(m_filler.Data(), rows.Data(), rows.RowBytes());
    } else {
        // Written files always have all the rows that they announce.
        if (m_rowsRead == 0) return LoadString(kNothingReadText);
        ResetRows(rows, format, count);
        for (int32_t row = 0; row < count; ++row) {
            std::memcpy(rows.Data() + row * rows.RowBytes(), m_filler.Data(), rows.RowBytes());
        }
    }
    m_rowsRead += rows.Count();
    StepProgress(m_rowsRead, format.height, m_turn.itemIndex, m_turn.itemCount);
    return {};
}

std::string TurnedRows::SpoolStrips() {
    const FinalImageFormat& format = m_source.Format();
    const int32_t samples = format.RowSamples();
    m_stripWidth = samples;
    if (m_turn.orientation.swapAxes) {
        const int64_t columnBytes = int64_t{format.height} * format.Planes() * format.SampleBytes();
        const int64_t wanted = kStripBytes / columnBytes / kStripStep * kStripStep;
        m_stripWidth = static_cast<int32_t>(
            std::clamp<int64_t>(wanted, std::min(kStripStep, samples), samples));
    }
    const int32_t strips = (samples + m_stripWidth - 1) / m_stripWidth;
    m_strips =
        SpooledRows::Create(m_stripWidth, format.height * strips, format.Planes(),
                            format.SampleBytes(), m_turn.temporaryFolder, m_turn.memoryBudget);
    if (!m_strips) return GetImageErrorReason(kReadDiskFull);  // a spool, since memory is short

    RowBlock rows;
    while (m_rowsRead < format.height && !IsProgressAborted()) {
        const int32_t firstRow = m_rowsRead;
        if (std::string problem = ReadSource(kSpoolRows, rows); !problem.empty()) return problem;
        const auto copy = [&]<class Sample>(Rows<const Sample> from) {
            for (int32_t strip = 0; strip < strips; ++strip) {
                Rows<const Sample> part = from;
                part.data += strip * m_stripWidth;
                part.width = std::min(m_stripWidth, samples - strip * m_stripWidth);
                Rows<Sample> to =
                    m_strips->Strip<Sample>(strip * format.height + firstRow, from.count);
                to.width = part.width;
                CopyRows(part, to);
            }
        };
        if (rows.SampleBytes() == 2) {
            copy(std::as_const(rows).As<uint16_t>());
        } else {
            copy(std::as_const(rows).As<uint8_t>());
        }
    }
    return {};
}

// Turns the next part of the spool: a strip of columns, or some rows from its end.
void TurnedRows::TurnChunk() {
    const FinalImageFormat& format = m_source.Format();
    const Orientation orientation = m_turn.orientation;
    int32_t firstRow = 0;  // in the spool
    int32_t count = format.height;
    int32_t width = format.width;
    if (orientation.swapAxes) {
        const int32_t stripPixels = m_stripWidth * (format.bits == 1 ? 8 : 1);
        const int32_t strips = (format.width + stripPixels - 1) / stripPixels;
        const int32_t strip = orientation.mirrorX ? strips - 1 - m_stripsTurned : m_stripsTurned;
        ++m_stripsTurned;
        firstRow = strip * format.height;
        width = std::min(stripPixels, format.width - strip * stripPixels);
    } else {
        count = std::min(kSpoolRows, format.height - m_rowsOriented);
        firstRow = format.height - m_rowsOriented - count;
    }
    ResetRows(m_chunk, m_oriented, orientation.swapAxes ? width : count);
    m_chunkRowsRead = 0;

    if (format.bits == 1) {
        const Rows<uint8_t> rows = m_strips->Strip<uint8_t>(firstRow, count);
        TransformBitRows({rows.data, width, count, rows.rowStep}, BitRowsOf(m_chunk, m_oriented),
                         orientation);
        return;
    }
    const auto turn = [&]<class Sample>(const Rows<Sample>& out) {
        Rows<Sample> rows = m_strips->Strip<Sample>(firstRow, count);
        rows.width = width;
        TransformImageRows<Sample>(rows, out, orientation);
    };
    if (m_chunk.SampleBytes() == 2) {
        turn(m_chunk.As<uint16_t>());
    } else {
        turn(m_chunk.As<uint8_t>());
    }
}

std::string TurnedRows::ReadOriented(int32_t count, RowBlock& rows) {
    count = std::min(count, m_oriented.height - m_rowsOriented);
    if (count <= 0) {
        rows.Shorten(0);
        return {};
    }
    const Orientation orientation = m_turn.orientation;
    if (!orientation.mirrorY && !orientation.swapAxes) {
        if (std::string problem = ReadSource(count, rows); !problem.empty()) return problem;
        if (orientation.mirrorX) MirrorRows(rows);
        m_rowsOriented += rows.Count();
        return {};
    }
    if (!m_strips) {
        if (std::string problem = SpoolStrips(); !problem.empty()) return problem;
        if (IsProgressAborted()) return {};
        m_progress.emplace(orientation.swapAxes ? kRotatingText : kMirroringText);
    }
    if (m_chunkRowsRead == m_chunk.Count()) TurnChunk();
    count = std::min(count, m_chunk.Count() - m_chunkRowsRead);
    ResetRows(rows, m_oriented, count);
    std::memcpy(rows.Data(), m_chunk.Data() + m_chunkRowsRead * m_chunk.RowBytes(),
                count * rows.RowBytes());
    m_chunkRowsRead += count;
    m_rowsOriented += count;
    StepProgress(m_rowsOriented, m_oriented.height, m_turn.itemIndex, m_turn.itemCount);
    if (m_rowsOriented == m_oriented.height) {
        m_strips.reset();
        m_progress.reset();
    }
    return {};
}

void TurnedRows::MirrorRows(RowBlock& rows) {
    if (m_oriented.bits == 1) {
        m_chunk = rows;
        TransformBitRows(BitRowsOf(std::as_const(m_chunk), m_oriented), BitRowsOf(rows, m_oriented),
                         m_turn.orientation);
    } else if (rows.SampleBytes() == 2) {
        MirrorImageRows(rows.As<uint16_t>());
    } else {
        MirrorImageRows(rows.As<uint8_t>());
    }
}

std::string TurnedRows::SpoolAskew() {
    m_askew =
        SpooledRows::Create(m_oriented.width, m_oriented.height, m_oriented.Planes(),
                            m_oriented.SampleBytes(), m_turn.temporaryFolder, m_turn.memoryBudget);
    if (!m_askew) return GetImageErrorReason(kReadDiskFull);  // a spool, since memory is short
    RowBlock rows;
    while (m_rowsOriented < m_oriented.height && !IsProgressAborted()) {
        const int32_t firstRow = m_rowsOriented;
        if (std::string problem = ReadOriented(kSpoolRows, rows); !problem.empty()) return problem;
        std::memcpy(m_askew->RowData(firstRow), rows.Data(), rows.Count() * rows.RowBytes());
    }
    return {};
}

std::string TurnedRows::ReadStraightened(int32_t count, RowBlock& rows) {
    count = std::min(count, m_format.height - m_rowsStraightened);
    if (count <= 0) {
        rows.Shorten(0);
        return {};
    }
    if (!m_askew) {
        if (std::string problem = SpoolAskew(); !problem.empty()) return problem;
        if (IsProgressAborted()) return {};
        m_progress.emplace(kRotatingText);
    }
    ResetRows(rows, m_format, count);
    const SIZE size{m_format.width, m_format.height};
    if (rows.SampleBytes() == 2) {
        StraightenRows<uint16_t>(m_askew->All<uint16_t>(), size, m_rowsStraightened, m_turn,
                                 rows.As<uint16_t>());
    } else {
        StraightenRows<uint8_t>(m_askew->All<uint8_t>(), size, m_rowsStraightened, m_turn,
                                rows.As<uint8_t>());
    }
    m_rowsStraightened += count;
    StepProgress(m_rowsStraightened, m_format.height, m_turn.itemIndex, m_turn.itemCount);
    if (m_rowsStraightened == m_format.height) {
        m_askew.reset();
        m_progress.reset();
    }
    return {};
}

ProgressImage::Picture TurnedRows::Straighten(ProgressImage::Picture picture) const {
    if (picture.planes == 0 || !m_turn.Straightens(m_format)) return picture;
    ProgressImage::Picture result{StraightenedSize(picture.size, m_turn), picture.planes, {}};
    result.samples.resize(size_t{1} * result.size.cx * result.size.cy * result.planes);
    StraightenRows<uint8_t>(
        InterleavedRows(picture.samples.data(), picture.size.cx, picture.size.cy, picture.planes),
        result.size, 0, m_turn,
        InterleavedRows(result.samples.data(), result.size.cx, result.size.cy, result.planes));
    return result;
}

}  // namespace qm
