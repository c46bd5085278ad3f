// Where the files of a job go, how they are called and which type they have.
#pragma once

#include <string>

#include "engine/batch/jobs/job.h"
#include "platform/window.h"

namespace qm {

// False when the person cancelled.
bool ChooseJobOutput(HWND owner, Job& job);

struct JobOutputTexts {
    std::string folder;
    std::string name;
    std::string type;
};
JobOutputTexts DescribeJobOutput(const Job& job);

}  // namespace qm
