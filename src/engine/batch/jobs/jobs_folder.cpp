#include "engine/batch/jobs/jobs_folder.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "engine/base/alerts.h"
#include "engine/base/error_log.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/base/files/file_moves.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folder_links.h"
#include "engine/base/files/folders.h"
#include "engine/base/text/name_order.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/jobs/entry_picture.h"
#include "engine/batch/jobs/entry_session.h"
#include "engine/batch/jobs/entry_thumbnails.h"
#include "engine/batch/jobs/job_run.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_orientation.h"
#include "engine/frames/frame_uses.h"
#include "engine/image/image_error.h"
#include "engine/image/orientation_choice.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "engine/source/picture_stores.h"
#include "engine/source/rename_follower.h"
#include "platform/base/files.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

// It lies among the saved jobs, whose pictures and masks are followed and kept, but isn't listed.
constexpr const char* kUnsavedJob = ".unsaved";
constexpr int kOtherPhotograph = 62496;  // text
std::vector<uint8_t> gKeptBytes;         // that this run has written or found there

std::optional<std::string> ReadSourceOf(const std::string& name) {
    const FileHandle file = OpenFile(FindJobFile(name), FileAccess::Read);
    const std::optional<FileStatus> status = GetFileStatus(file);
    if (!status) return std::nullopt;
    std::vector<uint8_t> bytes(
        static_cast<size_t>(std::min<int64_t>(status->size, kJobBeginningSize)));
    if (!ReadFileBytes(file, bytes.data(), bytes.size())) return std::nullopt;
    return ReadJobSource(bytes);
}

// What older programs keep for the entries goes along.
bool CopyPreviews(const Job& job, const std::string& from, const std::string& to) {
    std::set<std::string> names;
    for (const JobEntry& entry : job.entries) {
        names.insert(LoadText(entry.settings.previewCopy));
        names.insert(LoadText(entry.settings.zoomCopy));
    }
    return std::ranges::all_of(names, [&](const std::string& name) {
        return !IsPlainFileName(name) || !GetFileStatus(from + name) ||
               CopyFile(from + name, to + name) != MoveResult::Failed;
    });
}

// Of the open job and of all saved ones. Answers the file of one that can't be read.
std::string VisitEntries(const std::function<void(const JobEntry&)>& visit) {
    if (gJob) std::ranges::for_each(gJob->entries, visit);
    const std::string folder = CreateJobsFolder().value_or("");
    std::string unreadable = OpenFile(folder, FileAccess::Read) ? std::string() : folder;
    for (const FolderEntry& entry : ListFolder(folder)) {
        const std::string path = FindJobFile(entry.name);
        if (!entry.status.isFolder || IsMissing(path)) continue;
        const auto bytes = ReadWholeFile(path);
        const auto job = bytes ? DecodeJob(*bytes, {}) : std::nullopt;
        if (!job) unreadable = path;
        if (job) std::ranges::for_each(job->entries, visit);
    }
    return unreadable;
}

const UseSource kJobFrames([](unsigned places, const UseVisit& visit) {
    if (!(places & kSavedJobs)) return std::string();
    return VisitEntries([&](const JobEntry& entry) { visit({.frame = &entry.Frame()}); });
});

// Where nobody can know, the person is asked before the job runs.
bool IsOtherPhotograph(const JobEntry& entry, const std::string& path) {
    return ComparePhotographs(entry, IdentifyPicture(path)) == SamePhotograph::kNo;
}

// A file that is named after its picture must show whom that name means now.
void MoveEntry(JobEntry& entry, const std::string& path, const JobOutput& output) {
    const std::string name = entry.OwnName();
    FollowPictureName(entry.Frame(), SplitPath(entry.path).name, SplitPath(path).name);
    entry.path = path;
    if (entry.OwnName() != name && !output.options.ignoreFrameNames) entry.ForgetFile();
}

// Whether any of them has its picture elsewhere now.
bool FollowPictures(std::vector<JobEntry>& entries, const RenamedPaths& renamed,
                    const JobOutput& output) {
    bool hasMoved = false;
    for (JobEntry& entry : entries) {
        if (!entry.HasFile()) continue;
        const std::string path = renamed.Follow(entry.path);
        // Another memory card may have had its picture there.
        const bool isSame =
            path == entry.path || path.size() > kLongestJobPath || IsOtherPhotograph(entry, path);
        if (isSame) continue;
        MoveEntry(entry, path, output);
        hasMoved = true;
    }
    return hasMoved;
}

bool FollowTurn(JobEntry& entry, const TurnedPicture& picture) {
    if (IsOtherPhotograph(entry, picture.path)) return false;
    // What another program has noted in the file came first.
    CurrentImage file;
    if (DescribeImageFile(picture.path, file, ReadDepth::kQuick) == kNoImageError)
        FollowTurnOfFile(entry, file.upright);
    if (GetFrameOrientation(entry.Frame()) != picture.before) return false;
    TurnEntry(entry, ChooseOrientation(picture.now));
    return true;
}

// What files are called now that have got other names in their folder, by their former paths
// without links to folders. Empty for the path of a file that had gone before, and whose name
// another one has got: renaming replaces none.
using NewNames = std::map<std::string, std::string>;

NewNames FindNewNames(const RenamedPaths& renamed) {
    NewNames names;
    FolderLinks links;
    for (const RenamedFile& file : renamed.Files()) {
        const std::string from = links.Follow(file.from), to = links.Follow(file.to);
        if (RemovePathFileName(from) != RemovePathFileName(to)) continue;
        names[from] = SplitPath(to).name;
        names.try_emplace(to);
    }
    return names;
}

// Finished files stay those of their entries.
bool FollowFiles(Job& job, const NewNames& names) {
    const std::string folder =
        FollowFolderLinks(SplitPath(AppendBaseNameIfFolder(job.output.path)).folder);
    const auto first = names.lower_bound(folder);
    if (first == names.end() || !first->first.starts_with(folder)) return false;
    NoteFileNames(job);
    bool hasChanged = false;
    for (size_t place = 0; place < job.entries.size(); ++place) {
        JobEntry& entry = job.entries[place];
        if (entry.file.empty()) continue;
        const std::string path = folder + ExtractPathFileName(DescribeFile(job, place).path);
        const auto name = names.find(path);
        if (name == names.end()) continue;
        const bool isGone = name->second.empty();
        if (isGone) entry.ForgetFile();
        // Else the next run would offer to replace the file that has its name now.
        entry.file =
            isGone ? SplitPath(MakeNamesakeFileName(path, CheckPathExists)).name : name->second;
        hasChanged = true;
    }
    return hasChanged;
}

// Answers whether it has changed anything.
using ChangeJob = std::function<bool(Job& job)>;

void ChangeSavedJob(const std::string& name, const ChangeJob& change) {
    const std::string path = FindJobFile(name);
    const auto bytes = ReadWholeFile(path);
    auto stored =
        bytes ? DecodeJob(*bytes, {CaptureColorSettings(), LoadJobOutputSettings()}) : std::nullopt;
    if (!stored) return;
    Job job{name, stored->source, stored->output, std::move(stored->entries)};
    if (!change(job)) return;
    const bool isOpen = gJob && gJob->isSaved && gJob->name == name && !HasNewerFile(*gJob);
    if (!SaveFileAtomically(path, EncodeJob({job.source, job.output, job.entries})))
        GetErrorLog().WriteErrorLog("JobsFolder ChangeSavedJob failed: " + path);
    if (isOpen) gJob->file = GetFileMark(path);
}

void ChangeAllJobs(const ChangeJob& change) {
    if (gJob) change(*gJob);
    for (const FolderEntry& entry : ListFolder(CreateJobsFolder().value_or(""))) {
        if (entry.status.isFolder) ChangeSavedJob(entry.name, change);
    }
}

bool FollowOutputFolder(JobOutput& output, const RenamedPaths& renamed) {
    const std::string path = renamed.FollowFolderOf(output.path);
    if (path == output.path || path.size() > kLongestJobPath) return false;
    output.path = path;
    return true;
}

const RenameFollower kJobFiles([](const RenamedPaths& renamed) {
    const NewNames names = FindNewNames(renamed);
    ChangeAllJobs([&](Job& job) {
        const bool hasMoved = FollowOutputFolder(job.output, renamed);
        const bool hasOtherFiles = FollowFiles(job, names);
        return FollowPictures(job.entries, renamed, job.output) || hasMoved || hasOtherFiles;
    });
});

// What a stop has left, and this run couldn't read or doesn't show, stays under a name of its own.
bool SetFormerJobAside() {
    const std::string former = FindJobFile(kUnsavedJob);
    if (!gKeptBytes.empty() || IsMissing(former)) return true;
    const std::string path = FindJobFile(MakeNewJob().name);
    return CreateFolderPath(RemovePathFileName(path)) && MoveFile(former, path) == MoveResult::Done;
}

// Finds pictures that were moved, and asks for those that it can't find.
class PictureFinder {
 public:
    PictureFinder(const AskForPicture& ask, Job& job, const std::vector<std::string>& others)
        : m_ask(ask), m_job(job), m_others(others) {}

    MissingPicture::Answer Find(JobEntry& entry) {
        const bool isOther = std::ranges::find(m_others, entry.path) != m_others.end() &&
                             !IsOwnPicture(entry, entry.path);
        if (!entry.HasFile() || (!isOther && !IsMissing(entry.path)))
            return MissingPicture::kChange;
        if (m_dropsAll && !isOther) return MissingPicture::kDrop;
        const PathPieces pieces = SplitPath(entry.path);
        // Of one scan there may be many entries.
        std::string path = m_files[entry.path];
        if (const auto moved = m_folders.find(pieces.folder);
            path.empty() && moved != m_folders.end())
            path = moved->second + pieces.name + pieces.extension;
        if (path.size() <= kLongestJobPath && GetFileStatus(path) &&
            !IsOtherPhotograph(entry, path)) {
            Move(entry, path);
            return MissingPicture::kChange;
        }
        const MissingPicture found = m_ask ? m_ask(entry.path) : MissingPicture{};
        m_dropsAll |= found.answer == MissingPicture::kDropAll;
        if (found.answer < MissingPicture::kChange) return found.answer;
        // Scanners give the same names again and again. The work on one picture stays with it.
        if (IsOtherPhotograph(entry, found.path)) {
            ShowWarning(LoadString(kOtherPhotograph) + "\n" + found.path);
            return Find(entry);
        }
        m_files[entry.path] = found.path;
        if (found.answer == MissingPicture::kChangeAll)
            m_folders[pieces.folder] = SplitPath(found.path).folder;
        Move(entry, found.path);
        return found.answer;
    }
    // A scanner may have used the name again, and then another picture is there, whose stored work
    // stays with it. The entry's own may be in the new folder.
    void FindBehindNamesake(JobEntry& entry) const {
        const auto moved = m_folders.find(SplitPath(entry.path).folder);
        if (!entry.HasFile() || moved == m_folders.end() || IsOwnPicture(entry, entry.path)) return;
        const std::string path = moved->second + ExtractPathFileName(entry.path);
        if (path.size() <= kLongestJobPath && IsOwnPicture(entry, path)) Move(entry, path);
    }

 private:
    static bool IsOwnPicture(const JobEntry& entry, const std::string& path) {
        return ComparePhotographs(entry, IdentifyPicture(path)) == SamePhotograph::kYes;
    }
    // The entry needs what is stored for its picture, but not what is stored for a namesake.
    void Move(JobEntry& entry, const std::string& path) const {
        if (IsMissing(entry.path)) MovePictureStore(entry.path, path);
        MoveEntry(entry, path, m_job.output);
        m_job.isModified = true;
    }

    const AskForPicture& m_ask;
    Job& m_job;
    const std::vector<std::string>& m_others;
    std::map<std::string, std::string> m_files, m_folders;  // their new places
    bool m_dropsAll = false;
};

}  // namespace

bool IsJobName(const std::string& name) {
    return name.size() <= kLongestJobName && IsPlainFileName(name);
}

std::string FindJobFile(const std::string& name) {
    const std::optional<std::string> folder = CreateJobsFolder();
    return folder && IsJobName(name) ? *folder + name + "/" + name + ".qmj" : std::string();
}

std::vector<std::string> ScanJobsFolder() {
    std::vector<std::string> names;
    const std::string source = GetJobSource();
    for (const FolderEntry& entry : ListFolder(CreateJobsFolder().value_or(""))) {
        if (entry.status.isFolder && entry.name != kUnsavedJob &&
            ReadSourceOf(entry.name) == source)
            names.push_back(entry.name);
    }
    std::ranges::sort(names, [](const auto& a, const auto& b) { return CompareNames(a, b) < 0; });
    return names;
}

bool JobExists(const std::string& name) {
    const std::optional<std::string> folder = CreateJobsFolder();
    return folder && !IsMissing(*folder + name);
}

bool SaveJob(Job& job, const std::string& name) {
    const std::optional<std::string> folder = CreateJobsFolder();
    if (!folder || !IsJobName(name)) return false;
    const std::string target = *folder + name + "/";
    if (!CreateFolderPath(target)) return false;
    const bool hasOtherName = job.isSaved && name != job.name;
    if (hasOtherName && !CopyPreviews(job, *folder + job.name + "/", target)) return false;
    const StoredJob stored{job.source, job.output, job.entries};
    if (!SaveFileAtomically(FindJobFile(name), EncodeJob(stored))) {
        GetErrorLog().WriteErrorLog("JobsFolder SaveJob failed: " + name);
        return false;
    }
    job.name = name;
    job.isSaved = true;
    job.isModified = false;
    job.file = GetFileMark(FindJobFile(name));
    return true;
}

bool HasNewerFile(const Job& job) {
    return job.isSaved && HasFileChanged(FindJobFile(job.name), job.file);
}

bool DeleteJob(const std::string& name) {
    const std::optional<std::string> folder = CreateJobsFolder();
    return folder && IsJobName(name) && DeleteFolder(*folder + name);
}

void KeepUnsavedJob() {
    if (!gPreferenceFile.IsStored()) return;  // another run of the program has its own job
    if (!gJob || !gJob->isModified) {
        if (!std::exchange(gKeptBytes, {}).empty()) DeleteJob(kUnsavedJob);
        return;
    }
    std::vector<uint8_t> bytes = EncodeJob({gJob->source, gJob->output, gJob->entries});
    if (bytes == gKeptBytes || !SetFormerJobAside()) return;
    gKeptBytes = std::move(bytes);
    Job kept = *gJob;
    kept.isSaved = false;
    SaveJob(kept, kUnsavedJob);
}

std::optional<Job> FindUnsavedJob() {
    const std::string path = FindJobFile(kUnsavedJob);
    if (!gPreferenceFile.IsStored() || IsMissing(path)) return std::nullopt;
    auto bytes = ReadWholeFile(path);
    auto stored =
        bytes ? DecodeJob(*bytes, {CaptureColorSettings(), LoadJobOutputSettings()}) : std::nullopt;
    if (!stored || stored->source != GetJobSource()) return std::nullopt;
    gKeptBytes = std::move(*bytes);
    Job job = MakeNewJob();
    job.output = std::move(stored->output);
    job.entries = std::move(stored->entries);
    job.isModified = true;
    NoteFileNames(job);
    return job;
}

bool IsPictureInJobs(const std::string& path) {
    bool isFound = false;
    const std::string unreadable = VisitEntries([&](const JobEntry& entry) {
        isFound |= entry.HasFile() && (entry.path == path || AreSameFile(entry.path, path));
    });
    return isFound || !unreadable.empty();
}

void FollowTurnedPictures(const std::vector<TurnedPicture>& pictures) {
    if (pictures.empty()) return;
    std::map<std::string, const TurnedPicture*> byPath;
    for (const TurnedPicture& picture : pictures)
        byPath[picture.path] = byPath[FollowFolderLinks(picture.path)] = &picture;
    ChangeAllJobs([&](Job& job) {
        bool hasTurned = false;
        for (JobEntry& entry : job.entries) {
            const auto picture = entry.HasFile() ? byPath.find(entry.path) : byPath.end();
            if (picture != byPath.end()) hasTurned |= FollowTurn(entry, *picture->second);
        }
        return hasTurned;
    });
}

bool FindMovedPictures(Job& job, EntryChoice& chosen, const AskForPicture& ask,
                       const std::vector<std::string>& others) {
    PictureFinder finder(ask, job, others);
    EntryChoice found, dropped;
    for (const size_t place : chosen) {
        const MissingPicture::Answer answer = finder.Find(job.entries[place]);
        if (answer >= MissingPicture::kChange) found.push_back(place - dropped.size());
        if (answer == MissingPicture::kDrop || answer == MissingPicture::kDropAll)
            dropped.push_back(place);
    }
    const bool isComplete = found.size() + dropped.size() == chosen.size();
    job.isModified |= !dropped.empty();
    for (auto place = dropped.rbegin(); place != dropped.rend(); ++place)
        job.entries.erase(job.entries.begin() + *place);
    // Only now the new folders are known.
    for (const size_t place : found) finder.FindBehindNamesake(job.entries[place]);
    chosen = std::move(found);
    return isComplete;
}

std::optional<Job> OpenJob(const std::string& name) {
    const FileMark file = GetFileMark(FindJobFile(name));
    const auto bytes = ReadWholeFile(FindJobFile(name));
    const JobOutput latest = LoadJobOutputSettings();
    std::optional<StoredJob> stored;
    if (bytes) stored = DecodeJob(*bytes, {CaptureColorSettings(), latest});
    if (!stored || stored->source != GetJobSource()) {
        GetErrorLog().WriteErrorLog("JobsFolder OpenJob failed: " + name);
        return std::nullopt;
    }
    // A later job may have gone on with its numbers.
    int16_t& last = stored->output.options.counterOffset;
    if (GetSeries(latest) == GetSeries(stored->output))
        last = std::max(last, latest.options.counterOffset);
    Job job{name, stored->source, stored->output, std::move(stored->entries), true, false, file};
    NoteFileNames(job);
    return job;
}

}  // namespace qm
