// What stands before a person's eyes while the program starts: the splash, and what the program has
// on the web.
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/settings/session_stores.h"
#include "engine/support/web_reminders.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "support/web_services.h"
#include "windows/main/dialogs/about_dialog.h"

namespace qm {
namespace {

constexpr int kAboutDialog = 1582, kProductInfoDialog = 1605, kSplashDialog = 63000;
constexpr int kCredits = 1006, kWebUpdate = 1354, kProductInfo = 1357;                 // about
constexpr int kClose = 1441, kReminder = 1442, kUpdate = 1443, kMoreFunctions = 1445;  // product

HWND FindDialog(int id) {
    for (const HWND window : TopLevelWindows()) {
        if (GetDialogId(window) == id) return window;
    }
    return nullptr;
}

int16_t RunStep(HostStep step, AcquireRecord& record) {
    HostDataBlock* data = nullptr;
    int16_t result = kHostDone;
    ENTRYPOINT(step, &record, &data, &result);
    std::free(data);
    return result;
}

struct StartWindows : MainWindowTest {
    // A session whose product information is due.
    static void MakeReminderDue() {
        OpenPreferenceFile();
        SetUpdateReminder(AddMonthsAndDays(Today(), -1, 0), 0, true, 1);
        gPreferenceFile.Close();
    }
};

TEST_F(StartWindows, SplashMakesWayForTheMainWindow) {
    AcquireRecord record;
    RunStep(kPrepareStep, record);
    EXPECT_TRUE(IsWindowVisible(FindDialog(kSplashDialog)));
    RunSession([](HWND) { EXPECT_FALSE(FindDialog(kSplashDialog)); });

    RunStep(kPrepareStep, record);
    test::WhenModal([](HWND window) {
        EXPECT_FALSE(FindDialog(kSplashDialog));
        test::Click(GetDlgItem(window, IDOK));
    });
    ShowAboutDialog(FindDialog(kSplashDialog), false);

    record.hostSignature = MakeFourCharCode("RKAp");
    RunStep(kPrepareStep, record);
    EXPECT_FALSE(FindDialog(kSplashDialog)) << "the light table alone";
}

TEST_F(StartWindows, NothingOnTheWebIsOfferedWithoutItsLibrary) {
    MakeReminderDue();
    test::WhenModal([](HWND window) {
        EXPECT_EQ(GetDialogId(window), kAboutDialog);
        EXPECT_TRUE(IsWindowVisible(GetDlgItem(window, kCredits)));
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(window, kWebUpdate)));
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(window, kProductInfo)));
        test::Click(GetDlgItem(window, IDOK));
    });
    ShowAboutDialog({}, true);
    bool isOpen = false;
    RunSession([&](HWND) { isOpen = !FindDialog(kProductInfoDialog); });
    EXPECT_TRUE(isOpen);
}

TEST_F(StartWindows, CreditsCloseWithAnyClick) {
    for (const bool pressesButton : {true, false}) {
        test::WhenModal([=](HWND about) {
            test::WhenModal([=](HWND credits) {
                if (pressesButton) {
                    test::Click(GetDlgItem(credits, IDOK));
                } else {
                    test::Click(credits, {2, 2});
                }
            });
            test::Click(GetDlgItem(about, kCredits));
        });
        ShowAboutDialog({}, true);
    }
}

TEST_F(StartWindows, MovieIsShownTheVeryFirstTime) {
    const std::string movie = GetProductDataFolder().value() + "FirstLaunchMovie.mov";
    ASSERT_TRUE(SaveFileAtomically(movie, std::string("movie")));
    for (const bool isFirst : {true, false}) {
        test::OpenedDocuments();
        RunSession([](HWND) {});
        EXPECT_EQ(test::OpenedDocuments().size(), isFirst ? 1u : 0u);
    }
}

TEST_F(StartWindows, ProductInformationComesOnceAMonth) {
    test::WebServices web;
    MakeReminderDue();
    test::WhenModal([&](HWND window) {
        ASSERT_EQ(GetDialogId(window), kProductInfoDialog);
        EXPECT_TRUE(IsWindowVisible(GetDlgItem(window, kReminder)));
        EXPECT_EQ(GetFocus(), GetDlgItem(window, kClose)) << "Enter doesn't go online";
        test::Click(GetDlgItem(window, kMoreFunctions));
        EXPECT_EQ(web.RequestedServices(), std::vector{WebService::kAdditionalFunctions});
        test::Click(GetDlgItem(window, kClose));
    });
    RunSession([&](HWND) {
        EXPECT_EQ(web.RequestedServices(), std::vector{WebService::kWelcomePage});
        EXPECT_FALSE(IsUpdateReminderDue(Today()));
    });
    bool isOpen = false;
    RunSession([&](HWND window) { isOpen = IsWindowEnabled(window); });
    EXPECT_TRUE(isOpen);
    EXPECT_TRUE(web.Requests().empty());
}

// Otherwise the session would wait for a person.
TEST_F(StartWindows, UpdateMayCloseTheProgram) {
    test::WebServices web;
    test::WhenModal([&](HWND) {
        web.SetAnswer({.result = 10});
        test::WhenModal([](HWND about) {
            test::WhenModal([](HWND window) {
                EXPECT_FALSE(IsWindowVisible(GetDlgItem(window, kReminder)));
                test::Click(GetDlgItem(window, kUpdate));
            });
            test::Click(GetDlgItem(about, kProductInfo));
        });
        ShowAboutDialog(GetMainWindow(), true);
    });
    AcquireRecord record;
    record.hostSignature = MakeFourCharCode("QMAp");
    ShowPictureAtStart();
    EXPECT_EQ(RunStep(kStartStep, record), kHostStopped);
}

}  // namespace
}  // namespace qm
