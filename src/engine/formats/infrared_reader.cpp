#include "engine/formats/infrared_reader.h"

#include <vector>

#include "engine/base/byte_fields.h"

namespace qm {
namespace {

class InfraredRows : public RowDecoder {
 public:
    InfraredRows(std::shared_ptr<const ByteSource> source, const StoredScan& scan)
        : m_source(std::move(source)),
          m_position(scan.infraredPosition),
          m_order(scan.infraredOrder) {
        m_format = {scan.infraredWidth, scan.infraredHeight, 1, 16};
    }

    int32_t DecodeRows(int32_t, const Rows<uint8_t>&, int& result) override {
        result = kReadFailed;
        return 0;
    }

    int32_t DecodeRows(int32_t first, const Rows<uint16_t>& rows, int& result) override {
        const auto rowBytes = size_t{2} * static_cast<size_t>(rows.width);
        std::vector<uint8_t> bytes(rowBytes * static_cast<size_t>(rows.count));
        const size_t got =
            m_source->ReadAt(m_position + static_cast<int64_t>(rowBytes) * first, bytes);
        const auto whole = static_cast<int32_t>(got / rowBytes);
        if (whole < rows.count) result = kReadBadData;
        const uint8_t* sample = bytes.data();
        for (int32_t y = 0; y < whole; ++y) {
            for (int32_t x = 0; x < rows.width; ++x, sample += 2) {
                rows.At(x, y) = *ReadField<uint16_t>({sample, 2}, 0, m_order);
            }
        }
        return whole;
    }

 private:
    std::shared_ptr<const ByteSource> m_source;
    int64_t m_position;
    std::endian m_order;
};

}  // namespace

InfraredReader::InfraredReader(const std::string& path) : TiffReader(path) { AllowDeepSamples(); }

int InfraredReader::ReadImageInfo(ImageFileInfo* info, bool quick) {
    const int result = TiffReader::ReadImageInfo(info, quick);
    if (result != kReadDone) return result;
    if (GetStoredScan().infraredPosition == 0) return kReadTagMissing;
    if (info) {
        info->info.channels = 1;
        info->info.bitsPerSample = 16;
    }
    return kReadDone;
}

std::unique_ptr<RowDecoder> InfraredReader::OpenRows(int& result) {
    result = GetStoredScan().infraredPosition == 0 ? kReadBadData : kReadDone;
    if (result != kReadDone) return nullptr;
    return std::make_unique<InfraredRows>(m_source, GetStoredScan());
}

}  // namespace qm
