// The table of windows: making and destroying them, their relations, focus and visibility.
#include <unordered_map>

#include "platform/qt/layer.h"

namespace qm {
namespace {

std::unordered_map<const QObject*, HWND>& ByWidget() {
    static auto& map = *new std::unordered_map<const QObject*, HWND>;
    return map;
}

class WidgetWatcher : public QObject {
 public:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        return FilterWidgetEvent(receiver, event);
    }
};
WidgetWatcher& Watcher() {
    static auto& watcher = *new WidgetWatcher;
    return watcher;
}

// Widgets without a window, which Qt may still be using.
struct Discarded {
    QPointer<QWidget> widget;
    int createdAt;
};
std::vector<Discarded>& Trash() {
    static auto& trash = *new std::vector<Discarded>;
    return trash;
}

QWidget* MakeWidget(Window& record, QWidget* parent) {
    switch (record.type) {
        case WindowType::Static:
            return MakeStatic(record, parent);
        case WindowType::PushButton:
        case WindowType::OwnerDrawButton:
        case WindowType::CheckBox:
        case WindowType::RadioButton:
            return MakeButton(record, parent);
        case WindowType::GroupBox:
            return new QGroupBox(parent);
        case WindowType::Edit:
            return MakeEdit(record, parent);
        case WindowType::RichEdit:
            return MakeRichEdit(record, parent);
        case WindowType::ComboBox:
            return MakeComboBox(record, parent);
        case WindowType::ListBox:
            return MakeListBox(record, parent);
        case WindowType::TrackBar:
            return MakeTrackBar(record, parent);
        case WindowType::ScrollBar:
            return MakeScrollBar(record, parent);
        case WindowType::ProgressBar:
            return MakeProgressBar(record, parent);
        case WindowType::UpDown:
            return MakeUpDown(record, parent);
        case WindowType::Tabs:
            return MakeTabs(record, parent);
        default: {
            auto* pane = new QWidget(parent);
            pane->setFocusPolicy(record.style & WS_TABSTOP ? Qt::StrongFocus : Qt::NoFocus);
            return pane;
        }
    }
}

void Connect(Window& window) {
    switch (window.type) {
        case WindowType::PushButton:
        case WindowType::OwnerDrawButton:
        case WindowType::CheckBox:
        case WindowType::RadioButton:
            return ConnectButton(window);
        case WindowType::Edit:
            return ConnectEdit(window);
        case WindowType::RichEdit:
            return ConnectRichEdit(window);
        case WindowType::ComboBox:
            return ConnectComboBox(window);
        case WindowType::ListBox:
            return ConnectListBox(window);
        case WindowType::TrackBar:
            return ConnectTrackBar(window);
        case WindowType::ScrollBar:
            return ConnectScrollBar(window);
        case WindowType::UpDown:
            return ConnectUpDown(window);
        case WindowType::Tabs:
            return ConnectTabs(window);
        default:
            return;
    }
}

void AddChildren(HWND parent, std::vector<HWND>& list) {
    const Window* window = Find(parent);
    if (!window) return;
    for (QObject* child : window->widget->children()) {
        if (!child->isWidgetType() || static_cast<QWidget*>(child)->isWindow()) continue;
        const Window* found = FindByWidget(child);
        if (!found || found->widget != child) continue;
        list.push_back(found->handle);
        AddChildren(found->handle, list);
    }
}

void Forget(HWND handle) {
    const std::shared_ptr<Window> window = Windows().Share(handle);
    if (!window) return;
    KillTimersOf(handle);
    ForgetTools(handle);
    ForgetDropTarget(handle);
    ForgetDesktopChange(handle);
    if (window->ownsFont) DeleteObject(window->font);
    if (window->dialog) window->dialog->ended = true;  // ends the loop that runs it
    for (const QObject* part : window->parts) ByWidget().erase(part);
    Windows().Remove(handle);
}

}  // namespace

Slots<HWND, Window>& Windows() {
    static auto& windows = *new Slots<HWND, Window>;
    return windows;
}

Window* FindByWidget(const QObject* widget) {
    const auto found = ByWidget().find(widget);
    return found == ByWidget().end() ? nullptr : Find(found->second);
}

QWidget* WidgetOf(HWND handle) {
    const Window* window = Find(handle);
    return window ? window->widget : nullptr;
}

void WatchPart(Window& window, QWidget* part) {
    window.parts.push_back(part);
    ByWidget()[part] = window.handle;
    part->setMouseTracking(true);
    part->installEventFilter(&Watcher());
}

HWND Adopt(QWidget* widget, Window record) {
    record.widget = widget;
    record.createdAt = Delivery::Running();
    static uint64_t serial = 0;
    record.serial = ++serial;
    if (!record.procedure) record.procedure = DefWindowProc;
    const HWND handle = Windows().Add(std::make_shared<Window>(std::move(record)));
    Window* const window = Find(handle);
    window->handle = handle;
    // The program's windows work side by side; tools of any of them tell what they do.
    if (widget->isWindow()) widget->setAttribute(Qt::WA_AlwaysShowToolTips);
    WatchPart(*window, widget);
    return handle;
}

HWND CreateWindow(const NewWindow& spec) {
    if (!StartWindows() || spec.type == WindowType::Dialog) return nullptr;
    const Window* parent = Find(spec.parent);
    const bool isChild = spec.style & WS_CHILD && parent;
    Window record;
    record.type = spec.type;
    record.id = spec.id;
    record.style = spec.style;
    record.parent = spec.parent;
    record.topLevel = !isChild;
    record.procedure = spec.proc;
    QWidget* const widget = MakeWidget(record, parent ? parent->widget : nullptr);
    if (!isChild) {
        Qt::WindowFlags flags = parent ? Qt::Dialog : Qt::Window;
        if (spec.style & WS_POPUP) flags = Qt::Tool | Qt::FramelessWindowHint;
        widget->setWindowFlags(flags);
    }
    const HWND handle = Adopt(widget, std::move(record));
    Connect(*Find(handle));
    SetLabel(*Find(handle), spec.text);
    const RECT& place = spec.place;
    if (place.right > place.left && place.bottom > place.top) {
        MoveWindow(handle, place.left, place.top, place.right - place.left,
                   place.bottom - place.top);
    }
    if (IsDrawn(*Find(handle))) InvalidateRect(handle, nullptr, true);
    if (spec.style & WS_DISABLED) EnableWindow(handle, false);
    if (spec.style & WS_VISIBLE) {
        ShowWindow(handle, SW_SHOW);
    } else {
        widget->hide();
    }
    return Find(handle) ? handle : HWND();
}

bool DestroyWindow(HWND handle) {
    const std::shared_ptr<Window> window = Windows().Share(handle);
    if (!window || window->destroying) return false;
    window->destroying = true;
    for (HWND other : Windows().All()) {
        const Window* owned = Find(other);
        if (owned && owned->topLevel && owned->parent == handle) DestroyWindow(other);
    }
    const std::vector<HWND> children = ChildWindows(handle);
    SendMessage(handle, WM_DESTROY);
    for (HWND child : children) {
        if (Find(child)) SendMessage(child, WM_DESTROY);
    }
    for (HWND child : children) Forget(child);
    Forget(handle);

    QWidget* const widget = window->widget;
    QWidget* const owner = window->topLevel && widget->isActiveWindow() && widget->parentWidget()
                               ? widget->parentWidget()->window()
                               : nullptr;
    widget->hide();
    if (owner && owner->isVisible()) owner->activateWindow();
    Trash().push_back({widget, window->createdAt});
    DeleteTrash();
    return true;
}

void DeleteTrash() {
    if (KeptWidgets::Any()) return;
    auto& trash = Trash();
    // Taken out first: deleting a widget can run this again.
    std::vector<Discarded> ready;
    for (size_t i = 0; i < trash.size();) {
        if (trash[i].createdAt >= Delivery::Running() && !HoldsQtDialog(trash[i].widget)) {
            ready.push_back(trash[i]);
            trash.erase(trash.begin() + i);
        } else {
            ++i;
        }
    }
    for (const Discarded& discarded : ready) delete discarded.widget;
}

bool IsWindow(HWND window) { return Find(window) != nullptr; }

void SetLabel(Window& window, std::string_view text) {
    QWidget* const widget = window.widget;
    const QString label = ToQt(text);
    if (auto* staticText = qobject_cast<QLabel*>(widget)) {
        staticText->setText(label);
    } else if (auto* button = qobject_cast<QAbstractButton*>(widget)) {
        button->setText(label);
    } else if (auto* group = qobject_cast<QGroupBox*>(widget)) {
        group->setTitle(label);
    } else if (window.control) {
        window.control(window, WM_SETTEXT, 0,
                       reinterpret_cast<intptr_t>(std::string(text).c_str()));
    } else {
        widget->setWindowTitle(label);
    }
    if (window.type == WindowType::Static && window.surface) {
        // The new text takes the place of what was drawn over the old one.
        window.surface.reset();
        widget->update();
    }
}

HWND GetDesktopWindow() { return HWND::FromParam(2); }

HWND GetParent(HWND handle) {
    const Window* window = Find(handle);
    return window && Find(window->parent) ? window->parent : HWND();
}

HWND GetTopWindow(HWND handle) {
    for (const Window* window = Find(handle); window; window = Find(window->parent)) {
        if (window->topLevel) return window->handle;
    }
    return nullptr;
}

bool IsChild(HWND parent, HWND handle) {
    for (const Window* window = Find(handle); window && !window->topLevel;) {
        if (window->parent == parent) return true;
        window = Find(window->parent);
    }
    return false;
}

std::vector<HWND> ChildWindows(HWND parent) {
    std::vector<HWND> list;
    AddChildren(parent, list);
    return list;
}

std::vector<HWND> TopLevelWindows() {
    std::vector<HWND> list = Windows().All();
    std::erase_if(list, [](HWND handle) { return !Find(handle)->topLevel; });
    return list;
}

HWND GetActiveWindow() {
    const QWidget* active = qApp ? QApplication::activeWindow() : nullptr;
    const Window* window = active ? FindByWidget(active) : nullptr;
    return window ? window->handle : HWND();
}

HWND SetActiveWindow(HWND handle) {
    const HWND old = GetActiveWindow();
    if (QWidget* widget = WidgetOf(GetTopWindow(handle))) {
        widget->raise();
        widget->activateWindow();
    }
    return old;
}

bool SetForegroundWindow(HWND window) {
    SetActiveWindow(window);
    return IsWindow(window);
}

bool BringWindowToTop(HWND handle) {
    QWidget* widget = WidgetOf(handle);
    if (widget) widget->raise();
    return widget != nullptr;
}

HWND GetFocus() {
    for (const QWidget* widget = qApp ? QApplication::focusWidget() : nullptr; widget;
         widget = widget->parentWidget()) {
        if (const Window* window = FindByWidget(widget)) return window->handle;
    }
    return nullptr;
}

HWND SetFocus(HWND handle) {
    const HWND old = GetFocus();
    QWidget* const widget = WidgetOf(handle);
    if (!widget) return old;
    if (!widget->isActiveWindow() && widget->isVisible()) widget->activateWindow();
    widget->setFocus(Qt::OtherFocusReason);
    return old;
}

bool EnableWindow(HWND handle, bool enable) {
    Window* window = Find(handle);
    if (!window) return false;
    const bool wasDisabled = !IsWindowEnabled(handle);
    if (wasDisabled != enable) return wasDisabled;
    if (window->topLevel) {
        window->inputDisabled = !enable;
    } else {
        window->widget->setEnabled(enable);
    }
    return wasDisabled;
}

bool IsWindowEnabled(HWND handle) {
    const Window* window = Find(handle);
    if (!window) return false;
    return window->topLevel ? !window->inputDisabled
                            : !window->widget->testAttribute(Qt::WA_ForceDisabled);
}

bool IsWindowVisible(HWND handle) {
    const QWidget* widget = WidgetOf(handle);
    return widget && widget->isVisible();
}

bool IsIconic(HWND handle) {
    const QWidget* widget = WidgetOf(handle);
    return widget && widget->isMinimized();
}

bool IsZoomed(HWND handle) {
    const QWidget* widget = WidgetOf(handle);
    return widget && widget->isMaximized();
}

bool ShowWindow(HWND handle, int command) {
    QWidget* const widget = WidgetOf(handle);
    if (!widget) return false;
    const bool wasVisible = !widget->isHidden();
    const bool isTop = Find(handle)->topLevel;
    const Delivery delivery;  // showing calls back into the program
    switch (command) {
        case SW_HIDE:
            widget->hide();
            break;
        case SW_SHOWMINIMIZED:
        case SW_MINIMIZE:
            widget->showMinimized();
            break;
        case SW_SHOWMAXIMIZED:
            widget->showMaximized();
            break;
        case SW_SHOWNORMAL:
        case SW_RESTORE:
            isTop ? widget->showNormal() : widget->show();
            break;
        default:
            widget->setAttribute(Qt::WA_ShowWithoutActivating, command == SW_SHOWNOACTIVATE);
            widget->show();
            break;
    }
    if (Find(handle) && Find(handle)->dialog && command != SW_HIDE) NameIcons(handle);
    if (isTop && widget->isVisible() && widget->parentWidget()) KeepOutOfTaskBar(*widget);
    if (isTop && command != SW_HIDE && command != SW_SHOWNOACTIVATE && widget->isVisible()) {
        widget->activateWindow();
    }
    return wasVisible;
}

bool SetFullScreen(HWND handle, bool on) {
    QWidget* const widget = WidgetOf(handle);
    if (!widget || !Find(handle)->topLevel) return false;
    on ? widget->showFullScreen() : widget->showNormal();
    return true;
}

}  // namespace qm
