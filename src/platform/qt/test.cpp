// Synthetic input and prepared answers.
#include "platform/test.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "platform/qt/dialog_template.h"
#include "platform/qt/layer.h"
#include "platform/test_desktop.h"
#include "platform/test_waiting.h"

namespace qm {

// Plays the person at the desktop. Mouse, wheel and key functions build Qt events and hand them to
// the top-level window, and Qt finds the widget as it does for real input. Answers for menus,
// alerts, files and other questions are laid down beforehand in the one TestState that Test
// returns; it is never destroyed, so it can still be used while the program ends. StartOffscreen
// comes before the rest, and Pump runs the loop between the steps.
TestState& Test() {
    static auto& state = *new TestState;
    return state;
}

void RunModalTest() {
    if (Test().modal.empty()) return;
    const auto act = Test().modal.front();
    // Removed before it runs: a modal window that opens meanwhile gets the next action and not
    // this one again.
    Test().modal.erase(Test().modal.begin());
    QCoreApplication::processEvents();
    const Window* newest = nullptr;
    for (HWND handle : TopLevelWindows()) {
        const Window* window = Find(handle);
        // The action gets the youngest window that is visible and takes input, as told by its
        // serial, or a null handle if there is none.
        if (window->widget->isVisible() && !window->inputDisabled &&
            (!newest || window->serial > newest->serial)) {
            newest = window;
        }
    }
    act(newest ? newest->handle : HWND());
}

namespace test {
namespace {

Qt::MouseButton ButtonOf(int virtualKey) {
    return virtualKey == VK_RBUTTON   ? Qt::RightButton
           : virtualKey == VK_MBUTTON ? Qt::MiddleButton
                                      : Qt::LeftButton;
}

Qt::KeyboardModifiers ModifiersOf(unsigned keys) {
    Qt::KeyboardModifiers modifiers;
    if (keys & MK_SHIFT) modifiers |= Qt::ShiftModifier;
    if (keys & MK_CONTROL) modifiers |= Qt::ControlModifier;
    if (keys & MK_ALT) modifiers |= Qt::AltModifier;
    return modifiers;
}

// Buttons that count as held in mouse and wheel events. Press adds one and Release takes it away;
// Click and DoubleClick set the whole value and leave it empty.
Qt::MouseButtons gHeld;
// Milliseconds, stamped on the mouse events that Send makes, until SetClickTime changes it.
int gClickTime = 0;

// Events go through the window, as those of a real mouse do.
void Send(HWND handle, POINT point, QEvent::Type type, Qt::MouseButton button, unsigned keys = 0) {
    const Window* window = Find(handle);
    if (!window) return;
    QWidget* const widget = window->widget;
    if (!widget->isVisible()) {
        std::fprintf(stderr, "The clicked window %d isn't visible.\n", window->id);
        return;
    }
    POINT screen = point;
    ClientToScreen(handle, &screen);
    // Set before the event goes out, so code that asks for the cursor while handling it gets this
    // point.
    Test().cursor = QPoint(screen.x, screen.y);
    // Aims at the middle of the pixel: at scale 2, pixel 7 becomes 3.75 units.
    const QPointF local = QPointF(point.x + 0.5, point.y + 0.5) / ScaleOf(widget);
    const QPointF inWindow = widget->mapTo(widget->window(), local);
    const QPointF global = widget->window()->geometry().topLeft() + inWindow;
    QMouseEvent event(type, inWindow, inWindow, global, button, gHeld, ModifiersOf(keys));
    event.setTimestamp(gClickTime);
    QCoreApplication::sendEvent(widget->window()->windowHandle(), &event);
    DeleteTrash();
}

POINT MiddleOf(HWND window) {
    RECT client;
    GetClientRect(window, &client);
    // A check box reacts to its mark and text, which may end before its middle.
    const bool atLeft = GetWindowType(window) == WindowType::CheckBox ||
                        GetWindowType(window) == WindowType::RadioButton;
    // At scale 1 a box 100 wide is clicked at 8 and one 10 wide at 5.
    const int x =
        atLeft ? std::min(8 * GetWindowScale(window), client.right / 2) : client.right / 2;
    return {x, client.bottom / 2};
}

// The way back through VirtualKeyOf: each key of the list is tried until one gives this number.
// Function keys are counted on from F1, so VK_F3 becomes Qt::Key_F1 + 2. Letters and digits have
// the same number in both systems and pass unchanged.
int QtKeyOf(int virtualKey) {
    for (int key :
         {Qt::Key_Backspace, Qt::Key_Tab,    Qt::Key_Return, Qt::Key_Shift,  Qt::Key_Control,
          Qt::Key_Alt,       Qt::Key_Escape, Qt::Key_Space,  Qt::Key_PageUp, Qt::Key_PageDown,
          Qt::Key_End,       Qt::Key_Home,   Qt::Key_Left,   Qt::Key_Up,     Qt::Key_Right,
          Qt::Key_Down,      Qt::Key_Insert, Qt::Key_Delete, Qt::Key_Plus,   Qt::Key_Minus,
          Qt::Key_Comma,     Qt::Key_Period}) {
        if (VirtualKeyOf(QKeyEvent(QEvent::KeyPress, key, Qt::NoModifier)) == virtualKey)
            return key;
    }
    if (virtualKey >= VK_F1 && virtualKey <= VK_F12) return Qt::Key_F1 + virtualKey - VK_F1;
    return virtualKey;
}

void SendHalfOfKey(QEvent::Type type, int key, const QString& text = {},
                   Qt::KeyboardModifiers modifiers = {}, bool isRepeated = false) {
    // Keys go to whoever has the keyboard now, and are lost if nobody has. After a press that
    // moved the focus, the release goes to the new place.
    QPointer<QWidget> focus = QApplication::focusWidget();
    if (!focus) return;
    // As from an input method: with a number for the key on the keyboard, but without a time.
    const auto scanCode = static_cast<quint32>(key);
    QKeyEvent event(type, key, modifiers, scanCode, 0, 0, text, isRepeated);
    QCoreApplication::sendEvent(focus->window()->windowHandle(), &event);
    DeleteTrash();
}

void SendKey(int key, const QString& text, Qt::KeyboardModifiers modifiers) {
    SendHalfOfKey(QEvent::KeyPress, key, text, modifiers);
    SendHalfOfKey(QEvent::KeyRelease, key, text, modifiers);
}

void SendCharacter(uint character) {
    const QString text = QString::fromUcs4(reinterpret_cast<const char32_t*>(&character), 1);
    switch (character) {
        case '\n':
            return SendKey(Qt::Key_Return, "\r", {});
        case '\t':
            return SendKey(Qt::Key_Tab, "\t", {});
        case '\b':
            return SendKey(Qt::Key_Backspace, "\b", {});
        case 0x1B:
            return SendKey(Qt::Key_Escape, text, {});
        case 0x7F:
            return SendKey(Qt::Key_Delete, text, {});
        default:
            // Qt names letter keys by their capital: for a the key is A, 0x41, while the text
            // stays a.
            return SendKey(text.toUpper()[0].unicode(), text, {});
    }
}

}  // namespace

void StartOffscreen(int scale) {
    // A person may name a file that describes several monitors (offscreen:configfile=PATH).
    if (!qgetenv("QT_QPA_PLATFORM").startsWith("offscreen:")) {
        // Qt reads these variables when its application starts, so they have to be set before
        // StartWindows.
        qputenv("QT_QPA_PLATFORM", "offscreen");
    }
    if (scale > 1) qputenv("QT_SCALE_FACTOR", QByteArray::number(scale));
    if (!qEnvironmentVariableIsSet("XDG_RUNTIME_DIR")) {
        const std::string folder = "/tmp/quillomere-test-" + std::to_string(getuid());
        // A folder for each user, open to that user alone. One left by an earlier run is used
        // again.
        mkdir(folder.c_str(), 0700);
        qputenv("XDG_RUNTIME_DIR", folder.c_str());
    }
    Test().active = true;
    StartWindows();
}

void UseDarkDesktop(bool isDark) {
    // QPalette works out the other colours from these two, for buttons and for windows. An empty
    // palette brings back the usual one.
    QApplication::setPalette(isDark ? QPalette(QColor(49, 54, 59), QColor(42, 46, 50))
                                    : QPalette());
}

int AddTemplate(const char* text) {
    DialogTemplate added = ParseDialogTemplate(text);
    // Faults are printed, but the template is added all the same.
    for (const std::string& fault : added.faults) std::fprintf(stderr, "%s\n", fault.c_str());
    // Read before the template is moved away.
    const int id = added.id;
    AddDialogTemplate(std::move(added));
    return id;
}

void Click(HWND window) { Click(window, MiddleOf(window)); }

void Click(HWND window, POINT point, int button, unsigned keys) {
    // As with a real mouse, the pointer arrives before the button goes down.
    Move(window, point);
    gHeld = ButtonOf(button);
    Send(window, point, QEvent::MouseButtonPress, ButtonOf(button), keys);
    // Qt counts the button of a release as no longer held, so this is emptied before the event.
    gHeld = {};
    // The press may have destroyed the window.
    if (Find(window)) Send(window, point, QEvent::MouseButtonRelease, ButtonOf(button), keys);
}

void DoubleClick(HWND window, POINT point) {
    // The whole sequence is press, release, double click, release.
    Click(window, point);
    gHeld = Qt::LeftButton;
    Send(window, point, QEvent::MouseButtonDblClick, Qt::LeftButton);
    gHeld = {};
    if (Find(window)) Send(window, point, QEvent::MouseButtonRelease, Qt::LeftButton);
}

// Has no release between the two, and the button stays held until Release is called.
void PressTwice(HWND window, POINT point) {
    Press(window, point);
    Send(window, point, QEvent::MouseButtonDblClick, Qt::LeftButton);
}

void Press(HWND window, POINT point, int button) {
    gHeld |= ButtonOf(button);
    Send(window, point, QEvent::MouseButtonPress, ButtonOf(button));
}

void Move(HWND window, POINT point) { Send(window, point, QEvent::MouseMove, Qt::NoButton); }

void Release(HWND window, POINT point, int button) {
    gHeld &= ~Qt::MouseButtons(ButtonOf(button));
    Send(window, point, QEvent::MouseButtonRelease, ButtonOf(button));
}

void Wheel(HWND handle, POINT point, int notches) {
    const Window* window = Find(handle);
    if (!window || !window->widget->isVisible()) return;
    QWidget* const widget = window->widget;
    const QPointF inWindow =
        widget->mapTo(widget->window(), QPointF(point.x, point.y) / ScaleOf(widget));
    const QPointF global = widget->window()->geometry().topLeft() + inWindow;
    // Qt counts 120 for one notch, so -2 notches give -240.
    QWheelEvent event(inWindow, global, {}, {0, notches * 120}, gHeld, Qt::NoModifier,
                      Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(widget->window()->windowHandle(), &event);
    DeleteTrash();
}

void Type(HWND window, const char* utf8) {
    SetFocus(window);
    // Lets the change of focus finish, so the first key doesn't go to the old control.
    Pump();
    for (const uint character : QString::fromUtf8(utf8).toUcs4()) SendCharacter(character);
}

void Key(HWND window, int virtualKey, unsigned keys) {
    SetFocus(window);
    Pump();
    // Space, digits and letters carry text, unless Control or Alt is held. The numbers between
    // space and 0 are keys such as the arrows: VK_LEFT, 0x25, carries none, while A carries a.
    const bool isText = virtualKey >= VK_SPACE && virtualKey <= 'Z' &&
                        !(virtualKey > VK_SPACE && virtualKey < '0') &&
                        !(keys & (MK_CONTROL | MK_ALT));
    const QString text = isText ? QString(QChar(virtualKey)).toLower() : QString();
    SendKey(QtKeyOf(virtualKey), text, ModifiersOf(keys));
}

// Leaves the key down; ReleaseKey sends the other half.
void HoldKey(HWND window, int virtualKey, bool isRepeated) {
    SetFocus(window);
    Pump();
    SendHalfOfKey(QEvent::KeyPress, QtKeyOf(virtualKey), {}, {}, isRepeated);
}

void PostKey(int virtualKey) {
    QWindow* const window = QGuiApplication::focusWindow();
    if (!window) return;
    // Posted and not sent, so the keys are handled when the loop next runs, also by a modal loop
    // that starts after this call. Qt owns and deletes posted events.
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        QCoreApplication::postEvent(window, new QKeyEvent(type, QtKeyOf(virtualKey), {}));
}

void ReleaseKey(int virtualKey) { SendHalfOfKey(QEvent::KeyRelease, QtKeyOf(virtualKey)); }

void Pump(int milliseconds) {
    const QDeadlineTimer end(milliseconds);
    // What is handled may wake the loop once more.
    for (int round = 0; round < 5 || !end.hasExpired(); ++round) {
        QCoreApplication::processEvents();
        DeleteTrash();
        if (Delivery::Running() == 0) {
            // processEvents can leave such objects waiting. They are deleted here when no message
            // is being delivered, because a procedure still running might use them.
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
        if (milliseconds > 0) QThread::usleep(200);
    }
}

// Tests the condition before the first wait and after each one, and gives up with false after a
// minute.
bool PumpUntil(const std::function<bool()>& isTrue) {
    constexpr int kPatience = 60'000, kInterval = 5;  // ms
    const QDeadlineTimer end(kPatience);
    while (!isTrue()) {
        if (end.hasExpired()) return false;
        Pump(kInterval);
    }
    return true;
}

void ForgetInput() {
    // The one thing that outlives the reset: the platform was started for a test and remains so.
    const bool isActive = Test().active;
    Test() = {};
    Test().active = isActive;
}

void Script(std::vector<Input> inputs) {
    // An empty list ends the scripted input. Keys held down for the script before are forgotten
    // below.
    Test().scripted = !inputs.empty();
    Test().script = std::move(inputs);
    Test().keys.clear();
}

void SetClickTime(int milliseconds) { gClickTime = milliseconds; }

void KeysDown(std::vector<int> keys) { Test().keys = std::move(keys); }

void MoveCursor(POINT screenPoint) { Test().cursor = QPoint(screenPoint.x, screenPoint.y); }

void AnswerMenu(int command) { Test().menus.push_back(command); }
void AnswerAlert(int button, std::function<void()> meanwhile) {
    Test().alerts.emplace_back(button, std::move(meanwhile));
}
void ForgetAlertAnswers() { Test().alerts.clear(); }
void AnswerFile(std::vector<std::string> paths) { Test().files.push_back(std::move(paths)); }
void TypeIntoFileDialog(const char* utf8) { Test().fileKeys = QString::fromUtf8(utf8).toUcs4(); }
void UseTrashOfDesktop() { Test().usesTrashOfDesktop = true; }
void AnswerColor(COLORREF color) { Test().colors.push_back(color); }
void AnswerPrint(PrintAnswer answer) { Test().prints.push_back(std::move(answer)); }
void AnswerDrag(unsigned effect) { Test().dragEffect = effect; }
void UseTrash(const std::string& folder) { Test().trash = folder; }

std::string LastAlert() { return Test().lastAlert; }
TransferData LastDrag() { return Test().drag; }
void OpenNothing() { Test().opensNothing = true; }
// Empties the list, so the next call tells just what was opened since this one.
std::vector<std::string> OpenedDocuments() { return std::exchange(Test().opened, {}); }
void WhenModal(std::function<void(HWND)> act) { Test().modal.push_back(std::move(act)); }

void FireTimer(HWND window, uintptr_t id) { Deliver(window, WM_TIMER, id); }

void FireOwnTimers(HWND control) {
    QWidget* const widget = WidgetOf(control);
    if (!widget) return;
    // The list of timers is a copy, so a handler may start or stop some while it is walked.
    for (const auto& timer : QAbstractEventDispatcher::instance()->registeredTimers(widget)) {
        QTimerEvent event(timer.timerId);
        QCoreApplication::sendEvent(widget, &event);
    }
}

unsigned DropOn(HWND window, POINT point, const TransferData& data, unsigned keys) {
    Drop drop{.window = window, .point = point, .keys = keys};
    drop.allowed = DROPEFFECT_COPY | DROPEFFECT_MOVE | DROPEFFECT_LINK;
    for (const TransferFormat& format : data) drop.formats.push_back(format.name);
    // Refers to data and isn't kept beyond this call. A format that isn't there gives no bytes.
    drop.data = [&](std::string_view name) {
        for (const TransferFormat& format : data) {
            if (format.name == name) return format.bytes;
        }
        return std::vector<uint8_t>();
    };
    if (auto* const edit = qobject_cast<QLineEdit*>(WidgetOf(window))) {  // takes it by itself
        QMimeData mime;
        for (const TransferFormat& format : data)
            mime.setData(ToQt(format.name),
                         QByteArray(reinterpret_cast<const char*>(format.bytes.data()),
                                    static_cast<qsizetype>(format.bytes.size())));
        QDropEvent event(QPointF(point.x, point.y), Qt::CopyAction, &mime, Qt::LeftButton,
                         Qt::NoModifier);
        static_cast<QObject*>(edit)->event(&event);  // Qt delivers drops only behind a drag
        return event.isAccepted() ? DROPEFFECT_COPY : DROPEFFECT_NONE;
    }
    // Offered first with false, and a second time with true if the first answer names an effect.
    return OfferDrop(drop, false) ? OfferDrop(drop, true) : DROPEFFECT_NONE;
}

COLORREF PixelOf(HWND window, POINT point) {
    QWidget* const widget = WidgetOf(window);
    // 0xFFFFFFFF stands for no widget or a point outside. It can't be mistaken for a colour, whose
    // top byte is 0.
    if (!widget) return 0xFFFFFFFF;
    const QImage image = widget->grab().toImage();
    return image.valid(point.x, point.y) ? FromRgb(image.pixel(point.x, point.y)) : 0xFFFFFFFF;
}

bool SaveScreenshot(HWND window, const std::string& pngPath) {
    QWidget* const widget = WidgetOf(window);
    return widget && widget->grab().save(ToQt(pngPath), "PNG");
}

std::string TipAt(HWND window, POINT point) {
    int maxWidth = 0;
    return FindTip(window, point, &maxWidth);
}

HCURSOR ShownCursor() { return CurrentCursor(); }

std::vector<std::string> FindTemplateFaults() {
    std::vector<std::string> faults;
    for (const auto& [id, path] : DialogTemplateFiles()) {
        for (const std::string& fault : LoadDialogTemplate(id)->faults) {
            faults.push_back(path + ", " + fault);
        }
    }
    return faults;
}

// Windows, drawing objects and menus together; compared before and after a step, it shows what was
// left open.
int LiveHandles() { return Windows().Count() + LiveDrawingObjects() + LiveMenus(); }

}  // namespace test

void AnswerInDialog(const test::PrintAnswer& answer) {
    // Sets the combo boxes that have the wanted name and entry, and tells whether all were found.
    // It goes on after a missing one, so the others are still set.
    const auto choose = [choices = answer.choices](const QWidget* window) {
        bool hasAll = true;
        for (const auto& [name, entry] : choices) {
            const auto boxes = window->findChildren<QComboBox*>(ToQt(name));
            const auto box = std::ranges::find_if(
                boxes, [&](const QComboBox* box) { return box->findText(ToQt(entry)) >= 0; });
            hasAll = hasAll && box != boxes.end();
            if (box != boxes.end()) (*box)->setCurrentText(ToQt(entry));
        }
        return hasAll;
    };
    // Runs once the loop of the dialog turns, so it has to be set up before the dialog opens. By
    // then the answer may be gone, hence the copies.
    QTimer::singleShot(0, [choose, printer = ToQt(answer.thenPrinter)] {
        auto* const dialog = qobject_cast<QDialog*>(OpenQtDialog());
        if (!choose(dialog)) {
            // Queued before the click, because the click opens a modal dialog and comes back only
            // when that is closed. All choices are tried once more there.
            QTimer::singleShot(0, [choose] {
                auto* const properties = qobject_cast<QDialog*>(QApplication::activeModalWidget());
                choose(properties);
                properties->accept();
            });
            dialog->findChild<QPushButton*>("properties")->click();
        }
        if (!printer.isEmpty()) dialog->findChild<QComboBox*>("printers")->setCurrentText(printer);
        dialog->accept();
    });
}

// Sends one waiting key after each interval by setting itself up again, until none is left. False
// means that no key was waiting.
bool TypesIntoFileDialog() {
    constexpr int kInterval = 5;  // ms; what a key opens or closes has the keyboard then
    if (Test().fileKeys.isEmpty()) return false;
    QTimer::singleShot(kInterval, [] {
        QWidget* const question = QApplication::activeModalWidget();
        QWidget* const dialog = question ? question : OpenQtDialog();
        const QWidget* const focus = QApplication::focusWidget();
        // The key stays in the list until the topmost dialog has the keyboard; the next interval
        // tries again.
        if (!focus || (dialog && focus->window() != dialog)) {
            // No desktop gives it the keyboard, also not back after a question.
            if (dialog) dialog->activateWindow();
            return void(TypesIntoFileDialog());
        }
        // Taken out before the call below, which would otherwise send the same key again from
        // inside a question.
        const uint next = Test().fileKeys.takeFirst();
        TypesIntoFileDialog();  // first: a question that this key opens waits for the others
        test::SendCharacter(next);
    });
    return true;
}

}  // namespace qm
