/*
 * Converts RichText to a QTextDocument and back, and draws or measures it through such documents.
 * FillRichDocument turns paragraphs into blocks and runs into formatted text, ReadRichDocument
 * goes the other way, and both share the converters for formats and alignments. Painting and
 * measuring build a temporary document with LayOut and convert its units only afterwards, so a
 * given wrap width breaks the lines alike at every enlargement. DrawRichText adds a turn around a
 * point and leaves the rest to PaintRichText.
 */
#include "platform/qt/device_context.h"
#include "platform/qt/rich_document.h"

namespace qm {

QTextCharFormat ToQtFormat(const RichFormat& format) {
    QTextCharFormat result;
    result.setFontFamilies({ToQt(format.face)});
    // One pixel of the document is one unit: 12 points are stored as 240. Tiny sizes are raised to
    // 1, since Qt accepts no font size of 0.
    result.setProperty(QTextFormat::FontPixelSize,
                       std::max(1, qRound(format.points * kRichUnitsPerPoint)));
    result.setFontWeight(format.bold ? QFont::Bold : QFont::Normal);
    result.setFontItalic(format.italic);
    result.setFontUnderline(format.underline);
    result.setForeground(QColor(ToRgb(format.color)));
    return result;
}

RichFormat FromQtFormat(const QTextCharFormat& format) {
    RichFormat result;
    const QStringList families = format.fontFamilies().toStringList();
    if (!families.isEmpty()) result.face = FromQt(families[0]);
    // Pasted texts have their size in points.
    if (const int units = format.intProperty(QTextFormat::FontPixelSize); units > 0) {
        result.points = units / kRichUnitsPerPoint;
    } else if (const double points = format.fontPointSize(); points > 0) {
        result.points = points;
    }
    // Pasted text may have other weights than the two written above; anything heavier than medium,
    // such as semi-bold, counts as bold.
    result.bold = format.fontWeight() > QFont::Medium;
    result.italic = format.fontItalic();
    result.underline = format.fontUnderline();
    result.color = FromRgb(format.foreground().color().rgb());
    return result;
}

void FillRichDocument(QTextDocument& document, const RichText& text) {
    document.clear();
    QFont font;
    font.setHintingPreference(QFont::PreferNoHinting);
    document.setDefaultFont(font);
    document.setUseDesignMetrics(true);
    // Qt's own margin would move the text and add to the measured height.
    document.setDocumentMargin(0);
    QTextCursor cursor(&document);
    bool isFirst = true;
    for (const RichParagraph& paragraph : text.paragraphs) {
        QTextBlockFormat block;
        block.setAlignment(ToQtAlignment(paragraph.align));
        const QTextCharFormat format =
            ToQtFormat(paragraph.runs.empty() ? RichFormat() : paragraph.runs[0].format);
        // A cleared document still has one block, which the first paragraph takes over; inserting
        // one would leave an empty paragraph at the top.
        if (std::exchange(isFirst, false)) {
            cursor.setBlockFormat(block);
            cursor.setBlockCharFormat(format);
        } else {
            cursor.insertBlock(block, format);
        }
        for (const RichRun& run : paragraph.runs) {
            QString shown = ToQt(run.text);
            // `insertText` would start a new block at a line feed. The separator keeps the break
            // inside the paragraph, and ReadRichDocument turns it back.
            shown.replace('\n', QChar::LineSeparator);
            cursor.insertText(shown, ToQtFormat(run.format));
        }
    }
}

Qt::Alignment ToQtAlignment(RichAlign align) {
    // The value of RichAlign is the index, so a change in the order of its enumerators has to be
    // repeated here.
    constexpr Qt::Alignment kAlignments[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight,
                                             Qt::AlignJustify};
    return kAlignments[static_cast<int>(align)];
}

RichAlign FromQtAlignment(Qt::Alignment alignment) {
    const Qt::Alignment side = alignment & Qt::AlignHorizontal_Mask;
    return side == Qt::AlignHCenter   ? RichAlign::kCenter
           : side == Qt::AlignRight   ? RichAlign::kRight
           : side == Qt::AlignJustify ? RichAlign::kJustify
                                      : RichAlign::kLeft;
}

RichText ReadRichDocument(const QTextDocument& document) {
    RichText text;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        RichParagraph paragraph{FromQtAlignment(block.blockFormat().alignment()), {}};
        for (auto part = block.begin(); !part.atEnd(); ++part) {
            QString shown = part.fragment().text();
            shown.replace(QChar::LineSeparator, '\n');
            const RichFormat format = FromQtFormat(part.fragment().charFormat());
            // Fragments may differ in properties that RichFormat doesn't carry; those that are
            // equal after conversion become one run.
            if (!paragraph.runs.empty() && paragraph.runs.back().format == format) {
                paragraph.runs.back().text += FromQt(shown);
            } else {
                paragraph.runs.push_back({FromQt(shown), format});
            }
        }
        if (paragraph.runs.empty()) {
            // An empty paragraph gets one empty run so that its format survives; FillRichDocument
            // takes it from the first run again.
            paragraph.runs.push_back({{}, FromQtFormat(block.charFormat())});
        }
        text.paragraphs.push_back(std::move(paragraph));
    }
    return text;
}

namespace {

void LayOut(QTextDocument& document, const RichText& text, double points) {
    FillRichDocument(document, text);
    // The minimum keeps wrapping on, because Qt takes a negative width as no limit.
    document.setTextWidth(std::max(1.0, points * kRichUnitsPerPoint));
}

}  // namespace

void PaintRichText(QPainter& painter, const QRect& place, const RichText& text,
                   double pixelsPerPoint, double wrapPoints) {
    const double scale = pixelsPerPoint / kRichUnitsPerPoint;
    if (scale <= 0 || place.isEmpty()) return;
    QTextDocument document;
    // Without a wrap width the place decides: 300 pixels at 2 pixels per point are 150 points.
    LayOut(document, text, wrapPoints > 0 ? wrapPoints : place.width() / pixelsPerPoint);
    painter.save();
    painter.setClipRect(place, Qt::IntersectClip);
    painter.translate(place.topLeft());
    // Scaling follows the move, so that the corner of the place is still counted in the painter's
    // own pixels.
    painter.scale(scale, scale);
    document.drawContents(&painter);
    painter.restore();
}

RichTextSize MeasureRichText(const RichText& text, double width) {
    if (!StartWindows()) return {};
    QTextDocument document;
    LayOut(document, text, width);
    // The width is what the lines really need, which can be less than the given one. Both results
    // go back to points: 2400 units are 120.
    return {document.idealWidth() / kRichUnitsPerPoint,
            document.size().height() / kRichUnitsPerPoint};
}

bool DrawRichText(HDC dc, const RECT& place, const RichText& text, double pixelsPerPoint,
                  double degrees, POINT centre, double wrapPoints) {
    Canvas canvas(dc);
    if (!canvas) return false;
    QPainter& painter = canvas.Painter();
    painter.setRenderHint(QPainter::TextAntialiasing);
    QTransform turn;
    turn.translate(centre.x, centre.y);
    turn.rotate(degrees);
    // The steps apply to a point in reverse order: the centre is moved to the origin, the turn is
    // made, and the centre is moved back.
    turn.translate(-centre.x, -centre.y);
    // The touched area is that of the turned rectangle, with one pixel more on each side for
    // softened edges.
    canvas.Touch(turn.mapRect(ToQRect(place)).adjusted(-1, -1, 1, 1));
    // `true` adds the turn to the painter's present transformation instead of replacing it.
    painter.setTransform(turn, true);
    PaintRichText(painter, ToQRect(place), text, pixelsPerPoint, wrapPoints);
    return true;
}

}  // namespace qm
