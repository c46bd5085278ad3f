#include "windows/kit/dialogs/input.h"

#include <algorithm>
#include <utility>

#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

InputWatch* gNewestWatch = nullptr;
HHOOK gWatchHook;
constexpr int kWasDown = 30;  // the bit of a key that repeats itself

}  // namespace

std::optional<KeyInput> ReadKey(const MSG& message) {
    const bool isPressed = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
    if (!isPressed && message.message != WM_KEYUP && message.message != WM_SYSKEYUP) return {};
    return KeyInput{.key = static_cast<int>(message.wParam),
                    .keys = message.keys,
                    .isPressed = isPressed,
                    .isRepeated = isPressed && (message.lParam >> kWasDown & 1) != 0,
                    .control = message.hwnd};
}

MSG MakeKeyMessage(const KeyInput& key) {
    return {.hwnd = key.control,
            .message = key.isPressed ? WM_KEYDOWN : WM_KEYUP,
            .wParam = static_cast<uintptr_t>(key.key),
            .lParam = intptr_t{key.isRepeated} << kWasDown,
            .pt = {},
            .keys = key.keys};
}

std::optional<MouseInput> ReadMouse(const MSG& message) {
    MouseInput mouse{
        .point = PointOf(message.lParam), .keys = message.keys, .control = message.hwnd};
    switch (message.message) {
        case WM_MOUSEMOVE:
            return mouse;
        case WM_LBUTTONDOWN:
        case WM_RBUTTONDOWN:
            mouse.kind = MouseInput::Press;
            break;
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDBLCLK:
            mouse.kind = MouseInput::DoubleClick;
            break;
        case WM_LBUTTONUP:
        case WM_RBUTTONUP:
            mouse.kind = MouseInput::Release;
            break;
        default:
            return {};
    }
    mouse.isRightButton = message.message >= WM_RBUTTONDOWN;
    return mouse;
}

InputWatch::InputWatch(Watcher watcher)
    : m_watcher(std::move(watcher)), m_older(std::exchange(gNewestWatch, this)) {
    if (!m_older) gWatchHook = SetWindowsHookEx(WH_MSGFILTER, Filter);
}

InputWatch::~InputWatch() {
    InputWatch** place = &gNewestWatch;
    while (*place != this) place = &(*place)->m_older;
    *place = m_older;
    if (!gNewestWatch) UnhookWindowsHookEx(gWatchHook);
}

intptr_t InputWatch::Filter(int, uintptr_t, intptr_t lParam) {
    const MSG& message = *reinterpret_cast<const MSG*>(lParam);
    const std::optional<KeyInput> key = ReadKey(message);
    const std::optional<MouseInput> mouse = ReadMouse(message);
    for (InputWatch* watch = gNewestWatch; watch;) {
        const Watcher& watcher = watch->m_watcher;
        watch = watch->m_older;  // the watcher may go
        if (key && watcher.key && watcher.key(*key)) return 1;
        if (mouse && watcher.mouse && watcher.mouse(*mouse)) return 1;
    }
    return 0;
}

void LetWindowAnswer(HWND window) {
    TakeMessages([window](const MSG& message) {
        return GetTopWindow(message.hwnd) == window ? Take::Dispatch : Take::Keep;
    });
}

bool TakeGivingUp(std::initializer_list<HWND> buttons) {
    bool givesUp = false;
    TakeMessages([&](const MSG& message) {
        if (std::ranges::count(buttons, message.hwnd)) return Take::Dispatch;
        const bool isEscape = message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE;
        givesUp = givesUp || isEscape || message.message == WM_CLOSE;
        return isEscape ? Take::Drop : Take::Keep;
    });
    return givesUp;
}

bool IsPressWaiting(HWND control, unsigned keys) {
    bool isWaiting = false;
    TakeMessages([&](const MSG& message) {
        isWaiting =
            isWaiting || (message.message == WM_LBUTTONDOWN && (message.keys & keys) == keys &&
                          IsPointInItem(control, 0, message.pt));
        return Take::Keep;
    });
    return isWaiting;
}

}  // namespace qm
