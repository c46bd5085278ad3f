// Draws the frames of a page layout: the page view and the printer both use it, so that paper shows
// what the window did.
#pragma once

#include "engine/image/rows.h"
#include "engine/layout/text_places.h"
#include "platform/printing.h"

namespace qm {

// Millimetres.
TextSize MeasureTextMm(const RichText& text, double width);

// Picture, borders and texts. `picture` is what `pictureRectMm` shows; without one its place is
// grey. Places of templates are for the page view to draw.
void DrawPageFrame(PageCanvas& canvas, const LayoutFrame& frame, const LayoutPaper& paper,
                   HBITMAP picture);
// The same for a bitmap that holds only what the frame shows.
void DrawFramePart(PageCanvas& canvas, const LayoutFrame& frame, HBITMAP part);
void DrawFrameBorders(PageCanvas& canvas, const LayoutFrame& frame);
void DrawFrameTexts(PageCanvas& canvas, const LayoutFrame& frame, const LayoutPaper& paper);

// The memory of a bitmap as rows of red, green and blue; empty for a null one.
Rows<uint8_t> BitmapRows(HBITMAP bitmap);
// Three planes of the same size.
void CopyRows(const Rows<const uint8_t>& from, const Rows<uint8_t>& to);

}  // namespace qm
