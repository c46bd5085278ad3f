// Where windows stand. The program counts device pixels; Qt counts units that are `scale` of them.
#include <algorithm>

#include "platform/front.h"
#include "platform/qt/layer.h"

namespace qm {
namespace {

// Converts between device pixels and Qt units, and uses that to place, measure and find windows.
// Children are scaled by their widget's whole-number scale, while top-level windows go through
// ToDevice and FromDevice, which work screen by screen. Layouts must be settled before a child's
// position is read, so PlaceOf and the point conversions do that first. MoveWindow changes the
// widget and then calls ReportPlace, which delivers messages only if the place differs from the
// last one reported. Their handlers may destroy the window, so it must be looked up again
// afterwards.
QRect Scaled(const QRect& rect, int scale) {
    return {rect.left() * scale, rect.top() * scale, rect.width() * scale, rect.height() * scale};
}

// Rounds outward, so that no device pixel is lost at an odd size.
QRect Unscaled(const QRect& rect, int scale) {
    // A width of 5 at scale 2 becomes 3 units. Flooring also handles places left of the origin: -3
    // becomes -2, where integer division would give -1.
    return {qFloor(double(rect.left()) / scale), qFloor(double(rect.top()) / scale),
            qCeil(double(rect.width()) / scale), qCeil(double(rect.height()) / scale)};
}

QRect DesktopRect() {
    const QScreen* screen = QGuiApplication::primaryScreen();
    if (!screen) return {};
    const QRect rect = screen->geometry();
    // Only the size is multiplied; the corner stays as Qt gives it, in keeping with ToDevice.
    return {rect.topLeft(), rect.size() * screen->devicePixelRatio()};
}

// Positions of children are only known once the template's layout has been calculated.
void SettleLayout(const Window& window) {
    // Every ancestor's layout can shift the child, so all of them up to the window are brought up
    // to date.
    for (QWidget* widget = window.widget; widget; widget = widget->parentWidget()) {
        if (QLayout* const layout = widget->layout()) {
            layout->activate();
            // A hidden widget's new size reaches its layout only when it is shown.
            if (!widget->isVisible()) layout->setGeometry(widget->contentsRect());
        }
        // A window can itself have a parent widget, whose layout has no say in what lies inside
        // this one.
        if (widget->isWindow()) break;
    }
}

QPoint OriginOf(const Window& window) {
    const QWidget* widget = window.widget;
    // The offset within the window scales evenly, whereas the window's own corner has to be
    // converted by its screen.
    const QPoint inTop = widget->mapTo(widget->window(), QPoint(0, 0)) * ScaleOf(widget);
    return ToDevice(widget->window()->geometry().topLeft()) + inTop;
}

// Where all windows seem to lie over each other, only the one that the mouse is in can be meant.
QWidget* FindInMouseWindow(QPoint global) {
    QWidget* const top = WidgetOf(MouseWindow());
    if (!top || !top->geometry().contains(global)) return nullptr;
    QWidget* const child = top->childAt(top->mapFromGlobal(global));
    // childAt() gives null where nothing but the window itself is at the point.
    return child ? child : top;
}

}  // namespace

bool AreWindowPlacesKnown() {
    // Wayland doesn't tell a program where its windows are on the screen. Tests can simulate that
    // on other platforms.
    return !Test().hidesPlaces && !QGuiApplication::platformName().startsWith("wayland");
}

void test::HideWindowPlaces(bool isHidden) { Test().hidesPlaces = isHidden; }

RECT ToRect(const QRect& rect) {
    // Right and bottom lie just outside the rectangle. QRect::right() would be one less: left 10
    // and width 5 give 15 here, not 14.
    return {rect.left(), rect.top(), rect.left() + rect.width(), rect.top() + rect.height()};
}

// Qt keeps the origin of each screen and scales the distance from it.
QPoint ToDevice(QPointF point) {
    const QScreen* screen = QGuiApplication::screenAt(point.toPoint());
    if (!screen) screen = QGuiApplication::primaryScreen();
    if (!screen) return point.toPoint();
    const QPointF origin = screen->geometry().topLeft();
    // On a screen that starts at 1920 with a ratio of 2, the point 2020 is 100 units in and
    // becomes 2120.
    const QPointF device = (point - origin) * screen->devicePixelRatio() + origin;
    return {qFloor(device.x()), qFloor(device.y())};
}

QPoint FromDevice(QPoint point) {
    const QScreen* best = QGuiApplication::primaryScreen();
    for (const QScreen* screen : QGuiApplication::screens()) {
        const QRect rect = screen->geometry();
        // The screen is matched by its extent in device pixels, with the corner unscaled as in
        // ToDevice. The 2120 of the example there leads back to 2020. A point on no screen is
        // converted by the primary one.
        if (QRect(rect.topLeft(), rect.size() * screen->devicePixelRatio()).contains(point)) {
            best = screen;
        }
    }
    if (!best) return point;
    const QPoint origin = best->geometry().topLeft();
    const QPointF units = QPointF(point - origin) / best->devicePixelRatio() + origin;
    return {qFloor(units.x()), qFloor(units.y())};
}

QRect PlaceOf(const Window& window) {
    SettleLayout(window);
    const QRect rect = window.widget->geometry();
    const int scale = ScaleOf(window.widget);
    // A top-level window's place is on the screen; a child's is relative to its parent widget.
    if (window.topLevel) return {ToDevice(rect.topLeft()), rect.size() * scale};
    return Scaled(rect, scale);
}

void ReportPlace(HWND handle) {
    Window* window = Find(handle);
    if (!window) return;
    const QRect place = PlaceOf(*window);
    const QRect old = window->reportedPlace;
    if (place == old) return;
    // Stored before anything is delivered, so a handler that moves the window again is compared
    // with this place and the same change is not reported twice.
    window->reportedPlace = place;
    WINDOWPOS position{handle,        place.left(),   place.top(),
                       place.width(), place.height(), SWP_NOZORDER};
    if (place.size() == old.size()) position.flags |= SWP_NOSIZE;
    if (place.topLeft() == old.topLeft()) position.flags |= SWP_NOMOVE;
    // `position` is on the stack and valid only during the delivery. From here on only the handle
    // and local copies are used, as the handler may have destroyed the window.
    Deliver(handle, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<intptr_t>(&position));
    if (place.size() != old.size()) {
        const uintptr_t kind = IsIconic(handle)   ? SIZE_MINIMIZED
                               : IsZoomed(handle) ? SIZE_MAXIMIZED
                                                  : SIZE_RESTORED;
        // The width is in the low word, the height in the high word.
        Deliver(handle, WM_SIZE, kind, MAKELONG(place.width(), place.height()));
    }
}

bool GetWindowRect(HWND handle, RECT* rect) {
    if (handle == GetDesktopWindow() && StartWindows()) {
        *rect = ToRect(DesktopRect());
        return true;
    }
    const Window* window = Find(handle);
    if (!window) return false;
    // PlaceOf settles the layout, which OriginOf relies on but doesn't do itself, so it has to
    // come first.
    const QRect place = PlaceOf(*window);
    *rect = ToRect({OriginOf(*window), place.size()});
    return true;
}

bool GetClientRect(HWND handle, RECT* rect) {
    // geometry() leaves out the window frame, so the client area has the same size as the
    // rectangle from GetWindowRect, moved to 0, 0.
    if (!GetWindowRect(handle, rect)) return false;
    *rect = {0, 0, rect->right - rect->left, rect->bottom - rect->top};
    return true;
}

bool MoveWindow(HWND handle, int x, int y, int width, int height, bool) {
    Window* window = Find(handle);
    if (!window) return false;
    QWidget* const widget = window->widget;
    if (!window->topLevel) {
        // Otherwise the parent's layout could put the child back where it was.
        FreezeLayout(window->parent);
        // The sizes of the template were for its layout.
        widget->setMinimumSize(0, 0);
        widget->setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    }
    const int scale = ScaleOf(widget);
    const QRect device(x, y, std::max(0, width), std::max(0, height));
    QRect units = Unscaled(device, scale);
    if (window->topLevel) {
        // Replaces the corner that plain division gave, since a top-level window is placed
        // relative to its screen.
        units.moveTopLeft(FromDevice(device.topLeft()));
        const bool isFixed = window->dialog && !window->dialog->resizable;
        // A fixed size limits setGeometry() too, so the new one has to be set before it.
        if (isFixed) widget->setFixedSize(units.size());
    }
    widget->setGeometry(units);
    // Qt tells a hidden widget about its new place only when it is shown.
    if (!widget->isVisible()) ResizeSurface(*window);
    ReportPlace(handle);
    return true;
}

bool SetWindowPos(HWND handle, HWND insertAfter, int x, int y, int width, int height,
                  unsigned flags) {
    Window* window = Find(handle);
    if (!window) return false;
    // With both flags set there is nothing to move, and no place is reported.
    if ((flags & (SWP_NOMOVE | SWP_NOSIZE)) != (SWP_NOMOVE | SWP_NOSIZE)) {
        // In the same device coordinates that MoveWindow takes, so the part that shall not change
        // can be passed back.
        const QRect old = PlaceOf(*window);
        const QPoint corner = flags & SWP_NOMOVE ? old.topLeft() : QPoint(x, y);
        const QSize size = flags & SWP_NOSIZE ? old.size() : QSize(width, height);
        MoveWindow(handle, corner.x(), corner.y(), size.width(), size.height());
        // MoveWindow delivers messages, and a handler may have destroyed the window.
        if (!(window = Find(handle))) return false;
    }
    QWidget* const widget = window->widget;
    if (!(flags & SWP_NOZORDER)) {
        // stackUnder() works only between children of one parent. In all other cases, also without
        // a widget to go under, the window is raised.
        if (QWidget* other = WidgetOf(insertAfter);
            other && other->parentWidget() == widget->parentWidget() && !window->topLevel) {
            widget->stackUnder(other);
        } else {
            widget->raise();
        }
    }
    if (flags & SWP_SHOWWINDOW)
        ShowWindow(handle, flags & SWP_NOACTIVATE ? SW_SHOWNOACTIVATE : SW_SHOW);
    return true;
}

void SetSizeLimits(HWND handle, SIZE smallest, SIZE largest) {
    QWidget* const widget = WidgetOf(handle);
    if (!widget) return;
    const int scale = ScaleOf(widget);
    widget->setMinimumSize(smallest.cx / scale, smallest.cy / scale);
    // A largest size of 0 means no limit in that direction; the two directions are independent.
    widget->setMaximumSize(largest.cx ? largest.cx / scale : QWIDGETSIZE_MAX,
                           largest.cy ? largest.cy / scale : QWIDGETSIZE_MAX);
}

bool ScreenToClient(HWND handle, POINT* point) {
    const Window* window = Find(handle);
    if (!window) return false;
    // Needed before OriginOf, which would otherwise read a child's position from before the layout
    // was calculated.
    SettleLayout(*window);
    const QPoint origin = OriginOf(*window);
    point->x -= origin.x();
    point->y -= origin.y();
    return true;
}

bool ClientToScreen(HWND handle, POINT* point) {
    const Window* window = Find(handle);
    if (!window) return false;
    SettleLayout(*window);
    const QPoint origin = OriginOf(*window);
    point->x += origin.x();
    point->y += origin.y();
    return true;
}

void MapWindowPoints(HWND from, HWND to, POINT* points, int count) {
    for (int i = 0; i < count; ++i) {
        // The way leads through screen coordinates. A handle without a window leaves the point
        // unchanged, so on that side the coordinates count as those of the screen.
        ClientToScreen(from, &points[i]);
        ScreenToClient(to, &points[i]);
    }
}

void MapWindowPoints(HWND from, HWND to, RECT* rect) {
    // Both corners are shifted by the same distance, so the size is kept.
    POINT corners[] = {{rect->left, rect->top}, {rect->right, rect->bottom}};
    MapWindowPoints(from, to, corners, 2);
    *rect = {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
}

HWND WindowFromPoint(POINT screenPoint) {
    if (!StartWindows()) return nullptr;
    const QPoint global = FromDevice({screenPoint.x, screenPoint.y});
    // widgetAt() needs to know where windows lie on the screen; where that is unknown, only the
    // window under the mouse is searched.
    QWidget* widget =
        AreWindowPlacesKnown() ? QApplication::widgetAt(global) : FindInMouseWindow(global);
    // The widget found may be an inner part of a control, so the search climbs to the nearest one
    // that has a handle.
    for (; widget; widget = widget->parentWidget()) {
        if (const Window* window = FindByWidget(widget)) return window->handle;
    }
    return nullptr;
}

int GetWindowScale(HWND handle) {
    if (const QWidget* widget = WidgetOf(handle)) return ScaleOf(widget);
    const QScreen* screen = StartWindows() ? QGuiApplication::primaryScreen() : nullptr;
    // Without a widget the primary screen decides. A fractional ratio is rounded: 1.25 gives 1 and
    // 1.5 gives 2.
    return screen ? std::max(1, qRound(screen->devicePixelRatio())) : 1;
}

double UnitSize() {
    constexpr double kPlainDotsPerInch = 96;
    const QScreen* screen = QGuiApplication::primaryScreen();
    // 120 dots per inch give 1.25. Lower densities than 96 don't shrink anything.
    return screen ? std::max(1.0, screen->logicalDotsPerInch() / kPlainDotsPerInch) : 1;
}

int UnitsToPixels(HWND window, int units) {
    // Must come before UnitSize(), which reads the primary screen and doesn't start anything
    // itself. At a unit size of 1.25 and scale 2, 10 units make 25 pixels.
    const int scale = GetWindowScale(window);  // connects to the display
    return qRound(units * UnitSize() * scale);
}

}  // namespace qm
