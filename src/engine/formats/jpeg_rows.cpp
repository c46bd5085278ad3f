#include "engine/formats/jpeg_rows.h"

#include <algorithm>
#include <optional>
#include <type_traits>
#include <vector>

#include "engine/base/files/temp_files.h"
#include "engine/color/pixel_layout.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/image/spooled_rows.h"

namespace qm {
namespace {

template <class Sample>
class JpegRows : public JpegRowDecoder {
 public:
    JpegRows(std::shared_ptr<const ByteSource> source, int64_t start, int targetSize)
        : m_source(std::move(source)), m_start(start), m_targetSize(targetSize) {}

    ImageError Open() {
        ImageError result = kNoImageError;
        m_decoder =
            OpenJpegDecoder<Sample>(m_source, m_start, {.targetSize = m_targetSize}, result);
        if (!m_decoder) return result;
        m_format = {m_decoder->Width(), m_decoder->Height(), m_decoder->Components(),
                    8 * int{sizeof(Sample)}};
        m_denominator = m_decoder->ScaleDenominator();
        return kNoImageError;
    }

    int32_t DecodeRows(int32_t first, const Rows<uint8_t>& rows, ImageError& result) override {
        return Decode(first, rows, result);
    }
    int32_t DecodeRows(int32_t first, const Rows<uint16_t>& rows, ImageError& result) override {
        return Decode(first, rows, result);
    }

 private:
    template <class Wanted>
    int32_t Decode(int32_t first, const Rows<Wanted>& rows, ImageError& result) {
        if constexpr (std::is_same_v<Wanted, Sample>) {
            if (!m_kept && first < m_decoder->NextRow()) KeepAllRows();
            return m_kept ? CopyKeptRows(first, rows, result) : DecodeOn(first, rows, result);
        }
        result = kReadFailed;
        return 0;
    }

    int32_t DecodeOn(int32_t first, const Rows<Sample>& rows, ImageError& result) {
        const size_t rowSize = static_cast<size_t>(rows.width) * static_cast<size_t>(rows.planes);
        while (m_decoder->NextRow() < first) {
            result = m_decoder->ReadRow({rows.data, rowSize});
            if (result != kNoImageError) return 0;
        }
        for (int32_t row = 0; row < rows.count; ++row) {
            result = m_decoder->ReadRow({rows.Row(row), rowSize});
            if (result != kNoImageError) return row;
        }
        return rows.count;
    }

    int32_t CopyKeptRows(int32_t first, const Rows<Sample>& rows, ImageError& result) const {
        CopyChannels(Rows<const Sample>(m_kept->template Strip<Sample>(first, rows.count)), rows);
        result = m_keptResult;
        return std::clamp(m_keptWhole - first, 0, rows.count);
    }

    // Somebody went back, which JPEG can't: from now on all rows are at hand.
    void KeepAllRows() {
        m_keptResult = Open();
        m_keptWhole = 0;
        m_kept = SpooledRows::Create(m_format.width, m_format.height, m_format.channels,
                                     sizeof(Sample), EnsureTempFolder().value_or(""));
        if (!m_kept) throw std::bad_alloc();
        if (m_keptResult != kNoImageError) return;
        std::vector<Sample> line(static_cast<size_t>(m_format.width) *
                                 static_cast<size_t>(m_format.channels));
        const Rows<const Sample> row =
            InterleavedRows<const Sample>(line.data(), m_format.width, 1, m_format.channels);
        while (m_keptWhole < m_format.height) {
            m_keptResult = m_decoder->ReadRow(line);
            if (m_keptResult != kNoImageError) return;
            CopyChannels(row, m_kept->template Strip<Sample>(m_keptWhole++, 1));
        }
    }

    std::shared_ptr<const ByteSource> m_source;
    int64_t m_start;
    int m_targetSize;
    std::unique_ptr<JpegDecoder<Sample>> m_decoder;
    std::optional<SpooledRows> m_kept;
    int32_t m_keptWhole = 0;  // so many of the kept rows
    ImageError m_keptResult = kNoImageError;
};

template <class Sample>
std::unique_ptr<JpegRowDecoder> Open(std::shared_ptr<const ByteSource> source, int64_t start,
                                     int targetSize, ImageError& result) {
    auto rows = std::make_unique<JpegRows<Sample>>(std::move(source), start, targetSize);
    result = rows->Open();
    if (result != kNoImageError) return nullptr;
    return rows;
}

template <class Sample>
bool HasDamage(const std::shared_ptr<const ByteSource>& source) {
    ImageError result = kNoImageError;
    // All data is read at the smallest scale, too.
    const auto decoder = OpenJpegDecoder<Sample>(source, 0, {.targetSize = 1}, result);
    if (!decoder) return true;
    std::vector<Sample> row(static_cast<size_t>(decoder->Width()) *
                            static_cast<size_t>(decoder->Components()));
    while (decoder->NextRow() < decoder->Height())
        if (decoder->ReadRow(row) != kNoImageError) return true;
    return decoder->HasDamage();
}

}  // namespace

bool IsDamagedJpeg(const std::string& path) {
    const std::shared_ptr<const ByteSource> source = OpenFileSource(path);
    const int bits = source ? ReadJpegHeader(*source, 0).bits : 0;
    return bits > 8 ? HasDamage<uint16_t>(source) : bits > 0 && HasDamage<uint8_t>(source);
}

std::unique_ptr<JpegRowDecoder> OpenJpegRows(std::shared_ptr<const ByteSource> source,
                                             int64_t start, int targetSize, bool isDeep,
                                             ImageError& result) {
    return isDeep ? Open<uint16_t>(std::move(source), start, targetSize, result)
                  : Open<uint8_t>(std::move(source), start, targetSize, result);
}

}  // namespace qm
