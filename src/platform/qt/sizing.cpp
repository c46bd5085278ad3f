// What a person or the desktop does to top-level windows: sizing them by their frame, changing
// screens and volumes. The desktop sizes first and tells afterwards; a size that the program
// doesn't accept is put right when the person lets go.
#include <fcntl.h>
#include <unistd.h>

#include <chrono>

#include "platform/qt/layer.h"

namespace qm {
namespace {

constexpr std::chrono::milliseconds kQuiet{250};  // without a change: the person has let go

struct Change {
    RECT last = {};    // before the change
    RECT wanted = {};  // as the program has corrected it
    bool isSized = false;
    bool isCorrected = false;
    std::unique_ptr<QTimer> timer;
};
std::map<HWND, Change>& Changes() {
    static auto& changes = *new std::map<HWND, Change>;
    return changes;
}

void End(HWND handle) {
    const auto found = Changes().find(handle);
    if (found == Changes().end()) return;
    const bool isCorrected = found->second.isCorrected;
    const RECT wanted = found->second.wanted;
    // The timer is running this call.
    found->second.timer.release()->deleteLater();
    Changes().erase(found);
    if (isCorrected && !IsZoomed(handle)) {
        MoveWindow(handle, wanted.left, wanted.top, wanted.right - wanted.left,
                   wanted.bottom - wanted.top);
    }
    Deliver(handle, WM_EXITSIZEMOVE);
}

int DraggedEdge(const RECT& old, const RECT& now) {
    const int side = now.left != old.left ? WMSZ_LEFT : now.right != old.right ? WMSZ_RIGHT : 0;
    return side + (now.top != old.top ? WMSZ_TOP : now.bottom != old.bottom ? WMSZ_BOTTOM : 0);
}

void TellAll(unsigned message, uintptr_t wParam = 0) {
    for (HWND window : TopLevelWindows()) PostMessage(window, message, wParam);
}

}  // namespace

void OnDesktopChange(HWND handle, bool isSize, const RECT& old) {
    Change& change = Changes()[handle];
    if (!change.timer) {
        change.timer = std::make_unique<QTimer>();
        change.timer->setSingleShot(true);
        QObject::connect(change.timer.get(), &QTimer::timeout, [handle] { End(handle); });
        change.last = old;
    }
    change.timer->start(kQuiet);
    // A window that was restored hears of its size first, and then of its place.
    change.isSized |= isSize;
    RECT now;
    if (!change.isSized || IsZoomed(handle) || !GetWindowRect(handle, &now)) return;
    const int edge = DraggedEdge(change.last, now);
    const RECT proposed = now;
    Deliver(handle, WM_SIZING, static_cast<uintptr_t>(edge), reinterpret_cast<intptr_t>(&now));
    const auto found = Changes().find(handle);  // the window may be gone
    if (found == Changes().end()) return;
    found->second.isCorrected = now != proposed;
    found->second.wanted = now;
}

void ForgetDesktopChange(HWND handle) { Changes().erase(handle); }

void WatchDesktop(QObject* context) {
    const auto tellScreens = [] { TellAll(WM_DISPLAYCHANGE); };
    const auto watchScreen = [=](QScreen* screen) {
        QObject::connect(screen, &QScreen::availableGeometryChanged, context, tellScreens);
    };
    for (QScreen* screen : QGuiApplication::screens()) watchScreen(screen);
    QObject::connect(qApp, &QGuiApplication::screenAdded, context, [=](QScreen* screen) {
        watchScreen(screen);
        tellScreens();
    });
    QObject::connect(qApp, &QGuiApplication::screenRemoved, context, tellScreens);

    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, context,
                     [](Qt::ApplicationState state) {
                         const bool isActive = state == Qt::ApplicationActive;
                         // The release of a key that is held now will go to another program.
                         if (!isActive) ReleaseButtons();
                         TellAll(WM_ACTIVATEAPP, isActive);
                     });

    // The kernel marks this file when a volume comes or goes.
    const int mounts = open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
    if (mounts < 0) return;
    auto* notifier = new QSocketNotifier(mounts, QSocketNotifier::Exception, context);
    QObject::connect(notifier, &QSocketNotifier::activated, context, [mounts] {
        char buffer[4096];
        lseek(mounts, 0, SEEK_SET);
        while (read(mounts, buffer, sizeof(buffer)) > 0) {
        }
        TellAll(WM_DEVICECHANGE);
    });
    QObject::connect(context, &QObject::destroyed, [mounts] { close(mounts); });
}

}  // namespace qm
