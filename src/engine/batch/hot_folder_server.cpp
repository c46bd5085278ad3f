#include "engine/batch/hot_folder_server.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <utility>

#include "engine/base/files/app_folders.h"
#include "engine/base/files/file_moves.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/write_problem.h"
#include "engine/formats/file_kinds.h"
#include "engine/frames/frame_settings.h"
#include "engine/frames/frame_uses.h"
#include "engine/frames/settings_sets.h"
#include "engine/session/host_identity.h"
#include "engine/session/option_sets.h"
#include "engine/session/session_settings.h"
#include "engine/settings/general_settings.h"
#include "engine/settings/session_stores.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/rename_follower.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

constexpr HotFolderServer::Time kSettlingTime{5000};
// A slow copy may pause for longer, and would be torn apart. What can't be read gets so much time.
constexpr HotFolderServer::Time kLongestPause{60'000};
constexpr HotFolderServer::Time kLongestWriting{600'000};
constexpr uint8_t kLastSharpenMode = 15;
constexpr int kNoInput = 62400, kNoFolder = 62401, kNotWritable = 62402, kSameFolder = 62403,
              kSetIsGone = 62404, kNoProfiles = 62456;  // texts

template <class Describe>  // completes what is known of a set
std::vector<StoredSetInfo> ListSets(FourCharCode type, const Describe& describe) {
    std::vector<StoredSetInfo> sets;
    for (int i = 1; i <= CountResources(gPreferenceFile, type); ++i) {
        const auto id = GetResourceIdByIndex(gPreferenceFile, type, i);
        const auto name = GetResourceNameByIndex(gPreferenceFile, type, i);
        if (id && name) describe(sets.emplace_back(StoredSetInfo{*id, *name, {}}));
    }
    return sets;
}

std::optional<std::string> DocumentPath() {
    std::optional<std::string> folder = CreatePrefsFolder();
    if (folder) *folder += "TintcourierPrefs.xml";
    return folder;
}

bool IsAway(const std::string& folder) { return !IsFolder(folder) || IsDiskAway(folder); }

// Originals that can't leave would get a second result when the program is started anew.
std::string FindMissingTarget(const HotFolderSettings& folder) {
    for (const std::string* const target : {&folder.outputFolder, &folder.archiveFolder}) {
        if (!target->empty() && IsAway(*target)) return *target;
    }
    return {};
}

std::optional<HotFolderProblem> FindFolderProblem(const HotFolderSettings& settings) {
    const std::string& input = settings.inputFolder;
    if (input.empty() || settings.outputFolder.empty()) return HotFolderProblem{.text = kNoInput};
    for (const std::string* const folder :
         {&input, &settings.outputFolder, &settings.archiveFolder, &settings.errorFolder}) {
        if (folder->empty()) continue;
        if (IsDiskAway(*folder)) return HotFolderProblem{.text = kDiskAwayProblem, .name = *folder};
        if (!IsFolder(*folder)) return HotFolderProblem{.text = kNoFolder, .name = *folder};
        if (access(folder->c_str(), W_OK | X_OK) != 0)
            return HotFolderProblem{.text = kNotWritable, .name = *folder};
        // Results would be processed again and again.
        if (folder != &input && AreSameFile(*folder, input))
            return HotFolderProblem{.text = kSameFolder, .name = *folder};
    }
    const auto isGone = [](FourCharCode type, int32_t id) {
        return id != 0 && !GetResourceSize(gPreferenceFile, type, id);
    };
    if (isGone(kSettingsSetType, settings.settingId) || isGone(kOptionSetType, settings.optionId))
        return HotFolderProblem{.text = kSetIsGone};
    std::string profiles;
    LoadOptionSet(gPreferenceFile, settings.optionId, gGeneralSettings, HostPreferenceContext(),
                  &profiles);
    if (!profiles.empty()) return HotFolderProblem{.text = kNoProfiles, .name = profiles};
    return std::nullopt;
}

// Whether anything that the first folder writes or moves arrives in its input folder again, by way
// of others: its pictures would be processed for ever, and get worse each time.
bool ComesBack(const std::vector<HotFolderSettings>& folders, size_t first) {
    std::vector<size_t> reached{first};
    for (size_t next = 0; next < reached.size(); ++next) {
        const HotFolderSettings& from = folders[reached[next]];
        for (size_t i = 0; i < folders.size(); ++i) {
            const bool isFed =
                folders[i].isActive &&
                std::ranges::any_of(
                    std::array{&from.outputFolder, &from.archiveFolder, &from.errorFolder},
                    [&](const std::string* target) {
                        return AreSameFile(*target, folders[i].inputFolder);
                    });
            if (!isFed) continue;
            if (i == first) return true;
            if (std::ranges::find(reached, i) == reached.end()) reached.push_back(i);
        }
    }
    return false;
}

// Two runs of the program that fill one folder take turns. Both would find the same name free, and
// the second result would replace the first. Not every file system has locks for folders.
bool TakeTurn(const FileHandle& folder) { return LockFile(folder) || errno != EWOULDBLOCK; }

// Servers may refuse a lease for files that nobody writes.
bool IsOnServer(const FileHandle& file) {
    struct statfs disk;
    if (fstatfs(file.Descriptor(), &disk) != 0) return false;
    const auto type = static_cast<uint32_t>(disk.f_type);
    return type == NFS_SUPER_MAGIC || type == SMB_SUPER_MAGIC || type == CIFS_SUPER_MAGIC ||
           type == SMB2_SUPER_MAGIC;
}

// Not every file system tells, nor does the system tell it of other people's files.
bool IsBeingWritten(const std::string& path) {
    const FileHandle file = OpenFile(path, FileAccess::Read);
    if (!file || IsOnServer(file)) return false;
    // There is no lease for reading while a program writes. One that comes while we have it makes
    // the system send a signal, which ends the program if it isn't one that nobody minds.
    if (fcntl(file.Descriptor(), F_SETSIG, SIGURG) != 0) return false;
    if (fcntl(file.Descriptor(), F_SETLEASE, F_RDLCK) != 0) return errno == EAGAIN;
    fcntl(file.Descriptor(), F_SETLEASE, F_UNLCK);
    return false;
}

bool IsWaitingPicture(const FolderEntry& entry) {
    return entry.status.isRegularFile && !entry.name.starts_with('.') &&
           IsSupportedImageFile(entry.name);
}

const UseSource kSetsOfHotFolders([](unsigned places, const UseVisit& visit) {
    if (!(places & kHotFolders)) return std::string();
    const auto folders = LoadHotFolders();
    if (!folders) return DocumentPath().value_or("");
    for (const HotFolderSettings& folder : *folders)
        visit({.settingsSet = folder.settingId, .optionSet = folder.optionId});
    return std::string();
});

// Such as albums that get other names.
const RenameFollower kRenamedFolders([](const RenamedPaths& renamed) {
    const std::vector<HotFolderSettings> before =
        LoadHotFolders().value_or(std::vector<HotFolderSettings>());
    std::vector<HotFolderSettings> folders = before;
    for (HotFolderSettings& folder : folders) {
        for (std::string* const path : {&folder.inputFolder, &folder.outputFolder,
                                        &folder.archiveFolder, &folder.errorFolder})
            *path = renamed.Follow(*path);
    }
    if (folders != before) SaveHotFolders(folders);
});

}  // namespace

std::vector<StoredSetInfo> ListFrameSetInfos() {
    return ListSets(kSettingsSetType, [](StoredSetInfo& info) {
        FrameSettings frame;
        LoadSettingsSet(gPreferenceFile, info.id, frame, GeometryFrom::kSet, FrameSource());
        const SharpenMode mode = GetSharpenMode(frame);
        if (mode == SharpenMode::NoFilter || frame.sharpenMode > kLastSharpenMode) return;
        info.description = IsDescreenMode(mode) ? "Descreen" : IsGrainMode(mode) ? "RUMB" : "USM";
    });
}

std::vector<StoredSetInfo> ListOptionSetInfos() {
    return ListSets(kOptionSetType, [](StoredSetInfo& info) {
        const auto set =
            LoadOptionSet(gPreferenceFile, info.id, gGeneralSettings, HostPreferenceContext());
        info.isNegative = set && set->internalNegative;
    });
}

std::optional<std::vector<HotFolderSettings>> LoadHotFolders() {
    const std::optional<std::string> path = DocumentPath();
    PrefDocument document;
    if (!path || IsMissing(*path)) return std::vector<HotFolderSettings>();
    const PrefResult result = document.LoadFile(*path);
    if (result == PrefResult::NotReadable) return std::nullopt;
    const bool isWhole = result == PrefResult::Done && document.IsWhole();
    std::vector<HotFolderSettings> folders = readHotFolderDocument(document);
    if (folders.size() > kMostHotFolders) folders.resize(kMostHotFolders);
    if (!isWhole) {
        // The next list doesn't replace one that can't be read whole.
        MoveFile(*path, EnsureUniqueFileName(*path + ".damaged"));
        if (!folders.empty()) SaveHotFolders(folders);
    }
    return folders;
}

bool SaveHotFolders(const std::vector<HotFolderSettings>& folders) {
    const std::optional<std::string> path = DocumentPath();
    PrefDocument document;
    writeHotFolderDocument(document, folders);
    return path && document.SaveAs(*path) == PrefResult::Done;
}

std::optional<HotFolderProblem> FindHotFolderProblem(
    const std::vector<HotFolderSettings>& folders) {
    for (size_t i = 0; i < folders.size(); ++i) {
        if (!folders[i].isActive) continue;
        if (auto problem = FindFolderProblem(folders[i])) {
            problem->folder = i;
            return problem;
        }
    }
    for (size_t i = 0; i < folders.size(); ++i) {
        if (folders[i].isActive && ComesBack(folders, i))
            return HotFolderProblem{i, kSameFolder, folders[i].inputFolder};
    }
    return std::nullopt;
}

OutputNotes FindHotFolderNotes(const std::vector<HotFolderSettings>& folders) {
    OutputNotes notes;
    for (const HotFolderSettings& folder : folders) {
        if (!folder.isActive) continue;
        FrameSettings frame;
        // As it was saved: the picture that is open now isn't one of those that arrive.
        if (!LoadSettingsSet(gPreferenceFile, folder.settingId, frame, GeometryFrom::kSet,
                             FrameSource()))
            LoadDefaultFrameSettings(frame);
        const auto options = LoadOptionSet(gPreferenceFile, folder.optionId, gGeneralSettings,
                                           HostPreferenceContext());
        notes.Add(FindOutputNotes(frame, GetOutputType(folder),
                                  options.value_or(gGeneralSettings).internalNegative));
    }
    return notes;
}

size_t CountWaitingPictures(const HotFolderSettings& folder) {
    return static_cast<size_t>(
        std::ranges::count_if(ListFolder(folder.inputFolder), IsWaitingPicture));
}

HotFolderServer::HotFolderServer(std::vector<HotFolderSettings> folders, Clock clock)
    : m_clock(std::move(clock)) {
    for (HotFolderSettings& settings : folders) {
        if (settings.isActive) m_folders.push_back({std::move(settings), {}});
    }
}

HotFolderServer::Time HotFolderServer::ReadClock() {
    return std::chrono::duration_cast<Time>(std::chrono::steady_clock::now().time_since_epoch());
}

void HotFolderServer::Scan(Folder& folder) const {
    std::map<std::string, Arrival> arrivals;
    const Time now = m_clock();
    for (const FolderEntry& entry : ListFolder(folder.settings.inputFolder)) {
        const std::string path = folder.settings.inputFolder + "/" + entry.name;
        // Others could have the person's private pictures brought into a shared folder.
        if (!IsWaitingPicture(entry) || !FollowOwnLinks(path)) continue;
        const auto known = folder.arrivals.find(entry.name);
        const FileMark file = MarkOf(entry.status);
        const bool isUnchanged = known != folder.arrivals.end() && known->second.file == file;
        Arrival& arrival = arrivals[entry.name];
        arrival = isUnchanged ? known->second : Arrival{file, now};
        if (arrival.ready || now - arrival.changed < kSettlingTime) continue;
        // Some programs never close what they have written.
        const bool mayGrow = now - arrival.changed < kLongestWriting && IsBeingWritten(path);
        if (!mayGrow) arrival.ready = now;
    }
    folder.arrivals = std::move(arrivals);
}

std::vector<std::string> HotFolderServer::Failures() const {
    std::vector<std::string> names;
    for (const Failure& failure : m_failures) names.push_back(failure.name);
    return names;
}

std::string HotFolderServer::LatestProblem() const {
    if (m_failures.empty() || m_failures.back().problem.empty()) return {};
    const Failure& latest = m_failures.back();
    // Some problems begin with the file.
    return latest.problem.starts_with(latest.name) ? latest.problem
                                                   : latest.name + ": " + latest.problem;
}

void HotFolderServer::NoteFailure(const std::string& path, HotFolderResult result,
                                  const HotFolderReport& report) {
    if (result == HotFolderResult::kStopped || result == HotFolderResult::kCutOff) return;
    std::erase_if(m_failures, [&](const Failure& failure) { return failure.waitingAt == path; });
    const bool stays = result != HotFolderResult::kMoved;
    if (stays || !report.isWritten)
        m_failures.push_back(
            {ExtractPathFileName(path), stays ? path : std::string(), report.problem});
}

bool HotFolderServer::Step(const std::function<void(const std::string& name)>& begins) {
    Folder* chosen = nullptr;
    std::map<std::string, Arrival>::iterator next;
    m_missingFolder.clear();
    for (Folder& folder : m_folders) {
        const HotFolderSettings& settings = folder.settings;
        if (IsAway(settings.inputFolder)) {
            m_missingFolder = settings.inputFolder;
            continue;
        }
        Scan(folder);
        if (std::string missing = FindMissingTarget(settings); !missing.empty()) {
            m_missingFolder = std::move(missing);
            continue;
        }
        const Time now = m_clock();
        const int64_t space = GetFreeDiskSpace(settings.outputFolder).value_or(0);
        const int64_t inArchive = GetFreeDiskSpace(settings.archiveFolder).value_or(0);
        for (auto arrival = folder.arrivals.begin(); arrival != folder.arrivals.end(); ++arrival) {
            const Arrival& candidate = arrival->second;
            const bool isReady = candidate.ready && *candidate.ready <= now;
            if (!isReady || space < candidate.neededSpace || inArchive < candidate.neededInArchive)
                continue;
            if (chosen && *next->second.ready <= *candidate.ready) continue;
            chosen = &folder;
            next = arrival;
        }
    }
    if (!chosen) return false;
    const FileHandle output = OpenFile(chosen->settings.outputFolder, FileAccess::Read);
    if (output && !TakeTurn(output)) return false;
    const std::string name = next->first;
    if (begins) begins(name);
    HotFolderReport report;
    const Time patience = next->second.changed + kLongestPause;
    const bool isNew = m_clock() < patience;
    const HotFolderResult result = ProcessHotFolderPicture(chosen->settings, name, report, isNew);
    if (report.isWritten) ++m_written;
    NoteFailure(chosen->settings.inputFolder + "/" + name, result, report);
    switch (result) {
        case HotFolderResult::kMoved:
            chosen->arrivals.erase(name);
            break;
        case HotFolderResult::kStays:
            chosen->arrivals[name].ready = Time::max();  // nothing happens until it changes
            break;
        case HotFolderResult::kNoRoom: {
            // Other programs free a little all the time, which helps nobody.
            Arrival& arrival = chosen->arrivals[name];
            arrival.neededSpace =
                GetFreeDiskSpace(chosen->settings.outputFolder).value_or(0) + arrival.file.size;
            break;
        }
        case HotFolderResult::kNoArchive: {
            Arrival& arrival = chosen->arrivals[name];
            arrival.neededInArchive =
                GetFreeDiskSpace(chosen->settings.archiveFolder).value_or(0) + arrival.file.size;
            break;
        }
        case HotFolderResult::kCutOff:
            chosen->arrivals[name].ready = patience;
            break;
        case HotFolderResult::kStopped:
            break;
    }
    return true;
}

}  // namespace qm
