// Sounds, documents and monitors.
#include "platform/qt/layer.h"
#include "platform/services.h"

namespace qm {
namespace {

// Starts a program with one argument; no shell comes between.
bool Start(const QString& program, const QString& argument) {
    const QString path = QStandardPaths::findExecutable(program);
    return !path.isEmpty() && QProcess::startDetached(path, {argument});
}

QUrl ToUrl(std::string_view text) {
    const QString name = ToQt(text);
    for (const char* scheme : {"http:", "https:", "mailto:"}) {
        if (name.startsWith(QLatin1String(scheme), Qt::CaseInsensitive)) {
            return QUrl(name, QUrl::StrictMode);
        }
    }
    return QUrl::fromLocalFile(QFileInfo(name).absoluteFilePath());
}

QScreen* ScreenOf(HMONITOR monitor) {
    const auto index = static_cast<qsizetype>(monitor.Param()) - 1;
    return qApp ? QGuiApplication::screens().value(index) : nullptr;
}

QRect DeviceRect(const QScreen& screen, const QRect& rect) {
    const QPoint origin = screen.geometry().topLeft();
    const qreal scale = screen.devicePixelRatio();
    return {origin + (rect.topLeft() - origin) * scale, rect.size() * scale};
}

}  // namespace

void MessageBeep() {
    if (!Test().active && StartWindows()) QApplication::beep();
}

bool PlaySoundFile(std::string_view path) {
    const QFileInfo file(ToQt(path));
    if (!file.isFile()) return false;
    if (Test().active) return true;
    for (const char* player : {"pw-play", "paplay", "aplay"}) {
        if (Start(player, file.absoluteFilePath())) return true;
    }
    return false;
}

bool OpenDocument(std::string_view pathOrAddress) {
    const QUrl url = ToUrl(pathOrAddress);
    if (!url.isValid() || (url.isLocalFile() && !QFileInfo::exists(url.toLocalFile())))
        return false;
    if (Test().active) {
        Test().opened.emplace_back(pathOrAddress);
        return true;
    }
    return Start("xdg-open", QString::fromLatin1(url.toEncoded())) ||
           (StartWindows() && QDesktopServices::openUrl(url));
}

bool ShowInFileManager(std::string_view path) {
    const QFileInfo file(ToQt(path));
    return OpenDocument(FromQt(file.isDir() ? file.absoluteFilePath() : file.absolutePath()));
}

std::vector<HMONITOR> Monitors() {
    std::vector<HMONITOR> monitors;
    if (!StartWindows()) return monitors;
    for (qsizetype i = 0; i < QGuiApplication::screens().size(); ++i) {
        monitors.push_back(HMONITOR::FromParam(i + 1));
    }
    return monitors;
}

HMONITOR MonitorFromPoint(POINT point) {
    HMONITOR nearest;
    int64_t best = INT64_MAX;
    for (HMONITOR monitor : Monitors()) {
        const QScreen& screen = *ScreenOf(monitor);
        const QRect rect = DeviceRect(screen, screen.geometry());
        const int64_t dx = std::max({rect.left() - point.x, point.x - rect.right(), 0});
        const int64_t dy = std::max({rect.top() - point.y, point.y - rect.bottom(), 0});
        if (dx * dx + dy * dy < best) {
            best = dx * dx + dy * dy;
            nearest = monitor;
        }
    }
    return nearest;
}

HMONITOR MonitorFromWindow(HWND window) {
    RECT rect;
    if (!GetWindowRect(window, &rect)) return nullptr;
    return MonitorFromPoint({(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2});
}

bool GetMonitorInfo(HMONITOR monitor, MONITORINFO* info) {
    const QScreen* screen = ScreenOf(monitor);
    if (!screen) return false;
    info->rcMonitor = ToRect(DeviceRect(*screen, screen->geometry()));
    info->rcWork = ToRect(DeviceRect(*screen, screen->availableGeometry()));
    info->primary = screen == QGuiApplication::primaryScreen();
    info->name = FromQt(screen->name());
    info->model = FromQt((screen->manufacturer() + ' ' + screen->model()).trimmed());
    return true;
}

}  // namespace qm
