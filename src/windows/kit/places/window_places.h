// Where windows and controls stand, and how to move them: every dialog places itself and its items
// with these. An item is named by its dialog and its id; id 0 is the window itself. Coordinates are
// device pixels. On a missing item nothing happens and the answer is false.
#pragma once

#include <optional>

#include "platform/window.h"

namespace qm {

// Keeps the size.
bool CenterWindowOnScreen(HWND window);
// Over the other window, inside the monitor that it stands on. Null: on the screen.
bool CenterWindowOnWindow(HWND window, HWND other);
// For when monitors have gone or changed: brings a window back that a person can't reach any more.
bool MoveWindowOntoScreen(HWND window);
// For one that has grown: all of it is seen, where its monitor has the room.
bool ShowAllOfWindow(HWND window);
// Where that has put the window, if it had to move it. Nobody has chosen this place.
std::optional<POINT> GetPlaceToShowAll(HWND window);
bool GetDesktopRect(RECT* rect);
// Where the window would stand beside the other one, level with an item of that: at its right where
// the monitor has room, else at its left.
POINT FindPlaceBeside(HWND window, HWND other, int item);

// The item, or the window when `item` is 0.
HWND ItemOrWindow(HWND window, int item);
bool GetItemWindowRect(HWND window, int item, RECT* rect);  // on the screen
bool GetItemClientRect(HWND window, int item, RECT* rect);
// The item's rectangle in the client coordinates of `window`.
bool GetItemRect(HWND window, int item, RECT* rect);

// The rectangle is in the coordinates of the item's parent, or with `fromScreen` in those of the
// screen. Top-level windows always have screen coordinates.
bool MoveItemToRect(HWND window, int item, const RECT& rect, bool fromScreen = false);
bool ResizeItem(HWND window, int item, int width, int height);  // keeps the top-left corner
// The same for a window, such as a page; top-level windows are placed on the screen.
bool MoveWindowToRect(HWND window, const RECT& rect);
// One that grows while it is open stays on the screen, with the buttons at its lower edge.
bool ResizeWindow(HWND window, int width, int height);
bool FitItemWidthToText(HWND window, int item);
// Null stands for the screen.
void MapRectBetweenWindows(HWND from, HWND to, RECT* rect);

// Asks for a new painting of the item, `inset` pixels smaller on each side.
bool InvalidateItem(HWND window, int item, int inset = 0, bool erase = false);

bool IsPointInItem(HWND window, int item, POINT screenPoint);

// What a person drags of a rectangle.
enum class DragHandle {
    Whole,
    TopLeft,
    Top,
    TopRight,
    Right,
    BottomRight,
    Bottom,
    BottomLeft,
    Left
};
// Orders the corners and keeps the dragged edges inside the bounds; a dragged edge may not cross
// the bounds' far side, others stay where they are.
void ClampRectToBounds(RECT& rect, const RECT& bounds, DragHandle handle);

// IDC_... or a cursor of resources/cursors. False when it is missing.
bool SetCursorShape(int cursor);

}  // namespace qm
