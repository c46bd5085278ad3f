// People in trouble get help before the main window opens.
#include "dialogs/support.h"
#include "engine/base/files/atomic_file.h"
#include "engine/source/current_image.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "support/alert_list.h"

namespace qm {
using namespace dialogs::support;
namespace {

// The support dialog comes up while RunSession starts, so a test prepares beforehand what that
// start shall meet: a service request or held keys, and a handler that waits for the dialog. The
// callback of RunSession then sees the state after the dialog has closed.
struct SupportDialogTest : MainWindowTest {
    SupportDialogTest() { std::filesystem::create_directory(Desktop()); }

    std::string Desktop() const { return m_home.Folder().File("Desktop"); }
    // A file that can't be read gives an empty text, so a search in it ends in npos and the test
    // fails with a message.
    static std::string Read(const std::string& path) {
        const auto bytes = ReadWholeFile(path);
        return bytes ? std::string(bytes->begin(), bytes->end()) : "";
    }
    // Presses a button of the dialog, then Enter, which closes it.
    void Press(int button) {
        // The handler runs after Press has returned, so it holds a copy of the button number; a
        // reference to it would dangle.
        test::WhenModal([=, this](HWND dialog) {
            ASSERT_EQ(GetDialogId(dialog), kDialog);
            EXPECT_NE(GetFocus(), GetDlgItem(dialog, kDeletePreferences)) << "Space would delete";
            test::Click(GetDlgItem(dialog, button));
            EXPECT_FALSE(test::LastAlert().empty());
            test::Key(GetDlgItem(dialog, button), VK_RETURN);  // it has the focus now
        });
    }

    test::AlertList m_alerts;
};

TEST_F(SupportDialogTest, CollectsSettingsAndTheFramesOfThePicture) {
    RunSession([](HWND) { CurrentFrame().contrastStrength = 77; });
    // This is set between the two sessions: the first one must run without the dialog and leave
    // the settings that are to be collected.
    m_serviceRequest = MakeFourCharCode("QMSD");
    Press(kCopyToDesktop);
    RunSession([](HWND) {});
    const std::string folder = Desktop() + "/QM_Support_Files/";
    EXPECT_NE(Read(folder + "QM_LogFile.txt").find("Frame (1)"), std::string::npos);
    size_t stores = 0;
    // The log ends in .txt and isn't counted; whatever else lies in the folder is.
    for (const auto& file : std::filesystem::directory_iterator(folder))
        stores += file.path().extension() != ".txt";
    EXPECT_GE(stores, 3u) << "of the program and of the picture, and the preferences";
}

TEST_F(SupportDialogTest, GivesBackTheSettingsOfTheFirstStart) {
    const std::string picture = CopySample("lake.jpg");
    RunSession([&](HWND) { WritableGeneralSettings().generalKeepSetting = 1; });
    m_serviceRequest = MakeFourCharCode("JHEO");
    Press(kDeletePreferences);
    RunSession([](HWND) {
        EXPECT_EQ(gGeneralSettings.generalKeepSetting, 0);
        EXPECT_TRUE(std::filesystem::exists(gCurrentImage.path));
    });
    // Without the request the third start brings no dialog, for which no handler would be waiting.
    // It shows that the reset value was also stored.
    m_serviceRequest = 0;
    RunSession([](HWND) { EXPECT_EQ(gGeneralSettings.generalKeepSetting, 0); });
    // The text after << is evaluated just when the check fails, that is when the list has an
    // entry, so back() has something to return.
    EXPECT_TRUE(m_alerts.texts.empty()) << m_alerts.texts.back();
}

TEST_F(SupportDialogTest, OpensForThoseWhoHoldItsKeys) {
    // It stays false if no dialog comes, so the test can't pass without one.
    bool isOpen = false;
    test::KeysDown({VK_SHIFT, 'S', 'F'});
    test::WhenModal([&](HWND dialog) {
        isOpen = GetDialogId(dialog) == kDialog;
        // The keys are let go before Enter, so that Enter arrives without Shift.
        test::KeysDown({});
        test::Key(dialog, VK_RETURN);
    });
    RunSession([](HWND) {});
    EXPECT_TRUE(isOpen);
}

}  // namespace
}  // namespace qm
