#include "windows/lighttable/full_screen_view.h"

#include <algorithm>
#include <utility>

#include "engine/base/geometry/rects.h"
#include "engine/lighttable/thumbnail_cache.h"
#include "platform/front.h"
#include "platform/gdi.h"
#include "platform/resources.h"
#include "platform/transfer.h"
#include "windows/kit/dialogs/drawn_window.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/lighttable/zoom_loader.h"

namespace qm {
namespace {

class FullScreenView : public DrawnWindow {
 public:
    FullScreenView(HWND owner, FullScreenPicture picture, const FullScreenOptions& options)
        : DrawnWindow(owner),
          m_options(options),
          m_background(options.background),
          m_heldBack(m_window),
          m_loader(Tasks(), [this] { InvalidateRect(m_window); }) {
        ShowPicture(std::move(picture));
    }

    std::string Run() {
        RunFullScreen();
        return m_picture.path;
    }

 private:
    void OnSized() override { m_fitted = {}; }
    void OnPress(POINT point) override { m_isDone = !Pan(point); }
    bool OnKeyDown(int key) override {
        switch (key) {
            case VK_ESCAPE:
                m_isDone = true;
                return true;
            case VK_LEFT:
            case VK_UP:
                StepPicture(false);
                return true;
            case VK_RIGHT:
            case VK_DOWN:
                StepPicture(true);
                return true;
            default:
                break;
        }
        const COLORREF colors[] = {RGB(255, 255, 255), 0, RGB(128, 128, 128), m_options.custom};
        if (key < '5' || key > '8' || !IsKeyDown(VK_CONTROL)) return false;
        m_background = colors[key - '5'];
        InvalidateRect(m_window);
        return true;
    }

    void StepPicture(bool forward) {
        if (!m_options.step) return;
        std::optional<FullScreenPicture> next = m_options.step(m_picture.path, forward);
        if (next) ShowPicture(std::move(*next));
    }

    void ShowPicture(FullScreenPicture picture) {
        constexpr int kThumbnailSide = 512;
        m_picture = std::move(picture);
        m_fitted = {};
        m_centre = {-1, -1};
        m_thumbnail = FetchThumbnail(m_picture.path, kThumbnailSide * GetWindowScale(m_window),
                                     ThumbnailPass::kFull)
                          .picture;
        if (m_options.size != FullScreenSize::kThumbnail) m_loader.Load(m_picture.path);
        InvalidateRect(m_window);
    }

    // --- Drawing ---
    RECT Screen() const {
        RECT screen;
        GetClientRect(m_window, &screen);
        return screen;
    }
    SIZE Shown(SIZE size) const {
        return m_picture.orientation.swapAxes ? SIZE{size.cy, size.cx} : size;
    }

    void Paint(HDC dc) override {
        FillRect(dc, Screen(), SolidBrush(m_background));
        const std::shared_ptr<const ZoomImage> image = m_loader.Get(m_picture.path);
        if (image && m_options.size == FullScreenSize::kFullSize) {
            DrawFullSize(dc, *image);
        } else if (image) {
            const RECT screen = Screen();
            if (!m_fitted) m_fitted = image->CopyReduced(Shown({screen.right, screen.bottom}));
            if (!m_fitted) return;
            DrawOrientedDib(dc, m_fitted, GetDibRect(m_fitted), CentredPlace(m_fitted),
                            m_picture.orientation);
        } else if (m_thumbnail) {
            DrawThumbnail(dc, *m_thumbnail, CentredPlace(*m_thumbnail), m_picture.orientation);
            if (m_loader.GetPercent() >= 0) DrawProgress(dc);
        }
    }

    RECT CentredPlace(const PackedDib& picture) const {
        const SIZE size = Shown({GetDibWidth(picture), GetDibHeight(picture)});
        RECT place{0, 0, size.cx, size.cy};
        CenterRectOn(place, Screen());
        return place;
    }

    // What lies around `m_centre`, which counts in the turned picture.
    RECT VisiblePart(const ZoomImage& image) {
        const SIZE size = Shown(image.Size());
        const RECT screen = Screen();
        if (m_centre.x < 0) m_centre = {size.cx / 2, size.cy / 2};
        const int width = std::min(screen.right, size.cx),
                  height = std::min(screen.bottom, size.cy);
        RECT part{m_centre.x - width / 2, m_centre.y - height / 2, 0, 0};
        part.right = part.left + width;
        part.bottom = part.top + height;
        MoveRectInside(part, {0, 0, size.cx, size.cy});
        m_centre = GetRectCenter(part);
        return part;
    }
    void DrawFullSize(HDC dc, const ZoomImage& image) {
        RECT part = VisiblePart(image);
        RECT place{0, 0, GetRectWidth(part), GetRectHeight(part)};
        CenterRectOn(place, Screen());
        const SIZE size = image.Size();
        UnmirrorRectInBounds(part, {0, 0, size.cx, size.cy}, m_picture.orientation);
        const PackedDib pixels = image.CopyPart(part);
        if (pixels) {
            DrawOrientedDib(dc, pixels, GetDibRect(pixels), place, m_picture.orientation);
        }
    }

    void DrawProgress(HDC dc) const {
        constexpr int kWidth = 170, kHeight = 8;
        constexpr COLORREF kDone = RGB(0x2F, 0x7F, 0xD1);
        const int unit = GetWindowScale(m_window);
        RECT bar{0, 0, kWidth * unit, kHeight * unit};
        CenterRectOn(bar, Screen());
        FillRect(dc, bar, GetStockBrush(WHITE_BRUSH));
        FrameRect(dc, bar, GetStockBrush(BLACK_BRUSH));
        ShrinkRect(bar, unit, unit);
        bar.right = bar.left + GetRectWidth(bar) * m_loader.GetPercent() / 100;
        FillRect(dc, bar, SolidBrush(kDone));
    }

    // Drags the picture under the screen. False for a click.
    bool Pan(POINT pressed) {
        const std::shared_ptr<const ZoomImage> image = m_loader.Get(m_picture.path);
        const bool canPan = image && m_options.size == FullScreenSize::kFullSize;
        if (!canPan || !DragDetect(m_window, GetCursorPos())) return false;
        const POINT start = m_centre;
        SetCursor(LoadCursor(IDC_SIZEALL));
        FollowDrag(m_window, pressed, [&](POINT now) {
            m_centre = {start.x + pressed.x - now.x, start.y + pressed.y - now.y};
            VisiblePart(*image);
            InvalidateRect(m_window);
            UpdateWindow(m_window);
        });
        SetCursor(LoadCursor(IDC_ARROW));
        return true;
    }

    const FullScreenOptions& m_options;
    COLORREF m_background;
    const HeldBackWindows m_heldBack;
    ZoomLoader m_loader;
    FullScreenPicture m_picture;
    std::shared_ptr<const PackedDib> m_thumbnail;
    PackedDib m_fitted;  // to the screen, as it lies in the file
    POINT m_centre{-1, -1};
};

}  // namespace

std::string ShowFullScreen(HWND owner, FullScreenPicture picture,
                           const FullScreenOptions& options) {
    return FullScreenView(owner, std::move(picture), options).Run();
}

}  // namespace qm
