/*
 * Decodes a picture band by band and hands out single rows. Row serves from the current band and
 * calls Load for a row outside it; Load takes the band that the thread has ready or decodes it on
 * the spot. Bands circulate: the thread fills one from `m_free` and queues it in `m_decoded`, and
 * TakeDecoded swaps it for the current one, whose memory returns to `m_free`. The decoder has no
 * lock, so Load decodes by itself only while no thread runs.
 */
#include "formats/row_bands.h"

#include <algorithm>
#include <exception>
#include <new>

#include "base/parallel.h"

namespace qm {

constexpr int64_t kMinBandBytes = 1 << 20;  // for less, other threads aren't worth their start
constexpr int64_t kMaxAheadBytes = 16 << 20;
constexpr int64_t kMaxAheadBands = 4;

template <class Sample>
RowBands<Sample>::RowBands(std::unique_ptr<RowDecoder> decoder, int64_t bufferBytes, Finish finish)
    : m_decoder(std::move(decoder)), m_finish(std::move(finish)) {
    const RowFormat& format = Format();
    const int64_t rowBytes = int64_t{format.width} * format.channels * int64_t{sizeof(Sample)};
    if (bufferBytes > 0) {
        // Whole units, so that no part of the file is unpacked twice.
        const int64_t rows = std::max(bufferBytes, kMinBandBytes) / rowBytes;
        // Rounds up to whole units. With rows of 3000 bytes, units of 16 rows and the least band
        // size, 1048576 / 3000 gives 349 rows, thus 22 units or 352 rows.
        const int64_t units = std::max<int64_t>((rows + format.unitRows - 1) / format.unitRows, 1);
        m_bandRows =
            static_cast<int32_t>(std::min<int64_t>(units * format.unitRows, format.height));
        if (format.isPacked) {
            m_maxAhead = static_cast<size_t>(
                std::clamp<int64_t>(kMaxAheadBytes / (rowBytes * m_bandRows), 1, kMaxAheadBands));
        }
    }
    // The band's `count` is still 0, so the first call of Row loads.
    m_band.samples.resize(static_cast<size_t>(rowBytes) / sizeof(Sample) *
                          static_cast<size_t>(m_bandRows));
}

template <class Sample>
RowBands<Sample>::~RowBands() {
    // The thread uses the members, and destroying a joinable std::thread would end the program.
    StopDecoding();
}

template <class Sample>
Rows<const Sample> RowBands<Sample>::Row(int32_t row, int& result) {
    if (row < m_band.first || row >= m_band.first + m_band.count) Load(row);
    const int32_t index = row - m_band.first;
    // Damage further down in a band doesn't spoil the rows before it.
    result = index < m_band.whole ? kReadDone : m_band.result;
    return RowsOf(m_band).Part(index, 1);
}

template <class Sample>
Rows<Sample> RowBands<Sample>::RowsOf(Band& band) const {
    const RowFormat& format = Format();
    return format.interleaved
               ? InterleavedRows(band.samples.data(), format.width, band.count, format.channels)
               : PlanarRows(band.samples.data(), format.width, band.count, format.channels);
}

template <class Sample>
void RowBands<Sample>::Decode(Band& band, int32_t first) const {
    band.first = first;
    band.count = std::min(m_bandRows, Format().height - first);
    band.result = kReadDone;
    const Rows<Sample> rows = RowsOf(band);
    try {
        band.whole = m_decoder->DecodeRows(first, rows, band.result);
    } catch (const std::bad_alloc&) {
        band.whole = 0;
        band.result = kReadNoMemory;
    }
    // Nobody may take what an earlier band left behind for a part of the picture.
    std::fill_n(rows.Row(band.whole), (band.count - band.whole) * rows.rowStep, Sample{0});
}

template <class Sample>
void RowBands<Sample>::Load(int32_t first) {
    // Must be taken before Decode overwrites `m_band`.
    const int32_t following = m_band.first + m_band.count;
    // After a jump the bands decoded ahead are useless; stopping also gives the decoder back to
    // this thread.
    if (m_thread.joinable() && !TakeDecoded(first)) StopDecoding();
    if (!m_thread.joinable()) {
        Decode(m_band, first);
        const int32_t next = first + m_band.count;
        // Only a load that continues the last band starts the thread, so scattered access doesn't
        // pay for it. An empty band counts as ending at row 0, so reading from the top starts it
        // at once.
        if (first == following && next < Format().height && m_maxAhead > 0) DecodeAhead(next);
    }
    if (!m_finish) return;
    const Rows<Sample> rows = RowsOf(m_band);
    ParallelRows(rows.count, [&](int64_t from, int64_t to) {
        m_finish(rows.Part(static_cast<int32_t>(from), static_cast<int32_t>(to - from)));
    });
}

// Exchanges the current band for the next decoded one, if `first` is what the thread works towards.
template <class Sample>
bool RowBands<Sample>::TakeDecoded(int32_t first) {
    if (first != m_band.first + m_band.count) return false;
    std::unique_lock lock(m_mutex);
    // This wait ends because `first` lies inside the picture and the thread works in order up to
    // the last row.
    m_changed.wait(lock, [this] { return !m_decoded.empty(); });
    m_free.push_back(std::move(m_band));
    m_band = std::move(m_decoded.front());
    m_decoded.pop_front();
    m_changed.notify_all();
    return true;
}

template <class Sample>
void RowBands<Sample>::DecodeAhead(int32_t first) {
    const auto decodeAll = [this, first] {
        for (int32_t row = first; row < Format().height;) {
            std::unique_lock lock(m_mutex);
            m_changed.wait(lock, [this] { return !m_free.empty() || m_isStopped; });
            if (m_isStopped) return;
            Band band = std::move(m_free.back());
            m_free.pop_back();
            // Decoding runs without the lock, so that finished bands can be taken meanwhile.
            lock.unlock();
            Decode(band, row);
            row += band.count;
            lock.lock();
            m_decoded.push_back(std::move(band));
            m_changed.notify_all();
        }
    };
    try {
        m_free.resize(m_maxAhead);
        for (Band& band : m_free) band.samples.resize(m_band.samples.size());
        // A former StopDecoding left this set; the new thread would quit at once.
        m_isStopped = false;
        m_thread = std::thread(decodeAll);
    } catch (const std::exception&) {  // no memory or no thread: it works without
        m_free.clear();
        // Keeps Load from trying again at each band.
        m_maxAhead = 0;
    }
}

template <class Sample>
void RowBands<Sample>::StopDecoding() {
    if (!m_thread.joinable()) return;
    {
        const std::lock_guard guard(m_mutex);
        // Set under the mutex, or the thread could miss it between its test and its sleep.
        m_isStopped = true;
    }
    m_changed.notify_all();
    m_thread.join();
    m_decoded.clear();
    m_free.clear();
}

// The member definitions are in this file, so other sample types wouldn't link.
template class RowBands<uint8_t>;
template class RowBands<uint16_t>;

}  // namespace qm
