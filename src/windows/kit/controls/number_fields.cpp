/*
 * Ties edit fields and sliders to the settings behind them through the callbacks of each
 * `NumberField`. Typing arrives in `HandleCommand` and is read, limited and stored by
 * `TakeTypedValue`; sliding arrives in `HandleScroll`, which turns a position into a value. Each
 * path then updates the other control and tells `changed`. Four members carry the state between
 * messages: which field is being typed, which waits for its correction, which is just being told,
 * and whether the code itself is writing. A single timer serves the delayed correction of all
 * fields.
 */
#include "windows/kit/controls/number_fields.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/controls.h"
#include "platform/services.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/dialogs/timers.h"

namespace qm {
namespace {

constexpr unsigned kCorrectionDelay = 2000;  // ms

// Of the slider that moves. Who goes back to its first position gets the very value from there.
struct SlideStart {
    int position = 0;
    double value = 0;
};
// Set when a movement begins and shared by all `NumberFields` objects.
SlideStart gSlideStart;

double UnitOf(const NumberField& field) { return std::pow(10, field.decimals); }

// Without a table, a step of 5 puts the value 40 at position 8; without a step, one decimal puts
// 2.5 at position 25. `ValueAt` is the way back, so the two must change together.
int PositionOf(const NumberField& field, double value) {
    const SliderScale& scale = field.sliderScale;
    if (!scale.positions.empty()) {
        // Values beyond the scale can be typed only.
        const auto [least, most] = std::ranges::minmax(scale.values);
        value = LinearTable(scale.values, scale.positions).Evaluate(std::clamp(value, least, most));
    } else {
        value = field.sliderStep != 0 ? value / field.sliderStep : value * UnitOf(field);
    }
    return static_cast<int>(std::lround(value));
}

double ValueAt(const NumberField& field, int position) {
    const SliderScale& scale = field.sliderScale;
    const double unit = UnitOf(field);
    if (scale.positions.empty()) {
        return field.sliderStep != 0 ? position * field.sliderStep : position / unit;
    }
    const double value = LinearTable(scale.positions, scale.values).Evaluate(position);
    // The table gives values between the steps, so they are rounded to the decimals of the field:
    // with one decimal, 3.14159 becomes 3.1.
    return std::floor(value * unit + 0.5) / unit;
}

double LimitValue(const NumberField& field, double value) {
    if (field.limits) {
        const NumberRange range = field.limits();
        // Not `std::clamp`, which needs its bounds in order: where moving limits cross, the
        // smallest wins here.
        value = std::max(range.smallest, std::min(value, range.largest));
    }
    // Limits that keep a distance from another value may lie beyond the ends.
    return std::clamp(value, field.smallest, field.largest);
}

// Settings may round a value.
bool Shows(const NumberField& field, double typed) {
    // A coarse setting may store another number than the typed one, so only a number cut by the
    // limits counts as wrong.
    if (field.isCoarse) return LimitValue(field, typed) == typed;
    // The tolerance is a hundredth of the last decimal, 0.001 for one decimal, and lets through
    // what is lost in storing the value.
    return std::abs(field.value() - typed) < 0.01 / UnitOf(field);
}

}  // namespace

void NumberFields::Attach(HWND dialog, std::vector<NumberField> fields, Events events) {
    m_dialog = dialog;
    m_fields = std::move(fields);
    m_events = std::move(events);
    // An empty function would throw when called; `beforeChange` and `restart` are tested at each
    // use instead.
    if (!m_events.changed) m_events.changed = [](bool) {};
    m_toCorrect = 0;
    m_typing = 0;
    for (const NumberField& field : m_fields) {
        if (field.slider == 0) continue;
        // The slider spans the fixed ends. The moving `limits` act only when a value is taken.
        SetTrackbarRange(m_dialog, field.slider, PositionOf(field, field.smallest),
                         PositionOf(field, field.largest));
    }
}

void NumberFields::Show() {
    for (const NumberField& field : m_fields) {
        // The text is left alone here, but the slider still follows the value.
        if (field.edit != m_toCorrect && field.edit != m_taking) ShowField(field);
        ShowSlider(field);
    }
}

void NumberFields::ShowField(const NumberField& field) {
    if (field.edit == 0) return;
    const double value = field.value();
    const bool hasNumber = !field.hasNumber || field.hasNumber();
    if (field.hasNumber) EnableItem(m_dialog, field.edit, hasNumber);
    // Setting the text sends `EN_CHANGE` before the call returns; `HandleCommand` ignores it while
    // this count isn't 0.
    ++m_writing;
    if (!hasNumber) {
        SetItemTextIfChanged(m_dialog, field.edit, "------");
    } else if (field.emptyIsZero && value == 0) {
        SetItemTextIfChanged(m_dialog, field.edit, "");
    } else if (field.decimals == 0) {
        SetItemIntIfChanged(m_dialog, field.edit, static_cast<int>(std::lround(value)));
    } else {
        SetItemFloatIfChanged(m_dialog, field.edit, static_cast<float>(value), field.decimals);
    }
    --m_writing;
}

void NumberFields::ShowSlider(const NumberField& field) {
    if (field.slider != 0) {
        SetTrackbarPos(m_dialog, field.slider, PositionOf(field, field.value()));
    }
}

void NumberFields::CorrectLater(const NumberField& field, bool isNeeded) {
    if (isNeeded) {
        m_toCorrect = field.edit;
        // Setting the same timer again restarts it, so the delay runs from the last change of the
        // text.
        SetTimer(m_dialog, kFieldTimer, kCorrectionDelay);
    } else if (m_toCorrect == field.edit) {
        // Only the waiting field may call off the correction; another one leaves it pending.
        m_toCorrect = 0;
        KillTimer(m_dialog, kFieldTimer);
    }
}

void NumberFields::EndTyping() {
    m_typing = 0;
    if (std::exchange(m_toCorrect, 0) != 0) KillTimer(m_dialog, kFieldTimer);
}

int NumberFields::Correct() {
    KillTimer(m_dialog, kFieldTimer);
    const int edit = std::exchange(m_toCorrect, 0);
    for (const NumberField& field : m_fields) {
        if (field.edit != edit || edit == 0) continue;
        // Has to be read before `ShowField` fills the field again. A field left empty gets its
        // value back without a beep.
        const bool isEmpty = GetItemText(m_dialog, edit).empty();
        m_typing = 0;
        ShowField(field);
        if (isEmpty) continue;
        // Who has gone on to another field isn't called back.
        if (GetFocus() == GetDlgItem(m_dialog, edit)) FocusItemAndSelect(m_dialog, edit);
        MessageBeep();
    }
    return edit;
}

void NumberFields::TakeTypedValue(const NumberField& field) {
    const TypedNumber typed = ReadNumberField(m_dialog, field.edit);
    // A slip leaves the value as it is.
    if (typed.isInvalid && !field.emptyIsZero) return CorrectLater(field, true);

    // `before` is what was told last, `old` is the value from before the typing. Say 50 was set
    // and 2 is typed, then 24: the second time `before` is 2, `restart` brings back 50, and 24 is
    // applied to that.
    const double before = field.value();
    if (m_typing == field.edit && m_events.restart) m_events.restart();
    const double old = field.value();
    const bool isNumber = !typed.isInvalid && !typed.isEmpty;
    const double wanted = isNumber ? typed.value : field.emptyIsZero ? 0 : old;
    const double value = LimitValue(field, wanted);
    if (value != old) {
        // Only the first change of a typing run gets an undo point, and it comes before
        // `setValue`, while the old value still stands.
        if (m_typing != field.edit && m_events.beforeChange) m_events.beforeChange();
        m_typing = field.edit;
        field.setValue(value);
    }
    CorrectLater(field, isNumber ? !Shows(field, typed.value) : !typed.isEmpty);
    if (typed.isEmpty && !field.emptyIsZero) {
        // The emptied field is marked without a timer, so `Show` leaves it empty until the focus
        // goes. A timer still running for another field would fill it too early.
        KillTimer(m_dialog, kFieldTimer);
        m_toCorrect = field.edit;
    }
    ShowSlider(field);
    // Compared with `before`, not with `old`: typing 5 and then 50 over a 50 sets nothing the
    // second time, yet the value went from 5 back to 50 and must be told.
    if (field.value() == before) return;
    // If `changed` calls `Show`, the text under the caret isn't rewritten.
    m_taking = field.edit;
    m_events.changed(false);
    m_taking = 0;
}

bool NumberFields::HandleCommand(int control, int notification) {
    for (const NumberField& field : m_fields) {
        if (field.edit != control) continue;
        // Coming back to a field begins a new change with its own undo point.
        if (notification == EN_SETFOCUS) m_typing = 0;
        const bool isLeft = notification == EN_KILLFOCUS && m_toCorrect == control;
        if (isLeft && GetItemText(m_dialog, control).empty()) Correct();
        if (field.isCoarse && notification == EN_KILLFOCUS && m_toCorrect != control)
            ShowField(field);
        if (notification == EN_CHANGE && m_writing == 0) TakeTypedValue(field);
        return true;
    }
    return false;
}

bool NumberFields::HandleScroll(int control, int code) {
    for (const NumberField& field : m_fields) {
        // Fields without a slider hold 0 there, so a control of 0 must not match them.
        if (field.slider != control || control == 0) continue;
        const bool begins = BeginsSliding(GetDlgItem(m_dialog, control), code);
        // After typing, a slider message counts as a new change even when it isn't the start of a
        // movement.
        if (begins || m_typing != 0) {
            if (m_events.beforeChange) m_events.beforeChange();
            gSlideStart = {PositionOf(field, field.value()), field.value()};
        }
        m_typing = 0;
        const int position = GetTrackbarPos(m_dialog, field.slider);
        // A value between two positions stays while its slider isn't moved.
        if (position != PositionOf(field, field.value())) {
            // With whole steps, 12.3 stands at position 12. Dragging to 15 and back gives 12.3
            // again, not 12.
            field.setValue(position == gSlideStart.position
                               ? gSlideStart.value
                               : LimitValue(field, ValueAt(field, position)));
        }
        // The timer may still fire; `Correct` then finds 0, stops it and changes no field.
        if (m_toCorrect == field.edit) m_toCorrect = 0;
        ShowField(field);
        m_events.changed(code != TB_ENDTRACK);
        return true;
    }
    return false;
}

int NumberFields::HandleTimer(uintptr_t id) { return id == kFieldTimer ? Correct() : 0; }

}  // namespace qm
