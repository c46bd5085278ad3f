// A second start of the program with a picture, as the running one sees it.
#include <chrono>
#include <future>

#include "engine/base/files/atomic_file.h"
#include "engine/host/open_request.h"
#include "engine/source/current_image.h"
#include "main_session.h"
#include "support/alert_list.h"
#include "windows/main/commands.h"
#include "windows/main/main_busy.h"

namespace qm {
namespace {

// Asks for pictures from a second thread, in the place of another run of the program, while the
// test's own thread serves the window. Begin starts a request, IsAnswered handles messages until
// the answer is there or patience ends, and Ask does both in one go. While the session runs, the
// answer must be awaited with IsAnswered before get(), since a blocked thread could not serve the
// window that has to answer.
class PictureRequestsTest : public MainWindowTest {
 protected:
    // As the other run does it.
    static std::future<bool> Begin(const std::string& path, bool afresh = false) {
        // Both values are copied into the task, which can outlast the caller's strings. Without
        // launch::async the task might be deferred, and wait_for would then never report it as
        // ready.
        return std::async(std::launch::async, [=] { return ShowInRunningProgram({path, afresh}); });
    }
    // This one goes on meanwhile.
    static bool IsAnswered(const std::future<bool>& answer, std::chrono::milliseconds patience) {
        const auto end = std::chrono::steady_clock::now() + patience;
        while (answer.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
            // Only this wait is over: the request goes on, and the same future can be asked again
            // later.
            if (std::chrono::steady_clock::now() > end) return false;
            test::Pump(5);
        }
        // Handles what is still queued, so that the caller sees the window's state after the
        // request.
        test::Pump();
        return true;
    }
    static bool Ask(const std::string& path, bool afresh = false) {
        std::future<bool> answer = Begin(path, afresh);
        // get() is reached only when the answer is there. After a minute without one this gives
        // false.
        return IsAnswered(answer, std::chrono::minutes(1)) && answer.get();
    }
    static constexpr std::chrono::milliseconds kMoment{300};  // in which an idle program answers
};

TEST_F(PictureRequestsTest, ShowsThePictureAndBringsFramesBack) {
    const std::string a = CopySample("a.jpg"), b = CopySample("b.jpg");
    RunSession([&](HWND) {
        test::AlertList alerts;
        ASSERT_TRUE(Ask(a));
        CurrentFrame().frameRect = {0.5, 0.5, 1, 1};
        ASSERT_TRUE(Ask(b));
        EXPECT_EQ(gCurrentImage.path, b);
        ASSERT_TRUE(Ask(a));
        EXPECT_EQ(gCurrentImage.path, a);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);

        // Two frames, so that the fresh start with one frame can be told from a restored list.
        gFrameList.push_back(CurrentFrame());
        ASSERT_TRUE(Ask(b));
        // Asked for afresh, the picture comes without its two frames, but undo still has them.
        ASSERT_TRUE(Ask(a, true));
        EXPECT_EQ(gFrameList.size(), 1U);
        EXPECT_EQ(CurrentFrame().frameRect.x, 0) << "default settings";
        RunCommand(kUndoCommand);
        EXPECT_EQ(gFrameList.size(), 2U) << "nothing is lost";
        EXPECT_EQ(CurrentFrame().frameRect.x, 0.5);

        EXPECT_FALSE(Ask(a + "x")) << "no such file";
        EXPECT_TRUE(Ask("")) << "comes to the front";
        EXPECT_EQ(gCurrentImage.path, a);
        EXPECT_EQ(alerts.texts, std::vector<std::string>());

        const std::string damaged = m_home.Folder().File("damaged.jpg");
        ASSERT_TRUE(SaveFileAtomically(damaged, "no picture"));
        // The answer is true although the picture can't be opened: the running program has taken
        // the request and shows the alert itself.
        EXPECT_TRUE(Ask(damaged)) << "told here";
        EXPECT_EQ(alerts.texts.size(), 1U);
        EXPECT_EQ(gCurrentImage.path, a);
    });
    EXPECT_FALSE(ShowInRunningProgram({b})) << "the window is closed";
}

TEST_F(PictureRequestsTest, WaitsForTheEndOfADialogAndOfAnOutput) {
    const std::string b = CopySample("b.jpg"), c = CopySample("c.jpg");
    RunSession([&](HWND main) {
        const std::string shown = gCurrentImage.path;
        // These outlive the callback on purpose. The destructor of a future from std::async waits
        // for its task, and within the callback that would block the dialog whose end the task
        // waits for.
        std::future<bool> dialogAnswer, outputAnswer;
        test::WhenModal([&](HWND dialog) {
            dialogAnswer = Begin(b);
            EXPECT_FALSE(IsAnswered(dialogAnswer, kMoment));
            EXPECT_TRUE(Ask("")) << "the dialog comes to the front";
            EXPECT_EQ(gCurrentImage.path, shown);
            PostMessage(dialog, WM_CLOSE);
        });
        PostMessage(main, WM_COMMAND, kOptionsCommand);
        test::Pump();
        // Without a dialog the callback would not have run, and waiting on an empty future is
        // undefined.
        ASSERT_TRUE(dialogAnswer.valid());
        EXPECT_TRUE(IsAnswered(dialogAnswer, std::chrono::minutes(1)) && dialogAnswer.get());
        EXPECT_EQ(gCurrentImage.path, b);
        {
            // Lasts until the closing brace, and only then can the request for c go ahead.
            const BusyTime output(MainBusy::kOutput);
            outputAnswer = Begin(c);
            EXPECT_FALSE(IsAnswered(outputAnswer, kMoment));
            EXPECT_EQ(gCurrentImage.path, b);
        }
        EXPECT_TRUE(IsAnswered(outputAnswer, std::chrono::minutes(1)) && outputAnswer.get());
        EXPECT_EQ(gCurrentImage.path, c);
    });
}

// The other run then opens the picture itself.
TEST_F(PictureRequestsTest, RefusesWhatStillWaitsAtTheEnd) {
    // Declared outside, as its destructor would otherwise wait for the answer before the session
    // could end and give it.
    std::future<bool> answer;
    RunSession([&](HWND) {
        const BusyTime output(MainBusy::kOutput);
        answer = Begin(CopySample("b.jpg"));
        EXPECT_FALSE(IsAnswered(answer, kMoment));
    });
    // No messages need handling any more: the end of the session has answered, and b.jpg was
    // refused.
    EXPECT_FALSE(answer.get());
}

}  // namespace
}  // namespace qm
