// A second start of the program with a picture, as the running one sees it.
#include <chrono>
#include <future>

#include "engine/base/atomic_file.h"
#include "engine/host/open_request.h"
#include "engine/source/current_image.h"
#include "main_session.h"
#include "support/alert_list.h"
#include "windows/main/commands.h"

namespace qm {
namespace {

class PictureRequestsTest : public MainWindowTest {
 protected:
    PictureRequestsTest() { setenv("XDG_RUNTIME_DIR", m_home.Folder().Path().c_str(), 1); }
    ~PictureRequestsTest() override { unsetenv("XDG_RUNTIME_DIR"); }

    // As the other run does it, while this one goes on.
    static bool Ask(const std::string& path, bool forgetsSettings = false) {
        auto answer = std::async(std::launch::async, [&] {
            return ShowInRunningProgram({path, forgetsSettings});
        });
        while (answer.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
            test::Pump(5);
        }
        test::Pump();
        return answer.get();
    }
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
        ASSERT_TRUE(Ask(a, true));
        EXPECT_NE(CurrentFrame().frameRect.x, 0.5);

        EXPECT_FALSE(Ask(a + "x")) << "no such file";
        {
            const BusyTime output(MainBusy::kOutput);
            EXPECT_FALSE(Ask(b));
        }
        EXPECT_EQ(gCurrentImage.path, a);
        EXPECT_EQ(alerts.texts, std::vector<std::string>());

        const std::string damaged = m_home.Folder().File("damaged.jpg");
        ASSERT_TRUE(SaveFileAtomically(damaged, "no picture"));
        EXPECT_TRUE(Ask(damaged)) << "told here";
        EXPECT_EQ(alerts.texts.size(), 1U);
        EXPECT_EQ(gCurrentImage.path, a);
    });
    EXPECT_FALSE(ShowInRunningProgram({b})) << "the window is closed";
}

TEST_F(PictureRequestsTest, LeavesThePictureUnderAnOpenDialog) {
    const std::string b = CopySample("b.jpg");
    RunSession([&](HWND main) {
        const std::string shown = gCurrentImage.path;
        bool wasAsked = false;
        test::WhenModal([&](HWND dialog) {
            EXPECT_FALSE(Ask(b));
            wasAsked = true;
            PostMessage(dialog, WM_CLOSE);
        });
        PostMessage(main, WM_COMMAND, kOptionsCommand);
        test::Pump();
        EXPECT_TRUE(wasAsked);
        EXPECT_EQ(gCurrentImage.path, shown);
    });
}

}  // namespace
}  // namespace qm
