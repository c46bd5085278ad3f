/*
 * Drives the windows shown during long work through the global calls that working code makes, and
 * looks at their controls by id. Begin and end calls pair up like a stack, and the window belongs
 * to the whole process, so the tests close the levels they open. Cancelling is asked for with a
 * click or a key between two steps and is read from the answer of the next step or poll.
 */
#include "windows/kit/notices/progress_window.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "dialogs/progress.h"
#include "engine/image/progress.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/test.h"

namespace qm {
using namespace dialogs::progress;
namespace {

class ProgressWindowTest : public testing::Test {
 protected:
    void SetUp() override { InstallProgressWindows(); }
    void TearDown() override { InstallProgressSink(nullptr); }
    static HWND Item(int id) { return GetDlgItem(GetProgressWindow(), id); }
    static int Height() {
        RECT rect;
        GetClientRect(GetProgressWindow(), &rect);
        return rect.bottom;
    }
};

TEST_F(ProgressWindowTest, ShowsLevelsUntilTheLastOneEnds) {
    BeginProgress(true, 16028, 16102);
    EXPECT_EQ(GetWindowText(Item(kMessage)), "RGB: Processing");
    EXPECT_TRUE(IsWindowEnabled(Item(kCancel)));
    // 40 of 100 puts the bar at 40; the pair 2 and 5 becomes the counter's "#2/5".
    StepProgress(40, 100, 2, 5);
    EXPECT_EQ(SendMessage(Item(kBar), PBM_GETPOS), 40);
    EXPECT_EQ(GetWindowText(Item(kCounter)), "#2/5");
    // A second level covers the first one: no cancelling and no counter. Ending it has to bring
    // the text and the counter of the outer level back.
    BeginProgress(false, 16017, 0, 0, true);
    EXPECT_FALSE(IsWindowEnabled(Item(kCancel)));
    EXPECT_FALSE(IsWindowVisible(Item(kCounter)));
    EndProgress();
    EXPECT_TRUE(IsWindowVisible(Item(kCounter)));
    EXPECT_EQ(GetWindowText(Item(kMessage)), "RGB: Processing");
    EXPECT_EQ(test::FindDialogFaults(GetProgressWindow()), std::vector<std::string>());
    EndProgress();
    EXPECT_FALSE(GetProgressWindow());
}

TEST_F(ProgressWindowTest, ThePictureMakesRoomForItself) {
    BeginProgress(false, 16028);
    const int height = Height();
    // Red is the high byte of these pixels, while RGB() keeps it in the lowest one, so a mix-up
    // would show blue.
    const std::vector<uint32_t> red(20 * 10, 0xFF0000);
    ShowProgressImage(red.data(), 20, 10);
    EXPECT_GT(Height(), height);
    RECT area;
    GetClientRect(Item(kPicture), &area);
    EXPECT_EQ(test::PixelOf(Item(kPicture), {area.right / 2, area.bottom / 2}), RGB(255, 0, 0));
    EndProgress();
}

TEST_F(ProgressWindowTest, CancelReachesTheOperation) {
    BeginProgress(true, 16028);
    EXPECT_FALSE(StepProgress(10, 100));
    test::Click(Item(kCancel));
    EXPECT_TRUE(StepProgress(20, 100));
    EndProgress();
    // The new operation must not inherit the cancel of the one before, so its first step answers
    // false again.
    BeginProgress(true, 16028);
    EXPECT_FALSE(StepProgress(10, 100));
    test::KeysDown({VK_CONTROL, VK_OEM_PERIOD});
    EXPECT_TRUE(StepProgress(20, 100));
    test::KeysDown({});
    EndProgress();
    BeginProgress(true, 16028);
    EXPECT_FALSE(PollProgressAbort());
    test::Click(Item(kCancel));
    EXPECT_TRUE(PollProgressAbort());
    EndProgress();
}

TEST_F(ProgressWindowTest, QuickWorkShowsNoneAndSlowWorkCanBeStopped) {
    LateProgress progress(nullptr, 16028);
    const ProgressReport report = progress.Report();
    // This answer has the opposite sense of StepProgress: true means go on, false means stop.
    EXPECT_TRUE(report(1, 10));
    EXPECT_FALSE(GetProgressWindow());
    std::this_thread::sleep_for(std::chrono::milliseconds(600));
    EXPECT_TRUE(report(2, 10));
    ASSERT_TRUE(GetProgressWindow());
    test::Click(Item(kCancel));
    EXPECT_FALSE(report(4, 10));
    EXPECT_TRUE(progress.IsCancelled());
}

// The task bar would show another program for a window of its own.
TEST_F(ProgressWindowTest, BelongsToTheWindowInFront) {
    const int id = test::AddTemplate("dialog 90145 \"Front\"\n  text 10 \"\" w=300\n");
    const HWND front = CreateDialogParam(id, nullptr, nullptr);
    ShowWindow(front, SW_SHOW);
    test::Pump();
    BeginProgress(false, 16028);
    EXPECT_EQ(GetParent(GetProgressWindow()), front);
    EndProgress();
    DestroyWindow(front);
}

TEST_F(ProgressWindowTest, ShortWaitsHaveATextOnly) {
    // Other windows may be open already, so the count is compared with the one before.
    const size_t before = TopLevelWindows().size();
    BeginStatusMessage(16017);
    EXPECT_EQ(TopLevelWindows().size(), before + 1);
    EndStatusMessage();
    EXPECT_EQ(TopLevelWindows().size(), before);
}

}  // namespace
}  // namespace qm
