// The saved jobs: each has a folder of its own below "Jobs", which holds the job's file and what
// older programs have put beside it.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/batch/jobs/job.h"
#include "engine/image/orientation.h"

namespace qm {

// Those for the source in use, sorted as people read them.
std::vector<std::string> ScanJobsFolder();
// Whether anything has this name, also a job for another source.
bool JobExists(const std::string& name);
// Not every name can be that of a folder.
bool IsJobName(const std::string& name);
// Where the job of this name is or would be stored; empty when no job can have it.
std::string FindJobFile(const std::string& name);

// Writes the job under this name, which becomes its own, in place of one that has it. False, and
// the job unchanged, when it can't be written.
bool SaveJob(Job& job, const std::string& name);
// Whether another run of the program has saved it since this one read or wrote it.
bool HasNewerFile(const Job& job);
// Deletes the folder. False when something of it remains.
bool DeleteJob(const std::string& name);

// Keeps the open job on disk for as long as it has unsaved changes, so that a stop of the program
// or the computer costs no more than the last seconds of work. Called again and again.
void KeepUnsavedJob();
// What such a stop has left: the job as it was kept, to be saved under a name.
std::optional<Job> FindUnsavedJob();

// Also where a job can't be read.
bool IsPictureInJobs(const std::string& path);

// One that a person has turned on the light table while its file stayed as it is.
struct TurnedPicture {
    std::string path;
    Orientation before, now;  // of the pixels as they lie in the file
};
// In the open job and all saved ones. Entries that stood otherwise than their picture were turned
// by themselves: they stay so.
void FollowTurnedPictures(const std::vector<TurnedPicture>& pictures);

// What becomes of an entry whose picture isn't where it was.
struct MissingPicture {
    enum Answer {
        kStop,       // it stays in the job without one
        kDrop,       // the entry leaves the job
        kDropAll,    // and so do all others whose pictures are missing
        kChange,     // the picture is at `path` now
        kChangeAll,  // and so are others from the same folder
    } answer = kStop;
    std::string path;
};
using AskForPicture = std::function<MissingPicture(const std::string& path)>;

// Looks for the pictures of the chosen entries that aren't where they were, or where the person
// says that there are `others` now. Afterwards `chosen` has the places of those that have theirs.
// False when some stay in the job without.
bool FindMovedPictures(Job& job, EntryChoice& chosen, const AskForPicture& ask,
                       const std::vector<std::string>& others = {});
// Nothing when there is no sound job of this name for the source in use.
std::optional<Job> OpenJob(const std::string& name);

}  // namespace qm
