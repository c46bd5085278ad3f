/*
 * Keeps edit fields and sliders in step with values that are read and written through each field's
 * `value` and `setValue`. Typing and sliding both end in `setValue` and `changed`, with
 * `beforeChange` called ahead of the first change of a step. One timer and `m_toCorrect` serve all
 * fields, so at most one field waits for its correction. `Attach` must come first, since the other
 * methods work on the dialog and the fields it stores.
 */
#include "windows/kit/number_fields.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/controls.h"
#include "platform/services.h"
#include "windows/kit/dialog_items.h"

namespace qm {
namespace {

constexpr uintptr_t kCorrectionTimer = 5024;
constexpr unsigned kCorrectionDelay = 2000;  // ms

}  // namespace

void NumberFields::Attach(HWND dialog, std::vector<NumberField> fields, Events events) {
    m_dialog = dialog;
    m_fields = std::move(fields);
    m_events = std::move(events);
    m_toCorrect = 0;
    for (const NumberField& field : m_fields) {
        // Sliders know only whole positions: with one decimal, a range of 0.5 to 10 becomes 5 to
        // 100.
        const double unit = std::pow(10, field.decimals);
        if (field.slider != 0) {
            SetTrackbarRange(m_dialog, field.slider,
                             static_cast<int>(std::lround(field.smallest * unit)),
                             static_cast<int>(std::lround(field.largest * unit)));
        }
    }
}

void NumberFields::Show() {
    for (const NumberField& field : m_fields) {
        if (field.edit != m_toCorrect) ShowField(field);
        ShowSlider(field);
    }
}

void NumberFields::ShowField(const NumberField& field) {
    // While this is above 0, `HandleCommand` ignores EN_CHANGE; otherwise text written here would
    // be taken for typing.
    ++m_writing;
    if (field.decimals == 0) {
        SetItemIntIfChanged(m_dialog, field.edit, static_cast<int>(std::lround(field.value())));
    } else {
        SetItemFloatIfChanged(m_dialog, field.edit, static_cast<float>(field.value()),
                              field.decimals);
    }
    --m_writing;
}

void NumberFields::ShowSlider(const NumberField& field) {
    if (field.slider == 0) return;
    SetTrackbarPos(m_dialog, field.slider,
                   static_cast<int>(std::lround(field.value() * std::pow(10, field.decimals))));
}

int NumberFields::Correct() {
    KillTimer(m_dialog, kCorrectionTimer);
    const int edit = std::exchange(m_toCorrect, 0);
    for (const NumberField& field : m_fields) {
        if (field.edit != edit) continue;
        ShowField(field);
        // Who has gone on to another field isn't called back.
        if (GetFocus() == GetDlgItem(m_dialog, edit)) FocusItemAndSelect(m_dialog, edit);
        MessageBeep();
    }
    return edit;
}

void NumberFields::TakeTypedValue(const NumberField& field) {
    const TypedNumber typed = ReadNumberField(m_dialog, field.edit);
    const double old = field.value();
    const bool isNumber = !typed.isInvalid && !typed.isEmpty;
    // With a range of 0 to 100, a typed 250 counts as 100 at once while the field still reads 250;
    // an empty field keeps the old value.
    const double value = isNumber ? std::clamp(typed.value, field.smallest, field.largest) : old;
    if (!isNumber || value != typed.value) {
        m_toCorrect = field.edit;
        SetTimer(m_dialog, kCorrectionTimer, kCorrectionDelay);
    } else if (m_toCorrect == field.edit) {
        m_toCorrect = 0;
        KillTimer(m_dialog, kCorrectionTimer);
    }
    // Stands after the timer is set: 250 typed over a value of 100 changes nothing, yet the text
    // must still be corrected.
    if (value == old) return;
    // The flag stays set until `EndTyping`, so the digits typed into one field share a single undo
    // point, made before the value changes.
    if (!std::exchange(m_hasUndoPoint, true) && m_events.beforeChange) m_events.beforeChange();
    field.setValue(value);
    ShowSlider(field);
    m_events.changed(false);
}

bool NumberFields::HandleCommand(int control, int notification) {
    for (const NumberField& field : m_fields) {
        if (field.edit != control) continue;
        if (notification == EN_SETFOCUS) EndTyping();
        if (notification == EN_CHANGE && m_writing == 0) TakeTypedValue(field);
        return true;
    }
    return false;
}

bool NumberFields::HandleScroll(int control, int code) {
    for (const NumberField& field : m_fields) {
        // Fields without a slider have 0 here, which a message with control 0 would match.
        if (field.slider != control || control == 0) continue;
        // `m_isSliding` is still false at the first message of a drag, so later ones make no
        // further undo point.
        if (!m_isSliding && m_events.beforeChange) m_events.beforeChange();
        EndTyping();
        m_isSliding = code != TB_ENDTRACK;
        const double value = GetTrackbarPos(m_dialog, field.slider) / std::pow(10, field.decimals);
        if (value != field.value()) field.setValue(value);
        // The timer may still run; `Correct` then finds 0 and changes no field.
        if (m_toCorrect == field.edit) m_toCorrect = 0;
        ShowField(field);
        m_events.changed(m_isSliding);
        return true;
    }
    return false;
}

int NumberFields::HandleTimer(uintptr_t id) { return id == kCorrectionTimer ? Correct() : 0; }

}  // namespace qm
