// JPEG files of 8 bits a sample, and of 12 bits for images of 16 bits. Rows are compressed as they
// come; thumbnail, profile and Exif block stand in front of them in the file.
#pragma once

#include <memory>

#include "engine/formats/image_writer.h"
#include "engine/formats/jpeg_codec.h"

namespace qm {

class JpegWriter : public ImageWriter {
 protected:
    int FindObstacle(const FinalImageFormat& format, const WriteRequest& request) const override;
    bool Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;
    bool WriteRows(const PackedRows& rows, OutputFile& file) override;
    bool Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;

 private:
    template <class Sample>
    bool WriteSamples(JpegEncoder<Sample>& encoder, const PackedRows& rows) const;
    void AppendSegment(uint8_t marker, std::span<const uint8_t> data);
    // `tags` are those of the new file.
    void AppendResources(const TurnedRows& image, const WriteRequest& request,
                         const TiffDirectory& tags);
    void AppendProfile(std::span<const uint8_t> profile);
    void AppendExif(const WriteRequest& request, TiffDirectory tags);

    FinalImageFormat m_format;
    // The thumbnail is known when all rows have passed, so the compressed picture waits for it.
    std::vector<uint8_t> m_stream;
    std::vector<uint8_t> m_segments;
    std::unique_ptr<JpegEncoder<uint8_t>> m_encoder;
    std::unique_ptr<JpegEncoder<uint16_t>> m_deepEncoder;
};

}  // namespace qm
