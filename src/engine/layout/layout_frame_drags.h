// What a drag with the mouse makes of a frame of the page layout: resizing, turning, and moving a
// cropped picture inside its frame. Also which part of a frame lies under the mouse. Everything is
// in millimetres of the page; whoever calls knows how many of them a pixel has.
#pragma once

#include <functional>

#include "engine/layout/page_layout.h"

namespace qm {

// --- Under the mouse ------------------------------------------------------------------------

enum class LayoutFrameHandle {
    kNone = 0,
    kTopLeft = 1,
    kTop,
    kTopRight,
    kRight,
    kBottomRight,
    kBottom,
    kBottomLeft,
    kLeft,
    kInside = 9,
    kTurn = 10,     // the handle beside the right edge
    kCaption = 11,  // the text outside of the frame
};

// How far the handles reach, for the mouse's sake the same on the screen at every zoom.
struct HandleSizes {
    double corner = 0;   // half the side of the square around a corner
    double edge = 0;     // to both sides of an edge
    double outside = 0;  // what still counts as inside
    double turn = 0;     // from the right edge to the turning handle
};
HandleSizes HandleSizesAt(double mmPerUnit);  // a unit of dialog templates

DoublePoint TurnHandlePoint(const LayoutFrame& frame, const HandleSizes& sizes);

struct PageHit {
    uint32_t frame = 0;
    LayoutFrameHandle handle = LayoutFrameHandle::kNone;
};
// The topmost frame of the page; turning handles of selected frames come before everything else.
// `takes` chooses among the frames; none: all of them.
PageHit HitTestFrames(const PageLayout& layout, int page, DoublePoint point,
                      const HandleSizes& sizes,
                      const std::function<bool(const LayoutFrame&)>& takes = {});

// --- Drags ----------------------------------------------------------------------------------
// Each gets the layout as it was when the drag began, and the mouse as it is now.

struct ResizeRules {
    DoubleRect bounds;         // the paper
    double leastSize = 0;      // a smaller frame keeps its size
    bool isOtherWay = false;   // Alt: frees the proportions, or keeps them where they are free
    bool isSymmetric = false;  // Shift: about the middle of the frame
};
void ResizeFrame(PageLayout& layout, uint32_t frame, LayoutFrameHandle handle, DoublePoint mouse,
                 const ResizeRules& rules);
// In steps of 45 degrees with `inSteps`.
void TurnFrameTo(PageLayout& layout, uint32_t frame, DoublePoint mouse, bool inSteps);
// Moves the picture inside its frame, which it never leaves uncovered.
void PanPicture(LayoutFrame& frame, double dx, double dy);
bool IsCropped(const LayoutFrame& frame);

// --- Resolution -----------------------------------------------------------------------------

struct ShownPixels {
    double width = 0;  // of the picture's file, as far as the frame shows them
    double height = 0;
};
ShownPixels GetUprightPixels(const LayoutFrame& frame);  // as many as its sides of `UprightRect`
int GetPrintResolution(const LayoutFrame& frame);        // dots per inch; 0 without a picture

// Prints the picture at this resolution. In a frame that crops it grows or shrinks inside the
// frame, as far as it covers it; else the frame changes about its middle.
void SetPrintResolution(PageLayout& layout, uint32_t frame, double resolution);

}  // namespace qm
