/*
 * Puts a pane with known content into a dialog and checks scrolling, drawing and clicks from
 * outside. TestPane reports a content size and paints a red strip at its top, shifted by the
 * scroll position, and records the presses it gets. Sizes are written in units and multiplied by
 * Scale() wherever pixels are compared, so the tests hold at other display scales. The base class
 * looks for its item in the dialog, which therefore has to exist first.
 */
#include "windows/kit/panes/pane_control.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "platform/dialog.h"
#include "platform/test.h"

namespace qm {
namespace {

constexpr int kItem = 1356, kVerticalBar = 1380, kHorizontalBar = 1381;
constexpr const char* kTemplate = R"(
dialog 90190 "Pane"
  grid 2
    picture 1356 200x100
    scroll 1380 vertical h=100
    scroll 1381 w=200
)";

// Shows a picture that is larger than the pane.
class TestPane : public PaneControl {
 public:
    explicit TestPane(HWND parent, PaneBorder border = PaneBorder::kNone)
        : PaneControl(parent, kItem, PaneKind::kPlain, border) {}
    // In units. Tests change it while the pane lives and then call UpdateScrollBars(), which asks
    // for the size again.
    SIZE content{500, 400};
    std::vector<std::pair<POINT, bool>> clicks;

 private:
    SIZE GetContentSize() const override { return {content.cx * Scale(), content.cy * Scale()}; }
    void DrawContent(HDC dc) override {
        const HBRUSH brush = CreateSolidBrush(RGB(255, 0, 0));
        // Content moves up as the position grows, so the strip starts at minus the position.
        const int top = -GetScrollPos(kVertical);
        FillRect(dc, {0, top, 500 * Scale(), top + 50 * Scale()}, brush);
        DeleteObject(brush);
    }
    bool OnLButtonDown(POINT point, bool isDoubleClick) override {
        clicks.push_back({point, isDoubleClick});
        return true;
    }
};

class PaneControlTest : public testing::Test {
 protected:
    void SetUp() override {
        m_dialog = CreateDialogParam(test::AddTemplate(kTemplate), nullptr, nullptr);
        ShowWindow(m_dialog, SW_SHOW);
        test::Pump();
    }
    void TearDown() override { DestroyWindow(m_dialog); }
    HWND Bar(int id) const { return GetDlgItem(m_dialog, id); }
    int Position(int bar) const {
        SCROLLINFO info;
        GetScrollInfo(Bar(bar), &info);
        return info.nPos;
    }

    HWND m_dialog;
};

TEST_F(PaneControlTest, ScrollsAsItsBarsAndTheWheelSay) {
    TestPane pane(m_dialog);
    const int scale = pane.Scale();
    pane.SetScrollBarIds(kVerticalBar, kHorizontalBar);
    EXPECT_TRUE(IsWindowEnabled(Bar(kVerticalBar)));
    struct Step {
        int code, position;  // in units
    };
    // The pane shows 100 of 400 units, so positions end at 300. A line is 20 units and a page 80:
    // 20, then 100, back to 80, then 300, where one more line down changes nothing.
    for (const Step step : {Step{SB_LINEDOWN, 20}, Step{SB_PAGEDOWN, 100}, Step{SB_LINEUP, 80},
                            Step{SB_BOTTOM, 300}, Step{SB_LINEDOWN, 300}, Step{SB_TOP, 0}}) {
        EXPECT_TRUE(pane.HandleScrollMessage(step.code, Bar(kVerticalBar)));
        EXPECT_EQ(pane.GetScrollPos(kVertical), step.position * scale);
        EXPECT_EQ(Position(kVerticalBar), step.position * scale);
    }
    // A message from a window that isn't one of the pane's bars is refused, so that its owner can
    // handle it elsewhere.
    EXPECT_FALSE(pane.HandleScrollMessage(SB_LINEDOWN, m_dialog));
    // One notch towards the person is three lines, 3 * 20 = 60 units, and leaves the horizontal
    // position alone.
    test::Wheel(pane.Item(), {10, 10}, -1);
    EXPECT_EQ(pane.GetScrollPos(kVertical), 60 * scale);
    EXPECT_EQ(pane.GetScrollPos(kHorizontal), 0);

    // A shorter content ends at the lower edge, and one that fits has nothing to scroll.
    pane.HandleScrollMessage(SB_BOTTOM, Bar(kVerticalBar));
    // The position was 300. With 150 units of content only 150 - 100 = 50 can be scrolled, and
    // with 100 none, which also disables the bar.
    pane.content = {500, 150};
    pane.UpdateScrollBars();
    EXPECT_EQ(pane.GetScrollPos(kVertical), 50 * scale);
    pane.content = {500, 100};
    pane.UpdateScrollBars();
    EXPECT_EQ(pane.GetScrollPos(kVertical), 0);
    EXPECT_FALSE(IsWindowEnabled(Bar(kVerticalBar)));
}

TEST_F(PaneControlTest, DrawsItsContentInsideTheBorder) {
    for (const auto& [border, width] :
         {std::pair(PaneBorder::kNone, 0), std::pair(PaneBorder::kRaised, 2),
          std::pair(PaneBorder::kBevel, 3)}) {
        TestPane pane(m_dialog, border);
        const int scale = pane.Scale();
        pane.Redraw();
        test::Pump();
        // The first pixel inside the border. The strip is 50 units high and starts there, so it
        // ends at 50 to 53 units from the item's top; 49 lies inside and 60 below it for each
        // border.
        const POINT first{width * scale, width * scale};
        EXPECT_EQ(test::PixelOf(pane.Item(), first), RGB(255, 0, 0));
        EXPECT_EQ(test::PixelOf(pane.Item(), {first.x, 49 * scale}), RGB(255, 0, 0));
        EXPECT_EQ(test::PixelOf(pane.Item(), {first.x, 60 * scale}), GetSysColor(COLOR_BTNFACE));
        if (width > 0) {
            // The neighbour diagonally outwards belongs to the border and must not be painted over
            // by the content.
            EXPECT_NE(test::PixelOf(pane.Item(), {first.x - 1, first.y - 1}), RGB(255, 0, 0));
        }
    }
}

TEST_F(PaneControlTest, GetsClicksWhereItIsSeen) {
    TestPane pane(m_dialog);
    const RECT place = pane.GetRectInParent();
    test::DoubleClick(pane.Item(), {5, 7});
    // The pane reports points in its parent's coordinates, though the mouse was placed relative to
    // the item. A double click arrives as two presses, of which the second carries the flag.
    const POINT clicked{place.left + 5, place.top + 7};
    ASSERT_EQ(pane.clicks.size(), 2);
    EXPECT_EQ(pane.clicks.back(), std::pair(clicked, true));

    EXPECT_TRUE(pane.HitTest(clicked));
    EXPECT_FALSE(pane.HitTest({place.left - 1, place.top}));
    const HWND above = CreateWindow(
        {.parent = m_dialog, .place = {place.left, place.top, place.left + 20, place.top + 20}});
    // The new window covers 20 x 20 pixels from the pane's corner and so the clicked point. It has
    // to be on top, for HitTest() counts only what is seen there.
    BringWindowToTop(above);
    EXPECT_FALSE(pane.HitTest(clicked));
    // Goes before Hide(), so that the next miss is due to the hidden pane and not to the window
    // above it.
    DestroyWindow(above);
    pane.Hide();
    EXPECT_FALSE(IsWindowVisible(pane.Item()));
    EXPECT_FALSE(pane.HitTest(clicked));
    pane.Show();
    EXPECT_TRUE(pane.HitTest(clicked));
}

}  // namespace
}  // namespace qm
