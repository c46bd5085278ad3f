// The rows of a finished image as the person wants them: mirrored, turned by quarters and, where
// the frame stands askew, straightened. File writers, the host and the printer read through
// `TurnedRows`, so that all of them deliver the same picture.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/image/finished_rows.h"
#include "engine/image/orientation.h"
#include "engine/image/progress.h"
#include "engine/image/spooled_rows.h"

namespace qm {

struct RowsTurn {
    Orientation orientation;
    // A frame that stands askew: its angle as the frame has it (radians), and two sizes in pixels.
    // The image covers the box around the turned frame; what is delivered is the frame alone.
    float fineRotation = 0;
    SIZE frame;
    SIZE box;
    // The scale across the frame through that down it, before the picture is turned by quarters.
    double aspect = 1;

    std::string temporaryFolder;  // private to this session, for images beyond the memory budget
    int64_t memoryBudget = SpooledRows::kMemoryBudget;
    // What the progress shows: image `itemIndex` of `itemCount`.
    int itemIndex = 0;
    int itemCount = 0;

    // Line art is never straightened.
    bool Straightens(const FinalImageFormat& format) const {
        return fineRotation != 0 && format.kind != PixelKind::LineArt;
    }
};

// Steps the progress while it reads. When the person stops it, `Read` gives no rows and
// `IsProgressAborted` is true.
class TurnedRows : public FinishedRows {
 public:
    // `source` must live as long as this.
    TurnedRows(FinishedRows& source, const RowsTurn& turn);

    const FinalImageFormat& Format() const override { return m_format; }
    std::string Read(int32_t count, RowBlock& rows) override;
    // Not straightened; the two below are.
    const ProgressImage& Pictures() const override { return m_source.Pictures(); }

    ProgressImage::Picture Thumbnail() const { return Straighten(Pictures().Thumbnail()); }
    ProgressImage::Picture Shown() const { return Straighten(Pictures().Shown()); }

 private:
    std::string ReadSource(int32_t count, RowBlock& rows);
    std::string ReadOriented(int32_t count, RowBlock& rows);
    std::string ReadStraightened(int32_t count, RowBlock& rows);
    std::string SpoolStrips();
    std::string SpoolAskew();
    void TurnChunk();
    void MirrorRows(RowBlock& rows);
    ProgressImage::Picture Straighten(ProgressImage::Picture picture) const;

    FinishedRows& m_source;
    const RowsTurn m_turn;
    FinalImageFormat m_oriented;  // of the image before it is straightened
    FinalImageFormat m_format;

    int32_t m_rowsRead = 0;  // of the source
    int32_t m_rowsOriented = 0;
    int32_t m_rowsStraightened = 0;
    RowBlock m_filler;  // one row, for sources that end too early

    // For turns by a quarter the source lies in strips of columns, one below the other: each strip
    // becomes rows of the turned image, so none needs more than its own part of the file.
    std::optional<SpooledRows> m_strips;
    int32_t m_stripWidth = 0;  // samples
    int32_t m_stripsTurned = 0;
    RowBlock m_chunk;  // turned rows that are there
    int32_t m_chunkRowsRead = 0;

    std::optional<SpooledRows> m_askew;
    std::optional<ProgressScope> m_progress;  // of the pass that goes over the image now
};

}  // namespace qm
