// The pictures that drawn windows keep. The program draws into them whenever it likes; Qt's paint
// event only copies them. What is invalid is the layer's own affair and leads to WM_PAINT.
#include <algorithm>
#include <cstring>

#include "platform/qt/layer.h"

namespace qm {
namespace {

// Two lists carry the work from one round of the loop to the next. InvalidateRect fills gToPaint;
// SendPaints empties it and sends WM_PAINT, in which BeginPaint takes over the invalid region.
// MarkDirty notes changed pixels in the surface and fills gToFlush; FlushDrawing empties that and
// asks Qt to update those parts, for which PaintSurface copies the image to the widget. Images and
// invalid regions count in pixels, Qt's widgets in units of ScaleOf pixels.
std::vector<HWND> gToPaint;  // windows with an invalid region
std::vector<HWND> gToFlush;  // windows with a dirty surface

void AddOnce(std::vector<HWND>& list, HWND window) {
    if (std::find(list.begin(), list.end(), window) == list.end()) list.push_back(window);
}

QImage NewImage(const Window& window) {
    // At least one unit each way, since an image without width or height is null: 0 by 20 at scale
    // 2 gives 2 by 40 pixels.
    QImage image(window.widget->size().expandedTo({1, 1}) * ScaleOf(window.widget),
                 QImage::Format_RGB32);
    image.fill(window.widget->palette().color(QPalette::Window));
    return image;
}

// A static that is drawn on keeps its text below the drawing.
void CopyLooks(const Window& window, QImage& image) {
    if (window.type != WindowType::Static) return;
    // With this ratio the widget renders in its own units at full resolution. It goes back to 1
    // afterwards, because all other drawing counts in pixels.
    image.setDevicePixelRatio(ScaleOf(window.widget));
    window.widget->render(&image, {}, {}, {});
    image.setDevicePixelRatio(1);
}

}  // namespace

// Marks the tiles that the rectangle touches, both edges included. If kSide were 32, x from 10 to
// 70 would mark tiles 0 to 2. Coordinates must not be negative, as they become indexes; MarkDirty
// clips to the image first.
void DirtyTiles::Add(const QRect& rect) {
    if (rect.isEmpty()) return;
    const auto right = static_cast<size_t>(rect.right() / kSide);
    for (int y = rect.top() / kSide; y <= rect.bottom() / kSide; ++y) {
        std::vector<bool>& row = m_rows[y];
        if (row.size() <= right) row.resize(right + 1);
        std::fill(row.begin() + rect.left() / kSide, row.begin() + right + 1, true);
    }
}

// Joins neighbouring tiles of a row into one rectangle and leaves nothing marked. Tiles 0, 1 and 3
// of a row give two rectangles, two tiles and one tile wide.
QRegion DirtyTiles::Take() {
    std::vector<QRect> runs;  // in the order that `setRects` asks for
    for (const auto& [y, row] : std::exchange(m_rows, {})) {
        for (auto begin = std::find(row.begin(), row.end(), true); begin != row.end();) {
            const auto end = std::find(begin, row.end(), false);
            const auto left = static_cast<int>(begin - row.begin());
            runs.emplace_back(left * kSide, y * kSide, static_cast<int>(end - begin) * kSide,
                              kSide);
            begin = std::find(end, row.end(), true);
        }
    }
    QRegion region;
    region.setRects(runs.data(), static_cast<int>(runs.size()));
    return region;
}

bool IsDrawn(const Window& window) {
    return window.surface || window.type == WindowType::Pane ||
           window.type == WindowType::Picture || window.type == WindowType::OwnerDrawButton;
}

Surface& SurfaceOf(Window& window) {
    if (!window.surface) {
        // A widget that was never shown has no size before its layout is calculated.
        PlaceOf(window);
        auto surface = std::make_unique<Surface>();
        surface->image = NewImage(window);
        CopyLooks(window, surface->image);
        // Set only after CopyLooks, so that a static still counts as not drawn by IsDrawn while it
        // renders its own text.
        window.surface = std::move(surface);
        window.widget->update();
    }
    return *window.surface;
}

void RefreshColors(HWND top) {
    RecolorBitmaps();
    std::vector<HWND> windows = ChildWindows(top);
    windows.push_back(top);
    for (HWND handle : windows) {
        Window* window = Find(handle);
        if (window->image) {
            const bool isButton = qobject_cast<QAbstractButton*>(window->widget);
            SendMessage(handle, isButton ? BM_SETIMAGE : STM_SETIMAGE, IMAGE_BITMAP,
                        window->image.Param());
        }
        // The ground of these was filled with the old colour.
        if (window->surface && (window->dialog || window->type == WindowType::Static)) {
            // The next SurfaceOf makes a new one, filled from the palette of that time.
            window->surface.reset();
        }
        if (window->dialog || IsDrawn(*window)) InvalidateRect(handle, nullptr, true);
    }
}

void ResizeSurface(Window& window) {
    if (window.surface) {
        QImage image = NewImage(window);
        if (image.size() != window.surface->image.size()) {
            // What fits of the old drawing stays at the top left. From 100 by 50 to 80 by 60, 50
            // rows of 80 * 4 = 320 bytes are copied, and the ten new rows keep the ground colour.
            const QImage& old = window.surface->image;
            const int bytes = std::min(old.width(), image.width()) * 4;
            for (int y = 0; y < std::min(old.height(), image.height()); ++y) {
                std::memcpy(image.scanLine(y), old.constScanLine(y), static_cast<size_t>(bytes));
            }
            window.surface->image = std::move(image);
            // Overlay and marks belong to the old size.
            window.surface->overlay = {};
            window.surface->dirty = {};
        }
    }
    if (window.dialog || IsDrawn(window)) InvalidateRect(window.handle, nullptr, true);
}

void MarkDirty(Window& window, std::span<const QRect> parts) {
    if (!window.surface) return;
    for (const QRect& part : parts) window.surface->dirty.Add(part & window.surface->image.rect());
    AddOnce(gToFlush, window.handle);
    WakeLoop();
}

void FlushDrawing() {
    // Taken out first: a window that gets dirty during the loop goes into the new list and waits
    // for the next round.
    const std::vector<HWND> windows = std::exchange(gToFlush, {});
    for (HWND handle : windows) {
        Window* window = Find(handle);
        if (!window || !window->surface) continue;
        const int scale = ScaleOf(window->widget);
        const QRegion dirty = window->surface->dirty.Take();
        if (scale == 1) {
            window->widget->update(dirty);
            continue;
        }
        QRegion units;
        for (const QRect& part : dirty) {
            // Both corners are inclusive and rounded down, so units touched in part are covered:
            // at scale 2, pixels 3 to 6 become units 1 to 3.
            units += QRect(QPoint(part.left() / scale, part.top() / scale),
                           QPoint(part.right() / scale, part.bottom() / scale));
        }
        window->widget->update(units);
    }
}

bool PaintSurface(Window& window, QPaintEvent* event) {
    const int scale = ScaleOf(window.widget);
    // The window may have moved to a monitor of another scale.
    if (window.surface->image.size() != window.widget->size() * scale) ResizeSurface(window);
    QPainter painter(window.widget);
    const auto draw = [&](const QImage& image) {
        for (const QRect& part : event->region()) {
            // The target is in units and the source in pixels: 20 by 10 at (10, 5) is read at
            // scale 2 as 40 by 20 at (20, 10).
            painter.drawImage(part, image, QRect(part.topLeft() * scale, part.size() * scale));
        }
    };
    draw(window.surface->image);
    if (!window.surface->overlay.isNull()) draw(window.surface->overlay);
    return true;
}

void SendPaint(HWND handle) {
    Window* window = Find(handle);
    if (!window || window->invalid.isEmpty() || window->painting) return;
    // Stops a second WM_PAINT from starting inside the first, for instance through UpdateWindow.
    window->painting = true;
    Deliver(handle, WM_PAINT);
    // The procedure may have destroyed the window, so the old pointer can't be used.
    window = Find(handle);
    if (!window) return;
    window->painting = false;
    // A procedure that neither painted nor asked the default one would get the message for ever.
    if (!window->paintBegun) window->invalid = {};
    // BeginPaint sets this. What was invalidated after it is still in the region and waits for the
    // next round.
    window->paintBegun = false;
}

void SendPaints() {
    const std::vector<HWND> windows = std::exchange(gToPaint, {});
    for (HWND handle : windows) {
        const Window* window = Find(handle);
        // Hidden windows are painted when they are shown.
        if (window && window->widget->isVisible()) SendPaint(handle);
    }
}

bool InvalidateRect(HWND handle, const RECT* rect, bool erase) {
    Window* window = Find(handle);
    if (!window) return false;
    const int scale = ScaleOf(window->widget);
    const QRect all(QPoint(0, 0), window->widget->size() * scale);
    const QRect part = rect ? ToQRect(*rect) & all : all;
    if (!IsDrawn(*window) && !window->dialog) {
        // A native control paints itself; those with scroll bars do it in a widget of their own.
        auto* const scrolled = qobject_cast<QAbstractScrollArea*>(window->widget);
        (scrolled ? scrolled->viewport() : window->widget)->update();
        return true;
    }
    window->invalid += part;
    // A wish to erase stays until BeginPaint, even if later calls don't ask for it.
    window->erase = window->erase || erase;
    AddOnce(gToPaint, handle);
    WakeLoop();
    return true;
}

bool ValidateRect(HWND handle, const RECT* rect) {
    Window* window = Find(handle);
    if (!window) return false;
    // The window may stay in gToPaint; SendPaint skips it when its region is empty.
    window->invalid = rect ? window->invalid - ToQRect(*rect) : QRegion();
    return true;
}

bool UpdateWindow(HWND handle) {
    const Window* window = Find(handle);
    if (!window) return false;
    if (window->widget->isVisible()) SendPaint(handle);
    return true;
}

HDC BeginPaint(HWND handle, PAINTSTRUCT* paint) {
    *paint = {};
    Window* window = Find(handle);
    if (!window) return nullptr;
    // Emptied before the program draws, so that what it invalidates meanwhile counts for the next
    // WM_PAINT.
    const QRegion invalid = std::exchange(window->invalid, {});
    const bool erase = std::exchange(window->erase, false);
    window->paintBegun = true;
    paint->rcPaint = ToRect(invalid.boundingRect());
    paint->hdc = OpenPaintDC(handle, invalid);
    if (erase && IsDrawn(*window)) {
        RECT client;
        GetClientRect(handle, &client);
        FillRect(paint->hdc, client, GetSysColorBrush(COLOR_BTNFACE));
    }
    return paint->hdc;
}

// The region was already taken in BeginPaint, and SendPaint ends the painting state, so closing
// the DC is what remains.
bool EndPaint(HWND, const PAINTSTRUCT& paint) {
    CloseDC(paint.hdc);
    return true;
}

}  // namespace qm
