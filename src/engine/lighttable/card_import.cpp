#include "engine/lighttable/card_import.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <functional>
#include <thread>

#include "engine/base/files/file_names.h"
#include "engine/base/text/text_cut.h"
#include "engine/base/threads/guarded_work.h"
#include "engine/base/threads/threads.h"
#include "engine/formats/picture_folder.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/folder_rows.h"
#include "engine/settings/session_stores.h"
#include "engine/source/rename_follower.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

namespace qm {
namespace {

constexpr FourCharCode kImportType = MakeFourCharCode("LTAI");
constexpr int32_t kRenames = 10, kNaming = 11, kToFolder = 30, kFolder = 31;
constexpr std::string_view kCameraFolder = "DCIM";
constexpr std::string_view kFilmFolder = "PRIVATE";  // where many cameras put their films

bool FolderHasImageFiles(const std::string& folder) {
    return std::ranges::any_of(ListFolder(folder), [&](const FolderEntry& entry) {
        return !entry.status.isFolder && IsPicture(folder, entry);
    });
}

// `ListFolder` takes damaged folders for empty ones, and leaves out files that don't answer.
bool CanReadAllFolders(const std::string& folder) {
    using Folders = std::filesystem::recursive_directory_iterator;
    std::error_code error;
    Folders next(folder, std::filesystem::directory_options::skip_permission_denied, error);
    while (!error && next != Folders()) {
        next->symlink_status(error);
        if (!error) next.increment(error);
    }
    return !error;
}

// Except in hidden places.
std::vector<std::string> CollectFiles(
    const std::string& folder,
    const std::function<bool(const std::string& folder, const FolderEntry&)>& isTaken) {
    std::vector<std::string> files;
    const std::string start = folder.ends_with('/') ? folder : folder + "/";
    const auto isHidden = [&](const std::string& inner) {
        return inner.find("/.", start.size() - 1) != std::string::npos;
    };
    WalkFolder(start, 0, [&](const std::string& inner, const FolderEntry& entry) {
        if (!entry.status.isFolder && !isHidden(inner) && isTaken(inner, entry)) {
            files.push_back(inner + entry.name);
        }
        return Walk::Continue;
    });
    return files;
}

// On the whole card, since films often have folders of their own.
std::vector<std::string> FindOtherRecordings(const std::string& pictures) {
    std::vector<std::string> found;
    for (const std::string& volume : ListRemovableVolumes()) {
        if (!pictures.starts_with(volume)) continue;
        for (const FolderEntry& top : ListFolder(volume)) {
            if (!top.status.isFolder || (!EqualsIgnoringCase(top.name, kCameraFolder) &&
                                         !EqualsIgnoringCase(top.name, kFilmFolder)))
                continue;
            const auto files = CollectFiles(volume + top.name, IsOtherRecording);
            found.insert(found.end(), files.begin(), files.end());
        }
    }
    return found;
}

// Cameras write on, and a folder may not have answered at first.
std::vector<std::string> FindLatePictures(const std::string& folder,
                                          const std::vector<std::string>& known,
                                          const std::vector<RenamedFile>& done) {
    std::set<std::string> left;
    for (std::string& path : CollectImageFiles(folder)) left.insert(std::move(path));
    for (const std::string& path : known) left.erase(path);
    for (const RenamedFile& file : done) left.erase(file.to);  // in a folder on the card
    return {left.begin(), left.end()};
}

void StoreRecord(int32_t id, std::span<const uint8_t> data) {
    if (!data.empty()) {
        AddResource(gPreferenceFile, kImportType, id, data, "");
    } else if (ViewResource(gPreferenceFile, kImportType, id)) {
        RemoveResource(gPreferenceFile, kImportType, id);
    }
}

void StoreMark(int32_t id, uint8_t value, bool isSet) {
    StoreRecord(id, std::span(&value, isSet ? 1 : 0));
}

}  // namespace

std::vector<MemoryCard> ListMemoryCards() {
    std::vector<MemoryCard> cards;
    for (const std::string& volume : ListRemovableVolumes()) {
        std::string pictures = FindCardPictureFolder(volume);
        if (!pictures.empty()) cards.push_back({volume, std::move(pictures)});
    }
    return cards;
}

std::string FindCardPictureFolder(const std::string& volume) {
    std::string found;
    for (const FolderEntry& top : ListFolder(volume)) {
        if (!top.status.isFolder || !EqualsIgnoringCase(top.name, kCameraFolder)) continue;
        const std::string folder = volume + top.name + "/";
        if (FolderHasImageFiles(folder)) return folder;
        for (const FolderEntry& entry : ListFolder(folder)) {
            if (!entry.status.isFolder || entry.name.starts_with('.')) continue;
            const std::string inner = folder + entry.name + "/";
            if (!FolderHasImageFiles(inner)) continue;
            if (!found.empty()) return folder;
            found = inner;
        }
    }
    return found;
}

std::vector<std::string> CollectImageFiles(const std::string& folder) {
    return CollectFiles(folder, IsPicture);
}

std::vector<MemoryCard> CardWatch::FindNewCards() {
    std::vector<MemoryCard> fresh;
    std::set<std::string> present;
    for (const std::string& volume : ListRemovableVolumes()) {
        // A full card takes its time, so each is looked through only once.
        if (!m_known.contains(volume)) {
            std::string pictures = FindCardPictureFolder(volume);
            if (pictures.empty()) continue;
            if (m_isArmed) fresh.push_back({volume, std::move(pictures)});
        }
        present.insert(volume);
    }
    m_known = std::move(present);
    m_isArmed = true;
    return fresh;
}

ImportSettings ReadImportSettings() {
    const auto view = [](int32_t id) { return ViewResource(gPreferenceFile, kImportType, id); };
    ImportSettings settings;
    settings.toAlbum = !view(kToFolder);
    if (const auto folder = view(kFolder)) {
        settings.folder = LoadText({reinterpret_cast<const char*>(folder->data()), folder->size()});
    }
    if (const auto naming = view(kNaming)) settings.naming = DecodeMoveAndRename(*naming);
    settings.renames = view(kRenames) && settings.naming;
    return settings;
}

void WriteImportSettings(const ImportSettings& settings) {
    ResourceBatch batch(gPreferenceFile);
    StoreMark(kToFolder, 1, !settings.toAlbum);
    std::vector<uint8_t> folder(settings.folder.begin(), settings.folder.end());
    if (!folder.empty()) folder.push_back(0);
    StoreRecord(kFolder, folder);
    StoreMark(kRenames, 0, settings.renames);
    if (settings.naming) StoreRecord(kNaming, EncodeMoveAndRename(*settings.naming));
    batch.Commit();
}

namespace {

const RenameFollower kImportFolder([](const RenamedPaths& renamed) {
    ImportSettings settings = ReadImportSettings();
    const std::string folder = renamed.Follow(settings.folder);
    if (folder == settings.folder) return;
    settings.folder = folder;
    WriteImportSettings(settings);
});

}  // namespace

std::optional<ImportRequest> MakeImportRequest(const std::string& source, const std::string& album,
                                               const ImportSettings& settings) {
    const auto destination =
        settings.toAlbum ? GetFolderOfAlbum(album) : std::optional(settings.folder);
    if (!destination || !destination->starts_with('/')) return std::nullopt;
    ImportRequest request{source, *destination, {}};
    if (settings.renames && settings.naming) request.naming = *settings.naming;
    // Renaming files on the card would bring nothing.
    if (request.naming.action == FileAction::kLeave) request.naming.action = FileAction::kCopy;
    // A card may have been pulled out during the first try, and families leave pictures on theirs.
    request.naming.passesOverCopies = true;
    return request;
}

struct CardImporter::State {
    std::atomic<bool> isCancelled = false;
    std::atomic<bool> isStopped = false;
    std::thread thread;

    void Run(const ImportRequest& request, const Reports& reports) {
        LowerThreadPriority(10);
        const auto tell = [&](const MoveAndRenameStep& step) {
            if (!isStopped) reports.progress({step.file, step.newPath, step.done, step.total});
            return !isCancelled;
        };
        ImportResult result;
        const bool isComplete = RunGuarded("CardImporter", [&] {
            const std::vector<std::string> pictures = CollectImageFiles(request.source);
            result = {MoveAndRename(pictures, request.naming, request.destination, tell), {}};
            if (result.wasCancelled) return;
            const auto late = FindLatePictures(request.source, pictures, result.done);
            result.failed.insert(result.failed.end(), late.begin(), late.end());
            result.notTaken = FindOtherRecordings(request.source);
        });
        // People empty a card when all has been copied.
        const std::string source = NormalizePath(request.source);  // messages show its name
        if (!isComplete || !CanReadAllFolders(source)) result.failed.push_back(source);
        if (!isStopped) reports.finished(std::move(result));
    }
};

CardImporter::CardImporter(ImportRequest request, Reports reports)
    : m_state(std::make_unique<State>()) {
    m_state->thread = std::thread([state = m_state.get(), request = std::move(request),
                                   reports = std::move(reports)] { state->Run(request, reports); });
}

CardImporter::~CardImporter() { Stop(); }

void CardImporter::Cancel() { m_state->isCancelled = true; }

void CardImporter::Stop() {
    m_state->isStopped = true;
    m_state->isCancelled = true;
    if (m_state->thread.joinable()) m_state->thread.join();
}

}  // namespace qm
