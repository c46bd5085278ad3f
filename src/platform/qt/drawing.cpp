// Lines, areas and parts of controls.
#include <algorithm>
#include <cmath>

#include "platform/qt/device_context.h"

namespace qm {
namespace {

constexpr uint32_t kOpaque = 0xFF000000;

QPainter::CompositionMode CompositionOf(int rop) {
    return rop == R2_NOT ? QPainter::RasterOp_NotDestination : QPainter::CompositionMode_SourceOver;
}

// Which of the pixels along a line of one pixel's width are drawn.
bool IsDrawnAt(Qt::PenStyle style, int step) {
    switch (style) {
        case Qt::DashLine:
            return step % 8 < 5;
        case Qt::DotLine:
            return step % 4 < 2;
        case Qt::NoPen:
            return false;
        default:
            return true;
    }
}

// Draws from `from` to the pixel before `to`. Qt's own lines include their last pixel, so that an
// inverted outline of several lines would lose its corners.
void DrawThinLine(Canvas& canvas, QPoint from, QPoint to) {
    const QPen& pen = *canvas.State().pen.value;
    if (pen.style() == Qt::NoPen || from == to) return;
    const uint32_t color = pen.color().rgb();
    const int rop = canvas.State().rop;
    const int dx = std::abs(to.x() - from.x());
    const int dy = std::abs(to.y() - from.y());
    const int stepX = from.x() < to.x() ? 1 : -1;
    const int stepY = from.y() < to.y() ? 1 : -1;
    const QRegion& clip = canvas.Clip();
    const QRect bounds = clip.boundingRect();
    const bool isSimple = clip.rectCount() == 1;
    int error = dx - dy;
    for (int step = 0; from != to; ++step) {
        if (bounds.contains(from) && (isSimple || clip.contains(from)) &&
            IsDrawnAt(pen.style(), step)) {
            auto* pixel = reinterpret_cast<uint32_t*>(canvas.Image().scanLine(from.y())) + from.x();
            *pixel = (rop == R2_NOT ? ~*pixel : color) | kOpaque;
        }
        const int doubled = 2 * error;
        if (doubled > -dy) {
            error -= dy;
            from.rx() += stepX;
        }
        if (doubled < dx) {
            error += dx;
            from.ry() += stepY;
        }
    }
}

QRect BoundsOf(std::span<const POINT> points, int margin) {
    QRect bounds;
    for (const POINT& point : points) bounds |= QRect(point.x, point.y, 1, 1);
    return bounds.adjusted(-margin, -margin, margin, margin);
}

// Lines that are inverted have to vanish when they are drawn again, so only plain ones are smooth.
void SmoothEdges(QPainter& painter, const DCState& state) {
    if (state.rop != R2_COPYPEN) return;
    painter.setRenderHint(QPainter::Antialiasing);
    // A line lies on the middle of its pixels.
    if (state.pen.value->width() % 2 != 0) painter.translate(0.5, 0.5);
}

bool IsSlanted(std::span<const POINT> points) {
    return std::ranges::adjacent_find(points, [](const POINT& a, const POINT& b) {
               return a.x != b.x && a.y != b.y;
           }) != points.end();
}

bool DrawLines(HDC dc, std::span<const POINT> points) {
    Canvas canvas(dc);
    if (!canvas || points.size() < 2) return false;
    const QPen& pen = *canvas.State().pen.value;
    canvas.Touch(BoundsOf(points, pen.width()));
    const bool isSmooth =
        canvas.State().rop == R2_COPYPEN && pen.style() == Qt::SolidLine && IsSlanted(points);
    if (pen.width() <= 1 && !isSmooth) {
        for (size_t i = 1; i < points.size(); ++i) {
            DrawThinLine(canvas, {points[i - 1].x, points[i - 1].y}, {points[i].x, points[i].y});
        }
        return true;
    }
    QPolygon polygon;
    for (const POINT& point : points) polygon << QPoint(point.x, point.y);
    QPainter& painter = canvas.Painter();
    painter.setPen(pen);
    painter.setCompositionMode(CompositionOf(canvas.State().rop));
    if (isSmooth) SmoothEdges(painter, canvas.State());
    painter.drawPolyline(polygon);
    return true;
}

QBrush QtBrush(const BrushData& brush) {
    if (!brush.pattern.isNull()) return QBrush(brush.pattern);
    return brush.color.isValid() ? QBrush(brush.color) : QBrush(Qt::NoBrush);
}

// Calls `draw` with a painter that has the pen and brush of the dc.
template <class Draw>
bool WithPainter(HDC dc, const QRect& bounds, Draw draw) {
    Canvas canvas(dc);
    if (!canvas) return false;
    const QPen& pen = *canvas.State().pen.value;
    canvas.Touch(bounds.adjusted(-pen.width(), -pen.width(), pen.width(), pen.width()));
    QPainter& painter = canvas.Painter();
    painter.setPen(pen);
    painter.setBrush(QtBrush(*canvas.State().brush.value));
    painter.setCompositionMode(CompositionOf(canvas.State().rop));
    SmoothEdges(painter, canvas.State());
    draw(painter);
    return true;
}

// In sixteenths of a degree, counterclockwise from the right.
int AngleOf(const RECT& bounds, POINT point) {
    const double x = (2.0 * point.x - bounds.left - bounds.right) / (bounds.right - bounds.left);
    const double y = (2.0 * point.y - bounds.top - bounds.bottom) / (bounds.bottom - bounds.top);
    return qRound(std::atan2(-y, x) * 180 / M_PI * 16);
}

void FillPart(Canvas& canvas, const BrushData& brush, const QRect& rect) {
    if (!brush.pattern.isNull()) {
        const QImage& pattern = brush.pattern;
        const uint32_t alpha = pattern.hasAlphaChannel() ? 0 : kOpaque;
        const auto wrap = [](int value, int size) {
            const int rest = value % size;
            return rest < 0 ? rest + size : rest;
        };
        canvas.ForPixels(rect, [&](uint32_t* pixel, int x, int y) {
            const auto* row =
                reinterpret_cast<const uint32_t*>(pattern.constScanLine(wrap(y, pattern.height())));
            *pixel = row[wrap(x, pattern.width())] | alpha;
        });
    } else if (brush.color.isValid()) {
        const uint32_t color = brush.color.rgb();
        canvas.ForPixels(rect, [&](uint32_t* pixel, int, int) { *pixel = color; });
    }
}

}  // namespace

bool MoveToEx(HDC dc, int x, int y, POINT* old) {
    Canvas canvas(dc);
    if (!canvas) return false;
    const QPoint before = std::exchange(canvas.State().position, QPoint(x, y));
    if (old) *old = {before.x(), before.y()};
    return true;
}

bool LineTo(HDC dc, int x, int y) {
    POINT old;
    if (!MoveToEx(dc, x, y, &old)) return false;
    const POINT points[] = {old, {x, y}};
    return DrawLines(dc, points);
}

bool Polyline(HDC dc, std::span<const POINT> points) { return DrawLines(dc, points); }

bool Polygon(HDC dc, std::span<const POINT> points) {
    if (points.size() < 2) return false;
    QPolygon polygon;
    for (const POINT& point : points) polygon << QPoint(point.x, point.y);
    const bool filled = WithPainter(dc, BoundsOf(points, 0), [&](QPainter& painter) {
        painter.setPen(Qt::NoPen);
        painter.drawPolygon(polygon);
    });
    std::vector<POINT> outline(points.begin(), points.end());
    outline.push_back(points[0]);
    return filled && DrawLines(dc, outline);
}

bool Ellipse(HDC dc, int left, int top, int right, int bottom) {
    const QRect rect(left, top, right - left - 1, bottom - top - 1);
    return WithPainter(dc, rect, [&](QPainter& painter) { painter.drawEllipse(rect); });
}

bool Arc(HDC dc, const RECT& bounds, POINT from, POINT to) {
    if (bounds.right <= bounds.left || bounds.bottom <= bounds.top) return false;
    const int start = AngleOf(bounds, from);
    int span = AngleOf(bounds, to) - start;
    if (span <= 0) span += 360 * 16;
    const QRect rect = ToQRect(bounds).adjusted(0, 0, -1, -1);
    return WithPainter(dc, rect, [&](QPainter& painter) { painter.drawArc(rect, start, span); });
}

bool FillRect(HDC dc, const RECT& rect, HBRUSH handle) {
    Canvas canvas(dc);
    const auto brush = ShareBrush(handle);
    if (!canvas || !brush) return false;
    FillPart(canvas, *brush, ToQRect(rect));
    return true;
}

bool FrameRect(HDC dc, const RECT& rect, HBRUSH brush) {
    return FillRect(dc, {rect.left, rect.top, rect.right, rect.top + 1}, brush) &&
           FillRect(dc, {rect.left, rect.bottom - 1, rect.right, rect.bottom}, brush) &&
           FillRect(dc, {rect.left, rect.top, rect.left + 1, rect.bottom}, brush) &&
           FillRect(dc, {rect.right - 1, rect.top, rect.right, rect.bottom}, brush);
}

bool FillRgn(HDC dc, const Region& region, HBRUSH handle) {
    Canvas canvas(dc);
    const auto brush = ShareBrush(handle);
    if (!canvas || !brush) return false;
    for (const RECT& rect : region.Rects()) FillPart(canvas, *brush, ToQRect(rect));
    return true;
}

bool DrawFocusRect(HDC dc, const RECT& rect) {
    Canvas canvas(dc);
    if (!canvas) return false;
    const auto invertDots = [](uint32_t* pixel, int x, int y) {
        if ((x + y) % 2 == 0) *pixel = ~*pixel | kOpaque;
    };
    const QRect all = ToQRect(rect);
    const QRect inner = all.adjusted(1, 1, -1, -1);
    for (const QRect& part : QRegion(all) - inner) canvas.ForPixels(part, invertDots);
    return true;
}

COLORREF SetPixel(HDC dc, int x, int y, COLORREF color) {
    Canvas canvas(dc);
    if (!canvas) return 0xFFFFFFFF;
    canvas.ForPixels({x, y, 1, 1}, [&](uint32_t* pixel, int, int) { *pixel = ToRgb(color); });
    return color;
}

COLORREF GetPixel(HDC dc, int x, int y) {
    Canvas canvas(dc);
    if (!canvas) return 0xFFFFFFFF;
    const QPoint at(x, y);
    return canvas.Clip().contains(at) ? FromRgb(canvas.Image().pixel(at)) : 0xFFFFFFFF;
}

bool DrawPushButton(HDC dc, const RECT& rect) {
    Canvas canvas(dc);
    if (!canvas) return false;
    canvas.Touch(ToQRect(rect));
    // Styles draw in units; the painter turns them into device pixels.
    const int scale = canvas.Scale();
    QPainter& painter = canvas.Painter();
    painter.scale(scale, scale);
    QStyleOptionButton option;
    option.rect = {rect.left / scale, rect.top / scale, (rect.right - rect.left) / scale,
                   (rect.bottom - rect.top) / scale};
    option.palette = QApplication::palette();
    option.state =
        QStyle::State_Active | QStyle::State_Enabled | QStyle::State_Raised | QStyle::State_Off;
    QApplication::style()->drawControl(QStyle::CE_PushButton, &option, &painter);
    return true;
}

}  // namespace qm
