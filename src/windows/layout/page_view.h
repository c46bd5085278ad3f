// `PageView` shows one page of the layout at a chosen zoom, and is where people arrange frames with
// the mouse. Its item is as large as the paper, or as the part of it that has room.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/layout/layout_frame_drags.h"
#include "windows/kit/panes/pane_control.h"
#include "windows/layout/open_layout.h"
#include "windows/layout/page_scale.h"

namespace qm {

class PageCanvas;

class PageView : public PaneControl {
 public:
    // What the view asks its window for.
    struct Events {
        // On the page, over a picture or text (0: none) or dragging one; nothing: away.
        std::function<void(std::optional<DoublePoint>, uint32_t frame)> mouseMoved;
        std::function<void()> viewChanged;  // zoomed or scrolled
        // The other page whose tab is there, which is marked then; 0: none.
        std::function<int(POINT point)> pageUnder;
        std::function<void(uint32_t frame, FrameText which)> editText;
        std::function<void()> endTextEditing;
        std::function<void(POINT screenPoint)> showMenu;
    };
    PageView(HWND window, int item, OpenLayout& open, Events events);
    ~PageView() override;

    // --- Zoom and places --------------------------------------------------------------------

    bool IsZoomed() const { return m_zoom > 0; }
    double GetZoomFactor() const;  // 1: as large as on paper
    void ZoomFullPage();
    void ZoomTo(double factor);  // keeps the middle of what is shown
    // The largest size that the page fills in this room, the border included.
    SIZE SizeInRoom(SIZE room) const;

    PageScale GetScale() const;  // of the item
    DoubleRect VisiblePart() const;
    DoublePoint ToPage(POINT point) const;  // of the window
    // Scrolls until this part of the item can be seen.
    void ShowPart(const RECT& part);

    // --- What it shows besides the page -----------------------------------------------------

    void Redraw() override;
    using PaneControl::Redraw;
    // A text that is edited in a control above it: the page leaves it out, and its frame stands
    // upright. Frame 0: none.
    void SetEditedText(uint32_t frame, FrameText which);
    // Where a drag would put a frame; nothing: no drag.
    void ShowDropPlace(std::optional<DoubleRect> place);

    // --- What comes onto the page (page_view_mouse.cpp) -------------------------------------

    // The next press begins a text box.
    void SetTextBoxMode(bool isOn) { m_isTextBoxMode = isOn; }
    bool IsTextBoxMode() const { return m_isTextBoxMode; }
    // Follows the mouse until the button is up; the guide is there afterwards unless it was dropped
    // beside the page.
    void DragGuide(PageGuide guide, std::optional<size_t> index = {});
    // What a picture that is dropped here would cover: a place of a template, or as much as new
    // pictures usually have.
    DoubleRect PlaceOfDrop(DoublePoint point) const;
    void DropPictures(const std::vector<std::string>& paths, DoublePoint point);

    bool OnSetCursor(POINT point) override;
    bool OnLButtonDown(POINT point, bool isDoubleClick) override;

 protected:
    void DrawContent(HDC dc) override;
    std::optional<COLORREF> BackgroundColor() const override { return RGB(255, 255, 255); }
    SIZE GetContentSize() const override;
    void ComputeScrollSteps() override;
    void OnScroll() override;
    bool OnMouseMove(POINT point) override;
    void OnMouseLeave() override;
    bool OnRButtonDown(POINT point) override;

 private:
    double FullPageScale() const;

    // --- Drawing ---
    void DrawGuides(HDC dc) const;
    void DrawMargins(HDC dc) const;
    void DrawGrid(HDC dc) const;
    void DrawFrame(PageCanvas& canvas, const LayoutFrame& frame) const;
    void DrawMarks();  // selection and handles, above the page
    void DrawSelection(HDC dc, const LayoutFrame& frame) const;
    void DrawOverflowMark(HDC dc, const LayoutFrame& frame) const;
    void DrawOutline(HDC dc, const DoubleRect& rect, double angle, COLORREF color) const;

    // --- Under the mouse (page_view_mouse.cpp) ---
    HandleSizes Handles() const;
    PageHit HitFrame(DoublePoint point) const;
    uint32_t SlotAt(DoublePoint point, uint32_t except = 0) const;
    uint32_t CaptionAt(DoublePoint point) const;
    void ShowInfo(uint32_t frame);

    // --- Drags (page_view_mouse.cpp); points are those of the window ---
    void SelectOnly(uint32_t number);
    void PressFrame(uint32_t frame, POINT pressed);
    void MoveFrames(uint32_t frame, POINT pressed);
    void DropOnPage(const std::vector<uint32_t>& frames, int page);
    // The first picture gets the place. What finds none stays where the mouse has brought it.
    void DropOnSlot(const std::vector<uint32_t>& frames, uint32_t slot, DoublePoint moved);
    void TrackHandle(uint32_t frame, LayoutFrameHandle handle, POINT pressed);
    void TrackCropPan(uint32_t frame, POINT pressed);
    void SelectWithBand(POINT pressed);
    void NewTextFrame(POINT pressed);
    // Nothing when it stayed too small.
    std::optional<DoubleRect> TrackSelectionRect(POINT pressed);

    // Where the top left corner of something dragged to this place comes to lie.
    struct Snapped {
        DoublePoint corner;
        uint32_t slot = 0;  // into which it falls
    };
    Snapped SnapRect(const DoubleRect& rect, DoublePoint mouse, uint32_t dragged = 0) const;
    DoublePoint SnapPoint(DoublePoint point) const;
    SnapResult SnapToLines(const DoubleRect& rect) const;
    double SnapReach() const;  // mm

    OpenLayout& m_open;
    Events m_events;
    double m_zoom = 0;  // device pixels for each millimetre; 0: the whole page
    bool m_isTextBoxMode = false;
    bool m_isDragging = false;  // frames, which then have no handles
    uint32_t m_infoFrame = 0;   // whose tooltip is shown
    uint32_t m_editedFrame = 0;
    FrameText m_editedText = FrameText::kOuter;
    std::optional<DoubleRect> m_band;  // a selection that is being drawn
    std::optional<DoubleRect> m_dropPlace;
};

// Centimetres or inches with one decimal.
std::string FormatLength(double mm, LayoutUnit unit, int decimals = 1);

}  // namespace qm
