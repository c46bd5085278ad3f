#include "support/web_services.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>

#include "engine/base/files/system_folders.h"
#include "engine/settings/session_stores.h"
#include "engine/source/session_view.h"
#include "engine/support/web_reminders.h"
#include "support/alert_list.h"
#include "support/data_home.h"

namespace qm {
namespace {

using std::chrono::sys_days;
using namespace std::chrono_literals;

// Takes the place of the session view while it lives and counts the requests to close the main
// window. The earlier view is put back at the end, so nested objects must go in reverse order. It
// agrees to each request, which lets the caller report that the program is closing.
class ClosedProgram : public SessionView {
 public:
    ClosedProgram() : m_before(InstallSessionView(this)) {}
    ~ClosedProgram() override { InstallSessionView(m_before); }
    bool CloseMainWindow() override { return ++count > 0; }
    int count = 0;

 private:
    SessionView* m_before;
};

using Services = std::vector<WebService>;

TEST(WebServicesTest, TellWhatIsInstalledAndAskForOffersAfterAnUpdate) {
    test::WebServices web;
    EXPECT_TRUE(HasWebServices());
    EXPECT_FALSE(RunWebUpdate());
    // Taking the requests also empties the list, so they are kept here for the checks that follow.
    // One update run sends two: the update itself, then the question for offers.
    const std::vector<WebServicesRequest> requests = web.Requests();
    ASSERT_EQ(requests.size(), 2u);
    EXPECT_EQ(requests[0].service, WebService::kUpdate);
    EXPECT_EQ(requests[0].size, 780);
    EXPECT_STREQ(requests[0].edition, "TiffStudio");
    EXPECT_STREQ(requests[0].version, "6.6.2r5");
    EXPECT_EQ(requests[0].folder, GetModuleFolder());
    EXPECT_EQ(requests[1].service, WebService::kUpgradeOffers);
    EXPECT_STREQ(requests[1].folder, "");
}

TEST(WebServicesTest, SaysWhatWentWrong) {
    // 0, 10 and 15 pass in silence, 2 and 4 have their own texts, and a number without one is
    // shown as it is, a negative one too.
    const struct {
        int result;
        const char* text;  // null: nothing is said
    } cases[] = {{0, nullptr},
                 {10, nullptr},
                 {15, nullptr},
                 {2, "Invalid scanner"},
                 {4, "Generic error"},
                 {12, "Unknown error:12"},
                 {-1, "Unknown error:-1"}};
    test::WebServices web;
    for (const auto& [result, text] : cases) {
        web.SetAnswer({.result = result});
        // A new list for each case, so that alerts do not add up from one result to the next.
        const test::AlertList alerts;
        EXPECT_FALSE(RequestAdditionalFunctions());
        EXPECT_EQ(alerts.texts, text ? std::vector<std::string>{text} : std::vector<std::string>{});
    }
    // Another library, and none.
    SetWebServicesLibrary(GetModulePath());
    test::AlertList alerts;
    RequestAdditionalFunctions();
    ASSERT_EQ(alerts.texts.size(), 1u);
    EXPECT_TRUE(alerts.texts[0].starts_with("Wrong version of library"));
    SetWebServicesLibrary("/nowhere/libWebServices.so");
    EXPECT_FALSE(HasWebServices());
    RunWebUpdate();
    // One alert was there before, so the missing library has added two, both with the same text.
    ASSERT_EQ(alerts.texts.size(), 3u);
    EXPECT_TRUE(alerts.texts[1].ends_with("not found"));
    EXPECT_EQ(alerts.texts[1], alerts.texts[2]);
}

TEST(WebServicesTest, LibraryMayCloseTheProgram) {
    test::WebServices web;
    ClosedProgram program;
    const test::AlertList alerts;
    // Result 10 closes the program when it belongs to an update. The same answer leaves it open
    // after the request for additional functions, and the count stays at 1.
    web.SetAnswer({.result = 10});
    EXPECT_TRUE(RunWebUpdate());
    EXPECT_EQ(program.count, 1);
    EXPECT_FALSE(RequestAdditionalFunctions());
    EXPECT_EQ(program.count, 1);
    // The answer may name a service other than the one asked for, and the named one decides: a
    // request for functions now closes the program as an update would.
    web.SetAnswer({.result = 10, .service = WebService::kUpdate});
    EXPECT_TRUE(RequestAdditionalFunctions());
    EXPECT_EQ(program.count, 2);
    EXPECT_TRUE(alerts.texts.empty());
}

TEST(WebServicesTest, FetchesReferenceFilesIntoTheirFolder) {
    test::WebServices web;
    const test::TempFolder folder;
    const std::string path = folder.Path().string() + "/";
    EXPECT_FALSE(RequestReferenceFile("R1234567.txt", path)) << "nothing has come";
    // The content does not matter here, so a file that is sure to exist is used.
    web.SetReferenceFile(GetModulePath());
    EXPECT_TRUE(RequestReferenceFile("R1234567.txt", path));
    EXPECT_TRUE(std::filesystem::exists(path + "R1234567.txt"));
    // Empties the list, so that the check below sees only what the refused names would have sent.
    web.Requests();
    for (const char* name : {"", "..", "../R1.txt", "/tmp/R1.txt", "a\nb"}) {
        EXPECT_FALSE(RequestReferenceFile(name, path)) << name;
    }
    EXPECT_FALSE(RequestReferenceFile(std::string(300, 'a'), path));
    // The extra slashes still name the same folder, so only the length can be the reason to
    // refuse. As with the bad names, this happens before the library is asked.
    EXPECT_FALSE(RequestReferenceFile("R2.txt", path + std::string(300, '/')));
    EXPECT_TRUE(web.Requests().empty());
    web.SetAnswer({.result = 4});
    EXPECT_FALSE(RequestReferenceFile("R2.txt", path));
    SetWebServicesLibrary("/nowhere/libWebServices.so");
    EXPECT_FALSE(RequestReferenceFile("R1234567.txt", path));
}

// --- What is remembered -----------------------------------------------------------------------

struct WebReminders : testing::Test {
    // m_home is built before this body and destroyed after the closing one, so the preference file
    // is open only while its home exists.
    WebReminders() { OpenPreferenceFile(); }
    ~WebReminders() override { gPreferenceFile.Close(); }
    test::DataHome m_home;
};

TEST_F(WebReminders, MonthsEndWithTheirLastDay) {
    // The day is cut to the last one of the target month alone: 31 January plus two months is 31
    // March, not the 28th it would be if February had cut it on the way.
    const struct {
        Date date;
        int months, days;
        Date result;
    } cases[] = {{2026y / 1 / 31, 1, 0, 2026y / 2 / 28},  {2028y / 1 / 31, 1, 0, 2028y / 2 / 29},
                 {2026y / 12 / 27, 1, 0, 2027y / 1 / 27}, {2026y / 1 / 31, 2, 0, 2026y / 3 / 31},
                 {2026y / 12 / 31, 0, 1, 2027y / 1 / 1},  {2026y / 1 / 31, 1, 1, 2026y / 3 / 1}};
    for (const auto& [date, months, days, result] : cases) {
        EXPECT_EQ(AddMonthsAndDays(date, months, days), result);
    }
}

TEST_F(WebReminders, UpdatesAreOfferedOnceAMonth) {
    constexpr Date kInstalled = 2026y / 1 / 31;
    // Without a record nothing is due yet; the question itself stores a date one month ahead, here
    // 28 February.
    EXPECT_FALSE(IsUpdateReminderDue(kInstalled));
    const auto record = ViewResource(gPreferenceFile, MakeFourCharCode("UpRe"), 128);
    ASSERT_TRUE(record);
    const std::vector<uint8_t> due{0xEA, 0x07, 2, 0, 0, 0, 28, 0};  // 2026, 2, 28
    // The date starts at byte 16 as 16-bit numbers, low byte first: EA 07 is 0x07EA, or 2026. The
    // third number stays zero, and so do the 16 bytes before the date.
    EXPECT_EQ(std::vector(record->begin() + 16, record->begin() + 24), due);
    EXPECT_EQ(std::count(record->begin(), record->begin() + 16, 0), 16);
    EXPECT_FALSE(IsUpdateReminderDue(2026y / 2 / 27));
    EXPECT_TRUE(IsUpdateReminderDue(2026y / 2 / 28));
    EXPECT_TRUE(IsUpdateReminderDue(2027y / 1 / 1));
    // Counts a month from the day given, so the offer is due on 5 April and not on the 4th.
    SetUpdateReminder(2026y / 3 / 5);
    EXPECT_FALSE(IsUpdateReminderDue(2026y / 4 / 4));
    EXPECT_TRUE(IsUpdateReminderDue(2026y / 4 / 5));
    // A record without a date begins anew.
    const std::vector<uint8_t> damaged(32, 0xFF);
    AddResource(gPreferenceFile, MakeFourCharCode("UpRe"), 128, damaged, "");
    // This day was due just above, so the answer shows that the old date is gone. The next one is
    // set a month ahead, to 5 May.
    EXPECT_FALSE(IsUpdateReminderDue(2026y / 4 / 5));
    EXPECT_TRUE(IsUpdateReminderDue(2026y / 5 / 5));
}

TEST_F(WebReminders, WelcomePageComesUntilItHasBeenShown) {
    test::WebServices web;
    const auto isRemembered = [] {
        return ViewResource(gPreferenceFile, MakeFourCharCode("Welc"), 128).has_value();
    };
    // An error, or an answer with welcome still set, means the page has not been shown, so it must
    // be asked for again next time.
    for (const test::WebServices::Answer& later :
         {test::WebServices::Answer{.result = 4}, {.welcome = 1}}) {
        web.SetAnswer(later);
        ShowWelcomeOnce();
        EXPECT_FALSE(isRemembered());
    }
    web.SetAnswer({});
    ShowWelcomeOnce();
    EXPECT_TRUE(isRemembered());
    // Taking the requests here empties the list, which lets the next check show that a remembered
    // page sends nothing.
    EXPECT_EQ(web.Requests().back().welcome, 1u);
    ShowWelcomeOnce();
    EXPECT_TRUE(web.Requests().empty());
    // Asked for directly, the page comes even when it is remembered. Its request carries 0 in
    // welcome, where the automatic one carries 1.
    ShowWelcomePage();
    EXPECT_EQ(web.Requests().back().welcome, 0u);
    EXPECT_TRUE(isRemembered());
}

}  // namespace
}  // namespace qm
