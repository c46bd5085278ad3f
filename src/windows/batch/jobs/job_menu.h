// The menu "Job" of the job window: makes, opens, closes, saves and deletes jobs.
#pragma once

#include <optional>
#include <string>

#include "engine/batch/jobs/job.h"
#include "platform/window.h"

namespace qm {

// Below its button in the job window.
void RunJobMenu(int button);

// These have keys of their own.
void StartNewJob();
void SaveOpenJob();

// A saved job. Nothing when the person was told that it can't be opened.
std::optional<Job> OpenSoundJob(const std::string& name);
void ShowJobNotSaved(const std::string& name);

// Asks about unsaved changes of the open job. False when the person wants to go on working.
bool ConfirmJobSaving();
// Saves them without a question. A job whose name isn't free gets another one.
void KeepJob();

}  // namespace qm
