/*
 * Keeps one band of decoded rows and serves single rows out of it. Row loads a new band when the
 * row asked for is outside the present one; Load decodes it, blanks what is missing and runs the
 * finish step on several threads. The band's position, its count of whole rows and its error
 * belong together and are replaced by each load.
 */
#include "engine/formats/row_bands.h"

#include <algorithm>

#include "engine/base/threads/parallel.h"

namespace qm {

constexpr int64_t kMinBandBytes = 1 << 20;  // for less, other threads aren't worth their start

template <class Sample>
RowBands<Sample>::RowBands(std::unique_ptr<RowDecoder> decoder, int64_t bufferBytes, Finish finish)
    : m_decoder(std::move(decoder)), m_finish(std::move(finish)) {
    const RowFormat& format = Format();
    const int64_t rowSamples = int64_t{format.width} * format.channels;
    if (bufferBytes > 0) {
        // Whole units, so that no part of the file is unpacked twice.
        const int64_t rows =
            std::max(bufferBytes, kMinBandBytes) / (rowSamples * int64_t{sizeof(Sample)});
        // With 3000 bytes per row, 1 MiB holds 349 rows; for units of 16 that becomes (349 + 15) /
        // 16 = 22 units, so 352 rows, or the picture's height if that is less.
        const int64_t units = std::max<int64_t>((rows + format.unitRows - 1) / format.unitRows, 1);
        m_maxCount =
            static_cast<int32_t>(std::min<int64_t>(units * format.unitRows, format.height));
    }
    m_samples.resize(static_cast<size_t>(rowSamples) * static_cast<size_t>(m_maxCount));
}

template <class Sample>
Rows<const Sample> RowBands<Sample>::Row(int32_t row, ImageError& result) {
    // The new band starts at this very row, so bands keep to whole units when rows are asked for
    // from the top down.
    if (row < m_first || row >= m_first + m_count) Load(row);
    const int32_t index = row - m_first;
    result = index < m_whole ? kNoImageError : m_result;
    return BandRows().Part(index, 1);
}

template <class Sample>
Rows<Sample> RowBands<Sample>::BandRows() {
    const RowFormat& format = Format();
    return format.interleaved
               ? InterleavedRows(m_samples.data(), format.width, m_count, format.channels)
               : PlanarRows(m_samples.data(), format.width, m_count, format.channels);
}

template <class Sample>
void RowBands<Sample>::Load(int32_t first) {
    m_first = first;
    // Has to be set before BandRows, which sizes its view by it.
    m_count = std::min(m_maxCount, Format().height - first);
    m_whole = 0;
    m_result = kReadNoMemory;  // stays if the decoder throws
    const Rows<Sample> rows = BandRows();
    ImageError result = kNoImageError;
    m_whole = m_decoder->DecodeRows(first, rows, result);
    m_result = result;
    // Nobody may take what an earlier band left behind for a part of the picture.
    std::fill_n(rows.Row(m_whole), (m_count - m_whole) * rows.rowStep, Sample{0});
    if (!m_finish) return;
    ParallelRows(m_count, [&](int64_t from, int64_t to) {
        m_finish(rows.Part(static_cast<int32_t>(from), static_cast<int32_t>(to - from)));
    });
}

// The members are defined in this file, so other sample types would not link.
template class RowBands<uint8_t>;
template class RowBands<uint16_t>;

}  // namespace qm
