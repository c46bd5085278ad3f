// Events of Qt become messages here: mouse, keys, focus, places. The event's own default action
// runs inside the chain of procedures, when the message reaches the default procedure.

#include "platform/qt/layer.h"
#include "platform/resources.h"

namespace qm {
namespace {

// The event that is being delivered as a message.
struct Frame {
    HWND window;
    unsigned message = 0;
    QObject* receiver = nullptr;
    QEvent* event = nullptr;
    bool defaultDone = false;
    Frame* outer = nullptr;
};
Frame* gFrame = nullptr;

struct Hook {
    HHOOK handle;
    int type;
    HOOKPROC procedure;
};
std::vector<Hook> gHooks;
intptr_t gHookCount = 0;

QPointer<QWidget> gHoveredPart;  // widget under the mouse
HCURSOR gCursor;
bool gCursorSet = false;

POINT CursorPoint() { return GetCursorPos(); }

unsigned MouseMessage(const QMouseEvent& event) {
    const auto offset = [&] {
        switch (event.button()) {
            case Qt::RightButton:
                return WM_RBUTTONDOWN - WM_LBUTTONDOWN;
            case Qt::MiddleButton:
                return WM_MBUTTONDOWN - WM_LBUTTONDOWN;
            default:
                return 0U;
        }
    };
    switch (event.type()) {
        case QEvent::MouseButtonPress:
            return WM_LBUTTONDOWN + offset();
        case QEvent::MouseButtonRelease:
            return WM_LBUTTONUP + offset();
        case QEvent::MouseButtonDblClick:
            return WM_LBUTTONDBLCLK + offset();
        default:
            return WM_MOUSEMOVE;
    }
}

// Qt rounds the position when it hands an event on to a parent; the one in the window stays exact.
POINT ClientPoint(const Window& window, const QSinglePointEvent& event) {
    const QPointF position = window.widget->mapFrom(window.widget->window(), event.scenePosition());
    const int scale = ScaleOf(window.widget);
    return {qFloor(position.x() * scale), qFloor(position.y() * scale)};
}

// Sends the event as a message; its default action runs in the chain, or not at all.
bool DeliverEvent(HWND window, QObject* receiver, QEvent* event, const MSG& message) {
    const Delivery delivery;
    const bool isMouse = message.message >= WM_MOUSEMOVE && message.message <= WM_MOUSEWHEEL;
    event->accept();
    if (RunHooks(WH_MSGFILTER, MSGF_DIALOGBOX, message)) return true;
    if (isMouse && RunHooks(WH_MOUSE, HC_ACTION, message)) return true;
    Frame frame{window, message.message, receiver, event, false, gFrame};
    gFrame = &frame;
    Deliver(window, message.message, message.wParam, message.lParam);
    gFrame = frame.outer;
    return true;
}

// True when a static lets its clicks through to the dialog below it.
bool IsTransparent(const Window& window) {
    return (window.type == WindowType::Static || window.type == WindowType::Picture ||
            window.type == WindowType::GroupBox) &&
           !(window.style & SS_NOTIFY);
}

void NotifyOfClick(const Window& window, unsigned message) {
    const bool isStatic = window.type == WindowType::Static || window.type == WindowType::Picture;
    if (isStatic) Notify(window.handle, message == WM_LBUTTONDOWN ? STN_CLICKED : STN_DBLCLK);
}

void AskForCursor(HWND window, QWidget* part, unsigned message) {
    gHoveredPart = part;
    gCursorSet = false;
    Deliver(window, WM_SETCURSOR, static_cast<uintptr_t>(window.Param()),
            static_cast<intptr_t>(MAKELONG(HTCLIENT, static_cast<int>(message))));
    if (!gCursorSet && part && part->property("qmCursor").isValid()) {
        part->setProperty("qmCursor", {});
        part->unsetCursor();
    }
}

bool OnMouse(HWND handle, QObject* receiver, QMouseEvent* event) {
    Window* window = Find(handle);
    // Disabled controls are passed by, as if the dialog itself had been clicked.
    if (!window->topLevel && !window->widget->isEnabled()) {
        event->ignore();
        return true;
    }
    MSG message;
    message.hwnd = handle;
    message.message = MouseMessage(*event);
    message.wParam = message.keys = KeyFlags(event->buttons(), event->modifiers());
    message.pt = CursorPoint();
    message.lParam = MakePointParam(ClientPoint(*window, *event));
    AskForCursor(handle, static_cast<QWidget*>(receiver), message.message);
    if (!Find(handle)) return true;
    return DeliverEvent(handle, receiver, event, message);
}

// A held key also sends releases, and X11 gives each the time of the press that follows. Qt finds
// it out only where both have come at once. Those from input methods have no time.
bool IsRepeated(const QKeyEvent& event) {
    static struct {
        quint32 key;
        quint64 time;
    } released{};
    if (event.type() == QEvent::KeyRelease) {
        released = {event.nativeScanCode(), event.timestamp()};
        return event.isAutoRepeat();
    }
    return event.isAutoRepeat() || (released.time != 0 && event.nativeScanCode() == released.key &&
                                    event.timestamp() == released.time);
}

bool OnKey(HWND handle, QObject* receiver, QKeyEvent* event) {
    const bool isRepeated = IsRepeated(*event);
    const bool isPress = event->type() == QEvent::KeyPress;
    const bool isSystem = event->modifiers().testFlag(Qt::AltModifier);
    MSG message;
    message.hwnd = handle;
    message.message =
        isPress ? (isSystem ? WM_SYSKEYDOWN : WM_KEYDOWN) : (isSystem ? WM_SYSKEYUP : WM_KEYUP);
    message.wParam = static_cast<uintptr_t>(VirtualKeyOf(*event));
    message.lParam = 1 | (isRepeated ? kRepeatedKey : 0);
    message.keys = KeyFlags({}, event->modifiers());
    message.pt = CursorPoint();
    const Delivery delivery;
    if (RunHooks(WH_MSGFILTER, MSGF_DIALOGBOX, message) ||
        (isPress && HandleDialogKey(handle, *event, isRepeated))) {
        event->accept();
        return true;
    }
    if (!Find(handle)) return true;
    Frame frame{handle, message.message, receiver, event, false, gFrame};
    gFrame = &frame;
    Deliver(handle, message.message, message.wParam, message.lParam);
    gFrame = frame.outer;
    // Keys belong to the window with the focus alone; they don't climb to its parents.
    event->accept();
    return true;
}

void OnFocus(HWND handle, QObject* receiver, QFocusEvent* event) {
    const bool gained = event->type() == QEvent::FocusIn;
    MSG message{.hwnd = handle, .message = gained ? WM_SETFOCUS : WM_KILLFOCUS, .pt = {}};
    const Delivery delivery;
    Frame frame{handle, message.message, receiver, event, false, gFrame};
    gFrame = &frame;
    Deliver(handle, message.message);
    gFrame = frame.outer;
    const Window* window = Find(handle);
    if (!window) return;
    switch (window->type) {
        case WindowType::Edit:
        case WindowType::RichEdit:
            return Notify(handle, gained ? EN_SETFOCUS : EN_KILLFOCUS);
        case WindowType::ComboBox:
            return Notify(handle, gained ? CBN_SETFOCUS : CBN_KILLFOCUS);
        case WindowType::ListBox:
            return Notify(handle, gained ? LBN_SETFOCUS : LBN_KILLFOCUS);
        default:  // many procedures take every command of a button for a click
            return;
    }
}

bool OnWheel(HWND handle, QObject* receiver, QWheelEvent* event) {
    const int turn = event->angleDelta().y() ? event->angleDelta().y() : event->angleDelta().x();
    MSG message;
    message.hwnd = handle;
    message.message = WM_MOUSEWHEEL;
    message.wParam =
        MAKELONG(static_cast<int>(KeyFlags(event->buttons(), event->modifiers())), turn);
    message.pt = CursorPoint();
    message.lParam = MakePointParam(message.pt);
    return DeliverEvent(handle, receiver, event, message);
}

void OnPlace(HWND handle, const QEvent* event) {
    Window* const window = Find(handle);
    const bool isSize = event->type() == QEvent::Resize;
    const RECT old = ToRect(window->reportedPlace);
    if (isSize) ResizeSurface(*window);
    // A maximised window grows after it is shown again, and Qt would leave the new part as it was
    // before it was hidden.
    if (isSize && window->topLevel) window->widget->update();
    ReportPlace(handle);
    // What the program does itself isn't spontaneous.
    if (event->spontaneous() && Find(handle) && window->topLevel && window->widget->isVisible()) {
        OnDesktopChange(handle, isSize, old);
    }
}

void OnTopLevelEvent(HWND handle, QEvent* event) {
    const KeptWidgets kept;
    switch (event->type()) {
        case QEvent::WindowActivate:
            if (!IsWindowEnabled(handle)) ActivateBlocker(handle);
            Deliver(handle, WM_ACTIVATE, WA_ACTIVE);
            break;
        case QEvent::WindowDeactivate:
            Deliver(handle, WM_ACTIVATE, WA_INACTIVE);
            break;
        case QEvent::PaletteChange:
        case QEvent::StyleChange:
            RefreshColors(handle);
            Deliver(handle, WM_SYSCOLORCHANGE);
            break;
        case QEvent::LayoutRequest:
            if (Window* window = Find(handle)) FitDialog(*window);
            break;
        default:
            break;
    }
}

// Text and background colours that the parent wants for a native control.
void AskForColors(HWND handle) {
    Window* window = Find(handle);
    if (window->type == WindowType::Edit || window->type == WindowType::ListBox) return;
    const DCColors colors = AskColors(handle);
    window = Find(handle);
    if (!window) return;
    QWidget* const widget = window->widget;
    const bool had = widget->property("qmColors").toBool();
    if (!had && !colors.text && !colors.background) return;
    QPalette palette = colors.text || colors.background ? widget->palette() : QPalette();
    if (colors.text) {
        palette.setColor(QPalette::WindowText, *colors.text);
        palette.setColor(QPalette::Text, *colors.text);
    }
    if (colors.background) {
        palette.setColor(QPalette::Window, *colors.background);
        palette.setColor(QPalette::Base, *colors.background);
    }
    if (palette == widget->palette()) return;
    widget->setProperty("qmColors", true);
    widget->setPalette(palette);
    if (window->type == WindowType::Static) widget->setAutoFillBackground(!!colors.background);
}

bool OnPaint(HWND handle, QObject* receiver, QPaintEvent* event) {
    Window* window = Find(handle);
    if (receiver != window->widget) return false;
    const Delivery delivery;
    if (window->type == WindowType::OwnerDrawButton && window->drawnState != ButtonState(*window)) {
        InvalidateRect(handle);
    }
    if (!window->invalid.isEmpty()) SendPaint(handle);
    window = Find(handle);
    if (!window) return true;
    if (window->surface) return PaintSurface(*window, event);
    if (window->type == WindowType::Static || window->type == WindowType::Edit ||
        window->type == WindowType::ListBox) {
        AskForColors(handle);
    }
    return false;
}

}  // namespace

unsigned KeyFlags(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers) {
    return (buttons.testFlag(Qt::LeftButton) ? MK_LBUTTON : 0U) |
           (buttons.testFlag(Qt::RightButton) ? MK_RBUTTON : 0U) |
           (buttons.testFlag(Qt::MiddleButton) ? MK_MBUTTON : 0U) |
           (modifiers.testFlag(Qt::ShiftModifier) ? MK_SHIFT : 0U) |
           (modifiers.testFlag(Qt::ControlModifier) ? MK_CONTROL : 0U) |
           (modifiers.testFlag(Qt::AltModifier) ? MK_ALT : 0U);
}

int VirtualKeyOf(const QKeyEvent& event) {
    const int key = event.key();
    if (key >= Qt::Key_0 && key <= Qt::Key_9 && event.modifiers().testFlag(Qt::KeypadModifier)) {
        return VK_NUMPAD0 + key - Qt::Key_0;
    }
    if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z)) {
        return key;
    }
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12) return VK_F1 + key - Qt::Key_F1;
    const bool keypad = event.modifiers().testFlag(Qt::KeypadModifier);
    switch (key) {
        case Qt::Key_Backspace:
            return VK_BACK;
        case Qt::Key_Tab:
        case Qt::Key_Backtab:
            return VK_TAB;
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return VK_RETURN;
        case Qt::Key_Shift:
            return VK_SHIFT;
        case Qt::Key_Control:
            return VK_CONTROL;
        case Qt::Key_Alt:
            return VK_ALT;
        case Qt::Key_Pause:
            return VK_PAUSE;
        case Qt::Key_CapsLock:
            return VK_CAPITAL;
        case Qt::Key_Escape:
            return VK_ESCAPE;
        case Qt::Key_Space:
            return VK_SPACE;
        case Qt::Key_PageUp:
            return VK_PRIOR;
        case Qt::Key_PageDown:
            return VK_NEXT;
        case Qt::Key_End:
            return VK_END;
        case Qt::Key_Home:
            return VK_HOME;
        case Qt::Key_Left:
            return VK_LEFT;
        case Qt::Key_Up:
            return VK_UP;
        case Qt::Key_Right:
            return VK_RIGHT;
        case Qt::Key_Down:
            return VK_DOWN;
        case Qt::Key_Insert:
            return VK_INSERT;
        case Qt::Key_Delete:
            return VK_DELETE;
        case Qt::Key_Asterisk:
            return keypad ? VK_MULTIPLY : 0;
        case Qt::Key_Slash:
            return keypad ? VK_DIVIDE : 0;
        case Qt::Key_Plus:
            return keypad ? VK_ADD : VK_OEM_PLUS;
        case Qt::Key_Minus:
            return keypad ? VK_SUBTRACT : VK_OEM_MINUS;
        case Qt::Key_Comma:
            return keypad ? VK_DECIMAL : VK_OEM_COMMA;
        case Qt::Key_Period:
            return keypad ? VK_DECIMAL : VK_OEM_PERIOD;
        default:
            return 0;
    }
}

bool RunDefaultEvent(HWND window, unsigned message) {
    Frame* const frame = gFrame;
    if (!frame || frame->window != window || frame->message != message || frame->defaultDone) {
        return false;
    }
    frame->defaultDone = true;
    if (message == WM_KEYDOWN) {
        // The character is a message of its own, which a procedure may hold back or change.
        const QString text = static_cast<QKeyEvent*>(frame->event)->text();
        if (!text.isEmpty() && text[0] >= ' ') {
            frame->message = WM_CHAR;
            frame->defaultDone = false;
            SendMessage(window, WM_CHAR, text.toUcs4().front(), 1);
            return true;
        }
    }
    const Window* target = Find(window);
    if (!target) return true;
    const bool isMouse = message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK;
    if (isMouse && IsTransparent(*target)) {
        frame->event->ignore();
        return true;
    }
    if (message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK) NotifyOfClick(*target, message);
    if (!(target = Find(window))) return true;
    if (frame->receiver != target->widget && target->viewportEvent) {
        target->viewportEvent(frame->event);
    } else {
        frame->receiver->event(frame->event);
    }
    // Only transparent windows hand the mouse on.
    if (isMouse) frame->event->accept();
    // Controls without a menu of their own leave it to their parents, which are asked as a message
    // that says where it began.
    if (message == WM_CONTEXTMENU && !frame->event->isAccepted()) {
        frame->event->accept();
        return false;
    }
    return true;
}

bool FilterWidgetEvent(QObject* receiver, QEvent* event) {
    Window* const window = FindByWidget(receiver);
    if (!window) return false;
    const HWND handle = window->handle;
    const bool isWhole = receiver == window->widget;
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
            return OnMouse(handle, receiver, static_cast<QMouseEvent*>(event));
        case QEvent::Wheel:
            return OnWheel(handle, receiver, static_cast<QWheelEvent*>(event));
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            return OnKey(handle, receiver, static_cast<QKeyEvent*>(event));
        case QEvent::FocusIn:
        case QEvent::FocusOut:
            if (!isWhole) return false;
            OnFocus(handle, receiver, static_cast<QFocusEvent*>(event));
            return true;
        case QEvent::Leave:
            if (isWhole) Deliver(handle, WM_MOUSELEAVE);
            return false;
        case QEvent::ToolTip:
            return ShowTooltipFor(handle, static_cast<QHelpEvent*>(event));
        case QEvent::Paint:
            return OnPaint(handle, receiver, static_cast<QPaintEvent*>(event));
        case QEvent::Close:
            // The program decides; Qt would only hide the window.
            event->ignore();
            Deliver(handle, WM_CLOSE);
            return true;
        case QEvent::DragEnter:
        case QEvent::DragMove:
        case QEvent::DragLeave:
        case QEvent::Drop:
            return OnDragEvent(handle, static_cast<QWidget*>(receiver), event);
        case QEvent::Move:
        case QEvent::Resize:
            if (!isWhole) return false;
            OnPlace(handle, event);
            return false;
        case QEvent::Show:
        case QEvent::Hide:
            if (isWhole) Deliver(handle, WM_SHOWWINDOW, event->type() == QEvent::Show);
            return false;
        case QEvent::ContextMenu: {
            const auto* menu = static_cast<QContextMenuEvent*>(event);
            const QPoint point = ToDevice(menu->globalPos());
            MSG message{.hwnd = handle, .message = WM_CONTEXTMENU, .pt = CursorPoint()};
            message.wParam = static_cast<uintptr_t>(handle.Param());
            message.lParam = MakePointParam({point.x(), point.y()});
            return DeliverEvent(handle, receiver, event, message);
        }
        default:
            if (window->topLevel && isWhole) OnTopLevelEvent(handle, event);
            return false;
    }
}

std::optional<MSG> MessageOf(QWindow* window, QEvent* event) {
    MSG message;
    message.pt = CursorPoint();
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel: {
            const auto* pointer = static_cast<QSinglePointEvent*>(event);
            const QPoint screen = ToDevice(pointer->globalPosition());
            message.pt = {screen.x(), screen.y()};
            for (HWND handle : TopLevelWindows()) {
                const Window* top = Find(handle);
                if (top->widget->windowHandle() != window) continue;
                QWidget* child = top->widget->childAt(pointer->position().toPoint());
                message.hwnd = handle;
                for (; child; child = child->parentWidget()) {
                    if (const Window* found = FindByWidget(child)) {
                        message.hwnd = found->handle;
                        break;
                    }
                }
            }
            POINT client = message.pt;
            ScreenToClient(message.hwnd, &client);
            message.lParam = MakePointParam(client);
            message.wParam = message.keys = KeyFlags(pointer->buttons(), pointer->modifiers());
            message.message = event->type() == QEvent::Wheel
                                  ? static_cast<unsigned>(WM_MOUSEWHEEL)
                                  : MouseMessage(*static_cast<QMouseEvent*>(event));
            return message;
        }
        case QEvent::KeyPress:
        case QEvent::KeyRelease: {
            const auto* key = static_cast<QKeyEvent*>(event);
            message.hwnd = GetFocus();
            message.wParam = static_cast<uintptr_t>(VirtualKeyOf(*key));
            message.keys = KeyFlags({}, key->modifiers());
            message.message = event->type() == QEvent::KeyPress ? WM_KEYDOWN : WM_KEYUP;
            if (key->modifiers().testFlag(Qt::AltModifier)) {
                message.message += WM_SYSKEYDOWN - WM_KEYDOWN;
            }
            return message;
        }
        case QEvent::Close:
            for (HWND handle : TopLevelWindows()) {
                if (Find(handle)->widget->windowHandle() == window) message.hwnd = handle;
            }
            message.message = WM_CLOSE;
            return message;
        default:
            return std::nullopt;
    }
}

HHOOK SetWindowsHookEx(int type, HOOKPROC procedure) {
    if (!procedure) return nullptr;
    gHooks.push_back({HHOOK::FromParam(++gHookCount), type, procedure});
    return gHooks.back().handle;
}

bool UnhookWindowsHookEx(HHOOK hook) {
    return std::erase_if(gHooks, [&](const Hook& known) { return known.handle == hook; }) > 0;
}

bool RunHooks(int type, int code, const MSG& message) {
    if (gHooks.empty()) return false;
    const std::vector<Hook> hooks = gHooks;  // a hook may remove itself
    for (auto hook = hooks.rbegin(); hook != hooks.rend(); ++hook) {
        if (hook->type == type &&
            hook->procedure(code, message.message, reinterpret_cast<intptr_t>(&message))) {
            return true;
        }
    }
    return false;
}

HCURSOR SetCursor(HCURSOR cursor) {
    gCursorSet = true;
    if (gHoveredPart) ApplyCursor(*gHoveredPart, cursor);
    const HCURSOR old = std::exchange(gCursor, cursor);
    // Long work follows, in which nothing else would send the new cursor to the display.
    if (cursor != old && cursor == LoadCursor(IDC_WAIT)) SyncDisplay();
    return old;
}

HCURSOR CurrentCursor() { return gCursor; }

int GetDoubleClickTime() { return StartWindows() ? QApplication::doubleClickInterval() : 400; }

}  // namespace qm
