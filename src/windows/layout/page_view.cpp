/*
 * Turns the layout, measured in millimetres, into pixels of a scrolling pane and keeps its zoom.
 * Positions pass through GetScale, which joins the pixels per millimetre with the scrolled corner
 * of the page; ToPage goes the other way for the mouse. DrawContent paints the page itself, while
 * DrawMarks paints selection, handles and drag rectangles into an overlay, so that these can
 * change without a new page. Redraw does both. When the zoom changes, viewChanged has to run
 * before the content rectangle is read, because the item may get a new size there.
 */
#include "windows/layout/page_view.h"

#include <algorithm>
#include <array>

#include "engine/base/files/file_names.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/text/number_text.h"
#include "platform/resources.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/layout/layout_texts.h"
#include "windows/print/page_drawing.h"
#include "windows/print/proof_page.h"

namespace qm {
namespace {

constexpr COLORREF kGuideColor = RGB(0, 200, 255);
constexpr COLORREF kMarginColor = RGB(204, 0, 255);
constexpr COLORREF kSelectionColor = RGB(0, 0, 0);
constexpr COLORREF kTemplateColor = RGB(255, 0, 200);
constexpr COLORREF kTextBoxColor = RGB(192, 192, 192);
constexpr COLORREF kTemplateTextColor = RGB(192, 0, 192);
constexpr COLORREF kTurnLineColor = RGB(160, 160, 160);
constexpr COLORREF kOverflowColor = RGB(255, 0, 0);
constexpr int kMarkSize = 6;   // units
constexpr int kLeastDots = 2;  // device pixels between the dots of the grid
// Keeps the scale above zero, since lengths are divided by it, and since a zoom of 0 stands for
// the whole page.
constexpr double kSmallestZoom = 0.01;

// The corners run around the rectangle from its top left one. DrawOutline and DrawSelection join
// neighbours, so this order must stay.
std::array<DoublePoint, 4> CornersOf(const DoubleRect& rect, double angle, DoublePoint middle) {
    const double right = rect.x + rect.width, bottom = rect.y + rect.height;
    std::array<DoublePoint, 4> corners{
        {{rect.x, rect.y}, {right, rect.y}, {right, bottom}, {rect.x, bottom}}};
    for (DoublePoint& corner : corners) corner = TurnAbout(corner, middle, angle);
    return corners;
}

// The far edge is counted from the near one, so that an odd side keeps its length: 7 pixels around
// 10 run from 7 up to 14, where twice 7 / 2 would give only 6.
void FillSquare(HDC dc, POINT middle, int side, COLORREF color) {
    FillRect(dc,
             {middle.x - side / 2, middle.y - side / 2, middle.x - side / 2 + side,
              middle.y - side / 2 + side},
             SolidBrush(color));
}

}  // namespace

std::string FormatLength(double mm, LayoutUnit unit, int decimals) {
    return FormatDecimal(FromMm(mm, unit), decimals);
}

// The layout is kept by reference, so it has to outlive the view.
PageView::PageView(HWND window, int item, OpenLayout& open, Events events)
    : PaneControl(window, item, PaneKind::kPageView), m_open(open), m_events(std::move(events)) {}

PageView::~PageView() = default;

// --- Zoom -----------------------------------------------------------------------------------

double PageView::FullPageScale() const {
    // The tighter direction decides: 400 x 600 pixels for paper of 200 x 250 mm give 2 and 2.4, so
    // 2 is taken and the whole height still fits.
    const RECT content = GetContentRect();
    return std::max(kSmallestZoom, std::min(GetRectWidth(content) / m_open.paper.width,
                                            GetRectHeight(content) / m_open.paper.height));
}

PageScale PageView::GetScale() const {
    const RECT content = GetContentRect();
    // Worked out anew at each call, so it follows resizing and scrolling at once. Scrolling by 100
    // pixels puts the corner of the page 100 pixels before that of the content.
    return {IsZoomed() ? m_zoom : FullPageScale(),
            {content.left - GetScrollPos(kHorizontal), content.top - GetScrollPos(kVertical)}};
}

double PageView::GetZoomFactor() const {
    const DrawingContext dc(Item());
    return GetScale().pixelsPerMm * kMmPerInch / GetPixelsPerInch(dc);
}

SIZE PageView::SizeInRoom(SIZE room) const {
    const LayoutPaper& paper = m_open.paper;
    // Zoomed, each direction is cut by itself, because scrolling reaches the rest. The whole page
    // keeps its proportions instead: paper of 200 x 250 mm in a room of 400 x 600 becomes 400 x
    // 500.
    if (IsZoomed()) {
        return {std::min(room.cx, static_cast<int>(std::lround(paper.width * m_zoom))),
                std::min(room.cy, static_cast<int>(std::lround(paper.height * m_zoom)))};
    }
    const double scale = std::min(room.cx / paper.width, room.cy / paper.height);
    return {static_cast<int>(std::lround(paper.width * scale)),
            static_cast<int>(std::lround(paper.height * scale))};
}

void PageView::ZoomFullPage() {
    // From here on the scale follows the size of the item, so the window is told before the page
    // is drawn.
    m_zoom = 0;
    ScrollToStart();
    m_events.viewChanged();
    Redraw();
}

void PageView::ZoomTo(double factor) {
    // Taken before m_zoom changes, as VisiblePart still needs the old scale and scroll position.
    const DoublePoint middle = GetRectCenter(VisiblePart());
    const DrawingContext dc(Item());
    m_zoom = std::max(kSmallestZoom, factor * GetPixelsPerInch(dc) / kMmPerInch);
    m_events.viewChanged();  // gives the item its new size
    const RECT content = GetContentRect();
    // Puts the old middle into the middle of the new view: 100 mm at 4 pixels each lie at 400, and
    // with a view 300 wide the position becomes 250.
    Axis(kHorizontal).position =
        static_cast<int>(std::lround(middle.x * m_zoom - GetRectWidth(content) / 2.0));
    Axis(kVertical).position =
        static_cast<int>(std::lround(middle.y * m_zoom - GetRectHeight(content) / 2.0));
    UpdateScrollBars();
    // Tells the window a second time, since the scroll positions were not yet set at the first
    // call.
    OnScroll();
}

SIZE PageView::GetContentSize() const {
    // The whole page leaves nothing to scroll.
    if (!IsZoomed()) return {};
    return {static_cast<int>(std::lround(m_open.paper.width * m_zoom)),
            static_cast<int>(std::lround(m_open.paper.height * m_zoom))};
}

void PageView::ComputeScrollSteps() {
    constexpr int kLine = 5;
    const RECT view = GetContentRect();
    Axis(kVertical).line = Axis(kHorizontal).line = kLine * Scale();
    // One pixel less than the view, so that a strip of the old part stays in sight. The lower
    // limit of 1 covers a view without any room.
    Axis(kVertical).page = std::max(GetRectHeight(view) - 1, 1);
    Axis(kHorizontal).page = std::max(GetRectWidth(view) - 1, 1);
}

void PageView::OnScroll() {
    Redraw();
    m_events.viewChanged();
}

DoubleRect PageView::VisiblePart() const {
    // The result is not cut to the paper: where the content is larger than the page, it reaches
    // beyond it.
    const RECT content = GetContentRect();
    const PageScale scale = GetScale();
    const DoublePoint corner = scale.ToPage({content.left, content.top});
    return {corner.x, corner.y, GetRectWidth(content) / scale.pixelsPerMm,
            GetRectHeight(content) / scale.pixelsPerMm};
}

DoublePoint PageView::ToPage(POINT point) const {
    MapWindowPoints(GetParentWindow(), Item(), &point, 1);
    return GetScale().ToPage(point);
}

// --- Drawing --------------------------------------------------------------------------------

void PageView::Redraw() {
    // The page comes first and the marks after it, as these are made from the current layout and
    // scale too.
    PaneControl::Redraw();
    DrawMarks();
}

void PageView::DrawContent(HDC dc) {
    // Guides, margins and grid are painted first, so that frames lie above them. Frames follow in
    // the order of the list, later ones over earlier ones, which CaptionAt relies on when it
    // searches from the end.
    DrawGuides(dc);
    DrawMargins(dc);
    DrawGrid(dc);
    const PageScale scale = GetScale();
    PageCanvas canvas(dc, {double(scale.corner.x), double(scale.corner.y)}, scale.pixelsPerMm);
    for (const LayoutFrame& frame : m_open.layout.frames) {
        if (frame.page != m_open.layout.currentPage) continue;
        if (!frame.IsSlot()) {
            DrawFrame(canvas, frame);
        } else if (m_open.layout.templatesShown && frame.linkedLayer == 0) {
            DrawOutline(dc, frame.pageRectMm, frame.angle, kTemplateColor);
            DrawFrameBorders(canvas, frame);  // its picture will have them
        }
    }
    if (m_open.IsProofed())
        DrawProofFoot(canvas, m_open.layout, m_open.layout.currentPage, m_open.paper.printable,
                      m_open.printer.Name(), true);
}

void PageView::DrawFrame(PageCanvas& canvas, const LayoutFrame& frame) const {
    // All changes below are made to a copy, so neither the missing text nor the placeholder gets
    // into the layout.
    LayoutFrame shown = frame;
    if (frame.layerNumber == m_editedFrame) {
        shown.angle = 90 * shown.uprightTurns;
        TextBlockOf(shown, m_editedText).text = {};
    } else if (frame.isTextFrame && frame.isTemplateFrame && frame.outerText.IsEmpty() &&
               m_open.layout.textBoxesShown) {
        TextStyle style = frame.outerText.style;
        style.color = kTemplateTextColor;
        shown.outerText.text = MakeRichText(LoadString(kWriteHereText), style);
    }
    DrawPageFrame(canvas, shown, m_open.paper, m_open.pictures->Find(frame.picturePath));
    if (m_open.pictures->HasFailed(frame.picturePath)) {
        canvas.DrawText(frame.pageRectMm, ExtractPathFileName(frame.picturePath), {}, 0,
                        DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    }
}

void PageView::DrawMargins(HDC dc) const {
    const int line = Scale();
    RECT margin = GetScale().ToPixels(m_open.paper.printable);
    // Negative amounts make the rectangle larger, so the line lies just outside the printable
    // area.
    ShrinkRect(margin, -line, -line);
    FrameRect(dc, margin, SolidBrush(kMarginColor));
}

void PageView::DrawGuides(HDC dc) const {
    if (!m_open.layout.guidesShown) return;
    const PageScale scale = GetScale();
    const RECT content = GetContentRect();
    const SolidBrush brush(kGuideColor);
    for (const PageGuide& guide : m_open.layout.guides) {
        if (guide.page != m_open.layout.currentPage) continue;
        // A guide has one position, which is a height or a distance from the left. Both are
        // converted and only the fitting one is used.
        const int x = scale.ToPixelX(guide.position), y = scale.ToPixelY(guide.position);
        const int line = Scale();
        FillRect(dc,
                 guide.isHorizontal ? RECT{content.left, y, content.right, y + line}
                                    : RECT{x, content.top, x + line, content.bottom},
                 brush);
    }
}

void PageView::DrawGrid(HDC dc) const {
    const GridSettings& grid = m_open.layout.grid;
    if (!grid.isShown) return;
    const PageScale scale = GetScale();
    // The least distance is handed over in millimetres: 2 pixels at 4 pixels per millimetre are
    // 0.5 mm.
    const GridLines lines =
        GetGridLines(grid, m_open.paper.printable, kLeastDots * Scale() / scale.pixelsPerMm);
    const SolidBrush brush(grid.color);
    const RECT content = GetContentRect();
    const int dot = Scale();
    for (const double top : lines.y) {
        const int y = scale.ToPixelY(top);
        // Rows out of sight are left out before their dots are gone through, which matters when a
        // large page is zoomed.
        if (y < content.top || y >= content.bottom) continue;
        for (const double left : lines.x) {
            const int x = scale.ToPixelX(left);
            if (x >= content.left && x < content.right)
                FillRect(dc, {x, y, x + dot, y + dot}, brush);
        }
    }
}

void PageView::DrawOutline(HDC dc, const DoubleRect& rect, double angle, COLORREF color) const {
    const PageScale scale = GetScale();
    std::array<POINT, 5> path;
    const auto corners = CornersOf(rect, angle, GetRectCenter(rect));
    // Polyline does not close a path, so the fifth point is the first corner again: 4 % 4 is 0.
    for (size_t i = 0; i < path.size(); ++i) path[i] = scale.ToPixel(corners[i % corners.size()]);
    const SelectedPen pen(dc, PS_SOLID, Scale(), color);
    Polyline(dc, path);
}

void PageView::DrawSelection(HDC dc, const LayoutFrame& frame) const {
    const PageScale scale = GetScale();
    const DoublePoint middle = GetRectCenter(frame.pageRectMm);
    const int size = UnitsToPixels(Item(), kMarkSize);
    // HitFrame takes its sizes from Handles() as well. Both must go on doing so, or the handle
    // would be drawn where the mouse does not find it.
    const POINT handle = scale.ToPixel(TurnHandlePoint(frame, Handles()));
    {
        const SelectedPen pen(dc, PS_SOLID, Scale(), kTurnLineColor);
        const POINT line[] = {scale.ToPixel(middle), handle};
        Polyline(dc, line);
    }
    DrawOutline(dc, frame.pageRectMm, frame.angle, kSelectionColor);
    const auto corners = CornersOf(frame.pageRectMm, frame.angle, middle);
    // Each pass marks a corner and the middle of the edge to the next one, which makes eight marks
    // in four passes. The last edge wraps around to corner 0.
    for (size_t i = 0; i < corners.size(); ++i) {
        const DoublePoint& next = corners[(i + 1) % corners.size()];
        for (const DoublePoint& mark :
             {corners[i], DoublePoint{(corners[i].x + next.x) / 2, (corners[i].y + next.y) / 2}}) {
            // A larger white square beneath keeps the black mark visible on dark pictures.
            FillSquare(dc, scale.ToPixel(mark), size + 2 * Scale(), RGB(255, 255, 255));
            FillSquare(dc, scale.ToPixel(mark), size, kSelectionColor);
        }
    }
    FillSquare(dc, handle, size, RGB(126, 126, 126));
}

void PageView::DrawMarks() {
    // Everything is drawn again from the current state, so this can be called alone while a band
    // or a drop place changes.
    ClearOverlay(Item());
    const HDC dc = GetOverlayDC(Item());
    IntersectClipRect(dc, GetContentRect());
    for (const LayoutFrame& frame : m_open.layout.frames) {
        if (frame.page != m_open.layout.currentPage) continue;
        // A selected frame gets its outline from DrawSelection.
        if (frame.isTextFrame && m_open.layout.textBoxesShown && !frame.isSelected) {
            DrawOutline(dc, frame.pageRectMm, frame.angle,
                        frame.isTemplateFrame ? kTemplateTextColor : kTextBoxColor);
        }
        if (frame.isTextFrame && frame.showOverflowMark) {
            const TextPlace place =
                PlaceText(frame, FrameText::kOuter, m_open.paper, MeasureTextMm);
            constexpr double kRounding = 0.05;  // mm
            // Tiny differences in measuring do not count: text that needs 10.04 mm in a height of
            // 10 gets no mark, 10.06 does.
            if (place.neededHeight > place.rect.height + kRounding) DrawOverflowMark(dc, frame);
        }
        if (frame.isSelected && !m_isDragging) DrawSelection(dc, frame);
    }
    for (const std::optional<DoubleRect>& rect : {m_band, m_dropPlace}) {
        if (rect) DrawOutline(dc, *rect, 0, GetSysColor(COLOR_HIGHLIGHT));
    }
    ReleaseDC(Item(), dc);
}

// A small arrow: the text goes on below.
void PageView::DrawOverflowMark(HDC dc, const LayoutFrame& frame) const {
    const DoubleRect& rect = frame.pageRectMm;
    // The tip turns with the bottom edge of the frame, but the arrow itself points down on the
    // screen, as its other corners are set off in pixels.
    const POINT tip = GetScale().ToPixel(TurnAbout({rect.x + rect.width / 2, rect.y + rect.height},
                                                   GetRectCenter(rect), frame.angle));
    const int size = UnitsToPixels(Item(), kMarkSize);
    const SolidBrush brush(kOverflowColor);
    const HBRUSH old = SelectObject(dc, brush);
    const SelectedPen pen(dc, PS_SOLID, 1, kOverflowColor);
    Polygon(dc, std::array<POINT, 3>{
                    {{tip.x - size, tip.y - size}, {tip.x + size, tip.y - size}, tip}});
    // The brush must be out of the device context before it is destroyed at the end of the method.
    SelectObject(dc, old);
}

void PageView::SetEditedText(uint32_t frame, FrameText which) {
    m_editedFrame = frame;
    m_editedText = which;
    Redraw();
}

void PageView::ShowPart(const RECT& part) {
    const RECT content = GetContentRect();
    // How far to scroll in one direction. In a view from 0 to 100, a part from 90 to 120 gives 20;
    // one from 90 to 300 gives 90 rather than 200, so that its beginning stays visible when it is
    // too large.
    const auto missing = [](int from, int to, int first, int last) {
        return from < first ? from - first : to > last ? std::min(to - last, from - first) : 0;
    };
    const int dx = missing(part.left, part.right, content.left, content.right);
    const int dy = missing(part.top, part.bottom, content.top, content.bottom);
    if (!IsZoomed() || (dx == 0 && dy == 0)) return;
    Axis(kHorizontal).position += dx;
    SetScrollPos(kVertical, GetScrollPos(kVertical) + dy);
}

void PageView::ShowDropPlace(std::optional<DoubleRect> place) {
    // Spares a new overlay when the mouse moves on within the same place.
    if (m_dropPlace == place) return;
    m_dropPlace = place;
    DrawMarks();
}

}  // namespace qm
