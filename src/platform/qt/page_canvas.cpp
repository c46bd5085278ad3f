// Drawing on pages, on paper and on the screen.
#include <algorithm>

#include "platform/printing.h"
#include "platform/qt/device_context.h"
#include "platform/qt/printing.h"

namespace qm {
namespace {

// Everything is drawn in hundredths of a millimetre, so that whole numbers are fine enough.
constexpr double kPerMm = 100;
// An inch has 25.4 mm and 72 points, so a point is about 0.353 mm, or 35.3 drawing units.
constexpr double kMmPerPoint = 25.4 / 72;

QRectF ToUnits(const PageRect& rect) {
    return {rect.x * kPerMm, rect.y * kPerMm, rect.width * kPerMm, rect.height * kPerMm};
}

}  // namespace

// The corner is in device pixels, unlike the rectangles passed to the drawing methods, which are
// in millimetres.
PageCanvas::PageCanvas(HDC dc, PagePoint corner, double pixelsPerMm)
    : m_dc(dc), m_corner(corner), m_pixelsPerMm(pixelsPerMm) {}

PageCanvas::PageCanvas(Printer& printer) : m_printer(&printer) {
    const Printer::State* const state = printer.m_state.get();
    // Dots per inch become dots per millimetre: 300 give about 11.8. Without an open page the
    // member keeps its initial value, and Paint draws nothing.
    if (state && state->page) m_pixelsPerMm = state->page->resolution() / 25.4;
}

void PageCanvas::TurnAbout(double degrees, PagePoint centre) {
    // Only remembered here; it applies to whatever is drawn afterwards, until the next call. The
    // centre is in millimetres.
    m_degrees = degrees;
    m_centre = centre;
}

template <class Draw>
bool PageCanvas::Paint(const PageRect& bounds, Draw draw) {
    QTransform place;
    // Points pass through these steps from last to first: turned about the centre, scaled to
    // pixels, then moved to the corner. At 4 pixels per mm, without a turn, 10 mm is 1000 units,
    // becomes 40 pixels and lands at 55 if the corner is at 15.
    place.translate(m_corner.x, m_corner.y);
    place.scale(m_pixelsPerMm / kPerMm, m_pixelsPerMm / kPerMm);
    place.translate(m_centre.x * kPerMm, m_centre.y * kPerMm);
    place.rotate(m_degrees);
    place.translate(-m_centre.x * kPerMm, -m_centre.y * kPerMm);
    const auto paint = [&](QPainter& painter) {
        // A printer's painter is used again by later calls, so the transform, clip and pen set
        // here must not outlast this one.
        painter.save();
        // `true` adds to the transform the painter already has instead of replacing it.
        painter.setTransform(place, true);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing |
                               QPainter::SmoothPixmapTransform | QPainter::LosslessImageRendering);
        draw(painter);
        painter.restore();
        return true;
    };
    if (m_printer) {
        Printer::State* const state = m_printer->m_state.get();
        return state && state->page && paint(state->painter);
    }
    Canvas canvas(m_dc);
    if (!canvas) return false;
    // The box around the turned bounds is rounded outward and widened by a pixel for smoothed
    // edges. `bounds` must therefore cover everything that `draw` paints.
    canvas.Touch(place.mapRect(ToUnits(bounds)).toAlignedRect().adjusted(-1, -1, 1, 1));
    return paint(canvas.Painter());
}

bool PageCanvas::DrawBitmap(HBITMAP bitmap, const PageRect& place, const PageRect& frame,
                            bool isMirroredH, bool isMirroredV) {
    const QImage* const image = ImageOf(bitmap);
    if (!image) return false;
    return Paint(frame, [&](QPainter& painter) {
        const QRectF target = ToUnits(place);
        // The picture may reach beyond its frame. Intersecting keeps a clip that is already set.
        if (place != frame) painter.setClipRect(ToUnits(frame), Qt::IntersectClip);
        painter.translate(target.center());
        // Mirroring works about the origin, so the origin is moved to the middle of the picture
        // first. A target from 200 to 600 is then drawn from -200 to 200 and stays in place when
        // flipped.
        painter.scale(isMirroredH ? -1 : 1, isMirroredV ? -1 : 1);
        painter.drawImage(target.translated(-target.center()), *image);
    });
}

bool PageCanvas::DrawOutline(const PageRect& rect, double width, COLORREF color) {
    // The pen runs along the middle of the edge, so half its width falls outside the rectangle; a
    // whole width on each side is ample.
    const PageRect bounds{rect.x - width, rect.y - width, rect.width + 2 * width,
                            rect.height + 2 * width};
    return Paint(bounds, [&](QPainter& painter) {
        painter.setPen(QPen(QColor(ToRgb(color)), width * kPerMm, Qt::SolidLine, Qt::SquareCap,
                            Qt::MiterJoin));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(ToUnits(rect));
    });
}

bool PageCanvas::FillRect(const PageRect& rect, COLORREF color) {
    return Paint(rect,
                 [&](QPainter& painter) { painter.fillRect(ToUnits(rect), QColor(ToRgb(color))); });
}

bool PageCanvas::DrawRichText(const PageRect& place, const RichText& text, double wrapWidth) {
    return Paint(place, [&](QPainter& painter) {
        // The wrap width goes over in points: 127 mm are 360. Zero or less means the width of the
        // place.
        PaintRichText(painter, ToUnits(place).toRect(), text, kMmPerPoint * kPerMm,
                      (wrapWidth > 0 ? wrapWidth : place.width) / kMmPerPoint);
    });
}

bool PageCanvas::DrawText(const PageRect& place, std::string_view text, const PageFont& font,
                          COLORREF color, unsigned format) {
    return Paint(place, [&](QPainter& painter) {
        QFont letters(ToQt(font.face));
        // The painter counts hundredths of a millimetre, so a 10 point font gets a "pixel" size of
        // 353. Qt doesn't accept sizes below 1.
        letters.setPixelSize(std::max(1, qRound(font.points * kMmPerPoint * kPerMm)));
        letters.setBold(font.isBold);
        // Hinting would fit the letters to the pixel grid, and widths would no longer scale evenly
        // between screen and paper.
        letters.setHintingPreference(QFont::PreferNoHinting);
        painter.setFont(letters);
        painter.setPen(QColor(ToRgb(color)));
        QString shown = ToQt(text);
        if (format & (DT_PATH_ELLIPSIS | DT_END_ELLIPSIS)) {
            // Measured with the same font and in the same units as the drawing. If both flags are
            // set, the middle is shortened.
            shown = QFontMetricsF(letters).elidedText(
                shown, format & DT_PATH_ELLIPSIS ? Qt::ElideMiddle : Qt::ElideRight,
                place.width * kPerMm);
        }
        painter.drawText(ToUnits(place), QtTextFlags(format), shown);
    });
}

}  // namespace qm
