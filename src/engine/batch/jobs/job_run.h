// Writes the frames of a job to files. What is checked before a run and what the run writes come
// from one plan, so that nothing is replaced that nobody was asked about.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "engine/batch/jobs/job.h"
#include "engine/batch/output_check.h"
#include "engine/image/progress.h"

namespace qm {

struct PlannedFile {
    size_t entry = 0;    // its place in the job
    int lastNumber = 0;  // that is given by then; new entries go on behind it
    OutputType type = OutputType::Tiff;
    std::string path;
    bool hasPlates = false;  // in files of their own beside it
    int obstacle = 0;        // text: why it can't have the type of the job and becomes a TIFF file
    bool isNew = false;      // nothing was there that it would replace
};
// Everything that is written.
std::vector<std::string> GetPathsOf(const PlannedFile& file);
// With the path that it has; empty when none was written yet.
PlannedFile DescribeFile(const Job& job, size_t place);

// Also what has failed: once there is room on the disk again, people start the job anew.
inline bool IsToBeWritten(const JobEntry& entry) { return entry.Status() != JobStatus::kDone; }
// What becomes of entries whose files are there already.
enum class Written { kLeft, kAgain };
// The files that a run of the chosen entries writes.
std::vector<PlannedFile> PlanJob(const Job& job, const EntryChoice& chosen,
                                 Written written = Written::kLeft);
EntryChoice EntriesOf(const std::vector<PlannedFile>& plan);
// What the next new file is called, for people who choose an output.
std::string PreviewJobFileName(const Job& job);
// Earlier versions have noted numbers at most.
void NoteFileNames(Job& job);

// Pictures that were edited since they were put into the job, or others that have got their names:
// nobody can know, so the person is asked. Each once. `others` gets those that surely are others.
std::vector<std::string> FindChangedPictures(const Job& job, const EntryChoice& entries,
                                             const ProgressReport& progress = {},
                                             std::vector<std::string>* others = nullptr);
// They are wanted as they are now, by all entries.
void TakeChangedPictures(const std::vector<std::string>& changed, Job& job);

struct JobProblems {
    int obstacle = 0;             // one of those of the plan
    bool replacesSource = false;  // a picture that this or another entry is made from
    std::vector<std::string> replacedFiles = {};
    bool isDiskAway = false;
    std::string missingFolder = {};  // to which the files would go
};
JobProblems FindJobProblems(const Job& job, const std::vector<PlannedFile>& plan);
// Pictures that entries are made from. Each is looked at once.
class OriginalFiles {
 public:
    void Add(const Job& job);
    // By whatever name.
    bool Has(const std::string& path) const;

 private:
    std::set<std::pair<uint64_t, uint64_t>> m_files;  // device and inode
};
JobProblems FindJobProblems(const OriginalFiles& originals, const std::vector<PlannedFile>& plan);
// Files that were made of other photographs than those that would replace them: cameras begin their
// numbers anew.
std::vector<std::string> FindReplacedPhotographs(const Job& job,
                                                 const std::vector<PlannedFile>& plan,
                                                 const ProgressReport& progress = {});

OutputNotes FindJobNotes(const Job& job, const std::vector<PlannedFile>& plan);

struct JobWatch {
    std::function<void(size_t entry)> changed = {};  // its status did
    std::function<bool()> isStopped = {};            // asked between two entries
    // Why an entry wasn't written, with the path of a file in the last line.
    std::function<void(const std::string& problem)> failed = {};
};
// Writes what the plan says and leaves the session as it was. Entries that fail are marked and have
// a line in the error log. False when a person stopped it.
bool RunJobEntries(Job& job, const std::vector<PlannedFile>& plan, const JobWatch& watch = {});

}  // namespace qm
