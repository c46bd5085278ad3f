// The work-flow assistant leads a person who does nothing but answer.
#include "windows/main/flow_guide.h"

#include "engine/settings/flow_guide_prefs.h"
#include "engine/source/current_image.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "support/alert_list.h"
#include "windows/kit/dialog_items.h"
#include "windows/kit/preview_item.h"

namespace qm {
namespace {

constexpr int kAssistantTool = 1217, kStart = 1320, kStop = 1321, kHelpText = 1295;

class FlowGuideTest : public MainWindowTest {
 protected:
    static HWND OpenGuide() {
        test::Click(GetDlgItem(GetMainWindow(), kAssistantTool));
        EXPECT_TRUE(GetFlowGuideWindow());
        return GetFlowGuideWindow();
    }
    // What happens when the person waits.
    static void Wait() {
        constexpr uintptr_t kRunTimer = 5060;
        test::FireTimer(GetFlowGuideWindow(), kRunTimer);
        test::Pump();
    }
    static void AcceptDialog(int id) {
        test::WhenModal([id](HWND dialog) {
            EXPECT_EQ(GetDialogId(dialog), id);
            test::Click(GetDlgItem(dialog, IDOK));
        });
        Wait();
    }
};

TEST_F(FlowGuideTest, LeadsFromThePictureToTheFile) {
    const std::string picture = CopySample("lake.jpg");
    const std::string finished = m_home.Folder().File("finished.tif");
    RunSession([&](HWND) {
        test::AlertList alerts;
        test::Click(GetDlgItem(OpenGuide(), kStart));
        test::AnswerFile({picture});
        Wait();
        EXPECT_EQ(gCurrentImage.path, picture);

        Wait();
        EXPECT_EQ(alerts.texts.size(), 1u) << "asks for the frame";
        Wait();
        EXPECT_TRUE(IsFlowGuideWaiting()) << "until the person has drawn it";
        test::Key(PreviewItem(), VK_RETURN);
        EXPECT_FALSE(IsFlowGuideWaiting());

        Wait();  // adjusts the frame
        constexpr int kGradation = 1565, kOutputSize = 1546;
        AcceptDialog(kGradation);
        AcceptDialog(kOutputSize);
        test::AnswerFile({finished});
        Wait();
        EXPECT_TRUE(std::filesystem::exists(finished));
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(GetFlowGuideWindow(), kStop))) << "the run is over";
    });
}

TEST_F(FlowGuideTest, NeverWaitsForWhatWasCancelled) {
    RunSession([&](HWND) {
        const HWND guide = OpenGuide();
        const std::string first = GetItemText(guide, kHelpText);
        test::Click(GetDlgItem(guide, kStart));
        test::AnswerFile({});
        Wait();
        EXPECT_FALSE(IsFlowGuideWaiting());
        EXPECT_NE(GetItemText(guide, kHelpText), first) << "the picture is still there";
        test::Click(GetDlgItem(guide, kStop));
        EXPECT_TRUE(IsWindowEnabled(GetDlgItem(guide, kStart)));
    });
}

TEST_F(FlowGuideTest, OpensAtStartupWhenThePersonWantsIt) {
    RunSession([](HWND) {
        EXPECT_FALSE(GetFlowGuideWindow());
        FlowGuidePrefs prefs;
        prefs.openAtStartup = 1;
        prefs.currentStep = kGradationStep;
        EXPECT_TRUE(SaveFlowGuidePrefs(prefs));
    });
    RunSession([](HWND) { EXPECT_TRUE(GetFlowGuideWindow()); });
    RunSession([](HWND) {
        FlowGuidePrefs damaged;
        damaged.currentStep = 99;
        EXPECT_TRUE(SaveFlowGuidePrefs(damaged));
        EXPECT_EQ(LoadFlowGuidePrefs(), FlowGuidePrefs());
    });
}

}  // namespace
}  // namespace qm
