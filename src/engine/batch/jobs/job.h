// The job that is open: entries, where their files go, and its name. There is one at most; the job
// window shows it, and other windows ask here which names it uses.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/files/seen_files.h"
#include "engine/batch/jobs/job_file.h"

namespace qm {

constexpr size_t kLongestJobName = 32;  // bytes

struct Job {
    std::string name;
    std::string source;  // the kind of image source that it belongs to
    JobOutput output;
    std::vector<JobEntry> entries;
    bool isSaved = false;  // there is a file of this name
    bool isModified = false;
    FileMark file;  // as it was when it was last read or written
};
extern std::optional<Job> gJob;

// With the output that was used last, and a name that no saved job has.
Job MakeNewJob();
// Of the source in use.
std::string GetJobSource();
// For jobs that don't say where their files go: the choice of the last job, else of the session.
JobOutput LoadJobOutputSettings();
// What was chosen last, or has got new files: the next job goes on behind them.
bool SaveJobOutputSettings(const JobOutput& output);
// A folder gets the usual name for a batch behind it.
std::string AppendBaseNameIfFolder(const std::string& path);

// Whether files that are there already are those that the job is to have now.
bool KeepsFiles(const JobOutput& before, const JobOutput& now);

// The same for all jobs whose files have one folder and one name: they go on behind each other. A
// path also tells which number was the last when a person looked at the settings.
std::string GetSeries(const JobOutput& output);

// The places of entries in the job, ascending.
using EntryChoice = std::vector<size_t>;
EntryChoice ChooseAllEntries(const Job& job);

// Whether an entry gives its file this name. False without a job.
bool IsOutputNameUsed(const std::string& name);

// Appends a copy of the entry, under a name of its own.
JobEntry& AddEntry(Job& job, JobEntry entry);
// From the clipboard. What was cut out comes back with its file, once.
void InsertEntries(Job& job, size_t place, const StoredJob& pasted);

}  // namespace qm
