// EPS files of one picture, and DCS files: a master with a plate for each printing ink, in one file
// or in five. All begin with a small TIFF picture for programs that can't draw PostScript.
#pragma once

#include <array>
#include <optional>

#include "engine/formats/eps_headers.h"
#include "engine/formats/image_writer.h"
#include "engine/image/spooled_rows.h"

namespace qm {

class EpsWriter : public ImageWriter {
 protected:
    int FindObstacle(const FinalImageFormat& format, const WriteRequest& request) const override;
    bool Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;
    bool WriteRows(const PackedRows& rows, OutputFile& file) override;
    bool Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) override;
    bool Commit(OutputFile& file) override;

 private:
    bool WritePreview(OutputFile& file);
    bool WriteComposite(const EpsDescription& image, OutputFile& file);
    bool WriteSingleDcs(const EpsDescription& image, OutputFile& file);
    bool WriteMultiDcs(const EpsDescription& image, OutputFile& file);
    // The samples of one ink as printers have them: 255 is white.
    bool WritePlate(int ink, OutputFile& file);
    bool StepPasses(int32_t row);

    FinalImageFormat m_format;
    int m_resolution = 72;
    // The header holds the thumbnail, which is known when all rows have passed.
    std::optional<SpooledRows> m_rows;
    int32_t m_rowsDone = 0;
    int64_t m_postScript = 0;                            // where it begins in the file
    std::array<std::string, kProcessInks> m_plateFiles;  // names without their folder
    std::array<std::unique_ptr<OutputFile>, kProcessInks> m_plates;

    // What the progress shows while the file is written.
    int m_pass = 0;
    int m_passes = 1;
    int m_itemIndex = 0;
    int m_itemCount = 0;
};

}  // namespace qm
