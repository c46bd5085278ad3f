#include "windows/raw/navigator_page.h"

#include <algorithm>
#include <cmath>

#include "dialogs/picture_navigator_page.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::picture_navigator_page;

void NavigatorPage::ShowView() {
    m_view = gFrameSource.preview.VisiblePart();
    DrawView(m_view);
}

bool NavigatorPage::Read() {
    RECT room;
    GetItemClientRect(m_window, kPicture, &room);
    SIZE largest{room.right, room.bottom};
    if (gFrameSource.preview.orientation.swapAxes) std::swap(largest.cx, largest.cy);
    if (!m_picture.Read(largest)) return false;
    ShowPicture();
    return true;
}

void NavigatorPage::ShowPicture() {
    if (!m_picture || gFrameList.empty()) return;
    const PackedDib dib = m_picture.Render(gFrameList.front());
    if (!dib) return;
    StretchDibToItem(dib, m_window, kPicture, GetDibRect(dib));
    ShowView();
}

NavigatorPage::PicturePlace NavigatorPage::Place() const {
    PreviewGeometry whole = gFrameSource.preview;
    whole.visible.reset();
    double width = whole.imageWidth, height = whole.imageHeight;
    if (whole.orientation.swapAxes) std::swap(width, height);
    RECT room;
    GetItemClientRect(m_window, kPicture, &room);
    const double scale = std::min(room.right / width, room.bottom / height);
    const RECT place = FitPictureInRect({static_cast<int32_t>(std::lround(width * scale)),
                                         static_cast<int32_t>(std::lround(height * scale))},
                                        room);
    whole.area = {0, 0, GetRectWidth(place), GetRectHeight(place)};
    // As it is before the picture is turned.
    if (whole.orientation.swapAxes) std::swap(whole.area.right, whole.area.bottom);
    return {whole, {place.left, place.top}};
}

DoublePoint NavigatorPage::ToImage(POINT onItem) const {
    const PicturePlace place = Place();
    return PreviewPointToImage(place.geometry,
                               {onItem.x - place.corner.x, onItem.y - place.corner.y});
}

// The frame can be moved, and called to where it isn't.
bool NavigatorPage::OnSetCursor(HWND) {
    if (!IsMouseOn(kPicture)) return false;
    const DoublePoint point = ToImage(CursorInWindow(GetDlgItem(m_window, kPicture)));
    return SetCursorShape(IsPointInRect(point, m_view) ? kHandCursor : kTargetCursor);
}

void NavigatorPage::DrawView(const DoubleRect& view) const {
    constexpr COLORREF kFrameColor = RGB(255, 74, 74);
    const HWND item = GetDlgItem(m_window, kPicture);
    const PicturePlace place = Place();
    const RECT rect = ImageRectToPreviewRect(place.geometry, view);
    const int32_t left = place.corner.x + rect.left + 1, right = place.corner.x + rect.right - 1;
    const int32_t top = place.corner.y + rect.top + 1, bottom = place.corner.y + rect.bottom - 1;
    ClearOverlay(item);
    const HDC dc = GetOverlayDC(item);
    {
        const SelectedPen pen(dc, PS_SOLID, 2, kFrameColor);
        const POINT corners[] = {
            {left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}};
        Polyline(dc, corners);
    }
    ReleaseDC(item, dc);
}

void NavigatorPage::DragView(POINT pressed) {
    const PreviewGeometry& image = gFrameSource.preview;
    DoubleRect view = m_view;
    const auto moveTo = [&](double x, double y) {
        view.x = std::clamp(x, 0.0, std::max(image.imageWidth - view.width, 0.0));
        view.y = std::clamp(y, 0.0, std::max(image.imageHeight - view.height, 0.0));
        DrawView(view);
    };
    const DoublePoint start = ToImage(pressed);
    if (!IsPointInRect(start, view)) moveTo(start.x - view.width / 2, start.y - view.height / 2);
    const DoubleRect before = view;
    FollowDrag(GetDlgItem(m_window, kPicture), pressed, [&](POINT point) {
        const DoublePoint now = ToImage(point);
        moveTo(before.x + now.x - start.x, before.y + now.y - start.y);
    });
    ZoomToImageRect(view);
    ShowView();
}

bool NavigatorPage::OnMouse(const MouseInput& mouse) {
    if (!mouse.IsLeft(MouseInput::Press) || mouse.control != GetDlgItem(m_window, kPicture))
        return false;
    DragView(mouse.point);
    return true;
}

}  // namespace qm
