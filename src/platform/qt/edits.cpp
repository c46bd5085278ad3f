// Edit fields of one or more lines.
#include "platform/qt/layer.h"

namespace qm {
namespace {

// The event handler of the inner widget, which Qt keeps to itself.
class LongEdit : public QPlainTextEdit {
 public:
    using QPlainTextEdit::QPlainTextEdit;
    using QPlainTextEdit::viewportEvent;
    QSize sizeHint() const override { return AskedSize(*this, QPlainTextEdit::sizeHint()); }
    int limit = 0;  // characters
};

class LineEdit : public QLineEdit {
 public:
    using QLineEdit::QLineEdit;

 protected:
    // For Qt a word ends at the point of a number. Who types "1.5" over one half of "0.33" would
    // get a third number.
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        QLineEdit::mouseDoubleClickEvent(event);
        bool isNumber = false;
        text().replace(',', '.').toDouble(&isNumber);  // people type either
        if (isNumber) selectAll();
    }
    // Qt would write the address of a file that is dropped, which is no path.
    void dropEvent(QDropEvent* event) override {
        const QList<QUrl> files = event->mimeData()->urls();
        if (files.isEmpty() || !files.front().isLocalFile()) return QLineEdit::dropEvent(event);
        selectAll();  // Undo brings it back
        insert(QDir::cleanPath(files.front().toLocalFile()));
        event->acceptProposedAction();
    }
};

intptr_t LineProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* edit = static_cast<QLineEdit*>(window.widget);
    switch (message) {
        case WM_SETTEXT: {
            const QString text = QString::fromUtf8(reinterpret_cast<const char*>(lParam));
            // Qt reports no change when the text stays the same; programs wait for the report.
            const bool isSame = edit->text() == text;
            edit->setText(text);
            edit->setCursorPosition(0);
            if (isSame) Notify(window.handle, EN_CHANGE);
            return 1;
        }
        default:
            return EditLine(edit, message, wParam, lParam);
    }
}

intptr_t LongProc(Window& window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    auto* edit = static_cast<LongEdit*>(window.widget);
    QTextCursor cursor = edit->textCursor();
    switch (message) {
        case WM_SETTEXT: {
            const QString text = QString::fromUtf8(reinterpret_cast<const char*>(lParam));
            const bool isSame = edit->toPlainText() == text;
            edit->setPlainText(text);
            if (isSame) Notify(window.handle, EN_CHANGE);
            return 1;
        }
        case EM_SETSEL: {
            const int length = edit->document()->characterCount() - 1;
            const int start = static_cast<int>(wParam);
            cursor.setPosition(start < 0 ? cursor.position() : std::min(start, length));
            if (start >= 0) {
                cursor.setPosition(lParam < 0 ? length : std::min(static_cast<int>(lParam), length),
                                   QTextCursor::KeepAnchor);
            }
            edit->setTextCursor(cursor);
            return 0;
        }
        case EM_REPLACESEL:
            cursor.insertText(QString::fromUtf8(reinterpret_cast<const char*>(lParam)));
            return 0;
        case EM_LIMITTEXT:
            edit->limit = static_cast<int>(wParam);
            return 0;
        default:
            return 0;
    }
}

}  // namespace

intptr_t EditLine(QLineEdit* edit, unsigned message, uintptr_t wParam, intptr_t lParam) {
    switch (message) {
        case EM_SETSEL: {
            const int start = static_cast<int>(wParam);
            const int length = static_cast<int>(edit->text().size());
            const int end = lParam < 0 ? length : std::min(static_cast<int>(lParam), length);
            edit->deselect();
            if (start >= 0) edit->setSelection(std::min(start, end), std::abs(end - start));
            return 0;
        }
        case EM_REPLACESEL:
            edit->insert(QString::fromUtf8(reinterpret_cast<const char*>(lParam)));
            return 0;
        case EM_LIMITTEXT:
            edit->setMaxLength(wParam ? static_cast<int>(wParam) : 32767);
            return 0;
        default:
            return 0;
    }
}

QWidget* MakeEdit(Window& record, QWidget* parent) {
    if (record.style & ES_MULTILINE) {
        record.control = LongProc;
        auto* edit = new LongEdit(parent);
        edit->setTabChangesFocus(true);
        edit->setReadOnly(record.style & ES_READONLY);
        record.viewportEvent = [edit](QEvent* event) { return edit->viewportEvent(event); };
        return edit;
    }
    record.control = LineProc;
    auto* edit = new LineEdit(parent);
    edit->setReadOnly(record.style & ES_READONLY);
    edit->setAlignment(Qt::AlignVCenter |
                       (record.style & ES_RIGHT ? Qt::AlignRight : Qt::AlignLeft));
    if (record.style & ES_NUMBER) {
        edit->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), edit));
    }
    return edit;
}

void ConnectEdit(Window& window) {
    const HWND handle = window.handle;
    if (auto* line = qobject_cast<QLineEdit*>(window.widget)) {
        QObject::connect(line, &QLineEdit::textChanged, [handle] { Notify(handle, EN_CHANGE); });
        return;
    }
    auto* edit = static_cast<LongEdit*>(window.widget);
    WatchPart(window, edit->viewport());
    QObject::connect(edit, &QPlainTextEdit::textChanged, [handle, edit] {
        const QString text = edit->toPlainText();
        if (edit->limit > 0 && text.size() > edit->limit) {
            // Takes back what went beyond the limit; this comes here again.
            edit->textCursor().deletePreviousChar();
            return;
        }
        Notify(handle, EN_CHANGE);
    });
}

}  // namespace qm
