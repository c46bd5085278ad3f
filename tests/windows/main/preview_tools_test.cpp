// Pipettes, measuring points, zooming and cursors on the preview of a real picture.
#include <gtest/gtest.h>

#include "engine/frames/extreme_point.h"
#include "engine/frames/frame_source.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_snapshots.h"
#include "engine/tone/fixed_pipettes.h"
#include "platform/resources.h"
#include "support/alert_list.h"
#include "support/windows/preview_window.h"
#include "windows/frames/frame_overlay.h"
#include "windows/frames/preview_markers.h"
#include "windows/kit/places/own_windows.h"
#include "windows/main/preview/preview_clicks.h"
#include "windows/main/preview/preview_cursor.h"
#include "windows/main/preview/preview_zoom.h"
#include "windows/tone/pipette_picks.h"

namespace qm {
namespace {

// Drives the preview's pipettes, points, zoom and cursors with scripted input over a picture of
// six coloured stripes. The fixture shows that picture, chooses the frame tool and clears the
// pipettes before a test runs. Hold lays down a resting cursor with its keys, while Click plays a
// press, the way and the release through the mouse handler. Results are read from global state
// such as the current frame and the visible part, and input has to be scripted before the call
// that uses it.
constexpr SIZE kSize{300, 200};
// Six patches of 50 pixels fill the width of 300, so x / 50 stays within 0 to 5. Patches 1 and 2
// differ by one step, 103 against 102, and stand on either side of the limit for a shadow.
constexpr COLORREF kPatches[]{RGB(10, 20, 30),    RGB(103, 103, 103), RGB(102, 102, 102),
                              RGB(230, 240, 250), RGB(120, 140, 160), RGB(15, 40, 60)};

// Vertical stripes of 50 pixels, one for each patch.
test::TestPicture Stripes() {
    test::TestPicture picture(kSize.cx, kSize.cy, 3, 8);
    for (int y = 0; y < kSize.cy; ++y) {
        for (int x = 0; x < kSize.cx; ++x) {
            const COLORREF color = kPatches[x / 50];
            picture.At(x, y, 0) = static_cast<uint16_t>(GetRValue(color));
            picture.At(x, y, 1) = static_cast<uint16_t>(GetGValue(color));
            picture.At(x, y, 2) = static_cast<uint16_t>(GetBValue(color));
        }
    }
    return picture;
}
POINT OnPatch(int patch) { return {patch * 50 + 25, 100}; }

class PreviewTools : public testing::Test {
 protected:
    PreviewTools() {
        AddOwnWindow(preview.Window());
        SetActiveWindow(preview.Window());
        test::Pump();
        // At 300 pixels an inch the picture is 1 wide and 2/3 high in image units, which the zoom
        // tests count on.
        WritableFrameSource().xResolution = 300;
        SetActivePreviewTool(PreviewTool::kFrames);
        ClearFixedPipettes();
        test::Script({{}});
    }
    ~PreviewTools() override { ClearFixedPipettes(); }

    void Hold(POINT point, std::vector<int> keys) {
        ClientToScreen(PreviewItem(), &point);
        test::MoveCursor(point);
        test::Script({{point, std::move(keys)}});
    }
    // With the button down at all points but the last.
    void Click(const std::vector<POINT>& way, std::vector<int> keys = {}) {
        // Each point is held for 12 states and one state without the button ends the way: three
        // points make 37 states. The way must not be empty, because the release repeats the last
        // point.
        std::vector<test::Input> script;
        std::vector<int> held = keys;
        held.push_back(VK_LBUTTON);
        for (POINT point : way) {
            ClientToScreen(PreviewItem(), &point);
            for (int i = 0; i < 12; ++i) script.push_back({point, held});
        }
        script.push_back({script.back().cursor, keys});
        test::MoveCursor(script[0].cursor);
        test::Script(script);
        // The handler gets the point in preview coordinates, while the script holds screen points;
        // the loop converted only copies.
        HandlePreviewMouseDown(way[0]);
        test::Script({{script.back().cursor}});
    }
    // Goes through the slots in order, so a moved point keeps its place in the list and a removed
    // one leaves no gap.
    std::vector<POINT> Points() const {
        std::vector<POINT> points;
        for (const FixedPipettePoint& pipette : gFixedPipettes) {
            if (pipette.isActive) points.push_back(FindOnPreview(pipette, gFrameSource.preview));
        }
        return points;
    }

    test::AlertList alerts;
    test::PreviewWindow preview{Stripes()};
};

// Without Shift each channel takes its own value. With Shift all three take the darkest channel
// for a shadow, 10 of (10, 20, 30), or the brightest for a highlight, 250 of (230, 240, 250).
TEST_F(PreviewTools, ShadowAndHighlightPipettesSetTheirPoints) {
    struct Case {
        Pipette pipette;
        int patch;
        std::vector<int> keys;
        std::array<int, 3> points;  // of red, green and blue
        bool asks;
    };
    for (const Case& c : {
             Case{Pipette::kShadow, 0, {}, {10, 20, 30}, false},
             Case{Pipette::kShadow, 0, {VK_SHIFT}, {10, 10, 10}, false},
             Case{Pipette::kShadow, 2, {}, {102, 102, 102}, false},
             Case{Pipette::kShadow, 1, {}, {103, 103, 103}, true},
             Case{Pipette::kHighlight, 3, {}, {230, 240, 250}, false},
             Case{Pipette::kHighlight, 3, {VK_SHIFT}, {250, 250, 250}, false},
             Case{Pipette::kHighlight, 4, {}, {120, 140, 160}, true},
         }) {
        SCOPED_TRACE(testing::Message() << int(c.pipette) << " on patch " << c.patch);
        // A copy, to prove that No changes nothing and to give the next case the same start.
        const FrameSettings before = CurrentFrame();
        const bool isShadow = c.pipette == Pipette::kShadow;
        const auto point = [isShadow](int channel) {
            const ToneChannelBlock& block = CurrentFrame().toneBlocks[channel];
            return isShadow ? block.shadowPoint : block.highlightPoint;
        };
        alerts.texts.clear();
        alerts.answer = 2;  // No
        Hold(OnPatch(c.patch), c.keys);
        ApplyPipettePick(c.pipette, OnPatch(c.patch));
        EXPECT_EQ(alerts.texts.size(), c.asks ? 1 : 0);
        if (c.asks) {
            EXPECT_EQ(CurrentFrame(), before);
            alerts.answer = 1;
            ApplyPipettePick(c.pipette, OnPatch(c.patch));
        }
        EXPECT_EQ((std::array{point(1), point(2), point(3)}),
                  (std::array{int16_t(c.points[0]), int16_t(c.points[1]), int16_t(c.points[2])}));
        EXPECT_EQ(CurrentFrame().toneBlocks[0].shadowPoint, 0);  // colour frames leave the master
        CurrentFrame() = before;
    }
}

TEST_F(PreviewTools, ShadowAndHighlightStayApart) {
    // Red's shadow point lies above the 10 that the pick would give its highlight, so the
    // highlight goes to 255 instead of crossing it; green has no such conflict and takes 20.
    CurrentFrame().toneBlocks[1].shadowPoint = 240;
    alerts.answer = 1;
    ApplyPipettePick(Pipette::kHighlight, OnPatch(0));
    EXPECT_EQ(CurrentFrame().toneBlocks[1].highlightPoint, 255);
    EXPECT_EQ(CurrentFrame().toneBlocks[2].highlightPoint, 20);

    CurrentFrame().imageKind = 0;  // grey: only the master
    // Without this the 240 set for red above would still be there and fail the last check.
    CurrentFrame().toneBlocks = {};
    ApplyPipettePick(Pipette::kShadow, OnPatch(0));
    EXPECT_EQ(CurrentFrame().toneBlocks[0].shadowPoint, 20);
    EXPECT_EQ(CurrentFrame().toneBlocks[1].shadowPoint, 0);
}

TEST_F(PreviewTools, NeutralPipetteMakesTheColourGreyAndTakesItBack) {
    const auto shown = [&] { return preview.ColorAt({OnPatch(4).x, 150}); };
    EXPECT_EQ(shown(), kPatches[4]);
    ApplyPipettePick(Pipette::kNeutral, OnPatch(4));
    DrawFrameOverlay();
    const COLORREF grey = shown();
    EXPECT_NEAR(GetRValue(grey), GetGValue(grey), 2);
    EXPECT_NEAR(GetGValue(grey), GetBValue(grey), 2);
    EXPECT_NEAR(GetGValue(grey), 140, 6);
    ApplyPipettePick(Pipette::kNeutral, OnPatch(4));
    EXPECT_EQ(shown(), kPatches[4]);
}

TEST_F(PreviewTools, MeasuringPointsArePlacedMovedAndRemoved) {
    const std::vector<int> shift{VK_SHIFT};
    // Five are tried but four stay: the click at 250 adds none once four points are set.
    for (const POINT point : {POINT{50, 50}, {100, 50}, {150, 50}, {200, 50}, {250, 50}}) {
        Click({point}, shift);
    }
    EXPECT_EQ(Points(), (std::vector<POINT>{{50, 50}, {100, 50}, {150, 50}, {200, 50}}));
    Click({{101, 51}, {103, 52}}, shift);  // not far enough to move it: removed
    EXPECT_EQ(Points(), (std::vector<POINT>{{50, 50}, {150, 50}, {200, 50}}));
    Click({{150, 50}, {154, 50}, {160, 90}}, shift);
    EXPECT_EQ(Points(), (std::vector<POINT>{{50, 50}, {160, 90}, {200, 50}}));

    ClearFixedPipettes();
    WritableGeneralSettings().autoAutoFrameInset = 0;
    PlaceExtremePoint(false);
    PlaceExtremePoint(true);
    // The darkest stripe begins at x = 0 and the brightest at x = 3 * 50 = 150, and the first
    // pixel of each is taken.
    EXPECT_EQ(Points(), (std::vector<POINT>{{0, 0}, {150, 0}}));
    // Asking for 100 % still leaves 20 % of each side: 300 * 0.4 = 120 and 200 * 0.4 = 80 are cut
    // off at the left and top. The darkest stripe in the rest is patch 2, which covers x = 100 to
    // 149, so its first pixel there is (120, 80).
    EXPECT_EQ(FindExtremePoint(PreviewBase(), gFrameSource.preview, CurrentFrame(), 100, false),
              (POINT{120, 80}));  // at most 80 % are left out
}

TEST_F(PreviewTools, ZoomsToTheFrameWithWhatSurroundsIt) {
    const PreviewGeometry whole = gFrameSource.preview;
    // A frame in the middle leaves room on all sides, so the surroundings fit into the picture: a
    // width of 0.2 becomes 0.24 around the centre 0.5.
    PlaceFrame(CurrentFrame(), {whole.imageWidth * 0.4, whole.imageHeight * 0.4,
                                whole.imageWidth * 0.2, whole.imageHeight * 0.2});
    const DoubleRect frame = CurrentFrame().frameRect;
    ZoomToCurrentFrame();
    const DoubleRect visible = gFrameSource.preview.VisiblePart();
    EXPECT_NEAR(visible.width, frame.width * 1.2, 1e-6);
    EXPECT_NEAR(visible.x + visible.width / 2, frame.x + frame.width / 2, 1e-6);
    LeaveZoomIfZoomed();
    EXPECT_FALSE(IsPreviewZoomed());
}

// Runs once while a tool looks for input, as if a person were quicker than the program.
std::function<void()> gMeanwhile;

TEST_F(PreviewTools, FollowsAHandThatIsQuickerThanTheProgram) {
    // Replaces the window's procedure, so that a paint message runs the waiting action while the
    // tool handles messages. The action is taken out of gMeanwhile before it is called, so a paint
    // that it causes can't start it again.
    SubclassWindow(PreviewItem(),
                   [](HWND item, unsigned message, uintptr_t wParam, intptr_t lParam) {
                       if (message == WM_PAINT && gMeanwhile) std::exchange(gMeanwhile, nullptr)();
                       return DefWindowProc(item, message, wParam, lParam);
                   });
    const auto meanwhile = [](std::function<void()> act) {
        gMeanwhile = std::move(act);
        InvalidateRect(PreviewItem());
    };
    meanwhile([] { test::Click(PreviewItem(), {150, 100}); });
    const auto clicked = FollowCursorToClick(PreviewItem(), [](POINT) {});
    EXPECT_EQ(clicked, (POINT{150, 100}));

    POINT last;
    test::Script({{{}, {VK_LBUTTON}}, {{}, {VK_LBUTTON}}, {}});
    // The release carries its own place, and the drag must end there and not where the scripted
    // cursor stands.
    meanwhile([] { test::Release(PreviewItem(), {70, 80}); });
    FollowDrag(PreviewItem(), {10, 10}, [&](POINT point) { last = point; });
    EXPECT_EQ(last, (POINT{70, 80}));
    test::Pump();
}

TEST_F(PreviewTools, CtrlClicksZoom) {
    const DoubleRect whole{0, 0, 1, 2.0 / 3};
    const auto visible = [] { return gFrameSource.preview.VisiblePart(); };
    EXPECT_EQ(CurrentZoomRange().current, 100);
    Click({{150, 100}, {159, 100}}, {VK_CONTROL});  // 9 pixels are still a click
    EXPECT_EQ(CurrentZoomRange().current, 200);
    // Zooming puts the pressed point in the middle: 150 / 300 = 0.5, less half of the new width
    // 0.5, is 0.25. The release at 159 would give 0.28.
    EXPECT_NEAR(visible().x, 0.25, 1e-6);
    EXPECT_NEAR(visible().width, 0.5, 1e-6);

    Click({{299, 199}}, {VK_CONTROL});  // near the corner
    EXPECT_EQ(CurrentZoomRange().current, 400);
    EXPECT_NEAR(visible().width, 0.25, 1e-6);
    // The pressed point is 0.25 + 0.5 * 299 / 300, nearly 0.75, and half of the width 0.25 is
    // taken off.
    EXPECT_NEAR(visible().x, 0.75 - 0.125, 0.01);

    Click({{10, 10}}, {VK_CONTROL, VK_SHIFT});
    EXPECT_EQ(CurrentZoomRange().current, 200);
    Click({{10, 10}}, {VK_CONTROL, VK_ALT});
    EXPECT_FALSE(IsPreviewZoomed());

    // A drag of ten pixels chooses the part.
    Click({{30, 20}, {41, 20}, {180, 120}}, {VK_CONTROL});
    // The drag from x = 30 to 180 covers 150 of the 300 pixels of the whole picture: it begins at
    // 0.1 and is 0.5 wide.
    EXPECT_NEAR(visible().x, 0.1, 1e-6);
    EXPECT_NEAR(visible().width, 0.5, 1e-6);
    Click({{10, 10}}, {VK_CONTROL, VK_SHIFT});
    EXPECT_EQ(visible(), whole);
}

TEST_F(PreviewTools, CursorsAnnounceWhatAClickDoes) {
    FrameSettings frame = CurrentFrame();
    PlaceFrame(frame, PreviewRectToImageRect(gFrameSource.preview, {50, 50, 150, 150}));
    // A copy with another rectangle. The first frame of the list is the current one, so (120, 120)
    // moves it while (220, 80) selects the other.
    FrameSettings other = frame;
    PlaceFrame(other, PreviewRectToImageRect(gFrameSource.preview, {200, 50, 250, 100}));
    gFrameList = {frame, other};
    struct Case {
        POINT point;
        std::vector<int> keys;
        PreviewHoverState state;
        int cursor;
    };
    // The corner, the top edge and the right edge have a resize cursor each, but two pixels inside
    // the middle of the top edge the frame is turned instead. Keys outrank the frame beneath:
    // (120, 120) moves it without them and zooms with Ctrl.
    for (const Case& c : {
             Case{{20, 20}, {}, PreviewHoverState::kNewFrame, 127},
             Case{{120, 120}, {}, PreviewHoverState::kMoveFrame, 227},
             Case{{220, 80}, {}, PreviewHoverState::kSelectFrame, 118},
             Case{{50, 50}, {}, PreviewHoverState::kResizeFrame, 124},
             Case{{70, 50}, {}, PreviewHoverState::kResizeFrame, 125},
             Case{{150, 70}, {}, PreviewHoverState::kResizeFrame, 126},
             Case{{100, 52}, {}, PreviewHoverState::kRotateFrame, 615},
             Case{{120, 120}, {VK_SHIFT}, PreviewHoverState::kNothing, 428},
             Case{{120, 120}, {VK_CONTROL}, PreviewHoverState::kZoomIn, 450},
             Case{{120, 120}, {VK_CONTROL, VK_SHIFT}, PreviewHoverState::kNothing, 452},
         }) {
        Hold(c.point, c.keys);
        EXPECT_TRUE(HandleMainDialogSetCursor(preview.Window()));
        EXPECT_EQ(HoverState(), c.state) << c.point.x << "," << c.point.y;
        EXPECT_EQ(test::ShownCursor(), LoadCursor(c.cursor)) << c.cursor;
    }
    Hold({120, 120}, {});
    SetActivePreviewTool(PreviewTool::kFixedPipette, kHighlightCursor);
    HandleMainDialogSetCursor(preview.Window());
    EXPECT_EQ(HoverState(), PreviewHoverState::kHighlightPipette);
}

TEST_F(PreviewTools, QuickHandsPressWhatTheyPointedAt) {
    FrameSettings frame = CurrentFrame();
    PlaceFrame(frame, PreviewRectToImageRect(gFrameSource.preview, {50, 50, 150, 150}));
    FrameSettings other = frame;
    PlaceFrame(other, PreviewRectToImageRect(gFrameSource.preview, {200, 50, 250, 100}));
    gFrameList = {frame, other};
    Hold({20, 20}, {});  // outside of all frames
    // The cursor still rests where a press would begin a new frame, but the press names (220, 80)
    // and selects the other frame: the point of the press counts, not the cursor.
    HandlePreviewMouseDown({220, 80});
    EXPECT_EQ(CurrentFrame().frameRect, other.frameRect);
}

TEST_F(PreviewTools, AltClickCopiesCorrections) {
    FrameSettings frame = CurrentFrame();
    PlaceFrame(frame, PreviewRectToImageRect(gFrameSource.preview, {50, 50, 150, 150}));
    FrameSettings other = frame;
    PlaceFrame(other, PreviewRectToImageRect(gFrameSource.preview, {200, 50, 250, 100}));
    // Set after the copy was made, so that only the first frame has them. The tone correction is
    // to be carried over and the dust count isn't.
    frame.toneBlocks[1].gamma = 1.5;
    frame.dustSetCount = 2;
    gFrameList = {frame, other};
    const FrameList before = gFrameList;
    Click({{220, 80}}, {VK_ALT});
    // It is the current one now.
    EXPECT_EQ(CurrentFrame().frameRect, other.frameRect);
    EXPECT_EQ(CurrentFrame().toneBlocks[1].gamma, 1.5);
    EXPECT_EQ(CurrentFrame().dustSetCount, other.dustSetCount);
    SwapFrameSnapshot();
    EXPECT_EQ(gFrameList, before) << "undone";
}

TEST_F(PreviewTools, MarkersStandOnTheirPoints) {
    const int bitmaps[]{424, 425};
    PreviewMarkerSet markers(bitmaps);
    const PreviewMarkerSet::Place places[]{{true, {150, 100}}, {true, {0, 0}}, {true, {1, 1}}};
    EXPECT_FALSE(markers.SetFromPixels(places));
    EXPECT_TRUE(markers.SetFromPixels(std::span(places).first(1)));
    // 15 pixels a side.
    EXPECT_EQ(markers.GetMarkerRect(0), (RECT{143, 93, 158, 108}));
    // This is 15 / 2 rounded down. The marker runs from 150 - 7 = 143 to 143 + 15 = 158, so the
    // point is its middle pixel.
    EXPECT_EQ(markers.GetMarkerHalfWidth(), 7);
}

}  // namespace
}  // namespace qm
