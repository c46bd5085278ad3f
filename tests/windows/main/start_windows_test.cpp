// What stands before a person's eyes while the program starts: the splash, and what the program has
// on the web.
#include "dialogs/about.h"
#include "dialogs/product_information.h"
#include "dialogs/splash.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/color/profile_folders.h"
#include "engine/color/standard_profiles.h"
#include "engine/frames/stored_work.h"
#include "engine/preview/preview.h"
#include "engine/settings/session_stores.h"
#include "engine/support/web_reminders.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "support/web_services.h"
#include "windows/kit/dialogs/timers.h"
#include "windows/lighttable/light_table.h"
#include "windows/lighttable/light_table_window.h"
#include "windows/main/dialogs/about_dialog.h"

namespace qm {
namespace {

namespace about = dialogs::about;
namespace product = dialogs::product_information;

// Runs the program's start, either step by step through ENTRYPOINT or as a whole session, and
// looks at which windows, web requests and documents come up. Dialogs hold up their caller, so a
// test hands WhenModal the answer first and then does what opens the dialog; for a dialog within a
// dialog these handlers are nested. The product reminder is kept in the preference file, where
// tests put it before a session starts.
HWND FindDialog(int id) {
    for (const HWND window : TopLevelWindows()) {
        if (GetDialogId(window) == id) return window;
    }
    return nullptr;
}

// Calls the entry point for one step and frees the data block right after, so only the record goes
// from one step to the next. A step that sets no result counts as kHostDone.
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
        // One month back from today, so it is past; the file is closed before a session needs it.
        SetUpdateReminder(AddMonthsAndDays(Today(), -1, 0));
        gPreferenceFile.Close();
    }
};

TEST_F(StartWindows, SplashMakesWayForTheMainWindow) {
    AcquireRecord record;
    RunStep(kPrepareStep, record);
    EXPECT_TRUE(IsWindowVisible(FindDialog(dialogs::splash::kDialog)));
    RunSession([](HWND) { EXPECT_FALSE(FindDialog(dialogs::splash::kDialog)); });

    RunStep(kPrepareStep, record);
    test::WhenModal([](HWND window) {
        EXPECT_FALSE(FindDialog(dialogs::splash::kDialog));
        test::Click(GetDlgItem(window, IDOK));
    });
    // The splash is still there to be passed in, and has to be gone by the time the dialog shows.
    ShowAboutDialog(FindDialog(dialogs::splash::kDialog), false);

    record.hostSignature = MakeFourCharCode("RKAp");
    RunStep(kPrepareStep, record);
    EXPECT_FALSE(FindDialog(dialogs::splash::kDialog)) << "the light table alone";
}

TEST_F(StartWindows, NothingOnTheWebIsOfferedWithoutItsLibrary) {
    MakeReminderDue();
    test::WhenModal([](HWND window) {
        EXPECT_EQ(GetDialogId(window), about::kDialog);
        EXPECT_TRUE(IsWindowVisible(GetDlgItem(window, about::kCredits)));
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(window, about::kWebUpdate)));
        EXPECT_FALSE(IsWindowVisible(GetDlgItem(window, about::kProductInfo)));
        test::Click(GetDlgItem(window, IDOK));
    });
    ShowAboutDialog({}, true);
    bool isOpen = false;
    // Set within the session, so it stays false if the session never opens. The reminder is due
    // but brings no dialog, as there is no web library to serve it.
    RunSession([&](HWND) { isOpen = !FindDialog(product::kDialog); });
    EXPECT_TRUE(isOpen);
}

// The person may have answered a question before the main window came.
TEST_F(StartWindows, ThePreviewHasTheColorsOfItsMonitorFromTheBeginning) {
    SetMonitorProfile(GetStandardProfile(StandardSpace::kWideRgb));  // of another one
    test::WhenModal([](HWND window) { test::Click(GetDlgItem(window, IDOK)); });
    ShowAboutDialog({}, true);
    RunSession(
        [](HWND) { EXPECT_EQ(GetMonitorProfile(), GetStandardProfile(StandardSpace::kSrgb)); });
    // The monitor profile is global, so it is emptied for the tests after this one.
    SetMonitorProfile({});
}

TEST_F(StartWindows, CreditsCloseWithAnyClick) {
    for (const bool pressesButton : {true, false}) {
        test::WhenModal([=](HWND dialog) {
            test::WhenModal([=](HWND credits) {
                if (pressesButton) {
                    test::Click(GetDlgItem(credits, IDOK));
                } else {
                    test::Click(credits, {2, 2});
                }
            });
            test::Click(GetDlgItem(dialog, about::kCredits));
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
        ASSERT_EQ(GetDialogId(window), product::kDialog);
        EXPECT_TRUE(IsWindowVisible(GetDlgItem(window, product::kReminder)));
        EXPECT_EQ(GetFocus(), GetDlgItem(window, product::kClose)) << "Enter doesn't go online";
        test::Click(GetDlgItem(window, product::kFunctions));
        // The list holds only what was requested since it was last read: this service is no longer
        // in the list read in the session.
        EXPECT_EQ(web.RequestedServices(), std::vector{WebService::kAdditionalFunctions});
        test::Click(GetDlgItem(window, product::kClose));
    });
    RunSession([&](HWND) {
        EXPECT_EQ(web.RequestedServices(), std::vector{WebService::kWelcomePage});
        // Showing the information moved the reminder on, so the next session starts without it.
        EXPECT_FALSE(IsUpdateReminderDue(Today()));
    });
    bool isOpen = false;
    // A modal dialog disables its owner, so an enabled main window means that nothing was asked.
    RunSession([&](HWND window) { isOpen = IsWindowEnabled(window); });
    EXPECT_TRUE(isOpen);
    EXPECT_TRUE(web.Requests().empty());
}

// Otherwise the session would wait for a person.
TEST_F(StartWindows, UpdateMayCloseTheProgram) {
    test::WebServices web;
    // Three handlers lie in one another: the first opens the About dialog, the second opens the
    // product information from there, and the third clicks the update. Each is set before the step
    // that needs it.
    test::WhenModal([&](HWND) {
        web.SetAnswer({.result = 10});
        test::WhenModal([](HWND dialog) {
            test::WhenModal([](HWND window) {
                // Called up from the About dialog, it has no reminder to set, unlike when it comes
                // by itself at the start.
                EXPECT_FALSE(IsWindowVisible(GetDlgItem(window, product::kReminder)));
                test::Click(GetDlgItem(window, product::kUpdate));
            });
            test::Click(GetDlgItem(dialog, about::kProductInfo));
        });
        ShowAboutDialog(GetMainWindow(), true);
    });
    AcquireRecord record;
    record.hostSignature = MakeFourCharCode("QMAp");
    ShowPictureAtStart();
    EXPECT_EQ(RunStep(kStartStep, record), kHostStopped);
}

// It is adjusted when it is shown for the first time, however long the light table was open.
TEST_F(StartWindows, APictureBehindTheLightTableIsStillNew) {
    constexpr int kTicks = 60;  // more than there are between two looks at what must be stored
    test::WhenModal([&](HWND) {
        test::Pump();
        EXPECT_TRUE(IsLightTableVisible());
        // The timer is fired by hand, so the test gets through 60 ticks without waiting.
        for (int i = 0; i < kTicks; ++i) test::FireTimer(GetMainWindow(), kOutlineTimer);
        GetLightTableWindow()->BackToMain();
        test::Pump();
        EXPECT_TRUE(HasPreview());
        EXPECT_FALSE(HoldsWork(gSessionFile)) << "by a person";
        // Ends the start step below, which otherwise wouldn't return.
        CloseMainDialog();
    });
    AcquireRecord record;
    record.hostSignature = MakeFourCharCode("QMAp");
    RunStep(kStartStep, record);
}

}  // namespace
}  // namespace qm
