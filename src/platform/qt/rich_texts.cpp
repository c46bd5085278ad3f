#include "platform/qt/device_context.h"
#include "platform/rich_text.h"

namespace qm {
namespace {

// Layouts are calculated in twentieths of a point with unhinted letters: rounding at the size of
// the screen would break the lines elsewhere than on paper.
constexpr double kUnitsPerPoint = 20;
constexpr int kPointsProperty = QTextFormat::UserProperty + 1;

constexpr Qt::Alignment kAlignments[] = {Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight,
                                         Qt::AlignJustify};

// `unitsPerPoint` of the layout; in an editor these are Qt's units of the screen.
QTextCharFormat ToQtFormat(const RichFormat& format, double unitsPerPoint) {
    QTextCharFormat result;
    result.setFontFamilies({ToQt(format.face)});
    result.setProperty(QTextFormat::FontPixelSize,
                       std::max(1, qRound(format.points * unitsPerPoint)));
    result.setProperty(kPointsProperty, format.points);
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
    const double points = format.doubleProperty(kPointsProperty);
    if (points > 0) result.points = points;
    result.bold = format.fontWeight() > QFont::Medium;
    result.italic = format.fontItalic();
    result.underline = format.fontUnderline();
    result.color = FromRgb(format.foreground().color().rgb());
    return result;
}

void Fill(QTextDocument& document, const RichText& text, double unitsPerPoint) {
    document.clear();
    QTextCursor cursor(&document);
    bool isFirst = true;
    for (const RichParagraph& paragraph : text.paragraphs) {
        QTextBlockFormat block;
        block.setAlignment(kAlignments[static_cast<int>(paragraph.align)]);
        const QTextCharFormat format = ToQtFormat(
            paragraph.runs.empty() ? RichFormat() : paragraph.runs[0].format, unitsPerPoint);
        if (std::exchange(isFirst, false)) {
            cursor.setBlockFormat(block);
            cursor.setBlockCharFormat(format);
        } else {
            cursor.insertBlock(block, format);
        }
        for (const RichRun& run : paragraph.runs) {
            QString shown = ToQt(run.text);
            shown.replace('\n', QChar::LineSeparator);
            cursor.insertText(shown, ToQtFormat(run.format, unitsPerPoint));
        }
    }
}

RichAlign AlignOf(const QTextBlockFormat& format) {
    const Qt::Alignment side = format.alignment() & Qt::AlignHorizontal_Mask;
    return side == Qt::AlignHCenter   ? RichAlign::kCenter
           : side == Qt::AlignRight   ? RichAlign::kRight
           : side == Qt::AlignJustify ? RichAlign::kJustify
                                      : RichAlign::kLeft;
}

RichText Read(const QTextDocument& document) {
    RichText text;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        RichParagraph paragraph{AlignOf(block.blockFormat()), {}};
        for (auto part = block.begin(); !part.atEnd(); ++part) {
            QString shown = part.fragment().text();
            shown.replace(QChar::LineSeparator, '\n');
            const RichFormat format = FromQtFormat(part.fragment().charFormat());
            if (!paragraph.runs.empty() && paragraph.runs.back().format == format) {
                paragraph.runs.back().text += FromQt(shown);
            } else {
                paragraph.runs.push_back({FromQt(shown), format});
            }
        }
        if (paragraph.runs.empty()) {
            paragraph.runs.push_back({{}, FromQtFormat(block.charFormat())});
        }
        text.paragraphs.push_back(std::move(paragraph));
    }
    return text;
}

void LayOut(QTextDocument& document, const RichText& text, double width) {
    QFont font;
    font.setHintingPreference(QFont::PreferNoHinting);
    document.setDefaultFont(font);
    document.setUseDesignMetrics(true);
    document.setDocumentMargin(0);
    Fill(document, text, kUnitsPerPoint);
    document.setTextWidth(std::max(1.0, width));
}

class RichEditor : public QTextEdit {
 public:
    using QTextEdit::QTextEdit;
    using QTextEdit::viewportEvent;
    QSize sizeHint() const override { return AskedSize(*this, QTextEdit::sizeHint()); }
    double unitsPerPoint = 1;
};

RichEditor* EditorOf(HWND handle) {
    const Window* window = Find(handle);
    return window && window->type == WindowType::RichEdit ? static_cast<RichEditor*>(window->widget)
                                                          : nullptr;
}

intptr_t RichEditProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* edit = static_cast<RichEditor*>(window.widget);
    QTextCursor cursor = edit->textCursor();
    switch (message) {
        case WM_SETTEXT:
            edit->setPlainText(QString::fromUtf8(reinterpret_cast<const char*>(lParam)));
            return 1;
        case EM_GETSEL:
            return static_cast<intptr_t>(MAKELONG(cursor.selectionStart(), cursor.selectionEnd()));
        case EM_SETSEL: {
            const int last = edit->document()->characterCount() - 1;
            cursor.setPosition(std::clamp(static_cast<int>(wParam), 0, last));
            cursor.setPosition(lParam < 0 ? last : std::min(static_cast<int>(lParam), last),
                               QTextCursor::KeepAnchor);
            edit->setTextCursor(cursor);
            return 0;
        }
        case EM_SETREADONLY:
            edit->setReadOnly(wParam != 0);
            return 1;
        default:
            return 0;
    }
}

}  // namespace

void PaintRichText(QPainter& painter, const QRect& place, const RichText& text,
                   double pixelsPerPoint) {
    const double scale = pixelsPerPoint / kUnitsPerPoint;
    if (scale <= 0 || place.isEmpty()) return;
    QTextDocument document;
    LayOut(document, text, place.width() / scale);
    painter.save();
    painter.setClipRect(place, Qt::IntersectClip);
    painter.translate(place.topLeft());
    painter.scale(scale, scale);
    document.drawContents(&painter);
    painter.restore();
}

SIZE MeasureRichText(const RichText& text, int width, double pixelsPerPoint) {
    const double scale = pixelsPerPoint / kUnitsPerPoint;
    if (scale <= 0 || !StartWindows()) return {};
    QTextDocument document;
    LayOut(document, text, width / scale);
    return {qCeil(document.idealWidth() * scale), qCeil(document.size().height() * scale)};
}

bool DrawRichText(HDC dc, const RECT& place, const RichText& text, double pixelsPerPoint,
                  double degrees, POINT centre) {
    Canvas canvas(dc);
    if (!canvas) return false;
    QPainter& painter = canvas.Painter();
    painter.setRenderHint(QPainter::TextAntialiasing);
    QTransform turn;
    turn.translate(centre.x, centre.y);
    turn.rotate(degrees);
    turn.translate(-centre.x, -centre.y);
    canvas.Touch(turn.mapRect(ToQRect(place)).adjusted(-1, -1, 1, 1));
    painter.setTransform(turn, true);
    PaintRichText(painter, ToQRect(place), text, pixelsPerPoint);
    return true;
}

QWidget* MakeRichEdit(Window& record, QWidget* parent) {
    record.control = RichEditProc;
    auto* edit = new RichEditor(parent);
    edit->setFrameStyle(QFrame::NoFrame);
    edit->document()->setDocumentMargin(0);
    edit->document()->setUseDesignMetrics(true);
    edit->setReadOnly(record.style & ES_READONLY);
    record.viewportEvent = [edit](QEvent* event) { return edit->viewportEvent(event); };
    return edit;
}

void ConnectRichEdit(Window& window) {
    auto* edit = static_cast<RichEditor*>(window.widget);
    const HWND handle = window.handle;
    WatchPart(window, edit->viewport());
    QObject::connect(edit, &QTextEdit::textChanged, [handle] { Notify(handle, EN_CHANGE); });
    QObject::connect(edit, &QTextEdit::cursorPositionChanged,
                     [handle] { Notify(handle, EN_SELCHANGE); });
    QObject::connect(edit, &QTextEdit::selectionChanged,
                     [handle] { Notify(handle, EN_SELCHANGE); });
}

void SetRichText(HWND handle, const RichText& text, double pixelsPerPoint) {
    RichEditor* const edit = EditorOf(handle);
    if (!edit) return;
    edit->unitsPerPoint = pixelsPerPoint / ScaleOf(edit);
    Fill(*edit->document(), text, edit->unitsPerPoint);
    edit->moveCursor(QTextCursor::Start);
}

RichText GetRichText(HWND handle) {
    const RichEditor* const edit = EditorOf(handle);
    return edit ? Read(*edit->document()) : RichText();
}

RichSelection GetRichSelection(HWND handle) {
    const RichEditor* const edit = EditorOf(handle);
    if (!edit) return {};
    const QTextCursor cursor = edit->textCursor();
    RichSelection result{cursor.selectionStart(), cursor.selectionEnd(),
                         FromQtFormat(edit->currentCharFormat()), AlignOf(cursor.blockFormat())};
    if (!cursor.hasSelection()) return result;
    // A cursor answers the format of the character before it.
    QTextCursor walker(edit->document());
    for (int at = result.start; at < result.end; ++at) {
        walker.setPosition(at + 1);
        const RichFormat format = FromQtFormat(walker.charFormat());
        if (at == result.start) result.format = format;
        result.format.bold |= format.bold;
        result.format.italic |= format.italic;
        result.format.underline |= format.underline;
    }
    return result;
}

void FormatRichSelection(HWND handle, RichPart part, const RichFormat& format) {
    RichEditor* const edit = EditorOf(handle);
    if (!edit) return;
    const QTextCharFormat all = ToQtFormat(format, edit->unitsPerPoint);
    QTextCharFormat changed;
    const auto take = [&](int property) { changed.setProperty(property, all.property(property)); };
    switch (part) {
        case RichPart::kFace:
            take(QTextFormat::FontFamilies);
            break;
        case RichPart::kPoints:
            take(QTextFormat::FontPixelSize);
            take(kPointsProperty);
            break;
        case RichPart::kBold:
            take(QTextFormat::FontWeight);
            break;
        case RichPart::kItalic:
            take(QTextFormat::FontItalic);
            break;
        case RichPart::kUnderline:
            changed.setFontUnderline(format.underline);
            break;
        case RichPart::kColor:
            take(QTextFormat::ForegroundBrush);
            break;
    }
    edit->mergeCurrentCharFormat(changed);
}

void AlignRichSelection(HWND handle, RichAlign align) {
    if (RichEditor* edit = EditorOf(handle)) {
        edit->setAlignment(kAlignments[static_cast<int>(align)]);
    }
}

void ReplaceRichSelection(HWND handle, std::string_view text) {
    if (RichEditor* edit = EditorOf(handle)) edit->textCursor().insertText(ToQt(text));
}

RECT GetRichCaret(HWND handle) {
    const RichEditor* const edit = EditorOf(handle);
    if (!edit) return {};
    const QRect caret = edit->cursorRect();
    const int scale = ScaleOf(edit);
    return ToRect({edit->viewport()->mapToParent(caret.topLeft()) * scale, caret.size() * scale});
}

}  // namespace qm
