// Sessions in which people work with the job window.
#pragma once

#include "dialogs/jobs.h"
#include "main_session.h"
#include "support/windows/dialog_input.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/kit/controls/list_boxes.h"

namespace qm {

// Gives tests a hand on the job window: one helper clicks a control and pumps messages, the other
// marks entries in the list by their place.
class JobWindowSession : public MainWindowTest {
 protected:
    static void Press(int item) {
        test::ClickItem(GetJobWindow(), item);
        test::Pump();
    }
    static void Select(const EntryChoice& wanted) {
        using dialogs::jobs::kEntries;
        SelectNoLine(GetJobWindow(), kEntries);
        for (const size_t entry : wanted)
            AddToSelection(GetJobWindow(), kEntries, static_cast<int>(entry));
        // The lines were marked from code, so the window is brought up to date here.
        RefreshJobWindow();
    }
};

}  // namespace qm
