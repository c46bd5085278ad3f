// Dialogs: creating and running them, their keys, and access to their controls by id.
#include <algorithm>

#include "platform/base/string_table.h"
#include "platform/front.h"
#include "platform/qt/dialog_builder.h"
#include "platform/qt/layer.h"

namespace qm {
namespace {

void ApplyLayout(QWidget* widget) {
    if (!widget->layout()) return;
    widget->layout()->activate();
    // A hidden widget's new size reaches its layout only when it is shown.
    widget->layout()->setGeometry(widget->contentsRect());
}

void SetSize(const Window& window, QSize size) {
    if (window.topLevel && !window.dialog->resizable) {
        window.widget->setFixedSize(size);
    } else {
        window.widget->resize(size);
    }
    ApplyLayout(window.widget);
}

// The dialog around a control; pages are dialogs inside dialogs.
Window* DialogAround(HWND handle) {
    for (Window* window = Find(handle); window; window = Find(window->parent)) {
        if (window->dialog && window->handle != handle) return window;
        if (window->topLevel) return window->dialog ? window : nullptr;
    }
    return nullptr;
}

bool PressDefaultButton(HWND control) {
    if (auto* button = qobject_cast<QAbstractButton*>(WidgetOf(control));
        button && GetWindowType(control) == WindowType::PushButton) {
        button->click();
        return true;
    }
    for (Window* dialog = DialogAround(control); dialog; dialog = DialogAround(dialog->handle)) {
        const HWND button = GetDlgItem(dialog->handle, dialog->dialog->defaultButton);
        if (auto* widget = qobject_cast<QAbstractButton*>(WidgetOf(button))) {
            if (widget->isEnabled()) widget->click();
            return true;
        }
        if (dialog->topLevel) break;
    }
    Deliver(GetTopWindow(control), WM_COMMAND, IDOK);
    return true;
}

void Cancel(HWND dialog) {
    const HWND button = GetDlgItem(dialog, IDCANCEL);
    if (button && !IsWindowEnabled(button)) return;
    Deliver(dialog, WM_COMMAND, IDCANCEL, button.Param());
}

// Typing can begin at once: the icons above a field have time.
HWND FirstField(HWND dialog) {
    const HWND first = GetNextDlgTabItem(dialog, nullptr, false);
    HWND field = first;
    while (qobject_cast<QToolButton*>(WidgetOf(field))) {
        field = GetNextDlgTabItem(dialog, field, false);
        if (field == first) break;
    }
    return field;
}

// Tab leads from the tabs to the page on them, and from there to what follows in the dialog.
void FollowTabs(QWidget* page, const QWidget* dialog) {
    QWidget* last = dialog->findChild<QTabWidget*>({}, Qt::FindDirectChildrenOnly);
    if (!last) return;
    std::vector<QWidget*> controls;
    for (QWidget* widget = page->nextInFocusChain(); widget != page;
         widget = widget->nextInFocusChain()) {
        if (page->isAncestorOf(widget) && FindByWidget(widget) &&
            widget->focusPolicy() & Qt::TabFocus) {
            controls.push_back(widget);
        }
    }
    for (QWidget* control : controls) QWidget::setTabOrder(std::exchange(last, control), control);
}

intptr_t DialogWindowProc(HWND handle, unsigned message, uintptr_t wParam, intptr_t lParam) {
    const std::shared_ptr<Window> window = Windows().Share(handle);
    if (!window || !window->dialog) return 0;
    DialogState& dialog = *window->dialog;
    if (dialog.procedure) {
        const intptr_t answer = dialog.procedure(handle, message, wParam, lParam);
        switch (message) {
            case WM_INITDIALOG:
                return answer;
            case WM_CTLCOLORSTATIC:
            case WM_SETCURSOR:
                if (answer) return answer;
                break;
            default:
                if (answer) return 0;
        }
        if (!Find(handle)) return 0;
    }
    if (message == WM_CLOSE) {
        Cancel(handle);
        return 0;
    }
    return DefWindowProc(handle, message, wParam, lParam);
}

}  // namespace

HWND CreateDialogParam(int templateId, HWND owner, DLGPROC procedure, intptr_t param,
                       bool asChild) {
    const auto source = LoadDialogTemplate(templateId);
    if (!source || !StartWindows()) return nullptr;
    const Window* parent = Find(owner);
    asChild = asChild && parent;

    Window record;
    record.type = WindowType::Dialog;
    record.parent = asChild ? owner : GetTopWindow(owner);
    record.topLevel = !asChild;
    record.procedure = DialogWindowProc;
    record.dialog = std::make_unique<DialogState>();
    record.dialog->templateId = templateId;
    record.dialog->procedure = procedure;
    record.dialog->resizable = source->root.Option("resizable");

    QWidget* const above = WidgetOf(record.parent);
    auto* widget = new QWidget(above);
    if (!asChild) {
        // The window without an owner stands for the program, also in the task bar.
        const Qt::WindowType kind = !above                           ? Qt::Window
                                    : source->root.Option("palette") ? Qt::Tool
                                                                     : Qt::Dialog;
        Qt::WindowFlags flags =
            kind | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint;
        if (!source->root.Option("noclose")) flags |= Qt::WindowCloseButtonHint;
        if (record.dialog->resizable) flags |= Qt::WindowMinMaxButtonsHint;
        if (source->root.Option("splash")) flags = Qt::SplashScreen | Qt::WindowDoesNotAcceptFocus;
        widget->setWindowFlags(flags);
    }
    widget->setWindowTitle(ToQt(LoadItemText(templateId, 0, source->root.text)));
    const HWND handle = Adopt(widget, std::move(record));
    BuildDialog(handle, *source);
    const QSize asked(ToQtUnits(source->root.width), ToQtUnits(source->root.height));
    if (asChild) {
        widget->layout()->setContentsMargins(0, 0, 0, 0);
        FollowTabs(widget, above);
    }
    SetSize(*Find(handle), widget->layout()->totalSizeHint().expandedTo(asked));
    InvalidateRect(handle, nullptr, true);

    const bool wantsFocus = SendMessage(handle, WM_INITDIALOG, 0, param) != 0;
    const Window* window = Find(handle);
    if (!window) return nullptr;
    ApplyLayout(window->widget);  // with the texts and pictures that were set meanwhile
    FitDialog(*Find(handle));
    if (wantsFocus && !asChild) {
        if (const HWND first = FirstField(handle)) {
            WidgetOf(first)->setFocus(Qt::OtherFocusReason);
            if (auto* edit = qobject_cast<QLineEdit*>(WidgetOf(first))) edit->selectAll();
        }
    }
    return handle;
}

intptr_t DialogBoxParam(int templateId, HWND owner, DLGPROC procedure, intptr_t param) {
    const HWND handle = CreateDialogParam(templateId, owner, procedure, param);
    const std::shared_ptr<Window> window = Windows().Share(handle);
    if (!window) return -1;
    {
        const HeldBackWindows heldBack(handle);
        if (!window->dialog->ended) ShowWindow(handle, SW_SHOW);
        RunMessageLoop(window->dialog->ended);
    }
    DestroyWindow(handle);
    return window->dialog->result;
}

bool EndDialog(HWND handle, intptr_t result) {
    Window* const window = Find(handle);
    if (!window || !window->dialog) return false;
    window->dialog->result = result;
    window->dialog->ended = true;
    WakeLoop();
    return true;
}

int GetDialogId(HWND handle) {
    const Window* window = Find(handle);
    return window && window->dialog ? window->dialog->templateId : 0;
}

std::vector<int> DialogTemplates() {
    std::vector<int> ids;
    for (const auto& [id, path] : DialogTemplateFiles()) ids.push_back(id);
    return ids;
}

void FreezeLayout(HWND handle) {
    const Window* window = Find(handle);
    if (!window || !window->widget->layout() || !window->dialog) return;
    ApplyLayout(window->widget);
    delete window->widget->layout();
    if (window->dialog->resizable) window->widget->setMinimumSize(0, 0);
}

void FitDialog(Window& window) {
    const QLayout* layout = window.widget->layout();
    if (!layout || !window.dialog) return;
    QSize needed = window.widget->size().expandedTo(layout->totalMinimumSize());
    // Texts of several lines may have got more of them.
    if (layout->hasHeightForWidth()) {
        const int height = layout->totalMinimumHeightForWidth(needed.width());
        needed.setHeight(std::max(needed.height(), height));
    }
    if (needed != window.widget->size()) SetSize(window, needed);
}

bool HandleDialogKey(HWND control, const QKeyEvent& event, bool isRepeated) {
    const HWND top = GetTopWindow(control);
    const Window* dialog = Find(top);
    const Window* window = Find(control);
    if (!dialog || !dialog->dialog || event.modifiers() & ~Qt::KeypadModifier) return false;
    const bool isEnter = event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
    if (!isEnter && event.key() != Qt::Key_Escape) return false;
    const auto* lines = qobject_cast<QPlainTextEdit*>(window->widget);
    // Where the main Enter key begins a new line, that of the number keys confirms.
    const bool hasLines = lines && !lines->isReadOnly() && event.key() == Qt::Key_Return;
    const bool wantsEnter = window->type == WindowType::RichEdit || hasLines;
    if ((isEnter && wantsEnter) || SendMessage(control, WM_GETDLGCODE) & DLGC_WANTALLKEYS) {
        return false;
    }
    // A key that is still held answers what was asked before, not this question.
    if (isRepeated) return true;
    if (isEnter) return PressDefaultButton(control);
    Cancel(top);
    return true;
}

HWND GetDlgItem(HWND handle, int id) {
    Window* const parent = Find(handle);
    if (!parent) return nullptr;
    if (parent->dialog) {
        const auto known = parent->dialog->items.find(id);
        if (known != parent->dialog->items.end()) {
            const Window* window = Find(known->second);
            if (window && window->id == id) return known->second;
        }
    }
    for (const QObject* child : parent->widget->children()) {
        const Window* window = child->isWidgetType() ? FindByWidget(child) : nullptr;
        if (!window || window->id != id || window->topLevel) continue;
        if (parent->dialog) parent->dialog->items[id] = window->handle;
        return window->handle;
    }
    return nullptr;
}

std::string GetDlgItemText(HWND dialog, int id) { return GetWindowText(GetDlgItem(dialog, id)); }

bool SetDlgItemText(HWND dialog, int id, std::string_view text) {
    return SetWindowText(GetDlgItem(dialog, id), text);
}

int GetDlgItemInt(HWND dialog, int id, bool* translated, bool isSigned) {
    const QString text = ToQt(GetDlgItemText(dialog, id)).trimmed();
    bool isNumber = false;
    const int value = isSigned ? text.toInt(&isNumber) : static_cast<int>(text.toUInt(&isNumber));
    if (translated) *translated = isNumber;
    return isNumber ? value : 0;
}

bool SetDlgItemInt(HWND dialog, int id, int value, bool isSigned) {
    return SetDlgItemText(
        dialog, id,
        isSigned ? std::to_string(value) : std::to_string(static_cast<unsigned>(value)));
}

intptr_t SendDlgItemMessage(HWND dialog, int id, unsigned message, uintptr_t wParam,
                            intptr_t lParam) {
    return SendMessage(GetDlgItem(dialog, id), message, wParam, lParam);
}

bool CheckDlgButton(HWND dialog, int id, int state) {
    const HWND button = GetDlgItem(dialog, id);
    SendMessage(button, BM_SETCHECK, static_cast<uintptr_t>(state));
    return IsWindow(button);
}

int IsDlgButtonChecked(HWND dialog, int id) {
    return static_cast<int>(SendDlgItemMessage(dialog, id, BM_GETCHECK));
}

bool CheckRadioButton(HWND dialog, int first, int last, int checked) {
    for (int id = first; id <= last; ++id) {
        if (id != checked) CheckDlgButton(dialog, id, BST_UNCHECKED);
    }
    return CheckDlgButton(dialog, checked, BST_CHECKED);
}

HWND GetNextDlgTabItem(HWND dialog, HWND control, bool previous) {
    QWidget* const root = WidgetOf(dialog);
    if (!root) return nullptr;
    std::vector<HWND> stops;
    for (QWidget* widget = root->nextInFocusChain(); widget != root && stops.size() < 10000;
         widget = widget->nextInFocusChain()) {
        const Window* window = FindByWidget(widget);
        if (window && window->widget == widget && root->isAncestorOf(widget) &&
            widget->focusPolicy() & Qt::TabFocus && !widget->isHidden() && widget->isEnabled()) {
            stops.push_back(window->handle);
        }
    }
    if (stops.empty()) return nullptr;
    const auto found = std::find(stops.begin(), stops.end(), control);
    if (found == stops.end()) return previous ? stops.back() : stops.front();
    const auto count = static_cast<ptrdiff_t>(stops.size());
    const ptrdiff_t next = found - stops.begin() + (previous ? count - 1 : 1);
    return stops[next % count];
}

void SetDefaultButton(HWND handle, int id) {
    Window* const window = Find(handle);
    if (!window || !window->dialog) return;
    const auto mark = [&](int which, bool isDefault) {
        if (auto* button = qobject_cast<QPushButton*>(WidgetOf(GetDlgItem(handle, which)))) {
            button->setDefault(isDefault);
        }
    };
    mark(window->dialog->defaultButton, false);
    window->dialog->defaultButton = id;
    mark(id, true);
}

namespace {
std::vector<QDialog*> gQtDialogs;

// Over the main window, whichever of its windows asked.
void CenterOnMainWindow(QDialog& dialog) {
    const QWidget* main = dialog.parentWidget();
    while (main && main->parentWidget()) main = main->parentWidget()->window();
    if (!main) return;
    if (!dialog.testAttribute(Qt::WA_Resized)) dialog.adjustSize();
    const QRect room = main->screen()->availableGeometry();
    dialog.resize(dialog.size().boundedTo(room.size()));
    QRect place(QPoint(0, 0), dialog.size());
    place.moveCenter(main->geometry().center());
    place.moveLeft(std::clamp(place.left(), room.left(), room.right() + 1 - place.width()));
    place.moveTop(std::clamp(place.top(), room.top(), room.bottom() + 1 - place.height()));
    dialog.move(place.topLeft());
}

}  // namespace

bool HoldsQtDialog(const QWidget* widget) {
    return std::ranges::any_of(gQtDialogs, [widget](const QObject* part) {
        while (part && part != widget) part = part->parent();
        return part != nullptr;
    });
}

QWidget* OpenQtDialog() { return gQtDialogs.empty() ? nullptr : gQtDialogs.back(); }

bool RunQtDialog(QDialog& dialog, HWND owner) {
    const HWND asking = GetTopWindow(GetAskingWindow(owner));
    if (QWidget* const above = WidgetOf(asking); above != dialog.parentWidget())
        dialog.setParent(above, dialog.windowFlags());
    gQtDialogs.push_back(&dialog);
    std::optional<HeldBackWindows> heldBack(std::in_place);
    bool done = false;
    const QObject listener;  // ends with `done`, for the dialog may be run once more
    QObject::connect(&dialog, &QDialog::finished, &listener, [&done] {
        done = true;
        WakeLoop();
    });
    // Some desktops put "Cancel" first. Here it comes last in all dialogs.
    for (auto* buttons : dialog.findChildren<QDialogButtonBox*>())
        buttons->setStyleSheet("button-layout: 0");
    // Qt's own modality would keep input from the tools (see FilterWindowInput).
    dialog.setWindowModality(Qt::NonModal);
    CenterOnMainWindow(dialog);
    dialog.show();
    KeepOutOfTaskBar(dialog);
    dialog.activateWindow();
    RunMessageLoop(done);
    gQtDialogs.pop_back();
    heldBack.reset();
    if (IsWindowEnabled(asking)) SetActiveWindow(asking);
    ReleaseButtons();
    return dialog.result() == QDialog::Accepted;
}

namespace {
MessageBoxWindow gMessageBoxWindow = nullptr;
}

void SetMessageBoxWindow(MessageBoxWindow window) { gMessageBoxWindow = window; }

int MessageBox(HWND owner, std::string_view text, std::string_view caption, int type) {
    TestState& test = Test();
    test.lastAlert = text;
    const bool isYesNo = (type & 15) == MB_YESNO;
    if (test.active) {
        const int careful = (type & 15) == MB_OK ? IDOK : isYesNo ? IDNO : IDCANCEL;
        std::pair<int, std::function<void()>> answer;
        if (!TakeAnswer(test.alerts, &answer)) return careful;
        if (answer.second) answer.second();
        return answer.first;
    }
    return gMessageBoxWindow ? gMessageBoxWindow(owner, text, caption, type) : 0;
}

}  // namespace qm
