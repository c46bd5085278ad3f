// Device contexts: getting and releasing them, their state and clipping.
#include "platform/qt/device_context.h"

namespace qm {
namespace {

HDC Open(DeviceContext dc) {
    dc.state.pen = {GetStockPen(PS_SOLID), SharePen(GetStockPen(PS_SOLID))};
    dc.state.brush = {GetStockBrush(WHITE_BRUSH), ShareBrush(GetStockBrush(WHITE_BRUSH))};
    dc.state.font = {GetStockFont(), ShareFont(GetStockFont())};
    return DeviceContexts().Add(std::make_shared<DeviceContext>(std::move(dc)));
}

DeviceContext* FindDC(HDC dc) { return DeviceContexts().Find(dc); }

template <class HandleType, class Value>
HandleType Select(Selected<HandleType, Value>& slot, HandleType handle,
                  std::shared_ptr<Value> value) {
    if (!value) return nullptr;
    const HandleType old = slot.handle;
    slot = {handle, std::move(value)};
    return old;
}

QRegion WholeOf(const DeviceContext& dc) {
    if (dc.image) return dc.image->rect();
    if (dc.bitmap.value) return dc.bitmap.value->rect();
    const Window* window = Find(dc.window);
    return window ? QRegion(QRect(QPoint(), PlaceOf(*window).size())) : QRegion();
}

QRegion ToQRegion(const Region& region) {
    // The order of the rectangles is the one that Qt asks for.
    std::vector<QRect> rects;
    for (const RECT& rect : region.Rects()) rects.push_back(ToQRect(rect));
    QRegion result;
    result.setRects(rects.data(), static_cast<int>(rects.size()));
    return result;
}

}  // namespace

Slots<HDC, DeviceContext>& DeviceContexts() {
    static auto& contexts = *new Slots<HDC, DeviceContext>;
    return contexts;
}

Canvas::Canvas(HDC handle) : m_dc(DeviceContexts().Share(handle)) {
    if (!m_dc) return;
    m_image = m_dc->image ? m_dc->image : m_dc->bitmap.value.get();
    if (Window* window = Find(m_dc->window)) {
        Surface& surface = SurfaceOf(*window);
        if (m_dc->overlay && surface.overlay.isNull()) {
            surface.overlay = QImage(surface.image.size(), QImage::Format_ARGB32_Premultiplied);
            surface.overlay.fill(0);
        }
        m_image = m_dc->overlay ? &surface.overlay : &surface.image;
    }
    if (!m_image) return;
    m_clip = m_image->rect();
    if (m_dc->paintClip) m_clip &= *m_dc->paintClip;
    if (m_dc->state.clip) m_clip &= *m_dc->state.clip;
}

Canvas::~Canvas() {
    m_painter.reset();
    if (!m_dc || m_touched.empty()) return;
    for (QRect& rect : m_touched) rect &= m_clip.boundingRect();
    if (Window* window = Find(m_dc->window)) MarkDirty(*window, m_touched);
}

QPainter& Canvas::Painter() {
    if (!m_painter) {
        m_painter.emplace(m_image);
        m_painter->setClipRegion(m_clip);
    }
    return *m_painter;
}

HDC GetDC(HWND handle) {
    const Window* window = Find(handle);
    if (!window && handle != GetDesktopWindow() && handle != nullptr) return nullptr;
    DeviceContext dc;
    // Qt paints native controls anew at any time, so drawing on them would not last. Their dc
    // measures texts but has nothing to draw on, like the one of the screen.
    const bool drawable =
        window && (IsDrawn(*window) || window->dialog || window->type == WindowType::Static);
    if (drawable) dc.window = handle;
    const HDC result = Open(std::move(dc));
    if (window) SelectObject(result, HFONT::FromParam(SendMessage(handle, WM_GETFONT)));
    return result;
}

HDC GetOverlayDC(HWND picture) {
    const Window* window = Find(picture);
    if (!window || !IsDrawn(*window)) return nullptr;
    DeviceContext dc;
    dc.window = picture;
    dc.overlay = true;
    return Open(std::move(dc));
}

void ClearOverlay(HWND picture) {
    Window* window = Find(picture);
    if (!window || !window->surface || window->surface->overlay.isNull()) return;
    window->surface->overlay.fill(0);
    MarkDirty(*window, window->surface->overlay.rect());
}

HDC OpenPaintDC(HWND window, const QRegion& clip) {
    const HDC result = GetDC(window);
    if (DeviceContext* dc = FindDC(result)) dc->paintClip = clip;
    return result;
}

HDC OpenImageDC(QImage* image) {
    DeviceContext dc;
    dc.image = image;
    return Open(std::move(dc));
}

HDC CreateCompatibleDC(HDC) { return Open({}); }

void CloseDC(HDC dc) { DeviceContexts().Remove(dc); }

bool ReleaseDC(HWND, HDC dc) { return DeviceContexts().Remove(dc); }

bool DeleteDC(HDC dc) { return DeviceContexts().Remove(dc); }

int SaveDC(HDC handle) {
    DeviceContext* dc = FindDC(handle);
    if (!dc) return 0;
    dc->saved.push_back(dc->state);
    return static_cast<int>(dc->saved.size());
}

bool RestoreDC(HDC handle, int saved) {
    DeviceContext* dc = FindDC(handle);
    if (!dc) return false;
    const int count = static_cast<int>(dc->saved.size());
    const int index = saved < 0 ? count + saved : saved - 1;
    if (index < 0 || index >= count) return false;
    dc->state = dc->saved[index];
    dc->saved.resize(index);
    return true;
}

HPEN SelectObject(HDC handle, HPEN pen) {
    DeviceContext* dc = FindDC(handle);
    return dc ? Select(dc->state.pen, pen, SharePen(pen)) : HPEN();
}

HBRUSH SelectObject(HDC handle, HBRUSH brush) {
    DeviceContext* dc = FindDC(handle);
    return dc ? Select(dc->state.brush, brush, ShareBrush(brush)) : HBRUSH();
}

HFONT SelectObject(HDC handle, HFONT font) {
    DeviceContext* dc = FindDC(handle);
    return dc ? Select(dc->state.font, font, ShareFont(font)) : HFONT();
}

HBITMAP SelectObject(HDC handle, HBITMAP bitmap) {
    DeviceContext* dc = FindDC(handle);
    if (!dc || dc->window || dc->image) return nullptr;
    if (!bitmap) return std::exchange(dc->bitmap, {}).handle;
    return Select(dc->bitmap, bitmap, ShareBitmap(bitmap));
}

namespace {

template <class Value>
Value Exchange(HDC handle, Value DCState::*member, Value value) {
    DeviceContext* dc = FindDC(handle);
    return dc ? std::exchange(dc->state.*member, value) : Value();
}

}  // namespace

COLORREF SetTextColor(HDC dc, COLORREF color) { return Exchange(dc, &DCState::textColor, color); }
int SetBkMode(HDC dc, int mode) { return Exchange(dc, &DCState::backMode, mode); }
int SetROP2(HDC dc, int mode) { return Exchange(dc, &DCState::rop, mode); }
int SetStretchBltMode(HDC dc, int mode) { return Exchange(dc, &DCState::stretch, mode); }

bool SelectClipRgn(HDC handle, const Region* region) {
    DeviceContext* dc = FindDC(handle);
    if (!dc) return false;
    dc->state.clip = region ? std::optional(ToQRegion(*region)) : std::nullopt;
    return true;
}

bool IntersectClipRect(HDC handle, const RECT& rect) {
    DeviceContext* dc = FindDC(handle);
    if (!dc) return false;
    const QRegion old = dc->state.clip ? *dc->state.clip : WholeOf(*dc);
    dc->state.clip = old & ToQRect(rect);
    return true;
}

int GetPixelsPerInch(HDC handle) {
    const DeviceContext* dc = FindDC(handle);
    constexpr int kUnitsOfInch = 96;
    return UnitsToPixels(dc ? dc->window : HWND(), kUnitsOfInch);
}

DCColors AskColors(HWND control) {
    const Window* window = Find(control);
    if (!window) return {};
    // The parent sets colours on a dc that has nothing to draw on; what it didn't set stays.
    constexpr COLORREF kUnset = 0xFF000000;
    const HDC dc = Open({});
    SetTextColor(dc, kUnset);
    const intptr_t answer = Deliver(window->parent, WM_CTLCOLORSTATIC,
                                    static_cast<uintptr_t>(dc.Param()), control.Param());
    DCColors colors;
    const COLORREF text = SetTextColor(dc, 0);
    if (text != kUnset) colors.text = QColor(ToRgb(text));
    if (const auto brush = ShareBrush(HBRUSH::FromParam(answer)); brush && brush->color.isValid()) {
        colors.background = brush->color;
    }
    CloseDC(dc);
    return colors;
}

}  // namespace qm
