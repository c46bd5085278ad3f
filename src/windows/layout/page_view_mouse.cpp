// What the mouse does on the page: choosing, moving, resizing and turning frames, dragging guides,
// drawing text boxes.
#include <algorithm>
#include <filesystem>

#include "engine/base/geometry/rects.h"
#include "engine/settings/album_folders.h"
#include "platform/resources.h"
#include "platform/transfer.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"
#include "windows/layout/layout_texts.h"
#include "windows/layout/page_view.h"
#include "windows/print/page_drawing.h"

namespace qm {
namespace {

constexpr int kInfoTool = 1;      // of the tooltip
constexpr int kSnapDistance = 4;  // units
constexpr int kLeastFrame = 10;   // units
constexpr int kLeastBand = 5;     // units

// The corners share the default. OnSetCursor also borrows the top and left handles for guides,
// which move in the same directions.
int CursorOf(LayoutFrameHandle handle) {
    switch (handle) {
        case LayoutFrameHandle::kTop:
        case LayoutFrameHandle::kBottom:
            return kResizeHeightCursor;
        case LayoutFrameHandle::kLeft:
        case LayoutFrameHandle::kRight:
            return kResizeWidthCursor;
        case LayoutFrameHandle::kInside:
        case LayoutFrameHandle::kTurn:
            return kMoveCursor;
        default:
            return kResizeCursor;
    }
}

// The points may come in any order, so a drag up and to the left works too: (50, 80) and (20, 30)
// give a corner at (20, 30) with a size of 30 x 50.
DoubleRect Between(DoublePoint a, DoublePoint b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(a.x - b.x), std::abs(a.y - b.y)};
}

// To the end of the printable area, or else to its beginning.
SnapResult SnapToMargins(const DoubleRect& rect, const DoubleRect& area, double reach) {
    // Gives the signed way to the margin, or 0. For an area from 10 to 200, a length of 50 and a
    // reach of 3, a start at 148 gives 2 and a start at 12 gives -2. When both ends are in reach,
    // the far one wins.
    const auto snap = [reach](double start, double length, double from, double room) {
        const double toEnd = from + room - start - length;
        if (std::abs(toEnd) <= reach) return toEnd;
        return std::abs(from - start) <= reach ? from - start : 0;
    };
    // Only dx and dy are set here, so callers go by these and not by isSnapped.
    SnapResult snapped;
    snapped.dx = snap(rect.x, rect.width, area.x, area.width);
    snapped.dy = snap(rect.y, rect.height, area.y, area.height);
    return snapped;
}

// What is linked comes along once, also when both are among them.
void OffsetFrames(PageLayout& layout, const std::vector<uint32_t>& frames, double dx, double dy) {
    for (const uint32_t number : frames) {
        const uint32_t partner = layout.FindFrame(number)->linkedLayer;
        // The partner moves with whichever comes first in the list. With 3 and 7 linked and both
        // chosen, 3 moves the two and 7 is skipped. A partner that is not in the list is found at
        // its end, so the frame counts as first. Each number must belong to a frame that exists.
        const bool isSecond =
            std::ranges::find(frames, partner) < std::ranges::find(frames, number);
        if (!isSecond) OffsetWithPartner(layout, number, dx, dy);
    }
}

// What lies in the albums folder is named from there.
std::string ShownPath(const std::string& path) {
    const std::string albums = CreateAlbumsFolder().value_or("");
    if (albums.empty() || !path.starts_with(albums)) return path;
    // Counts on a separator at the end of the albums path: parent_path then drops only this, and
    // filename gives the folder's own name. With `C:\Pictures\Albums\`, the file
    // `C:\Pictures\Albums\Trip\a.jpg` is shown as `Albums\Trip\a.jpg`.
    const std::filesystem::path folder = std::filesystem::path(albums).parent_path().filename();
    return (folder / path.substr(albums.size())).string();
}

// The text about a frame that its tooltip shows.
std::string GetFrameInfoText(const LayoutFrame& frame, LayoutUnit unit) {
    if (frame.isTextFrame) return LoadString(kFreeTextText);
    // Pixels and size are both taken upright, so that width stands with width when the picture is
    // turned.
    const ShownPixels pixels = GetUprightPixels(frame);
    const DoubleRect rect = UprightRect(frame);
    const auto whole = [](double number) { return std::to_string(std::lround(number)); };
    return ShownPath(frame.picturePath) + "\n" + FormatLength(rect.width, unit) + " x " +
           FormatLength(rect.height, unit) + " " +
           LoadString(unit == LayoutUnit::kInch ? kInchText : kCmText) + "\n" +
           whole(pixels.width) + " x " + whole(pixels.height) + " Pix\n" +
           std::to_string(GetPrintResolution(frame)) + " dpi";
}

}  // namespace

// --- Under the mouse ------------------------------------------------------------------------

HandleSizes PageView::Handles() const {
    // The millimetres for one unit shrink as the zoom grows, so handles keep their size on the
    // screen: at 4 pixels per millimetre a one-pixel unit is 0.25 mm, at 8 it is 0.125.
    return HandleSizesAt(UnitsToPixels(Item(), 1) / GetScale().pixelsPerMm);
}

PageHit PageView::HitFrame(DoublePoint point) const {
    // Places of a template can only be hit while they are shown. Callers take frame 0 as nothing
    // hit.
    return HitTestFrames(m_open.layout, m_open.layout.currentPage, point, Handles(),
                         [this](const LayoutFrame& frame) {
                             return !frame.IsSlot() || m_open.layout.templatesShown;
                         });
}

uint32_t PageView::SlotAt(DoublePoint point, uint32_t except) const {
    if (!m_open.layout.templatesShown) return 0;
    for (const uint32_t number :
         SlotsInReadingOrder(m_open.layout, m_open.layout.currentPage, m_open.paper.height)) {
        const LayoutFrame& slot = *m_open.layout.FindFrame(number);
        // Turning the point back by the angle of the place lets an upright rectangle be tested.
        // Places that already hold a picture count too; the first in reading order wins where
        // several overlap.
        const DoublePoint inside = TurnAbout(point, GetRectCenter(slot.pageRectMm), -slot.angle);
        if (number != except && IsPointInRect(inside, slot.pageRectMm)) return number;
    }
    return 0;
}

uint32_t PageView::CaptionAt(DoublePoint point) const {
    const std::vector<LayoutFrame>& frames = m_open.layout.frames;
    // Goes from the last frame to the first, so that the caption drawn on top is found before
    // those below it.
    for (auto frame = frames.rbegin(); frame != frames.rend(); ++frame) {
        if (frame->page != m_open.layout.currentPage || frame->isTextFrame || frame->IsSlot() ||
            frame->outerText.IsEmpty())
            continue;
        const TextPlace place = PlaceText(*frame, FrameText::kOuter, m_open.paper, MeasureTextMm);
        // The rectangle of the text belongs to the upright frame, so the point is turned back by
        // UprightAngle and not by the full angle.
        if (IsPointInRect(TurnAbout(point, GetRectCenter(frame->pageRectMm), -UprightAngle(*frame)),
                          place.rect))
            return frame->layerNumber;
    }
    return 0;
}

bool PageView::OnSetCursor(POINT point) {
    // Comes before any hit test, because the next press draws a text box even over a frame.
    if (m_isTextBoxMode) {
        return SetCursorShape(kNewFrameCursor);
    }
    const DoublePoint onPage = ToPage(point);
    const PageHit hit = HitFrame(onPage);
    const LayoutFrame* const frame = m_open.layout.FindFrame(hit.frame);
    if (frame) {
        const bool movesPicture =
            hit.handle == LayoutFrameHandle::kInside && IsKeyDown(VK_SHIFT) && IsCropped(*frame);
        return SetCursorShape(movesPicture ? kHandCursor : CursorOf(hit.handle));
    }
    // Guides are looked for only where no frame was hit, in the same order as a press does it, so
    // that the cursor promises what will happen.
    if (m_open.layout.guidesShown) {
        const auto guide =
            HitTestGuides(m_open.layout.guides, m_open.layout.currentPage, onPage, Handles().edge);
        if (guide) {
            return SetCursorShape(CursorOf(m_open.layout.guides[*guide].isHorizontal
                                               ? LayoutFrameHandle::kTop
                                               : LayoutFrameHandle::kLeft));
        }
    }
    return SetCursorShape(IDC_ARROW);
}

void PageView::ShowInfo(uint32_t number) {
    const LayoutFrame* const frame = m_open.layout.FindFrame(number);
    // The mouse reports every small move, and the tooltip is built only when the frame changes.
    // Its text therefore stays as it was until something calls this with 0, as a press does; the
    // next move then shows the new size.
    if (m_infoFrame == number) return;
    m_infoFrame = number;
    // The tool goes first, since the next one has the same id.
    RemoveTool(GetParentWindow(), Item(), kInfoTool);
    if (!frame) return HideTip();
    AddTool({.owner = GetParentWindow(),
             .control = Item(),
             .id = kInfoTool,
             .text = GetFrameInfoText(*frame, m_open.prefs.unit),
             .maxWidth = UnitsToPixels(Item(), 400)});
}

bool PageView::OnMouseMove(POINT point) {
    const DoublePoint onPage = ToPage(point);
    const PageHit hit = HitFrame(onPage);
    const LayoutFrame* const frame = m_open.layout.FindFrame(hit.frame);
    // Over a handle or a place of a template no frame is reported.
    const bool isInside = hit.handle == LayoutFrameHandle::kInside && frame && !frame->IsSlot();
    ShowInfo(isInside ? hit.frame : 0);
    m_events.mouseMoved(onPage, isInside ? hit.frame : 0);
    return false;
}

void PageView::OnMouseLeave() {
    ShowInfo(0);
    m_events.mouseMoved({}, 0);
}

bool PageView::OnRButtonDown(POINT point) {
    // The menu is about the frame under the mouse.
    m_events.endTextEditing();
    const uint32_t hit = HitFrame(ToPage(point)).frame;
    // A frame that is already selected keeps the others selected with it, so the menu can be about
    // them all. A click beside the frames leaves the selection alone.
    if (hit != 0 && !m_open.layout.FindFrame(hit)->isSelected) SelectOnly(hit);
    ClientToScreen(GetParentWindow(), &point);
    m_events.showMenu(point);
    return true;
}

// --- A press of the button ------------------------------------------------------------------

bool PageView::OnLButtonDown(POINT point, bool isDoubleClick) {
    // Done before any frame is looked up, so that no pointer is held while the handler may change
    // the layout.
    m_events.endTextEditing();
    ShowInfo(0);
    SetFocus(Item());
    const DoublePoint onPage = ToPage(point);
    if (m_isTextBoxMode) {
        // The mode lasts for one press, even if the box then stays too small.
        m_isTextBoxMode = false;
        NewTextFrame(point);
        return true;
    }
    PageHit hit = HitFrame(onPage);
    // Captions can lie outside their picture, where HitFrame finds nothing. A press on one then
    // counts as a press inside the picture.
    const uint32_t caption = hit.frame == 0 ? CaptionAt(onPage) : 0;
    if (caption != 0) hit = {caption, LayoutFrameHandle::kInside};
    LayoutFrame* const frame = m_open.layout.FindFrame(hit.frame);

    // The order of these cases matters. A double click comes before the handles, and panning a
    // cropped picture comes before PressFrame, which would take Shift as a wish to change the
    // selection.
    if (isDoubleClick && frame && !frame->IsSlot()) {
        const bool isOuter = frame->isTextFrame || caption != 0;
        m_events.editText(hit.frame, isOuter ? FrameText::kOuter : FrameText::kInner);
    } else if (frame && hit.handle != LayoutFrameHandle::kInside) {
        TrackHandle(hit.frame, hit.handle, point);
    } else if (frame && frame->isSelected && IsKeyDown(VK_SHIFT) && IsCropped(*frame)) {
        TrackCropPan(hit.frame, point);
    } else if (frame) {
        PressFrame(hit.frame, point);
    } else {
        const auto guide = m_open.layout.guidesShown
                               ? HitTestGuides(m_open.layout.guides, m_open.layout.currentPage,
                                               onPage, Handles().edge)
                               : std::nullopt;
        // DragGuide gets a copy of the guide, as it changes the list while it runs.
        guide ? DragGuide(m_open.layout.guides[*guide], guide) : SelectWithBand(point);
    }
    return true;
}

void PageView::SelectOnly(uint32_t number) {
    UnselectAll(m_open.layout);
    m_open.layout.FindFrame(number)->isSelected = true;
    m_open.changed();
}

void PageView::PressFrame(uint32_t number, POINT pressed) {
    const bool adds = IsKeyDown(VK_CONTROL) || IsKeyDown(VK_SHIFT);
    LayoutFrame& frame = *m_open.layout.FindFrame(number);
    const bool wasSelected = frame.isSelected;
    // With Ctrl or Shift the press only switches this frame on or off and never begins a drag.
    if (adds) {
        frame.isSelected = !wasSelected;
        m_open.changed();
        return;
    }
    // Selecting at once lets an unselected frame be dragged in the same press. One that was
    // selected before keeps its companions until it is clear that this is a click; otherwise
    // several frames could not be dragged together.
    if (!wasSelected) SelectOnly(number);
    POINT onScreen = pressed;
    ClientToScreen(GetParentWindow(), &onScreen);
    // DragDetect waits until the mouse leaves a small area or the button is up, and needs the
    // point on the screen.
    if (DragDetect(Item(), onScreen)) {
        MoveFrames(number, pressed);
    } else if (wasSelected) {
        SelectOnly(number);  // a click, not a drag
    }
}

// --- Moving frames --------------------------------------------------------------------------

PageView::Snapped PageView::SnapRect(const DoubleRect& rect, DoublePoint mouse,
                                     uint32_t dragged) const {
    const PageLayout& layout = m_open.layout;
    const LayoutFrame* const frame = layout.FindFrame(dragged);
    const bool movesSlots = !m_open.Selected(FrameKind::kSlots).empty();
    // Places attract new pictures, which come with number 0, and dragged ones, but no texts, and
    // nothing while places are moved themselves. This holds even when snapping is off.
    if (!frame || (frame->IsPicture() && !movesSlots)) {
        // The place that the picture already has is left out, so that it can be moved a little
        // within it.
        const uint32_t slot = SlotAt(mouse, frame ? frame->linkedLayer : 0);
        if (const LayoutFrame* const place = layout.FindFrame(slot))
            return {{place->pageRectMm.x, place->pageRectMm.y}, slot};
    }
    if (!layout.snapEnabled) return {{rect.x, rect.y}};
    SnapResult snapped = SnapToLines(rect);
    // The margins get their turn only when neither a guide nor the grid was near.
    if (!snapped.isSnapped) snapped = SnapToMargins(rect, m_open.paper.printable, SnapReach());
    return {{rect.x + snapped.dx, rect.y + snapped.dy}};
}

DoublePoint PageView::SnapPoint(DoublePoint point) const {
    if (!m_open.layout.snapEnabled) return point;
    // A rectangle without size has all its edges at the point, so the same search serves both.
    const SnapResult snapped = SnapToLines({point.x, point.y, 0, 0});
    return {point.x + snapped.dx, point.y + snapped.dy};
}

double PageView::SnapReach() const {
    // The reach is the same on the screen at any zoom. With one pixel for each unit, 4 units are 1
    // mm at 4 pixels per millimetre and 0.5 mm at 8.
    return kSnapDistance * UnitsToPixels(Item(), 1) / GetScale().pixelsPerMm;
}

// Guides come before the grid.
SnapResult PageView::SnapToLines(const DoubleRect& rect) const {
    const PageLayout& layout = m_open.layout;
    const double reach = SnapReach();
    SnapResult snapped;
    if (layout.guidesShown) snapped = SnapToGuides(layout.guides, layout.currentPage, rect, reach);
    if (!snapped.isSnapped && layout.grid.isShown) {
        // The grid is asked for with twice the reach as the least distance. If lines were closer,
        // every position would be in reach of one, and nothing could be put between them.
        snapped =
            SnapToGrid(GetGridLines(layout.grid, m_open.paper.printable, 2 * reach), rect, reach);
    }
    return snapped;
}

void PageView::MoveFrames(uint32_t number, POINT pressed) {
    const std::vector<uint32_t> selected = m_open.Selected();
    const OpenLayout::Past past = m_open.Remember();
    // Refers into `past`, which therefore has to live until the end of the method.
    const PageLayout& before = past.layout;
    const LayoutFrame& frame = *before.FindFrame(number);
    // Snapping goes by the upright rectangle around the turned frame, which is what the eye sees
    // as its edges.
    const DoubleRect bounds = BoundsOfTurned(frame.pageRectMm, frame.angle);
    const DoublePoint start = ToPage(pressed);
    // Can be taken at once, as PressFrame comes here only after the mouse has really moved.
    m_open.TakeUndoPoint();
    m_isDragging = true;
    uint32_t slot = 0;
    int otherPage = 0;
    DoublePoint moved;  // as far as the mouse
    const auto end = FollowDrag(GetParentWindow(), pressed, [&](POINT now) {
        const DoublePoint mouse = ToPage(now);
        // Each step starts from the old layout. Otherwise the offsets would add up, and a frame
        // could not leave a line to which it has snapped.
        m_open.layout = before;
        m_dropPlace.reset();
        slot = 0;
        otherPage = m_events.pageUnder(now);
        if (otherPage == 0) {
            moved = {mouse.x - start.x, mouse.y - start.y};
            const DoubleRect target{bounds.x + moved.x, bounds.y + moved.y, bounds.width,
                                    bounds.height};
            const Snapped snapped = SnapRect(target, mouse, number);
            slot = snapped.slot;
            if (slot != 0) m_dropPlace = m_open.layout.FindFrame(slot)->pageRectMm;
            // Over a place the frames go on following the mouse unsnapped, while only the outline
            // shows where the picture will fall.
            const DoublePoint corner = slot != 0 ? DoublePoint{target.x, target.y} : snapped.corner;
            // The others move as far as the one under the mouse, with its snapping: from 20, a
            // mouse moved by 13 aims at 33, a guide at 35 pulls it there, and all move by 15.
            OffsetFrames(m_open.layout, selected, corner.x - bounds.x, corner.y - bounds.y);
        }
        m_open.changed();
    });
    m_isDragging = false;
    m_dropPlace.reset();
    // A point beyond the tabs takes the mark off the one that was under the mouse.
    m_events.pageUnder({-1, -1});
    if (!end) return m_open.GoBackTo(past);
    if (slot != 0 || otherPage != 0) {
        // The preview is taken back first, since dropping moves the frames itself and would
        // otherwise count the way twice.
        m_open.layout = before;
        if (otherPage != 0) {
            DropOnPage(selected, otherPage);
        } else {
            DropOnSlot(selected, slot, moved);
        }
    }
    m_open.StoreSoon();
    m_open.changed();
}

void PageView::DropOnPage(const std::vector<uint32_t>& frames, int page) {
    PageLayout& layout = m_open.layout;
    for (const uint32_t number : frames) {
        // Looked up anew in each pass, because a copy can make the list of frames grow and move
        // them in memory.
        const LayoutFrame& frame = *layout.FindFrame(number);
        if (!IsKeyDown(VK_CONTROL)) {
            MoveFrameToPage(layout, number, page);
            continue;
        }
        // A place brings its picture along.
        const bool comesAlong = !frame.IsSlot() && frame.linkedLayer != 0 &&
                                std::ranges::find(frames, frame.linkedLayer) != frames.end();
        if (!comesAlong) DuplicateFrameToPage(layout, number, page);
    }
}

void PageView::DropOnSlot(const std::vector<uint32_t>& frames, uint32_t slot, DoublePoint moved) {
    PageLayout& layout = m_open.layout;
    for (const uint32_t number : frames) {
        const LayoutFrame* const frame = layout.FindFrame(number);
        if (!frame) continue;                 // it had to make room
        // Searched for each further picture, when those before it have already taken their places.
        if (frame->IsPicture() && slot == 0)  // the others take free ones
            slot = FirstFreeSlot(layout, layout.currentPage, m_open.paper.height);
        if (frame->IsPicture() && slot != 0) {
            // Clears `slot` as it is handed on, so that only the first picture gets the chosen
            // place. With 3 and 5 dropped on 9, 3 goes into 9 and 5 into the first free one; if
            // there is none, 5 moves as far as the mouse did.
            MoveIntoSlot(layout, number, std::exchange(slot, 0), m_open.prefs.slotFitting);
        } else {
            OffsetWithPartner(layout, number, moved.x, moved.y);
        }
    }
}

DoubleRect PageView::PlaceOfDrop(DoublePoint point) const {
    constexpr SIZE kUsualPicture{3, 2};
    constexpr double kUsualResolution = 300;
    // Only the proportions of 3 to 2 are known before the files are read, so the outline is an
    // estimate.
    const DoubleRect size =
        InitialFrameSize(kUsualPicture, kUsualResolution, m_open.prefs.size).frame;
    const Snapped snapped = SnapRect({point.x, point.y, size.width, size.height}, point);
    if (const LayoutFrame* const slot = m_open.layout.FindFrame(snapped.slot))
        return slot->pageRectMm;
    return {snapped.corner.x, snapped.corner.y, size.width, size.height};
}

void PageView::DropPictures(const std::vector<std::string>& paths, DoublePoint point) {
    const std::vector<PlacedPicture> found = m_open.ReadPictures(paths);
    // Files that give no picture change nothing, so the selection stays and no edit is made.
    if (found.empty()) return;
    m_open.Edit([&] {
        UnselectAll(m_open.layout);
        const uint32_t slot = SlotAt(point);
        PicturePlacer placer(m_open.layout, m_open.MakePlacingRules());
        bool isFirst = true;
        for (const PlacedPicture& picture : found) {
            // Only the first picture gets the place under the mouse and counts as dropped.
            const uint32_t number = placer.PlacePicture(
                picture,
                {.usesSlots = slot != 0, .slot = isFirst ? slot : 0, .isDropped = isFirst});
            // The pointer is fetched in each pass and not kept, since placing the next picture can
            // move the frames in memory.
            LayoutFrame* const frame = m_open.layout.FindFrame(number);
            if (!frame) break;
            // A first picture that found no place goes to the mouse. Its bounds are used rather
            // than its frame, so that a turned one has its visible corner there.
            if (isFirst && frame->linkedLayer == 0) {
                const DoubleRect bounds = BoundsOfTurned(frame->pageRectMm, frame->angle);
                const DoublePoint corner =
                    SnapRect({point.x, point.y, bounds.width, bounds.height}, point, number).corner;
                Offset(*frame, corner.x - bounds.x, corner.y - bounds.y);
            }
            frame->isSelected = isFirst;
            isFirst = false;
        }
    });
}

// --- Other drags ----------------------------------------------------------------------------

void PageView::TrackHandle(uint32_t number, LayoutFrameHandle handle, POINT pressed) {
    UnselectAll(m_open.layout);
    m_open.layout.FindFrame(number)->isSelected = true;
    m_open.changed();
    // OnMouseMove reports no frame over a handle, so the frame is named here for the time of the
    // drag.
    m_events.mouseMoved(ToPage(pressed), number);
    // Remembered after the selection was changed, so a cancelled drag leaves the frame selected.
    const OpenLayout::Past past = m_open.Remember();
    const double mmPerUnit = UnitsToPixels(Item(), 1) / GetScale().pixelsPerMm;
    bool hasBegun = false;
    const auto end = FollowDrag(GetParentWindow(), pressed, [&](POINT now) {
        // Only the first move takes an undo point, before the layout is changed, so a mere click
        // on a handle leaves none behind.
        if (!std::exchange(hasBegun, true)) m_open.TakeUndoPoint();
        // Every step turns or resizes the frame as it was at the press, so rounding and snapping
        // do not build up.
        m_open.layout = past.layout;
        const DoublePoint mouse = ToPage(now);
        if (handle == LayoutFrameHandle::kTurn) {
            TurnFrameTo(m_open.layout, number, mouse, IsKeyDown(VK_SHIFT));
        } else {
            const ResizeRules rules{.bounds = {0, 0, m_open.paper.width, m_open.paper.height},
                                    .leastSize = kLeastFrame * mmPerUnit,
                                    .isOtherWay = IsKeyDown(VK_ALT),
                                    .isSymmetric = IsKeyDown(VK_SHIFT)};
            ResizeFrame(m_open.layout, number, handle, SnapPoint(mouse), rules);
        }
        m_open.changed();
    });
    if (!end) return m_open.GoBackTo(past);
    if (hasBegun) m_open.StoreSoon();
}

void PageView::TrackCropPan(uint32_t number, POINT pressed) {
    const LayoutFrame before = *m_open.layout.FindFrame(number);
    const OpenLayout::Past past = m_open.Remember();
    const DoublePoint start = ToPage(pressed);
    bool hasBegun = false;
    const auto end = FollowDrag(GetParentWindow(), pressed, [&](POINT now) {
        if (!std::exchange(hasBegun, true)) m_open.TakeUndoPoint();
        const DoublePoint mouse = ToPage(now);
        LayoutFrame& frame = *m_open.layout.FindFrame(number);
        // Panning always starts from the old crop, because the way is measured from the press and
        // not from the last step.
        frame = before;
        PanPicture(frame, mouse.x - start.x, mouse.y - start.y);
        Redraw();
    });
    if (!end) return m_open.GoBackTo(past);
    if (hasBegun) m_open.StoreSoon();
}

void PageView::DragGuide(PageGuide guide, std::optional<size_t> index) {
    // Taken from the cursor, as callers hand over no point.
    POINT pressed = GetCursorPos();
    ScreenToClient(GetParentWindow(), &pressed);
    std::vector<PageGuide>& guides = m_open.layout.guides;
    const std::vector<PageGuide> before = guides;
    // A new guide joins the list at once, so that the drag can draw it like the others.
    if (!index) {
        index = guides.size();
        guides.push_back(guide);
    }
    const auto end = FollowDrag(GetParentWindow(), pressed, [&](POINT now) {
        const DoublePoint mouse = ToPage(now);
        guides[*index].position = guide.isHorizontal ? mouse.y : mouse.x;
        Redraw();
        m_events.mouseMoved(mouse, 0);
    });
    if (!end) {
        guides = before;
        return m_open.changed();
    }
    // One that is let go beside the page, such as on its ruler, is gone.
    if (!IsPointInRect(*end, GetInnerRect())) guides.erase(guides.begin() + *index);
    // The drag has changed the list directly. The old list goes back first, so that Edit starts
    // from the state before the drag and the whole drag becomes one change.
    std::vector<PageGuide> after = std::exchange(guides, before);
    if (after == before) return m_open.changed();  // a click costs no undo
    m_open.Edit([&] { guides = std::move(after); });
}

std::optional<DoubleRect> PageView::TrackSelectionRect(POINT pressed) {
    const DoublePoint start = ToPage(pressed);
    const auto end = FollowDrag(GetParentWindow(), pressed, [&](POINT now) {
        DoubleRect band = Between(start, ToPage(now));
        // The band ends at the visible part, as the page does not scroll along.
        ClipDoubleRect(band, VisiblePart());
        m_band = band;
        DrawMarks();
    });
    // Emptied before the marks are drawn, so that the band disappears from the screen.
    const std::optional<DoubleRect> band = std::exchange(m_band, std::nullopt);
    DrawMarks();
    const double least = kLeastBand * UnitsToPixels(Item(), 1) / GetScale().pixelsPerMm;
    // Nothing comes back when the drag was cancelled, when the mouse never moved, or when either
    // side is too short: 5 units of one pixel are 1.25 mm at 4 pixels per millimetre.
    return end && band && band->width > least && band->height > least ? band : std::nullopt;
}

void PageView::SelectWithBand(POINT pressed) {
    const bool adds = IsKeyDown(VK_CONTROL) || IsKeyDown(VK_SHIFT);
    if (!adds) UnselectAll(m_open.layout);
    // Called before the drag, so that the old selection is gone at the press and also after a
    // simple click.
    m_open.changed();
    const std::optional<DoubleRect> band = TrackSelectionRect(pressed);
    if (!band) return;
    for (LayoutFrame& frame : m_open.layout.frames) {
        const DoubleRect bounds = BoundsOfTurned(frame.pageRectMm, frame.angle);
        // Hidden places are left out, or they would be moved later without being seen.
        const bool isHidden = frame.IsSlot() && !m_open.layout.templatesShown;
        // Touching is enough: a frame need not lie wholly within the band, and a turned one counts
        // with the rectangle around it.
        if (frame.page == m_open.layout.currentPage && !isHidden &&
            IntersectDoubleRects(bounds, *band).width > 0)
            frame.isSelected = true;
    }
    m_open.changed();
}

void PageView::NewTextFrame(POINT pressed) {
    const std::optional<DoubleRect> band = TrackSelectionRect(pressed);
    if (!band) return m_open.changed();
    uint32_t number = 0;
    m_open.Edit([&] {
        UnselectAll(m_open.layout);
        LayoutFrame frame;
        frame.page = m_open.layout.currentPage;
        frame.isTextFrame = true;
        frame.isSelected = true;
        frame.outerText.style = m_open.prefs.defaultTextStyle;
        frame.outerText.text = MakeRichText("", m_open.prefs.defaultTextStyle);
        // Both rectangles are the band, so nothing of the new frame is cropped.
        frame.pageRectMm = frame.pictureRectMm = *band;
        number = AppendFrame(m_open.layout, std::move(frame));
    });
    // Comes after Edit, when the frame is in the layout and its number is known.
    m_events.editText(number, FrameText::kOuter);
}

}  // namespace qm
