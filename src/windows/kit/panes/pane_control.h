// `PaneControl` is the base of the panes that a window draws itself: grids of pictures, pages,
// folder trees, information about a file. A pane takes over one item of a dialog (a `picture` of
// its template), frames it, and scrolls with two scroll bars that are items of the same dialog.
// Derived panes draw the content and say how large it is.
#pragma once

#include <optional>

#include "platform/gdi.h"
#include "windows/kit/panes/scrolling.h"

namespace qm {

enum class PaneKind {
    kPlain = 1,
    kThumbnails = 2,
    kOverview = 3,
    kAlbumGrid = 4,
    kSplitter = 5,
    kTabStrip = 6,
    kFileInfo = 7,
    kExifInfo = 8,
    kAlbumTabs = 9,
    kPreview = 10,
    kPageView = 12,
    kLayoutPanel = 13,
};

enum class PaneBorder {
    kNone,
    kBevel,   // 3 units wide
    kRaised,  // 2 units wide
};

// Points are in the client coordinates of the pane's parent, as are all rectangles but the
// content's.
class PaneControl {
 public:
    PaneControl(HWND parent, int item, PaneKind kind = PaneKind::kPlain,
                PaneBorder border = PaneBorder::kNone);
    virtual ~PaneControl();
    PaneControl(const PaneControl&) = delete;
    PaneControl& operator=(const PaneControl&) = delete;

    HWND GetParentWindow() const { return m_parent; }
    HWND Item() const { return m_item; }
    int Scale() const { return GetWindowScale(m_item); }

    // --- Place ---
    RECT GetRectInParent() const;
    virtual RECT GetInnerRect() const;  // inside the border
    RECT GetContentRect() const;        // the same, in the item's own coordinates
    virtual void MoveTo(const RECT& rect);

    virtual void Show() { SetVisible(true); }  // with the scroll bars
    virtual void Hide() { SetVisible(false); }
    // False where another window covers the pane.
    bool HitTest(POINT point) const;

    // --- Drawing ---
    // Asks for a new painting of all or of a part (in the item's coordinates).
    virtual void Redraw();
    void Redraw(const RECT& part);

    // --- Scrolling ---
    // 0: no such bar.
    void SetScrollBarIds(int vertical, int horizontal = 0);
    HWND ScrollBar(ScrollDirection direction) const;
    int GetScrollPos(ScrollDirection direction) const { return Axis(direction).position; }
    void SetScrollPos(ScrollDirection direction, int position);
    // After the content has changed.
    virtual void UpdateScrollBars();
    // The same for another content, which is shown from its start.
    void ScrollToStart();
    // For the dialog's `OnScroll`. False when the bar isn't the pane's.
    virtual bool HandleScrollMessage(int code, HWND bar);
    void LayoutScrollBars();

    // --- Mouse ---
    // Answer whether the pane has used it.
    virtual bool OnSetCursor(POINT /*point*/) { return false; }
    virtual bool OnLButtonDown(POINT /*point*/, bool /*isDoubleClick*/) { return false; }
    // A pane may refuse a double click; it then comes as a click.
    virtual bool IsDoubleClick(POINT /*point*/, bool isDoubleClick) const { return isDoubleClick; }
    virtual bool OnRButtonDown(POINT /*point*/) { return false; }
    virtual bool OnMouseMove(POINT /*point*/) { return false; }
    virtual void OnMouseLeave() {}

 protected:
    // In the item's coordinates. The dc is clipped to what has to be painted, and for the content
    // to the inside of the border.
    virtual void DrawBorder(HDC dc);
    virtual void DrawContent(HDC /*dc*/) {}
    // Nothing: what is there stays. Base: by the kind of pane.
    virtual std::optional<COLORREF> BackgroundColor() const;
    virtual SIZE GetContentSize() const { return {}; }
    // Base: lines of 20 units, and the whole view but one line.
    virtual void ComputeScrollSteps();
    virtual void OnScroll() { Redraw(); }  // the position has changed
    // Notches, upwards or with Shift to the left. Base: scrolls by some lines.
    virtual bool OnMouseWheel(double notches, bool isSideways);
    // The item has another size.
    virtual void OnSized() {}
    // While the pane has the focus. Who wants the arrows gets them before the dialog moves on.
    virtual bool OnKeyDown(int /*key*/) { return false; }
    virtual bool WantsArrows() const { return false; }

    ScrollAxis& Axis(ScrollDirection direction) {
        return direction == kVertical ? m_vertical : m_horizontal;
    }
    const ScrollAxis& Axis(ScrollDirection direction) const {
        return direction == kVertical ? m_vertical : m_horizontal;
    }

 private:
    static intptr_t ItemProc(HWND item, unsigned message, uintptr_t wParam, intptr_t lParam);
    bool HandleMessage(unsigned message, uintptr_t wParam, intptr_t lParam, intptr_t& result);
    bool HandleMouse(unsigned message, POINT point);
    void Paint();
    void EraseBackground(HDC dc) const;
    void SetVisible(bool isVisible);

    HWND m_parent;
    int m_itemId;
    HWND m_item;
    PaneKind m_kind;
    PaneBorder m_border;
    WNDPROC m_previous = nullptr;
    bool m_isVisible = true;
    int m_verticalBar = 0;
    int m_horizontalBar = 0;
    ScrollAxis m_vertical;
    ScrollAxis m_horizontal;
};

}  // namespace qm
