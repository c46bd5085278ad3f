// Keys and the mouse as windows hear of them.
#pragma once

#include <functional>
#include <initializer_list>
#include <optional>

#include "platform/window.h"

namespace qm {

struct KeyInput {
    int key = 0;              // VK_...; letters and digits are their own upper-case characters
    unsigned keys = 0;        // MK_... that are held
    bool isPressed = false;   // else it was released
    bool isRepeated = false;  // the key is being held down
    HWND control;             // that has the focus

    // Also with Shift or Control, but not with Alt.
    bool IsPress(int wanted) const { return isPressed && key == wanted && !(keys & MK_ALT); }
};

struct MouseInput {
    enum Kind { Press, DoubleClick, Move, Release } kind = Move;
    bool isRightButton = false;
    POINT point;        // in pixels of the control
    unsigned keys = 0;  // MK_...
    HWND control;       // that gets it; pictures and texts leave it to their dialog

    bool IsLeft(Kind wanted) const { return kind == wanted && !isRightButton; }
    // The second press of a double click counts, too.
    bool IsLeftPress() const { return IsLeft(Press) || IsLeft(DoubleClick); }
};

// Nothing for messages of another kind.
std::optional<KeyInput> ReadKey(const MSG& message);
std::optional<MouseInput> ReadMouse(const MSG& message);
// The other way.
MSG MakeKeyMessage(const KeyInput& key);

// Sees the input of all the program's windows before they do, for as long as it lives. Who answers
// true keeps it from them.
class InputWatch {
 public:
    struct Watcher {
        std::function<bool(const KeyInput&)> key;
        std::function<bool(const MouseInput&)> mouse = {};
    };
    explicit InputWatch(Watcher watcher);
    ~InputWatch();
    InputWatch(const InputWatch&) = delete;
    InputWatch& operator=(const InputWatch&) = delete;

 private:
    static intptr_t Filter(int code, uintptr_t wParam, intptr_t lParam);

    Watcher m_watcher;
    InputWatch* m_older;
};

// --- For long work that looks at waiting input ------------------------------------------------

// This window still answers the person, such as with its button "Stop". All other input waits.
void LetWindowAnswer(HWND window);
// The same for some buttons. True when the person has pressed Escape or closed a window, which
// closes when the work is over.
bool TakeGivingUp(std::initializer_list<HWND> buttons);
// Whether the left button was pressed with these keys (MK_...) on a control, or on what lets the
// mouse through. The press waits, too.
bool IsPressWaiting(HWND control, unsigned keys);

}  // namespace qm
