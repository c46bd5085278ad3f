// TIFF files: uncompressed, little-endian, all rows in one strip, so that rows are written as they
// come. A reduced picture, a thumbnail and the source's paths and caption follow the image.
#pragma once

#include "engine/formats/image_writer.h"
#include "engine/formats/written_tags.h"

namespace qm {

class TiffWriter : public ImageWriter {
 protected:
    int FindObstacle(const FinalImageFormat& format, const WriteRequest& request) const override;
    bool Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;
    bool WriteRows(const PackedRows& rows, OutputFile& file) override;
    bool Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;

 private:
    bool AppendReducedImage(const TurnedRows& image, const WriteRequest& request, OutputFile& file);
    bool AppendResources(const TurnedRows& image, const WriteRequest& request, OutputFile& file);
    bool AppendInfrared(const WriteRequest& request, OutputFile& file);

    WrittenPixels m_pixels;
    TiffDirectory m_directory;
};

}  // namespace qm
