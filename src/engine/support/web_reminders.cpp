/*
 * Decides when the person is reminded of updates and whether the welcome page still has to appear,
 * with two resources of the preference file under the same id. The reminder is a record of two
 * dates, and Store sets its due date a month ahead whenever it is written. The welcome resource is
 * a mere marker: its presence counts, not its one byte. ShowWelcomePage takes the marker away and
 * puts it back depending on what RequestWelcomePage answers.
 */
#include "engine/support/web_reminders.h"

#include <chrono>
#include <cstdint>
#include <ctime>

#include "engine/settings/session_stores.h"
#include "engine/support/web_services.h"

namespace qm {
namespace {

constexpr FourCharCode kReminderType = MakeFourCharCode("UpRe");
constexpr FourCharCode kWelcomeType = MakeFourCharCode("Welc");
constexpr int32_t kId = 128;

// As it is stored; the time of day is always zero.
struct StoredDate {
    uint16_t year = 0;
    uint16_t month = 0;
    uint16_t dayOfWeek = 0;
    uint16_t day = 0;
    uint16_t time[4] = {};
};
struct UpdateReminder {
    StoredDate shown;  // zeros: never
    StoredDate due;
};
static_assert(sizeof(UpdateReminder) == 32);

StoredDate ToStored(Date date) {
    return {.year = static_cast<uint16_t>(int{date.year()}),
            .month = static_cast<uint16_t>(unsigned{date.month()}),
            .day = static_cast<uint16_t>(unsigned{date.day()})};
}

// Zeros give month 0 and day 0, a date whose ok() is false. IsUpdateReminderDue relies on that and
// starts a new month instead of comparing.
Date FromStored(const StoredDate& date) {
    return std::chrono::year(date.year) / date.month / date.day;
}

// Due again in a month.
void Store(UpdateReminder reminder, Date today) {
    reminder.due = ToStored(AddMonthsAndDays(today, 1, 0));
    AddResource(gPreferenceFile, kReminderType, kId, RecordBytes(reminder), "");
}

}  // namespace

Date Today() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return std::chrono::year(local.tm_year + 1900) / (local.tm_mon + 1) / local.tm_mday;
}

Date AddMonthsAndDays(Date date, int months, int days) {
    date += std::chrono::months(months);
    // Adding months keeps the day, so 31 January becomes 31 February. Without this step sys_days
    // would turn that into a day in March.
    if (!date.ok()) date = date.year() / date.month() / std::chrono::last;
    return std::chrono::sys_days(date) + std::chrono::days(days);
}

bool IsUpdateReminderDue(Date today) {
    UpdateReminder reminder;
    if (ReadResourceRecord(gPreferenceFile, kReminderType, kId, reminder)) {
        const Date due = FromStored(reminder.due);
        if (due.ok()) return today >= due;
    }
    Store({}, today);
    return false;
}

void SetUpdateReminder(Date today) { Store({.shown = ToStored(today), .due = {}}, today); }

void ShowWelcomeOnce() {
    if (!ViewResource(gPreferenceFile, kWelcomeType, kId)) ShowWelcomePage();
}

void ShowWelcomePage() {
    const bool wasShown = ViewResource(gPreferenceFile, kWelcomeType, kId).has_value();
    if (wasShown) RemoveResource(gPreferenceFile, kWelcomeType, kId);
    constexpr uint8_t kNothing[] = {0};
    // True leaves the marker away, so that ShowWelcomeOnce shows the page again.
    if (!RequestWelcomePage(!wasShown))
        AddResource(gPreferenceFile, kWelcomeType, kId, kNothing, "");
}

}  // namespace qm
