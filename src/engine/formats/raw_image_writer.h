// Files of nothing but samples (".raw"), for programs that work on with them: with a head and a
// small picture behind the samples, or without both.
#pragma once

#include "engine/formats/image_writer.h"

namespace qm {

class RawImageWriter : public ImageWriter {
 protected:
    bool StraightensFrames() const override { return false; }
    int FindObstacle(const FinalImageFormat& format, const WriteRequest& request) const override;
    bool Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;
    bool WriteRows(const PackedRows& rows, OutputFile& file) override;
    bool Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;

 private:
    FinalImageFormat m_format;
    bool m_hasHead = false;
};

}  // namespace qm
