// Formatted texts on the screen and on paper, and the control that edits them
// (WindowType::RichEdit). Lines break at the same places at every size, so that the screen shows
// what the printer will do.
#pragma once

#include "platform/base/rich_text.h"
#include "platform/gdi.h"

namespace qm {

// Size in device pixels of the text wrapped at `width`; `pixelsPerPoint` is the zoom.
SIZE MeasureRichText(const RichText& text, int width, double pixelsPerPoint);
// Wraps the text at the width of `place` and clips it there. `degrees` turn it clockwise about
// `centre`.
bool DrawRichText(HDC dc, const RECT& place, const RichText& text, double pixelsPerPoint,
                  double degrees = 0, POINT centre = {});

// --- The editing control --------------------------------------------------------------------

inline constexpr int EN_SELCHANGE = 0x0702;  // beside EN_CHANGE, EN_SETFOCUS and EN_KILLFOCUS

void SetRichText(HWND edit, const RichText& text, double pixelsPerPoint);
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
void ReplaceRichSelection(HWND edit, std::string_view text);
RECT GetRichCaret(HWND edit);  // client coordinates

}  // namespace qm
