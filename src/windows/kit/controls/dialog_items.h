// Reading and writing the controls of a dialog by id. Values are written only when the control
// doesn't show them yet, so that nothing flickers and no cursor jumps while a person types; numbers
// are read with "." or "," as the decimal point.
#pragma once

#include <string>
#include <string_view>

#include "platform/dialog.h"
#include "platform/gdi.h"

namespace qm {

// As with the close box, after what waits already.
bool PostClose(HWND window);
// As if the person had chosen it in a menu: at once, or after what waits already.
void SendCommand(HWND window, int command);
bool PostCommand(HWND window, int command);

void EnableItem(HWND window, int item, bool enable);
bool IsItemChecked(HWND window, int item);
void SetItemCheck(HWND window, int item, bool checked);

std::string GetItemText(HWND window, int item);
bool SetItemText(HWND window, int item, std::string_view text);
// The text with this number.
bool SetItemString(HWND window, int item, int stringId);
// These repaint the item at once. False when it is missing.
bool SetItemTextIfChanged(HWND window, int item, std::string_view text);
// Also replaces a text that isn't a number.
bool SetItemIntIfChanged(HWND window, int item, int value);
// Leaves a text alone that isn't a number (a person may be typing it), unless `force` is set. False
// when it wrote nothing.
bool UpdateItemInt(HWND window, int item, int value, bool force = false);
// Writes when the text is no number or, with that many decimals, another one. False when it wrote
// nothing.
bool SetItemFloatIfChanged(HWND window, int item, float value, int decimals);

struct TypedNumber {
    double value = 0;
    bool isInvalid = false;  // it isn't one number with at most one decimal point or comma
    bool isEmpty = false;
};
// `value` is `fallback` for an empty or invalid text.
TypedNumber ReadNumberField(HWND window, int item, double fallback = 0);

// Characters `start` to `end`; 0 and -1 select all.
void SelectText(HWND edit, int start = 0, int end = -1);
// In place of what is selected, as if the person had typed it.
void TypeText(HWND edit, const std::string& text);
void FocusItemAndSelect(HWND window, int item, int start = 0, int end = -1);
void SetButtonImageIfChanged(HWND window, int item, HBITMAP bitmap);
// An icon that switches something looks pressed while it is on.
void ShowSwitch(HWND window, int item, bool isOn, HBITMAP on, HBITMAP off);

// The arrow of a button that folds a part of its dialog away.
void ShowFolded(HWND window, int button, bool isFolded);

// Looks pressed in, as while something is open or on.
void ShowPressed(HWND window, int button, bool isPressed);

// A progress bar, 0 to 100.
void ShowProgress(HWND window, int bar, int percent);
// Something is going on, and nobody knows for how long.
void ShowBusy(HWND window, int bar);

// The arrows beside a number.
void SetArrowsRange(HWND window, int arrows, int smallest, int largest);
void SetArrowsValue(HWND window, int arrows, int value);
int GetArrowsValue(HWND window, int arrows);

int GetTrackbarPos(HWND window, int item);
void SetTrackbarPos(HWND window, int item, int position);
void SetTrackbarRange(HWND window, int item, int smallest, int largest);
// The position as a part of the range, 0 to 1.
double GetTrackbarFraction(HWND window, int item);
void SetTrackbarFraction(HWND window, int item, double fraction);

}  // namespace qm
