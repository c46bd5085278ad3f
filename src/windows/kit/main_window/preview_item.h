// The control of the main window that shows the preview, and the mouse on it. Frames, masks,
// pipettes and tools draw into its overlay and follow drags with `FollowDrag`.
#pragma once

#include <functional>
#include <optional>
#include <span>

#include "engine/frames/preview_geometry.h"
#include "platform/gdi.h"
#include "windows/kit/dialogs/input.h"

namespace qm {

inline constexpr int kPreviewItem = 1047;  // of the main window

HWND PreviewItem();  // null while there is none
// The cursor in the pixels of the preview, also when it is outside of it.
POINT CursorOnPreview();
bool IsCursorOverPreview();
bool IsOnPreview(POINT point);  // in the pixels of the preview
// As above, and no other window lies between.
bool IsPreviewUnderMouse();

// Sees the mouse on the preview while the main window is held back, for as long as it lives. `act`
// gets it in the pixels of the preview, also when it lies beside it (`isOver` is false then), and
// answers whether it has used it.
class PreviewMouseWatch {
 public:
    using Act = std::function<bool(const MouseInput& mouse, bool isOver)>;
    explicit PreviewMouseWatch(Act act);
    ~PreviewMouseWatch();
    PreviewMouseWatch(const PreviewMouseWatch&) = delete;
    PreviewMouseWatch& operator=(const PreviewMouseWatch&) = delete;

 private:
    static intptr_t Filter(int code, uintptr_t wParam, intptr_t lParam);

    Act m_act;
    PreviewMouseWatch* m_outer;
    HHOOK m_hook;
};

// What the whole image covers on the screen, in pixels of the preview; larger than the preview
// while that is zoomed.
RECT ShownImageRect(const PreviewGeometry& preview);

// The cursor on any window, kept inside its client area. The far edges count: what is dragged there
// ends with the last pixel.
POINT CursorInWindow(HWND window);
// Calls `move` with that place each time it has changed while the left button is down, beginning
// where it was pressed. Answers the last one. Keys don't reach any window meanwhile. Nothing when
// the person gives up with Escape: `move` has gone back to where the button was pressed, and the
// caller takes back what that doesn't.
std::optional<POINT> FollowDrag(HWND window, POINT pressed, const std::function<void(POINT)>& move);
// The same while no button is down, until a click. The click is meant for the caller alone: windows
// don't get it. Nothing when the person gives up with Escape or closes a window.
std::optional<POINT> FollowCursorToClick(HWND window, const std::function<void(POINT)>& move);
// Waits until the person presses the button on one of the windows, for a tool that then follows the
// drag. `wait` hears again and again whether the mouse is over one. Null when the press lies
// elsewhere, where it has its usual effect, or the person gives up as above.
HWND WaitForPress(std::span<const HWND> windows, const std::function<void(bool isOver)>& wait);

}  // namespace qm
