/*
 * Keeps a full-size part of a picture in place of the preview and a small view of the whole in the
 * dialog. `m_corner`, the top left of the part in the picture as shown, ties the two together:
 * dragging on the small view moves it, and the next `Show` draws the part that begins there.
 * Places on screen use the shown orientation while `DustPreview` takes rectangles in file pixels,
 * so each one passes through `ToSource` first. `Read` has to come before `Show`, and finished
 * pictures go through `Present`, which hooks up the painting and the outlines and redraws the
 * small view.
 */
#include "windows/retouch/dust_pictures.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/image/orientation.h"
#include "engine/source/preview_orientation.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"

namespace qm {
namespace {

constexpr int kSnapReach = 5;  // pixels of the small picture from which the grid attracts the part
constexpr COLORREF kGridColor = RGB(255, 0, 0);
constexpr COLORREF kPartColor = RGB(255, 255, 0);
constexpr COLORREF kHoverColor = RGB(0, 128, 255);
constexpr COLORREF kHatchColor = RGB(156, 0, 0);

// A client area begins at 0, 0, so its right and bottom are its width and height. On failure the
// size is empty, which makes `PartSize` empty too.
SIZE ClientSize(HWND item) {
    RECT area;
    return GetClientRect(item, &area) ? SIZE{area.right, area.bottom} : SIZE{};
}

// Right and bottom lie just outside a rectangle, hence the minus one; the fifth point is needed
// because `Polyline` doesn't close a figure by itself.
void DrawFrame(HDC dc, const RECT& rect, COLORREF color, int width) {
    const SelectedPen pen(dc, PS_SOLID, width, color);
    const POINT corners[] = {{rect.left, rect.top},
                             {rect.right - 1, rect.top},
                             {rect.right - 1, rect.bottom - 1},
                             {rect.left, rect.bottom - 1},
                             {rect.left, rect.top}};
    Polyline(dc, corners);
}

}  // namespace

// The painting function and the overlay tool both hold `this`, so they must be taken back before
// the object goes.
DustPictures::~DustPictures() {
    if (m_isShown) GiveBackPreview();
}

void DustPictures::GiveBackPreview() {
    m_isShown = false;
    SetOverlayTool();
    ReplacePreview({});
}

// Drops everything that belonged to the former picture before it looks at the new one. It only
// places the part in the middle; the large picture is drawn by the next `Show`.
std::string DustPictures::Read(const FrameSettings& frame) {
    std::string problem = m_preview.Read(frame);
    m_part = {};
    m_small = {};
    m_hover = {};
    if (m_preview.HasPicture()) {
        m_corner = MiddleCorner();
        SIZE small{GetRectWidth(NavigatorImageRect()), GetRectHeight(NavigatorImageRect())};
        // The rectangle on the navigator has the shown orientation, while the small picture is
        // asked for with the axes of the file: 150 by 200 on screen becomes 200 by 150 for a
        // picture on its side.
        if (OrientationSwapsAxes()) std::swap(small.cx, small.cy);
        m_small = m_preview.DrawSmall(small);
        m_smallPart.Reset(PartSize());
    }
    // Without a new picture the old one must not stay in the preview, so the preview is given
    // back.
    if (m_isShown && !m_preview.HasPicture()) GiveBackPreview();
    return problem;
}

// --- Places -----------------------------------------------------------------------------------

SIZE DustPictures::ShownSize() const {
    const SIZE size = m_preview.Size();
    return OrientationSwapsAxes() ? SIZE{size.cy, size.cx} : size;
}

// Worked out from the window at each call, so it follows a change of size at once; `m_shownSize`
// keeps the size last used. A picture of 3000 by 2000 in a preview of 800 by 600 gives 800 by 600,
// one of 500 by 400 is taken whole.
SIZE DustPictures::PartSize() const {
    const SIZE size = ShownSize();
    const SIZE room = ClientSize(PreviewItem());
    return {std::min(size.cx, room.cx), std::min(size.cy, room.cy)};
}

// The bounds are the size in the file, not the shown one. `WholeImage` goes the opposite way with
// the same bounds, so the two must agree.
RECT DustPictures::ToSource(RECT shown) const {
    const SIZE size = m_preview.Size();
    UnmirrorRectInBounds(shown, {0, 0, size.cx, size.cy}, CurrentOrientation());
    return shown;
}

// In the pixels of the picture as it lies in its file.
RECT DustPictures::PartAt(POINT corner) const {
    const SIZE part = PartSize();
    return ToSource({corner.x, corner.y, corner.x + part.cx, corner.y + part.cy});
}

// Limits the corner once more, so that the part lies inside the picture even if the window has
// grown since the corner was set.
RECT DustPictures::SourcePart() const { return PartAt(LimitPart(m_corner)); }

POINT DustPictures::MiddleCorner() const {
    const SIZE size = ShownSize();
    const SIZE part = PartSize();
    return {(size.cx - part.cx) / 2, (size.cy - part.cy) / 2};
}

// Independent of `m_corner`, but its size still follows the window through `PartSize`.
RECT DustPictures::MiddlePart() const { return PartAt(MiddleCorner()); }

// Of the whole picture in the dialog.
RECT DustPictures::NavigatorImageRect() const {
    const SIZE room = ClientSize(m_navigator);
    return FitPictureInRect(ShownSize(), {0, 0, room.cx, room.cy});
}

// The result isn't limited: a place left of or above the small picture gives negative values,
// which `DragPart` evens out with `LimitPart`. With the small picture from 10 to 210 and a width
// of 4000, x = 60 gives 50 * 4000 / 200 = 1000. The product is taken in 64 bits so that it can't
// overflow, and an empty rectangle divides by 1.
POINT DustPictures::PlaceInPicture(POINT onNavigator) const {
    const RECT small = NavigatorImageRect();
    const SIZE size = ShownSize();
    const auto scale = [](int place, int first, int last, int pixels) {
        return static_cast<int>(int64_t{place - first} * pixels / std::max(last - first, 1));
    };
    return {scale(onNavigator.x, small.left, small.right, size.cx),
            scale(onNavigator.y, small.top, small.bottom, size.cy)};
}

// The reverse of `PlaceInPicture`, cutting off fractions: 1000 of 4000 comes back as 10 + 1000 *
// 200 / 4000 = 60.
RECT DustPictures::OnNavigator(const RECT& shown) const {
    const RECT small = NavigatorImageRect();
    const SIZE size = ShownSize();
    const auto scale = [](int place, int first, int last, int pixels) {
        return first + static_cast<int>(int64_t{place} * (last - first) / std::max(pixels, 1));
    };
    return {scale(shown.left, small.left, small.right, size.cx),
            scale(shown.top, small.top, small.bottom, size.cy),
            scale(shown.right, small.left, small.right, size.cx),
            scale(shown.bottom, small.top, small.bottom, size.cy)};
}

// `PartSize` is never larger than `ShownSize`, so the upper limit can't fall below 0, as
// `std::clamp` requires. For a width of 3000 and a part of 800, x ends at 2200.
POINT DustPictures::LimitPart(POINT corner) const {
    const SIZE size = ShownSize();
    const SIZE part = PartSize();
    return {std::clamp(corner.x, 0, size.cx - part.cx), std::clamp(corner.y, 0, size.cy - part.cy)};
}

RECT DustPictures::ShownPart() const {
    const SIZE part = PartSize();
    return {m_corner.x, m_corner.y, m_corner.x + part.cx, m_corner.y + part.cy};
}

// The main window may have another size than when the part was chosen.
void DustPictures::FitPartToWindow() {
    const SIZE part = PartSize();
    // Stores the new size and compares the old one in one step. With an unchanged size it leaves
    // at once, so the small frame stays where the person put it.
    if (std::exchange(m_shownSize, part) == part) return;
    m_corner = LimitPart(m_corner);
    m_smallPart.Reset(part);
}

// The picture is a grid of parts; this is the corner of the one at a place.
POINT DustPictures::CellAt(POINT place) const {
    // Whole division finds the column and row. The last ones are pulled back into the picture and
    // overlap their neighbours: at a width of 3000 with parts of 800, x = 2500 gives 3 * 800 =
    // 2400, limited to 2200.
    const SIZE part = PartSize();
    return LimitPart(
        {place.x / std::max(part.cx, 1) * part.cx, place.y / std::max(part.cy, 1) * part.cy});
}

// What all of the source covers when the frame's picture lies on this rectangle.
RECT DustPictures::WholeImage(const RECT& picture) const {
    // The source may reach beyond the frame's picture, so the result can be larger than `picture`.
    // At a scale of 0.1 a left edge of -500 lands 50 pixels left of `picture.left`.
    const SIZE size = m_preview.Size();
    RECT whole = m_preview.WholeSource();
    MirrorRectInBounds(whole, {0, 0, size.cx, size.cy}, CurrentOrientation());
    const SIZE shown = ShownSize();
    const double scaleX = double(GetRectWidth(picture)) / std::max(shown.cx, 1);
    const double scaleY = double(GetRectHeight(picture)) / std::max(shown.cy, 1);
    const auto place = [](int first, double scale, int value) {
        return first + static_cast<int>(std::lround(value * scale));
    };
    return {place(picture.left, scaleX, whole.left), place(picture.top, scaleY, whole.top),
            place(picture.left, scaleX, whole.right), place(picture.top, scaleY, whole.bottom)};
}

// Moves the whole picture so that the corner of the part falls on 0, 0, at a scale of 1: for 3000
// by 2000 with the corner at 1100, 700 it runs from -1100, -700 to 1900, 1300.
MaskPlace DustPictures::PreviewPlace() const {
    const SIZE size = ShownSize();
    return {PreviewItem(),
            WholeImage({-m_corner.x, -m_corner.y, size.cx - m_corner.x, size.cy - m_corner.y})};
}

MaskPlace DustPictures::NavigatorPlace() const {
    return {m_navigator, WholeImage(NavigatorImageRect())};
}

// --- Drawing ----------------------------------------------------------------------------------

void DustPictures::Show(std::span<const DustSettings> sets, DustView view,
                        const std::string& mask) {
    if (!HasPicture()) return;
    m_mask = mask;
    // Must come before `SourcePart` and the use of the small frame, since it may move the corner
    // and reset that frame.
    FitPartToWindow();
    const RECT part = SourcePart();
    if (!m_usesSmallPart || view == DustView::kUncorrected) {
        return Present(m_preview.Draw(part, sets, view));
    }
    // From pixels of the preview to the shown picture by adding the corner, then to file pixels.
    RECT small = m_smallPart.Place();
    small = ToSource({small.left + m_corner.x, small.top + m_corner.y, small.right + m_corner.x,
                      small.bottom + m_corner.y});
    // The whole part is drawn uncorrected and the corrected piece is copied over it, so only the
    // small frame costs a correction.
    PackedDib picture = m_preview.Draw(part, {}, DustView::kUncorrected);
    const PackedDib corrected = m_preview.Draw(small, sets, view);
    if (picture && corrected) {
        const Rows<uint8_t> from = GetDibRows(corrected);
        const Rows<uint8_t> to = GetDibRows(picture);
        for (int32_t y = 0; y < from.count; ++y) {
            for (int32_t x = 0; x < from.width; ++x) {
                for (int plane = 0; plane < 3; ++plane) {
                    // Both pictures count in file pixels, so the difference of their corners is
                    // the offset: with `part.left` 1100 and `small.left` 1400, column 0 goes to
                    // column 300. This relies on the small frame lying inside the part.
                    to.At(x + small.left - part.left, y + small.top - part.top, plane) =
                        from.At(x, y, plane);
                }
            }
        }
    }
    Present(std::move(picture));
}

// Puts the frame back in the middle when switched on as well as off. Nothing is redrawn until the
// next `Show`.
void DustPictures::UseSmallPart(bool uses) {
    m_usesSmallPart = uses;
    m_smallPart.Reset(PartSize());
}

// Leaves `m_mask` and the small frame alone, so their outlines stay on the picture.
void DustPictures::ShowUncorrected() {
    FitPartToWindow();
    Present(m_preview.Draw(SourcePart(), {}, DustView::kUncorrected));
}

void DustPictures::ShowInfrared() {
    FitPartToWindow();
    Present(m_preview.DrawInfrared(SourcePart()));
}

// An empty picture changes nothing, and what stood in the preview stays. `m_part` has to be in
// place before `ReplacePreview`, because `Paint` draws from it.
void DustPictures::Present(PackedDib picture) {
    if (!picture) return;
    m_part = std::move(picture);
    m_isShown = true;
    ReplacePreview([this] { Paint(); });
    ShowMaskOutlines();
    DrawNavigator();
}

void DustPictures::Paint() const {
    const SIZE part = PartSize();
    const SIZE room = ClientSize(PreviewItem());
    // Only a part smaller than the item leaves a border that needs filling.
    if (part.cx < room.cx || part.cy < room.cy) {
        FillItem(GetMainWindow(), kPreviewItem, GetSysColor(COLOR_APPWORKSPACE));
    }
    DrawDib(m_part, GetMainWindow(), kPreviewItem);
}

// The tool reads the members each time it draws, so it follows the current corner, mask and small
// frame. That frame comes first because a missing or hidden mask ends the drawing early.
void DustPictures::ShowMaskOutlines() {
    SetOverlayTool({[this](HDC dc) {
                        if (m_usesSmallPart) DrawRubberRect(dc, m_smallPart.Place());
                        if (m_mask.empty() || m_maskLook == MaskLook::kHidden) return;
                        const auto mask = LoadMaskForItem(kMaskType, m_mask, PreviewPlace());
                        if (!mask) return;
                        DrawMarchingOutline(dc, mask->InnerFrame(1), 0);
                        if (m_maskLook != MaskLook::kRestHatched) return;
                        const SIZE part = PartSize();
                        HatchRegion(dc, Region(RECT{0, 0, part.cx, part.cy}) - *mask, kHatchColor);
                    },
                    true});
}

void DustPictures::SetMaskLook(MaskLook look) {
    // While nothing is shown the look is only remembered; the next `Present` uses it.
    if (std::exchange(m_maskLook, look) != look && m_isShown) ShowMaskOutlines();
}

// The frames lie on an overlay above the small picture, which is cleared and drawn anew each time.
void DustPictures::DrawNavigator() {
    if (!m_small) return;
    FillItem(m_navigator, 0, GetSysColor(COLOR_BTNFACE));
    StretchDibToItem(m_small, m_navigator, 0, GetDibRect(m_small));
    ClearOverlay(m_navigator);
    const HDC dc = GetOverlayDC(m_navigator);
    const SIZE size = ShownSize();
    const SIZE part = PartSize();
    const RECT all = NavigatorImageRect();
    {
        const SelectedPen pen(dc, PS_SOLID, 1, kGridColor);
        // The test for a part above 0 prevents an endless loop with a step of 0. A width of 3000
        // with parts of 800 gets lines at 800, 1600 and 2400, though the last part begins at 2200.
        for (int x = part.cx; part.cx > 0 && x < size.cx; x += part.cx) {
            const int place = OnNavigator({x, 0, x, 0}).left;
            Polyline(dc, std::array{POINT{place, all.top}, POINT{place, all.bottom - 1}});
        }
        for (int y = part.cy; part.cy > 0 && y < size.cy; y += part.cy) {
            const int place = OnNavigator({0, y, 0, y}).top;
            Polyline(dc, std::array{POINT{all.left, place}, POINT{all.right - 1, place}});
        }
    }
    DrawFrame(dc, all, kGridColor, 1);
    DrawFrame(dc, OnNavigator(ShownPart()), kPartColor, 2);
    if (GetRectWidth(m_hover) > 0) DrawFrame(dc, OnNavigator(m_hover), kHoverColor, 2);
    if (!m_mask.empty()) {
        const auto mask = LoadMaskForItem(kMaskType, m_mask, NavigatorPlace());
        // Cut to the small picture, since the mask covers the whole source and may reach past it.
        if (mask) DrawMarchingOutline(dc, mask->InnerFrame(1) & Region(all), 0);
    }
    ReleaseDC(m_navigator, dc);
}

// --- The mouse on the small picture -----------------------------------------------------------

void DustPictures::TrackNavigatorHover() {
    // While the button is down `DragPart` has charge of the frames. Afterwards only a change of
    // the hovered cell causes a redraw, so frequent calls are cheap.
    if (!HasPicture() || IsKeyDown(VK_LBUTTON)) return;
    const SIZE part = PartSize();
    RECT hover;
    if (IsPointInItem(m_navigator, 0, GetCursorPos())) {
        const POINT point = CursorInWindow(m_navigator);
        const POINT place = PlaceInPicture(point);
        if (IsPointInRect(point, NavigatorImageRect()) && !IsPointInRect(place, ShownPart())) {
            const POINT cell = CellAt(place);
            hover = {cell.x, cell.y, cell.x + part.cx, cell.y + part.cy};
        }
    }
    if (std::exchange(m_hover, hover) != hover) DrawNavigator();
}

bool DustPictures::DragPart() {
    if (!HasPicture()) return false;
    const POINT pressed = CursorInWindow(m_navigator);
    if (!IsPointInRect(pressed, NavigatorImageRect())) return false;
    const POINT before = m_corner;
    const SIZE part = PartSize();
    const POINT place = PlaceInPicture(pressed);
    // A press outside the yellow frame first jumps to the cell under the mouse; the drag then
    // counts from there, as `start` is taken after the jump.
    if (!IsPointInRect(place, ShownPart())) m_corner = CellAt(place);
    m_hover = {};
    DrawNavigator();
    const POINT start = m_corner;
    FollowDrag(m_navigator, pressed, [&](POINT point) {
        const POINT now = PlaceInPicture(point);
        POINT corner = LimitPart({start.x + now.x - place.x, start.y + now.y - place.y});
        // Near a corner of the grid the part takes its place.
        const POINT cell = CellAt({corner.x + part.cx / 2, corner.y + part.cy / 2});
        // Used as two points, to measure the distance in pixels of the small picture. The cell is
        // found from the middle of the part, which gives the nearest one: with parts of 800, a
        // corner at 750 has its middle at 1150 and so finds 800. On a small picture 150 wide for
        // 3000 these are 37 and 40, near enough to snap, provided the other axis is near too.
        const RECT way = OnNavigator({corner.x, corner.y, cell.x, cell.y});
        if (std::abs(way.right - way.left) < kSnapReach &&
            std::abs(way.bottom - way.top) < kSnapReach)
            corner = cell;
        m_corner = corner;
        DrawNavigator();
    });
    // Only the small picture was redrawn during the drag; true tells the caller that the large one
    // needs a `Show`.
    return m_corner != before;
}

}  // namespace qm
