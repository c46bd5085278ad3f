// Pictures and cursors from the resource folder, and the choice of a language.
#include "platform/resources.h"

#include <algorithm>
#include <filesystem>

#include "platform/qt/layer.h"

namespace qm {
namespace {

// The table is allocated once and never freed, so no QCursor is destroyed while the program shuts
// down.
Slots<HCURSOR, QCursor>& Cursors() {
    static auto& cursors = *new Slots<HCURSOR, QCursor>;
    return cursors;
}

QString PathOf(const char* folder, int id, const char* ending) {
    return ToQt(ResourceFolder()) + '/' + folder + '/' + QString::number(id) + ending;
}

// In device pixels. A file of double size is used where the screen has them.
QImage LoadPicture(const char* folder, int id) {
    QImage image(PathOf(folder, id, ".png"));
    if (image.isNull()) return {};
    // The single-size file decides how large the result is, whichever file is used in the end. If
    // 16 units are 24 pixels, a 16-pixel file doesn't fit, so a 32-pixel "@2x" file is taken and
    // smoothed down to 24. Without that file the small one is enlarged.
    const QSize size(UnitsToPixels(nullptr, image.width()), UnitsToPixels(nullptr, image.height()));
    if (image.size() != size) {
        const QImage twice(PathOf(folder, id, "@2x.png"));
        if (!twice.isNull()) image = twice;
    }
    if (image.size() != size) {
        image = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    // Both formats hold 32 bits per pixel, which the recolouring below relies on when it reads
    // rows as QRgb. With transparency the colours are stored multiplied by alpha.
    return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                         : QImage::Format_RGB32);
}

// Old pictures show controls in three greys.
void UseDesktopGreys(QImage& image) {
    // The comparison covers the whole pixel, and qRgb sets alpha to 255, so just fully opaque
    // pixels of exactly these greys change.
    const std::pair<QRgb, QRgb> greys[] = {
        {qRgb(128, 128, 128), ToRgb(GetSysColor(COLOR_BTNSHADOW))},
        {qRgb(192, 192, 192), ToRgb(GetSysColor(COLOR_BTNFACE))},
        {qRgb(223, 223, 223), ToRgb(GetSysColor(COLOR_3DLIGHT))},
    };
    for (int y = 0; y < image.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            for (const auto& [from, to] : greys) {
                if (row[x] == from) {
                    row[x] = to;
                    // Without this stop a pixel could be replaced twice: if the desktop's shadow
                    // colour were (192, 192, 192), the next pair would turn it into the face
                    // colour.
                    break;
                }
            }
        }
    }
}

// The lines of icons are drawn in these greys and take the colour of the desktop's texts, softened
// a little, so that they read on light and dark desktops alike.
constexpr QRgb kLineGreys[] = {qRgb(0x66, 0x70, 0x7C), qRgb(0x7A, 0x82, 0x8C)};

// Each channel takes 80% of the text and 20% of the ground: black text on white gives 0 * 0.8 +
// 255 * 0.2 = 51, white text on black gives 204.
QRgb LineColor() {
    constexpr double kStrength = 0.8;
    const QColor text = QGuiApplication::palette().color(QPalette::WindowText);
    const QColor ground = QGuiApplication::palette().color(QPalette::Window);
    const auto mix = [](int a, int b) { return qRound(a * kStrength + b * (1 - kStrength)); };
    return qRgb(mix(text.red(), ground.red()), mix(text.green(), ground.green()),
                mix(text.blue(), ground.blue()));
}

void UseTextColor(QImage& image) {
    // Pictures without transparency keep their own colours, even where these equal the line greys.
    if (!image.hasAlphaChannel()) return;
    // This bounds the sum of the differences in red, green and blue. (0x68, 0x72, 0x7E) is 2 + 2 +
    // 2 = 6 away from the first grey and counts as a line.
    constexpr int kTolerance = 12;  // softened edges are rounded
    const QRgb color = LineColor();
    const auto isLine = [](QRgb pixel) {
        return std::ranges::any_of(kLineGreys, [pixel](QRgb grey) {
            return std::abs(qRed(pixel) - qRed(grey)) + std::abs(qGreen(pixel) - qGreen(grey)) +
                       std::abs(qBlue(pixel) - qBlue(grey)) <=
                   kTolerance;
        });
    };
    for (int y = 0; y < image.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const int alpha = qAlpha(row[x]);
            // Stored colours are darkened by alpha, so that has to be undone before comparing, or
            // half-transparent edges of lines wouldn't match the greys.
            if (alpha == 0 || !isLine(qUnpremultiply(row[x]))) continue;
            // The pixel keeps its alpha, which leaves the softened edges as they were; only the
            // colour is exchanged.
            row[x] = qPremultiply(qRgba(qRed(color), qGreen(color), qBlue(color), alpha));
        }
    }
}

// An empty answer sends LoadCursor to the picture files.
std::optional<Qt::CursorShape> ShapeOf(int id) {
    switch (id) {
        case IDC_ARROW:
            return Qt::ArrowCursor;
        case IDC_IBEAM:
            return Qt::IBeamCursor;
        case IDC_WAIT:
            return Qt::WaitCursor;
        case IDC_CROSS:
            return Qt::CrossCursor;
        case IDC_SIZEWE:
            return Qt::SizeHorCursor;
        case IDC_SIZENS:
            return Qt::SizeVerCursor;
        case IDC_SIZEALL:
            return Qt::SizeAllCursor;
        default:
            return std::nullopt;
    }
}

// Lines "id x y", in pixels of the single-size picture.
const std::map<int, QPoint>& HotSpots() {
    // The list is read once, at the first call. If the file can't be opened the map stays empty,
    // and cursors from pictures get their hot spot in the middle.
    static const std::map<int, QPoint> spots = [] {
        std::map<int, QPoint> found;
        QFile file(ToQt(ResourceFolder()) + "/cursors/hotspots.txt");
        if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) return found;
        while (!file.atEnd()) {
            // `simplified` removes the line end and joins runs of spaces, so "7  3   4" still
            // gives three parts. Lines with another number of parts are skipped, and a later line
            // for the same id replaces an earlier one.
            const QStringList parts = QString::fromUtf8(file.readLine()).simplified().split(' ');
            if (parts.size() == 3) {
                found[parts[0].toInt()] = {parts[1].toInt(), parts[2].toInt()};
            }
        }
        return found;
    }();
    return spots;
}

}  // namespace

std::vector<std::string> Languages() {
    std::vector<std::string> languages;
    std::error_code error;
    // With the error code, a folder that can't be opened gives an empty list instead of an
    // exception.
    for (const auto& entry : std::filesystem::directory_iterator(
             std::filesystem::path(ResourceFolder()) / "strings", error)) {
        const std::string name = entry.path().stem();
        // Beside the languages stand lists for translators.
        if (entry.path().extension() == ".txt" && QLocale(ToQt(name)).language() != QLocale::C) {
            languages.push_back(name);
        }
    }
    std::sort(languages.begin(), languages.end());
    // The partition keeps the sorted order within both groups: de, en, fr becomes en, de, fr.
    std::stable_partition(languages.begin(), languages.end(),
                          [](const std::string& name) { return name == "en"; });
    return languages;
}

// Goes through the person's languages in their order of preference and takes the first that
// Languages() offers. "de_AT" is cut to "de" before the search; if nothing matches, the answer is
// "en", whether or not its file exists.
std::string DesktopLanguage() {
    const std::vector<std::string> known = Languages();
    for (const QString& wanted : QLocale::system().uiLanguages()) {
        const QLocale locale(wanted);
        // Chinese differs by script, the others only by language.
        std::string name = FromQt(locale.name().section('_', 0, 0));
        if (locale.language() == QLocale::Chinese) {
            name = locale.script() == QLocale::TraditionalChineseScript ? "zh_TW" : "zh_CN";
        }
        if (std::find(known.begin(), known.end(), name) != known.end()) return name;
    }
    return "en";
}

namespace {

// The flag belongs to the key because the same picture may be wanted in both recolourings, which
// are separate bitmaps.
std::map<std::pair<int, bool>, HBITMAP>& KnownBitmaps() {
    static auto& known = *new std::map<std::pair<int, bool>, HBITMAP>;
    return known;
}

QImage MakeBitmap(int id, bool mapped) {
    QImage image = LoadPicture("bitmaps", id);
    // A picture that couldn't be loaded passes through either branch unchanged and stays null.
    mapped ? UseDesktopGreys(image) : UseTextColor(image);
    return image;
}

}  // namespace

void RecolorBitmaps() {
    const QRgb now = LineColor();
    // The first call sets this to the present colour and therefore changes nothing; later calls
    // act only when the colour differs from that of the call before.
    static QRgb shown = now;
    if (std::exchange(shown, now) == now) return;
    for (const auto& [key, bitmap] : KnownBitmaps()) {
        // The image is replaced behind its handle, so handles already given out stay valid and
        // show the new colours. It starts from the file again because the greys to look for are
        // gone from a recoloured image.
        if (QImage* const image = ImageOf(bitmap)) *image = MakeBitmap(key.first, key.second);
    }
}

HBITMAP LoadBitmap(int id, bool mapped) {
    if (!StartWindows()) return nullptr;
    // This must come before the first bitmap is made: it records the line colour in use, without
    // which a later change wouldn't be noticed.
    RecolorBitmaps();
    // Callers that ask for the same id and flag share one handle.
    const auto [place, isNew] = KnownBitmaps().try_emplace({id, mapped});
    if (isNew) place->second = AddBitmap(MakeBitmap(id, mapped));
    return place->second;
}

// Unlike LoadBitmap this remembers nothing: each successful call adds another bitmap. The picture
// is stretched to the size without regard to its proportions and loses its transparency.
HBITMAP LoadBitmapFile(const std::string& path, SIZE size) {
    if (!StartWindows()) return nullptr;
    const QImage image(ToQt(path));
    if (image.isNull()) return nullptr;
    return AddBitmap(image.scaled(size.cx, size.cy, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                         .convertToFormat(QImage::Format_RGB32));
}

HCURSOR LoadCursor(int id) {
    static auto& known = *new std::map<int, HCURSOR>;
    if (!StartWindows()) return nullptr;
    const auto [place, isNew] = known.try_emplace(id);
    if (!isNew) return place->second;
    if (const auto shape = ShapeOf(id)) {
        place->second = Cursors().Add(std::make_shared<QCursor>(*shape));
        return place->second;
    }
    const QImage image = LoadPicture("cursors", id);
    // The entry made above stays behind empty, so later calls for this id return it without trying
    // the file again.
    if (image.isNull()) return nullptr;
    QPixmap pixmap = QPixmap::fromImage(image);
    // The picture is already in device pixels. With a ratio of 2, one of 64 pixels appears 32
    // logical pixels wide instead of being enlarged once more.
    pixmap.setDevicePixelRatio(GetWindowScale(nullptr));
    const auto spot = HotSpots().find(id);
    const QPoint hot = spot == HotSpots().end() ? QPoint(-1, -1)  // the middle
                                                : spot->second * UnitSize();
    place->second = Cursors().Add(std::make_shared<QCursor>(pixmap, hot.x(), hot.y()));
    return place->second;
}

void ApplyCursor(QWidget& widget, HCURSOR cursor) {
    const QVariant mark = qlonglong(cursor.Param());
    // The widget remembers the handle it was last given, so repeated calls cost no `setCursor`. A
    // new widget has no such property, which equals no handle, so its first call goes through.
    if (widget.property("qmCursor") == mark) return;
    widget.setProperty("qmCursor", mark);
    const QCursor* const found = Cursors().Find(cursor);
    // A handle that isn't in the table hides the pointer over this widget.
    widget.setCursor(found ? *found : QCursor(Qt::BlankCursor));
}

}  // namespace qm
