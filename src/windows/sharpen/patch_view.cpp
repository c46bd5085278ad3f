/*
 * Draws a part of a picture on an item of a window, at a whole-number zoom and an offset from the
 * middle. ChangeZoom and Move only change this state, and the next Draw shows it. The geometry is
 * worked out for the unturned picture, so both the size of the item and the movement of the mouse
 * are converted first.
 */
#include "windows/sharpen/patch_view.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/source/preview_orientation.h"
#include "windows/kit/draw_dib.h"
#include "windows/kit/window_places.h"

namespace qm {
namespace {

// Which pixels of a side are seen, and where they begin on the item.
struct SeenSide {
    int32_t first = 0;
    int32_t count = 0;
    int32_t start = 0;
};

// With 90 pixels, room for 120 and a zoom of 4, 30 pixels are seen and the offset can lie between
// -30 and 30. An offset of 45 is cut to 30 and written back, and the first pixel is then 60.
SeenSide FindSeenSide(int32_t pixels, int32_t room, int zoom, double& offset) {
    SeenSide side;
    side.count = std::min(pixels, std::max(room / zoom, 1));
    const double slack = (pixels - side.count) / 2.0;
    offset = std::clamp(offset, -slack, slack);
    side.first =
        std::clamp(static_cast<int32_t>(std::lround(slack + offset)), 0, pixels - side.count);
    side.start = (room - side.count * zoom) / 2;
    return side;
}

}  // namespace

void PatchView::ChangeZoom(int step) { m_zoom = std::clamp(m_zoom + step, 1, kLargestZoom); }

void PatchView::Move(int dx, int dy) {
    const Orientation orientation = CurrentOrientation();
    if (orientation.swapAxes) {
        // The picture was turned clockwise: what lies further right was higher up.
        std::swap(dx, dy);
        dy = -dy;
    }
    // Mirroring is undone after the axes are swapped, so mirrorX and mirrorY refer to the axes of
    // the unturned picture. Dividing by the zoom turns screen pixels into picture pixels.
    m_offsetX -= double{1} * (orientation.mirrorX ? -dx : dx) / m_zoom;
    m_offsetY -= double{1} * (orientation.mirrorY ? -dy : dy) / m_zoom;
}

void PatchView::Draw(const PackedDib& picture, HWND window, int item) {
    const SIZE room = GetUnturnedItemSize(window, item);
    // The height comes before the width here.
    PackedDib shown = CreateDib(room.cy, room.cx, 32, true);
    if (!shown) return;
    FillDib(shown, RGB(255, 255, 255));
    if (picture) {
        const SeenSide x = FindSeenSide(GetDibWidth(picture), room.cx, m_zoom, m_offsetX);
        const SeenSide y = FindSeenSide(GetDibHeight(picture), room.cy, m_zoom, m_offsetY);
        StretchBitmap(picture, {x.first, y.first, x.first + x.count, y.first + y.count}, shown,
                      {x.start, y.start, x.start + x.count * m_zoom, y.start + y.count * m_zoom},
                      true);
    }
    DrawDib(shown, window, item, true);
}

SIZE GetUnturnedItemSize(HWND window, int item) {
    RECT client{};
    GetItemClientRect(window, item, &client);
    SIZE size{std::max(client.right - client.left, 1), std::max(client.bottom - client.top, 1)};
    // On a quarter turn an item of 300 by 200 needs a picture of 200 by 300.
    if (OrientationSwapsAxes()) std::swap(size.cx, size.cy);
    return size;
}

}  // namespace qm
