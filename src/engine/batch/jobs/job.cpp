/*
 * Holds the one open job and settles which names its entries use and where their files go. The
 * output settings live in two preference records, one for type and options and one for the path:
 * SaveJobOutputSettings writes both, and LoadJobOutputSettings reads them for MakeNewJob, with the
 * general settings as the fallback. AddEntry and InsertEntries compare a new entry with those
 * already in the job before they put it in.
 */
#include "engine/batch/jobs/job.h"

#include <algorithm>
#include <cstdio>
#include <numeric>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/text/text_cut.h"
#include "engine/batch/file_name_template.h"
#include "engine/batch/jobs/jobs_folder.h"
#include "engine/batch/naming_rows.h"
#include "engine/batch/output_names.h"
#include "engine/settings/session_stores.h"
#include "engine/source/rename_follower.h"
#include "engine/source/source_list.h"
#include "platform/base/string_table.h"

namespace qm {
namespace {

constexpr int kUntitled = 1601, kCopyOf = 1626, kCopyNumberOf = 1627;  // texts
constexpr int kMostCopies = 99;

constexpr FourCharCode kOutputType = MakeFourCharCode("JMOS");
constexpr FourCharCode kPathType = MakeFourCharCode("JMSF");
constexpr int32_t kRecordId = 128;

// Goes to the preference file byte for byte, so its layout must stay: 4 bytes of type and 28 of
// options.
struct StoredOutput {
    int32_t type = 0;
    JobOutputOptions options;
};
static_assert(sizeof(StoredOutput) == 32);

// With an extension, like paths that people choose: without one, the name would end at its last
// point.
std::string AppendBaseName(const std::string& folder) {
    return folder + (folder.ends_with('/') ? "" : "/") + ReadBatchBaseName() + ".tif";
}

// Empty before one was chosen.
std::string ReadDefaultOutputPath() {
    const auto stored = ViewResource(gPreferenceFile, kPathType, kRecordId);
    if (!stored) return {};
    return {stored->begin(), std::ranges::find(*stored, uint8_t{0})};
}

bool SaveDefaultOutputPath(const std::string& path) {
    // The terminating zero is stored too, and ReadDefaultOutputPath stops there.
    const std::span bytes(reinterpret_cast<const uint8_t*>(path.c_str()), path.size() + 1);
    return AddResource(gPreferenceFile, kPathType, kRecordId, bytes, "");
}

// When a folder is renamed, the stored path follows it, so that the next job doesn't begin in a
// folder that is gone. An unchanged path isn't written.
const RenameFollower kDefaultOutput([](const RenamedPaths& renamed) {
    const std::string before = ReadDefaultOutputPath(), path = renamed.FollowFolderOf(before);
    if (path != before) SaveDefaultOutputPath(path);
});

std::string LoadDefaultOutputPath() {
    const std::string stored = ReadDefaultOutputPath();
    // Only an absolute path counts. An empty one, or one of another form, gives way to the folder
    // of the session's last output, and without that to the pictures folder.
    if (stored.starts_with('/')) return AppendBaseNameIfFolder(stored);
    // The name there is that of another picture.
    if (const auto last = ReadOutputLocation()) return AppendBaseName(SplitPath(*last).folder);
    return AppendBaseNameIfFolder(GetPicturesFolder().value_or("/"));
}

bool IsNameUsed(const Job& job, const std::string& name) {
    return std::ranges::any_of(job.entries, [&](const JobEntry& entry) {
        return entry.Frame().hasOwnName && EqualsIgnoringCase(entry.OwnName(), name);
    });
}

// "Copy of ", as long as the job uses the name.
void MakeOutputNameUnique(const Job& job, FrameSettings& frame) {
    const std::string name = LoadText(frame.outputName);
    if (!frame.hasOwnName || !IsNameUsed(job, name)) return;
    // Many pictures may share the beginning of a long name, which is all that a frame has room for.
    // The run completes it, and numbers namesakes.
    constexpr size_t kLongestCharacter = 4;
    // A name that ends within four bytes of the field's size counts as cut, and stays as it is.
    if (name.size() + kLongestCharacter >= frame.outputName.size()) return;
    std::string candidate = LoadString(kCopyOf) + " " + name;
    for (int number = 2; number <= kMostCopies; ++number) {
        // Compared as the field gives it back, which may be less than the whole candidate. The
        // text without a number is tried first; if that is taken, the next candidate carries the
        // number 2.
        StoreText(frame.outputName, candidate);
        if (!IsNameUsed(job, LoadText(frame.outputName))) return;
        char beginning[64];
        std::snprintf(beginning, sizeof beginning, LoadString(kCopyNumberOf).c_str(), number);
        candidate = std::string(beginning) + " " + name;
    }
}

}  // namespace

std::optional<Job> gJob;

std::string GetJobSource() {
    const SourceListEntry* const source = gSourceList.Current();
    return source ? source->vendor.Text() : std::string();
}

std::string AppendBaseNameIfFolder(const std::string& path) {
    return IsFolder(path) ? AppendBaseName(path) : path;
}

bool KeepsFiles(const JobOutput& before, const JobOutput& now) {
    const auto folder = [](const JobOutput& output) {
        return SplitPath(AppendBaseNameIfFolder(output.path)).folder;
    };
    // Both formats start from the same empty options, so they differ only in what the outputs say
    // themselves. The file name doesn't matter: /a/x.tif and /a/y.tif keep the files.
    return now.type == before.type && GetJobFormat(now, {}) == GetJobFormat(before, {}) &&
           folder(now) == folder(before);
}

std::string GetSeries(const JobOutput& output) {
    const PathPieces pieces = SplitPath(AppendBaseNameIfFolder(output.path));
    return pieces.folder + JoinNamingRows(SplitNameIntoRows(pieces.name), 0);
}

JobOutput LoadJobOutputSettings() {
    JobOutput output;
    output.path = LoadDefaultOutputPath();
    StoredOutput stored;
    const bool isStored = ReadResourceRecord(gPreferenceFile, kOutputType, kRecordId, stored);
    // A record whose type isn't known counts as none, and its options are dropped with it.
    if (const auto type = isStored ? FindOutputType(stored.type) : std::nullopt) {
        output.type = *type;
        output.options = stored.options;
        return output;
    }
    output.type = FindOutputType(gGeneralSettings.saveFileFileFormat).value_or(OutputType::Tiff);
    output.options = {GetBatchNamingOptions(gGeneralSettings)};
    // Needs the type that was set above, since the options are encoded for it.
    SetJobFormat(LoadFormatOptions(gPreferenceFile), output);
    return output;
}

bool SaveJobOutputSettings(const JobOutput& output) {
    const StoredOutput stored{static_cast<int32_t>(output.type), output.options};
    return AddResource(gPreferenceFile, kOutputType, kRecordId, RecordBytes(stored), "") &&
           SaveDefaultOutputPath(output.path);
}

Job MakeNewJob() {
    // Counts on while the program runs, so the number of an unsaved job isn't given again. With
    // files for 1 and 2, the first new job gets 3.
    static int number = 0;
    Job job;
    do {
        job.name = LoadString(kUntitled) + std::to_string(++number);
    } while (GetFileStatus(FindJobFile(job.name)));  // ends also where nothing can be looked at
    job.source = GetJobSource();
    job.output = LoadJobOutputSettings();
    return job;
}

EntryChoice ChooseAllEntries(const Job& job) {
    EntryChoice all(job.entries.size());
    std::iota(all.begin(), all.end(), size_t{0});
    return all;
}

bool IsOutputNameUsed(const std::string& name) { return gJob && IsNameUsed(*gJob, name); }

JobEntry& AddEntry(Job& job, JobEntry entry) {
    // Done before the entry is in the list, else it would find its own name there.
    MakeOutputNameUnique(job, entry.Frame());
    job.isModified = true;
    return job.entries.emplace_back(std::move(entry));
}

void InsertEntries(Job& job, size_t place, const StoredJob& pasted) {
    const bool keepsFiles = KeepsFiles(pasted.output, job.output);
    for (JobEntry entry : pasted.entries) {
        // The list grows with each turn, so of two pasted entries with the same file only the
        // first can keep it. One that keeps its file also keeps its name unchanged.
        const bool hasOwnFile =
            !entry.file.empty() && keepsFiles &&
            std::ranges::find(job.entries, entry.file, &JobEntry::file) == job.entries.end();
        if (!hasOwnFile) {
            entry.ForgetFile();
            MakeOutputNameUnique(job, entry.Frame());
        }
        job.entries.insert(job.entries.begin() + place++, std::move(entry));
    }
    job.isModified = true;
}

}  // namespace qm
