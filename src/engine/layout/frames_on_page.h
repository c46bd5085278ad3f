// What is done with the frames of one page: counting and finding them, their order, turning,
// centring and fitting the selected ones, and finding room for new ones.
#pragma once

#include <optional>
#include <span>

#include "engine/base/geometry/direction.h"
#include "engine/layout/page_layout.h"

namespace qm {

// --- Counting and finding -------------------------------------------------------------------

enum class FrameKind {
    kAll,
    kContent,   // pictures and texts, without empty places of templates
    kPictures,  // of people, in a place or not
    kTexts,
    kSlots,      // places of templates
    kFreeSlots,  // ... without a picture
};

// Layer numbers of the page's frames, the lowest first.
std::vector<uint32_t> FramesOnPage(const PageLayout& layout, int page,
                                   FrameKind kind = FrameKind::kAll);
std::vector<uint32_t> SelectedOnPage(const PageLayout& layout, int page,
                                     FrameKind kind = FrameKind::kAll);
// The places of templates as one reads a page: row by row, from the left.
std::vector<uint32_t> SlotsInReadingOrder(const PageLayout& layout, int page, double paperHeight,
                                          FrameKind kind = FrameKind::kSlots);
// The place that the next picture goes to: a free selected one, else the first free one.
uint32_t FirstFreeSlot(const PageLayout& layout, int page, double paperHeight);

// --- Changing -------------------------------------------------------------------------------
// The caller takes an undo point first.

void SelectAllOnPage(PageLayout& layout, int page);
void UnselectAll(PageLayout& layout);
void DeleteSelectedOnPage(PageLayout& layout, int page);
void DeleteAllOnPage(PageLayout& layout, int page);
void DeleteTemplateFrames(PageLayout& layout, int page);  // texts of templates, too

enum class StackMove { kForward, kBackward, kToFront, kToBack };
// Past the neighbours on its page; places of templates don't count.
void MoveInStack(PageLayout& layout, uint32_t frame, StackMove move);

void CentreSelectedFrames(PageLayout& layout, int page, const DoubleRect& printable);
void FitSelectedFrames(PageLayout& layout, int page, const DoubleRect& printable);
void ToggleCroppingMode(PageLayout& layout, int page);
void NudgeSelectedFrames(PageLayout& layout, int page, double dx, double dy);

// Turns the selected frames of the page. A picture in a place is fitted into it anew, or takes it
// along when `turnsSlots`.
void TurnSelectedFrames(PageLayout& layout, int page, int quarterTurns, bool mirrorH, bool mirrorV,
                        const SlotFitting& fitting, bool turnsSlots);
// Puts a picture into a place and links both.
bool ReplaceFramePicture(PageLayout& layout, uint32_t slot, uint32_t picture,
                         const SlotFitting& fitting);
// For a file that was turned, cropped or replaced after its picture was placed: `pixels` is what it
// has now. Nothing is stretched. What showed whole stays whole, and what was cropped, or has an
// exact size, fills its frame. False when that changes nothing on the page.
bool TakePictureSize(PageLayout& layout, uint32_t picture, SIZE pixels);
// For a file whose pixels were turned, so that it needs other turns than before to stand upright:
// it stands on the page as before. False when it needs the same.
bool TakeUprightTurns(PageLayout& layout, uint32_t picture, int uprightTurns);

// Moves each selected frame to the next guide, dot of the grid or edge of the printable area.
void SnapToNextLine(PageLayout& layout, int page, const LayoutPaper& paper, Direction direction,
                    double leastGridDistance);

// --- Room -----------------------------------------------------------------------------------

// Frames that the paper doesn't show any more, on all pages. A picture that left it alone stays
// with its place.
std::vector<uint32_t> FramesOutside(const PageLayout& layout, const DoubleRect& printable);
void MoveFrameInside(PageLayout& layout, uint32_t frame, const DoubleRect& bounds);  // and partner

// The first free place for a rectangle and its caption in `area`, row by row from the top.
// `obstacles` stay `marginX` and `marginY` away.
std::optional<DoublePoint> SearchFreeRect(const DoubleRect& area,
                                          std::span<const DoubleRect> obstacles,
                                          const DoubleRect& frame, const DoubleRect& caption,
                                          double marginX, double marginY);

}  // namespace qm
