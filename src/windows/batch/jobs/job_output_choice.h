// Where the files of a job go, how they are called and which type they have.
#pragma once

#include <string>

#include "engine/batch/jobs/job.h"
#include "platform/window.h"

namespace qm {

// False when the person cancelled.
bool ChooseJobOutput(HWND owner, Job& job);
// The entries are to run again. Asks for their names where others were chosen since they ran.
void ResetEntries(HWND owner, const EntryChoice& entries, Job& job);

struct JobOutputTexts {
    std::string folder;
    std::string name;
    std::string type;
};
JobOutputTexts DescribeJobOutput(const Job& job);

}  // namespace qm
