#include "windows/kit/panes/pane_control.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"
#include "platform/dialog.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/panes/pane_drawing.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr std::string_view kPaneProperty = "qmPane";

int BorderWidth(PaneBorder border) {
    return border == PaneBorder::kBevel ? 3 : border == PaneBorder::kRaised ? 2 : 0;
}

// A little lighter than the dialog around it.
COLORREF LighterFace() {
    const COLORREF face = GetSysColor(COLOR_BTNFACE);
    const auto lighter = [](int part) { return std::min(part * 105 / 100, 255); };
    return RGB(lighter(GetRValue(face)), lighter(GetGValue(face)), lighter(GetBValue(face)));
}

}  // namespace

PaneControl::PaneControl(HWND parent, int item, PaneKind kind, PaneBorder border)
    : m_parent(parent),
      m_itemId(item),
      m_item(GetDlgItem(parent, item)),
      m_kind(kind),
      m_border(border) {
    SetProp(m_item, kPaneProperty, reinterpret_cast<intptr_t>(this));
    m_previous = SubclassWindow(m_item, ItemProc);
}

PaneControl::~PaneControl() {
    RemoveProp(m_item, kPaneProperty);
    SetWindowLongPtr(m_item, GWL_WNDPROC, reinterpret_cast<intptr_t>(m_previous));
}

// --- Place ----------------------------------------------------------------------------------

RECT PaneControl::GetRectInParent() const {
    RECT rect;
    GetItemRect(m_parent, m_itemId, &rect);
    return rect;
}

RECT PaneControl::GetInnerRect() const {
    RECT rect = GetRectInParent();
    const int border = BorderWidth(m_border) * Scale();
    ShrinkRect(rect, border, border);
    return rect;
}

RECT PaneControl::GetContentRect() const {
    RECT rect = GetInnerRect();
    MapRectBetweenWindows(m_parent, m_item, &rect);
    return rect;
}

void PaneControl::MoveTo(const RECT& rect) { MoveItemToRect(m_parent, m_itemId, rect); }

void PaneControl::SetVisible(bool isVisible) {
    if (m_isVisible == isVisible) return;
    m_isVisible = isVisible;
    for (const HWND window : {m_item, ScrollBar(kVertical), ScrollBar(kHorizontal)}) {
        ShowWindow(window, isVisible ? SW_SHOW : SW_HIDE);
    }
}

bool PaneControl::HitTest(POINT point) const {
    const RECT rect = GetRectInParent();
    if (!m_isVisible || point.x < rect.left || point.x >= rect.right || point.y < rect.top ||
        point.y >= rect.bottom) {
        return false;
    }
    ClientToScreen(m_parent, &point);
    const HWND above = WindowFromPoint(point);  // null: a tooltip
    return !above || above == m_item || above == m_parent || IsChild(m_item, above);
}

// --- Drawing --------------------------------------------------------------------------------

void PaneControl::Redraw() { InvalidateRect(m_item); }

void PaneControl::Redraw(const RECT& part) { InvalidateRect(m_item, &part); }

void PaneControl::Paint() {
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(m_item, &paint);
    DrawBorder(dc);
    const int before = SaveDC(dc);
    IntersectClipRect(dc, GetContentRect());
    EraseBackground(dc);
    DrawContent(dc);
    RestoreDC(dc, before);
    EndPaint(m_item, paint);
}

void PaneControl::EraseBackground(HDC dc) const {
    const std::optional<COLORREF> color = BackgroundColor();
    if (!color) return;
    FillRect(dc, GetContentRect(), SolidBrush(*color));
}

std::optional<COLORREF> PaneControl::BackgroundColor() const {
    switch (m_kind) {
        case PaneKind::kOverview:
            return LighterFace();
        case PaneKind::kAlbumGrid:
            return GetSysColor(COLOR_WINDOW);
        case PaneKind::kPageView:
            return RGB(255, 255, 255);
        default:
            return GetSysColor(COLOR_BTNFACE);
    }
}

void PaneControl::DrawBorder(HDC dc) {
    RECT rect;
    GetClientRect(m_item, &rect);
    if (m_border == PaneBorder::kBevel) Draw3DFrame(dc, rect, 0);
    if (m_border != PaneBorder::kRaised) return;
    FillRect(dc, rect, GetSysColorBrush(COLOR_BTNFACE));  // the edge is finer on fine screens
    FrameRect(dc, rect, GetSysColorBrush(COLOR_BTNSHADOW));
}

// --- Scrolling ------------------------------------------------------------------------------

void PaneControl::SetScrollBarIds(int vertical, int horizontal) {
    m_verticalBar = vertical;
    m_horizontalBar = horizontal;
    UpdateScrollBars();
}

HWND PaneControl::ScrollBar(ScrollDirection direction) const {
    const int id = direction == kVertical ? m_verticalBar : m_horizontalBar;
    return id ? GetDlgItem(m_parent, id) : HWND();
}

void PaneControl::SetScrollPos(ScrollDirection direction, int position) {
    Axis(direction).position = position;
    UpdateScrollBars();
    OnScroll();
}

void PaneControl::ComputeScrollSteps() {
    const RECT view = GetContentRect();
    const int line = 20 * Scale();
    m_vertical.line = m_horizontal.line = line;
    m_vertical.page = std::max(GetRectHeight(view) - line, line);
    m_horizontal.page = std::max(GetRectWidth(view) - line, line);
}

void PaneControl::ScrollToStart() {
    m_vertical.position = m_horizontal.position = 0;
    UpdateScrollBars();
}

void PaneControl::UpdateScrollBars() {
    ComputeScrollSteps();
    const RECT view = GetContentRect();
    const SIZE content = GetContentSize();
    if (m_verticalBar) {
        ShowScrollAxis(ScrollBar(kVertical), content.cy, GetRectHeight(view), m_vertical);
    }
    if (m_horizontalBar) {
        ShowScrollAxis(ScrollBar(kHorizontal), content.cx, GetRectWidth(view), m_horizontal);
    }
}

bool PaneControl::HandleScrollMessage(int code, HWND bar) {
    for (const ScrollDirection direction : {kVertical, kHorizontal}) {
        if (!bar || bar != ScrollBar(direction)) continue;
        if (FollowScrollBar(bar, code, Axis(direction))) OnScroll();
        return true;
    }
    return false;
}

void PaneControl::LayoutScrollBars() {
    const RECT pane = GetRectInParent();
    RECT bar;
    if (m_verticalBar && GetItemRect(m_parent, m_verticalBar, &bar)) {
        const int width = GetRectWidth(bar);
        MoveItemToRect(m_parent, m_verticalBar,
                       {pane.right, pane.top, pane.right + width, pane.bottom});
    }
    if (m_horizontalBar && GetItemRect(m_parent, m_horizontalBar, &bar)) {
        const int height = GetRectHeight(bar);
        MoveItemToRect(m_parent, m_horizontalBar,
                       {pane.left, pane.bottom, pane.right, pane.bottom + height});
    }
}

// Without a vertical bar always sideways.
bool PaneControl::OnMouseWheel(double notches, bool isSideways) {
    constexpr int kLinesOfNotch = 3;
    const ScrollDirection direction = m_verticalBar && !isSideways ? kVertical : kHorizontal;
    if (!ScrollBar(direction)) return false;
    const ScrollAxis& axis = Axis(direction);
    // Panes with large lines keep something in view that was there; a zoomed page has tiny ones.
    const int most = std::max(axis.page - axis.line, axis.line);
    const int step = std::min(std::max(kLinesOfNotch * axis.line, axis.page / 8), most);
    SetScrollPos(direction, axis.position - static_cast<int>(notches * step));
    return true;
}

// --- Messages -------------------------------------------------------------------------------

intptr_t PaneControl::ItemProc(HWND item, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* const pane = reinterpret_cast<PaneControl*>(GetProp(item, kPaneProperty));
    if (!pane) return DefWindowProc(item, message, wParam, lParam);
    const WNDPROC previous = pane->m_previous;  // the pane may go with the message
    intptr_t result = 0;
    if (pane->HandleMessage(message, wParam, lParam, result)) return result;
    return CallWindowProc(previous, item, message, wParam, lParam);
}

bool PaneControl::HandleMessage(unsigned message, uintptr_t wParam, intptr_t lParam,
                                intptr_t& result) {
    constexpr double kNotch = 120;
    switch (message) {
        case WM_PAINT:
            Paint();
            return true;
        case WM_SIZE:
            UpdateScrollBars();
            Redraw();
            OnSized();
            return false;
        case WM_SETCURSOR: {
            POINT point = GetCursorPos();
            ScreenToClient(m_parent, &point);
            result = OnSetCursor(point);
            return result != 0;
        }
        case WM_GETDLGCODE:
            result = DLGC_WANTARROWS;
            return WantsArrows();
        case WM_KEYDOWN:
            return OnKeyDown(static_cast<int>(wParam));
        case WM_MOUSELEAVE:
            OnMouseLeave();
            return false;
        case WM_MOUSEWHEEL:
            return OnMouseWheel(static_cast<int16_t>(HIWORD(wParam)) / kNotch,
                                LOWORD(wParam) & MK_SHIFT);
        case WM_MOUSEMOVE:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDOWN: {
            POINT point = PointOf(lParam);
            MapWindowPoints(m_item, m_parent, &point, 1);
            return HandleMouse(message, point);
        }
        default:
            return false;
    }
}

bool PaneControl::HandleMouse(unsigned message, POINT point) {
    if (message == WM_MOUSEMOVE) return OnMouseMove(point);
    if (message == WM_RBUTTONDOWN) return OnRButtonDown(point);
    return OnLButtonDown(point, IsDoubleClick(point, message == WM_LBUTTONDBLCLK));
}

}  // namespace qm
