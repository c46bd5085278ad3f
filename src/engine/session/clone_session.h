// A person retouches the current frame on the preview: chooses where pixels come from and paints
// with them. Each step of the brush changes only the pixels below it; the strokes become the
// frame's when they are stored. All places are pixels of the preview as it is shown.
#pragma once

#include <optional>
#include <vector>

#include "engine/frames/cloning_record.h"
#include "engine/frames/preview_geometry.h"
#include "engine/image/row_block.h"
#include "engine/retouch/cloning/clone_painter.h"

namespace qm {

class CloneSession {
 public:
    // With what the frame has. Its brush is as it was left.
    CloneSession();

    // In inches, as they are shown.
    struct BrushSize {
        double width = 0;
        double height = 0;
    };
    // The smallest and the largest width or height.
    static double SmallestBrush();
    static double LargestBrush();

    // Its size in pixels follows from `size`.
    CloneBrush brush;
    BrushSize size;
    SIZE ShownBrush() const;

    // The middle of the patch that the next stroke begins with.
    void SetSource(POINT middle);
    bool HasSource() const { return m_source || m_way; }
    // Of the patch that is copied to the brush when its middle is here. Nothing before there is
    // one.
    std::optional<POINT> SourceOf(POINT middle) const;

    // False when there is nothing to copy from.
    bool BeginStroke(POINT middle);
    void ContinueStroke(POINT middle);
    void EndStroke();
    bool IsPainting() const { return m_isPainting; }
    bool UndoStroke();
    size_t CountStrokes() const { return m_cloning.strokes.size(); }
    bool IsChanged() const { return m_isChanged; }  // since it began

    // Paints again on a preview that was computed or read anew.
    void FollowPreview();
    // Gives the frame its strokes. False when they can't be stored.
    bool Store();
    // Writes the frame with its strokes into the store alone, where it is found after a crash.
    // `SaveFrameList` ends that.
    void KeepInStore();

 private:
    // Pixels that are painted on: the part of the frame on the preview, or one outside of it.
    struct Piece {
        RECT area;  // in pixels of the preview's picture
        RowBlock plain;
        RowBlock painted;
    };

    void StrokesChanged() {
        m_isChanged = true;
        m_isKept = false;
    }
    bool StoreFor(FrameSettings& frame);
    void ReadPreview();
    void AddOutside(const RECT& area);
    void ReapplyStrokes();
    std::vector<ClonePiece<uint8_t>> Pieces();
    void Show(const RECT& changed) const;
    RECT ToPicture(POINT middle) const;
    void Stamp(POINT middle);

    Cloning m_cloning;
    bool m_isChanged = false;
    bool m_isKept = true;
    int32_t m_keptId = 0;  // the record that only the store names
    ClonePlace m_place;
    int m_previewVersion = 0;
    PreviewGeometry m_geometry;
    SIZE m_previewSize;
    DoubleRect m_previewArea;
    std::vector<Piece> m_pieces;  // the first one is shown

    std::optional<POINT> m_source;  // until a stroke begins there
    std::optional<POINT> m_way;     // from the brush to its source
    bool m_isPainting = false;
    POINT m_last;
    CloneStroke m_stroke;
    BrushMask m_mask;
    RECT m_changed;
};

}  // namespace qm
