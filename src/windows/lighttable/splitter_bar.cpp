#include "windows/lighttable/splitter_bar.h"

#include <utility>

#include "engine/base/geometry/rects.h"
#include "platform/resources.h"
#include "windows/kit/main_window/preview_item.h"

namespace qm {

SplitterBar::SplitterBar(HWND parent, int item, std::function<void(int top)> dragged)
    : PaneControl(parent, item, PaneKind::kSplitter), m_dragged(std::move(dragged)) {}

bool SplitterBar::OnSetCursor(POINT) {
    SetCursor(LoadCursor(IDC_SIZENS));
    return true;
}

bool SplitterBar::OnLButtonDown(POINT pressed, bool) {
    const int held = pressed.y - GetRectInParent().top;
    FollowDrag(GetParentWindow(), pressed, [&](POINT now) { m_dragged(now.y - held); });
    return true;
}

// A short line that looks as if it could be held.
void SplitterBar::DrawContent(HDC dc) {
    constexpr int kLength = 40, kThickness = 2;
    RECT grip{0, 0, kLength * Scale(), kThickness * Scale()};
    CenterRectOn(grip, GetContentRect());
    FillRect(dc, grip, GetSysColorBrush(COLOR_BTNSHADOW));
}

}  // namespace qm
