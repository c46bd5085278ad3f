// Reads the infrared channel that a scan has stored at the end of its TIFF file: one sample of 16
// bits for each pixel of the picture, linear, top row first, in the byte order of the file.
#pragma once

#include "engine/formats/tiff_reader.h"

namespace qm {

// A grey picture of the size of the visible one. `ReadImageInfo` fails where there is no channel.
class InfraredReader : public TiffReader {
 public:
    explicit InfraredReader(const std::string& path);

    int ReadImageInfo(ImageFileInfo* info, bool quick = false) override;
    bool HasDeepSamples() const override { return true; }

 protected:
    std::unique_ptr<RowDecoder> OpenRows(int& result) override;
};

}  // namespace qm
