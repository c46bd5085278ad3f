// When the person is told about updates and offers again, and whether the welcome page has been
// shown. Both are remembered in the application's store.
#pragma once

#include <chrono>

namespace qm {

using Date = std::chrono::year_month_day;

Date Today();  // where the person is
// From the 31st a month leads to the last day of the next one.
Date AddMonthsAndDays(Date date, int months, int days);

// Once a month. The first time is a month after the program was first asked.
bool IsUpdateReminderDue(Date today);
// Due again after this time. `isShown`: the person has been told today.
void SetUpdateReminder(Date today, int days, bool isShown, int months);

// Shows the welcome page unless it has been shown, or in any case when it is `forced`.
void ShowWelcomeOnce(bool forced);

}  // namespace qm
