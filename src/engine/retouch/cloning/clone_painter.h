// Paints cloned pixels: each stamp copies a patch through its brush to another place of the same
// picture. Preview, undo and the final image do it with the same functions, stamp by stamp in the
// order in which a person made them, since later ones may copy what earlier ones have painted.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "engine/frames/cloning_record.h"
#include "engine/image/rows.h"
#include "engine/retouch/cloning/brush_mask.h"

namespace qm {

// How the units of stamps lie on a picture. Rectangles may reach beyond what is there of it.
struct ClonePlace {
    DoublePoint corner;  // of the frame, in pixels
    double scaleX = 0;   // pixels for each unit
    double scaleY = 0;
    RECT frame;  // nothing is copied from or to its outside

    POINT ToPixel(POINT units) const;
    POINT ToUnits(POINT pixel) const;
    // With a size in pixels, and back.
    CloneBrush ToPixels(const CloneBrush& brush) const;
    CloneBrush ToUnits(const CloneBrush& brush) const;
};
// For a picture of `size` pixels that shows the part `shown` of the image. Both are in inches.
ClonePlace PlaceCloning(const DoubleRect& frame, const DoubleRect& shown, SIZE size);

// The picture, and perhaps further pieces of the same image from which patches can come.
template <class Sample>
struct ClonePiece {
    Rows<Sample> rows;
    POINT corner;  // where its first pixel lies

    RECT Place() const {
        return {corner.x, corner.y, corner.x + rows.width, corner.y + rows.count};
    }
};

// The size of the patch is that of the mask; places are in pixels. False when nothing was copied.
template <class Sample>
bool BlendClonePatch(std::span<const ClonePiece<Sample>> pieces, const RECT& frame,
                     const CloneStamp& stamp, const BrushMask& mask);

// Asked with the part that is done; true stops the painting.
using CloneProgress = std::function<bool(double fraction)>;
// False: stopped.
template <class Sample>
bool PaintStrokes(std::span<const ClonePiece<Sample>> pieces, const ClonePlace& place,
                  std::span<const CloneStroke> strokes, const CloneProgress& progress = {});

// Parts of the frame outside `view` whose pixels the view gets, directly or by way of each other.
std::vector<RECT> FindOutsideSources(const ClonePlace& place, std::span<const CloneStroke> strokes,
                                     const RECT& view);

// What the colours of the patch differ from those at its new place, on the average. The patch has
// `size` pixels here.
std::array<int16_t, 3> ComputeAutoColorOffsets(const ClonePiece<uint8_t>& picture,
                                               const RECT& frame, const CloneStamp& stamp,
                                               SIZE size);
// The place near `stamp.source` whose border fits best to that of the target.
POINT FindBestSourcePatch(const ClonePiece<uint8_t>& picture, const RECT& frame,
                          const CloneStamp& stamp, SIZE size);

}  // namespace qm
