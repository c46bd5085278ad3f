#include "windows/lighttable/exif_list.h"

#include <algorithm>

#include "engine/base/geometry/rects.h"
#include "platform/resources.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/panes/pane_drawing.h"

namespace qm {
namespace {

int GetExifRowHeight(HWND pane) { return UnitsToPixels(pane, 17); }

}  // namespace

void DrawExifRows(HDC dc, const std::vector<ExifRow>& rows, const RECT& place, HWND pane,
                  int skipped) {
    constexpr int kPoints = 8, kInset = 5, kGap = 1;
    constexpr COLORREF kText = RGB(0x20, 0x24, 0x28);  // on rows that are light on all desktops
    const ScaledFont font(dc, kPoints);
    SetTextColor(dc, kText);
    SetBkMode(dc, TRANSPARENT);
    const int middle = place.left + GetRectWidth(place) * 2 / 5;
    const int height = GetExifRowHeight(pane), inset = UnitsToPixels(pane, kInset);
    int top = place.top - skipped;
    for (const ExifRow& row : rows) {
        const RECT line{place.left, top, place.right, top + height};
        top += height;
        if (line.bottom <= place.top) continue;
        if (line.top >= place.bottom) break;
        FillRect(dc, {line.left, line.top, line.right, line.bottom - UnitsToPixels(pane, kGap)},
                 SolidBrush(row.color));
        const auto write = [&](const std::string& text, int left, int right) {
            RECT cell{left + inset, line.top, right - inset, line.bottom};
            DrawText(dc, text, &cell, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
        };
        write(row.label, line.left, middle);
        write(row.value, middle, line.right);
    }
}

void ExifListPane::ShowFile(const std::string& path) {
    m_rows = ReadExifRows(path, false);
    ScrollToStart();
    Redraw();
}

void ExifListPane::DrawContent(HDC dc) {
    constexpr int kNothingNoted = 62336;
    if (m_rows.empty()) DrawPaneHint(dc, GetContentRect(), LoadString(kNothingNoted));
    DrawExifRows(dc, m_rows, GetContentRect(), Item(), GetScrollPos(kVertical));
}

SIZE ExifListPane::GetContentSize() const {
    return {0, static_cast<int>(m_rows.size()) * GetExifRowHeight(Item())};
}

void ExifListPane::ComputeScrollSteps() {
    ScrollAxis& axis = Axis(kVertical);
    axis.line = GetExifRowHeight(Item());
    axis.page = std::max(GetRectHeight(GetContentRect()) / axis.line, 1) * axis.line;
}

}  // namespace qm
