// Sounds, documents and monitors.
#include <spawn.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <set>
#include <thread>

#include "platform/base/files.h"
#include "platform/qt/layer.h"
#include "platform/services.h"

namespace qm {
namespace {

// The desktop's own opener may stay for as long as the reader is open, so a thread waits for it.
bool StartOpener(QByteArray document, std::function<void()> failed) {
    QByteArray program = QFile::encodeName(QStandardPaths::findExecutable("xdg-open"));
    if (program.isEmpty()) return false;
    // Ctrl+C in a terminal must end this program alone.
    posix_spawnattr_t ownSession;
    posix_spawnattr_init(&ownSession);
    posix_spawnattr_setflags(&ownSession, POSIX_SPAWN_SETSID);
    char* const arguments[] = {program.data(), document.data(), nullptr};
    pid_t opener = 0;
    const int error =
        posix_spawn(&opener, program.constData(), nullptr, &ownSession, arguments, environ);
    posix_spawnattr_destroy(&ownSession);
    if (error != 0) return false;
    std::thread([opener, failed = std::move(failed)] {
        // A reader that was open for a while has shown the document.
        constexpr std::chrono::seconds kSoon{20};
        const auto start = std::chrono::steady_clock::now();
        int status = 0;
        while (waitpid(opener, &status, 0) < 0 && errno == EINTR) continue;
        if (status != 0 && failed && std::chrono::steady_clock::now() - start < kSoon)
            PostCall(failed);
    }).detach();
    return true;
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

// Null on other desktops.
xcb_connection_t* XServer() {
    const auto* const x11 =
        qApp ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return x11 ? x11->connection() : nullptr;
}

// The number that the X server has for a name; XCB_ATOM_NONE when nobody has used it yet.
xcb_atom_t AtomOf(xcb_connection_t* server, const std::string& name) {
    xcb_intern_atom_reply_t* const reply = xcb_intern_atom_reply(
        server, xcb_intern_atom(server, true, static_cast<uint16_t>(name.size()), name.c_str()),
        nullptr);
    const xcb_atom_t atom = reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
    std::free(reply);
    return atom;
}

// A property of the X server's first screen.
std::vector<uint8_t> ReadRootProperty(xcb_connection_t* server, const std::string& name) {
    const auto free = [](void* reply) { std::free(reply); };
    const xcb_atom_t atom = AtomOf(server, name);
    const xcb_screen_iterator_t screen = xcb_setup_roots_iterator(xcb_get_setup(server));
    if (atom == XCB_ATOM_NONE || screen.rem == 0) return {};
    constexpr uint32_t kMostWords = 4 << 20;
    const auto value = std::unique_ptr<xcb_get_property_reply_t, decltype(free)>(
        xcb_get_property_reply(server,
                               xcb_get_property(server, false, screen.data->root, atom,
                                                XCB_GET_PROPERTY_TYPE_ANY, 0, kMostWords),
                               nullptr),
        free);
    if (!value || value->format != 8) return {};
    const auto* const bytes = static_cast<const uint8_t*>(xcb_get_property_value(value.get()));
    return {bytes, bytes + xcb_get_property_value_length(value.get())};
}

// What the X server calls the keys that are down, with capital letters. Each key has a name for
// every layout and level that it is on.
std::set<uint32_t> ReadHeldKeys(xcb_connection_t* server) {
    const auto free = [](void* reply) { std::free(reply); };
    const xcb_setup_t* const setup = xcb_get_setup(server);
    const int first = setup->min_keycode, count = setup->max_keycode - first + 1;
    const auto keymap = std::unique_ptr<xcb_query_keymap_reply_t, decltype(free)>(
        xcb_query_keymap_reply(server, xcb_query_keymap(server), nullptr), free);
    const auto mapping = std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(free)>(
        xcb_get_keyboard_mapping_reply(
            server,
            xcb_get_keyboard_mapping(server, static_cast<xcb_keycode_t>(first),
                                     static_cast<uint8_t>(count)),
            nullptr),
        free);
    std::set<uint32_t> held;
    if (!keymap || !mapping) return held;
    const xcb_keysym_t* const names = xcb_get_keyboard_mapping_keysyms(mapping.get());
    for (int key = 0; key < count; ++key) {
        const int code = first + key;
        if (!(keymap->keys[code / 8] >> code % 8 & 1)) continue;
        for (int i = 0; i < mapping->keysyms_per_keycode; ++i) {
            const xcb_keysym_t name = names[key * mapping->keysyms_per_keycode + i];
            held.insert(name >= 'a' && name <= 'z' ? name - 'a' + 'A' : name);
        }
    }
    return held;
}

bool CanReachX11() {
    if (qEnvironmentVariableIsEmpty("DISPLAY")) return false;
    xcb_connection_t* const server = xcb_connect(nullptr, nullptr);
    const bool isReached = xcb_connection_has_error(server) == 0;
    xcb_disconnect(server);
    return isReached;
}

bool CanReachWayland(const QString& name) {
    if (name.isEmpty()) return false;
    const QByteArray path =
        QFile::encodeName(QDir(qEnvironmentVariable("XDG_RUNTIME_DIR")).absoluteFilePath(name));
    sockaddr_un address{AF_UNIX, {}};
    if (path.size() >= qsizetype{sizeof address.sun_path}) return false;
    std::ranges::copy(path, address.sun_path);
    const FileHandle socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    return socket && connect(socket.Descriptor(), reinterpret_cast<const sockaddr*>(&address),
                             sizeof address) == 0;
}

}  // namespace

QByteArray ReachableDisplays() {
    // X11 first, also on Wayland desktops: only there windows know their places.
    QByteArrayList displays;
    if (CanReachX11()) displays << "xcb";
    if (CanReachWayland(qEnvironmentVariable("WAYLAND_DISPLAY"))) displays << "wayland";
    return displays.join(';');
}

bool IsChosenDisplayThere() {
    const QByteArrayList names = qgetenv("QT_QPA_PLATFORM").split(';');
    return std::ranges::any_of(names, [](const QByteArray& name) {
        if (name.startsWith("xcb")) return CanReachX11();
        // The name that Wayland itself takes when none is given.
        return !name.startsWith("wayland") ||
               CanReachWayland(qEnvironmentVariable("WAYLAND_DISPLAY", "wayland-0"));
    });
}

bool AreKeysHeld(std::initializer_list<int> virtualKeys) {
    const std::vector<int>& pressed = Test().keys;
    if (Test().active) {
        return std::ranges::all_of(
            virtualKeys, [&](int key) { return std::ranges::find(pressed, key) != pressed.end(); });
    }
    // The windows may not have begun yet.
    const auto disconnect = [](xcb_connection_t* server) { xcb_disconnect(server); };
    const std::unique_ptr<xcb_connection_t, decltype(disconnect)> server(
        qEnvironmentVariableIsEmpty("DISPLAY") ? nullptr : xcb_connect(nullptr, nullptr));
    if (!server || xcb_connection_has_error(server.get())) return false;
    const std::set<uint32_t> held = ReadHeldKeys(server.get());
    return std::ranges::all_of(virtualKeys, [&held](int key) {
        constexpr uint32_t kShift = 0xFFE1, kControl = 0xFFE3;  // the left ones; the right follow
        if (key == VK_SHIFT) return held.contains(kShift) || held.contains(kShift + 1);
        if (key == VK_CONTROL) return held.contains(kControl) || held.contains(kControl + 1);
        return held.contains(static_cast<uint32_t>(key));
    });
}

void MessageBeep() {
    if (!Test().active && StartWindows()) QApplication::beep();
}

bool OpenDocument(std::string_view pathOrAddress, std::function<void()> failed) {
    const QUrl url = ToUrl(pathOrAddress);
    const bool exists =
        url.isValid() && (!url.isLocalFile() || QFileInfo::exists(url.toLocalFile()));
    bool isOpen = exists && !Test().opensNothing;
    if (Test().active) {
        if (isOpen) Test().opened.emplace_back(pathOrAddress);
    } else if (isOpen) {
        isOpen = StartOpener(url.toEncoded(), failed) ||
                 (StartWindows() && QDesktopServices::openUrl(url));
    }
    if (!isOpen && failed) PostCall(std::move(failed));
    return isOpen;
}

namespace {

// Where there can't be a trash at home, Qt would move files to the folder "files" of wherever the
// program began. Where it can't write the note that goes with a file, it tries for ever: on a full
// disk, in a trash that belongs to another user, and when "-0001.trashinfo" makes the name too
// long.
bool CanGoToTrash(const QFileInfo& file) {
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    const QString disk = QStorageInfo(file.absolutePath()).rootPath();
    const QString home = data + "/Trash", user = QString::number(getuid());
    QDir().mkpath(data);
    for (const QString& folder : {home, home + "/info"}) mkdir(FromQt(folder).c_str(), 0700);
    const QString trashes[] = {home, disk + "/.Trash/" + user, disk + "/.Trash-" + user};
    return std::ranges::all_of(trashes, [&](const QString& trash) {
        if (trash != home && !QFileInfo::exists(trash + "/info")) return true;
        const std::string note = FromQt(trash + "/info/." + file.fileName() + "-try.trashinfo");
        const bool isWritten{OpenFile(note, FileAccess::CreateNew)};
        unlink(note.c_str());
        return isWritten;
    });
}

// Desktops that restore a file expect "Rabatt%2020%25", while Qt 6.4 notes "Rabatt 20%".
void NoteWhereItWas(const QString& path, const QString& inTrash) {
    const QFileInfo moved(inTrash);
    const QString note = moved.path() + "/../info/" + moved.fileName() + ".trashinfo";
    QFile old(note);
    if (!old.open(QIODevice::ReadOnly)) return;
    QByteArrayList lines = old.readAll().split('\n');
    for (QByteArray& line : lines) {
        const QByteArray key = "Path=";
        if (!line.startsWith(key)) continue;
        const QString place = QString::fromUtf8(line.sliced(key.size()));
        // Absolute, or below the top folder of its disk. Newer Qt has written it as it should be.
        if (path.endsWith(place)) line = key + QUrl::toPercentEncoding(place, "/");
    }
    QSaveFile file(note);
    if (file.open(QIODevice::WriteOnly) && file.write(lines.join('\n')) >= 0) file.commit();
}

}  // namespace

bool MoveToTrash(const std::string& path) {
    const QString name = ToQt(path);
    if (FromQt(name) != path) return false;  // bytes that Qt can't name
    if (!Test().active || Test().usesTrashOfDesktop) {
        QString inTrash;
        if (!CanGoToTrash(QFileInfo(name)) || !QFile::moveToTrash(name, &inTrash)) return false;
        NoteWhereItWas(QFileInfo(name).absoluteFilePath(), inTrash);
        return true;
    }
    if (Test().trash.empty()) return false;
    QString place = ToQt(Test().trash) + "/" + QFileInfo(name).fileName();
    while (QFileInfo(place).exists()) place += "_";
    return std::rename(path.c_str(), FromQt(place).c_str()) == 0;
}

std::wstring JoinAccents(const std::wstring& text) {
    return QString::fromStdWString(text).normalized(QString::NormalizationForm_C).toStdWString();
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

bool KeepWindowAbove(HWND handle, HWND other) {
    QWidget* const widget = WidgetOf(handle);
    const QWidget* const below = WidgetOf(other);
    if (!widget || !widget->windowHandle() || !below || !below->windowHandle()) return false;
    // Desktops hear of it when the window is shown.
    const bool isShown = widget->isVisible();
    if (isShown) ShowWindow(handle, SW_HIDE);
    widget->windowHandle()->setTransientParent(below->windowHandle());
    if (isShown) ShowWindow(handle, SW_SHOWNOACTIVATE);
    return true;
}

std::vector<uint8_t> ReadMonitorProfile(HMONITOR monitor) {
    xcb_connection_t* const server = XServer();
    if (!server || !monitor) return {};
    // Desktops number the monitors behind the first one.
    const auto index = monitor.Param() - 1;
    return ReadRootProperty(server,
                            index == 0 ? "_ICC_PROFILE" : "_ICC_PROFILE_" + std::to_string(index));
}

void KeepOutOfTaskBar(const QWidget& window) {
    xcb_connection_t* const server = XServer();
    if (!server) return;  // other desktops know it from the window's owner
    const xcb_screen_iterator_t screen = xcb_setup_roots_iterator(xcb_get_setup(server));
    constexpr uint32_t kAdd = 1, kFromProgram = 1;
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = static_cast<xcb_window_t>(window.winId());
    event.type = AtomOf(server, "_NET_WM_STATE");
    event.data.data32[0] = kAdd;
    event.data.data32[1] = AtomOf(server, "_NET_WM_STATE_SKIP_TASKBAR");
    event.data.data32[2] = AtomOf(server, "_NET_WM_STATE_SKIP_PAGER");
    event.data.data32[3] = kFromProgram;
    if (event.type == XCB_ATOM_NONE || screen.rem == 0) return;
    xcb_send_event(server, false, screen.data->root,
                   XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                   reinterpret_cast<const char*>(&event));
    xcb_flush(server);
}

}  // namespace qm
