/*
 * Computes and draws a patch of the image twice, without and with the filter, so that the person
 * can compare them. Read fetches the patch for the present size of the items, Render makes both
 * pictures from it, and Draw puts them on the dialog. Both are drawn with the same zoom and
 * offsets, so moving one moves the other. Sizes and offsets are kept as the patch lies before it
 * is turned, and movements of the mouse are converted to that.
 */
#include "windows/sharpen/patch_pictures.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/frames/frame_list.h"
#include "engine/settings/general_settings.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/preview_orientation.h"
#include "platform/base/string_table.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/kit/controls/held_button.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kLargestZoom = 8;
constexpr int kHintText = 60553;

// Which pixels of a side are seen, and where they begin on the item.
struct SeenSide {
    int32_t first = 0;
    int32_t count = 0;
    int32_t start = 0;
};

// With 400 pixels, room for 200 and a zoom of 2, 100 pixels are seen and the slack is 150 to
// either side, so offset 0 begins at pixel 150. A side of 50 pixels is seen whole and begins at 50
// on the item, centred. The clamped offset goes back to the caller, so that dragging past the edge
// doesn't add up.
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

// The size of an item for a picture that isn't turned yet.
SIZE GetUnturnedItemSize(HWND window, int item) {
    RECT client{};
    GetItemClientRect(window, item, &client);
    // At least 1 by 1, so that an item without any area still gives a usable size.
    SIZE size{std::max(client.right - client.left, 1), std::max(client.bottom - client.top, 1)};
    if (OrientationSwapsAxes()) std::swap(size.cx, size.cy);
    return size;
}

void MakeDibGrey(PackedDib& dib) {
    if (!dib) return;
    const Rows<uint8_t> rows = GetDibRows(dib);
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int32_t x = 0; x < rows.width; ++x) {
            // The plain mean of the three planes, rounded down: 10, 20 and 31 give 20. The sum
            // needs an int, as it can reach 765.
            const int sum = rows.At(x, y, 0) + rows.At(x, y, 1) + rows.At(x, y, 2);
            for (int plane = 0; plane < 3; ++plane)
                rows.At(x, y, plane) = static_cast<uint8_t>(sum / 3);
        }
    }
}

}  // namespace

void PatchPictures::Attach(HWND window, int before, int after) {
    m_window = window;
    m_beforeItem = before;
    m_afterItem = after;
}

ImageError PatchPictures::Read(const DoublePoint& centre) {
    m_centre = centre;
    m_size = GetUnturnedItemSize(m_window, m_afterItem);
    return m_patch.Read(centre, m_size, CurrentFrame());
}

bool PatchPictures::HaveNewSize() const {
    // The size depends on the orientation too, so a quarter turn counts as a new size unless the
    // item is square.
    return GetUnturnedItemSize(m_window, m_afterItem) != m_size;
}

void PatchPictures::Render(bool filters) {
    // Without a patch there is nothing to read again, so the present size is noted and HaveNewSize
    // stays false until the next change.
    if (!m_patch) m_size = GetUnturnedItemSize(m_window, m_afterItem);
    FrameSettings frame = CurrentFrame();
    const SharpenMode mode = GetSharpenMode(frame);
    m_before = m_patch.Render(frame, false);
    // Works on the local copy of the frame, so the person's settings stay as they are. The
    // descreening must then be rendered too, hence `filters` becomes true.
    if (!filters && mode == SharpenMode::UsmDescreen) {
        // What is compared there is the sharpening.
        ChooseSharpenMode(frame, SharpenMode::Descreen);
        filters = true;
    }
    m_after = m_patch.Render(frame, filters);
    // Uses the mode from before the switch above, so holding the button doesn't change whether the
    // pictures are grey.
    if (gGeneralSettings.internalUnsharpPrevMonochrome && !IsDescreenMode(mode)) {
        MakeDibGrey(m_before);
        MakeDibGrey(m_after);
    }
    Draw();
}

void PatchPictures::Draw() {
    if (!m_patch) {
        DrawHint(m_window, m_beforeItem, LoadString(kHintText));
        DrawHint(m_window, m_afterItem, "");
        return;
    }
    DrawPicture(m_before, m_beforeItem);
    DrawPicture(m_after, m_afterItem);
}

// Fills the item; white where there is no picture.
void PatchPictures::DrawPicture(const PackedDib& picture, int item) {
    const SIZE room = GetUnturnedItemSize(m_window, item);
    PackedDib shown = CreateDib(room);
    if (!shown) return;
    FillDib(shown, RGB(255, 255, 255));
    if (picture) {
        // This also corrects the offsets. They are only brought into range here, when a picture is
        // drawn.
        const SeenSide x = FindSeenSide(GetDibWidth(picture), room.cx, m_zoom, m_offsetX);
        const SeenSide y = FindSeenSide(GetDibHeight(picture), room.cy, m_zoom, m_offsetY);
        StretchBitmap(picture, {x.first, y.first, x.first + x.count, y.first + y.count}, shown,
                      {x.start, y.start, x.start + x.count * m_zoom, y.start + y.count * m_zoom},
                      Scaling::kNearest);
    }
    DrawDib(shown, m_window, item);
}

void PatchPictures::ChangeZoom(int step) {
    m_zoom = std::clamp(m_zoom + step, 1, kLargestZoom);
    Draw();
}

void PatchPictures::ResetZoom() {
    m_zoom = 1;
    // Doesn't draw; the change is seen with the next Draw.
    m_offsetX = m_offsetY = 0;
}

void PatchPictures::Move(int dx, int dy) {
    const Orientation orientation = CurrentOrientation();
    if (orientation.swapAxes) {
        // The picture was turned clockwise: what lies further right was higher up.
        std::swap(dx, dy);
        dy = -dy;
    }
    // The picture follows the mouse, so the offset goes the other way: 8 screen pixels to the
    // right at zoom 4 lower it by 2. Fractions are kept, or slow dragging at a high zoom would
    // never move anything.
    m_offsetX -= double{1} * (orientation.mirrorX ? -dx : dx) / m_zoom;
    m_offsetY -= double{1} * (orientation.mirrorY ? -dy : dy) / m_zoom;
}

void PatchPictures::FollowMouse(HWND item) {
    POINT last = CursorInWindow(item);
    FollowDrag(item, last, [&](POINT point) {
        Move(point.x - last.x, point.y - last.y);
        // Move expects the distance since the last step, not since the start of the drag.
        last = point;
        Draw();
    });
}

bool PatchPictures::IsMouseOn(int item) const {
    return IsPointInItem(m_window, item, GetCursorPos());
}

bool PatchPictures::OnSetCursor() const {
    return (IsMouseOn(m_beforeItem) || IsMouseOn(m_afterItem)) && IsKeyDown(VK_SHIFT) &&
           SetCursorShape(kMoveCursor);
}

bool PatchPictures::OnMouse(const MouseInput& mouse) {
    const bool isOverAfter = IsMouseOn(m_afterItem);
    if (!mouse.IsLeft(MouseInput::Press) || (!isOverAfter && !IsMouseOn(m_beforeItem)))
        return false;
    if (IsKeyDown(VK_SHIFT)) {
        // Shift comes first, so it moves the pictures even where a plain press would take the
        // filter away.
        FollowMouse(GetDlgItem(m_window, isOverAfter ? m_afterItem : m_beforeItem));
    } else if (isOverAfter && m_patch && GetSharpenMode(CurrentFrame()) != SharpenMode::Descreen) {
        constexpr int kPoll = 50;  // ms
        Render(false);
        // Nothing is left to do while the button is down; this only waits for its release, after
        // which the filter is put back.
        RepeatWhileHeld(kPoll, [] {});
        Render(true);
    }
    return true;
}

}  // namespace qm
