// A whole page layout as one plain value: its pages with their frames, guides and grid. The layout
// window changes and shows it, documents and the store of settings keep it, the print job prints
// it. A copy is an undo point.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/layout/layout_frame.h"
#include "engine/layout/page_guides.h"

namespace qm {

// The paper that the layout is made for, as the printer's settings say. Millimetres.
struct LayoutPaper {
    double width = 210;
    double height = 297;
    DoubleRect printable = {5, 5, 200, 287};
    bool operator==(const LayoutPaper&) const = default;
};

// How pictures take the places of a template.
struct SlotFitting {
    bool rotatesToFit = false;
    bool cropsToFill = false;
    bool operator==(const SlotFitting&) const = default;
};

struct PageLayout {
    int pageCount = 1;
    int currentPage = 1;              // from 1
    std::vector<LayoutFrame> frames;  // of all pages; later ones lie above earlier ones

    std::vector<PageGuide> guides;
    GridSettings grid;
    bool guidesShown = true;
    bool templatesShown = true;
    bool textBoxesShown = true;
    bool snapEnabled = true;

    // Null when there is none, and for 0. Pointers hold until frames are added or removed.
    LayoutFrame* FindFrame(uint32_t layerNumber);
    const LayoutFrame* FindFrame(uint32_t layerNumber) const;
    LayoutFrame* LinkedFrameOf(const LayoutFrame& frame);
    const LayoutFrame* LinkedFrameOf(const LayoutFrame& frame) const;

    bool operator==(const PageLayout&) const = default;
};

// Limits what a file says to what a layout can have. Frames without a place are left out.
void MakeSound(PageLayout& layout);
constexpr int kMaxPages = 1280;
constexpr size_t kMaxFramesOnPage = 1280;

// --- Adding, linking and removing frames ----------------------------------------------------

// Gives the frame its layer number, if it has none, and puts it above all others. Answers the
// number.
uint32_t AppendFrame(PageLayout& layout, LayoutFrame frame);
// A copy on another page, not selected. With a place for pictures comes the picture that fills it.
uint32_t DuplicateFrameToPage(PageLayout& layout, uint32_t frame, int page);
void RemoveFrame(PageLayout& layout, uint32_t frame);
// Gives the frames the numbers 1, 2, 3... in their order.
void RenumberLayers(PageLayout& layout);

// Puts a picture into a place that a template made. The picture takes over its borders.
void LinkFrames(PageLayout& layout, uint32_t picture, uint32_t slot);
void UnlinkFrame(PageLayout& layout, uint32_t frame);
// Brings each picture just above the place that it fills.
void KeepTemplatesUnderPictures(PageLayout& layout);

// Both change a frame and take along what is linked to it.
void OffsetWithPartner(PageLayout& layout, uint32_t frame, double dx, double dy);
void SetRectWithPartner(PageLayout& layout, uint32_t frame, const DoubleRect& rect);

// --- Pages ----------------------------------------------------------------------------------

// Frames and guides of later pages stay with their page.
void InsertPage(PageLayout& layout, int after);
// The last page only loses what is on it.
void DeletePage(PageLayout& layout, int page);

}  // namespace qm
