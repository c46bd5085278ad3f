#include "engine/batch/jobs/job_run.h"

#include <algorithm>
#include <exception>
#include <limits>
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

// Whether its file has its own name, in place of a running number.
bool IsNamed(const Job& job, const JobEntry& entry) {
    return entry.Frame().hasOwnName && !job.output.options.ignoreFrameNames;
}

std::string MakeEntryPath(const Job& job, const JobEntry& entry, OutputType type, int number) {
    const PictureName name(entry);
    return MakePath(job, type, number, entry.Frame(), MakeNamingSettings(job, &entry));
}

// Finds paths that no other entry has.
class FreePaths {
 public:
    explicit FreePaths(const Job& job)
        : m_job(job),
          m_folder(SplitPath(AppendBaseNameIfFolder(job.output.path)).folder),
          m_isAlbum(GetAlbumNameOfFolder(RemovePathFileName(m_folder)).has_value()),
          m_taken(m_folder, GetOriginals(job)),
          m_lastNumber(job.output.options.resetPerBatch ? 0 : job.output.options.counterOffset) {}

    void Take(const PlannedFile& file) { m_taken.Add(GetPathsOf(file)); }
    void Find(PlannedFile& file, bool isPlanned) {
        const int lastNumber = m_lastNumber;
        const JobEntry& entry = m_job.entries[file.entry];
        const bool isNamed = IsNamed(m_job, entry);
        // What has a name of its own replaces nothing there, also where that name is ignored.
        const bool isUnique = m_isAlbum && entry.Frame().hasOwnName;
        const auto isTaken = [&](const std::string& path) {
            file.path = path;
            return m_taken.HasAny(GetPathsOf(file)) || (isUnique && GetFileStatus(path));
        };
        std::string path = file.path;
        if (path.empty() || isUnique) {
            // Whichever entries are written first.
            if (m_job.output.options.resetPerBatch)
                m_lastNumber = std::max(m_lastNumber, static_cast<int>(file.entry));
            do {
                path = MakeEntryPath(m_job, entry, file.type, ++m_lastNumber);
            } while (!isNamed && isTaken(path));
        }
        file.path = MakeNamesakeFileName(path, isTaken);
        file.lastNumber = m_lastNumber;
        if (!isPlanned) m_lastNumber = lastNumber;  // numbers are for what is written
        Take(file);
    }

 private:
    const Job& m_job;
    std::string m_folder;
    bool m_isAlbum;
    TakenNames m_taken;
    int m_lastNumber;
};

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

PlannedFile DescribeFile(const Job& job, size_t place) {
    const JobEntry& entry = job.entries[place];
    PlannedFile file{.entry = place, .type = job.output.type};
    file.obstacle =
        CheckOutputTypeForFrame(file.type, entry.Frame(), MakeNamingSettings(job, &entry));
    if (file.obstacle != 0) file.type = OutputType::Tiff;
    file.hasPlates = file.type == OutputType::Dcs && GetJobFormat(job.output, {}).dcs.isMultiFile;
    const std::string path = MakeEntryPath(job, entry, file.type, 0);
    if (!entry.file.empty())
        file.path = ReplacePathFileName(path, entry.file, SplitPath(path).extension);
    return file;
}

std::vector<PlannedFile> PlanJob(const Job& job, const EntryChoice& chosen, Written written) {
    std::vector<PlannedFile> plan;
    FreePaths paths(job);
    const auto isPlanned = [&](size_t place) {
        return std::ranges::binary_search(chosen, place) &&
               (written == Written::kAgain || IsToBeWritten(job.entries[place]));
    };
    for (size_t place = 0; place < job.entries.size(); ++place) {
        PlannedFile file = DescribeFile(job, place);
        // Of namesakes, each gets its name in whichever run it is written.
        if (isPlanned(place) || (file.path.empty() && IsNamed(job, job.entries[place]))) {
            plan.push_back(std::move(file));
        } else if (!file.path.empty()) {
            paths.Take(file);
        }
    }
    for (const bool hasFile : {true, false}) {
        for (PlannedFile& file : plan) {
            if (job.entries[file.entry].file.empty() != hasFile)
                paths.Find(file, isPlanned(file.entry));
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
    const auto next = std::ranges::find_if(job.entries, &std::string::empty, &JobEntry::file);
    const size_t place = static_cast<size_t>(next - job.entries.begin());
    if (next != job.entries.end())
        return ExtractPathFileName(PlanJob(job, {place}, Written::kAgain).front().path);
    // Frames with names of their own don't use the job's.
    if (!job.entries.empty() && IsNamed(job, job.entries.front()))
        return ExtractPathFileName(MakeEntryPath(job, job.entries.front(), job.output.type, 0));
    Job grown = job;
    grown.entries.emplace_back();
    const std::string path = PlanJob(grown, {place}).front().path;
    // Whether it can have the job's type is only known of real entries.
    const std::string typed = MakePath(job, job.output.type, 0, {}, MakeNamingSettings(job, {}));
    return SplitPath(path).name + SplitPath(typed).extension;
}

void NoteFileNames(Job& job) {
    for (JobEntry& entry : job.entries) {
        const JobEntrySettings& settings = entry.settings;
        const bool isKnown =
            settings.fileNumber > 0 || (entry.Status() == JobStatus::kDone && IsNamed(job, entry));
        if (!entry.file.empty() || !isKnown) continue;
        const std::string path =
            MakeEntryPath(job, entry, job.output.type, std::max(settings.fileNumber - 1, 0));
        entry.file =
            SplitPath(NumberNamesake(path, std::max(settings.extras.namesake - 1, 0))).name;
    }
}

void OriginalFiles::Add(const Job& job) {
    for (const std::string& path : GetOriginals(job)) {
        if (const auto status = GetFileStatus(path))
            m_files.insert({status->device, status->inode});
    }
}

bool OriginalFiles::Has(const std::string& path) const {
    const auto status = GetFileStatus(path);
    return status && m_files.contains({status->device, status->inode});
}

JobProblems FindJobProblems(const Job& job, const std::vector<PlannedFile>& plan) {
    OriginalFiles originals;
    originals.Add(job);
    return FindJobProblems(originals, plan);
}

JobProblems FindJobProblems(const OriginalFiles& originals, const std::vector<PlannedFile>& plan) {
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
            problems.replacesSource |= originals.Has(path);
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
            entry.file = SplitPath(file.path).name;
            // New entries go on after the last file that is there: failed ones leave no gap.
            int16_t& last = job.output.options.counterOffset;
            last = static_cast<int16_t>(
                std::clamp<int>(file.lastNumber, last, std::numeric_limits<int16_t>::max()));
        }
        job.isModified = true;
        setStatus(problem.empty() ? JobStatus::kDone : JobStatus::kFailed);
    }
    return true;
}

}  // namespace qm
