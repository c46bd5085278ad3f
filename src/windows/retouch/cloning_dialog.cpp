/*
 * Lets the person paint strokes on the preview that copy pixels from a source place, and shows the
 * brush while doing so. Mouse input on the preview goes to a CloneSession, which holds the brush,
 * the source and the strokes; the dialog's fields and check boxes write into the same session. A
 * timer lets the session follow the preview and keeps the strokes in the store from time to time.
 * Closing goes through CanClose, which stores the strokes or asks before they are dropped, and
 * then OnToolClosed, which takes down the timer, the lock and the overlay.
 */
#include "windows/retouch/cloning_dialog.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "dialogs/cloning.h"
#include "engine/base/alerts.h"
#include "engine/base/files/write_problem.h"
#include "engine/base/geometry/rects.h"
#include "engine/frames/frame_list.h"
#include "engine/preview/preview.h"
#include "engine/session/clone_session.h"
#include "engine/session/frame_edits.h"
#include "engine/settings/original_kind.h"
#include "engine/settings/session_stores.h"
#include "platform/dialog.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "platform/services.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/drawing/drawing.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/notices/alert_dialogs.h"
#include "windows/kit/places/window_places.h"
#include "windows/raw/picture_settings.h"

namespace qm {
using namespace dialogs::cloning;
namespace {

// The brush in the colour of texts, as on paper.
HBITMAP DrawBrushPicture(const CloneBrush& brush) {
    // The bitmap is as large as the mask, and the caller owns it and must delete it.
    const BrushMask mask(brush);
    const HBITMAP bitmap = CreateBitmap(mask.Width(), mask.Height());
    const BitmapPixels pixels = GetBitmapPixels(bitmap);
    const COLORREF ink = GetSysColor(COLOR_BTNTEXT);
    const COLORREF paper = GetSysColor(COLOR_WINDOW);
    for (int y = 0; y < mask.Height(); ++y) {
        for (int x = 0; x < mask.Width(); ++x) {
            const uint32_t strength = mask.At(x, y);
            // Strength is the share of ink out of 255. With black ink, white paper and strength 51
            // the result is 255 * 204 / 255 = 204, a light grey.
            const auto mix = [strength](uint32_t inkLevel, uint32_t paperLevel) {
                return (inkLevel * strength + paperLevel * (255 - strength)) / 255;
            };
            // Pixels hold red in bits 16 to 23, whereas a COLORREF has it in the lowest byte, so
            // the channels are taken apart and put together anew. The top byte makes each pixel
            // opaque for AlphaBlend.
            pixels.rows[y * pixels.rowStep + x] =
                0xFF000000U | mix(GetRValue(ink), GetRValue(paper)) << 16 |
                mix(GetGValue(ink), GetGValue(paper)) << 8 | mix(GetBValue(ink), GetBValue(paper));
        }
    }
    return bitmap;
}

// Lives as long as the tool is open and owns the session. The base class calls the overrides; the
// lambdas given to the fields and to the overlay hold a pointer to this object.
class CloningDialog : public ToolDialog {
 public:
    explicit CloningDialog(HWND owner) : ToolDialog(owner, kDialog, DialogPlace::kCloning) {}

 private:
    void InitTool() override {
        const double smallest = CloneSession::SmallestBrush();
        const double largest = CloneSession::LargestBrush();
        // Width and height differ only in the member they edit, which is passed as a member
        // pointer. The two inner lambdas are used after InitTool has returned, so they copy that
        // pointer and refer to no local variable.
        const auto side = [&](int edit, int slider, double CloneSession::BrushSize::*length) {
            return NumberField{.edit = edit,
                               .slider = slider,
                               .smallest = smallest,
                               .largest = largest,
                               .decimals = 2,
                               .value = [this, length] { return m_session.size.*length; },
                               .setValue =
                                   [this, length](double inches) {
                                       m_session.size.*length = inches;
                                       // While linked, a new value for one side replaces the other
                                       // too, so the brush becomes as wide as it is high.
                                       if (m_isLinked) m_session.size = {inches, inches};
                                   },
                               .sliderStep = (largest - smallest) / 100};
        };
        SetFields(
            {side(kWidth, kWidthSlider, &CloneSession::BrushSize::width),
             side(kHeight, kHeightSlider, &CloneSession::BrushSize::height),
             {.edit = kOpacity,
              .slider = kOpacitySlider,
              .value = [this] { return m_session.brush.opacity; },
              .setValue = [this](double value) { m_session.brush.opacity = uint8_t(value); }}});
        SetTimer(m_window, kFollowTimer, kFollowInterval);
    }

    void ShowValues() override {
        SetItemCheck(m_window, kLinked, m_isLinked);
        SetItemCheck(m_window, kAutoTexture, m_session.brush.matchesTexture);
        const size_t strokes = m_session.CountStrokes();
        SetItemTextIfChanged(m_window, kCounter, std::to_string(strokes));
        EnableItem(m_window, kUndoStroke, strokes > 0);
        // Makes the item draw itself again through OnDrawItem, since size, shape or opacity may
        // have changed.
        InvalidateItem(m_window, kBrushPicture);
    }

    bool OnToolCommand(int control, int) override {
        switch (control) {
            case kBrushPicture:
                RunShapeMenu();
                return true;
            case kLinked:
                // Linking alone leaves the size as it is; the sides become equal when one of them
                // is next set.
                m_isLinked = IsItemChecked(m_window, kLinked);
                return true;
            case kAutoTexture:
                m_session.brush.matchesTexture = IsItemChecked(m_window, kAutoTexture);
                return true;
            case kUndoStroke:
                Undo();
                return true;
            default:
                return false;
        }
    }

    void RunShapeMenu() {
        constexpr int kPictureSide = 24;
        const HMENU menu = CreatePopupMenu();
        std::vector<HBITMAP> pictures;
        // Shapes count from 1 because TrackPopupMenu returns 0 when nothing is chosen. The text
        // counts from 0, so shape 3 is labelled 2.
        for (int shape = 1; shape <= kCloneShapes; ++shape) {
            CloneBrush brush = m_session.brush;
            brush.shape = static_cast<uint8_t>(shape);
            brush.width = brush.height = UnitsToPixels(m_window, kPictureSide);
            // The opacity is fixed, so that a faint current brush doesn't make the pictures in the
            // menu faint as well.
            brush.opacity = 100;
            pictures.push_back(DrawBrushPicture(brush));
            AppendMenu(menu, MF_STRING, shape, std::to_string(shape - 1));
            SetMenuItemBitmap(menu, shape, MF_BYCOMMAND, pictures.back());
        }
        CheckMenuRadioItem(menu, 1, kCloneShapes, m_session.brush.shape, MF_BYCOMMAND);
        RECT place;
        GetItemWindowRect(m_window, kBrushPicture, &place);
        const int chosen = TrackPopupMenu(menu, TPM_RETURNCMD, place.right, place.top, m_window);
        DestroyMenu(menu);
        // A menu doesn't own the bitmaps of its items. They must last while it is shown and be
        // deleted separately afterwards.
        std::ranges::for_each(pictures, [](HBITMAP picture) { DeleteObject(picture); });
        if (chosen != 0) m_session.brush.shape = static_cast<uint8_t>(chosen);
        ShowControls();
    }

    bool OnDrawItem(const DRAWITEMSTRUCT& item) override {
        if (item.CtlID != kBrushPicture) return false;
        DrawBrushPreview(item.hDC, item.rcItem);
        return true;
    }

    // As large as it is beside the largest brush, but large enough to be seen.
    void DrawBrushPreview(HDC dc, const RECT& area) const {
        constexpr double kLeastShare = 0.2;
        FillRect(dc, area, GetSysColorBrush(COLOR_WINDOW));
        FrameRect(dc, area, GetSysColorBrush(COLOR_BTNSHADOW));
        // Leaves 4 pixels free on each side of the shorter dimension, so the brush doesn't touch
        // the frame.
        const double room = std::min(GetRectWidth(area), GetRectHeight(area)) - 8;
        const double longer = std::max(m_session.size.width, m_session.size.height);
        // In an area 48 pixels high and wide, room is 40. A brush half as long as the largest gets
        // about 20 pixels; one of a tenth is raised to a fifth and gets about 8.
        const double share = std::clamp(longer / CloneSession::LargestBrush(), kLeastShare, 1.0);
        CloneBrush brush = m_session.brush;
        // At least one pixel, or a very narrow brush would ask for a bitmap without width.
        brush.width = std::max(1, static_cast<int>(room * share * m_session.size.width / longer));
        brush.height = std::max(1, static_cast<int>(room * share * m_session.size.height / longer));
        const HBITMAP picture = DrawBrushPicture(brush);
        RECT place{0, 0, brush.width, brush.height};
        CenterRectOn(place, area);
        AlphaBlend(dc, place, picture);
        DeleteObject(picture);
    }

    // --- The preview ------------------------------------------------------------------------

    bool OnPreviewMouse(const MouseInput& mouse) override {
        if (mouse.isRightButton) return false;
        switch (mouse.kind) {
            // Windows reports the second of two quick presses as a double click. Without that case
            // every other stroke of quick dabbing would be lost.
            case MouseInput::Press:
            case MouseInput::DoubleClick:
                Press(mouse.point);
                break;
            case MouseInput::Move:
                // Moves are passed on whether or not a button is down.
                m_session.ContinueStroke(mouse.point);
                break;
            case MouseInput::Release:
                m_session.EndStroke();
                ShowControls();
                break;
        }
        ShowBrush(mouse.point);
        return true;
    }

    // Many window managers take Alt and a click for themselves, but not with a second key.
    void Press(POINT point) {
        // Alt sets the source and paints nothing. A stroke that the session refuses to begin is
        // answered with a beep.
        if (IsKeyDown(VK_ALT)) {
            m_session.SetSource(point);
        } else if (!m_session.BeginStroke(point)) {
            MessageBeep();
        }
    }

    void ShowBrush(std::optional<POINT> middle) {
        // Only hiding a brush that is already hidden is skipped. The same point is drawn again,
        // because the source or the size may have changed since.
        if (middle == m_shownBrush && !middle) return;
        m_shownBrush = middle;
        // The drawing reads m_shownBrush and the session when it runs, not when it is handed over.
        // It needs this dialog, so OnToolClosed has to remove the overlay.
        SetOverlayTool(
            {[this](HDC dc) {
                 if (!m_shownBrush) return;
                 DrawEllipse(dc, PlaceAround(*m_shownBrush));
                 const auto source = m_session.SourceOf(*m_shownBrush);
                 if (!source) return;
                 const RECT place = PlaceAround(*source);
                 DrawEllipse(dc, place);
                 // The cross marks the source, so that it can be told from the brush.
                 const POINT across[] = {{place.left, source->y}, {place.right, source->y}};
                 const POINT down[] = {{source->x, place.top}, {source->x, place.bottom}};
                 DrawRubberLine(dc, across);
                 DrawRubberLine(dc, down);
             },
             true});
    }

    RECT PlaceAround(POINT middle) const {
        const SIZE brush = m_session.ShownBrush();
        // Halves are rounded down: with the middle at 100 and a brush 7 wide, the rectangle goes
        // from 97 to 104.
        const int left = middle.x - brush.cx / 2;
        const int top = middle.y - brush.cy / 2;
        return {left, top, left + brush.cx, top + brush.cy};
    }

    // Black beside white, to be seen on every picture.
    static void DrawEllipse(HDC dc, RECT place) {
        // The rectangle is a copy that shrinks after the white pass, which puts the black line one
        // pixel further in. An arc that starts and ends at the same point is a whole ellipse.
        for (const COLORREF color : {RGB(255, 255, 255), RGB(0, 0, 0)}) {
            const SelectedPen pen(dc, PS_SOLID, 1, color);
            const POINT end{place.right, (place.top + place.bottom) / 2};
            Arc(dc, place, end, end);
            ShrinkRect(place, 1, 1);
        }
    }

    int PreviewCursor() override { return kNoCursor; }

    bool OnToolTimer(uintptr_t id) override {
        if (id != kFollowTimer) return false;
        LockNavigator(true);  // not sooner: at the start all windows are still to be held back
        m_session.FollowPreview();
        // Takes the brush away once the cursor has left the preview, as no mouse input arrives
        // from there any more.
        if (!IsCursorOverPreview()) ShowBrush(std::nullopt);
        // A stop of the program or the computer costs no more than the last seconds of work.
        if (++m_ticks % kTicksToKeeping == 0) m_session.KeepInStore();
        return true;
    }

    // Only the stroke that is being painted.
    void GiveUpDrag() override {
        // Without this question a finished stroke would be taken back when nothing is being
        // painted.
        if (m_session.IsPainting()) Undo();
    }

    // --- The end ----------------------------------------------------------------------------

    // Ctrl+Z takes back a stroke; the brush stays as it is.
    void Undo() override {
        if (!m_session.UndoStroke()) MessageBeep();
        ShowControls();
    }
    // The session shows its strokes by itself.
    void OnPreviewUpdate(bool) override {}

    // Escape is pressed quickly, also twice, and hours of work can't be brought back.
    bool MayGiveUp() {
        constexpr int kQuestion = 61864;
        return Confirm(m_window, kQuestion);
    }

    // Keeping the changes means storing them here; if that fails, the dialog stays open and the
    // strokes are still in the session. Giving up asks only when something has changed.
    bool CanClose(bool keepsChanges) override {
        if (!keepsChanges) return !m_session.IsChanged() || MayGiveUp();
        if (m_session.Store()) return true;
        constexpr int kStrokesNotSavedText = 61850;
        ShowError(TextWithWriteObstacle(kStrokesNotSavedText, gSessionFile.Path()));
        return false;
    }

    void OnToolClosed() override {
        // The timer ends first, because its tick would lock the navigator again.
        KillTimer(m_window, kFollowTimer);
        LockNavigator(false);
        SetOverlayTool();
        UpdatePreview(CurrentFrame());
        // After Cancel the store still has strokes that were only kept.
        SaveFrameList(gFrameList, gSessionFile, GetFrameListType(gOriginalKind));
        RemoveUnusedFrameRecords();
    }

    static constexpr unsigned kFollowInterval = 100;  // ms
    // At 100 ms a tick, 50 ticks keep the strokes about every 5 seconds.
    static constexpr unsigned kTicksToKeeping = 50;

    CloneSession m_session;
    bool m_isLinked = true;
    // The middle of the brush on the preview, empty while no brush is shown.
    std::optional<POINT> m_shownBrush;
    unsigned m_ticks = 0;
};

}  // namespace

void RunPixelCloningDialog(HWND owner) { CloningDialog(owner).RunTool(); }

}  // namespace qm
