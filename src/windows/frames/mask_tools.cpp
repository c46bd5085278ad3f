/*
 * Lets a person draw, extend, cut back and move selection masks with the mouse, and paints
 * outlines and hatching for them. A tool first turns its `MaskPlace` into a `Ground`, which says
 * on which item the image lies, where and how it is turned. It then follows the mouse there and
 * gets a `Region` in the pixels of that item. The region goes to the mask store together with the
 * image rectangle and the orientation. `gToolActive` is shared by the two mouse tools and keeps
 * one from starting while another runs.
 */
#include "windows/frames/mask_tools.h"

#include <array>
#include <cstdlib>
#include <vector>

#include "engine/base/alerts.h"
#include "engine/base/geometry/rects.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_source.h"
#include "platform/resources.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/drawing/cursors.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/window_places.h"
#include "windows/kit/presets/name_prompt.h"

namespace qm {
namespace {

constexpr int kLassoStep = 5;     // pixels between two points
constexpr int kClosingReach = 2;  // pixels around a corner of a polygon that end it
constexpr int kNameQuestion = 6000;

bool gToolActive = false;

// Holds the flag for the length of a scope, so that each early return of a tool lowers it and
// brings the arrow back. Create it only after testing `gToolActive`: the destructor clears the
// flag without asking who set it, so a nested one would end the outer tool's claim.
class ActiveTool {
 public:
    ActiveTool() { gToolActive = true; }
    ~ActiveTool() {
        gToolActive = false;
        SetCursorShape(IDC_ARROW);
    }
    // A copy would lower the flag when it is destroyed, while the tool still runs.
    ActiveTool(const ActiveTool&) = delete;
    ActiveTool& operator=(const ActiveTool&) = delete;
};

// An item with the place of the whole image on it.
struct Ground {
    HWND item;
    RECT image;
    Orientation orientation;
    bool isPreview = false;

    // The preview gets the function itself and keeps it for its overlay, so callers must capture
    // their shapes by value. On another item the old drawing is wiped and the new one painted
    // once. An empty `draw` just removes what is there.
    void Show(const std::function<void(HDC)>& draw) const {
        if (isPreview) return SetOverlayTool({draw});
        ClearOverlay(item);
        if (!draw) return;
        const HDC dc = GetOverlayDC(item);
        draw(dc);
        ReleaseDC(item, dc);
    }
};

// The item can still be null afterwards, when there is no preview, so callers test it. The
// orientation is that of the preview for a picture in a dialog too.
Ground FindGround(const MaskPlace& place) {
    Ground ground{place.item, place.imageRect, gFrameSource.preview.orientation};
    const HWND preview = PreviewItem();
    if (!ground.item || ground.item == preview) {
        ground.item = preview;
        ground.isPreview = true;
    }
    // `isPreview` must be settled before this: without a given rectangle the preview takes the
    // part where the image is shown, another item its whole client area.
    if (GetRectWidth(ground.image) <= 0 || GetRectHeight(ground.image) <= 0) {
        if (ground.isPreview) {
            ground.image = ShownImageRect(gFrameSource.preview);
        } else {
            GetClientRect(ground.item, &ground.image);
        }
    }
    return ground;
}

POINT CursorOn(const Ground& ground) { return CursorInWindow(ground.item); }

// Measures a square, not a circle: with a reach of 5, a point 5 to the right and 5 below is still
// near, one 6 to the right is not.
bool IsNear(POINT a, POINT b, int reach) {
    return std::abs(a.x - b.x) <= reach && std::abs(a.y - b.y) <= reach;
}

// These answer nothing when the person gives up.

std::optional<Region> DragRectangle(const Ground& ground) {
    const POINT start = CursorOn(ground);
    const auto end = FollowDrag(ground.item, start, [&](POINT point) {
        // Sorts the corners, because a drag may go up or left: from (50, 40) to (20, 60) the band
        // is 20, 40, 50, 60.
        const RECT band{std::min(start.x, point.x), std::min(start.y, point.y),
                        std::max(start.x, point.x), std::max(start.y, point.y)};
        ground.Show([band](HDC dc) { DrawRubberRect(dc, band); });
    });
    if (!end) return {};
    return RectangleSelection(start, *end);
}

std::optional<Region> DragLasso(const Ground& ground) {
    const POINT start = CursorOn(ground);
    std::vector<POINT> points{start};
    const auto end = FollowDrag(ground.item, start, [&](POINT point) {
        // Thins out the path. After a point at (100, 100), (105, 103) is dropped and (106, 100) is
        // kept, so the outline gets no point for each pixel of the way.
        if (IsNear(point, points.back(), kLassoStep)) return;
        points.push_back(point);
        ground.Show([points](HDC dc) { DrawRubberLine(dc, points); });
    });
    // Only tells a finished drag from an abandoned one; the end point itself isn't added to the
    // path.
    if (!end) return {};
    return PolygonRegionFromPoints(points);
}

std::optional<Region> DragBrush(const Ground& ground) {
    RECT client;
    GetClientRect(ground.item, &client);
    const POINT start = CursorOn(ground);
    BrushStroke stroke(start, client);
    const auto show = [&] {
        const Region outline = stroke.Area().InnerFrame(1);
        ground.Show([outline](HDC dc) { DrawMarchingOutline(dc, outline, 0); });
    };
    // Shows the dab under the cursor before the first movement. A press without a drag therefore
    // counts as a stroke too.
    show();
    const auto end = FollowDrag(ground.item, start, [&](POINT point) {
        stroke.LineTo(point);
        show();
    });
    if (!end) return {};
    return stroke.Area();
}

// The press that started the tool gives the first corner, and each further click adds one. A click
// near the first or the last corner finishes the shape, so clicking twice on one spot ends it as
// well.
std::optional<Region> ClickPolygon(const Ground& ground, bool beginsNew) {
    std::vector<POINT> points{CursorOn(ground)};
    while (true) {
        const auto corner = FollowCursorToClick(ground.item, [&](POINT cursor) {
            // Set anew at each movement, since the keys may have changed. The closing cursor waits
            // for three corners, the fewest that enclose an area.
            const bool closes = points.size() > 2 && IsNear(cursor, points.front(), kClosingReach);
            SetCursorShape(closes ? kClosePolygonCursor
                                  : GetMaskToolCursor(MaskTool::kPolygon, beginsNew));
            std::vector<POINT> path = points;
            path.push_back(cursor);
            ground.Show([path](HDC dc) { DrawRubberLine(dc, path); });
        });
        if (!corner) return {};
        if (IsNear(*corner, points.front(), kClosingReach) ||
            IsNear(*corner, points.back(), kClosingReach)) {
            // The finishing click isn't added, because it practically repeats a corner that is
            // already there.
            return PolygonRegionFromPoints(points);
        }
        points.push_back(*corner);
    }
}

std::optional<Region> RunTool(MaskTool tool, const Ground& ground, bool beginsNew) {
    switch (tool) {
        case MaskTool::kLasso:
            return DragLasso(ground);
        case MaskTool::kPolygon:
            return ClickPolygon(ground, beginsNew);
        case MaskTool::kBrush:
            return DragBrush(ground);
        case MaskTool::kRectangle:
            return DragRectangle(ground);
    }
    return {};
}

// Empty for red-eye areas, which get their name when they are stored.
std::optional<std::string> NameNewMask(FourCharCode type) {
    // An empty name is an answer here, unlike the empty optional below, which means that the
    // person cancelled.
    if (type == kRedEyeType) return "";
    const auto name = PromptForName(GetMainWindow(), ProposeMask().name, kNameQuestion);
    if (!name) return {};
    return MakeMaskNameUnique(*name);
}

}  // namespace

void ReportUnsavedMask() {
    constexpr int kNotSaved = 61003;
    ShowError(TextWithStoreObstacle(kNotSaved));
}

bool IsMaskToolActive() { return gToolActive; }

int GetMaskToolCursor(MaskTool tool, bool beginsNew) {
    struct Cursors {
        int replace;
        int add;
        int subtract;
    };
    // In the order of `MaskTool`.
    constexpr Cursors kCursors[]{
        {431, 432, 433}, {436, 437, 438}, {445, 446, 447}, {457, 458, 459}};
    // `MaskTool` counts from 1, the table from 0. The value must be one of the four tools, or the
    // index leaves the table.
    const Cursors& cursors = kCursors[static_cast<int>(tool) - 1];
    // Alt wins over Shift, as it does when the drawn area is stored.
    if (IsKeyDown(VK_ALT)) return cursors.subtract;
    return beginsNew && !IsKeyDown(VK_SHIFT) ? cursors.replace : cursors.add;
}

// Draws first, then asks for a name where one is needed, and stores last. Cancelling the drawing
// or the name thus leaves the stored masks alone.
std::optional<std::string> RunMaskSelectionTool(MaskTool tool, bool beginsNew, FourCharCode type,
                                                const std::string& name, const MaskPlace& place) {
    const Ground ground = FindGround(place);
    if (gToolActive || !ground.item) return {};
    const ActiveTool active;
    SetCursorShape(GetMaskToolCursor(tool, beginsNew));
    // The keys count from the beginning: people let go of them before the button.
    const bool subtracts = IsKeyDown(VK_ALT);
    const bool adds = !beginsNew || IsKeyDown(VK_SHIFT);
    // Control and Alt cancel each other out. It matters only when there is no old mask: Alt alone
    // then takes the drawn area away from the whole image, while Alt with Control keeps just the
    // drawn area.
    const bool inverts = IsKeyDown(VK_CONTROL) != subtracts;
    const std::optional<Region> drawn = RunTool(tool, ground, beginsNew);
    ground.Show(nullptr);
    if (!drawn) return {};
    Region area = *drawn;
    // A click that encloses nothing removes a red-eye area that has a name. The empty string
    // reports this as a change; for other types, or when the deletion fails, nothing is answered.
    if (area.IsEmpty()) {
        if (type != kRedEyeType || name.empty() || !DeleteNamedMask(type, name)) return {};
        return "";
    }

    // A name alone isn't enough: if no mask is stored under it, there is nothing to add to or
    // subtract from, and the area is stored as a new mask.
    const bool changesOld = (adds || subtracts) && FindMaskIdByName(type, name).has_value();
    if (!changesOld && inverts) area = Region(ground.image) - area;
    // Adding and subtracting keep the given name, even if its mask is gone. Replacing asks for a
    // new name although one was passed.
    const bool keepsName = !name.empty() && (adds || subtracts);
    const auto target = keepsName ? std::optional(name) : NameNewMask(type);
    if (!target) return {};
    const MaskChange change = !changesOld ? MaskChange::kReplace
                              : subtracts ? MaskChange::kSubtract
                                          : MaskChange::kAdd;
    // The answer comes from the store and not from `target`, which is empty for a new red-eye
    // area.
    const auto stored =
        StoreDrawnMask(type, *target, area, ground.image, ground.orientation, change);
    ground.Show(nullptr);
    if (!stored) ReportUnsavedMask();
    return stored;
}

// Only the outline moves during the drag. The stored mask is changed once, at the end, by the
// whole offset.
bool RunMaskEditTool(FourCharCode type, const std::string& name, const MaskPlace& place) {
    const Ground ground = FindGround(place);
    const auto mask = LoadMaskForItem(type, name, place);
    if (gToolActive || !ground.item || !mask) return false;
    const ActiveTool active;
    SetCursorShape(kMoveMaskCursor);
    const Region outline = mask->InnerFrame(1);
    const RECT box = mask->Bounds();
    const POINT start = CursorOn(ground);
    POINT offset;
    FollowDrag(ground.item, start, [&](POINT point) {
        RECT moved = box;
        const POINT way{point.x - start.x, point.y - start.y};
        moved = {box.left + way.x, box.top + way.y, box.right + way.x, box.bottom + way.y};
        // The offset is read from the box after it was pushed back into the image, so the outline
        // stops at the edge. With a box from 10 to 30 and an image starting at 0, a way of -25
        // gives -15 to 5, corrected to 0 to 20: the offset is -10.
        MoveRectInside(moved, ground.image);
        offset = {moved.left - box.left, moved.top - box.top};
        Region shown = outline;
        shown.Offset(offset.x, offset.y);
        ground.Show([shown](HDC dc) { DrawMarchingOutline(dc, shown, 0); });
    });
    ground.Show(nullptr);
    if (offset == POINT{}) return false;
    if (MoveStoredMask(type, name, ground.image, ground.orientation, offset)) return true;
    ReportUnsavedMask();
    return false;
}

// The eight brushes are made at the first call and kept for later ones. Raising `phase` by one
// picks the pattern shifted by one pixel, and 8 is the same as 0.
void DrawMarchingOutline(HDC dc, const Region& outline, int phase) {
    // Diagonal stripes, four pixels black and four white.
    static const auto kBrushes = [] {
        constexpr int kSide = 8;
        std::array<HBRUSH, kSide> brushes;
        for (int step = 0; step < kSide; ++step) {
            const HBITMAP bitmap = CreateBitmap(kSide, kSide);
            const BitmapPixels pixels = GetBitmapPixels(bitmap);
            for (int y = 0; y < kSide; ++y) {
                for (int x = 0; x < kSide; ++x) {
                    // In the top row, step 0 makes pixels 0 to 3 white and step 1 makes 0 to 2 and
                    // 7 white.
                    const bool isWhite = (x + y + step) % kSide < kSide / 2;
                    pixels.rows[y * pixels.rowStep + x] = isWhite ? 0xFFFFFF : 0;
                }
            }
            // The brush has its own copy of the pattern, so the bitmap can go at once.
            brushes[step] = CreatePatternBrush(bitmap);
            DeleteObject(bitmap);
        }
        return brushes;
    }();
    FillRgn(dc, outline, kBrushes[phase % kBrushes.size()]);
}

void HatchRegion(HDC dc, const Region& region, COLORREF color) {
    constexpr int kSpacing = 8;
    const RECT box = region.Bounds();
    // An empty region would ask for a bitmap without any size.
    if (region.IsEmpty()) return;
    const HBITMAP hatch = CreateBitmap(GetRectWidth(box), GetRectHeight(box));
    const BitmapPixels pixels = GetBitmapPixels(hatch);
    // A `COLORREF` has red in its lowest byte, the bitmap has blue there: 0x0000FF becomes
    // 0xFFFF0000. The top byte makes the line opaque, while the pixels between the lines stay 0
    // and let the picture through.
    const uint32_t line = 0xFF000000U | static_cast<uint32_t>(GetRValue(color)) << 16 |
                          static_cast<uint32_t>(GetGValue(color)) << 8 |
                          static_cast<uint32_t>(GetBValue(color));
    for (int y = 0; y < pixels.height; ++y) {
        uint32_t* const row = pixels.rows + static_cast<ptrdiff_t>(y) * pixels.rowStep;
        for (int x = 0; x < pixels.width; ++x) row[x] = (x + y) % kSpacing == 0 ? line : 0;
    }
    // The clipping limits the rectangular bitmap to the region; saving the state first gives the
    // caller its own clipping back.
    const int saved = SaveDC(dc);
    SelectClipRgn(dc, &region);
    AlphaBlend(dc, box, hatch);
    RestoreDC(dc, saved);
    DeleteObject(hatch);
}

std::optional<Region> LoadMaskForItem(FourCharCode type, const std::string& name,
                                      const MaskPlace& place) {
    const Ground ground = FindGround(place);
    auto mask = LoadMaskForPreview(type, name, ground.image, ground.orientation);
    // The loaded mask counts from the corner of the image, but callers draw and compare in the
    // pixels of the item.
    if (mask) mask->Offset(ground.image.left, ground.image.top);
    return mask;
}

void ShowRedEyeMarks() {
    // Frame and mask are looked up at each drawing instead of being captured, so the marks follow
    // a change of the current frame.
    SetOverlayTool({[](HDC dc) {
        const auto marks = LoadMaskForItem(kRedEyeType, LoadText(CurrentFrame().redEyeName));
        if (marks) DrawMarchingOutline(dc, marks->InnerFrame(1), 0);
    }});
}

RECT GetMaskRectInPreview(FourCharCode type, const std::string& name) {
    const auto mask = LoadMaskForItem(type, name);
    return mask ? mask->Bounds() : RECT{};
}

}  // namespace qm
