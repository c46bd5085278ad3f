/*
 * Finds the preview item and the cursor on it, and runs the loops that track the mouse while a
 * person drags or picks a point. Both loops poll the button and the cursor, call `move` when the
 * point changed, and return once the button tells them to. They work in client coordinates of the
 * given window.
 */
#include "frames/windows/preview_item.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "platform/dialog.h"
#include "ui/windows/main_window.h"

namespace qm {

HWND PreviewItem() { return GetDlgItem(GetMainWindow(), kPreviewItem); }

POINT CursorOnPreview() {
    POINT point = GetCursorPos();
    ScreenToClient(PreviewItem(), &point);
    return point;
}

bool IsCursorOverPreview() {
    RECT area;
    if (!GetClientRect(PreviewItem(), &area)) return false;
    const POINT point = CursorOnPreview();
    // The right and bottom edges of a client area are exclusive.
    return point.x >= 0 && point.y >= 0 && point.x < area.right && point.y < area.bottom;
}

RECT ShownImageRect(const PreviewGeometry& preview) {
    return ImageRectToPreviewRect(preview, {0, 0, preview.imageWidth, preview.imageHeight}, true);
}

POINT CursorInWindow(HWND window) {
    RECT area;
    GetClientRect(window, &area);
    POINT point = GetCursorPos();
    ScreenToClient(window, &point);
    // A cursor outside is held at the border, the far edges included: a window 200 wide gives x
    // from 0 to 200.
    return {std::clamp(point.x, 0, area.right), std::clamp(point.y, 0, area.bottom)};
}

// `pressed` is the point where the drag began; without movement it is returned and `move` isn't
// called.
POINT FollowDrag(HWND window, POINT pressed, const std::function<void(POINT)>& move) {
    POINT last = pressed;
    while (IsKeyDown(VK_LBUTTON)) {
        const POINT now = CursorInWindow(window);
        if (now == last) continue;
        last = now;
        move(now);
    }
    return last;
}

std::optional<POINT> FollowCursorToClick(HWND window, const std::function<void(POINT)>& move) {
    bool givesUp = false;
    const auto takeInput = [&givesUp] {
        TakeMessages([&givesUp](const MSG& message) {
            const bool isMouse =
                message.message >= WM_MOUSEMOVE && message.message <= WM_MBUTTONDBLCLK;
            const bool isEscape = message.message >= WM_KEYDOWN && message.message <= WM_CHAR &&
                                  message.wParam == VK_ESCAPE;
            if (isEscape || message.message == WM_CLOSE) givesUp = true;
            // Mouse input is dropped so that the picking click has no other effect. WM_CLOSE ends
            // the picking but is kept.
            return isMouse || isEscape ? Take::Drop : Take::Keep;
        });
    };
    while (IsKeyDown(VK_LBUTTON)) takeInput();
    // CursorInWindow gives no negative values, so the first pass calls `move`.
    POINT last{-1, -1};
    while (!IsKeyDown(VK_LBUTTON)) {
        takeInput();
        if (givesUp) return {};
        const POINT now = CursorInWindow(window);
        if (now == last) {
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            continue;
        }
        last = now;
        move(now);
    }
    // The point counts at the press; what follows waits for the release and takes its messages
    // away too.
    const POINT clicked = CursorInWindow(window);
    while (IsKeyDown(VK_LBUTTON)) takeInput();
    takeInput();
    return clicked;
}

}  // namespace qm
