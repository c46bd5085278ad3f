// Sending messages, the default procedure, and the values that belong to a window.
#include "platform/qt/layer.h"
#include "platform/rich_text.h"

namespace qm {
namespace {

// Carries messages to window procedures and gives the default answers. SendMessage calls the
// window's procedure directly, or DefWindowProc if it has none; DefWindowProc tries
// RunDefaultEvent first, then its own cases, and leaves the rest to the window's control callback.
// Setting a text takes this whole path, so a procedure can intercept it, while reading one asks
// the widget directly. Controls report to their parents through Deliver. Procedures may destroy
// windows, so code here passes handles on and looks a window up again after such a call.
std::string TextOf(const Window& window) {
    QWidget* const widget = window.widget;
    // The kinds are tried in order and the first that fits wins. Any other widget answers with its
    // window title.
    if (const auto* label = qobject_cast<QLabel*>(widget)) return FromQt(label->text());
    if (const auto* button = qobject_cast<QAbstractButton*>(widget)) return FromQt(button->text());
    if (const auto* edit = qobject_cast<QLineEdit*>(widget)) return FromQt(edit->text());
    if (const auto* edit = qobject_cast<QPlainTextEdit*>(widget)) {
        return FromQt(edit->toPlainText());
    }
    if (window.type == WindowType::RichEdit) return PlainText(GetRichText(window.handle));
    if (const auto* combo = qobject_cast<QComboBox*>(widget)) return FromQt(combo->currentText());
    if (const auto* group = qobject_cast<QGroupBox*>(widget)) return FromQt(group->title());
    return FromQt(widget->windowTitle());
}

intptr_t SetFont(Window& window, HFONT font) {
    // Only a font that FontOfWindow made is deleted. Clearing the flag in the same step keeps the
    // program's own font, stored next, from being deleted on a later change.
    if (std::exchange(window.ownsFont, false)) DeleteObject(window.font);
    window.font = font;
    // A default QFont sets nothing of its own, so without a font the widget goes back to the one
    // it inherits.
    window.widget->setFont(font ? FontOf(font, ScaleOf(window.widget)) : QFont());
    return 0;
}

// A font for the program to measure with; made once and kept with the window.
HFONT FontOfWindow(Window& window) {
    LOGFONT known;
    // Used only as a test of whether the stored handle still names a font; the contents of `known`
    // are not needed.
    if (!GetLogFont(window.font, &known)) {
        window.font = AddFont(window.widget->font(), ScaleOf(window.widget));
        window.ownsFont = true;
    }
    return window.font;
}

void PaintByDefault(HWND handle) {
    PAINTSTRUCT paint;
    Window* window = Find(handle);
    if (window->type == WindowType::OwnerDrawButton) {
        // Called for its effect: the code below draws into window->surface.
        SurfaceOf(*window);
        // Cleared before drawing, so that an area invalidated while the program draws is not
        // forgotten.
        window->invalid = {};
        const unsigned state = ButtonState(*window);
        window->drawnState = state;
        QImage* const image = &window->surface->image;
        const QRect all = image->rect();
        image->fill(window->widget->palette().color(QPalette::Window));
        DrawOwnerItem(handle, image, all, ODT_BUTTON, -1, state, 0);
        // Drawing the item may run code of the program that destroys the window. `window` is
        // therefore looked up again before it is used.
        if ((window = Find(handle))) MarkDirty(*window, all);
        return;
    }
    if (window->type == WindowType::Picture && window->image) {
        const HDC dc = BeginPaint(handle, &paint);
        // The picture is copied pixel for pixel to the top left corner, without scaling.
        const SIZE size = GetBitmapSize(window->image);
        const HDC source = CreateCompatibleDC(dc);
        SelectObject(source, window->image);
        BitBlt(dc, 0, 0, size.cx, size.cy, source, 0, 0);
        DeleteDC(source);
        EndPaint(handle, paint);
        return;
    }
    // What the program has drawn with GetDC stays.
    ValidateRect(handle);
}

}  // namespace

unsigned ButtonState(const Window& window) {
    // Null for anything but a button; such a window can still report disabled, focus and hot
    // state.
    const auto* button = qobject_cast<QAbstractButton*>(window.widget);
    unsigned state = 0;
    if (button && button->isDown()) state |= ODS_SELECTED;
    if (button && button->isChecked()) state |= ODS_CHECKED;
    if (!window.widget->isEnabled()) state |= ODS_DISABLED;
    // As with other buttons, only people who use the keyboard see where it is.
    if (window.widget->hasFocus() &&
        window.widget->window()->testAttribute(Qt::WA_KeyboardFocusChange)) {
        state |= ODS_FOCUS;
    }
    if (window.widget->underMouse()) state |= ODS_HOTLIGHT;
    return state;
}

intptr_t SendMessage(HWND handle, unsigned message, uintptr_t wParam, intptr_t lParam) {
    const Window* window = Find(handle);
    if (!window) return 0;
    // The procedure may destroy the window, so `window` must not be used after the call.
    const WNDPROC procedure = window->procedure ? window->procedure : DefWindowProc;
    return procedure(handle, message, wParam, lParam);
}

intptr_t CallWindowProc(WNDPROC procedure, HWND window, unsigned message, uintptr_t wParam,
                        intptr_t lParam) {
    // SubclassWindow returns null for a window that had no procedure. Passing that null on here
    // still reaches the default handling.
    return (procedure ? procedure : DefWindowProc)(window, message, wParam, lParam);
}

intptr_t DefWindowProc(HWND handle, unsigned message, uintptr_t wParam, intptr_t lParam) {
    if (RunDefaultEvent(handle, message)) return 0;
    // Looked up only after RunDefaultEvent, so no pointer is held across that call.
    Window* const window = Find(handle);
    if (!window) return 0;
    switch (message) {
        case WM_PAINT:
            PaintByDefault(handle);
            return 0;
        case WM_SETTEXT:
            // lParam points to zero-terminated text, and null counts as empty. The 1 returned is
            // what SetWindowText reports as success.
            SetLabel(*window, lParam ? reinterpret_cast<const char*>(lParam) : "");
            return 1;
        case WM_SETFONT:
            return SetFont(*window, HFONT::FromParam(static_cast<intptr_t>(wParam)));
        case WM_GETFONT:
            return FontOfWindow(*window).Param();
        case WM_CLOSE:
            // A dialog is left open here.
            if (!window->dialog) DestroyWindow(handle);
            return 0;
        case WM_SETCURSOR:  // the parent may show a tool's cursor over the whole preview
        case WM_CONTEXTMENU:
            // Climbs one parent at a time through SendMessage, so each parent's procedure can
            // answer before the message goes further. It ends with 0 at a top-level window.
            return window->topLevel ? 0 : SendMessage(window->parent, message, wParam, lParam);
        default:
            return window->control ? window->control(*window, message, wParam, lParam) : 0;
    }
}

intptr_t GetWindowLongPtr(HWND handle, int slot) {
    const Window* window = Find(handle);
    if (!window) return 0;
    switch (slot) {
        case GWL_WNDPROC:
            return reinterpret_cast<intptr_t>(window->procedure);
        case GWL_STYLE:
            // The visible and disabled bits are worked out from the present state, not from the
            // stored style. isHidden() is about the widget itself, so a child that was not hidden
            // still counts as visible inside a hidden parent.
            return static_cast<intptr_t>((window->style & ~(WS_VISIBLE | WS_DISABLED)) |
                                         (window->widget->isHidden() ? 0 : WS_VISIBLE) |
                                         (IsWindowEnabled(handle) ? 0 : WS_DISABLED));
        case DWL_DLGPROC:
            return window->dialog ? reinterpret_cast<intptr_t>(window->dialog->procedure) : 0;
        case DWL_USER:
            return window->dialog ? window->dialog->user : 0;
        default:
            return 0;
    }
}

intptr_t SetWindowLongPtr(HWND handle, int slot, intptr_t value) {
    Window* window = Find(handle);
    if (!window) return 0;
    // Read before the change, so the caller can restore it. An unknown slot changes nothing and
    // gives 0, as do the dialog slots of a window that is no dialog.
    const intptr_t old = GetWindowLongPtr(handle, slot);
    switch (slot) {
        case GWL_WNDPROC:
            window->procedure = reinterpret_cast<WNDPROC>(value);
            break;
        case GWL_STYLE:
            // Only stored: neither showing nor enabling follows from it, and GetWindowLongPtr
            // ignores these two bits of the stored value.
            window->style = static_cast<unsigned>(value);
            break;
        case DWL_DLGPROC:
            if (window->dialog) window->dialog->procedure = reinterpret_cast<DLGPROC>(value);
            break;
        case DWL_USER:
            if (window->dialog) window->dialog->user = value;
            break;
        default:
            break;
    }
    return old;
}

WNDPROC SubclassWindow(HWND window, WNDPROC procedure) {
    // The result is the former procedure, for CallWindowProc to pass messages on to.
    return reinterpret_cast<WNDPROC>(
        SetWindowLongPtr(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(procedure)));
}

bool SetProp(HWND handle, std::string_view name, intptr_t value) {
    Window* window = Find(handle);
    // An existing value of that name is replaced without being released; whatever it refers to
    // remains the caller's business.
    if (window) window->props.insert_or_assign(std::string(name), value);
    return window != nullptr;
}

intptr_t GetProp(HWND handle, std::string_view name) {
    const Window* window = Find(handle);
    if (!window) return 0;
    const auto found = window->props.find(name);
    // A missing property and a stored 0 look the same to the caller.
    return found == window->props.end() ? 0 : found->second;
}

intptr_t RemoveProp(HWND handle, std::string_view name) {
    // The value is fetched before the entry is erased and handed back, so the caller can release
    // what it refers to.
    const intptr_t old = GetProp(handle, name);
    if (Window* window = Find(handle)) {
        const auto found = window->props.find(name);
        if (found != window->props.end()) window->props.erase(found);
    }
    return old;
}

WindowType GetWindowType(HWND handle) {
    const Window* window = Find(handle);
    // An unknown handle also answers Pane, so this can't tell whether a window exists.
    return window ? window->type : WindowType::Pane;
}

int GetDlgCtrlID(HWND handle) {
    const Window* window = Find(handle);
    return window ? window->id : 0;
}

std::string GetWindowText(HWND handle) {
    const Window* window = Find(handle);
    return window ? TextOf(*window) : std::string();
}

bool SetWindowText(HWND handle, std::string_view text) {
    // The copy adds the terminating zero that a string_view need not have. It lives until
    // SendMessage returns, so a procedure that wants to keep the text must copy it.
    return SendMessage(handle, WM_SETTEXT, 0, std::string(text).c_str()) != 0;
}

void Notify(HWND control, int code) {
    const Window* window = Find(control);
    if (!window) return;
    // The low word holds the control's id and the high word the code: id 5 with code 2 arrives as
    // 0x20005.
    Deliver(window->parent, WM_COMMAND, MAKELONG(window->id, code), control.Param());
}

void NotifyRecord(HWND control, int code) {
    const Window* window = Find(control);
    if (!window) return;
    // The record lies on this stack frame, so a receiver may read it only while it handles the
    // message.
    const NMHDR header{.hwndFrom = control, .idFrom = window->id, .code = code};
    Deliver(window->parent, WM_NOTIFY, static_cast<uintptr_t>(window->id),
            reinterpret_cast<intptr_t>(&header));
}

}  // namespace qm
