// Formatted texts on the screen and on paper, and the control that edits them
// (WindowType::RichEdit). Lines break at the same places at every size, so that the screen shows
// what the printer will do.
#pragma once

#include <functional>
#include <optional>

#include "platform/base/rich_text.h"
#include "platform/gdi.h"

namespace qm {

struct RichTextSize {
    double width = 0;
    double height = 0;
};
// Of a text whose lines break at a width, all in points.
RichTextSize MeasureRichText(const RichText& text, double width);
// Draws from the top left corner of `place` and clips there; `pixelsPerPoint` is the zoom. Lines
// break at `wrapPoints`, or without it at the width of `place`. `degrees` turn the text clockwise
// about `centre`.
bool DrawRichText(HDC dc, const RECT& place, const RichText& text, double pixelsPerPoint,
                  double degrees = 0, POINT centre = {}, double wrapPoints = 0);

// --- The editing control --------------------------------------------------------------------

inline constexpr int EN_SELCHANGE = 0x0702;  // beside EN_CHANGE, EN_SETFOCUS and EN_KILLFOCUS

// As `DrawRichText` draws it. The text grows downwards beyond the control and scrolls with the
// caret.
void SetRichText(HWND edit, const RichText& text, double pixelsPerPoint, double wrapPoints = 0);
RichText GetRichText(HWND edit);

struct RichSelection {
    int start = 0;  // in characters of the control
    int end = 0;
    RichFormat format;  // of its first character; a style that only a part has counts as set
    RichAlign align = RichAlign::kLeft;
};
RichSelection GetRichSelection(HWND edit);

enum class RichPart { kFace, kPoints, kBold, kItalic, kUnderline, kColor };
// Takes one part of the format over to the selected text, or to what is typed next.
void FormatRichSelection(HWND edit, RichPart part, const RichFormat& format);
void AlignRichSelection(HWND edit, RichAlign align);
void ReplaceRichTextSelection(HWND edit, std::string_view text);
RECT GetRichCaret(HWND edit);  // client coordinates

// The desktop's dialogs for what is selected. `changed` hears of each choice while they are open,
// so that the text can show it; nothing is answered when they are cancelled.
std::optional<RichFormat> ChooseTextFont(HWND owner, const RichFormat& initial,
                                         const std::function<void(const RichFormat&)>& changed);
std::optional<COLORREF> ChooseTextColor(HWND owner, COLORREF initial,
                                        const std::function<void(COLORREF)>& changed);

}  // namespace qm
