#include "windows/kit/controls/held_button.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "platform/controls.h"

namespace qm {
namespace {

using Clock = std::chrono::steady_clock;

struct HeldControl {
    HWND control;
    int position = 0;  // of a slider, when it was pressed
    bool hasMoved = false;
};
HeldControl gHeld;  // there is one mouse

struct {
    HWND slider;
    bool isMoving = false;
    Clock::time_point time;
} gLastSlide;

bool IsSlider(HWND control) { return GetWindowType(control) == WindowType::TrackBar; }

}  // namespace

bool IsKey(const MSG& message) {
    return message.message >= WM_KEYDOWN && message.message <= WM_SYSKEYUP;
}

bool TakeKeysOfDrag() {
    bool givesUp = false;
    bool isReleased = false;
    TakeMessages([&](const MSG& message) {
        isReleased = isReleased || message.message == WM_LBUTTONUP;
        if (isReleased || !IsKey(message)) return Take::Keep;
        givesUp = givesUp || (message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE);
        return Take::Drop;
    });
    return givesUp;
}

bool RepeatWhileHeld(int milliseconds, const std::function<void()>& step, int pause) {
    const auto interval = std::chrono::milliseconds(milliseconds);
    auto next = Clock::now() + std::max(interval, std::chrono::milliseconds(pause));
    step();
    bool givesUp = false;
    while (IsKeyDown(VK_LBUTTON)) {
        givesUp = TakeKeysOfDrag() || givesUp;
        if (givesUp || Clock::now() < next) continue;
        next = Clock::now() + interval;
        step();
    }
    return !TakeKeysOfDrag() && !givesUp;
}

void HoldControl(HWND control) {
    gHeld = {control, IsSlider(control) ? static_cast<int>(SendMessage(control, TBM_GETPOS)) : 0};
    if (control) gLastSlide = {};  // after a click elsewhere it is another step
}

// The release may have gone to another window, such as the list of a combo box.
bool IsControlHeld() { return gHeld.control && IsKeyDown(VK_LBUTTON); }

void LetGoOfControl() {
    const HWND control = gHeld.control;
    if (!IsWindowEnabled(control) || GetTopWindow(control) == control) return;
    if (IsSlider(control)) {
        SendMessage(control, TBM_SETPOS, true, gHeld.position);
        const bool isVertical = GetWindowLongPtr(control, GWL_STYLE) & TBS_VERT;
        for (const int code : {TB_THUMBPOSITION, TB_ENDTRACK}) {
            SendMessage(GetParent(control), isVertical ? WM_VSCROLL : WM_HSCROLL,
                        static_cast<uintptr_t>(MAKELONG(code, gHeld.position)), control.Param());
        }
    }
    const HWND focus = GetFocus();
    EnableWindow(control, false);
    EnableWindow(control, true);
    if (GetFocus() != focus) SetFocus(focus);
}

bool BeginsSliding(HWND slider, int code) {
    constexpr std::chrono::seconds kRest(1);  // longer than a key waits before it repeats
    const auto now = Clock::now();
    const bool goesOn =
        gLastSlide.slider == slider && (gLastSlide.isMoving || now - gLastSlide.time < kRest);
    gLastSlide = {slider, code != TB_ENDTRACK, now};
    // The wheel isn't held, and a key that is may send releases, too.
    return IsControlHeld() ? !std::exchange(gHeld.hasMoved, true) : !goesOn;
}

bool DoubleClicks::IsSecond(int button) {
    const auto now = Clock::now();
    const bool isSecond = m_button == button && now - m_time <= m_interval;
    m_button = button;
    m_time = isSecond ? Clock::time_point() : now;  // a third one is a first
    return isSecond;
}

}  // namespace qm
