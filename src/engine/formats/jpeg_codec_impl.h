// Encoder and decoder for the copy of the JPEG library that the including source file has chosen.
// Included by jpeg_codec_8.cpp and jpeg_codec_12.cpp only.
#pragma once

#include <algorithm>
#include <type_traits>
#include <vector>

#include "engine/formats/jpeg_codec.h"
#include "engine/formats/jpeg_library.h"
#include "engine/formats/jpeg_markers.h"

namespace qm {
namespace {

#ifdef QM_JPEG12_IN_LIBRARY  // one library for both, with functions of their own for 12 bits
constexpr int kBits = 12;
using LibrarySample = J12SAMPLE;
constexpr auto ReadScanlines = jpeg12_read_scanlines;
constexpr auto WriteScanlines = jpeg12_write_scanlines;
#else
constexpr int kBits = BITS_IN_JSAMPLE;
using LibrarySample = JSAMPLE;
constexpr auto ReadScanlines = jpeg_read_scanlines;
constexpr auto WriteScanlines = jpeg_write_scanlines;
#endif
constexpr bool kIs12Bit = kBits == 12;
using Sample = std::conditional_t<kIs12Bit, uint16_t, uint8_t>;
static_assert(sizeof(Sample) == sizeof(LibrarySample));

class Decoder : public JpegDecoder<Sample> {
 public:
    Decoder(std::shared_ptr<const ByteSource> source, int64_t start)
        : m_memoryLimit(JpegMemoryLimit(source->Size())), m_source(std::move(source), start) {}
    ~Decoder() override { jpeg_destroy_decompress(&m_info); }

    ImageError ReadHeader(const JpegDecodeOptions& options) {
        m_info.err = &m_errors;
        const bool isRead = m_errors.Run([&] {
            jpeg_create_decompress(&m_info);
            m_info.mem->max_memory_to_use = m_memoryLimit;
            m_info.src = &m_source;
            m_info.progress = &m_scanLimit;
            jpeg_read_header(&m_info, TRUE);
            if (m_info.data_precision != kBits)
                ERREXIT1(&m_info, JERR_BAD_PRECISION, m_info.data_precision);
            m_info.dct_method = JDCT_FLOAT;
            if (options.alwaysRgb && m_info.out_color_space == JCS_GRAYSCALE)
                m_info.out_color_space = JCS_RGB;
            ChooseScale(options.targetSize);
        });
        if (!isRead) return m_errors.Result();
        if (m_info.out_color_space != JCS_GRAYSCALE && m_info.out_color_space != JCS_RGB)
            return kReadBadColorModel;
        m_width = static_cast<int32_t>(m_info.output_width);
        m_height = static_cast<int32_t>(m_info.output_height);
        m_components = m_info.output_components;
        m_denominator = static_cast<int>(m_info.scale_denom);
        return kNoImageError;
    }

    ImageError ReadRow(std::span<Sample> row) override {
        const size_t size = size_t{m_info.output_width} * static_cast<size_t>(m_components);
        if (m_result != kNoImageError) return m_result;
        if (m_nextRow >= m_height || row.size() < size) return kReadBadData;
        const bool isRead = m_errors.Run([&] {
            if (m_nextRow == 0) jpeg_start_decompress(&m_info);
            auto* samples = reinterpret_cast<LibrarySample*>(row.data());
            ReadScanlines(&m_info, &samples, 1);
        });
        if (!isRead) return m_result = m_errors.Result();
        ++m_nextRow;
        if constexpr (kIs12Bit) {
            for (Sample& sample : row.first(size))
                sample = static_cast<Sample>(sample << 4 | sample >> 8);
        }
        if (!m_errors.isIncomplete) return kNoImageError;
        // Progressive pictures lack something everywhere.
        if (m_nextRow == 1) m_errors.isMisread = true;
        return m_errors.isMisread ? kReadBadData : kReadDamagedPart;
    }
    bool HasDamage() override {
        return !m_errors.Run([&] { jpeg_finish_decompress(&m_info); }) || m_errors.num_warnings > 0;
    }

 private:
    // The first scale at which the picture fits into the target; one step larger again where that
    // is smaller than the target.
    void ChooseScale(int targetSize) {
        m_info.scale_num = 1;
        m_info.scale_denom = 1;
        jpeg_calc_output_dimensions(&m_info);
        if (targetSize <= 0) return;
        const auto target = static_cast<JDIMENSION>(targetSize);
        const auto larger = [this] { return std::max(m_info.output_width, m_info.output_height); };
        while (larger() > target && m_info.scale_denom < 8) {
            m_info.scale_denom *= 2;
            jpeg_calc_output_dimensions(&m_info);
        }
        if (larger() < target && m_info.scale_denom > 1) {
            m_info.scale_denom /= 2;
            jpeg_calc_output_dimensions(&m_info);
        }
    }

    long m_memoryLimit;
    JpegErrors m_errors;
    JpegSource m_source;
    JpegScanLimit m_scanLimit;
    jpeg_decompress_struct m_info{};
    ImageError m_result = kNoImageError;
};

class Encoder : public JpegEncoder<Sample> {
 public:
    explicit Encoder(JpegOutput output) : m_destination(std::move(output)) {}
    ~Encoder() override { jpeg_destroy_compress(&m_info); }

    bool Start(const JpegEncodeOptions& options) {
        m_info.err = &m_errors;
        m_rowSize = static_cast<size_t>(options.width) * static_cast<size_t>(options.components);
        return Run([&] {
            jpeg_create_compress(&m_info);
            m_info.data_precision = kBits;
            m_info.dest = &m_destination;
            m_info.image_width = static_cast<JDIMENSION>(options.width);
            m_info.image_height = static_cast<JDIMENSION>(options.height);
            m_info.input_components = options.components;
            m_info.in_color_space = options.components == 1   ? JCS_GRAYSCALE
                                    : options.components == 3 ? JCS_RGB
                                                              : JCS_CMYK;
            jpeg_set_defaults(&m_info);
            jpeg_set_quality(&m_info, options.quality, options.forceBaseline);
            m_info.optimize_coding = options.optimize || kIs12Bit;
            if (options.progressive) jpeg_simple_progression(&m_info);
            m_info.density_unit = 1;
            m_info.X_density = static_cast<UINT16>(options.xDensity);
            m_info.Y_density = static_cast<UINT16>(options.yDensity);
            if (options.adobeMarker) m_info.write_Adobe_marker = TRUE;
            jpeg_start_compress(&m_info, TRUE);
        });
    }

    bool WriteMarker(uint8_t marker, std::span<const uint8_t> data) override {
        if (data.size() > kMaxSegmentBytes) return false;
        return Run([&] {
            jpeg_write_marker(&m_info, marker, data.data(), static_cast<unsigned>(data.size()));
        });
    }

    bool WriteRow(std::span<const Sample> row) override {
        if (row.size() < m_rowSize) return false;
        const Sample* samples = row.data();
        if constexpr (kIs12Bit) {
            m_row.resize(m_rowSize);
            std::transform(samples, samples + m_rowSize, m_row.begin(),
                           [](Sample sample) { return static_cast<Sample>(sample >> 4); });
            samples = m_row.data();
        }
        return Run([&] {
            // The library doesn't change its input, it only lacks the const.
            auto* scanline = reinterpret_cast<LibrarySample*>(const_cast<Sample*>(samples));
            WriteScanlines(&m_info, &scanline, 1);
        });
    }

    bool Finish() override {
        return Run([&] { jpeg_finish_compress(&m_info); });
    }

 private:
    // After the first error nothing more is written.
    template <class Calls>
    bool Run(const Calls& calls) {
        m_isSound = m_isSound && m_errors.Run(calls);
        return m_isSound;
    }

    JpegErrors m_errors;
    JpegDestination m_destination;
    jpeg_compress_struct m_info{};
    std::vector<Sample> m_row;
    size_t m_rowSize = 0;
    bool m_isSound = true;
};

}  // namespace

template <>
std::unique_ptr<JpegDecoder<Sample>> OpenJpegDecoder(std::shared_ptr<const ByteSource> source,
                                                     int64_t start,
                                                     const JpegDecodeOptions& options,
                                                     ImageError& result) {
    auto decoder = std::make_unique<Decoder>(std::move(source), start);
    result = decoder->ReadHeader(options);
    if (result != kNoImageError) return nullptr;
    return decoder;
}

template <>
std::unique_ptr<JpegEncoder<Sample>> StartJpegEncoder(const JpegEncodeOptions& options,
                                                      JpegOutput output) {
    auto encoder = std::make_unique<Encoder>(std::move(output));
    if (!encoder->Start(options)) return nullptr;
    return encoder;
}

}  // namespace qm
