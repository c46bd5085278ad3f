/*
 * Finds the mouse on the preview and runs the loops that follow it: through a drag, up to a click,
 * or until one of several windows is pressed. These loops hold the thread, so they poll the button
 * and sort the queued messages themselves, dropping what is meant for them and keeping the rest.
 * For the time the main window is held back, PreviewMouseWatch hooks the mouse and passes its
 * input on to a callback.
 */
#include "windows/kit/main_window/preview_item.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "platform/dialog.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/places/window_places.h"

namespace qm {

HWND PreviewItem() { return GetDlgItem(GetMainWindow(), kPreviewItem); }

POINT CursorOnPreview() {
    POINT point = GetCursorPos();
    ScreenToClient(PreviewItem(), &point);
    return point;
}

bool IsCursorOverPreview() { return IsOnPreview(CursorOnPreview()); }

bool IsOnPreview(POINT point) {
    RECT area;
    // Without a preview window no point is on it. The far edges are outside: at a width of 800, x
    // ends at 799.
    if (!GetClientRect(PreviewItem(), &area)) return false;
    return point.x >= 0 && point.y >= 0 && point.x < area.right && point.y < area.bottom;
}

RECT ShownImageRect(const PreviewGeometry& preview) {
    return ImageRectToPreviewRect(preview, {0, 0, preview.imageWidth, preview.imageHeight});
}

namespace {

POINT ToWindow(HWND window, POINT screen) {
    RECT area;
    GetClientRect(window, &area);
    ScreenToClient(window, &screen);
    // The far edges are included here, so x can become 800 at a width of 800 and a drag reaches
    // the very border.
    return {std::clamp(screen.x, 0, area.right), std::clamp(screen.y, 0, area.bottom)};
}

}  // namespace

POINT CursorInWindow(HWND window) { return ToWindow(window, GetCursorPos()); }

// Calls `move` for each new place while the button is down and returns the last place, or nothing
// after Escape. In that case `move` has last been given the starting point again, if it was ever
// given another, so the caller needs no undo of its own.
std::optional<POINT> FollowDrag(HWND window, POINT pressed,
                                const std::function<void(POINT)>& move) {
    POINT last = pressed;
    const auto follow = [&](POINT now) {
        if (now == last) return;
        last = now;
        move(now);
    };
    bool givesUp = false;
    while (IsKeyDown(VK_LBUTTON)) {
        givesUp = TakeKeysOfDrag() || givesUp;
        // After Escape the drag jumps back at once, though the loop goes on until the button is
        // up.
        follow(givesUp ? pressed : CursorInWindow(window));
    }
    // Asked first, so that keys pressed since the last look leave the queue in either case.
    if (TakeKeysOfDrag() || givesUp) {
        follow(pressed);
        return std::nullopt;
    }
    // Drawing takes a while, in which a quick hand goes on before it lets the button go.
    std::optional<POINT> released;
    TakeMessages([&](const MSG& message) {
        // The first release counts. Its message is only read and stays in the queue for the
        // window.
        if (message.message == WM_LBUTTONUP && !released) released = message.pt;
        return Take::Keep;
    });
    if (released) follow(ToWindow(window, *released));
    return last;
}

// Follows the mouse with no button held until the next click and returns its place, or nothing
// after Escape, a close message or the program's end. Mouse and key messages are dropped
// meanwhile, so no window reacts to them.
std::optional<POINT> FollowCursorToClick(HWND window, const std::function<void(POINT)>& move) {
    bool givesUp = false;
    std::optional<POINT> clicked;  // also when the button is up again at the next look
    const auto takeInput = [&] {
        TakeMessages([&](const MSG& message) {
            const bool isMouse =
                message.message >= WM_MOUSEMOVE && message.message <= WM_MBUTTONDBLCLK;
            const bool isEscape = message.message >= WM_KEYDOWN && message.message <= WM_CHAR &&
                                  message.wParam == VK_ESCAPE;
            if (isEscape || message.message == WM_CLOSE) givesUp = true;
            if (message.message == WM_LBUTTONDOWN && !clicked) {
                clicked = ToWindow(window, message.pt);
            }
            // WM_CLOSE ends the wait but stays in the queue, so its window still gets it.
            return isMouse || IsKey(message) ? Take::Drop : Take::Keep;
        });
    };
    while (IsKeyDown(VK_LBUTTON)) takeInput();
    // The click that started this may have left a place behind, which must not count as the
    // answer.
    clicked.reset();
    // CursorInWindow never gives negative values, so the first look always calls `move`.
    POINT last{-1, -1};
    while (!IsKeyDown(VK_LBUTTON)) {
        takeInput();
        if (givesUp || IsQuitting()) return {};
        // A press and release between two looks shows up in the messages alone.
        if (clicked) break;
        const POINT now = CursorInWindow(window);
        if (now == last) {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            continue;
        }
        last = now;
        move(now);
    }
    // The button was seen down before its message came, so the cursor's place stands in.
    if (!clicked) clicked = CursorInWindow(window);
    while (IsKeyDown(VK_LBUTTON)) takeInput();
    // Takes the release out of the queue too, so that no window gets half a click.
    takeInput();
    return clicked;
}

// Waits for a left press and returns the window of the list that it hit. Null stands for a press
// elsewhere, Escape, a close message or the program's end. `wait` runs at each look, about every 2
// ms, and learns whether the mouse is over one of the windows.
HWND WaitForPress(std::span<const HWND> windows, const std::function<void(bool)>& wait) {
    const auto windowAt = [windows](POINT screen) {
        // The second test leaves out places where another top window covers the item.
        const auto found = std::ranges::find_if(windows, [screen](HWND window) {
            return IsPointInItem(window, 0, screen) &&
                   GetTopWindow(WindowFromPoint(screen)) == GetTopWindow(window);
        });
        return found == windows.end() ? HWND() : *found;
    };
    // Empty while the wait goes on; a null handle inside is already an answer.
    std::optional<HWND> pressed;
    bool isReady = false;  // the click that began this is over
    const auto takeInput = [&] {
        TakeMessages([&](const MSG& message) {
            // Once there is an answer, later messages are left to their windows.
            if (pressed) return Take::Keep;
            const bool isEscape = message.message >= WM_KEYDOWN && message.message <= WM_CHAR &&
                                  message.wParam == VK_ESCAPE;
            if (isEscape || message.message == WM_CLOSE) pressed = HWND();
            if (IsKey(message)) return Take::Drop;
            if (message.message < WM_MOUSEMOVE || message.message > WM_MBUTTONDBLCLK) {
                return Take::Keep;
            }
            const bool isPress =
                message.message == WM_LBUTTONDOWN || message.message == WM_LBUTTONDBLCLK;
            if (!isPress || !isReady) return Take::Drop;
            pressed = windowAt(message.pt);
            // A press on one of the windows is used up here; one elsewhere still does its work
            // where it fell.
            return *pressed ? Take::Drop : Take::Keep;
        });
    };
    while (IsKeyDown(VK_LBUTTON)) takeInput();
    takeInput();
    isReady = true;
    while (!pressed) {
        if (IsQuitting()) return {};
        wait(static_cast<bool>(windowAt(GetCursorPos())));
        const bool isDown = IsKeyDown(VK_LBUTTON);
        takeInput();
        // A press for which no message was found is judged by where the cursor is now.
        if (isDown && !pressed) pressed = windowAt(GetCursorPos());
        if (!pressed) std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return *pressed;
}

// --- While the main window is held back -----------------------------------------------------

bool IsPreviewUnderMouse() {
    const POINT mouse = GetCursorPos();
    return IsPointInItem(PreviewItem(), 0, mouse) &&
           GetTopWindow(WindowFromPoint(mouse)) == GetTopWindow(PreviewItem());
}

namespace {

PreviewMouseWatch* gWatch = nullptr;

// A window that is held back shows its mouse in messages of another kind.
std::optional<MouseInput> ReadPreviewMouse(const MSG& message) {
    MouseInput mouse{.keys = message.keys, .control = PreviewItem()};
    switch (message.message) {
        case WM_NCMOUSEMOVE:
            break;
        case WM_NCRBUTTONDOWN:
        case WM_NCRBUTTONUP:
            mouse.isRightButton = true;
            mouse.kind =
                message.message == WM_NCRBUTTONDOWN ? MouseInput::Press : MouseInput::Release;
            break;
        case WM_NCLBUTTONDOWN:
            mouse.kind = MouseInput::Press;
            break;
        case WM_NCLBUTTONDBLCLK:
            mouse.kind = MouseInput::DoubleClick;
            break;
        case WM_NCLBUTTONUP:
            mouse.kind = MouseInput::Release;
            break;
        default:
            return std::nullopt;
    }
    // Positions of non-client messages are on the screen, while MouseInput has them in the preview
    // item.
    mouse.point = message.pt;
    ScreenToClient(PreviewItem(), &mouse.point);
    return mouse;
}

}  // namespace

// Watches can be nested: the newest gets the mouse, and each remembers the one before. They must
// therefore end in reverse order.
PreviewMouseWatch::PreviewMouseWatch(Act act)
    : m_act(std::move(act)),
      m_outer(std::exchange(gWatch, this)),
      m_hook(SetWindowsHookEx(WH_MOUSE, Filter)) {}

PreviewMouseWatch::~PreviewMouseWatch() {
    // Filter uses gWatch without a check for null, so the hook has to go before the pointer may
    // become null.
    UnhookWindowsHookEx(m_hook);
    gWatch = m_outer;
}

intptr_t PreviewMouseWatch::Filter(int, uintptr_t, intptr_t lParam) {
    const std::optional<MouseInput> mouse = ReadPreviewMouse(*reinterpret_cast<const MSG*>(lParam));
    // A result other than 0 keeps the message from its window. The callback also gets mouse input
    // from beside the preview, hence the second argument.
    return mouse && gWatch->m_act(*mouse, IsPreviewUnderMouse());
}

}  // namespace qm
