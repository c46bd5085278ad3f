// Serves the rows of an open picture: reads a band of them, brings deep samples to the gamma in
// force, matches colours, and hands the channels out.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>

#include "base/parallel.h"
#include "base/vector_code.h"
#include "formats/image_reader.h"
#include "formats/reader_colors.h"
#include "tone/gamma_tables.h"

namespace qm {
namespace {

constexpr int kRgbPlanes = 3;
constexpr int64_t kMinBandBytes = 1 << 20;  // below this, parallel work on the rows doesn't pay

// A curve of 2^bits entries as a table for all 16-bit samples, with values between its entries.
std::vector<uint16_t> ExpandCurve(const ChannelCurve& curve) {
    std::vector<uint16_t> table(65536);
    // An 8-bit curve gives a shift of 8: sample 0x1280 lies halfway between entries 0x12 and 0x13.
    // A 16-bit curve gives a shift of 0, so its entries are taken over unchanged.
    const int shift = 16 - curve.bits;
    const size_t top = (size_t{1} << curve.bits) - 1;
    const double step = 1 << shift;
    for (size_t value = 0; value < table.size(); ++value) {
        const size_t index = value >> shift;
        const double part = static_cast<double>(value & ((size_t{1} << shift) - 1)) / step;
        const double low = curve.values[index] * step;
        // The last entry has no neighbour, so the curve runs flat from there; reading one further
        // would leave the vector.
        const double high = index < top ? curve.values[index + 1] * step : low;
        table[value] = static_cast<uint16_t>(std::lround((1 - part) * low + part * high));
    }
    return table;
}

// One channel of pixels that have three. Most of the time that reading takes beside decoding is
// spent here; CMakeLists.txt lets this file use vector instructions for such loops.
QM_WIDE_VECTORS void CopyEveryThird(const uint8_t* __restrict in, uint8_t* __restrict out,
                                    size_t count) {
    for (size_t i = 0; i < count; ++i) out[i] = in[3 * i];
}

const GreyConversion& MeanOfChannels() {
    // Built on first use and shared by all readers, for those whose colours bring no grey
    // conversion of their own.
    static const GreyConversion kMean(GreyConversionSettings{.mode = 0});
    return kMean;
}

}  // namespace

// The length isn't checked here. Deliver ignores a table that is too short for the samples at
// hand, so an empty one switches the table off.
void ImageReader::SetChannelTable(std::vector<uint8_t> table, int channel) {
    if (channel >= 0 && channel < 4)
        m_channelTables[static_cast<size_t>(channel)] = std::move(table);
}

void ImageReader::SetChannelCurve(ChannelCurve curve, int channel) {
    if (channel < 0 || channel >= 4) return;
    // The number of entries must fit the depth, 1024 for 10 bits, because ExpandCurve indexes by
    // the upper bits of a sample without checking.
    const bool isUsable =
        curve.bits >= 8 && curve.bits <= 16 && curve.values.size() == size_t{1} << curve.bits;
    const auto index = static_cast<size_t>(channel);
    m_channelCurves[index] = isUsable ? std::move(curve) : ChannelCurve{};
    // Reads the stored curve, since `curve` has been moved from by now. An unusable curve clears
    // both the curve and its table.
    m_curveTables[index] = isUsable ? ExpandCurve(m_channelCurves[index]) : std::vector<uint16_t>{};
}

const ChannelCurve& ImageReader::GetChannelCurve(int channel) const {
    // Static because the caller gets a reference, which must outlive this call.
    static const ChannelCurve kNone;
    return channel >= 0 && channel < 4 ? m_channelCurves[static_cast<size_t>(channel)] : kNone;
}

int ImageReader::OpenRows(RowFormat&) { return kReadFailed; }

// A reader overrides the variant for the depth it delivers. The return value counts the rows
// decoded without fault from the start of the band, and `result` tells why it stopped.
int32_t ImageReader::DecodeRows(int32_t, const Rows<uint8_t>&, int& result) {
    result = kReadFailed;
    return 0;
}

int32_t ImageReader::DecodeRows(int32_t, const Rows<uint16_t>&, int& result) {
    result = kReadFailed;
    return 0;
}

int ImageReader::StartRows(int64_t bufferBytes) {
    EndRows();
    try {
        RowFormat format;
        const int result = OpenRows(format);
        if (result != kReadDone) return result;
        // Set before the steps below, which read the depth, the channels and the size from
        // m_format.
        m_format = format;
        const bool isDeep = format.bits > 8;
        if (isDeep) BuildBitDepthCurves();
        m_profileTransform = MatchesRows() ? BuildProfileTransform() : nullptr;

        const int64_t rowBytes = int64_t{format.width} * format.channels * (isDeep ? 2 : 1);
        if (bufferBytes > 0) bufferBytes = std::max(bufferBytes, kMinBandBytes);
        // Without a buffer size the band is a single row. At 4000 pixels of three 8-bit channels a
        // row takes 12000 bytes, so the smallest band of 1 MiB holds 87 rows; at 16 bits it holds
        // 43.
        m_bandRows =
            static_cast<int32_t>(std::clamp<int64_t>(bufferBytes / rowBytes, 1, format.height));
        isDeep ? AllocateBand(m_band16) : AllocateBand(m_band8);
        return kReadDone;
    } catch (const std::bad_alloc&) {
        // Closes the decoder and frees what was allocated before memory ran out, so no half-built
        // band stays behind.
        EndRows();
        return kReadNoMemory;
    }
}

void ImageReader::EndRows() {
    CloseRows();
    m_format = {};
    m_bandRows = 0;
    // With no rows in the band, the next ReadRowChannel is bound to load one, whatever m_bandFirst
    // still says.
    m_bandCount = 0;
    m_band8 = {};
    m_band16 = {};
}

// `rows` is where the decoder writes and `delivered` is what callers read. Both are views into the
// band's vectors, so these mustn't be resized afterwards. The two views are the same unless a
// three-channel picture is wanted as grey, which gets a plane of its own.
template <class Sample>
void ImageReader::AllocateBand(Band<Sample>& band) {
    const int channels = m_format.channels;
    const auto pixels = static_cast<size_t>(m_format.width) * static_cast<size_t>(m_bandRows);
    band.samples.resize(pixels * static_cast<size_t>(channels));
    band.rows = m_format.interleaved
                    ? InterleavedRows(band.samples.data(), m_format.width, m_bandRows, channels)
                    : PlanarRows(band.samples.data(), m_format.width, m_bandRows, channels);
    band.delivered = band.rows;
    if (m_greyFromRgb && channels == kRgbPlanes) {
        band.grey.resize(pixels);
        band.delivered = PlanarRows(band.grey.data(), m_format.width, m_bandRows, 1);
    }
}

template <class Sample>
void ImageReader::LoadBand(Band<Sample>& band, int32_t first) {
    m_bandFirst = first;
    // The last band may be shorter: with 100 rows and bands of 30, the one that starts at row 90
    // holds 10.
    m_bandCount = std::min(m_bandRows, m_format.height - first);
    m_bandResult = kReadDone;
    m_bandSound = DecodeRows(first, band.rows.Part(0, m_bandCount), m_bandResult);
    // Nobody may take what an earlier band left behind for a part of the picture.
    std::fill_n(band.rows.Row(m_bandSound), (m_bandCount - m_bandSound) * band.rows.rowStep,
                Sample{0});

    const bool isMatched = MatchesRows();
    const bool isGrey = !band.grey.empty();
    // 8-bit samples without matching or grey are ready as decoded. Deep ones go on, as they may
    // need their curves.
    if (!isMatched && !isGrey && sizeof(Sample) == 1) return;
    const GreyConversion& grey = Colors().grey ? *Colors().grey : MeanOfChannels();
    // Each worker handles its own rows, so none waits for another. Within a part the order
    // matters: the curves set the gamma first, then colours are matched, and grey is made last
    // from the finished channels.
    ParallelRows(m_bandCount, [&](int64_t from, int64_t to) {
        const auto start = static_cast<int32_t>(from);
        const auto count = static_cast<int32_t>(to - from);
        const Rows<Sample> part = band.rows.Part(start, count);
        if constexpr (sizeof(Sample) == 2) ApplyChannelCurves(part);
        if (isMatched) ApplyInputColorMatching(part);
        if (isGrey) grey.Apply(Rows<const Sample>(part), band.delivered.Part(start, count));
    });
}

template <class Sample>
void ImageReader::Deliver(const Band<Sample>& band, int32_t row, int32_t firstColumn, int channel,
                          std::span<uint8_t> samples) const {
    const Rows<Sample>& rows = band.delivered;
    // A single plane, grey or made from RGB, serves whichever channel is asked for; the table
    // below is still the one of that channel.
    const Sample* source = &rows.At(firstColumn, row - m_bandFirst, rows.planes == 1 ? 0 : channel);
    const std::vector<uint8_t>& table = m_channelTables[static_cast<size_t>(channel)];
    // The table needs an entry for every possible sample: 256 for 8-bit samples, 65536 for 16-bit
    // ones. That lets the loops index it unchecked.
    const bool hasTable = table.size() >= size_t{1} << 8 * sizeof(Sample);
    const size_t count = samples.size() / static_cast<size_t>(SampleBytes());
    const ptrdiff_t step = rows.pixelStep;
    uint8_t* out = samples.data();
    if (SampleBytes() == 2) {
        for (size_t i = 0; i < count; ++i, source += step) {
            // Table entries have 8 bits and move to the upper byte: 200 becomes 51200.
            const auto value = static_cast<uint16_t>(hasTable ? table[*source] << 8 : *source);
            // Copied as bytes because `out` need not be aligned for 16-bit values.
            std::memcpy(out + 2 * i, &value, 2);
        }
    } else if (hasTable) {
        const uint8_t* values = table.data();
        for (size_t i = 0; i < count; ++i, source += step) out[i] = values[*source];
    } else if constexpr (sizeof(Sample) == 2) {
        for (size_t i = 0; i < count; ++i, source += step)
            out[i] = static_cast<uint8_t>(*source >> 8);
    } else if (step == 1) {
        std::memcpy(out, source, count);
    } else if (step == kRgbPlanes) {
        CopyEveryThird(source, out, count);
    } else {
        for (size_t i = 0; i < count; ++i, source += step) out[i] = *source;
    }
}

int ImageReader::ReadRowChannel(int32_t row, int32_t firstColumn, int channel,
                                std::span<uint8_t> samples, int32_t& delivered) {
    delivered = 0;
    const bool isDeep = m_format.bits > 8;
    const int planes = isDeep ? m_band16.delivered.planes : m_band8.delivered.planes;
    const auto wanted = static_cast<int64_t>(samples.size()) / SampleBytes();
    // Cut at the right edge: from column 90 of 100, a request for 32 samples gets 10.
    const int64_t count = std::min<int64_t>(wanted, int64_t{m_format.width} - firstColumn);
    // Rows count from 1, columns and channels from 0. With one plane, channels 0 to 3 are all
    // accepted, since Deliver maps them to that plane.
    if (row < 1 || row > m_format.height || firstColumn < 0 || count < 1 || channel < 0 ||
        channel >= 4 || (planes > 1 && channel >= planes))
        return kReadBadData;

    const int32_t index = row - 1;
    // Reading the channels of a row one after the other therefore decodes the band once; jumping
    // between distant rows decodes a band each time.
    if (index < m_bandFirst || index >= m_bandFirst + m_bandCount)
        isDeep ? LoadBand(m_band16, index) : LoadBand(m_band8, index);
    delivered = static_cast<int32_t>(count);
    const std::span<uint8_t> target =
        samples.first(static_cast<size_t>(count) * static_cast<size_t>(SampleBytes()));
    isDeep ? Deliver(m_band16, index, firstColumn, channel, target)
           : Deliver(m_band8, index, firstColumn, channel, target);
    // Rows behind the sound ones are handed out too, with `delivered` set, but come with the error
    // of their band. The sound rows of the same band still count as done.
    return index < m_bandFirst + m_bandSound ? kReadDone : m_bandResult;
}

void ImageReader::BuildBitDepthCurves() {
    const ReaderColors& colors = Colors();
    double gamma = colors.gamma / colors.deepGamma;
    // A display gamma overrides the ratio above. With an image gamma as well, the exponent is the
    // quotient: 2.2 over 1.1 gives 2. Without one, the display gamma itself is used.
    if (m_displayGamma != 0)
        gamma = m_imageGamma != 0 ? colors.gamma / m_imageGamma : m_displayGamma;
    // Written as a negation so that NaN, as from 0 / 0, also falls back to 1.
    if (!(gamma > 0)) gamma = 1;
    for (int channel = 0; channel < std::min(m_format.channels, 4); ++channel) {
        ChannelCurve curve{16, std::vector<uint16_t>(65536)};
        if (colors.inputMode == kMatchCalibration) {
            // Calibrated tables count the colours from 1 to 3; pictures without three channels
            // take 0.
            const int calibrated = m_format.channels == kRgbPlanes ? channel + 1 : 0;
            BuildCalibratedGammaTable(curve.values, gamma, calibrated, colors.limitGammaSlope);
        } else {
            BuildGammaTable(curve.values, 65536, gamma, colors.limitGammaSlope);
        }
        // This replaces a curve that was set before StartRows. One set later takes effect from the
        // next band that is loaded.
        SetChannelCurve(std::move(curve), channel);
    }
}

// Only for 8-bit delivery: 16-bit samples leave as the file has them.
void ImageReader::ApplyChannelCurves(const Rows<uint16_t>& rows) const {
    if (m_outputBits > 8 || (rows.planes != 1 && rows.planes != kRgbPlanes)) return;
    for (int plane = 0; plane < rows.planes; ++plane) {
        const std::vector<uint16_t>& table = m_curveTables[static_cast<size_t>(plane)];
        if (table.empty()) return;
        for (int32_t row = 0; row < rows.count; ++row) {
            uint16_t* sample = rows.Row(row, plane);
            // The tables hold 65536 entries, so no sample can index past the end. The samples
            // change in place, hence a band may pass through here only once after decoding.
            for (int32_t x = 0; x < rows.width; ++x, sample += rows.pixelStep)
                *sample = table[*sample];
        }
    }
}

}  // namespace qm
