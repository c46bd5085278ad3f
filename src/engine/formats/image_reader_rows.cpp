// The rows of an open picture: deep samples are brought to the gamma in force, colours are matched,
// and the channels are handed out.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>

#include "engine/base/threads/vector_code.h"
#include "engine/formats/image_reader.h"
#include "engine/formats/reader_colors.h"
#include "engine/settings/general_settings.h"
#include "engine/tone/gamma_tables.h"

namespace qm {
namespace {

constexpr int kRgbPlanes = 3;

// A curve of 2^bits entries as a table for all 16-bit samples, with values between its entries.
std::vector<uint16_t> ExpandCurve(const ChannelCurve& curve) {
    // Entries and positions are both scaled to 16 bits. With 12 bits the shift is 4 and the step
    // 16: sample 24 lies halfway between entries 1 and 2, so entries of 10 and 20 give (160 + 320)
    // / 2 = 240. A 16-bit curve is copied as it is. The curve must have its 2^bits values; an
    // empty one can't be expanded.
    std::vector<uint16_t> table(65536);
    const int shift = 16 - curve.bits;
    const size_t top = (size_t{1} << curve.bits) - 1;
    const double step = 1 << shift;
    for (size_t value = 0; value < table.size(); ++value) {
        const size_t index = value >> shift;
        const double part = static_cast<double>(value & ((size_t{1} << shift) - 1)) / step;
        const double low = curve.values[index] * step;
        // The last entry has no successor, so samples above it keep its value.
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
    static const GreyConversion kMean(GreyConversionSettings{.mode = 0});
    return kMean;
}

}  // namespace

void ImageReader::SetChannelTable(std::vector<uint8_t> table, int channel) {
    if (channel >= 0 && channel < 4) m_channelTables[channel] = std::move(table);
}

void ImageReader::SetChannelCurve(ChannelCurve curve, int channel) {
    if (channel < 0 || channel >= 4) return;
    // Curves of the wrong length are replaced by "no curve", because ExpandCurve indexes the
    // values without a check. 10 bits need exactly 1024 values.
    const bool isUsable =
        curve.bits >= 8 && curve.bits <= 16 && curve.values.size() == size_t{1} << curve.bits;
    m_channelCurves[channel] = isUsable ? std::move(curve) : ChannelCurve{};
}

const ChannelCurve& ImageReader::GetChannelCurve(int channel) const {
    static const ChannelCurve kNone;
    return channel >= 0 && channel < 4 ? m_channelCurves[channel] : kNone;
}

std::unique_ptr<RowDecoder> ImageReader::OpenRows(ImageError& result) {
    result = kReadFailed;
    return nullptr;
}

// Opens the decoder, settles grey and colour matching, then wraps the decoder in bands of 8-bit or
// 16-bit samples. MakeFinish supplies the work to be done on the rows. Any failure leaves no
// bands, so ReadRowChannel then answers kReadBadData.
ImageError ImageReader::StartRows(int64_t bufferBytes) {
    // Drops the old rows first, so that never both kinds of bands exist.
    EndRows();
    ImageError result = kNoImageError;
    std::unique_ptr<RowDecoder> decoder = OpenRows(result);
    // Tested before the decoder: when the source has failed, the decoder's own result may only be
    // a consequence.
    if (HasReadError()) return kReadInterrupted;
    if (!decoder) return result;
    const RowFormat format = decoder->Format();
    // Must be known before MakeFinish, which leaves out its work when there is nothing to do, and
    // before DeliverRow, which then takes plane 0.
    m_isGreyMade = m_greyFromRgb && format.channels == kRgbPlanes;
    m_profileTransform = MatchesRows() ? BuildProfileTransform() : nullptr;
    try {
        if (format.bits > 8) {
            // Must come before MakeFinish, which expands these curves. It replaces curves set
            // earlier for the same channels.
            BuildBitDepthCurves(format.channels);
            m_rows16 = std::make_unique<RowBands<uint16_t>>(std::move(decoder), bufferBytes,
                                                            MakeFinish<uint16_t>(format));
        } else {
            m_rows8 = std::make_unique<RowBands<uint8_t>>(std::move(decoder), bufferBytes,
                                                          MakeFinish<uint8_t>(format));
        }
        return kNoImageError;
    } catch (const std::bad_alloc&) {
        return kReadNoMemory;
    }
}

void ImageReader::EndRows() {
    m_rows8.reset();
    m_rows16.reset();
}

// What happens to all rows of the picture; empty when they stay as they are.
template <class Sample>
std::function<void(const Rows<Sample>&)> ImageReader::MakeFinish(const RowFormat& format) {
    // Tables for all samples, for 8-bit delivery only: 16-bit samples leave as the file has them.
    std::vector<std::vector<uint16_t>> curves;
    // Pictures with two or four channels get no curves and keep their values.
    const bool hasCurves = sizeof(Sample) == 2 && m_outputBits == 8 &&
                           (format.channels == 1 || format.channels == kRgbPlanes);
    for (int channel = 0; hasCurves && channel < format.channels; ++channel)
        curves.push_back(ExpandCurve(GetChannelCurve(channel)));
    const bool isMatched = format.channels == kRgbPlanes && MatchesRows();
    if (curves.empty() && !isMatched && !m_isGreyMade) return {};

    // Kept by reference in the function below, so the colour settings must stay in place until
    // EndRows.
    const GreyConversion& grey = Colors().grey ? *Colors().grey : MeanOfChannels();
    // The order matters: curves bring the samples to the gamma in force, the profile then matches
    // colours, and grey is made last from the matched channels. All steps work in place.
    return [this, isMatched, &grey, curves = std::move(curves)](const Rows<Sample>& rows) {
        for (size_t plane = 0; plane < curves.size(); ++plane) {
            const uint16_t* table = curves[plane].data();
            for (int32_t row = 0; row < rows.count; ++row) {
                Sample* sample = rows.Row(row, static_cast<int32_t>(plane));
                for (int32_t x = 0; x < rows.width; ++x, sample += rows.pixelStep)
                    *sample = static_cast<Sample>(table[*sample]);
            }
        }
        if (isMatched) ApplyInputColorMatching(rows);
        if (m_isGreyMade) {  // takes the place of the first channel
            // Shares the memory of the rows, so the grey values overwrite the first channel and
            // the other two are no longer used.
            Rows<Sample> out = rows;
            out.planes = 1;
            grey.Apply(Rows<const Sample>(rows), out);
        }
    };
}

template <class Sample>
ImageError ImageReader::DeliverRow(RowBands<Sample>& bands, int32_t row, int32_t firstColumn,
                                   int channel, std::span<uint8_t> samples,
                                   int32_t& delivered) const {
    const RowFormat& format = bands.Format();
    const auto sampleBytes = static_cast<size_t>(SampleBytes());
    // Cut at the right edge: width 100, first column 90 and room for 40 samples give 10. Past the
    // edge the number falls below 1 and is refused below.
    const int64_t wanted = std::min<int64_t>(static_cast<int64_t>(samples.size() / sampleBytes),
                                             int64_t{format.width} - firstColumn);
    // Grey pictures have one plane for all channels, but the table is still that of the channel
    // asked for. Channel 3 of a three-channel picture is refused.
    const int plane = format.channels == 1 || m_isGreyMade ? 0 : channel;
    if (row < 0 || row >= format.height || firstColumn < 0 || wanted < 1 || channel < 0 ||
        channel >= 4 || plane >= format.channels)
        return kReadBadData;

    ImageError result = kNoImageError;
    const Rows<const Sample> line = bands.Row(row, result);
    delivered = static_cast<int32_t>(wanted);
    const auto count = static_cast<size_t>(wanted);
    const Sample* source = &line.At(firstColumn, 0, plane);
    const ptrdiff_t step = line.pixelStep;
    const std::vector<uint8_t>& table = m_channelTables[channel];
    // 256 entries for 8-bit rows, 65,536 for 16-bit rows. A shorter table is ignored, since
    // samples index it without a check.
    const bool hasTable = table.size() >= size_t{1} << 8 * sizeof(Sample);
    uint8_t* out = samples.data();
    if (sampleBytes == 2) {
        for (size_t i = 0; i < count; ++i, source += step) {
            // Tables hold bytes, so the result becomes the high byte: 0x80 is delivered as 0x8000.
            // Copied by memcpy because the byte buffer needn't be aligned for 16-bit values.
            const auto value = static_cast<uint16_t>(hasTable ? table[*source] << 8 : *source);
            std::memcpy(out + 2 * i, &value, 2);
        }
    } else if (hasTable) {
        const uint8_t* values = table.data();
        for (size_t i = 0; i < count; ++i, source += step) out[i] = values[*source];
    } else if constexpr (sizeof(Sample) == 2) {
        // Keeps the high byte: 0x12FF becomes 0x12, without rounding.
        for (size_t i = 0; i < count; ++i, source += step)
            out[i] = static_cast<uint8_t>(*source >> 8);
    } else if (step == 1) {
        std::memcpy(out, source, count);
    } else if (step == kRgbPlanes) {
        CopyEveryThird(source, out, count);
    } else {
        for (size_t i = 0; i < count; ++i, source += step) out[i] = *source;
    }
    return result;
}

ImageError ImageReader::ReadRowChannel(int32_t row, int32_t firstColumn, int channel,
                                       std::span<uint8_t> samples, int32_t& delivered) {
    // Stays 0 when the request is refused or no rows have been started.
    delivered = 0;
    ImageError result = kReadBadData;
    try {
        // Callers count rows from 1, the bands from 0. Row 0 becomes -1 and is refused.
        if (m_rows8)
            result = DeliverRow(*m_rows8, row - 1, firstColumn, channel, samples, delivered);
        if (m_rows16)
            result = DeliverRow(*m_rows16, row - 1, firstColumn, channel, samples, delivered);
        // A failed source explains the error better than what the decoder made of the missing
        // bytes.
        return result != kNoImageError && HasReadError() ? kReadInterrupted : result;
    } catch (const std::bad_alloc&) {
        return kReadNoMemory;
    }
}

void ImageReader::BuildBitDepthCurves(int channels) {
    const ReaderColors& colors = Colors();
    // With 2.2 in force and a deep gamma of 1.1 the curve gets 2. A display gamma replaces this:
    // unfinished pictures with a known image gamma are related to that, the others take the
    // display gamma itself.
    double gamma = colors.gamma / colors.deepGamma;
    // Finished images are shown as they are.
    if (m_displayGamma != 0)
        gamma = m_imageGamma != 0 && !m_isFinished ? colors.gamma / m_imageGamma : m_displayGamma;
    // Written this way round so that NaN, as from 0 / 0, also becomes 1.
    if (!(gamma > 0)) gamma = 1;
    for (int channel = 0; channel < std::min(channels, 4); ++channel) {
        ChannelCurve curve{16, std::vector<uint16_t>(65536)};
        if (colors.inputMode == kCalibratedInput) {
            // 1 to 3 choose the calibration of a colour channel; 0 serves pictures with another
            // number of channels.
            const int calibrated = channels == kRgbPlanes ? channel + 1 : 0;
            BuildCalibratedGammaTable(curve.values, gamma, calibrated, colors.limitGammaSlope);
        } else {
            BuildGammaTable(curve.values, 65536, gamma, colors.limitGammaSlope);
        }
        SetChannelCurve(std::move(curve), channel);
    }
}

}  // namespace qm
