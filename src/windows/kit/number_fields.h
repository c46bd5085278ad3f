// Numbers that a person types or sets with a slider. A typed number counts at once, cut to its
// range; where that isn't what stands in the field, the field is corrected with a beep two seconds
// later, so that nobody is interrupted while typing.
#pragma once

#include <functional>
#include <vector>

#include "platform/window.h"

namespace qm {

struct NumberField {
    int edit = 0;
    int slider = 0;  // 0: none; its positions are the values times 10^decimals
    double smallest = 0;
    double largest = 100;
    int decimals = 0;
    std::function<double()> value = {};
    std::function<void(double)> setValue = {};
};

// The owner forwards commands, scroll messages and timers of its dialog.
class NumberFields {
 public:
    struct Events {
        // The person begins to change a value, which is still the old one: the time for an undo
        // point. Once while a field has the focus, and once for each drag.
        std::function<void()> beforeChange = {};
        // `isMoving` is true while a slider is dragged; the last call has it false.
        std::function<void(bool isMoving)> changed = {};
    };
    void Attach(HWND dialog, std::vector<NumberField> fields, Events events);

    // Writes all values into their controls, except into a field that waits for its correction.
    void Show();
    // The correction that is waiting; also call it before the dialog closes. The field, or 0.
    int Correct();
    // What is typed from now on is another step for undo; call it when a step was taken back.
    void EndTyping() { m_hasUndoPoint = false; }

    // Answer whether the message belonged to one of the fields.
    bool HandleCommand(int control, int notification);
    bool HandleScroll(int control, int code);
    // The field that was corrected, or 0.
    int HandleTimer(uintptr_t id);

 private:
    void ShowField(const NumberField& field);
    void ShowSlider(const NumberField& field);
    void TakeTypedValue(const NumberField& field);

    HWND m_dialog;
    std::vector<NumberField> m_fields;
    Events m_events;
    int m_writing = 0;    // setting a text notifies like typing it
    int m_toCorrect = 0;  // the field whose text isn't its value
    bool m_isSliding = false;
    bool m_hasUndoPoint = false;  // for what is being typed
};

}  // namespace qm
