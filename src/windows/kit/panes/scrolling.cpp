#include "windows/kit/panes/scrolling.h"

#include <algorithm>

namespace qm {

void ShowScrollAxis(HWND bar, int content, int view, ScrollAxis& axis) {
    axis.position = std::clamp(axis.position, 0, std::max(content - view, 0));
    SCROLLINFO info;
    info.fMask = SIF_ALL | SIF_DISABLENOSCROLL;
    info.nMax = std::max(content - 1, 0);
    info.nPage = static_cast<unsigned>(std::max(view, 1));
    info.nPos = axis.position;
    SetScrollInfo(bar, info);
}

bool FollowScrollBar(HWND bar, int code, ScrollAxis& axis) {
    SCROLLINFO info;
    if (!GetScrollInfo(bar, &info)) return false;
    int position = axis.position;
    switch (code) {
        case SB_LINEUP:
            position -= axis.line;
            break;
        case SB_LINEDOWN:
            position += axis.line;
            break;
        case SB_PAGEUP:
            position -= axis.page;
            break;
        case SB_PAGEDOWN:
            position += axis.page;
            break;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK:
            position = info.nTrackPos;
            break;
        case SB_TOP:
            position = info.nMin;
            break;
        case SB_BOTTOM:
            position = info.nMax;
            break;
        default:
            return false;
    }
    const int last = std::max(info.nMax - static_cast<int>(info.nPage) + 1, info.nMin);
    info.fMask = SIF_POS;
    info.nPos = std::clamp(position, info.nMin, last);
    SetScrollInfo(bar, info);
    const bool hasMoved = info.nPos != axis.position;
    axis.position = info.nPos;
    return hasMoved;
}

}  // namespace qm
