// PDF files of one page that shows one picture, without loss and in its true size.
#pragma once

#include <memory>
#include <vector>

#include "engine/formats/image_writer.h"

struct z_stream_s;

namespace qm {

class PdfWriter : public ImageWriter {
 public:
    PdfWriter();
    ~PdfWriter() override;

 protected:
    int FindObstacle(const FinalImageFormat& format, const WriteRequest& request) const override;
    bool Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;
    bool WriteRows(const PackedRows& rows, OutputFile& file) override;
    bool Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;

 private:
    // Objects are numbered in the order in which they begin.
    bool BeginObject(OutputFile& file);
    bool Write(OutputFile& file, const std::string& text);
    bool Compress(std::span<const uint8_t> bytes, bool isLast, OutputFile& file);

    std::vector<int64_t> m_objects;  // where they begin
    int64_t m_imageData = 0;
    std::unique_ptr<z_stream_s> m_stream;
    std::vector<uint8_t> m_packed;
};

}  // namespace qm
