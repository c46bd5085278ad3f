// Every control explains itself twice: in a tooltip when the mouse rests on it, and in the help
// line at the bottom of the main window while the mouse is over it. Both take their text from the
// tables in resources/tooltips, one file for each dialog: lines of control id, text number and, for
// a warning, the word "red".
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "platform/controls.h"
#include "windows/kit/dialogs/timers.h"

namespace qm {

struct HelpText {
    std::string text;
    bool isWarning = false;
};

bool HasHelpTable(int dialogId);
// The text of a control; `window` is the dialog or page that holds it. A hidden control has none.
HelpText GetTooltipText(int dialogId, HWND window, int control);

// Some controls have other texts in some states of their dialog. The dialog's room sets the
// function that answers the id under which the text stands, which is often that of no control.
using HelpVariant = std::function<int(int control)>;
void SetHelpVariant(int dialogId, HelpVariant variant);
// What controls without a text of their own say; an empty text is none.
void SetHelpFallback(int dialogId, std::function<std::string()> text);
// While it answers a text, the help line shows it in place of all others.
void SetHelpOverride(std::function<std::optional<HelpText>()> text);

// Dialogs derived from `DialogPanelBase` do by themselves what follows.

// --- Tooltips -------------------------------------------------------------------------------

// All controls of the dialog's table. The texts are asked for with TTN_NEEDTEXT, which the dialog
// answers with `SupplyTooltipText`.
void AddDialogTooltips(int dialogId, HWND dialog);
void RemoveDialogTooltips(HWND dialog);
void SupplyTooltipText(int dialogId, HWND dialog, NMHDR* request);

// A part of a control; the text is asked for like those above.
void AddItemTooltipInRect(HWND window, int control, const RECT& rect);
void RemoveItemTooltip(HWND window, int control);

// --- Help line ------------------------------------------------------------------------------

// How often dialogs call `UpdateHelpLine`, and the timer that they use for it.
inline constexpr unsigned kHelpLineInterval = 200;  // ms; wakes up with the timers of 100

// Shows the text of what is under the mouse, if that belongs to this dialog or page and its window
// is the active one.
void UpdateHelpLine(HWND dialog, int dialogId);
// In which the main window paints the line.
COLORREF GetHelpLineColor();

// What the main window is doing, and nothing when that is over. Also ends the latest news.
void SetHelpLine(const std::string& text);
// What was done last, such as that a file was written. It stands in the line until the mouse comes
// to something else that has a text, or until `SetHelpLine`.
void ShowNews(const std::string& text);
// For windows that hide the main window; they show it until `SetHelpLine`.
const std::string& LatestNews();
bool IsNewsInHelpLine();

}  // namespace qm
