#include "engine/batch/jobs/job_run.h"

#include <algorithm>
#include <exception>
#include <limits>
#include <set>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/error_log.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/batch/file_name_template.h"
#include "engine/batch/jobs/entry_picture.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/output_names.h"
#include "engine/batch/save_frames.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/image/image_error.h"
#include "engine/image/progress.h"
#include "engine/session/lent_session.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_identity.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

constexpr int kBatchText = 16057;

// What decides about names and types of an entry's file.
GeneralSettings MakeNamingSettings(const Job& job, const JobEntry* entry) {
    GeneralSettings settings = gGeneralSettings;
    settings.saveFileBatch = 1;
    SetBatchNamingOptions(job.output.options, settings);
    if (entry) {
        settings.generalColourModelRGBModel = entry->settings.extras.isRgbOutput;
        settings.cmsInternalToOutput = static_cast<uint16_t>(entry->settings.extras.outputColors);
    }
    return settings;
}

// Entries keep the numbers of their files, and new ones get those that no other entry has.
class FileNumbers {
 public:
    explicit FileNumbers(const Job& job) : m_options(job.output.options) {
        if (!m_options.resetPerBatch) m_next = m_options.counterOffset + 1;
        for (const JobEntry& entry : job.entries) {
            if (const auto number = entry.FileNumber()) m_given.insert(*number);
        }
    }
    int Of(const JobEntry& entry, size_t place) {
        if (const auto number = entry.FileNumber()) return *number;
        // Whichever entries are written first.
        if (m_options.resetPerBatch) m_next = std::max(m_next, static_cast<int>(place) + 1);
        while (!m_given.insert(m_next).second) ++m_next;
        return m_next;
    }

 private:
    const JobOutputOptions& m_options;
    int m_next = 1;
    std::set<int> m_given;
};

// Names that are too long for a frame are completed from the picture's.
class PictureName {
 public:
    explicit PictureName(const JobEntry& entry)
        : m_before(
              std::exchange(WritableFrameSource().displayName, ExtractPathFileName(entry.path))) {}
    ~PictureName() { WritableFrameSource().displayName = std::move(m_before); }
    PictureName(const PictureName&) = delete;
    PictureName& operator=(const PictureName&) = delete;

 private:
    std::string m_before;
};

const std::string& GetOriginal(const JobEntry& entry) {
    return entry.HasFile() ? entry.path : gCurrentImage.path;
}

std::vector<std::string> GetOriginals(const Job& job) {
    std::vector<std::string> paths;
    for (const JobEntry& entry : job.entries) paths.push_back(GetOriginal(entry));
    return paths;
}

// `settings` are those of `MakeNamingSettings`.
std::string MakePath(const Job& job, OutputType type, int number, const FrameSettings& frame,
                     GeneralSettings settings) {
    // An index of 0 would ask for a temporary file.
    constexpr int kIndex = 1;
    settings.saveFileResetFileExtID = 0;
    settings.saveFileSaveFileExtID = static_cast<uint16_t>(number - kIndex);
    return MakeOutputFileName(AppendBaseNameIfFolder(job.output.path),
                              {.writer = GetOutputTypeInfo(type).writer, .index = kIndex}, frame,
                              settings);
}

bool IsEntrySourceFile(const Job& job, const std::string& path) {
    return std::ranges::any_of(
        job.entries, [&](const JobEntry& entry) { return AreSameFile(GetOriginal(entry), path); });
}

// The first name from that of its file on, if it has one.
void FindOutputPath(const Job& job, bool isAlbum, PlannedFile& file, TakenNames& taken) {
    const JobEntry& entry = job.entries[file.entry];
    const PictureName name(entry);
    const std::string path =
        MakePath(job, file.type, file.number, entry.Frame(), MakeNamingSettings(job, &entry));
    const auto isTaken = [&] {
        file.path = NumberNamesake(path, file.namesake);
        return taken.HasAny(GetPathsOf(file)) ||
               (isAlbum && entry.Frame().hasOwnName && GetFileStatus(file.path));
    };
    file.namesake = std::max(entry.settings.extras.namesake - 1, 0);
    while (isTaken()) ++file.namesake;
    taken.Add(GetPathsOf(file));
}

// Why the entry can't be written; empty when it was. `isStopped`: by a person.
std::string TryToWriteEntry(const Job& job, JobEntry& entry, const PlannedFile& file, int index,
                            int count, LentSession& loan, bool& isStopped) {
    const std::string path = entry.HasFile() ? entry.path : loan.OwnPicture();
    const auto failWith = [&](ImageError error) {
        return GetImageErrorReason(error) + "\n" + path;
    };
    // Images by number were those of scanners.
    if (!entry.HasFile() && entry.kind != JobEntryKind::kOpenPicture)
        return failWith(kCannotOpenImageFile);
    if (const ImageError error = loan.Open(path); error != kNoImageError) return failWith(error);
    // People have seen which page they have framed.
    if (entry.kind == JobEntryKind::kDroppedFile) {
        if (const ImageError error = CheckUnseenPicture(path); error != kNoImageError)
            return failWith(error);
    }
    if (const ImageError error = MakeEntryCurrent(entry); error != kNoImageError)
        return failWith(error);
    const JobFrameExtras& extras = entry.settings.extras;
    // A job adjusts no frame of the open picture.
    if (!entry.HasFile() && (extras.adjusts || entry.settings.findsFrame))
        return failWith(kImageFileError);
    WritableGeneralSettings().saveFileBatch = 1;  // frames are adjusted as in a batch
    const FormatOptions format = GetJobFormat(job.output, LoadFormatOptions(gPreferenceFile));
    const WriteResult result =
        WriteFrame(CurrentFrame(), file.type, file.path, index, count, format, file.isNew);
    isStopped = result.outcome == WriteResult::kStopped;
    return result.problem;
}

// A picture that is too large for the memory must not end the run, nor leave it without an end.
std::string WriteEntry(const Job& job, JobEntry& entry, const PlannedFile& file, int index,
                       int count, LentSession& loan, bool& isStopped) {
    try {
        return TryToWriteEntry(job, entry, file, index, count, loan, isStopped);
    } catch (const std::exception& error) {
        return TextOfException(error) + "\n" + file.path;
    }
}

bool Contains(const std::vector<std::string>& paths, const std::string& path) {
    return std::ranges::find(paths, path) != paths.end();
}

}  // namespace

std::vector<std::string> GetPathsOf(const PlannedFile& file) {
    std::vector<std::string> paths;
    if (file.hasPlates) paths = GetPlatePaths(file.path);
    paths.push_back(file.path);
    return paths;
}

std::vector<PlannedFile> PlanJob(const Job& job, const EntryChoice& chosen, Written written) {
    std::vector<PlannedFile> plan;
    const std::string folder = SplitPath(AppendBaseNameIfFolder(job.output.path)).folder;
    const bool isAlbum = GetAlbumNameOfFolder(RemovePathFileName(folder)).has_value();
    TakenNames taken(folder, GetOriginals(job));
    FileNumbers numbers(job);
    const auto isPlanned = [&](size_t place) {
        return std::ranges::binary_search(chosen, place) &&
               (written == Written::kAgain || IsToBeWritten(job.entries[place]));
    };
    for (size_t place = 0; place < job.entries.size(); ++place) {
        const JobEntry& entry = job.entries[place];
        // Of namesakes, each keeps its name in whichever run it is written.
        const bool keepsName = entry.Frame().hasOwnName && !job.output.options.ignoreFrameNames;
        if (!isPlanned(place) && !keepsName) continue;
        PlannedFile file{.entry = place};
        if (isPlanned(place)) file.number = numbers.Of(entry, place);
        file.type = job.output.type;
        file.obstacle =
            CheckOutputTypeForFrame(file.type, entry.Frame(), MakeNamingSettings(job, &entry));
        if (file.obstacle != 0) file.type = OutputType::Tiff;
        file.hasPlates =
            file.type == OutputType::Dcs && GetJobFormat(job.output, {}).dcs.isMultiFile;
        plan.push_back(std::move(file));
    }
    // Whichever comes first now, one that has a file keeps it.
    for (const bool hasFile : {true, false}) {
        for (PlannedFile& file : plan) {
            if ((job.entries[file.entry].settings.extras.namesake > 0) == hasFile)
                FindOutputPath(job, isAlbum, file, taken);
        }
    }
    std::erase_if(plan, [&](const PlannedFile& file) { return !isPlanned(file.entry); });
    for (PlannedFile& file : plan) file.isNew = IsMissing(file.path);
    return plan;
}

EntryChoice EntriesOf(const std::vector<PlannedFile>& plan) {
    EntryChoice entries;
    for (const PlannedFile& file : plan) entries.push_back(file.entry);
    return entries;
}

std::vector<std::string> FindChangedPictures(const Job& job, const EntryChoice& entries,
                                             const ProgressReport& progress,
                                             std::vector<std::string>* others) {
    std::vector<std::string> changed;
    int64_t done = 0;
    for (const size_t place : entries) {
        if (progress && !progress(done++, std::ssize(entries))) break;
        const JobEntry& entry = job.entries[place];
        if (!entry.HasFile() || Contains(changed, entry.path)) continue;
        const PictureIdentity now = IdentifyPicture(entry.path);
        if (now.sample == 0) continue;  // the run tells about files that can't be read
        const SamePhotograph answer = ComparePhotographs(entry, now);
        if (answer == SamePhotograph::kUnknown) changed.push_back(entry.path);
        if (answer == SamePhotograph::kNo && others) others->push_back(entry.path);
    }
    return changed;
}

void TakeChangedPictures(const std::vector<std::string>& changed, Job& job) {
    for (JobEntry& entry : job.entries) {
        if (!entry.HasFile() || !Contains(changed, entry.path)) continue;
        TakePhotographAsItIs(entry);
        job.isModified = true;
    }
}

std::string PreviewJobFileName(const Job& job) {
    // Frames with names of their own don't use the job's.
    if (!job.entries.empty()) {
        const auto waiting = std::ranges::find_if(job.entries, IsToBeWritten);
        const bool hasAllRun = waiting == job.entries.end();
        const size_t next = hasAllRun ? 0 : static_cast<size_t>(waiting - job.entries.begin());
        return ExtractPathFileName(PlanJob(job, {next}, Written::kAgain).front().path);
    }
    return ExtractPathFileName(MakePath(job, job.output.type, FileNumbers(job).Of({}, 0),
                                        FrameSettings(), MakeNamingSettings(job, nullptr)));
}

JobProblems FindJobProblems(const Job& job, const std::vector<PlannedFile>& plan) {
    JobProblems problems;
    if (plan.empty()) return problems;
    // They all go into one folder.
    problems.isDiskAway = IsDiskAway(plan.front().path);
    const std::string folder = RemovePathFileName(plan.front().path);
    if (!IsFolder(folder)) problems.missingFolder = folder;
    for (const PlannedFile& file : plan) {
        if (file.obstacle != 0) problems.obstacle = file.obstacle;
        for (const std::string& path : GetPathsOf(file)) {
            if (IsMissing(path)) continue;
            problems.replacedFiles.push_back(path);
            problems.replacesSource |= IsEntrySourceFile(job, path);
        }
    }
    return problems;
}

std::vector<std::string> FindReplacedPhotographs(const Job& job,
                                                 const std::vector<PlannedFile>& plan,
                                                 const ProgressReport& progress) {
    std::vector<std::string> replaced;
    int64_t done = 0;
    for (const PlannedFile& file : plan) {
        if (progress && !progress(done++, std::ssize(plan))) break;
        const JobEntry& entry = job.entries[file.entry];
        if (!IsMissing(file.path) && IsOfOtherPhotograph(file.path, GetOriginal(entry)))
            replaced.push_back(file.path);
    }
    return replaced;
}

OutputNotes FindJobNotes(const Job& job, const std::vector<PlannedFile>& plan) {
    OutputNotes notes;
    for (const PlannedFile& file : plan) {
        const JobEntry& entry = job.entries[file.entry];
        const auto find = [&](const CurrentImage* picture) {
            return FindOutputNotes(entry.Frame(), file.type, entry.settings.extras.isNegative,
                                   picture);
        };
        // Only few pictures have to be looked at.
        OutputNotes all = notes;
        all.Add(find(nullptr));
        if (all == notes) continue;
        CurrentImage picture;
        if (!entry.HasFile()) notes.Add(find(&gCurrentImage));
        if (entry.HasFile() &&
            DescribeImageFile(entry.path, picture, ReadDepth::kQuick) == kNoImageError)
            notes.Add(find(&picture));
    }
    return notes;
}

bool RunJobEntries(Job& job, const std::vector<PlannedFile>& plan, const JobWatch& watch) {
    if (plan.empty()) return true;
    const NoAlerts quiet;
    const ProgressScope progress(kBatchText);
    LentSession loan;
    const int count = static_cast<int>(plan.size());
    int index = 0;
    for (const PlannedFile& file : plan) {
        if (IsProgressAborted() || (watch.isStopped && watch.isStopped())) return false;
        JobEntry& entry = job.entries[file.entry];
        const auto setStatus = [&](JobStatus status) {
            entry.settings.status = status;
            if (watch.changed) watch.changed(file.entry);
        };
        setStatus(JobStatus::kRunning);
        bool isStopped = false;
        const std::string problem = WriteEntry(job, entry, file, ++index, count, loan, isStopped);
        // Decoding that was stopped says no more than that it failed.
        if (isStopped || (!problem.empty() && IsProgressAborted())) {
            setStatus(JobStatus::kWaiting);
            return false;
        }
        if (!problem.empty()) {
            GetErrorLog().WriteErrorLog("JobRun WriteEntry failed: " + file.path + ": " + problem);
            if (watch.failed) watch.failed(problem);
        } else {
            entry.SetFileNumber(file.number);
            entry.settings.extras.namesake = static_cast<uint16_t>(file.namesake + 1);
            // New entries go on after the last file that is there: failed ones leave no gap.
            int16_t& last = job.output.options.counterOffset;
            last = static_cast<int16_t>(
                std::clamp<int>(file.number, last, std::numeric_limits<int16_t>::max()));
        }
        job.isModified = true;
        setStatus(problem.empty() ? JobStatus::kDone : JobStatus::kFailed);
    }
    return true;
}

}  // namespace qm
