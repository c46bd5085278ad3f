// Device contexts inside the layer: their state, and `Canvas`, which stands for one drawing call.
#pragma once

#include "platform/base/region.h"
#include "platform/base/rich_text.h"
#include "platform/qt/layer.h"

namespace qm {

// A drawing object as a dc holds it: it lives on while it is selected, even when it was deleted.
template <class HandleType, class Value>
struct Selected {
    HandleType handle;
    std::shared_ptr<Value> value;
};

struct BrushData {
    QColor color;  // invalid: draws nothing
    QImage pattern;
};
struct FontData {
    LOGFONT log;
    QFont font;  // in device pixels
};

struct DCState {
    Selected<HPEN, QPen> pen;
    Selected<HBRUSH, BrushData> brush;
    Selected<HFONT, FontData> font;
    COLORREF textColor = RGB(0, 0, 0);
    int backMode = OPAQUE;
    int rop = R2_COPYPEN;
    int stretch = COLORONCOLOR;
    QPoint position;
    std::optional<QRegion> clip;
};

struct DeviceContext {
    DCState state;
    std::vector<DCState> saved;
    HWND window;  // draws into its surface
    bool overlay = false;
    std::optional<QRegion> paintClip;  // of BeginPaint
    QImage* image = nullptr;           // or into this one
    Selected<HBITMAP, QImage> bitmap;  // or into the selected bitmap
};

Slots<HDC, DeviceContext>& DeviceContexts();
std::shared_ptr<QPen> SharePen(HPEN pen);
std::shared_ptr<BrushData> ShareBrush(HBRUSH brush);
std::shared_ptr<FontData> ShareFont(HFONT font);
std::shared_ptr<QImage> ShareBitmap(HBITMAP bitmap);

int QtTextFlags(unsigned format);  // of DT_ flags

// In pixels of the painter. Lines break at `wrapPoints`, or at the width of the place.
void PaintRichText(QPainter& painter, const QRect& place, const RichText& text,
                   double pixelsPerPoint, double wrapPoints = 0);

class Canvas {
 public:
    explicit Canvas(HDC dc);
    ~Canvas();
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;

    explicit operator bool() const { return m_dc && m_image; }
    DCState& State() { return m_dc->state; }
    QImage& Image() { return *m_image; }
    const QRegion& Clip() const { return m_clip; }  // in pixels of the image
    int Scale() const { return GetWindowScale(m_dc->window); }

    // Clipped.
    QPainter& Painter();
    // Tells which pixels change.
    void Touch(const QRect& rect) { m_touched.push_back(rect); }
    // The same for loops that write rows themselves.
    template <class Action>  // void(uint32_t* pixel, int x, int y)
    void ForPixels(const QRect& rect, Action action) {
        m_touched.push_back(rect);
        const auto change = [&](const QRect& part) {
            for (int y = part.top(); y <= part.bottom(); ++y) {
                auto* row = reinterpret_cast<uint32_t*>(m_image->scanLine(y));
                for (int x = part.left(); x <= part.right(); ++x) {
                    action(row + x, x, y);
                }
            }
        };
        // Regions cost more than the pixels of a thin line.
        if (m_clip.rectCount() == 1) return change(m_clip.boundingRect() & rect);
        for (const QRect& part : m_clip& rect) change(part);
    }

 private:
    std::shared_ptr<DeviceContext> m_dc;
    QImage* m_image = nullptr;
    QRegion m_clip;
    std::vector<QRect> m_touched;
    std::optional<QPainter> m_painter;
};

}  // namespace qm
