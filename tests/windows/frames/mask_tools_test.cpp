/*
 * Drives the mask tools with scripted mouse and key input over a 400 by 400 preview and compares
 * the masks they store with regions worked out by hand. The fixture sets up what the tools share:
 * both stores, the preview window, the preview geometry and a list of one frame. A test queues its
 * input first and then calls the tool, which works through it before it returns. The stored mask
 * is then read back by name. Each test runs in eight orientations, and the expected preview places
 * are the same in each.
 */
#include "windows/frames/mask_tools.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/session/frame_drags.h"
#include "engine/settings/session_stores.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/session_end.h"
#include "support/temp_folder.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/own_windows.h"

namespace qm {
namespace {

// A square image of 4 inches on 400 pixels.
class MaskToolsTest : public testing::TestWithParam<int> {
 protected:
    MaskToolsTest() {
        // Static, because the fixture is built anew for each test while the template needs adding
        // only once.
        static const int kTemplate =
            test::AddTemplate("dialog 90114 \"Preview\"\n  picture 1047 400x400\n");
        EXPECT_TRUE(gPreferenceFile.Open(folder.File("preferences.prf")));
        EXPECT_TRUE(gSessionFile.Open(folder.File("session.prf")));
        window = CreateDialogParam(
            kTemplate, nullptr, [](HWND, unsigned, uintptr_t, intptr_t) -> intptr_t { return 0; });
        SetPreviewWindow(window);
        ShowWindow(window, SW_SHOW);
        test::Pump();
        // The two low bits give the first two flags and values above 3 give the third: 5 is true,
        // false, true.
        const Orientation orientation{(GetParam() & 1) != 0, (GetParam() & 2) != 0, GetParam() > 3};
        WritableFrameSource().preview = MakePreviewGeometry({0, 0, 400, 400}, orientation, 4, 4);
        FrameSettings frame;
        PlaceFrame(frame, {0, 0, 4, 4});
        gFrameList = {frame};
    }
    ~MaskToolsTest() override {
        // The body runs before the members are destroyed, so the session ends while the folder
        // with the stores still exists.
        DestroyWindow(window);
        SetPreviewWindow(nullptr);
        test::EndSession();
    }

    // The button is down from the first place to the last but one.
    void Script(const std::vector<POINT>& way, std::vector<int> keys = {}) {
        // The way needs at least one place, as the cursor is put on its first one before the tool
        // starts.
        test::Move(PreviewItem(), way[0]);
        std::vector<test::Input> script;
        std::vector<int> held = keys;
        held.push_back(VK_LBUTTON);
        for (POINT point : way) {
            ClientToScreen(PreviewItem(), &point);
            // Each place is repeated eight times with the keys held: a way of three places gives
            // 24 inputs, and the release after them makes 25.
            for (int i = 0; i < 8; ++i) script.push_back({point, held});
        }
        // The last input stays at the same place and names no keys, which lets go of the button
        // and of keys such as Alt.
        script.push_back({script.back().cursor});
        test::Script(script);
    }
    std::optional<std::string> Draw(MaskTool tool, const std::vector<POINT>& way, bool beginsNew,
                                    const std::string& name, std::vector<int> keys = {}) {
        Script(way, std::move(keys));
        return RunMaskSelectionTool(tool, beginsNew, kRedEyeType, name);
    }
    // As the screen shows it.
    Region Mask(const std::string& name) {
        // A mask that cannot be loaded looks the same as an empty one, so a test of IsEmpty does
        // not tell them apart.
        return LoadMaskForItem(kRedEyeType, name).value_or(Region());
    }

    test::TempFolder folder;
    HWND window;
};

TEST_P(MaskToolsTest, DrawsAddsTakesAwayAndMoves) {
    const auto name = Draw(MaskTool::kRectangle, {{100, 100}, {150, 120}, {200, 180}}, true, "");
    ASSERT_EQ(name, "Red_Eye.128");
    Region expected(RECT{100, 100, 200, 180});
    EXPECT_EQ(Mask(*name), expected);

    EXPECT_EQ(Draw(MaskTool::kRectangle, {{190, 170}, {300, 300}}, false, *name), name);
    expected |= Region(RECT{190, 170, 300, 300});
    EXPECT_EQ(Mask(*name), expected);

    // Alt makes this drag take away from the named mask, although beginsNew is true as it is for a
    // new one.
    EXPECT_EQ(Draw(MaskTool::kRectangle, {{0, 0}, {150, 150}}, true, *name, {VK_ALT}), name);
    expected -= Region(RECT{0, 0, 150, 150});
    EXPECT_EQ(Mask(*name), expected);

    Script({{250, 250}, {260, 240}, {270, 230}});
    EXPECT_TRUE(RunMaskEditTool(kRedEyeType, *name));
    // The drag starts inside the mask and runs from 250, 250 to 270, 230, so the mask must move by
    // the same 20 and -20.
    expected.Offset(20, -20);
    EXPECT_EQ(Mask(*name), expected);

    // The box stays on the image.
    Script({{250, 250}, {399, 250}});
    EXPECT_TRUE(RunMaskEditTool(kRedEyeType, *name));
    // The right edge stood at 320 after the first move. This drag asks for 149 more, which would
    // be 469, but the edge stops at 400.
    EXPECT_EQ(Mask(*name).Bounds().right, 400);

    // Another plain drag begins another mask; a click removes one.
    EXPECT_EQ(Draw(MaskTool::kRectangle, {{10, 10}, {50, 50}}, true, *name), "Red_Eye.129");
    // A drag of four pixels still counts as a click. It empties the mask that was named, returns
    // an empty name and leaves the newer mask alone.
    EXPECT_EQ(Draw(MaskTool::kRectangle, {{10, 10}, {14, 14}}, true, *name), "");
    EXPECT_TRUE(Mask(*name).IsEmpty());
    EXPECT_FALSE(Mask("Red_Eye.129").IsEmpty());
}

TEST_P(MaskToolsTest, FollowsLassoAndBrush) {
    const auto lasso = Draw(MaskTool::kLasso,
                            {{100, 100}, {200, 100}, {203, 103}, {200, 200}, {100, 200}}, true, "");
    ASSERT_TRUE(lasso);
    // The way goes out to 203, but the bounds end at 200: a place only three pixels from the one
    // before adds no corner.
    EXPECT_EQ(Mask(*lasso).Bounds(), (RECT{100, 100, 200, 200}));
    EXPECT_TRUE(Mask(*lasso).Contains(110, 190));

    const auto stroke = Draw(MaskTool::kBrush, {{300, 300}, {340, 300}}, true, "");
    ASSERT_TRUE(stroke);
    // The stroke reaches four pixels beyond its way on each side: 300 to 340 becomes 296 to 344.
    EXPECT_EQ(Mask(*stroke).Bounds(), (RECT{296, 296, 344, 304}));
    EXPECT_FALSE(Mask(*stroke).Contains(296, 297));  // it is round
}

TEST_P(MaskToolsTest, WorkUntilTheirMaskHasAName) {
    Script({{100, 100}, {200, 200}});
    // With this mask type and no name the tool asks a question. Cancelling it must end the tool
    // without a result, and the tool counts as active until then.
    test::WhenModal([](HWND question) {
        EXPECT_TRUE(IsMaskToolActive());
        SendCommand(question, IDCANCEL);
    });
    EXPECT_FALSE(RunMaskSelectionTool(MaskTool::kRectangle, true, kMaskType, ""));
    EXPECT_FALSE(IsMaskToolActive());
}

TEST_P(MaskToolsTest, ClickedCornersMakeAPolygon) {
    std::vector<test::Input> script;
    const auto add = [&](POINT point, std::vector<int> keys) {
        ClientToScreen(PreviewItem(), &point);
        for (int i = 0; i < 8; ++i) script.push_back({point, keys});
    };
    // The fourth corner is one pixel off the first in each direction and closes the outline, so
    // that three corners remain.
    for (const POINT corner : {POINT{100, 100}, {200, 100}, {200, 200}, {101, 99}}) {
        add(corner, {});
        add(corner, {VK_LBUTTON});
    }
    add({101, 99}, {});
    // This drops the eight inputs that hover over the first corner, so the script starts with the
    // press there.
    script.erase(script.begin(), script.begin() + 8);  // the tool begins with the button down
    test::Move(PreviewItem(), {100, 100});
    test::Script(script);
    const auto name = RunMaskSelectionTool(MaskTool::kPolygon, true, kRedEyeType, "");
    ASSERT_TRUE(name);
    EXPECT_EQ(Mask(*name).Bounds(), (RECT{100, 100, 200, 200}));
    // At a height of 190 the triangle begins near 190 from the left. The lasso test expects the
    // same place inside its square.
    EXPECT_FALSE(Mask(*name).Contains(110, 190));  // a triangle
}

// The end of the range is left out, so the values are 0 to 7. They also apply to tests of this
// fixture that are defined further down.
INSTANTIATE_TEST_SUITE_P(AllOrientations, MaskToolsTest, testing::Range(0, 8));

TEST_P(MaskToolsTest, MovingOutlineStaysOnItsPixels) {
    ASSERT_TRUE(
        WriteMaskRecord(kMaskType, 1, "mask", {Region(RECT{50, 50, 150, 150}), {0, 0, 400, 400}}));
    CurrentFrame().maskName = {'m', 'a', 's', 'k'};
    ResetFrameOverlay();
    // The place is asked for because the mask is given in image pixels and the orientation decides
    // where they appear.
    const RECT box = GetMaskRectInPreview(kMaskType, "mask");
    const auto colors = [&box] {
        std::vector<COLORREF> found;
        for (int x = box.left; x < box.left + 8; ++x)
            found.push_back(test::PixelOf(PreviewItem(), {x, box.top}));
        return found;
    };
    const COLORREF inside = test::PixelOf(PreviewItem(), {box.left + 1, box.top + 1});
    const auto first = colors();
    AdvanceFrameAnimation();
    const auto second = colors();
    // Black and white change places step by step.
    EXPECT_NE(first, second);
    // The pattern moves by one pixel for each step: the second row without its last pixel equals
    // the first row without its first.
    EXPECT_TRUE(std::equal(first.begin() + 1, first.end(), second.begin()));
    EXPECT_EQ(std::count(first.begin(), first.end(), RGB(255, 255, 255)), 4);
    EXPECT_EQ(test::PixelOf(PreviewItem(), {box.left + 1, box.top + 1}), inside);

    // Ctrl and Alt hatch what the mask leaves out.
    const auto isHatched = [](const RECT& area) {
        // A hatch leaves gaps between its lines, so one pixel proves nothing and eight in a row
        // are searched.
        for (int x = area.left; x < area.left + 8; ++x) {
            if (test::PixelOf(PreviewItem(), {x, area.top}) == RGB(156, 0, 0)) return true;
        }
        return false;
    };
    AddOwnWindow(window);
    SetActiveWindow(window);
    test::Script({{{}, {VK_CONTROL, VK_ALT}}});
    AdvanceFrameAnimation();
    // 190 lies outside the mask's 50 to 150 and also outside the mirrored 250 to 350.
    EXPECT_TRUE(isHatched({190, 190}));
    EXPECT_FALSE(isHatched({box.left + 20, box.top + 20}));
    // An input without keys lets go of both, and the next step of the animation must take the
    // hatching away.
    test::Script({{}});
    AdvanceFrameAnimation();
    EXPECT_FALSE(isHatched({190, 190}));
}

}  // namespace
}  // namespace qm
