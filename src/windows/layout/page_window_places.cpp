/*
 * Divides the client area of the page window among its items, working from the size that the view
 * wants for its page. A Placer serves one pass: it takes the client rectangle once, asks
 * GetRoomForPage for the space left beside the fixed items, and lets the view choose a size in it.
 * Rulers, bars, strip, foot and tools are then set out from the resulting page rectangle, so that
 * has to come first. PlaceTools reports where its column ends, and LimitWindow turns this into the
 * smallest window size.
 */
#include "windows/layout/page_window_places.h"

#include <algorithm>

#include "dialogs/page_window.h"
#include "engine/base/geometry/rects.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "windows/kit/places/control_places.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::page_window;
namespace {

// In units.
constexpr int kMargin = 8;
constexpr int kToolSize = 30, kToolStep = 31, kToolGap = 8;
constexpr int kRulerBreadth = 20;
constexpr int kStripHeight = 22;
constexpr int kBarBreadth = 14;
constexpr int kZoomWidth = 72, kBottomHeight = 24;
constexpr SIZE kSmallestPage{200, 200};

// Stands among the tool ids as a gap, so no tool may have the id 0.
constexpr int kNewGroup = 0;                                                 // between tools
constexpr int kTools[] = {kAddTool,    kDeleteTool,      kNewGroup,          //
                          kToTopTool,  kToBottomTool,    kNewGroup,          //
                          kRotateTool, kFlipUprightTool, kFlipSidewaysTool,  //
                          kCentreTool, kFitTool,         kBordersTool,       //
                          kNewGroup,   kCropTool,        kNewGroup,          //
                          kTextTool,   kDocumentsTool,   kNewGroup,          //
                          kAboutTool,  kHelpTool,        kMovieTool};

class Placer {
 public:
    explicit Placer(HWND window) : m_window(window) { GetClientRect(window, &m_client); }

    void Place(const PageView& view) const {
        const RECT room = GetRoomForPage(m_window, {m_client.right, m_client.bottom});
        const SIZE size =
            view.SizeInRoom({std::max(GetRectWidth(room), 1), std::max(GetRectHeight(room), 1)});
        // In a window that fills the screen the panel lies at the left.
        const int right = std::max(room.right, room.left + 1);
        // The page is aligned to the right edge of the room, and unused width stays at the left of
        // it. With a room from 66 to 466 and a page 300 wide it begins at 166; the tools then move
        // right by the same 100.
        const RECT page{right - std::max(size.cx, 1), room.top, right,
                        room.top + std::max(size.cy, 1)};
        PlacePage(page, view.IsZoomed());
        PlaceStrip(page);
        PlaceFoot(page.left);
        LimitWindow(PlaceTools(page.left - room.left, room.top - Pixels(kRulerBreadth)));
    }

 private:
    int Pixels(int units) const { return UnitsToPixels(m_window, units); }
    void Place(int item, const RECT& rect) const {
        RECT old;
        // An item that already stands there is left alone, which spares it a needless move.
        if (GetItemRect(m_window, item, &old) && old != rect) MoveItemToRect(m_window, item, rect);
    }

    void PlacePage(const RECT& page, bool isZoomed) const {
        const int ruler = Pixels(kRulerBreadth), bar = Pixels(kBarBreadth);
        Place(kPage, page);
        Place(kAcrossRuler, {page.left, page.top - ruler, page.right, page.top});
        Place(kDownRuler, {page.left - ruler, page.top, page.left, page.bottom});
        Place(kDownBar, {page.right, page.top, page.right + bar, page.bottom});
        Place(kAcrossBar, {page.left, page.bottom, page.right, page.bottom + bar});
        // GetRoomForPage keeps space for both bars even while they are hidden, so showing them
        // takes nothing from the page.
        for (const int item : {kDownBar, kAcrossBar}) {
            ShowItemUnlessOffscreen(m_window, item, isZoomed);
        }
    }

    // The tabs of the pages, and the buttons for more or fewer of them.
    void PlaceStrip(const RECT& page) const {
        constexpr int kGap = 3;  // pixels
        const int top = Pixels(kMargin), height = Pixels(kStripHeight);
        const int right = std::max(page.right, page.left + Pixels(kSmallestPage.cx));
        // Set out from right to left. With a height of 22 pixels and a right edge at 300, the
        // delete button takes 278 to 300, the add button 253 to 275, and the tabs end at 250.
        const int add = right - 2 * height - kGap;
        Place(kDeletePage, {right - height, top, right, top + height});
        Place(kAddPage, {add, top, add + height, top + height});
        Place(kPageStrip, {page.left, top, add - kGap, top + height});
    }

    void PlaceFoot(int left) const {
        const int top = m_client.bottom - Pixels(kMargin + kBottomHeight);
        const int bottom = top + Pixels(kBottomHeight);
        Place(kZoom, {left, top, left + Pixels(kZoomWidth), bottom});
        Place(kInfo,
              {left + Pixels(kZoomWidth + kMargin), top, m_client.right - Pixels(kMargin), bottom});
    }

    // Answers where they end.
    int PlaceTools(int left, int top) const {
        left += Pixels(kMargin / 2);
        const int right = left + Pixels(kToolSize);
        // A hidden tool takes no space, and those below it move up. Before the window itself is
        // shown, IsWindowVisible is false for its children too, so then each tool gets a place.
        for (const int tool : kTools) {
            if (tool == kNewGroup) {
                top += Pixels(kToolGap);
            } else if (IsWindowVisible(GetDlgItem(m_window, tool)) || !IsWindowVisible(m_window)) {
                Place(tool, {left, top, right, top + Pixels(kToolSize)});
                top += Pixels(kToolStep);
            }
        }
        return top;
    }

    // The smallest page and all tools have room.
    void LimitWindow(int endOfTools) const {
        // An empty size turns the right and bottom edges into negative insets, so left minus right
        // is the breadth around the page: 66 + 22 = 88 units, and 58 + 54 = 112 in height. With
        // all 16 tools shown their column ends at 574 units, so the tools decide the height and
        // not the page, which needs 312.
        const RECT frame = GetRoomForPage(m_window, {});
        SetSizeLimits(m_window,
                      {Pixels(kSmallestPage.cx) + frame.left - frame.right,
                       std::max(Pixels(kSmallestPage.cy) + frame.top - frame.bottom,
                                endOfTools + Pixels(kMargin))},
                      {});
    }

    HWND m_window;
    RECT m_client{};
};

}  // namespace

// In a very small window the right edge can come out left of the left one, and the bottom above
// the top. Placer raises width and height to at least 1 for that reason.
RECT GetRoomForPage(HWND window, SIZE size) {
    const auto pixels = [window](int units) { return UnitsToPixels(window, units); };
    return {pixels(2 * kMargin + kToolSize + kRulerBreadth),
            pixels(2 * kMargin + kStripHeight + kRulerBreadth),
            size.cx - pixels(kMargin + kBarBreadth),
            size.cy - pixels(2 * kMargin + kBarBreadth + kBottomHeight)};
}

void PlacePageItems(HWND window, const PageView& view) { Placer(window).Place(view); }

}  // namespace qm
