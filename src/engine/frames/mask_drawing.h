// Selection masks as people draw them: areas under lasso, polygon and brush on the shown preview,
// and how a drawn area changes the stored mask. The mask tools (windows/frames/mask_tools.h) follow
// the mouse and use this.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "engine/frames/selection_masks.h"

namespace qm {

enum class MaskTool { kLasso = 1, kPolygon = 2, kBrush = 3, kRectangle = 4 };

// Empty for fewer than three points.
Region PolygonRegionFromPoints(std::span<const POINT> points);
// Empty when the points are within 5 pixels of each other.
Region RectangleSelection(POINT from, POINT to);

// The area that a round brush of 8 pixels covers, inside `bounds`.
class BrushStroke {
 public:
    BrushStroke(POINT start, const RECT& bounds);
    void LineTo(POINT point);
    const Region& Area() const { return m_area; }

 private:
    POINT m_last;
    RECT m_bounds;
    Region m_area;
};

// What a drawn area does to the mask that is there.
enum class MaskChange { kReplace, kAdd, kSubtract };

// `shownRect` is the whole image on the screen, mirrored and turned; the area lies in the same
// pixels. Without a mask of this name the area begins a new one. Red-eye areas without a name get
// one. Answers the mask's name, nothing when it couldn't be stored.
std::optional<std::string> StoreDrawnMask(FourCharCode type, const std::string& name,
                                          const Region& area, const RECT& shownRect,
                                          Orientation orientation, MaskChange change);

// Moves the mask by some pixels of the screen, inside the image. False when there is none or it
// couldn't be stored.
bool MoveStoredMask(FourCharCode type, const std::string& name, const RECT& shownRect,
                    Orientation orientation, POINT offset);

}  // namespace qm
