// Reads the infrared channel of a scan's TIFF file: one linear sample for each pixel of the
// picture, delivered with 16 bits.
#pragma once

#include "engine/formats/tiff_reader.h"

namespace qm {

// A grey picture of the size of the visible one. `ReadImageInfo` fails where there is no channel.
class InfraredReader : public TiffReader {
 public:
    explicit InfraredReader(const std::string& path);

    ImageError ReadImageInfo(ImageFileInfo* info, ReadDepth depth = ReadDepth::kWhole) override;
    bool HasDeepSamples() const override { return true; }

 protected:
    std::unique_ptr<RowDecoder> OpenRows(ImageError& result) override;
};

}  // namespace qm
