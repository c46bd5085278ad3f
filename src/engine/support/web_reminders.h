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
// The person has been told today; due again in a month.
void SetUpdateReminder(Date today);

void ShowWelcomePage();
void ShowWelcomeOnce();  // unless it has been shown

}  // namespace qm
