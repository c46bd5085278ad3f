// The window in which people gather frames and picture files in a job, choose where its files go,
// and run it. It stays open beside the main window.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/batch/jobs/job_run.h"
#include "platform/window.h"

namespace qm {

void OpenJobManager();
// Null while it isn't open.
HWND GetJobWindow();
// At the end of the program: closes the window and forgets the job.
void ShutDownJobManager();

// Asks about an unsaved job. False when the person wants to go on working.
bool SaveJobBeforeExit();
bool IsJobRunning();

// For the dialog that runs several jobs: each of them is shown, run as it was planned, and followed
// by the next one.
void ShowJob(std::optional<Job> job);
// Answers what went wrong, for `ShowJobFailures`. `keep` is called every few seconds, to store what
// has been written.
std::vector<std::string> RunPlannedFiles(const std::vector<PlannedFile>& plan,
                                         const std::function<void()>& keep);

// After something changed that the window shows: entries, units, what is edited.
void RefreshJobWindow();
// After the main window shows another part of its picture: frames can be added from the whole one.
void RefreshJobButtons();

}  // namespace qm
