#include "engine/formats/infrared_reader.h"

#include <vector>

namespace qm {
namespace {

// Samples of 8 bits, spread over the range of 16.
class WidenedRows : public RowDecoder {
 public:
    explicit WidenedRows(std::unique_ptr<RowDecoder> rows) : m_rows(std::move(rows)) {
        m_format = m_rows->Format();
        m_format.bits = 16;
    }

    int32_t DecodeRows(int32_t first, const Rows<uint8_t>& rows, ImageError& result) override {
        return m_rows->DecodeRows(first, rows, result);
    }

    int32_t DecodeRows(int32_t first, const Rows<uint16_t>& rows, ImageError& result) override {
        std::vector<uint8_t> samples(static_cast<size_t>(rows.width) *
                                     static_cast<size_t>(rows.count));
        const Rows<uint8_t> narrow = InterleavedRows(samples.data(), rows.width, rows.count, 1);
        const int32_t whole = m_rows->DecodeRows(first, narrow, result);
        for (int32_t y = 0; y < whole; ++y) {
            for (int32_t x = 0; x < rows.width; ++x) {
                rows.At(x, y) = static_cast<uint16_t>(narrow.At(x, y) * 257);
            }
        }
        return whole;
    }

 private:
    std::unique_ptr<RowDecoder> m_rows;
};

}  // namespace

InfraredReader::InfraredReader(const std::string& path) : TiffReader(path) { AllowDeepSamples(); }

ImageError InfraredReader::ReadImageInfo(ImageFileInfo* info, ReadDepth depth) {
    const ImageError result = TiffReader::ReadImageInfo(info, depth);
    if (result != kNoImageError) return result;
    if (!InfraredLayout()) return kReadTagMissing;
    if (info) {
        info->info.channels = 1;
        info->info.bitsPerSample = 16;
    }
    return kNoImageError;
}

std::unique_ptr<RowDecoder> InfraredReader::OpenRows(ImageError& result) {
    result = InfraredLayout() ? kNoImageError : kReadBadData;
    if (result != kNoImageError) return nullptr;
    auto rows = std::make_unique<TiffRows>(m_source, *InfraredLayout());
    if (rows->Format().bits == 16) return rows;
    return std::make_unique<WidenedRows>(std::move(rows));
}

}  // namespace qm
