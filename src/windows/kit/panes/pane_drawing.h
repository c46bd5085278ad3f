// What the panes of the light table, the page layout and the folder trees draw with: their frame,
// small pictures and texts of a given size.
#pragma once

#include <string_view>

#include "platform/gdi.h"

namespace qm {

// A raised frame inside the rectangle, three units wide. Scheme 0 has the colours of the desktop; 1
// to 6 are red, green, blue, cyan, magenta and yellow, for frames that mark something.
void Draw3DFrame(HDC dc, const RECT& rect, int scheme);

// A picture of the resources in the middle of the rectangle, in its own size.
void DrawPaneBitmap(HDC dc, const RECT& rect, int bitmapId);

struct FontStyle {
    bool bold = false;
    bool italic = false;
};
// The desktop's font in another size, selected into the dc while this lives.
class ScaledFont {
 public:
    ScaledFont(HDC dc, int points, FontStyle style = {});
    ~ScaledFont();
    ScaledFont(const ScaledFont&) = delete;
    ScaledFont& operator=(const ScaledFont&) = delete;

 private:
    HDC m_dc;
    HFONT m_font;
    HFONT m_old;
};

// In the middle of a pane that is empty: what it is for, or why.
void DrawPaneHint(HDC dc, RECT content, std::string_view text);

}  // namespace qm
