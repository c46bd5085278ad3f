// The control that edits formatted texts. The text is an item of a scene and is only enlarged for
// the screen, so that it is laid out exactly as it will be drawn and printed.
#include <algorithm>

#include "platform/qt/rich_document.h"

namespace qm {
namespace {

// The text item of RichEditor, which calls `selectionMoved` after an event that left the caret or
// the other end of the selection elsewhere. Moves by `setTextCursor` don't pass through here; they
// are noticed at the next event.
class EditedText : public QGraphicsTextItem {
 public:
    std::function<void()> selectionMoved;

 protected:
    // The item doesn't tell when its cursor moves, so every input is followed by a look.
    bool sceneEvent(QEvent* event) override {
        const bool result = QGraphicsTextItem::sceneEvent(event);
        const QTextCursor cursor = textCursor();
        const std::pair now{cursor.position(), cursor.anchor()};
        // The exchange stands first so that the new place is stored even while no callback is set.
        if (std::exchange(m_last, now) != now && selectionMoved) selectionMoved();
        return result;
    }

 private:
    std::pair<int, int> m_last;
};

// The view owns the scene and the scene owns the item, so `m_text` is never deleted by hand. The
// document keeps its layout in twentieths of a point; `m_unitScale` turns these into logical
// pixels.
class RichEditor : public QGraphicsView {
 public:
    explicit RichEditor(QWidget* parent) : QGraphicsView(parent), m_text(new EditedText) {
        auto* scene = new QGraphicsScene(this);
        scene->addItem(m_text);
        setScene(scene);
        setFrameStyle(QFrame::NoFrame);
        setAlignment(Qt::AlignLeft | Qt::AlignTop);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setBackgroundBrush(Qt::white);  // like the paper
        viewport()->setCursor(Qt::IBeamCursor);
        SetReadOnly(false);
        // The scene gives focus only to an item that accepts it, which the interaction flags set
        // by SetReadOnly allow, so that call has to come first.
        scene->setFocusItem(m_text);
    }
    using QGraphicsView::viewportEvent;
    QSize sizeHint() const override { return AskedSize(*this, QGraphicsView::sizeHint()); }

    EditedText& Text() const { return *m_text; }
    QTextDocument& Document() const { return *m_text->document(); }

    void SetReadOnly(bool isReadOnly) {
        m_text->setTextInteractionFlags(isReadOnly ? Qt::TextBrowserInteraction
                                                   : Qt::TextEditorInteraction);
    }

    void Show(const RichText& text, double pixelsPerPoint, double wrapPoints) {
        // Device pixels become logical ones, then units. With 4 pixels per point on a screen of
        // scale 2 this is 4 / 2 / 20 = 0.1, so 12 points, or 240 units, take 24 logical pixels.
        // The lower bound keeps the divisions by this value finite.
        m_unitScale = std::max(0.001, pixelsPerPoint / ScaleOf(this) / kRichUnitsPerPoint);
        m_wrapPoints = wrapPoints;
        // Filling changes the document, so once ConnectRichEdit has run, this also leads to
        // EN_CHANGE.
        FillRichDocument(Document(), text);
        m_text->setScale(m_unitScale);
        constexpr double kCaretWidth = 1.5;
        // The caret is enlarged together with the text, so its width is given in units: at a scale
        // of 0.1, 15 units appear as 1.5 pixels.
        Document().documentLayout()->setProperty("cursorWidth",
                                                 qMax(1, qRound(kCaretWidth / m_unitScale)));
        Wrap();
        QTextCursor start(&Document());
        m_text->setTextCursor(start);
        KeepCaretVisible();
    }

    void KeepCaretVisible() {
        const QRectF text = m_text->mapRectToScene(m_text->boundingRect());
        // The scene is at least as large as the viewport and includes its origin, so a short text
        // stays in the upper left corner.
        scene()->setSceneRect(text.united(QRectF(QPointF(), QSizeF(viewport()->size()))));
        ensureVisible(CaretInScene(), 0, 0);
    }

    QRectF CaretInScene() const {
        const QTextCursor cursor = m_text->textCursor();
        const QTextBlock block = cursor.block();
        const QPointF corner = Document().documentLayout()->blockBoundingRect(block).topLeft();
        const int place = cursor.position() - block.position();
        const QTextLine line = block.layout()->lineForTextPosition(place);
        // A block that has no lines laid out yet still gets a small rectangle at its corner, so
        // callers always have a place to scroll to.
        if (!line.isValid()) return m_text->mapRectToScene(QRectF(corner, QSizeF(1, 1)));
        return m_text->mapRectToScene(
            QRectF(corner.x() + line.cursorToX(place), corner.y() + line.y(), 1, line.height()));
    }

 protected:
    void resizeEvent(QResizeEvent* event) override {
        QGraphicsView::resizeEvent(event);
        Wrap();
        KeepCaretVisible();
    }

 private:
    void Wrap() {
        // A given width holds at any enlargement: 150 points are 3000 units. Otherwise the
        // viewport decides: 300 pixels at a scale of 0.1 are also 3000 units, and Wrap has to run
        // again when the size or scale changes.
        m_text->setTextWidth(m_wrapPoints > 0 ? m_wrapPoints * kRichUnitsPerPoint
                                              : std::max(1.0, viewport()->width() / m_unitScale));
    }

    EditedText* m_text;
    double m_unitScale = 1 / kRichUnitsPerPoint;
    double m_wrapPoints = 0;  // 0: at the width of the control
};

// Gives null for an unknown handle or another type of control, which makes the functions below do
// nothing or return an empty result. The type check is what permits the cast.
RichEditor* EditorOf(HWND handle) {
    const Window* window = Find(handle);
    return window && window->type == WindowType::RichEdit ? static_cast<RichEditor*>(window->widget)
                                                          : nullptr;
}

intptr_t RichEditProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* edit = static_cast<RichEditor*>(window.widget);
    QTextCursor cursor = edit->Text().textCursor();
    switch (message) {
        case WM_SETTEXT:
            edit->Document().setPlainText(QString::fromUtf8(reinterpret_cast<const char*>(lParam)));
            return 1;
        case EM_SETSEL: {
            // The count includes the end of the last paragraph, so an empty document has one
            // character and its last position is 0.
            const int last = edit->Document().characterCount() - 1;
            cursor.setPosition(std::clamp(static_cast<int>(wParam), 0, last));
            // A negative end means the end of the text. In a text of 5 characters, 0 and -1 select
            // everything, and 2 and 99 select from 2 to 5.
            cursor.setPosition(lParam < 0 ? last : std::min(static_cast<int>(lParam), last),
                               QTextCursor::KeepAnchor);
            edit->Text().setTextCursor(cursor);
            // Setting the cursor sends the item no event, so EditedText wouldn't report this move
            // now.
            Notify(window.handle, EN_SELCHANGE);
            return 0;
        }
        default:
            return 0;
    }
}

}  // namespace

QWidget* MakeRichEdit(Window& record, QWidget* parent) {
    record.control = RichEditProc;
    auto* edit = new RichEditor(parent);
    edit->SetReadOnly(record.style & ES_READONLY);
    record.viewportEvent = [edit](QEvent* event) { return edit->viewportEvent(event); };
    return edit;
}

void ConnectRichEdit(Window& window) {
    auto* edit = static_cast<RichEditor*>(window.widget);
    const HWND handle = window.handle;
    WatchPart(window, edit->viewport());
    // With `edit` as the context the connection ends with the view. The lambdas keep the handle by
    // value rather than a reference to the record.
    QObject::connect(&edit->Document(), &QTextDocument::contentsChanged, edit, [handle, edit] {
        edit->KeepCaretVisible();
        Notify(handle, EN_CHANGE);
    });
    edit->Text().selectionMoved = [handle, edit] {
        edit->KeepCaretVisible();
        Notify(handle, EN_SELCHANGE);
    };
}

void SetRichText(HWND handle, const RichText& text, double pixelsPerPoint, double wrapPoints) {
    if (RichEditor* const edit = EditorOf(handle)) edit->Show(text, pixelsPerPoint, wrapPoints);
}

RichText GetRichText(HWND handle) {
    const RichEditor* const edit = EditorOf(handle);
    return edit ? ReadRichDocument(edit->Document()) : RichText();
}

RichSelection GetRichSelection(HWND handle) {
    const RichEditor* const edit = EditorOf(handle);
    if (!edit) return {};
    const QTextCursor cursor = edit->Text().textCursor();
    RichSelection result{cursor.selectionStart(), cursor.selectionEnd(),
                         FromQtFormat(cursor.charFormat()),
                         FromQtAlignment(cursor.blockFormat().alignment())};
    // Without a selection the result describes the caret: both ends are equal and the format is
    // the one at the cursor.
    if (!cursor.hasSelection()) return result;
    // A cursor answers the format of the character before it.
    QTextCursor walker(&edit->Document());
    for (int at = result.start; at < result.end; ++at) {
        // The character at index `at` is therefore read from the position after it.
        walker.setPosition(at + 1);
        const RichFormat format = FromQtFormat(walker.charFormat());
        if (at == result.start) result.format = format;
        // Face, size and colour come from the first character, but one bold character is enough to
        // report the whole selection as bold; the same goes for italic and underline.
        result.format.bold |= format.bold;
        result.format.italic |= format.italic;
        result.format.underline |= format.underline;
    }
    return result;
}

void FormatRichSelection(HWND handle, RichPart part, const RichFormat& format) {
    RichEditor* const edit = EditorOf(handle);
    if (!edit) return;
    const QTextCharFormat all = ToQtFormat(format);
    // It holds just the property of the chosen part, so that merging leaves the others alone:
    // making a mixed selection bold keeps its different faces and sizes.
    QTextCharFormat changed;
    const auto take = [&](int property) { changed.setProperty(property, all.property(property)); };
    switch (part) {
        case RichPart::kFace:
            take(QTextFormat::FontFamilies);
            break;
        case RichPart::kPoints:
            take(QTextFormat::FontPixelSize);
            break;
        case RichPart::kBold:
            take(QTextFormat::FontWeight);
            break;
        case RichPart::kItalic:
            take(QTextFormat::FontItalic);
            break;
        case RichPart::kUnderline:
            // Qt keeps underlining in more than one property, so copying a single one wouldn't do;
            // the setter writes them together.
            changed.setFontUnderline(format.underline);
            break;
        case RichPart::kColor:
            take(QTextFormat::ForegroundBrush);
            break;
    }
    QTextCursor cursor = edit->Text().textCursor();
    cursor.mergeCharFormat(changed);
    // `textCursor` returned a copy. Without a selection the merged format lives only in that
    // cursor, and the next typed letters would miss it if it weren't set back.
    edit->Text().setTextCursor(cursor);
}

void AlignRichSelection(HWND handle, RichAlign align) {
    RichEditor* const edit = EditorOf(handle);
    if (!edit) return;
    QTextBlockFormat format;
    format.setAlignment(ToQtAlignment(align));
    QTextCursor cursor = edit->Text().textCursor();
    // This reaches each paragraph that the selection touches, or the caret's own when nothing is
    // selected.
    cursor.mergeBlockFormat(format);
    edit->Text().setTextCursor(cursor);
}

void ReplaceRichTextSelection(HWND handle, std::string_view text) {
    RichEditor* const edit = EditorOf(handle);
    if (!edit) return;
    QTextCursor cursor = edit->Text().textCursor();
    // Selected text is removed first. Line feeds start new paragraphs here, unlike in
    // FillRichDocument.
    cursor.insertText(ToQt(text));
    edit->Text().setTextCursor(cursor);
}

RECT GetRichCaret(HWND handle) {
    const RichEditor* const edit = EditorOf(handle);
    if (!edit) return {};
    // The path goes from the scene to the viewport, to the control and then to device pixels: a
    // caret at (12, 30) in a viewport at the control's corner gives (24, 60) at scale 2.
    const QRect caret = edit->mapFromScene(edit->CaretInScene()).boundingRect();
    const int scale = ScaleOf(edit);
    return ToRect({edit->viewport()->mapToParent(caret.topLeft()) * scale, caret.size() * scale});
}

}  // namespace qm
