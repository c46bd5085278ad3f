/*
 * Turns the strips or tiles of a TIFF picture into rows of 8 or 16 bit samples. Both public
 * overloads lead to one template, which branches by layout: strips are read or unpacked as bytes,
 * then put into native byte order, freed of the predictor and thinned out to the wanted channels,
 * while tiles are copied plane by plane. Each stage returns the number of complete rows from the
 * start of the request, so a damaged file still yields its sound beginning. LZW strips decoded row
 * by row keep their decoder between calls, which makes reading downwards cheap and jumping back
 * costly.
 */
#include "engine/formats/tiff_rows.h"

#include <algorithm>
#include <cstring>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/threads/parallel.h"
#include "engine/formats/tiff_types.h"

namespace qm {
namespace {

// Each sample was stored as its difference to the one of the pixel before.
template <class Sample>
void UndoPredictor(std::span<uint8_t> row, int samples) {
    // Must run from left to right, as each sum builds on a value that is already restored. The
    // first pixel is stored as it is. Sums wrap around in the sample type: with 8 bits, 250
    // followed by a difference of 10 gives 4. The words must be in native byte order by now, or
    // carries would go to the wrong byte.
    auto* values = reinterpret_cast<Sample*>(row.data());
    const size_t count = row.size() / sizeof(Sample);
    const auto step = static_cast<size_t>(samples);
    for (size_t i = step; i < count; ++i)
        values[i] = static_cast<Sample>(values[i] + values[i - step]);
}

void SwapWords(std::span<uint8_t> row) {
    auto* words = reinterpret_cast<uint16_t*>(row.data());
    std::transform(words, words + row.size() / 2, words, SwapBytes<uint16_t>);
}

}  // namespace

// Strips hold all samples of a pixel side by side, tiles just one plane. Rows start on a whole
// byte, so the bits are rounded up: 5 pixels with one sample of 2 bits are 10 bits and take 2
// bytes.
size_t TiffLayout::PieceRowBytes() const {
    const int64_t values = int64_t{pieceWidth} * (isTiled ? 1 : samples);
    return static_cast<size_t>((values * bits + 7) / 8);
}

TiffRows::TiffRows(std::shared_ptr<const ByteSource> source, TiffLayout layout)
    : m_source(std::move(source)), m_layout(std::move(layout)) {
    // Read from `m_layout`, as the parameter has been moved from. Depths below 8 are announced as
    // 8, because `TakeRow` spreads them to whole bytes.
    m_format = {m_layout.width, m_layout.height, m_layout.channels, std::max(m_layout.bits, 8)};
    // Packed strips that aren't too large are unpacked side by side.
    constexpr int32_t kStripsAtOnce = 16;
    constexpr size_t kMaxBytesAtOnce = 32 << 20;
    // The limit applies to 16 strips together, so a strip may have up to 2 MiB unpacked. A request
    // of that many rows from the start of a strip takes the parallel way through
    // `UnpackStripRows`.
    const size_t stripBytes = m_layout.PieceRowBytes() * static_cast<size_t>(m_layout.pieceHeight);
    if (m_layout.compression == kTiffLzw && stripBytes * kStripsAtOnce <= kMaxBytesAtOnce)
        m_format.unitRows = m_layout.pieceHeight * kStripsAtOnce;
}

int32_t TiffRows::DecodeRows(int32_t first, const Rows<uint8_t>& rows, ImageError& result) {
    return Decode(first, rows, result);
}

int32_t TiffRows::DecodeRows(int32_t first, const Rows<uint16_t>& rows, ImageError& result) {
    return Decode(first, rows, result);
}

// `Sample` has to fit the layout: 8 bit rows for up to 8 bits, 16 bit rows for 16. Offsets are
// computed from its size, not from the depth. `result` is set only when rows are missing and
// otherwise keeps its value.
template <class Sample>
int32_t TiffRows::Decode(int32_t first, const Rows<Sample>& rows, ImageError& result) {
    const int32_t whole = m_layout.isTiled ? DecodeTiles(first, rows) : DecodeStrips(first, rows);
    if (whole < rows.count) result = kReadBadData;
    return whole;
}

template <class Sample>
int32_t TiffRows::DecodeStrips(int32_t first, const Rows<Sample>& rows) {
    const size_t rowBytes = m_layout.PieceRowBytes();
    const size_t size = rowBytes * static_cast<size_t>(rows.count);
    // Where the file has just what is wanted, it is read in place.
    const bool isInPlace =
        m_layout.bits == 8 * sizeof(Sample) && m_layout.samples == m_layout.channels;
    if (!isInPlace) m_buffer.resize(size);
    // Reading in place writes `size` bytes from `rows.data` on, so it relies on target rows that
    // are interleaved like the file and have no gaps between them.
    const std::span<uint8_t> bytes =
        isInPlace ? std::span(reinterpret_cast<uint8_t*>(rows.data), size) : std::span(m_buffer);

    const int32_t whole = m_layout.compression == kTiffLzw
                              ? UnpackStripRows(first, rows.count, bytes)
                              : ReadStripRows(first, rows.count, bytes);
    // Swapping only for big-endian files takes the machine to be little-endian.
    const bool isSwapped = m_layout.bits == 16 && m_layout.order == std::endian::big;
    if (isInPlace && !isSwapped && !m_layout.hasPredictor) return whole;
    // The predictor starts afresh in each row, so rows can be finished independently. Only the
    // `whole` ones are touched; what follows them in the buffer was not completely read.
    ParallelRows(
        whole,
        [&](int64_t from, int64_t to) {
            for (int64_t row = from; row < to; ++row) {
                const auto line = bytes.subspan(rowBytes * static_cast<size_t>(row), rowBytes);
                // The order matters: differences can only be added up in native byte order, and
                // the predictor steps over all samples of a pixel, including those that `TakeRow`
                // then leaves out.
                if (isSwapped) SwapWords(line);
                if (m_layout.hasPredictor) UndoPredictor<Sample>(line, m_layout.samples);
                if (!isInPlace) TakeRow(line, rows.Part(static_cast<int32_t>(row), 1));
            }
        },
        16);
    return whole;
}

// Leaves out samples that aren't wanted, and spreads values of 2 and 4 bits over the whole range.
template <class Sample>
void TiffRows::TakeRow(std::span<uint8_t> bytes, const Rows<Sample>& row) const {
    const auto samples = static_cast<size_t>(m_layout.samples);
    const int bits = m_layout.bits;
    for (int plane = 0; plane < row.planes; ++plane) {
        Sample* out = row.Row(0, plane);
        // Counts samples, not bytes, from the start of the row; one step of `samples` leads to the
        // same channel of the next pixel.
        size_t index = static_cast<size_t>(m_layout.firstChannel + plane);
        for (int32_t x = 0; x < row.width; ++x, index += samples, out += row.pixelStep) {
            if (bits >= 8) {
                std::memcpy(out, &bytes[index * sizeof(Sample)], sizeof(Sample));
            } else {
                const size_t bit = index * static_cast<size_t>(bits);
                const int top = (1 << bits) - 1;
                // The first sample sits in the highest bits. With 2 bits, index 2 starts at bit 4,
                // so the byte 0x1B is shifted by 2 and masked with 3, which gives 2 and then 2 *
                // 255 / 3 = 170. The largest value always becomes 255.
                const int value = bytes[bit / 8] >> (8 - bits - static_cast<int>(bit % 8)) & top;
                *out = static_cast<Sample>(value * 255 / top);
            }
        }
    }
}

int32_t TiffRows::ReadStripRows(int32_t first, int32_t count, std::span<uint8_t> bytes) {
    const size_t rowBytes = m_layout.PieceRowBytes();
    int32_t done = 0;
    while (done < count) {
        const int32_t row = first + done;
        const int32_t inStrip = row % m_layout.pieceHeight;
        // One read per strip, up to the end of the strip or of the request. With strips of 10
        // rows, 20 rows from row 25 on are read as 5, 10 and 5.
        const int32_t rows = std::min(count - done, m_layout.pieceHeight - inStrip);
        const TiffLayout::Piece& strip = m_layout.pieces[row / m_layout.pieceHeight];
        const auto part = bytes.subspan(rowBytes * static_cast<size_t>(done),
                                        rowBytes * static_cast<size_t>(rows));
        const size_t got =
            m_source->ReadAt(strip.position + static_cast<int64_t>(rowBytes) * inStrip, part);
        // A row that was cut off doesn't count, as the division rounds down.
        if (got < part.size()) return done + static_cast<int32_t>(got / rowBytes);
        done += rows;
    }
    return done;
}

int32_t TiffRows::UnpackStripRows(int32_t first, int32_t count, std::span<uint8_t> bytes) {
    const int32_t stripRows = m_layout.pieceHeight;
    // Leaves `m_lzw` and `m_lzwRow` alone, so they still belong together afterwards. Requests
    // within one strip gain nothing from threads and take the way below.
    if (first % stripRows == 0 && count > stripRows) return UnpackWholeStrips(first, count, bytes);
    // Rows of one strip after the other: the decoder stays where it is between two calls.
    const size_t rowBytes = m_layout.PieceRowBytes();
    const auto unpackRow = [&](std::span<uint8_t> row) {
        // LZW data can only be entered at the start of a strip, so each strip gets a new decoder
        // there.
        if (m_lzwRow % stripRows == 0) m_lzw.emplace(OpenStrip(m_lzwRow / stripRows));
        ++m_lzwRow;
        return m_lzw->Read(row) == row.size();
    };
    const int32_t stripStart = first - first % stripRows;
    // The decoder can't go back, and running through earlier strips would be wasted work. With
    // strips of 8 rows and `first` 21, a decoder at row 18 goes on and skips three rows, while one
    // at 23, at 5 or at -1 starts again at row 16.
    if (m_lzwRow > first || m_lzwRow < stripStart) m_lzwRow = stripStart;
    // Skipped rows are unpacked into the place of the first wanted row, which then overwrites
    // them.
    bool isSound = true;
    while (isSound && m_lzwRow < first) isSound = unpackRow(bytes.first(rowBytes));
    int32_t done = 0;
    while (isSound && done < count) {
        isSound = unpackRow(bytes.subspan(rowBytes * static_cast<size_t>(done), rowBytes));
        if (isSound) ++done;
    }
    // After a failure the decoder no longer stands at a known row; -1 makes the next call start at
    // the beginning of its strip.
    if (!isSound) m_lzwRow = -1;
    return done;
}

TiffLzwDecoder TiffRows::OpenStrip(int32_t index) const {
    const TiffLayout::Piece& strip = m_layout.pieces[index];
    return {m_source, strip.position, strip.size};
}

// Expects `first` at the start of a strip. The last strip may be wanted only in part: 20 rows of
// 100 bytes in strips of 8 rows make 3 strips with 800, 800 and 400 bytes. Each has its own
// decoder, its own part of `bytes` and its own entry in `unpacked`, so the threads need no lock.
int32_t TiffRows::UnpackWholeStrips(int32_t first, int32_t count, std::span<uint8_t> bytes) {
    const size_t rowBytes = m_layout.PieceRowBytes();
    const size_t stripBytes = rowBytes * static_cast<size_t>(m_layout.pieceHeight);
    const int32_t firstStrip = first / m_layout.pieceHeight;
    std::vector<size_t> unpacked((bytes.size() + stripBytes - 1) / stripBytes);
    ParallelRows(static_cast<int64_t>(unpacked.size()), [&](int64_t from, int64_t to) {
        for (auto strip = static_cast<size_t>(from); strip < static_cast<size_t>(to); ++strip) {
            const size_t start = stripBytes * strip;
            const size_t size = std::min(stripBytes, bytes.size() - start);
            unpacked[strip] = OpenStrip(firstStrip + static_cast<int32_t>(strip))
                                  .Read(bytes.subspan(start, size));
        }
    });
    // Up to the first strip that ends too early.
    size_t whole = 0;
    // Later strips are dropped even if they were unpacked, since the result has to be one run of
    // rows without a gap. If the second of three 800 byte strips gives 350 bytes, 1150 bytes or 11
    // rows of 100 bytes remain.
    for (const size_t size : unpacked) {
        whole += size;
        if (size < stripBytes) break;
    }
    return std::min(static_cast<int32_t>(whole / rowBytes), count);
}

template <class Sample>
int32_t TiffRows::DecodeTiles(int32_t first, const Rows<Sample>& rows) {
    const size_t rowBytes = m_layout.PieceRowBytes();
    const int32_t across = (m_layout.width + m_layout.pieceWidth - 1) / m_layout.pieceWidth;
    const int32_t down = (m_layout.height + m_layout.pieceHeight - 1) / m_layout.pieceHeight;
    const bool isSwapped = m_layout.bits == 16 && m_layout.order == std::endian::big;
    int32_t done = 0;
    while (done < rows.count) {
        const int32_t inTile = (first + done) % m_layout.pieceHeight;
        const int32_t count = std::min(rows.count - done, m_layout.pieceHeight - inTile);
        m_buffer.resize(rowBytes * static_cast<size_t>(count));
        for (int plane = 0; plane < rows.planes; ++plane) {
            // Tiles are listed plane after plane, and within a plane row by row from the left. A
            // picture of 100 x 50 with tiles of 32 x 32 has 4 across and 2 down, so row 40 of
            // plane 1 in column 2 is in piece (1 * 2 + 1) * 4 + 2 = 14.
            const int64_t tileRow = int64_t{m_layout.firstChannel + plane} * down +
                                    (first + done) / m_layout.pieceHeight;
            for (int32_t column = 0; column < across; ++column) {
                const TiffLayout::Piece& tile = m_layout.pieces[tileRow * across + column];
                // `done` moves on only when all planes and columns of a band are there, so a
                // failure gives up the whole band, even parts already copied.
                if (!m_source->ReadExactly(tile.position + static_cast<int64_t>(rowBytes) * inTile,
                                           m_buffer))
                    return done;
                if (isSwapped) SwapWords(m_buffer);
                const int32_t left = column * m_layout.pieceWidth;
                // Tiles at the right edge are stored at full width; the filling beyond the picture
                // is not copied. At 100 pixels the fourth tile of 32 gives just 4.
                const int32_t width = std::min(m_layout.pieceWidth, m_layout.width - left);
                for (int32_t row = 0; row < count; ++row) {
                    const uint8_t* in = &m_buffer[rowBytes * static_cast<size_t>(row)];
                    Sample* out = rows.Row(done + row, plane) + left * rows.pixelStep;
                    for (int32_t x = 0; x < width; ++x, in += sizeof(Sample), out += rows.pixelStep)
                        std::memcpy(out, in, sizeof(Sample));
                }
            }
        }
        done += count;
    }
    return done;
}

}  // namespace qm
