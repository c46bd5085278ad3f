// The connection to the display, the message loop, and the order in which waiting things are
// handled: posted messages, kept input, timers, paints.
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <exception>
#include <mutex>
#include <set>

#include "platform/base/string_table.h"
#include "platform/failures.h"
#include "platform/front.h"
#include "platform/message_depth.h"
#include "platform/qt/layer.h"
#include "platform/test_waiting.h"

namespace qm {
namespace {

struct Posted {
    HWND window;
    unsigned message = 0;
    uintptr_t wParam = 0;
    intptr_t lParam = 0;
    std::function<void()> call = {};  // in place of a message
};
struct Kept {
    QPointer<QWindow> window;
    QEvent::Type type;
    std::function<std::unique_ptr<QEvent>()> make;
};
struct Timer {
    HWND window;
    uintptr_t id;
};

void Pump();
void OnTimer(int timer);

QApplication* gOwnApplication = nullptr;

// Receives the wake-up calls and timers of the layer, and sees all input before any window.
class Heart : public QObject {
 public:
    bool event(QEvent* event) override {
        if (event->type() != QEvent::User) return QObject::event(event);
        Pump();
        return true;
    }
    void timerEvent(QTimerEvent* event) override { OnTimer(event->timerId()); }
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() == QEvent::ShortcutOverride && IsPolling()) {
            // A shortcut of Qt would act at once; as a plain key it waits with the others.
            event->accept();
            return true;
        }
        // The person logs out. Qt would ask all windows, and give up when one waits for an answer;
        // who ends the program by a signal keeps the work as well.
        if (event->type() == QEvent::Quit && gOwnApplication) {
            std::raise(SIGTERM);
            return true;
        }
        return receiver->isWindowType() &&
               FilterWindowInput(static_cast<QWindow*>(receiver), event);
    }
};

constexpr std::chrono::seconds kTestPatience{20};

std::atomic<Heart*> gHeart = nullptr;
std::atomic<bool> gAwake = false;  // a wake-up call is on its way
std::mutex gPostLock;
std::deque<Posted> gPosted;

std::deque<Kept> gKept;
const QEvent* gReplayed = nullptr;
std::map<int, Timer> gTimers;
std::set<int> gLateTimers;
bool gPolling = false;
bool gWakeAfterPolling = false;
std::atomic<bool> gQuit = false;
std::atomic<int> gQuitCode = 0;
QPointer<QWindow> gMouseWindow;  // that had the last event of the mouse or a drag
QPointer<QWindow> gFrontWindow;  // that had the keyboard last
Qt::MouseButtons gButtons;
Qt::KeyboardModifiers gModifiers;
std::set<int> gKeys;

// Each question about the mouse or the keys wakes the display, and another thread of ours for the
// answer. Windows ask with timers, many times a second, where the last answers hold until something
// comes from the display.
struct LastAnswers {
    std::optional<QPoint> cursor;
    std::optional<Qt::KeyboardModifiers> modifiers;
};
LastAnswers gAnswers;
bool gIsQuiet = false;  // a timer's message is handled, and nothing has come meanwhile

template <class Answer>
Answer AskDisplay(std::optional<Answer>& last, Answer (*ask)()) {
    if (!last || !gIsQuiet) last = ask();
    return *last;
}

// Copies of a mouse event share their position with all later ones, so it is made anew.
std::function<std::unique_ptr<QEvent>()> Recipe(const QEvent& event) {
    switch (event.type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove: {
            const auto& mouse = static_cast<const QMouseEvent&>(event);
            return [type = mouse.type(), local = mouse.position(), scene = mouse.scenePosition(),
                    global = mouse.globalPosition(), button = mouse.button(),
                    buttons = mouse.buttons(), modifiers = mouse.modifiers(),
                    time = mouse.timestamp()]() -> std::unique_ptr<QEvent> {
                auto copy = std::make_unique<QMouseEvent>(type, local, scene, global, button,
                                                          buttons, modifiers);
                copy->setTimestamp(time);
                return copy;
            };
        }
        case QEvent::Wheel: {
            const auto& wheel = static_cast<const QWheelEvent&>(event);
            return [local = wheel.position(), global = wheel.globalPosition(),
                    pixels = wheel.pixelDelta(), angle = wheel.angleDelta(),
                    buttons = wheel.buttons(), modifiers = wheel.modifiers(),
                    phase = wheel.phase()]() -> std::unique_ptr<QEvent> {
                return std::make_unique<QWheelEvent>(local, global, pixels, angle, buttons,
                                                     modifiers, phase, false);
            };
        }
        default: {
            const std::shared_ptr<QEvent> copy(event.clone());
            return [copy] { return std::unique_ptr<QEvent>(copy->clone()); };
        }
    }
}

void Replay(const Kept& kept) {
    if (!kept.window) return;
    const std::unique_ptr<QEvent> event = kept.make();
    gReplayed = event.get();
    QCoreApplication::sendEvent(kept.window, event.get());
    gReplayed = nullptr;
}

void ReplayKept() {
    for (size_t count = gKept.size(); count > 0 && !gKept.empty(); --count) {
        const Kept kept = std::move(gKept.front());
        gKept.pop_front();
        Replay(kept);
    }
}

// Without memory even a message about that may fail.
void RunPosted(const std::function<void()>& call) {
    const Delivery delivery;
    try {
        call();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "A posted call failed: %s\n", error.what());
    }
}

void SendPosted() {
    size_t count = 0;
    {
        const std::lock_guard guard(gPostLock);
        count = gPosted.size();
    }
    // One at a time: a nested loop handles the rest.
    for (; count > 0; --count) {
        Posted posted;
        {
            const std::lock_guard guard(gPostLock);
            if (gPosted.empty()) return;
            posted = std::move(gPosted.front());
            gPosted.pop_front();
        }
        if (posted.call) {
            RunPosted(posted.call);
        } else {
            Deliver(posted.window, posted.message, posted.wParam, posted.lParam);
        }
    }
}

void Post(Posted posted) {
    {
        const std::lock_guard guard(gPostLock);
        gPosted.push_back(std::move(posted));
    }
    WakeLoop();
}

FailureHandler gFailureHandler = nullptr;

// Not what follows the focus, which the message itself would take away and bring back.
bool IsFromPerson(unsigned message, uintptr_t wParam) {
    switch (message) {
        case WM_COMMAND:
            return HIWORD(wParam) == BN_CLICKED || HIWORD(wParam) == CBN_SELCHANGE;
        case WM_CLOSE:
        case WM_KEYDOWN:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP:
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDOWN:
        case WM_RBUTTONUP:
            return true;
        default:
            return false;
    }
}

std::function<void()> TellFailure(std::exception_ptr problem) {
    return [problem = std::move(problem)] {
        try {
            std::rethrow_exception(problem);
        } catch (const std::exception& error) {
            gFailureHandler(error);
        }
    };
}

void Pump() {
    gAwake = false;
    if (gPolling) {
        gWakeAfterPolling = true;
    } else {
        SendPosted();
        ReplayKept();
        const std::set<int> late = std::move(gLateTimers);
        gLateTimers.clear();
        for (int timer : late) OnTimer(timer);
    }
    SendPaints();
    FlushDrawing();
    bool more = !gKept.empty();
    {
        const std::lock_guard guard(gPostLock);
        more = more || !gPosted.empty();
    }
    if (more && !gPolling) WakeLoop();
}

auto FindTimer(HWND window, uintptr_t id) {
    return std::find_if(gTimers.begin(), gTimers.end(), [&](const auto& entry) {
        return entry.second.window == window && entry.second.id == id;
    });
}

void OnTimer(int timer) {
    if (gPolling) {
        gLateTimers.insert(timer);
        gWakeAfterPolling = true;
        return;
    }
    const auto found = gTimers.find(timer);
    if (found == gTimers.end()) return;
    const Timer known = found->second;
    // While something is dragged, the mouse also counts outside of our windows.
    const bool wasQuiet = std::exchange(gIsQuiet, gButtons == Qt::NoButton);
    Deliver(known.window, WM_TIMER, known.id);
    gIsQuiet = wasQuiet;
}

// When the display is gone, as after a log-out, Qt ends the process from inside of its functions.
// Windows and threads are still at work then, so nothing may be torn down below them.
bool gIsInQt = false;
void LeaveWithoutDisplay() {
    if (gIsInQt) _exit(1);
}
template <class Work>
void LetQtWork(const Work& work) {
    const bool wasInQt = std::exchange(gIsInQt, true);
    work();
    gIsInQt = wasInQt;
}

// Takes in new input without acting on it; paints run.
void Poll() {
    if (!gHeart || gPolling) return;
    FlushDrawing();
    gPolling = true;
    LetQtWork([] { QCoreApplication::processEvents(); });
    gPolling = false;
    if (gWakeAfterPolling || !gKept.empty()) {
        gWakeAfterPolling = false;
        WakeLoop();
    }
}

void Keep(QWindow* window, const QEvent& event) {
    // Of several moves in a row the last one tells all.
    if (event.type() == QEvent::MouseMove && !gKept.empty() && gKept.back().window == window &&
        gKept.back().type == QEvent::MouseMove) {
        gKept.pop_back();
    }
    // Qt sends the press of a double click, too, with a mark for its own windows that copies lack.
    if (event.type() == QEvent::MouseButtonDblClick && !gKept.empty() &&
        gKept.back().window == window && gKept.back().type == QEvent::MouseButtonPress) {
        gKept.pop_back();
    }
    gKept.push_back({window, event.type(), Recipe(event)});
}

void FollowState(const QEvent& event) {
    if (event.type() != QEvent::Close) {
        gModifiers = static_cast<const QInputEvent&>(event).modifiers();
    }
    switch (event.type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseMove:
            gButtons = static_cast<const QMouseEvent&>(event).buttons();
            break;
        case QEvent::KeyPress:
            gKeys.insert(VirtualKeyOf(static_cast<const QKeyEvent&>(event)));
            break;
        case QEvent::KeyRelease:
            if (!static_cast<const QKeyEvent&>(event).isAutoRepeat()) {
                gKeys.erase(VirtualKeyOf(static_cast<const QKeyEvent&>(event)));
            }
            break;
        default:
            break;
    }
}

// People who double-click on everything mean neither what a dialog has covered nor the list that
// has just opened: the second click counts only where the first one went.
bool IsStrayClick(const QWindow* window, const QEvent& event) {
    static struct {
        QPointer<const QWindow> window;
        QPointer<const QWidget> popup;
        QPoint place;
        quint64 time;  // ms; 0: none yet, or unknown
    } first{};
    static bool isStray = false;  // until the button is released
    if (event.type() == QEvent::MouseButtonRelease) return std::exchange(isStray, false);
    if (event.type() != QEvent::MouseButtonPress && event.type() != QEvent::MouseButtonDblClick) {
        return false;
    }
    const auto& click = static_cast<const QMouseEvent&>(event);
    const QPoint place = click.globalPosition().toPoint();
    const QWidget* const popup = QApplication::activePopupWidget();
    const QStyleHints* const hints = QGuiApplication::styleHints();
    const bool isSecond =
        first.time != 0 &&
        click.timestamp() - first.time < quint64(hints->mouseDoubleClickInterval()) &&
        (place - first.place).manhattanLength() < hints->mouseDoubleClickDistance();
    isStray = isSecond && (window != first.window || popup != first.popup);
    // Whoever has only closed a list clicks again at once.
    const bool closesPopup = popup && !popup->geometry().contains(place);
    if (!isStray) first = {window, popup, place, closesPopup ? 0 : click.timestamp()};
    return isStray;
}

Window* TopLevelOf(const QWindow* window) {
    for (HWND handle : Windows().All()) {
        Window* found = Find(handle);
        if (found->topLevel && found->widget->windowHandle() == window) return found;
    }
    return nullptr;
}

// A splash screen doesn't.
bool TakesInput(const Window& window) {
    return window.topLevel && !window.inputDisabled && window.widget->isVisible() &&
           !window.widget->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus);
}

// The enabled window that holds back the input of this one.
HWND BlockerOf(HWND disabled) {
    HWND blocker;
    for (HWND handle : Windows().All()) {
        const Window* window = Find(handle);
        if (TakesInput(*window) && (!blocker || window->parent == disabled)) blocker = handle;
    }
    return blocker;
}

// Disabled windows show their pictures to the tools: a mouse hook sees the events, nobody else.
void OfferToTools(QWindow* window, QEvent* event) {
    std::optional<MSG> message = MessageOf(window, event);
    if (!message || message->message < WM_MOUSEMOVE || message->message > WM_RBUTTONDBLCLK) return;
    message->message = message->message - WM_MOUSEMOVE + WM_NCMOUSEMOVE;
    message->lParam = MakePointParam(message->pt);
    RunHooks(WH_MOUSE, HC_ACTION, *message);
}

// Qt counts in whole device pixels, so that pictures stay sharp. What the desktop's scale has
// beyond a whole number goes into its dots per inch: texts follow them by themselves, controls and
// icons through `UnitSize`. Two variables would give Qt a broken scale past all rounding.
class WholeScale {
 public:
    WholeScale() {
        QGuiApplication::setHighDpiScaleFactorRoundingPolicy(
            Qt::HighDpiScaleFactorRoundingPolicy::Floor);
        double dotsPerInch = qEnvironmentVariableIntValue(kDotsPerInch);
        for (const char* name : {"QT_SCALE_FACTOR", "QT_SCREEN_SCALE_FACTORS"}) {
            const double factor = LargestFactor(qgetenv(name));
            if (factor == std::floor(factor)) continue;
            Set(name, {});
            dotsPerInch = (dotsPerInch > 0 ? dotsPerInch : 96) * factor;
        }
        if (!m_old.empty()) Set(kDotsPerInch, QByteArray::number(qRound(dotsPerInch)));
    }
    // Programs that are started later have their own way with the scale.
    ~WholeScale() {
        for (const auto& [name, value] : m_old) Write(name, value);
    }
    WholeScale(const WholeScale&) = delete;
    WholeScale& operator=(const WholeScale&) = delete;

 private:
    static constexpr const char* kDotsPerInch = "QT_FONT_DPI";

    // "1.5", "1.5;1" or "DP-1=1.5;DP-2=1"; 0 for none.
    static double LargestFactor(const QByteArray& text) {
        double largest = 0;
        for (const QByteArray& part : text.split(';')) {
            largest = std::max(largest, part.mid(part.indexOf('=') + 1).toDouble());
        }
        return largest;
    }
    static void Write(const char* name, const QByteArray& value) {
        value.isNull() ? qunsetenv(name) : qputenv(name, value);
    }
    void Set(const char* name, const QByteArray& value) {
        m_old.emplace_back(name, qgetenv(name));
        Write(name, value);
    }
    std::vector<std::pair<const char*, QByteArray>> m_old;
};

void ShowProgramIcon() {
    QGuiApplication::setDesktopFileName("quillomere");  // by which Wayland desktops find it
    QIcon icon;
    for (const QFileInfo& file :
         QDir(ToQt(ResourceFolder()) + "/desktop").entryInfoList({"quillomere-*.png"})) {
        icon.addFile(file.filePath());
    }
    QApplication::setWindowIcon(icon);
}

void FollowFocus(QObject* context) {
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, context, [](QWindow* window) {
        if (window) gFrontWindow = window;
    });
}

void LoadQtTexts() {
    auto* translator = new QTranslator(qApp);
    if (translator->load("qtbase_" + ToQt(CurrentLanguage()),
                         QLibraryInfo::path(QLibraryInfo::TranslationsPath))) {
        QCoreApplication::installTranslator(translator);
    }
}

}  // namespace

bool HasDisplay() {
    return QCoreApplication::instance() ||
           (qEnvironmentVariableIsSet("QT_QPA_PLATFORM") ? IsChosenDisplayThere()
                                                         : !ReachableDisplays().isEmpty());
}

bool StartWindows() {
    if (gHeart) return true;
    if (!QCoreApplication::instance()) {
        if (!HasDisplay()) {
            std::fputs("There is no display to open windows on.\n", stderr);
            return false;
        }
        if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
            qputenv("QT_QPA_PLATFORM", ReachableDisplays());
        const WholeScale scale;
        static int count = 1;
        static char name[] = "quillomere";
        static char* arguments[] = {name, nullptr};
        gOwnApplication = new QApplication(count, arguments);
        std::atexit(LeaveWithoutDisplay);
        // It takes over the person's language, decimal commas too. Numbers in files have points.
        std::setlocale(LC_NUMERIC, "C");
        QApplication::setQuitOnLastWindowClosed(false);
        ShowProgramIcon();
    }
    if (!qobject_cast<QApplication*>(QCoreApplication::instance())) return false;
    LoadQtTexts();
    gHeart = new Heart;
    WatchDesktop(gHeart);
    FollowFocus(gHeart);
    qApp->installEventFilter(gHeart);
    return true;
}

void StopWindows() {
    if (!gHeart) return;
    for (HWND window : TopLevelWindows()) DestroyWindow(window);
    DeleteTrash();
    gKept.clear();
    gTimers.clear();
    delete gHeart.exchange(nullptr);
    delete gOwnApplication;
    gOwnApplication = nullptr;
}

void WakeLoop() {
    Heart* const heart = gHeart;
    if (heart && !gAwake.exchange(true)) {
        QCoreApplication::postEvent(heart, new QEvent(QEvent::User), Qt::LowEventPriority);
    }
}

void InstallFailureHandler(FailureHandler handler) { gFailureHandler = handler; }

intptr_t Deliver(HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    const Delivery delivery;
    try {
        return SendMessage(window, message, wParam, lParam);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "A window procedure failed (message %u): %s\n", message, error.what());
        if (gFailureHandler && IsFromPerson(message, wParam))
            PostCall(TellFailure(std::current_exception()));
    } catch (...) {
        std::fprintf(stderr, "A window procedure failed (message %u).\n", message);
    }
    return 0;
}

bool PostMessage(HWND window, unsigned message, uintptr_t wParam, intptr_t lParam) {
    if (!window || !gHeart) return false;
    Post({window, message, wParam, lParam});
    return true;
}

void PostCall(std::function<void()> call) {
    if (gHeart) Post({.window = {}, .call = std::move(call)});
}

bool RunMessageLoop(const bool& done) {
    if (!StartWindows()) return false;
    if (!done && !gQuit) RunModalTest();
    const QDeadlineTimer patience(kTestPatience);
    // A dialog that is opened from a paint during polling still needs its input.
    const bool wasPolling = std::exchange(gPolling, false);
    while (!done && !gQuit) {
        DeleteTrash();
        if (Delivery::Running() == 0) {
            // Without QApplication::exec Qt leaves its own deferred deletions to us.
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
        if (!Test().active) {
            LetQtWork([] { QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents); });
            continue;
        }
        QCoreApplication::processEvents();
        QThread::usleep(200);
        if (patience.hasExpired()) {
            std::fputs("A test left a dialog or loop waiting for a person.\n", stderr);
            std::exit(1);
        }
    }
    gPolling = wasPolling;
    return done;
}

bool IsInsideOtherMessage() { return Delivery::Running() > 1; }

void PostQuitMessage(int code) {
    gQuitCode = code;
    gQuit = true;
    WakeLoop();
    PostCall([] {
        while (QWidget* const menu = QApplication::activePopupWidget()) {
            if (!menu->close()) break;
        }
        QDrag::cancel();
    });
}

bool IsQuitting() { return gQuit; }

int TakeQuit() {
    gQuit = false;
    return gQuitCode.exchange(0);
}

void TakeMessages(const std::function<Take(const MSG&)>& choose) {
    Poll();
    for (size_t i = 0; i < gKept.size();) {
        if (!gKept[i].window) {
            gKept.erase(gKept.begin() + i);
            continue;
        }
        const std::optional<MSG> message = MessageOf(gKept[i].window, gKept[i].make().get());
        const Take take = message ? choose(*message) : Take::Keep;
        if (take == Take::Keep || i >= gKept.size()) {
            ++i;
            continue;
        }
        const Kept kept = std::move(gKept[i]);
        gKept.erase(gKept.begin() + i);
        if (take == Take::Dispatch) Replay(kept);
    }
}

HWND MouseWindow() {
    const Window* const window = gMouseWindow ? TopLevelOf(gMouseWindow) : nullptr;
    return window ? window->handle : HWND();
}

HWND GetFrontWindow() {
    const Window* const last = gFrontWindow ? TopLevelOf(gFrontWindow) : nullptr;
    return last && TakesInput(*last) ? last->handle : BlockerOf(last ? last->handle : HWND());
}

HWND GetAskingWindow(HWND owner) {
    const Window* const window = Find(GetTopWindow(owner));
    if (window && TakesInput(*window)) return owner;
    const HWND front = GetFrontWindow();
    return front ? front : owner;
}

HeldBackWindows::HeldBackWindows(HWND except) : m_windows(TopLevelWindows()) {
    // What something else holds back stays so afterwards.
    std::erase_if(m_windows,
                  [except](HWND window) { return window == except || !IsWindowEnabled(window); });
    for (const HWND window : m_windows) EnableWindow(window, false);
}

HeldBackWindows::~HeldBackWindows() {
    for (const HWND window : m_windows) EnableWindow(window, true);
}

void BringProgramToFront(std::function<void()> done) {
    Heart* const heart = gHeart;
    if (!heart) return;
    // Qt's own queue goes on during long work; posted calls wait for its end.
    const auto come = [done = std::move(done)] {
        const Delivery delivery;
        for (const HWND handle : TopLevelWindows()) {
            QWidget* const widget = WidgetOf(handle);
            if (widget->isVisible() && widget->isMinimized())
                widget->setWindowState(widget->windowState() & ~Qt::WindowMinimized);
        }
        QWidget* const dialog = OpenQtDialog();
        if (QWidget* const front = dialog ? dialog : WidgetOf(GetFrontWindow())) {
            front->raise();
            front->activateWindow();
        }
        done();
    };
    QMetaObject::invokeMethod(heart, come, Qt::QueuedConnection);
}

bool FilterWindowInput(QWindow* window, QEvent* event) {
    gIsQuiet = false;
    gAnswers = {};
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::Close:
        case QEvent::DragEnter:
        case QEvent::DragMove:
        case QEvent::Drop:
            break;
        default:
            return false;
    }
    const bool isDrop = event->type() == QEvent::DragEnter || event->type() == QEvent::DragMove ||
                        event->type() == QEvent::Drop;
    if (isDrop || event->isSinglePointEvent()) gMouseWindow = window;
    if (event != gReplayed && !isDrop) {
        FollowState(*event);
        if (IsStrayClick(window, *event)) return true;
        if (gPolling || !gKept.empty()) {
            Keep(window, *event);
            if (event->type() == QEvent::Close) event->ignore();
            WakeLoop();
            return true;
        }
    }
    if (QApplication::activePopupWidget()) return false;
    const Window* top = TopLevelOf(window);
    if (!top || !top->inputDisabled) return false;
    if (event->type() == QEvent::Close || isDrop) {
        event->ignore();
        return true;
    }
    const Delivery delivery;
    OfferToTools(window, event);
    return true;
}

void ActivateBlocker(HWND disabled) {
    // Later, when the desktop has finished activating the disabled one.
    QTimer::singleShot(0, gHeart.load(), [disabled] {
        const Window* window = Find(disabled);
        if (!window || !window->inputDisabled) return;
        if (QWidget* dialog = OpenQtDialog()) {
            dialog->activateWindow();
        } else {
            SetActiveWindow(BlockerOf(disabled));
        }
    });
}

bool IsPolling() { return gPolling; }

void SyncDisplay() {
    if (!gHeart || gPolling) return;
    gPolling = true;
    LetQtWork([] { QGuiApplication::sync(); });
    gPolling = false;
    WakeLoop();
}

void ReleaseButtons() {
    gButtons = Qt::NoButton;
    gKeys.clear();
}

POINT GetCursorPos() {
    if (const auto& fake = Test().cursor) return {fake->x(), fake->y()};
    if (!qApp) return {};
    const QPoint point = ToDevice(AskDisplay<QPoint>(gAnswers.cursor, QCursor::pos));
    return {point.x(), point.y()};
}

bool IsKeyDown(int virtualKey) {
    TestState& test = Test();
    if (test.scripted) {
        Poll();
        if (!test.script.empty()) {
            const test::Input input = test.script.front();
            if (test.script.size() > 1) test.script.erase(test.script.begin());
            test.cursor = QPoint(input.cursor.x, input.cursor.y);
            test.keys = input.keys;
        }
    }
    if (std::find(test.keys.begin(), test.keys.end(), virtualKey) != test.keys.end()) return true;
    if (test.scripted || !gHeart) return false;
    if (gQuit) return false;  // ends the loops that wait for the mouse

    const auto modifiers = [&] {
        return test.active
                   ? gModifiers
                   : AskDisplay(gAnswers.modifiers, QGuiApplication::queryKeyboardModifiers);
    };
    switch (virtualKey) {
        case VK_SHIFT:
            return modifiers().testFlag(Qt::ShiftModifier);
        case VK_CONTROL:
            return modifiers().testFlag(Qt::ControlModifier);
        case VK_ALT:
            return modifiers().testFlag(Qt::AltModifier);
        default:
            break;
    }
    const size_t waiting = gKept.size();
    Poll();
    const Qt::MouseButton button = virtualKey == VK_LBUTTON   ? Qt::LeftButton
                                   : virtualKey == VK_RBUTTON ? Qt::RightButton
                                   : virtualKey == VK_MBUTTON ? Qt::MiddleButton
                                                              : Qt::NoButton;
    if (button == Qt::NoButton) return gKeys.contains(virtualKey);
    const bool isDown = gButtons.testFlag(button);
    // A loop that waits for the button would otherwise keep a whole core busy.
    if (isDown && gKept.size() == waiting) QThread::msleep(1);
    return isDown;
}

uintptr_t SetTimer(HWND window, uintptr_t id, unsigned milliseconds) {
    if (!Find(window) || !gHeart) return 0;
    KillTimer(window, id);
    const int timer = gHeart.load()->startTimer(static_cast<int>(std::max(1U, milliseconds)));
    gTimers[timer] = {window, id};
    return id;
}

bool test::IsTimerRunning(HWND window, uintptr_t id) {
    return FindTimer(window, id) != gTimers.end();
}

bool KillTimer(HWND window, uintptr_t id) {
    const auto found = FindTimer(window, id);
    if (found == gTimers.end()) return false;
    if (gHeart) gHeart.load()->killTimer(found->first);
    gLateTimers.erase(found->first);
    gTimers.erase(found);
    return true;
}

void KillTimersOf(HWND window) {
    std::vector<uintptr_t> ids;
    for (const auto& [timer, known] : gTimers) {
        if (known.window == window) ids.push_back(known.id);
    }
    for (uintptr_t id : ids) KillTimer(window, id);
}

}  // namespace qm
