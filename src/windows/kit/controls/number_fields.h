// Numbers that a person types or sets with a slider. A typed number counts at once, cut to its
// range; where that isn't what stands in the field, the field is corrected with a beep two seconds
// later, so that nobody is interrupted while typing. An emptied field is no mistake: it keeps its
// value, and shows it again when the person goes on.
#pragma once

#include <functional>
#include <vector>

#include "engine/base/math/numeric_helpers.h"
#include "platform/window.h"

namespace qm {

struct NumberRange {
    double smallest = 0;
    double largest = 0;
};

// A slider that is finer where values are small: its positions and their values, both rising.
struct SliderScale {
    std::vector<double> positions = {};
    std::vector<double> values = {};
};

struct NumberField {
    int edit = 0;    // 0: there is only the slider
    int slider = 0;  // 0: none
    // What can be typed, and the ends of the slider.
    double smallest = 0;
    double largest = 100;
    int decimals = 0;
    std::function<double()> value = {};
    std::function<void(double)> setValue = {};
    // Limits that follow other values, inside those above: "at least 20 above the shadow".
    std::function<NumberRange()> limits = {};
    // What one position of the slider is worth; 0: the last decimal.
    double sliderStep = 0;
    SliderScale sliderScale = {};  // in place of a step
    // 0 is shown as an empty field, and what isn't a number counts as 0.
    bool emptyIsZero = false;
    // While it answers no, nothing can be typed and the field shows dashes; the slider still works.
    std::function<bool()> hasNumber = {};
    // The setting has fewer steps than can be typed, which is no mistake of the person: the step
    // that holds is shown when the person goes on.
    bool isCoarse = false;
};

// The owner forwards commands, scroll messages and timers of its dialog.
class NumberFields {
 public:
    struct Events {
        // The person begins to change a value, which is still the old one: the time for an undo
        // point. Once while a field has the focus, and once for each movement of a slider.
        std::function<void()> beforeChange = {};
        // Puts the settings back as they were at the last `beforeChange`. Who types 240 has typed 2
        // and 24 before, and a value may push others: each number counts from where typing began.
        std::function<void()> restart = {};
        // `isMoving` is true while a slider is dragged; the last call has it false.
        std::function<void(bool isMoving)> changed = {};
    };
    void Attach(HWND dialog, std::vector<NumberField> fields, Events events);

    // Writes all values into their controls, except into a field that waits for its correction or
    // whose change is just being told.
    void Show();
    // The correction that is waiting; also call it before the dialog closes. The field, or 0.
    int Correct();
    // What is typed from now on is another change, and no text waits for its correction any more;
    // call it when anything else has changed.
    void EndTyping();

    // Answer whether the message belonged to one of the fields.
    bool HandleCommand(int control, int notification);
    bool HandleScroll(int control, int code);
    // The field that was corrected, or 0.
    int HandleTimer(uintptr_t id);

 private:
    void ShowField(const NumberField& field);
    void ShowSlider(const NumberField& field);
    void TakeTypedValue(const NumberField& field);
    void CorrectLater(const NumberField& field, bool isNeeded);

    HWND m_dialog;
    std::vector<NumberField> m_fields;
    Events m_events;
    int m_writing = 0;    // setting a text notifies like typing it
    int m_toCorrect = 0;  // the field whose text isn't its value
    int m_taking = 0;     // the field whose typed value is being taken
    int m_typing = 0;     // the field that is being typed and has its undo point
};

}  // namespace qm
