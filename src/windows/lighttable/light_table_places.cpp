#include "windows/lighttable/light_table_places.h"

#include <algorithm>

#include "dialogs/light_table.h"
#include "engine/base/geometry/rects.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "windows/kit/dialogs/tab_pages.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::light_table;
namespace {

// In units.
constexpr int kMargin = 8, kGap = 6;
constexpr int kLeastSideWidth = 270;
constexpr int kToolSize = 30, kToolGap = 10;
constexpr int kTextHeight = 18, kRowHeight = 24;
constexpr int kStatusHeight = 26, kProgressHeight = 7;
constexpr int kMagnifierHeight = 200;
constexpr int kSplitterHeight = 8;
constexpr int kBarWidth = 15;
constexpr int kSmallestPane = 90;

constexpr int kNewGroup = 0;  // between tools
constexpr int kTools[] = {kCardTool,      kPrintTool,       kNewGroup,          kShowOverviewTool,
                          kShowAlbumTool, kPreviewModeTool, kThumbnailSizeTool, kSortTool,
                          kNewGroup,      kSearchTool,      kNewGroup,          kMarkTool,
                          kRotateTool,    kFlipTool,        kPictureInfoTool};
constexpr int kRightTools[] = {kDeleteTool, kNewGroup, kBackToMainTool, kMovieTool};

// Long words and large fonts need wider tabs.
int SideWidth(HWND window) {
    return std::max(UnitsToPixels(window, kLeastSideWidth),
                    GetTabsWidth(window, kSideTabs) + UnitsToPixels(window, kMargin));
}

class Placer {
 public:
    explicit Placer(HWND window) : m_window(window) { GetClientRect(window, &m_client); }

    void Place(const PicturePlaces& places) {
        const int side = PlaceSide();
        const int right = m_client.right - Pixels(kMargin);
        PlaceTools(side, right);
        const int top = Pixels(kMargin + kToolSize + kGap);
        LayoutPanes({side, top, right, m_client.bottom - Pixels(kMargin)}, places);
    }

 private:
    int Pixels(int units) const { return UnitsToPixels(m_window, units); }
    void Place(int item, const RECT& rect) const {
        RECT old;
        if (GetItemRect(m_window, item, &old) && old != rect) {
            MoveItemToRect(m_window, item, rect);
        }
    }

    // Answers where the pictures begin.
    int PlaceSide() const {
        const int left = Pixels(kMargin), right = left + SideWidth(m_window);
        int bottom = m_client.bottom - Pixels(kMargin);

        RECT cancel;
        GetItemRect(m_window, kCancelImport, &cancel);
        const int cancelLeft = right - GetRectWidth(cancel);
        const bool canCancel = IsWindowVisible(GetDlgItem(m_window, kCancelImport));
        const int textRight = canCancel ? cancelLeft - Pixels(kGap) : right;
        const int progress = bottom - Pixels(kProgressHeight);
        Place(kStatusText, {left, bottom - Pixels(kStatusHeight), textRight, progress});
        Place(kStatusProgress, {left, progress, textRight, bottom});
        Place(kCancelImport, {cancelLeft, bottom - Pixels(kStatusHeight), right, bottom});
        bottom -= Pixels(kStatusHeight + kGap);

        Place(kMagnifier, {left, bottom - Pixels(kMagnifierHeight), right, bottom});
        bottom -= Pixels(kMagnifierHeight + kGap / 2);
        Place(kPictureSizeText, {left, bottom - Pixels(kTextHeight), right, bottom});
        bottom -= Pixels(kTextHeight + kGap);
        Place(kSideTabs, {left, Pixels(kMargin), right, bottom});
        StackSidePages({left, Pixels(kMargin), right, bottom});
        return right + Pixels(kMargin);
    }

    void StackSidePages(const RECT& tabs) const {
        RECT page = GetPagePlace(m_window, kSideTabs, tabs);
        ShrinkRect(page, Pixels(kGap), Pixels(kGap));
        const int headBottom = page.top + Pixels(kRowHeight);
        Place(kFolderCombo, {page.left, page.top, page.right, headBottom});
        int left = page.left;
        for (const int button : {kNewAlbum, kDeleteAlbum, kSavePreset, kDeletePreset}) {
            if (button == kSavePreset) left = page.left;
            Place(button, {left, page.top, left + Pixels(kRowHeight), headBottom});
            left += Pixels(kRowHeight) + Pixels(kGap);
        }
        const int top = headBottom + Pixels(kGap), bar = page.right - Pixels(kBarWidth);
        Place(kFolderTree, {page.left, top, bar, page.bottom});
        Place(kFolderTreeBar, {bar, top, page.right, page.bottom});
        Place(kPresetList, {page.left, top, page.right, page.bottom});
    }

    void PlaceTools(int left, int right) const {
        const int top = Pixels(kMargin), size = Pixels(kToolSize);
        for (const int tool : kTools) {
            if (tool == kNewGroup) {
                left += Pixels(kToolGap);
            } else if (GetDlgItem(m_window, tool)) {
                Place(tool, {left, top, left + size, top + size});
                left += size;
            }
        }
        for (const int tool : kRightTools) {
            if (tool == kNewGroup) {
                right -= Pixels(kToolGap);
            } else if (IsWindowVisible(GetDlgItem(m_window, tool)) || !IsWindowVisible(m_window)) {
                Place(tool, {right - size, top, right, top + size});
                right -= size;
            }
        }
    }

    void LayoutPanes(const RECT& room, const PicturePlaces& places) const {
        const int splitter = Pixels(kSplitterHeight);
        const int free = GetRectHeight(room) - splitter;
        const int least = std::min(Pixels(kSmallestPane), free / 2);
        const int middle =
            room.top + std::clamp(static_cast<int>(free * places.split), least, free - least);
        const bool isSplit = places.hasOverview && places.hasAlbum;
        const int upperBottom = isSplit ? middle : room.bottom;
        const int lowerTop = isSplit ? middle + splitter : room.top;
        const int bar = room.right - Pixels(kBarWidth);
        if (places.preview == PicturePlaces::Preview::kInOverview) {
            Place(kPreviewPane, {room.left, room.top, room.right, upperBottom});
        } else if (places.preview == PicturePlaces::Preview::kInAlbum) {
            Place(kPreviewPane, {room.left, lowerTop, room.right, room.bottom});
        }
        if (places.hasOverview) {
            Place(kOverview, {room.left, room.top, bar, upperBottom});
            Place(kOverviewBar, {bar, room.top, room.right, upperBottom});
        }
        if (isSplit) Place(kSplitter, {room.left, middle, room.right, middle + splitter});
        if (places.hasAlbum) {
            const int bottom = room.bottom - Pixels(kBarWidth);
            Place(kAlbum, {room.left, lowerTop, bar, bottom});
            Place(kAlbumBar, {bar, lowerTop, room.right, bottom});
            Place(kAlbumSideBar, {room.left, bottom, bar, room.bottom});
        }
    }

    HWND m_window;
    RECT m_client;
};

}  // namespace

void RelayoutLightTable(HWND window, const PicturePlaces& places) { Placer(window).Place(places); }

SIZE GetLightTableMinimumSize(HWND window) {
    constexpr int kWidth = 16 * kToolSize + 7 * kToolGap + 3 * kMargin;
    constexpr int kHeight = kMagnifierHeight + kTextHeight + kRowHeight + 230;
    return {SideWidth(window) + UnitsToPixels(window, kWidth), UnitsToPixels(window, kHeight)};
}

}  // namespace qm
