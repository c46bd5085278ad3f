// Windows as the program sees them: messages and procedures, the message loop, input, timers,
// places, focus and hooks. Everything in src/*/windows/ is built on this header. All coordinates
// are device pixels; all texts are UTF-8.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"
#include "platform/handles.h"

namespace qm {

using WNDPROC = intptr_t (*)(HWND, unsigned message, uintptr_t wParam, intptr_t lParam);

struct MSG {
    HWND hwnd;
    unsigned message = 0;
    uintptr_t wParam = 0;
    intptr_t lParam = 0;
    POINT pt;           // cursor on the screen
    unsigned keys = 0;  // MK_... that were down
};

enum WindowMessage : unsigned {
    WM_DESTROY = 0x0002,
    WM_SIZE = 0x0005,      // wParam: SIZE_...; lParam: width and height of the client area
    WM_ACTIVATE = 0x0006,  // wParam: WA_...
    WM_SETFOCUS = 0x0007,
    WM_KILLFOCUS = 0x0008,
    WM_SETTEXT = 0x000C,  // lParam: const char*
    WM_PAINT = 0x000F,
    WM_CLOSE = 0x0010,
    WM_SYSCOLORCHANGE = 0x0015,  // colours, theme or language changed
    WM_SHOWWINDOW = 0x0018,
    WM_ACTIVATEAPP = 0x001C,
    WM_SETCURSOR = 0x0020,    // wParam: window under the cursor; lParam: hit test and mouse message
    WM_DRAWITEM = 0x002B,     // lParam: DRAWITEMSTRUCT* (controls.h)
    WM_MEASUREITEM = 0x002C,  // lParam: MEASUREITEMSTRUCT*
    WM_SETFONT = 0x0030,      // wParam: HFONT; lParam: redraw
    WM_GETFONT = 0x0031,
    WM_WINDOWPOSCHANGED = 0x0047,  // lParam: const WINDOWPOS*
    WM_NOTIFY = 0x004E,            // wParam: control id; lParam: NMHDR* (controls.h)
    WM_CONTEXTMENU = 0x007B,
    WM_DISPLAYCHANGE = 0x007E,  // monitors or their sizes changed
    WM_GETDLGCODE = 0x0087,
    WM_NCMOUSEMOVE = 0x00A0,    // only for mouse hooks: a mouse message of a disabled window,
    WM_NCLBUTTONDOWN = 0x00A1,  // with the point in screen coordinates
    WM_NCLBUTTONUP = 0x00A2,
    WM_NCLBUTTONDBLCLK = 0x00A3,
    WM_NCRBUTTONDOWN = 0x00A4,
    WM_NCRBUTTONUP = 0x00A5,
    WM_KEYDOWN = 0x0100,  // wParam: VK_...
    WM_KEYUP = 0x0101,
    WM_CHAR = 0x0102,  // wParam: Unicode code point
    WM_SYSKEYDOWN = 0x0104,
    WM_SYSKEYUP = 0x0105,
    WM_INITDIALOG = 0x0110,
    WM_COMMAND = 0x0111,  // wParam: control or menu id, notification code; lParam: control
    WM_TIMER = 0x0113,
    WM_HSCROLL = 0x0114,  // wParam: SB_... or TB_... and position; lParam: control
    WM_VSCROLL = 0x0115,
    WM_CTLCOLORSTATIC = 0x0138,  // wParam: HDC; lParam: control. Answers a brush for the background
    WM_MOUSEMOVE = 0x0200,       // wParam: MK_...; lParam: point in client coordinates (PointOf)
    WM_LBUTTONDOWN = 0x0201,
    WM_LBUTTONUP = 0x0202,
    WM_LBUTTONDBLCLK = 0x0203,
    WM_RBUTTONDOWN = 0x0204,
    WM_RBUTTONUP = 0x0205,
    WM_RBUTTONDBLCLK = 0x0206,
    WM_MBUTTONDOWN = 0x0207,
    WM_MBUTTONUP = 0x0208,
    WM_MBUTTONDBLCLK = 0x0209,
    WM_MOUSEWHEEL = 0x020A,  // high word of wParam: signed turn, 120 for one notch
    // wParam: WMSZ_...; lParam: RECT*. The desktop has already sized the window. What the program
    // changes in the rectangle is done when the person lets go.
    WM_SIZING = 0x0214,
    WM_DEVICECHANGE = 0x0219,  // a volume was mounted or unmounted
    WM_EXITSIZEMOVE = 0x0232,  // a person has moved or sized the window
    WM_DROPFILES = 0x0233,     // lParam: const FileDrop* (transfer.h)
    WM_MOUSELEAVE = 0x02A3,
    WM_APP = 0x8000,
};

inline constexpr int WA_INACTIVE = 0, WA_ACTIVE = 1;
inline constexpr int WMSZ_LEFT = 1, WMSZ_RIGHT = 2, WMSZ_TOP = 3, WMSZ_BOTTOM = 6;  // corners: sums
inline constexpr int SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2;
inline constexpr int HTCLIENT = 1;
// Answers to WM_GETDLGCODE: which keys of the dialog a pane wants for itself.
inline constexpr int DLGC_WANTARROWS = 1, DLGC_WANTALLKEYS = 4;
inline constexpr int MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 16,
                     MK_ALT = 32;

// Letters and digits are their own upper-case characters.
enum VirtualKey {
    VK_LBUTTON = 0x01,
    VK_RBUTTON = 0x02,
    VK_MBUTTON = 0x04,
    VK_BACK = 0x08,
    VK_TAB = 0x09,
    VK_RETURN = 0x0D,
    VK_SHIFT = 0x10,
    VK_CONTROL = 0x11,
    VK_ALT = 0x12,
    VK_PAUSE = 0x13,
    VK_CAPITAL = 0x14,
    VK_ESCAPE = 0x1B,
    VK_SPACE = 0x20,
    VK_PRIOR = 0x21,
    VK_NEXT = 0x22,
    VK_END = 0x23,
    VK_HOME = 0x24,
    VK_LEFT = 0x25,
    VK_UP = 0x26,
    VK_RIGHT = 0x27,
    VK_DOWN = 0x28,
    VK_INSERT = 0x2D,
    VK_DELETE = 0x2E,
    VK_NUMPAD0 = 0x60,
    VK_MULTIPLY = 0x6A,
    VK_ADD = 0x6B,
    VK_SUBTRACT = 0x6D,
    VK_DECIMAL = 0x6E,
    VK_DIVIDE = 0x6F,
    VK_F1 = 0x70,
    VK_F2,
    VK_F3,
    VK_F4,
    VK_F5,
    VK_F6,
    VK_F7,
    VK_F8,
    VK_F9,
    VK_F10,
    VK_F11,
    VK_F12,
    VK_OEM_PLUS = 0xBB,
    VK_OEM_COMMA = 0xBC,
    VK_OEM_MINUS = 0xBD,
    VK_OEM_PERIOD = 0xBE,
};

// --- Starting -------------------------------------------------------------------------------

// Connects to the display. The first window does this by itself; programs call it to learn early
// that there is no display (false, with a line on stderr).
bool StartWindows();
// Closes all windows and leaves the display; the last call of a program.
void StopWindows();

// --- Messages -------------------------------------------------------------------------------

intptr_t SendMessage(HWND window, unsigned message, uintptr_t wParam = 0, intptr_t lParam = 0);
template <class Data>
intptr_t SendMessage(HWND window, unsigned message, uintptr_t wParam, Data* data) {
    return SendMessage(window, message, wParam, reinterpret_cast<intptr_t>(data));
}
// Queues a message. The only call of this layer that other threads may make.
bool PostMessage(HWND window, unsigned message, uintptr_t wParam = 0, intptr_t lParam = 0);
intptr_t DefWindowProc(HWND window, unsigned message, uintptr_t wParam, intptr_t lParam);
intptr_t CallWindowProc(WNDPROC procedure, HWND window, unsigned message, uintptr_t wParam,
                        intptr_t lParam);

// The point of a mouse message. Coordinates are signed: a drag may leave the window.
constexpr POINT PointOf(intptr_t lParam) {
    return {static_cast<int16_t>(lParam & 0xFFFF), static_cast<int16_t>(lParam >> 16 & 0xFFFF)};
}
constexpr intptr_t MakePointParam(POINT point) {
    return static_cast<intptr_t>(MAKELONG(point.x, point.y));
}

// Handles messages until `done` is set. False when the program quits first (PostQuitMessage); the
// quit then ends the outer loops too.
bool RunMessageLoop(const bool& done);
void PostQuitMessage(int code);
bool IsQuitting();
// The outermost owner of the program calls it once all loops have ended; answers the code.
int TakeQuit();

// For long work that looks at waiting input, and for drags that pick from it: `choose` is asked
// once for each waiting mouse, key and close message, in order.
enum class Take { Dispatch, Keep, Drop };
void TakeMessages(const std::function<Take(const MSG&)>& choose);

// --- Keys and mouse -------------------------------------------------------------------------

// The state at this moment, for keys and mouse buttons. May be polled in a loop; meanwhile windows
// repaint and everything else waits in order.
bool IsKeyDown(int virtualKey);
// Whether all of them are held: letters, Shift and Control. Also before the program has a window;
// false where the desktop doesn't tell.
bool AreKeysHeld(std::initializer_list<int> virtualKeys);
POINT GetCursorPos();
HWND WindowFromPoint(POINT screenPoint);
// Shows the cursor over the window under the mouse. Null hides it. Answers the one before.
HCURSOR SetCursor(HCURSOR cursor);
int GetDoubleClickTime();  // ms

// --- Windows --------------------------------------------------------------------------------

enum class WindowType {
    Pane,  // drawn by the program alone; `proc` gets its messages
    Static,
    Picture,
    PushButton,
    OwnerDrawButton,
    CheckBox,
    RadioButton,
    GroupBox,
    Edit,
    RichEdit,  // platform/rich_text.h
    ComboBox,
    ListBox,
    TrackBar,
    ScrollBar,
    ProgressBar,
    UpDown,
    Tabs,
    Dialog,  // only from templates (dialog.h)
};

// Styles. A template names them in words (docs/dialogs.md); these are for windows made in code and
// for GetWindowLongPtr(GWL_STYLE). Each type of window knows its own lower 16 bits.
inline constexpr unsigned WS_VISIBLE = 0x10000000;
inline constexpr unsigned WS_DISABLED = 0x08000000;
inline constexpr unsigned WS_CHILD = 0x40000000;
inline constexpr unsigned WS_POPUP = 0x80000000;  // without title bar
inline constexpr unsigned WS_TABSTOP = 0x00010000;

struct NewWindow {
    WindowType type = WindowType::Pane;
    HWND parent;  // with WS_POPUP or without WS_CHILD: the owner
    int id = 0;
    std::string_view text = {};
    RECT place = {};
    unsigned style = WS_CHILD | WS_VISIBLE;
    WNDPROC proc = nullptr;
};
HWND CreateWindow(const NewWindow& window);
bool DestroyWindow(HWND window);
bool IsWindow(HWND window);

enum WindowSlot {
    GWL_WNDPROC = -4,
    GWL_STYLE = -16,
    DWL_DLGPROC = 8,
    DWL_USER = 16,
};
intptr_t GetWindowLongPtr(HWND window, int slot);
intptr_t SetWindowLongPtr(HWND window, int slot, intptr_t value);  // answers the old value
// Puts a procedure before the present one and answers that one, for CallWindowProc.
WNDPROC SubclassWindow(HWND window, WNDPROC procedure);

// Values kept with a window under a name; they go with it.
bool SetProp(HWND window, std::string_view name, intptr_t value);
intptr_t GetProp(HWND window, std::string_view name);
intptr_t RemoveProp(HWND window, std::string_view name);

WindowType GetWindowType(HWND window);
int GetDlgCtrlID(HWND window);
std::string GetWindowText(HWND window);
bool SetWindowText(HWND window, std::string_view text);

HWND GetDesktopWindow();         // stands for the screen in calls that place and measure
HWND GetParent(HWND window);     // of a top-level window: its owner
HWND GetTopWindow(HWND window);  // the top-level window that holds it, or itself
bool IsChild(HWND parent, HWND window);
std::vector<HWND> ChildWindows(HWND parent);  // with their children, in the order of the template
std::vector<HWND> TopLevelWindows();
HWND GetActiveWindow();
HWND SetActiveWindow(HWND window);
bool SetForegroundWindow(HWND window);
bool BringWindowToTop(HWND window);
HWND GetFocus();
HWND SetFocus(HWND window);

// A disabled top-level window keeps its looks; only its input is held back.
bool EnableWindow(HWND window, bool enable);  // answers whether it was disabled
bool IsWindowEnabled(HWND window);
bool IsWindowVisible(HWND window);
bool IsIconic(HWND window);
bool IsZoomed(HWND window);

enum ShowCommand {
    SW_HIDE = 0,
    SW_SHOWNORMAL = 1,
    SW_SHOWMINIMIZED = 2,
    SW_SHOWMAXIMIZED = 3,
    SW_SHOWNOACTIVATE = 4,
    SW_SHOW = 5,
    SW_MINIMIZE = 6,
    SW_RESTORE = 9,
};
bool ShowWindow(HWND window, int command);  // answers whether it was visible
bool SetFullScreen(HWND window, bool on);   // on the monitor the window stands on

// --- Places ---------------------------------------------------------------------------------

// A top-level window's rectangle is its client area on the screen, without the desktop's frame.
bool GetWindowRect(HWND window, RECT* rect);
bool GetClientRect(HWND window, RECT* rect);
bool MoveWindow(HWND window, int x, int y, int width, int height, bool repaint = true);

inline constexpr HWND HWND_TOP = nullptr;
inline constexpr int SWP_NOSIZE = 0x0001, SWP_NOMOVE = 0x0002, SWP_NOZORDER = 0x0004,
                     SWP_NOACTIVATE = 0x0010, SWP_SHOWWINDOW = 0x0040;
struct WINDOWPOS {
    HWND hwnd;
    int x = 0, y = 0, cx = 0, cy = 0;
    unsigned flags = 0;
};
bool SetWindowPos(HWND window, HWND insertAfter, int x, int y, int width, int height,
                  unsigned flags);
// Smallest and largest size a person can give the window (0 leaves a limit open).
void SetSizeLimits(HWND window, SIZE smallest, SIZE largest);

bool ScreenToClient(HWND window, POINT* point);
bool ClientToScreen(HWND window, POINT* point);
void MapWindowPoints(HWND from, HWND to, POINT* points, int count);  // null: the screen
void MapWindowPoints(HWND from, HWND to, RECT* rect);

// How many device pixels a length in units of templates has on the window's screen. Use it for
// everything that has to fit to texts, controls and icons.
int UnitsToPixels(HWND window, int units);
// The whole part of that (1, 2, 3...; also 1 at 150 %), for the width of lines.
int GetWindowScale(HWND window);

// --- Painting requests ----------------------------------------------------------------------

bool InvalidateRect(HWND window, const RECT* rect = nullptr, bool erase = false);
bool ValidateRect(HWND window, const RECT* rect = nullptr);
bool UpdateWindow(HWND window);  // sends WM_PAINT now when something is invalid

// --- Timers ---------------------------------------------------------------------------------

uintptr_t SetTimer(HWND window, uintptr_t id, unsigned milliseconds);  // WM_TIMER, repeated
bool KillTimer(HWND window, uintptr_t id);

// --- Hooks ----------------------------------------------------------------------------------

enum HookType {
    WH_MOUSE = 7,  // mouse messages, also those of disabled windows (WM_NC...); lParam: const MSG*
    WH_MSGFILTER = -1,  // every input message before its window; lParam: const MSG*
};
inline constexpr int HC_ACTION = 0, MSGF_DIALOGBOX = 0;
// Answers 1 to keep the message from the window. Hooks installed later are asked first.
using HOOKPROC = intptr_t (*)(int code, uintptr_t wParam, intptr_t lParam);
HHOOK SetWindowsHookEx(int type, HOOKPROC procedure);
bool UnhookWindowsHookEx(HHOOK hook);

}  // namespace qm
