// Pens, brushes, fonts and bitmaps behind their handles, and the desktop's colours.
#include <algorithm>

#include "platform/qt/device_context.h"

namespace qm {
namespace {

template <class HandleType, class Value>
Slots<HandleType, Value>& Table() {
    static auto& table = *new Slots<HandleType, Value>;
    return table;
}
auto& Pens() { return Table<HPEN, QPen>(); }
auto& Brushes() { return Table<HBRUSH, BrushData>(); }
auto& Fonts() { return Table<HFONT, FontData>(); }
auto& Bitmaps() { return Table<HBITMAP, QImage>(); }

int gStockObjects = 0;  // live as long as the program

HBRUSH AddBrush(BrushData data) {
    return Brushes().Add(std::make_shared<BrushData>(std::move(data)));
}

QFont MakeFont(const LOGFONT& log) {
    QFont font;
    if (!log.lfFaceName.empty()) font.setFamily(ToQt(log.lfFaceName));
    if (log.lfHeight < 0) font.setPixelSize(-log.lfHeight);
    if (log.lfHeight > 0) {
        // Find the characters' size whose line has this height.
        font.setPixelSize(log.lfHeight);
        const int line = std::max(1, QFontMetrics(font).height());
        font.setPixelSize(std::max(1, log.lfHeight * log.lfHeight / line));
    }
    if (log.lfHeight == 0) font = FontOf(GetStockFont(), 1);
    font.setWeight(
        static_cast<QFont::Weight>(std::clamp(log.lfWeight ? log.lfWeight : 400, 1, 1000)));
    font.setItalic(log.lfItalic);
    font.setUnderline(log.lfUnderline);
    font.setStrikeOut(log.lfStrikeOut);
    return font;
}

HFONT AddLogFont(LOGFONT log, QFont font) {
    return Fonts().Add(std::make_shared<FontData>(FontData{std::move(log), std::move(font)}));
}

QPalette::ColorRole RoleOf(int color) {
    switch (color) {
        case COLOR_WINDOW:
            return QPalette::Base;
        case COLOR_WINDOWTEXT:
            return QPalette::Text;
        case COLOR_MENUTEXT:
            return QPalette::WindowText;
        case COLOR_BTNTEXT:
            return QPalette::ButtonText;
        case COLOR_HIGHLIGHT:
            return QPalette::Highlight;
        case COLOR_HIGHLIGHTTEXT:
            return QPalette::HighlightedText;
        case COLOR_BTNSHADOW:
            return QPalette::Dark;
        case COLOR_3DDKSHADOW:
            return QPalette::Shadow;
        case COLOR_BTNHIGHLIGHT:
            return QPalette::Light;
        case COLOR_3DLIGHT:
            return QPalette::Midlight;
        case COLOR_APPWORKSPACE:
            return QPalette::Mid;
        case COLOR_HOTLIGHT:
            return QPalette::Link;
        default:
            return QPalette::Window;
    }
}

}  // namespace

std::shared_ptr<QPen> SharePen(HPEN pen) { return Pens().Share(pen); }
std::shared_ptr<BrushData> ShareBrush(HBRUSH brush) { return Brushes().Share(brush); }
std::shared_ptr<FontData> ShareFont(HFONT font) { return Fonts().Share(font); }
std::shared_ptr<QImage> ShareBitmap(HBITMAP bitmap) { return Bitmaps().Share(bitmap); }

int LiveDrawingObjects() {
    return Pens().Count() + Brushes().Count() + Fonts().Count() + Bitmaps().Count() +
           DeviceContexts().Count() - gStockObjects;
}

HPEN CreatePen(int style, int width, COLORREF color) {
    constexpr Qt::PenStyle kStyles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::NoPen};
    if (style < 0 || style > PS_NULL) return nullptr;
    QPen pen(QColor(ToRgb(color)), std::max(1, width), kStyles[style]);
    pen.setJoinStyle(Qt::RoundJoin);
    return Pens().Add(std::make_shared<QPen>(pen));
}

HBRUSH CreateSolidBrush(COLORREF color) { return AddBrush({QColor(ToRgb(color)), {}}); }

HBRUSH CreatePatternBrush(HBITMAP bitmap) {
    const QImage* image = ImageOf(bitmap);
    return image ? AddBrush({QColor(image->pixel(0, 0)), image->copy()}) : HBRUSH();
}

HFONT CreateFontIndirect(const LOGFONT& log) {
    return StartWindows() ? AddLogFont(log, MakeFont(log)) : HFONT();
}

HFONT AddFont(const QFont& widgetFont, int scale) {
    QFont font = widgetFont;
    font.setPixelSize(QFontInfo(widgetFont).pixelSize() * scale);
    LOGFONT log;
    log.lfHeight = -font.pixelSize();
    log.lfWeight = font.weight();
    log.lfItalic = font.italic();
    log.lfUnderline = font.underline();
    log.lfStrikeOut = font.strikeOut();
    log.lfFaceName = FromQt(font.family());
    return AddLogFont(std::move(log), font);
}

QFont FontOf(HFONT handle, int scale) {
    const FontData* data = Fonts().Find(handle);
    if (!data) return {};
    QFont font = data->font;
    if (font.pixelSize() > 0) font.setPixelSize(std::max(1, font.pixelSize() / scale));
    return font;
}

bool GetLogFont(HFONT font, LOGFONT* result) {
    const FontData* data = Fonts().Find(font);
    if (data) *result = data->log;
    return data != nullptr;
}

HPEN GetStockPen(int style) {
    static const HPEN solid = (++gStockObjects, CreatePen(PS_SOLID, 1, RGB(0, 0, 0)));
    static const HPEN none = (++gStockObjects, CreatePen(PS_NULL, 1, RGB(0, 0, 0)));
    return style == PS_NULL ? none : solid;
}

HBRUSH GetStockBrush(int which) {
    constexpr int kGrey[] = {255, 192, 128, 64, 0};
    static const std::vector<HBRUSH> brushes = [&] {
        std::vector<HBRUSH> list;
        for (int grey : kGrey) list.push_back(CreateSolidBrush(RGB(grey, grey, grey)));
        list.push_back(AddBrush({}));
        gStockObjects += static_cast<int>(list.size());
        return list;
    }();
    return which >= WHITE_BRUSH && which <= NULL_BRUSH ? brushes[which] : HBRUSH();
}

HFONT GetStockFont() {
    if (!StartWindows()) return nullptr;
    static const HFONT font =
        (++gStockObjects, AddFont(QApplication::font(), GetWindowScale(nullptr)));
    return font;
}

bool DeleteObject(HPEN pen) {
    return pen != GetStockPen(PS_SOLID) && pen != GetStockPen(PS_NULL) && Pens().Remove(pen);
}

bool DeleteObject(HBRUSH brush) {
    for (int which = WHITE_BRUSH; which <= NULL_BRUSH; ++which) {
        if (brush == GetStockBrush(which)) return false;
    }
    return Brushes().Remove(brush);
}

bool DeleteObject(HFONT font) { return font && font != GetStockFont() && Fonts().Remove(font); }

bool DeleteObject(HBITMAP bitmap) { return Bitmaps().Remove(bitmap); }

COLORREF GetSysColor(int color) {
    if (!StartWindows()) return 0;
    const QPalette palette = QApplication::palette();
    const QPalette::ColorGroup group =
        color == COLOR_GRAYTEXT ? QPalette::Disabled : QPalette::Active;
    const QPalette::ColorRole role = color == COLOR_GRAYTEXT ? QPalette::Text : RoleOf(color);
    return FromRgb(palette.color(group, role).rgb());
}

HBRUSH GetSysColorBrush(int color) {
    // One brush for each colour, made anew when the desktop's colours have changed.
    static auto& brushes = *new std::map<int, std::pair<COLORREF, HBRUSH>>;
    const COLORREF now = GetSysColor(color);
    auto [known, isNew] = brushes.try_emplace(color, now, HBRUSH());
    if (isNew) ++gStockObjects;
    if (isNew || known->second.first != now) {
        Brushes().Remove(known->second.second);
        known->second = {now, CreateSolidBrush(now)};
    }
    return known->second.second;
}

HBITMAP AddBitmap(QImage image) {
    return image.isNull() ? HBITMAP() : Bitmaps().Add(std::make_shared<QImage>(std::move(image)));
}

HBITMAP CreateBitmap(int width, int height) {
    if (width <= 0 || height <= 0) return nullptr;
    QImage image(width, height, QImage::Format_RGB32);  // null when memory runs out
    if (!image.isNull()) image.fill(0);
    return AddBitmap(std::move(image));
}

QImage* ImageOf(HBITMAP bitmap) { return Bitmaps().Find(bitmap); }

BitmapPixels GetBitmapPixels(HBITMAP bitmap) {
    QImage* image = ImageOf(bitmap);
    if (!image) return {};
    return {reinterpret_cast<uint32_t*>(image->bits()), image->width(), image->height(),
            static_cast<int>(image->bytesPerLine() / 4)};
}

SIZE GetBitmapSize(HBITMAP bitmap) {
    const QImage* image = ImageOf(bitmap);
    return image ? SIZE{image->width(), image->height()} : SIZE{};
}

QPixmap PixmapOf(HBITMAP bitmap, int scale) {
    const QImage* image = ImageOf(bitmap);
    if (!image) return {};
    QPixmap pixmap = QPixmap::fromImage(*image);
    pixmap.setDevicePixelRatio(scale);
    return pixmap;
}

}  // namespace qm
